/*
 * A reliable, ordered channel over datagrams that the caller carries. ikcp_send cuts bytes into
 * segments and queues them in waiting; a flush moves as many as the windows allow into flying,
 * sends what is due, and keeps each there until it is acknowledged. ikcp_input feeds the other
 * way: data is sorted by number in early, and its unbroken beginning passes to ready, where
 * ikcp_recv takes whole messages. Time stands still between calls of ikcp_update, which also
 * starts the flushes, so resends depend on regular calls.
 */
#include "ikcp.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

enum Command : uint8_t { Data = 81, Ack = 82, AskWindow = 83, TellWindow = 84 };

constexpr uint32_t HeaderSize = 24;
constexpr uint32_t MostFragments = 127;  // the least receive window holds them all
constexpr uint32_t LeastReceiveWindow = 128;
constexpr uint32_t MostPatience = 60'000;
constexpr uint32_t FirstAskPause = 500, MostAskPause = 10'000;

// Little-endian, in the order of the bytes.
struct Header {
    uint32_t conv;
    uint8_t command, fragment;
    uint16_t window;
    uint32_t time, number, unacknowledged, length;
};

// Calls visit for each field, so that writer and reader can't drift apart.
template <class Header, class Visit>
void eachField(Header& header, Visit visit) {
    // This order is the wire's, and the sizes add up to HeaderSize: 4 + 1 + 1 + 2 + 4 * 4 = 24.
    visit(header.conv);
    visit(header.command);
    visit(header.fragment);
    visit(header.window);
    visit(header.time);
    visit(header.number);
    visit(header.unacknowledged);
    visit(header.length);
}

Header readHeader(const char* from) {
    Header header;
    eachField(header, [&](auto& field) {
        field = 0;
        for (size_t i = 0; i < sizeof field; i++) field |= uint32_t(uint8_t(*from++)) << 8 * i;
    });
    return header;
}

void writeHeader(const Header& header, std::vector<char>& to) {
    char bytes[HeaderSize], *at = bytes;
    eachField(header, [&](auto field) {
        for (size_t i = 0; i < sizeof field; i++) *at++ = char(uint32_t(field) >> 8 * i);
    });
    to.insert(to.end(), bytes, bytes + HeaderSize);
}

// Numbers and times wrap around: below 0 when a comes before b.
int32_t distance(uint32_t a, uint32_t b) { return int32_t(a - b); }

uint32_t segmentRoom(const ikcpcb* kcp) { return kcp->mtu - HeaderSize; }

void measure(ikcpcb* kcp, uint32_t sentAt) {
    const int32_t took = distance(kcp->current, sentAt);
    // The time comes back from the peer, so one from the future or over a minute old is ignored.
    if (took < 0 || took > int32_t(MostPatience)) return;
    if (!kcp->measured) {
        kcp->measured = true;
        kcp->roundTrip = took;
        kcp->deviation = took / 2.0;
    } else {
        // The deviation goes first, as it's measured from the old mean. After a first trip of 100
        // ms (deviation 50), one of 60 gives deviation 47.5 and mean 95; with an interval of 30,
        // patience falls from 300 to 95 + 4 * 47.5 = 285.
        kcp->deviation += (std::abs(took - kcp->roundTrip) - kcp->deviation) / 4;
        kcp->roundTrip += (took - kcp->roundTrip) / 8;
    }
    const double patience = kcp->roundTrip + std::max<double>(kcp->interval, 4 * kcp->deviation);
    kcp->patience = std::clamp(uint32_t(patience), kcp->leastPatience, MostPatience);
}

// Removes from the front only, so that flying[i] keeps the number firstFlying + i. Segments that
// arrived out of turn stay as holes until those before them are done.
void dropArrived(ikcpcb* kcp) {
    while (!kcp->flying.empty() && kcp->flying.front().arrived) {
        kcp->flying.pop_front();
        kcp->firstFlying++;
    }
}

// The peer has everything before this number.
void acceptAllBefore(ikcpcb* kcp, uint32_t number) {
    // Unsigned, so an old number becomes huge: 8 against a firstFlying of 10 gives 4294967294 and
    // fails the test below.
    const uint32_t count = number - kcp->firstFlying;
    if (count > kcp->flying.size()) return;  // old, or never sent
    for (uint32_t i = 0; i < count; i++) kcp->flying[i].arrived = true;
    dropArrived(kcp);
}

