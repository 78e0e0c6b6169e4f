#include "Connection.h"
#include "UDPSession.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/host/threads.h"
#include "iclock.h"
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using SNCHelper::ServerMessage;

namespace {
constexpr double kHeartbeatInterval = 15, kLongestSilence = 40, kLongestBackground = 60;  // seconds
constexpr int kPause = 15, kBackgroundPause = 1000, kTcpPatience = 10'000;                // milliseconds
constexpr size_t kLongestPiece = 64 << 10;                                                // KCP refuses messages that are much longer

std::vector<std::shared_ptr<Connection>>& stepped() {
    static auto* all = new std::vector<std::shared_ptr<Connection>>;
    return *all;
}
}

class Connection::Line {
public:
    virtual ~Line() = default;
    virtual void write(std::span<const uint8_t> bytes) = 0;
    virtual bool update() = 0;  // sends and receives; false: the other end is gone
    virtual bool read(std::vector<uint8_t>& bytes) = 0;
    virtual void wait(int milliseconds, Waker& waker) = 0;
    virtual bool isSending() const = 0;
};

class Connection::KcpLine : public Line {
public:
    explicit KcpLine(std::unique_ptr<UDPSession> session) : m_session(std::move(session)) {
        ikcp_nodelay(m_session->kcp(), 1, 30, 2, 1);
        ikcp_wndsize(m_session->kcp(), 1024, 1024);
        ikcp_setmtu(m_session->kcp(), 1400);
        m_session->SetDSCP(46);
    }
    void write(std::span<const uint8_t> bytes) override {
        for (; !bytes.empty(); bytes = bytes.subspan(std::min(bytes.size(), kLongestPiece)))
            m_session->Write(bytes.data(), int(std::min(bytes.size(), kLongestPiece)));
    }
    bool update() override {
        m_session->Update(iclock());
        return !m_session->isForgotten();
    }
    bool read(std::vector<uint8_t>& bytes) override { return m_session->Read(bytes) > 0; }
    void wait(int milliseconds, Waker& waker) override { m_session->Wait(milliseconds, &waker); }
    bool isSending() const override { return ikcp_waitsnd(m_session->kcp()) > 0; }

private:
    std::unique_ptr<UDPSession> m_session;
};

class Connection::TcpLine : public Line {
public:
    static std::unique_ptr<TcpLine> open(const std::string& host, int port, Waker& waker) {
        addrinfo wanted{}, *found = nullptr;
        wanted.ai_socktype = SOCK_STREAM;
        if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found)) return nullptr;
        std::unique_ptr<TcpLine> line;
        if (const int socket = ::socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0); socket >= 0) {
            line.reset(new TcpLine(socket));
            if (connect(socket, found->ai_addr, found->ai_addrlen) != 0 && !(errno == EINPROGRESS && line->isOpened(waker))) line = nullptr;
        }
        freeaddrinfo(found);
        return line;
    }
    ~TcpLine() override { ::close(m_socket); }

    void write(std::span<const uint8_t> bytes) override { m_unsent.insert(m_unsent.end(), bytes.begin(), bytes.end()); }
    bool update() override {
        while (!m_unsent.empty()) {
            const ssize_t sent = ::send(m_socket, m_unsent.data(), m_unsent.size(), MSG_NOSIGNAL);
            if (sent < 0 && errno == EINTR) continue;
            if (sent < 0) return errno == EAGAIN;
            m_unsent.erase(m_unsent.begin(), m_unsent.begin() + sent);
        }
        return !m_gone;
    }
    bool read(std::vector<uint8_t>& bytes) override {
        bytes.resize(64 << 10);
        ssize_t got;
        do got = recv(m_socket, bytes.data(), bytes.size(), 0);
        while (got < 0 && errno == EINTR);
        m_gone = got == 0 || (got < 0 && errno != EAGAIN);
        bytes.resize(std::max<ssize_t>(got, 0));
        return got > 0;
    }
    void wait(int milliseconds, Waker& waker) override { poll(POLLIN, milliseconds, waker); }
    bool isSending() const override { return !m_unsent.empty(); }

private:
    explicit TcpLine(int socket) : m_socket(socket) {
        const int on = 1;
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    }
    bool poll(int events, int milliseconds, Waker& waker) {
        pollfd waited[] = {{m_socket, short(m_unsent.empty() ? events : events | POLLOUT), 0}, {waker.fd(), POLLIN, 0}};
        ::poll(waited, 2, milliseconds);
        waker.clear();
        return waited[0].revents;
    }
    bool isOpened(Waker& waker) {
        int error = ETIMEDOUT;
        socklen_t size = sizeof error;
        return poll(POLLOUT, kTcpPatience, waker) && getsockopt(m_socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
    }

    int m_socket;
    std::vector<uint8_t> m_unsent;
    bool m_gone = false;
};

