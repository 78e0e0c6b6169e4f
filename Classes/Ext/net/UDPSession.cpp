/*
 * Runs the client's end of one KCP conversation over a connected, non-blocking UDP socket, with
 * parity datagrams if wanted. Write only queues; Update takes in what has arrived, then lets KCP
 * send through out_wrapper, which adds parity when fec_ is set. Messages come out through either
 * Read, whole or as a stream of bytes. Nothing moves without Update, so the caller has to repeat
 * it, with Wait in between.
 */
#include "UDPSession.h"

#include "FEC.h"
#include "Waker.h"

#include <algorithm>
#include <cstring>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/ip.h>
#include <poll.h>
#include <random>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr size_t LongestDatagram = 2048;
// Enough for a full window, so that a burst survives until the next Update.
constexpr int SocketBuffer = 4 << 20;
// A flood may fill an Update, but not hold it for ever.
constexpr int MostDatagrams = 4096;

// The lowest byte comes first: 1, 2, 0, 0 is 513. The last byte is cast, since shifting it by 24
// could overflow an int.
uint32_t conversationOf(const uint8_t* bytes) { return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t(bytes[3]) << 24; }

const char* asChars(const uint8_t* bytes) { return reinterpret_cast<const char*>(bytes); }

}  // namespace

std::unique_ptr<UDPSession> UDPSession::Dial(const std::string& host, int port) { return dial(host, port, AF_UNSPEC, 0); }

// Takes a numeric address only; a name fails without a lookup.
std::unique_ptr<UDPSession> UDPSession::dialIPv6(const std::string& host, int port) { return dial(host, port, AF_INET6, AI_NUMERICHOST); }

std::unique_ptr<UDPSession> UDPSession::DialWithOptions(const std::string& host, int port, int dataShards, int parityShards) {
    auto session = Dial(host, port);
    // Both counts have to be above 0, or the session goes without parity. Dialling has sent
    // nothing yet, so even the first datagram gets the parity header.
    if (session && dataShards > 0 && parityShards > 0) {
        session->fec_ = FEC::New(3 * (dataShards + parityShards), dataShards, parityShards);
        session->shards_.resize(dataShards + parityShards);
        session->dataShards_ = dataShards;
    }
    return session;
}

std::unique_ptr<UDPSession> UDPSession::dial(const std::string& host, int port, int family, int flags) {
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = family;
    wanted.ai_socktype = SOCK_DGRAM;
    wanted.ai_flags = flags;
    if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found)) return nullptr;
    std::unique_ptr<UDPSession> session;
    for (addrinfo* address = found; address && !session; address = address->ai_next) {
        const int socket = ::socket(address->ai_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        if (socket < 0) continue;
        // For UDP, connect sends nothing. It fails for an address without a route, and then the
        // next one is tried, but success doesn't mean that anybody answers. From here on the
        // socket hears only that peer.
        if (connect(socket, address->ai_addr, address->ai_addrlen) == 0) session = createSession(socket);
        else close(socket);
    }
    freeaddrinfo(found);
    return session;
}

std::unique_ptr<UDPSession> UDPSession::createSession(int socket) {
    setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &SocketBuffer, sizeof SocketBuffer);
    return std::unique_ptr<UDPSession>(new UDPSession(socket));
}

// The shift keeps the conversation number below 2^31. KCP holds on to `this` for out_wrapper, so
// the object must not move.
UDPSession::UDPSession(int socket) : socket_(socket), kcp_(ikcp_create(std::random_device()() >> 1, this)) { kcp_->output = out_wrapper; }

UDPSession::~UDPSession() {
    close(socket_);
    ikcp_release(kcp_);
}

void UDPSession::Update(uint32_t current) {
    // First, since acknowledgements are measured against it.
    kcp_->current = current;
    uint8_t datagram[LongestDatagram];
    for (int i = 0; i < MostDatagrams; i++) {
        const ssize_t length = recv(socket_, datagram, sizeof datagram, 0);
        // Usually nothing is left, but a connected socket also reports a refused port this way.
        // Whatever is behind it waits for the next Update.
        if (length < 0) break;
        // Before the first answer it may only mean that our opening datagram is late.
        if (length == ikcp_forgottenSize) forgotten_ |= heard_ && conversationOf(datagram) == kcp_->conv;
        else if (fec_) inputWithParity(datagram, length);
        else input(datagram, length);
    }
    // Last, so that acknowledgements of what has just come leave at once.
    ikcp_flush(kcp_);
}

void UDPSession::Wait(int milliseconds, Waker* waker) {
    // poll skips an fd of -1, so without a waker only the socket and the time count. The waker is
    // cleared afterwards, or the next Wait would return at once.
    pollfd waited[] = {{socket_, POLLIN, 0}, {waker ? waker->fd() : -1, POLLIN, 0}};
    poll(waited, 2, milliseconds);
    if (waker) waker->clear();
}

