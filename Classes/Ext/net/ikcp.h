#pragma once
// KCP: reliable, ordered messages over datagrams, byte for byte as other KCP peers speak it.
//
// It knows no socket and no clock. Whoever owns a control block feeds it the datagrams that arrive (ikcp_input), sends
// those that it hands to `output`, and tells it the time in milliseconds, either through ikcp_update every 10 ms or so
// or by setting `current` before ikcp_flush. Times may wrap around. One thread at a time.
#include <cstdint>
#include <deque>
#include <vector>

struct ikcpcb {
    using Output = int (*)(const char* bytes, int length, ikcpcb* kcp, void* user);

    uint32_t conv;            // both ends use the same number; it begins each segment
    void* user;               // handed to output
    Output output = nullptr;  // sends one datagram; what it returns is ignored, since lost ones are sent again
    uint32_t current = 0;     // the time, milliseconds
    bool stream = false;      // fill up datagrams with whatever is sent, without keeping messages apart

    // From here on only for ikcp.cpp.
    struct Waiting {
        std::vector<char> data;
        uint8_t fragment;      // how many more belong to the message
        bool arrived = false;  // acknowledged while older ones aren't
        uint32_t sentAt = 0;   // the last time
        uint32_t resendAt = 0;
        uint32_t patience = 0;  // from sentAt to resendAt
        uint64_t turn = 0;      // which transmission of all was its last; 0 before the first
    };
    struct Received {
        std::vector<char> data;
        uint8_t fragment = 0;
        bool here = false;
    };
    struct Acknowledgement {
        uint32_t number, time;
    };

    // Settings.
    uint32_t mtu = 1400, interval = 100, leastPatience = 100;
    uint32_t sendWindow = 32, receiveWindow = 128;
    uint32_t fastResend = 0;  // 0 = only resend when time is up
    bool hasty = false, congestionControl = true;

    // Sending: what waits, and what was sent but not yet acknowledged without a gap.
    std::deque<Waiting> waiting, flying;
    uint32_t firstFlying = 0;  // the number of flying[0]
    uint64_t turns = 0, newestArrived = 0;
    uint32_t peerWindow = 128;
    uint32_t askWindowAt = 0, askWindowPause = 0;  // pause 0 = the peer has room
    double congestionWindow = 1, slowStartEnd = 2;

    // Round trips, milliseconds.
    bool measured = false;
    double roundTrip = 0, deviation = 0;
    uint32_t patience = 200;

    // Receiving: what came too early, and what can be read.
    std::deque<Received> early, ready;
    uint32_t nextNumber = 0;  // the number of early[0]
    int wholeMessages = 0;    // in ready
    std::vector<Acknowledgement> acknowledgements;
    bool tellWindow = false;

    bool updated = false;
    uint32_t nextFlush = 0;
    std::vector<char> datagram;
};

// 1,400 bytes a datagram, windows of 32 and 128 segments, congestion control on.
ikcpcb* ikcp_create(uint32_t conv, void* user);
void ikcp_release(ikcpcb* kcp);

// For a socket that many peers send to: the conversation of a datagram (0 for one that is too short), and whether it
// holds the first data of its conversation.
uint32_t ikcp_getconv(const char* data, long size);
bool ikcp_opens(const char* data, long size);

// A datagram of only the conversation's four bytes: the server doesn't know it, since it has started anew. Other peers take no notice.
constexpr long ikcp_forgottenSize = 4;

// Takes one datagram. 0, or below 0 when it's no KCP datagram of this conversation: -1 strange, -2 cut off, -3 unknown
// command. Segments before the broken one count.
int ikcp_input(ikcpcb* kcp, const char* data, long size);

// Queues a message; the next flush sends it. -2 when it needs more than 127 segments, -1 for a length below 0.
int ikcp_send(ikcpcb* kcp, const char* buffer, int length);

// The length of the next whole message, -1 when there is none.
int ikcp_peeksize(const ikcpcb* kcp);
// Takes the next message out and returns its length; -1 when there is none, -3 when the buffer is too small for it.
int ikcp_recv(ikcpcb* kcp, char* buffer, int length);

// How many segments wait to be sent or acknowledged.
inline int ikcp_waitsnd(const ikcpcb* kcp) { return int(kcp->waiting.size() + kcp->flying.size()); }

// Sends what is due: acknowledgements, what the windows allow, and lost segments again.
void ikcp_flush(ikcpcb* kcp);
// Sets the time, and flushes when the interval has passed since the last time.
void ikcp_update(ikcpcb* kcp, uint32_t current);

// Each argument below 0 leaves its setting alone. nodelay: resend sooner; interval: milliseconds between the flushes of
// ikcp_update; resend: how many later segments must have arrived before one counts as lost, 0 = wait until time is up;
// nc: 1 switches congestion control off.
int ikcp_nodelay(ikcpcb* kcp, int nodelay, int interval, int resend, int nc);
// Segments; 0 leaves a window alone. The receive window holds at least the longest message.
int ikcp_wndsize(ikcpcb* kcp, int sendWindow, int receiveWindow);
// The longest datagram; -1 below 50 bytes.
int ikcp_setmtu(ikcpcb* kcp, int mtu);