void acceptAck(ikcpcb* kcp, uint32_t number, uint32_t time) {
    const uint32_t index = number - kcp->firstFlying;
    if (index >= kcp->flying.size() || kcp->flying[index].arrived) return;
    ikcpcb::Waiting& segment = kcp->flying[index];
    segment.arrived = true;
    segment.data = {};
    measure(kcp, time);
    // The time tells whether it was the last copy that arrived; an earlier one says nothing about what was sent since.
    if (time == segment.sentAt) kcp->newestArrived = std::max(kcp->newestArrived, segment.turn);
    // Last, as it may remove the segment that is still referred to above.
    dropArrived(kcp);
}

void makeReady(ikcpcb* kcp) {
    while (!kcp->early.empty() && kcp->early.front().here && kcp->ready.size() < kcp->receiveWindow) {
        kcp->wholeMessages += kcp->early.front().fragment == 0;
        kcp->ready.push_back(std::move(kcp->early.front()));
        kcp->early.pop_front();
        // The first place in early stands for nextNumber, so both move together.
        kcp->nextNumber++;
    }
}

void acceptData(ikcpcb* kcp, const Header& header, const char* data) {
    const int32_t index = distance(header.number, kcp->nextNumber);
    // Beyond the window nothing is acknowledged, so the peer has to send it again.
    if (index >= int32_t(kcp->receiveWindow)) return;
    // Old ones too: their acknowledgement was lost.
    kcp->acknowledgements.push_back({header.number, header.time});
    if (index < 0) return;
    // Makes empty places for the missing ones: with nextNumber 5, number 8 has index 3 and early
    // grows to 4.
    if (size_t(index) >= kcp->early.size()) kcp->early.resize(index + 1);
    ikcpcb::Received& segment = kcp->early[index];
    if (segment.here) return;
    segment = {{data, data + header.length}, header.fragment, true};
    makeReady(kcp);
}

// Puts segments into datagrams as full as they get.
class Packer {
public:
    explicit Packer(ikcpcb* kcp) : kcp_(kcp) {
        // ready may hold more than the window after ikcp_wndsize made it smaller; the room is then
        // 0 instead of wrapping around.
        const size_t room = kcp->receiveWindow - std::min<size_t>(kcp->ready.size(), kcp->receiveWindow);
        header_ = {kcp->conv, Ack, 0, uint16_t(std::min<size_t>(room, 65535)), 0, 0, kcp->nextNumber, 0};
        kcp->datagram.clear();
    }
    ~Packer() { send(); }

    void add(Command command, uint32_t number, uint32_t time, uint8_t fragment = 0, const std::vector<char>& data = {}) {
        if (kcp_->datagram.size() + HeaderSize + data.size() > kcp_->mtu) send();
        header_.command = command;
        header_.fragment = fragment;
        header_.number = number;
        header_.time = time;
        header_.length = data.size();
        writeHeader(header_, kcp_->datagram);
        kcp_->datagram.insert(kcp_->datagram.end(), data.begin(), data.end());
    }

private:
    void send() {
        if (kcp_->datagram.empty()) return;
        if (kcp_->output) kcp_->output(kcp_->datagram.data(), int(kcp_->datagram.size()), kcp_, kcp_->user);
        kcp_->datagram.clear();
    }
    ikcpcb* kcp_;
    Header header_;
};

// A peer without room is asked from time to time, since its word that there is room again may get lost.
bool mustAskWindow(ikcpcb* kcp) {
    if (kcp->peerWindow > 0) {
        kcp->askWindowPause = 0;
        return false;
    }
    // The first call only starts the pause. The question goes out after 500 ms, then after 750
    // more, then 1,125, up to 10 seconds apart.
    const bool first = kcp->askWindowPause == 0;
    if (!first && distance(kcp->current, kcp->askWindowAt) < 0) return false;
    kcp->askWindowPause = first ? FirstAskPause : std::min(kcp->askWindowPause * 3 / 2, MostAskPause);
    kcp->askWindowAt = kcp->current + kcp->askWindowPause;
    return !first;
}

// Moves into flying what the windows allow.
void takeOff(ikcpcb* kcp) {
    // The window counts all places in flying, holes too. A segment gets its number here, from its
    // place.
    size_t window = std::min(kcp->sendWindow, kcp->peerWindow);
    if (kcp->congestionControl) window = std::min(window, size_t(kcp->congestionWindow));
    while (!kcp->waiting.empty() && kcp->flying.size() < window) {
        kcp->flying.push_back(std::move(kcp->waiting.front()));
        kcp->waiting.pop_front();
    }
}

