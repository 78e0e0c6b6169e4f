/*
 * Serves many KCP sessions over one non-blocking UDP socket. Update drives it all: it sets the
 * clocks, feeds each datagram to its sender's session or begins a new one, hands complete messages
 * to onMessage, and last flushes or ends each session. Write only queues, so an answer written
 * inside onMessage leaves in that same Update. Sessions are kept by id, and a second map leads
 * from the sender's address to the id; both have to change together. Since callbacks may close
 * sessions, Update goes by a list of ids and looks each one up again.
 */
#include "UDPListener.h"
#include "engine/base/find.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <vector>

namespace {

constexpr int ListenerBuffer = 4 << 20;
// What is beyond this stays in the socket for the next Update, so a flood can't keep the sessions
// from being flushed.
constexpr int MostDatagramsHeard = 4096;  // in one Update
constexpr size_t LongestPiece = 64 << 10;
constexpr int32_t Silence = 60'000;  // milliseconds until a session ends

// More would overflow the socket buffer of a client that didn't ask for a larger one, and most datagrams be sent twice.
constexpr int SendWindow = 128;

// `own` is the address of this machine that was dialled. Where it listens at all that it has, an answer from another one isn't heard.
using Note = char[CMSG_SPACE(sizeof(in_pktinfo))];

// `address` gets the raw bytes of the sockaddr, which serve as map key and as destination for
// sendTo. `own` is set only when the kernel adds an IPv4 note; otherwise it keeps the caller's
// value.
ssize_t receiveFrom(int socket, std::span<char> datagram, std::string& address, in_addr& own) {
    sockaddr_storage from;
    iovec part{datagram.data(), datagram.size()};
    alignas(cmsghdr) Note notes;
    msghdr message{&from, sizeof from, &part, 1, notes, sizeof notes, 0};
    const ssize_t length = recvmsg(socket, &message, 0);
    if (length < 0) return length;
    address.assign(reinterpret_cast<const char*>(&from), message.msg_namelen);
    for (cmsghdr* note = CMSG_FIRSTHDR(&message); note; note = CMSG_NXTHDR(&message, note))
        if (note->cmsg_level == IPPROTO_IP && note->cmsg_type == IP_PKTINFO)
            own = reinterpret_cast<const in_pktinfo*>(CMSG_DATA(note))->ipi_spec_dst;
    return length;
}

// An `own` of zero leaves the choice of the source address to the kernel. The result of sendmsg is
// ignored: a datagram that a full buffer refuses counts as lost on the way, and KCP sends its data
// again.
void sendTo(int socket, const std::string& address, in_addr own, const char* bytes, size_t length) {
    iovec part{const_cast<char*>(bytes), length};
    alignas(cmsghdr) Note notes{};
    msghdr message{const_cast<char*>(address.data()), socklen_t(address.size()), &part, 1, notes, sizeof notes, 0};
    cmsghdr* note = CMSG_FIRSTHDR(&message);
    note->cmsg_len = CMSG_LEN(sizeof(in_pktinfo));
    note->cmsg_level = IPPROTO_IP;
    note->cmsg_type = IP_PKTINFO;
    reinterpret_cast<in_pktinfo*>(CMSG_DATA(note))->ipi_spec_dst = own;
    sendmsg(socket, &message, MSG_DONTWAIT | MSG_NOSIGNAL);
}

}  // namespace

UDPListener::Session::Session(UDPListener* listener, const std::string& address, in_addr own, uint32_t conv)
    : PeerPlace{hostOf(address)}, listener(listener), address(address), own(own), kcp(ikcp_create(conv, this), ikcp_release) {
    // KCP's quick mode: a 30 ms interval, resending after two later acknowledgements have skipped
    // a segment, and no congestion window. That leaves the send window below as the limit.
    ikcp_nodelay(kcp.get(), 1, 30, 2, 1);
    ikcp_wndsize(kcp.get(), SendWindow, 1024);
    // KCP takes a plain function, so the session comes back through `user`. It must therefore stay
    // at its address, which the unique_ptr in sessions_ sees to.
    kcp->output = [](const char* bytes, int length, ikcpcb*, void* user) {
        const auto* session = static_cast<Session*>(user);
        sendTo(session->listener->socket_, session->address, session->own, bytes, size_t(length));
        return length;
    };
}

