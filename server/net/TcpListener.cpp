#include "TcpListener.h"
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

// A client that reads nothing must not fill our memory.
constexpr size_t kMostUnsent = 64 << 20, kMostPeers = 1000;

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
        flush(peer);
        close(peer.socket);
    }
    close(m_socket);
}

void TcpListener::Update() {
    pollfd door{m_socket, POLLIN, 0};
    const bool isKnocked = poll(&door, 1, 0) > 0;  // far cheaper than an accept that finds nobody
    for (int socket;
         isKnocked && m_peers.size() < kMostPeers && (socket = accept4(m_socket, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;) {
        const int on = 1;
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        m_peers.emplace(++m_lastId, Peer{socket, {}});
    }
    std::vector<Id> ids;  // the callbacks may close others
    for (auto& [id, peer] : m_peers) ids.push_back(id);
    for (Id id : ids) {
        const bool here = receive(id);
        const auto peer = m_peers.find(id);
        if (peer == m_peers.end()) continue;
        // Who has only finished talking still gets the answer.
        if (flush(peer->second) && here && !(peer->second.closing && peer->second.unsent.empty())) continue;
        const bool told = !peer->second.closing;
        drop(id);
        if (told && onClosed) onClosed(id);
    }
}

bool TcpListener::receive(Id id) {
    std::vector<uint8_t> bytes(64 << 10);
    for (;;) {
        const auto peer = m_peers.find(id);
        if (peer == m_peers.end()) return true;
        const ssize_t got = recv(peer->second.socket, bytes.data(), bytes.size(), 0);
        if (got < 0) return errno == EAGAIN || errno == EINTR;
        if (got == 0) return false;
        if (onData && !peer->second.closing) onData(id, std::span(bytes).first(got));
    }
}

bool TcpListener::flush(Peer& peer) {
    while (!peer.unsent.empty()) {
        const ssize_t sent = send(peer.socket, peer.unsent.data(), peer.unsent.size(), MSG_NOSIGNAL);
        if (sent < 0) return errno == EAGAIN || errno == EINTR;
        peer.unsent.erase(peer.unsent.begin(), peer.unsent.begin() + sent);
    }
    return true;
}

void TcpListener::Write(Id id, std::span<const uint8_t> bytes) {
    const auto peer = m_peers.find(id);
    if (peer == m_peers.end() || peer->second.unsent.size() + bytes.size() > kMostUnsent) return;
    peer->second.unsent.insert(peer->second.unsent.end(), bytes.begin(), bytes.end());
}

void TcpListener::Close(Id id) {
    if (const auto peer = m_peers.find(id); peer != m_peers.end()) peer->second.closing = true;
}

bool TcpListener::isSending() const {
    for (auto& [id, peer] : m_peers)
        if (!peer.unsent.empty()) return true;
    return false;
}

bool TcpListener::isFromThisMachine(Id id) const {
    const auto peer = m_peers.find(id);
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    if (peer == m_peers.end() || getpeername(peer->second.socket, reinterpret_cast<sockaddr*>(&address), &size) != 0) return false;
    if (address.ss_family == AF_INET6) return IN6_IS_ADDR_LOOPBACK(&reinterpret_cast<sockaddr_in6&>(address).sin6_addr);
    return address.ss_family == AF_INET && ntohl(reinterpret_cast<sockaddr_in&>(address).sin_addr.s_addr) >> 24 == 127;
}

void TcpListener::drop(Id id) {
    const auto peer = m_peers.find(id);
    close(peer->second.socket);
    m_peers.erase(peer);
}