// Sends a segment for the first time or again, if it's time to.
void sendDue(ikcpcb* kcp, Packer& packer) {
    bool skipped = false, late = false;
    uint32_t number = kcp->firstFlying;
    for (ikcpcb::Waiting& segment : kcp->flying) {
        const uint32_t own = number++;
        if (segment.arrived) continue;
        if (segment.turn == 0) {
            segment.patience = kcp->patience;
        } else if (kcp->fastResend && segment.turn + kcp->fastResend <= kcp->newestArrived) {
            // Something sent at least fastResend turns later has arrived, so this one is taken for
            // lost: with fastResend 2, turn 7 goes again once turn 9 has arrived.
            segment.patience = kcp->patience;
            skipped = true;
        } else if (distance(kcp->current, segment.resendAt) >= 0) {
            // Each miss stretches the wait: from 200 to 300 and 450 when hasty, otherwise at least
            // to 400 and 800.
            const uint32_t more = kcp->hasty ? segment.patience / 2 : std::max(segment.patience, kcp->patience);
            segment.patience = std::min(segment.patience + more, MostPatience);
            late = true;
        } else {
            continue;
        }
        // Each copy gets a new turn, and a sentAt equal to the time in its header, by which
        // acceptAck knows the last copy.
        segment.turn = ++kcp->turns;
        segment.sentAt = kcp->current;
        segment.resendAt = kcp->current + segment.patience;
        packer.add(Data, own, kcp->current, segment.fragment, segment.data);
    }
    // With 20 flying and fastResend 2, a skip leaves a window of 12. A segment that timed out
    // outweighs that and leaves 1, from which ikcp_input grows it quickly back to 10.
    if (skipped || late) kcp->slowStartEnd = std::max(2.0, kcp->flying.size() / 2.0);
    if (skipped) kcp->congestionWindow = kcp->slowStartEnd + kcp->fastResend;
    if (late) kcp->congestionWindow = 1;
}

}  // namespace

ikcpcb* ikcp_create(uint32_t conv, void* user) { return new ikcpcb{conv, user}; }

void ikcp_release(ikcpcb* kcp) { delete kcp; }

uint32_t ikcp_getconv(const char* data, long size) { return size < long(HeaderSize) ? 0 : readHeader(data).conv; }

bool ikcp_opens(const char* data, long size) {
    if (size < long(HeaderSize)) return false;
    const Header first = readHeader(data);
    return first.command == Data && first.number == 0;
}

// An error ends the reading midway: segments before the bad one have been taken in, but the peer's
// unacknowledged number is then not applied.
int ikcp_input(ikcpcb* kcp, const char* data, long size) {
    if (!data || size < long(HeaderSize)) return -1;
    const uint32_t before = kcp->firstFlying;
    uint32_t unacknowledged = before;
    while (size >= long(HeaderSize)) {
        const Header header = readHeader(data);
        data += HeaderSize;
        size -= HeaderSize;
        if (header.conv != kcp->conv) return -1;
        if (header.length > size_t(size)) return -2;
        if (header.command < Data || header.command > TellWindow) return -3;

        kcp->peerWindow = header.window;
        unacknowledged = header.unacknowledged;
        if (header.command == Data) acceptData(kcp, header, data);
        if (header.command == Ack) acceptAck(kcp, header.number, header.time);
        if (header.command == AskWindow) kcp->tellWindow = true;
        data += header.length;
        size -= header.length;
    }
    // Last, since acknowledgements are measured on segments that still fly.
    acceptAllBefore(kcp, unacknowledged);
    // One step per segment that left flying: a whole one below slowStartEnd, above it 1/window, so
    // about one per full window.
    for (uint32_t i = before; i != kcp->firstFlying && kcp->congestionWindow < kcp->sendWindow; i++)
        kcp->congestionWindow += kcp->congestionWindow < kcp->slowStartEnd ? 1 : 1 / kcp->congestionWindow;
    return 0;
}

