#pragma once
// The client's end of a connection: reliable, ordered messages to one server over UDP, through KCP and, when asked for,
// with parity datagrams that replace lost ones. One thread at a time.
//
//     auto session = UDPSession::Dial(host, port);
//     ikcp_nodelay(session->kcp(), 1, 30, 2, 1);
//     session->Write(bytes, length);
//     session->Update(iclock());                       // sends
//     session->Wait(15, &waker);
//     session->Update(iclock());                       // receives
//     while (session->Read(message) > 0) ...
#include "ikcp.h"

#include <memory>
#include <string>
#include <vector>

class FEC;
class Waker;

class UDPSession {
public:
    // Nothing when the host can't be found or no socket be had. Nobody is asked yet, so a server that is down shows only
    // in its silence.
    static std::unique_ptr<UDPSession> Dial(const std::string& host, int port);
    // After every dataShards datagrams come parityShards more, and any dataShards of them all bring the data. The server
    // must do the same. 0 = off.
    static std::unique_ptr<UDPSession> DialWithOptions(const std::string& host, int port, int dataShards, int parityShards);
    ~UDPSession();

    // Takes in all datagrams that have come, then sends what is due. The time is in milliseconds (iclock).
    void Update(uint32_t current);
    // Returns once a datagram has come, the waker was woken or the time is up. Clears the waker.
    void Wait(int milliseconds, Waker* waker = nullptr);

    // Takes one message and returns its length, 0 when there is none.
    int Read(std::vector<uint8_t>& message);
    // Takes the messages as one stream, at most size bytes at a time.
    int Read(uint8_t* bytes, int size);
    // Queues one message for the next Update. Returns its length, or below 0 when it's too long (ikcp_send).
    int Write(const uint8_t* bytes, int length);

    // The server answered once, and now says that it doesn't know this conversation: it has started anew.
    bool isForgotten() const { return forgotten_; }

    // The class of service that routers see, 0 to 63.
    void SetDSCP(int dscp);
    void SetStreamMode(bool on) { kcp_->stream = on; }
    ikcpcb* kcp() { return kcp_; }

    // --- for features to come; nobody uses these yet
    // The host is an IPv6 address.
    static std::unique_ptr<UDPSession> dialIPv6(const std::string& host, int port);

private:
    explicit UDPSession(int socket);
    static std::unique_ptr<UDPSession> dial(const std::string& host, int port, int family, int flags);
    static std::unique_ptr<UDPSession> createSession(int socket);
    static int out_wrapper(const char* bytes, int length, ikcpcb* kcp, void* session);
    void output(const void* bytes, size_t length);
    void outputWithParity(const char* bytes, int length);
    void input(const uint8_t* bytes, size_t length);
    void inputWithParity(const uint8_t* bytes, size_t length);

    int socket_;
    bool heard_ = false, forgotten_ = false;
    ikcpcb* kcp_;
    std::vector<uint8_t> stream_;  // what the last Read(bytes, size) left of a message
    size_t streamRead_ = 0;
    std::unique_ptr<FEC> fec_;
    std::vector<std::shared_ptr<std::vector<uint8_t>>> shards_;  // of the group that is being sent
    size_t packetIndex_ = 0, dataShards_ = 0;
};