Connection::Connection(Transport transport, const std::string& host, int port, Events events)
    : transport_(transport), host_(host), port_(port), events_(std::move(events)) {
    reader_.onBody = [this](const std::vector<uint8_t>& body) { onBody(body); };
}
Connection::~Connection() = default;

std::shared_ptr<Connection> Connection::open(Transport transport, const std::string& host, int port, Events events) {
    std::shared_ptr<Connection> connection(new Connection(transport, host, port, std::move(events)));
    if (gameClock::usesSteps()) stepped().push_back(connection);
    else std::thread([connection] { connection->run(); }).detach();
    return connection;
}

bool Connection::stepAll() {
    bool busy = false;
    for (auto& connection : std::vector(stepped())) {
        if (!connection->pass()) std::erase(stepped(), connection);
        else busy |= connection->line_->isSending();
    }
    return busy;
}

// --- the main thread's side

void Connection::send(std::vector<uint8_t> packet) {
    {
        std::lock_guard lock(mutex_);
        queue_.push_back(std::move(packet));
    }
    waker_.wake();
}

void Connection::close() {
    closed_ = closing_ = true;
    waker_.wake();
}

void Connection::setInBackground(bool inBackground) { backgroundSince_ = inBackground ? gameClock::now() : 0; }

void Connection::tell(std::function<void(Events&)> event) {
    runOnMainThread([self = shared_from_this(), event = std::move(event)] {
        if (!self->closed_) event(self->events_);
    });
}

// --- its own

void Connection::run() {
    while (pass()) {
        line_->wait(backgroundSince_ > 0 ? kBackgroundPause : kPause, waker_);
        AutoreleasePool::current().drain();
    }
    line_ = nullptr;
}

void Connection::end(bool lost) {
    if (std::exchange(ended_, true)) return;
    tell([lost](Events& events) { events.ended(lost); });
}

bool Connection::openLine() {
    if (transport_ == Transport::tcp) line_ = TcpLine::open(host_, port_, waker_);
    else if (auto session = UDPSession::Dial(host_, port_)) line_ = std::make_unique<KcpLine>(std::move(session));
    if (!line_) return false;
    lastReceived_ = lastHeartbeat_ = gameClock::now();
    line_->write(SNCHelper::handshakePacket());
    return true;
}

bool Connection::pass() {
    // First: what was sent before it is in the queue.
    const bool closing = closing_;
    if (!line_ && (closing || !openLine())) {
        end(transport_ == Transport::tcp);
        return false;
    }
    std::vector<std::vector<uint8_t>> packets;
    {
        std::lock_guard lock(mutex_);
        packets.swap(queue_);
    }
    for (const auto& packet : packets) line_->write(packet);
    const double now = gameClock::now();
    beat(now);
    if (!line_->update()) end(true);
    if (closing) return false;

    std::vector<uint8_t> bytes;
    while (!ended_ && line_->read(bytes)) {
        lastReceived_ = now;
        if (!reader_.read(bytes)) {
            logWarn("connection: the server's packets can't be told apart any more");
            end(true);
        }
    }
    // An attempt that nobody answers ends quietly: whoever made it has a time-out of its own.
    const double background = backgroundSince_;
    if (background > 0 && now - background > kLongestBackground) end(false);
    if (now - lastReceived_ > kLongestSilence) end(connected_);
    return !ended_;
}

// The server must hear from us, and we from it: what KCP exchanges by itself doesn't count.
void Connection::beat(double now) {
    if (!connected_ || now - lastHeartbeat_ <= kHeartbeatInterval) return;
    lastHeartbeat_ = now;
    const long long milliseconds = (long long)(gameClock::wall() * 1000);
    Dictionary* params = Dictionary::create();
    params->set("type", "2");
    params->set("clientTime", std::to_string(milliseconds / 1000 + worldTimeLead_ + milliseconds % 1000));  // a sum, as servers expect it
    line_->write(SNCHelper::requestPacket("time.heartbeat.check", params, secret_));
}

void Connection::onBody(std::span<const uint8_t> body) {
    if (ended_) return;
    const ServerMessage message = SNCHelper::readMessage(body);
    if (!connected_) {
        // Whatever else comes first isn't our server.
        if (message.kind != ServerMessage::connected) return end(false);
        connected_ = true;
        return tell([](Events& events) { events.connected(); });
    }
    if (message.content) tell([content = message.content](Events& events) { events.received(content); });
    if (message.kind == ServerMessage::ended) end(false);
    if (message.kind == ServerMessage::dropped) end(true);
}