// The address has to be numeric, so no name lookup can block here. `found` is freed only after
// bind, which still reads the address in it.
std::unique_ptr<UDPListener> UDPListener::Listen(const std::string& address, int port) {
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_socktype = SOCK_DGRAM;
    wanted.ai_flags = AI_PASSIVE | AI_NUMERICHOST;
    if (getaddrinfo(address.c_str(), std::to_string(port).c_str(), &wanted, &found)) return nullptr;
    const int socket = ::socket(found->ai_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const bool bound = socket >= 0 && bind(socket, found->ai_addr, found->ai_addrlen) == 0;
    freeaddrinfo(found);
    if (!bound) {
        if (socket >= 0) close(socket);
        return nullptr;
    }
    const int on = 1;
    setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &ListenerBuffer, sizeof ListenerBuffer);
    setsockopt(socket, IPPROTO_IP, IP_PKTINFO, &on, sizeof on);
    return std::unique_ptr<UDPListener>(new UDPListener(socket));
}

UDPListener::~UDPListener() { close(socket_); }

int UDPListener::port() const {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    // The port stands at the same place in both kinds of address.
    return ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port);
}

void UDPListener::Update(uint32_t current) {
    // Before any input, since KCP measures acknowledgements against this clock.
    for (auto& [id, session] : sessions_) session->kcp->current = current;
    for (int i = 0; i < MostDatagramsHeard; i++) {
        char datagram[2048];
        std::string address;
        in_addr own{};
        const ssize_t length = receiveFrom(socket_, datagram, address, own);
        if (length < 0) break;
        input(address, own, datagram, length, current);
    }
    std::vector<Id> ids;  // the callbacks may close sessions
    for (const auto& [id, session] : sessions_) ids.push_back(id);
    for (const Id id : ids) readMessages(id);
    for (const Id id : ids) {
        Session* session = find(id);
        if (!session) continue;
        // The signed difference survives the wrap of the 32-bit clock: heard at 4,294,967,196 and
        // now at 100 makes 200 ms.
        if (session->isLost || (endsSilent && int32_t(current - session->lastHeard) > Silence)) end(id);
        else ikcp_flush(session->kcp.get());
    }
}

void UDPListener::input(const std::string& address, in_addr own, const char* datagram, long length, uint32_t current) {
    const uint32_t conv = ikcp_getconv(datagram, length);
    const auto known = byAddress_.find(address);
    Session* session = known == byAddress_.end() ? nullptr : find(known->second);
    if (!session || session->kcp->conv != conv) {
        // Late datagrams of a session that has ended don't begin one. Who goes on with one that we don't know is told so.
        if (!ikcp_opens(datagram, length)) {
            // The notice begins with the conversation number, by which the client knows it is
            // meant. Only something longer is answered, so a notice never brings forth another.
            if (length > ikcp_forgottenSize) sendTo(socket_, address, own, datagram, ikcp_forgottenSize);
            return;
        }
        auto fresh = std::make_unique<Session>(this, address, own, conv);
        fresh->kcp->current = fresh->lastHeard = current;
        // The new session isn't in the maps yet, so a datagram that KCP refuses costs neither the
        // old session of this address nor anybody else's place.
        if (ikcp_input(fresh->kcp.get(), datagram, length) < 0) return;
        // Before the count, so that a client who begins anew takes his own former place and nobody
        // else has to go.
        if (session) end(known->second);
        if (sessions_.size() >= PeerPlace::kMost) makeRoom(current);
        byAddress_[address] = ++lastId_;
        sessions_[lastId_] = std::move(fresh);
        return;
    }
    // Only what KCP accepts counts against the silence.
    if (ikcp_input(session->kcp.get(), datagram, length) == 0) session->lastHeard = current;
}