int ikcp_send(ikcpcb* kcp, const char* buffer, int length) {
    if (length < 0) return -1;
    const size_t room = segmentRoom(kcp);
    size_t left = length;
    if (!kcp->stream && left > room * MostFragments) return -2;
    if (kcp->stream && !kcp->waiting.empty() && kcp->waiting.back().data.size() < room) {
        std::vector<char>& last = kcp->waiting.back().data;
        const size_t more = std::min(left, room - last.size());
        last.insert(last.end(), buffer, buffer + more);
        buffer += more;
        left -= more;
    }
    while (left > 0) {
        const size_t count = std::min(left, room);
        left -= count;
        // Counts the pieces still to follow: 3,000 bytes at 1,376 each give 2, 1, 0. In a stream
        // each segment is its own message.
        kcp->waiting.push_back({{buffer, buffer + count}, uint8_t(kcp->stream ? 0 : (left + room - 1) / room)});
        buffer += count;
    }
    return 0;
}

int ikcp_peeksize(const ikcpcb* kcp) {
    if (kcp->wholeMessages == 0) return -1;
    size_t size = 0;
    for (const ikcpcb::Received& segment : kcp->ready) {
        size += segment.data.size();
        if (segment.fragment == 0) break;
    }
    return int(size);
}

int ikcp_recv(ikcpcb* kcp, char* buffer, int length) {
    const int size = ikcp_peeksize(kcp);
    if (size < 0) return -1;
    if (size > length) return -3;
    // Noted before anything is taken: a peer that saw no room must hear when there is some, unless
    // makeReady fills it again.
    const bool full = kcp->ready.size() >= kcp->receiveWindow;
    for (bool last = false; !last; kcp->ready.pop_front()) {
        const ikcpcb::Received& segment = kcp->ready.front();
        buffer = std::copy(segment.data.begin(), segment.data.end(), buffer);
        last = segment.fragment == 0;
    }
    kcp->wholeMessages--;
    makeReady(kcp);
    if (full && kcp->ready.size() < kcp->receiveWindow) kcp->tellWindow = true;
    return size;
}

void ikcp_flush(ikcpcb* kcp) {
    // Takes the window and nextNumber as they are now, and sends the last datagram when it goes
    // out of scope, after sendDue.
    Packer packer(kcp);
    for (const auto& [number, time] : kcp->acknowledgements) packer.add(Ack, number, time);
    kcp->acknowledgements.clear();
    if (mustAskWindow(kcp)) packer.add(AskWindow, 0, 0);
    if (kcp->tellWindow) packer.add(TellWindow, 0, 0);
    kcp->tellWindow = false;
    takeOff(kcp);
    sendDue(kcp, packer);
}

void ikcp_update(ikcpcb* kcp, uint32_t current) {
    kcp->current = current;
    const int32_t late = distance(current, kcp->nextFlush);
    // Too early, unless the flush lies more than an interval ahead, as after a jump of the clock.
    if (kcp->updated && late < 0 && late >= -int32_t(kcp->interval)) return;
    // On the beat, unless that was missed altogether.
    const bool onBeat = kcp->updated && late >= 0 && late < int32_t(kcp->interval);
    // With interval 30 and nextFlush 1000, a call at 1012 sets 1030, one at 1050 sets 1080.
    kcp->nextFlush = (onBeat ? kcp->nextFlush : current) + kcp->interval;
    kcp->updated = true;
    ikcp_flush(kcp);
}

// Values below 0 leave a setting alone. nc above 0 turns congestion control off.
int ikcp_nodelay(ikcpcb* kcp, int nodelay, int interval, int resend, int nc) {
    if (nodelay >= 0) {
        kcp->hasty = nodelay > 0;
        kcp->leastPatience = nodelay > 0 ? 30 : 100;
    }
    if (interval >= 0) kcp->interval = std::clamp(interval, 10, 5000);
    if (resend >= 0) kcp->fastResend = resend;
    if (nc >= 0) kcp->congestionControl = nc == 0;
    return 0;
}

int ikcp_wndsize(ikcpcb* kcp, int sendWindow, int receiveWindow) {
    if (sendWindow > 0) kcp->sendWindow = sendWindow;
    if (receiveWindow > 0) kcp->receiveWindow = std::max<uint32_t>(receiveWindow, LeastReceiveWindow);
    return 0;
}

int ikcp_setmtu(ikcpcb* kcp, int mtu) {
    if (mtu < 50) return -1;
    // Segments already cut keep their size, so this belongs before the first ikcp_send.
    kcp->mtu = mtu;
    return 0;
}