int UDPSession::Read(std::vector<uint8_t>& message) {
    // An empty message says nothing, but would keep those behind it from being read.
    int size;
    while ((size = ikcp_peeksize(kcp_)) == 0) ikcp_recv(kcp_, nullptr, 0);
    // Nothing complete has come; `message` stays as it was.
    if (size < 0) return 0;
    message.resize(size);
    return ikcp_recv(kcp_, reinterpret_cast<char*>(message.data()), size);
}

int UDPSession::Read(uint8_t* bytes, int size) {
    // Refilled only when used up, so one call never joins two messages: 10 bytes read by 4 come as
    // 4, 4 and 2. The clear is needed because the other Read leaves stream_ alone when nothing has
    // come, and the old bytes would be read again. A 0 means nothing yet, not the end.
    if (streamRead_ == stream_.size()) {
        streamRead_ = 0;
        stream_.clear();
        Read(stream_);
    }
    const size_t count = std::min<size_t>(std::max(size, 0), stream_.size() - streamRead_);
    std::copy_n(stream_.begin() + streamRead_, count, bytes);
    streamRead_ += count;
    return int(count);
}

int UDPSession::Write(const uint8_t* bytes, int length) {
    const int error = ikcp_send(kcp_, asChars(bytes), length);
    return error < 0 ? error : length;
}

void UDPSession::SetDSCP(int dscp) {
    // The value fills the upper six bits of the service byte: 46 becomes 184.
    const int service = dscp * 4 % 256;
    setsockopt(socket_, IPPROTO_IP, IP_TOS, &service, sizeof service);
    setsockopt(socket_, IPPROTO_IPV6, IPV6_TCLASS, &service, sizeof service);  // the one that doesn't fit fails
}

void UDPSession::input(const uint8_t* bytes, size_t length) { heard_ |= ikcp_input(kcp_, asChars(bytes), length) == 0; }

void UDPSession::inputWithParity(const uint8_t* bytes, size_t length) {
    // A shard begins with its length, which counts itself; rebuilt ones have padding behind the datagram.
    const auto inputShard = [&](const std::vector<uint8_t>& shard) {
        if (shard.size() <= 2) return;
        const size_t size = shard[0] | shard[1] << 8;
        if (size >= 2 && size <= shard.size()) input(shard.data() + 2, size - 2);
    };
    if (length < FEC::HeaderSize) return;
    const fecPacket packet = fec_->Decode(bytes, length);
    if (packet.type != FEC::DataType && packet.type != FEC::ParityType) return;
    // Data goes to KCP at once, without waiting for its set. If a rebuilt shard brings the same
    // segment again, KCP drops the duplicate.
    if (packet.type == FEC::DataType) inputShard(*packet.data);
    try {
        for (const auto& shard : fec_->Input(packet)) inputShard(*shard);
    } catch (const std::exception&) {
        // Shards that don't belong together: KCP sends again what is missing.
    }
}

int UDPSession::out_wrapper(const char* bytes, int length, ikcpcb*, void* user) {
    auto* session = static_cast<UDPSession*>(user);
    if (session->fec_) session->outputWithParity(bytes, length);
    else session->output(bytes, length);
    return length;
}

// Lays out the header, two bytes of size and KCP's bytes. The data leaves at once and a copy
// without the header is kept for the parity, so parity delays nothing.
void UDPSession::outputWithParity(const char* bytes, int length) {
    std::vector<uint8_t> datagram(FEC::HeaderSize + 2 + length);
    std::memcpy(&datagram[FEC::HeaderSize + 2], bytes, length);
    fec_->MarkData(datagram.data(), length);
    output(datagram.data(), datagram.size());
    shards_[packetIndex_++] = std::make_shared<std::vector<uint8_t>>(datagram.begin() + FEC::HeaderSize, datagram.end());
    // Parity follows only a full set: with 10 + 3 shards, the tenth datagram brings three more. An
    // unfinished set waits for later datagrams, across Updates too.
    if (packetIndex_ < dataShards_) return;

    packetIndex_ = 0;
    fec_->Encode(shards_);
    for (size_t i = dataShards_; i < shards_.size(); i++) {
        datagram.resize(FEC::HeaderSize + shards_[i]->size());
        fec_->MarkFEC(datagram.data());
        std::copy(shards_[i]->begin(), shards_[i]->end(), datagram.begin() + FEC::HeaderSize);
        output(datagram.data(), datagram.size());
    }
}

// A failed send is treated like a loss on the way, which KCP makes good by sending again.
void UDPSession::output(const void* bytes, size_t length) { send(socket_, bytes, length, MSG_NOSIGNAL); }
