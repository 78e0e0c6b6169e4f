#include "TcpListener.h"
#include "Ext/net/UDPListener.h"
#include <algorithm>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

// A client in the background says nothing for up to 75 seconds and comes back on the same connection.
constexpr int32_t kStrangersSilence = 10'000, kSilence = 90'000;  // milliseconds

std::unique_ptr<TcpListener> TcpListener::Listen(const std::string& address, int port) {
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = AI_PASSIVE | AI_NUMERICHOST;
    if (getaddrinfo(address.c_str(), std::to_string(port).c_str(), &wanted, &found)) return nullptr;
    const int socket = ::socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), on = 1;
    if (socket >= 0) setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const bool bound = socket >= 0 && bind(socket, found->ai_addr, found->ai_addrlen) == 0 && listen(socket, 64) == 0;
    freeaddrinfo(found);
    if (bound) return std::unique_ptr<TcpListener>(new TcpListener(socket));
    if (socket >= 0) close(socket);
    return nullptr;
}

TcpListener::~TcpListener() {
    for (auto& [id, peer] : m_peers) {
        flush(peer, 0);
        close(peer.socket);
    }
    close(m_socket);
}

void TcpListener::accept(uint32_t current) {
    pollfd door{m_socket, POLLIN, 0};
    // Far cheaper than an accept that finds nobody.
    if (poll(&door, 1, 0) <= 0) return;
    sockaddr_storage from{};
    socklen_t size = sizeof from;
    for (int socket; (socket = accept4(m_socket, reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;
         size = sizeof from) {
        const int on = 1;
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        if (m_peers.size() >= PeerPlace::kMost) makeRoom(current);
        m_peers.emplace(++m_lastId, Peer{{UDPListener::hostOf({reinterpret_cast<const char*>(&from), size}), current}, socket});
    }
}

void TcpListener::makeRoom(uint32_t current) {
    end(std::ranges::min_element(m_peers, {}, [&](auto& entry) { return entry.second.worth(current); })->first);
}

void TcpListener::Update(uint32_t current) {
    accept(current);
    std::vector<Id> ids;  // the callbacks may close others
    for (auto& [id, peer] : m_peers) ids.push_back(id);
    for (Id id : ids) {
        const bool here = receive(id, current);
        const auto found = m_peers.find(id);
        if (found == m_peers.end()) continue;
        Peer& peer = found->second;
        // Who has only finished talking still gets the answer.
        const bool isOpen = flush(peer, current) && here && !peer.isLost && !(peer.closing && peer.unsent.empty());
        const bool isStranger = peer.standing == PeerPlace::kStranger, mayEnd = isStranger || endsSilent;
        if (!isOpen || (mayEnd && int32_t(current - peer.lastHeard) > (isStranger ? kStrangersSilence : kSilence))) end(id);
    }
}

bool TcpListener::receive(Id id, uint32_t current) {
    if (isReady && !isReady(id)) return true;
    Peer& peer = m_peers.at(id);
    uint8_t bytes[64 << 10];
    const ssize_t got = recv(peer.socket, bytes, sizeof bytes, 0);
    if (got < 0) return errno == EAGAIN || errno == EINTR;
    if (got == 0) return false;
    peer.lastHeard = current;
    if (onData && !peer.closing) onData(id, std::span(bytes).first(got));
    return true;
}

bool TcpListener::flush(Peer& peer, uint32_t current) {
    bool isOpen = true;
    while (peer.sent < peer.unsent.size()) {
        const ssize_t sent = send(peer.socket, peer.unsent.data() + peer.sent, peer.unsent.size() - peer.sent, MSG_NOSIGNAL);
        if (sent < 0) {
            isOpen = errno == EAGAIN || errno == EINTR;
            break;
        }
        peer.sent += sent;
        peer.lastHeard = current;  // a long download is no silence
    }
    // The rest isn't moved for every few bytes that go out.
    if (peer.sent > peer.unsent.size() / 2) {
        peer.unsent.erase(peer.unsent.begin(), peer.unsent.begin() + peer.sent);
        peer.sent = 0;
    }
    return isOpen;
}

void TcpListener::Write(Id id, std::span<const uint8_t> bytes) {
    const auto found = m_peers.find(id);
    if (found == m_peers.end()) return;
    Peer& peer = found->second;
    // Without one answer the others would mean something else, so the connection ends.
    if (!peer.unsent.empty() && peer.unsent.size() - peer.sent + bytes.size() > UDPListener::MostWaiting) peer.isLost = true;
    if (!peer.isLost) peer.unsent.insert(peer.unsent.end(), bytes.begin(), bytes.end());
}

void TcpListener::Close(Id id) {
    if (const auto peer = m_peers.find(id); peer != m_peers.end()) peer->second.closing = true;
}

void TcpListener::setStanding(Id id, PeerPlace::Standing standing) {
    if (const auto peer = m_peers.find(id); peer != m_peers.end()) peer->second.standing = standing;
}

bool TcpListener::isSending() const {
    for (auto& [id, peer] : m_peers)
        if (!peer.unsent.empty()) return true;
    return false;
}

std::string TcpListener::addressOf(Id id) const {
    const auto peer = m_peers.find(id);
    return peer == m_peers.end() ? "" : peer->second.host;
}

std::string TcpListener::ownAddressOf(Id id) const {
    const auto peer = m_peers.find(id);
    sockaddr_storage own{};
    socklen_t size = sizeof own;
    const bool isKnown = peer != m_peers.end() && getsockname(peer->second.socket, reinterpret_cast<sockaddr*>(&own), &size) == 0;
    return isKnown ? UDPListener::hostOf({reinterpret_cast<const char*>(&own), size}) : "";
}

void TcpListener::end(Id id) {
    const auto peer = m_peers.find(id);
    const bool isTold = !peer->second.closing;
    close(peer->second.socket);
    m_peers.erase(peer);
    if (isTold && onClosed) onClosed(id);
}