void UDPListener::makeRoom(uint32_t current) {
    // Standing decides first. Of two strangers silent for 200 and 5,000 ms the second goes, as
    // -5,000 is the smaller. There has to be a session.
    end(std::ranges::min_element(sessions_, {}, [&](auto& entry) { return entry.second->worth(current); })->first);
}

void UDPListener::readMessages(Id id) {
    std::vector<uint8_t> message;
    // Looked up for each message, because onMessage may have closed the session. The next message
    // overwrites the buffer, so onMessage must copy what it wants to keep.
    while (Session* session = find(id)) {
        if (isReady && !isReady(id)) return;
        const int size = ikcp_peeksize(session->kcp.get());
        if (size < 0) return;
        message.resize(size);
        ikcp_recv(session->kcp.get(), reinterpret_cast<char*>(message.data()), size);
        if (size > 0 && onMessage) onMessage(id, message);
    }
}

bool UDPListener::Write(Id id, std::span<const uint8_t> bytes) {
    Session* session = find(id);
    if (!session) return false;
    // An upper estimate, each segment counted as a full mtu. At an mtu of 1,400, 2,995 segments
    // make 4,193,000 bytes: 1,304 more still fit, and 1,305 end the session. With nothing waiting,
    // an answer of any size passes.
    const size_t waiting = size_t(ikcp_waitsnd(session->kcp.get())) * session->kcp->mtu;
    // Without one answer the others would mean something else, so the session ends.
    if (waiting > 0 && waiting + bytes.size() > MostWaiting) session->isLost = true;
    // 150,000 bytes become messages of 65,536, 65,536 and 18,928. A lost session takes nothing
    // more, though Write still returns true; the next check in Update ends it.
    while (!session->isLost && !bytes.empty()) {
        const auto piece = bytes.first(std::min(bytes.size(), LongestPiece));
        ikcp_send(session->kcp.get(), reinterpret_cast<const char*>(piece.data()), int(piece.size()));
        bytes = bytes.subspan(piece.size());
    }
    return true;
}

bool UDPListener::isSending() const {
    return std::ranges::any_of(sessions_, [](const auto& entry) {
        const Session& session = *entry.second;
        return session.standing != PeerPlace::kLeft && ikcp_waitsnd(session.kcp.get()) > 0;
    });
}

std::string UDPListener::addressOf(Id id) const {
    const auto found = sessions_.find(id);
    return found == sessions_.end() ? "" : found->second->host;
}

std::string UDPListener::ownAddressOf(Id id) const {
    const auto found = sessions_.find(id);
    char host[INET_ADDRSTRLEN] = "";
    return found == sessions_.end() ? "" : inet_ntop(AF_INET, &found->second->own, host, sizeof host);
}

void UDPListener::setStanding(Id id, PeerPlace::Standing standing) {
    if (Session* session = find(id)) session->standing = standing;
}

std::string UDPListener::hostOf(const std::string& address) {
    char host[NI_MAXHOST] = "";
    getnameinfo(
        reinterpret_cast<const sockaddr*>(address.data()), socklen_t(address.size()), host, sizeof host, nullptr, 0, NI_NUMERICHOST);
    // Who comes by IPv4 to a socket for both.
    constexpr std::string_view mapped = "::ffff:";
    return host + (std::string_view(host).starts_with(mapped) ? mapped.size() : 0);
}

void UDPListener::Close(Id id) {
    const auto found = sessions_.find(id);
    if (found == sessions_.end()) return;
    // While the session still exists, as this is the last chance for queued data to leave.
    ikcp_flush(found->second->kcp.get());
    const auto address = byAddress_.find(found->second->address);
    if (address != byAddress_.end() && address->second == id) byAddress_.erase(address);
    sessions_.erase(found);
}

// The session is gone before onClosed runs, so addressOf gives "" in there; what the callback
// needs to know must be noted earlier.
void UDPListener::end(Id id) {
    Close(id);
    if (onClosed) onClosed(id);
}

UDPListener::Session* UDPListener::find(Id id) { return objectIn(sessions_, id); }
