// 1 MB over loopback with lost datagrams beside ENet, and the time of a request and its reply.
#include "Classes/Ext/net/UDPListener.h"
#include "Classes/Ext/net/UDPSession.h"
#include "Classes/Ext/net/Waker.h"
#include "Classes/Ext/net/iclock.h"
#include "measure.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <enet/enet.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>

namespace {

// Sends the same megabyte through KCP and ENet while a set share of the received datagrams is
// thrown away. The loss comes from recv, recvfrom and recvmsg defined here, which the libraries
// call instead of the system's. Kcp and Enet drive both of their ends on one thread and show the
// bare transfer time; Threads lets the ends sleep in threads of their own and shows how long an
// asker waits. main sets the loss for each row and prints medians.
constexpr size_t Size = 1 << 20;

std::atomic<uint64_t> lossPercent;

// The same datagrams at each run, counted over all sockets.
bool lose() {
    static std::atomic<uint64_t> count;
    uint64_t mixed = ++count * 0x9E3779B97F4A7C15;
    mixed = (mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9;
    // A remainder from 0 to 99 below the percentage is a loss: at 2 these are 0 and 1, and at 0
    // nothing is lost.
    return (mixed ^ mixed >> 31) % 100 < lossPercent;
}

template <class Function>
Function* next(Function*, const char* name) {
    // RTLD_NEXT skips the definition in this program, which would otherwise call itself without
    // end.
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

// In place of the system's, for both libraries; nothing else here receives.
extern "C" ssize_t recv(int fd, void* data, size_t size, int flags) {
    static auto* real = next(recv, "recv");
    ssize_t got;
    // A lost datagram has been taken from the socket, and the next one is read in its place. A
    // failed call is returned as it is, so an empty socket still reports that, and it doesn't
    // count in lose.
    do got = real(fd, data, size, flags);
    while (got >= 0 && lose());
    return got;
}

extern "C" ssize_t recvfrom(int fd, void* data, size_t size, int flags, sockaddr* from, socklen_t* fromSize) {
    static auto* real = next(recvfrom, "recvfrom");
    // The call overwrites fromSize with the size of the address, so each repetition needs the
    // caller's value again.
    const socklen_t room = fromSize ? *fromSize : 0;
    ssize_t got;
    do {
        if (fromSize) *fromSize = room;
        got = real(fd, data, size, flags, from, fromSize);
    } while (got >= 0 && lose());
    return got;
}

extern "C" ssize_t recvmsg(int fd, msghdr* message, int flags) {
    static auto* real = next(recvmsg, "recvmsg");
    // The system also writes lengths and flags into the message, so it is restored before each
    // call.
    const msghdr asked = *message;
    ssize_t got;
    do {
        *message = asked;
        got = real(fd, message, flags);
    } while (got >= 0 && lose());
    return got;
}

namespace {

void require(bool condition, const char* what) {
    if (condition) return;
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

std::vector<uint8_t> makePayload() {
    std::vector<uint8_t> payload(Size);
    // Takes bits 24 to 31 of the product, which gives 0, 158, 60 and so on, so that neighbours
    // differ and a swapped or missing piece is noticed.
    for (size_t i = 0; i < Size; i++) payload[i] = uint8_t(i * 2654435761u >> 24);
    return payload;
}
const std::vector<uint8_t> payload = makePayload();

// The median of several calls, milliseconds.
template <class Work> double median(int times, Work work) {
    work();
    return timeRounds(times, work).median * 1000;
}

std::unique_ptr<UDPSession> dial(const UDPListener& server) {
    auto client = UDPSession::Dial("127.0.0.1", server.port());
    require(client != nullptr, "kcp: can't dial");
    // Updates every 30 ms, a resend after two later acknowledgements, and no congestion window,
    // which loss would otherwise shrink.
    ikcp_nodelay(client->kcp(), 1, 30, 2, 1);
    ikcp_wndsize(client->kcp(), 1024, 1024);
    return client;
}

// Both ends on one thread that never sleeps, as with ENet below.
class Kcp {
public:
    Kcp() {
        server_->onMessage = [this](UDPListener::Id id, std::span<const uint8_t> message) {
            id_ = id;
            up_.insert(up_.end(), message.begin(), message.end());
        };
        // The server learns of a client from its first message, so one byte is sent and both ends
        // run until onMessage has stored the id.
        client_->Write(payload.data(), 1);
        while (!id_) step();
        server_->setStanding(id_, PeerPlace::kPlayer);
        // A greeting, as in the game: until it is answered, a server says little.
        server_->Write(id_, std::span(payload).first(1));
        while (client_->Read(message_) <= 0) step();
    }
    void down() {
        server_->Write(id_, payload);
        down_.clear();
        while (down_.size() < Size) {
            step();
            while (client_->Read(message_) > 0) down_.insert(down_.end(), message_.begin(), message_.end());
        }
        require(down_ == payload, "kcp: the data came changed");
    }
    void up() {
        up_.clear();
        for (size_t i = 0; i < Size; i += Size / 16) client_->Write(&payload[i], Size / 16);
        while (up_.size() < Size) step();
        require(up_ == payload, "kcp: the data came changed");
    }

private:
    void step() {
        client_->Update(iclock());
        server_->Update(iclock());
    }
    // Port 0 lets the system choose a free one. The listener must be declared before the client,
    // whose initializer asks for its port.
    std::unique_ptr<UDPListener> server_ = UDPListener::Listen("127.0.0.1", 0);
    std::unique_ptr<UDPSession> client_ = dial(*server_);
    UDPListener::Id id_ = 0;
    std::vector<uint8_t> up_, down_, message_;
};

class Enet {
public:
    Enet() {
        enet_initialize();
        ENetAddress address{htonl(INADDR_LOOPBACK), 0};
        server_ = enet_host_create(&address, 1, 1, 0, 0);
        client_ = enet_host_create(nullptr, 1, 1, 0, 0);
        require(server_ && client_, "enet: no host");
        enet_socket_get_address(server_->socket, &address);
        peer_ = enet_host_connect(client_, &address, 1, 0);
        while (peer_->state != ENET_PEER_STATE_CONNECTED) step();
    }
    void transfer() {
        enet_peer_send(peer_, 0, enet_packet_create(payload.data(), Size, ENET_PACKET_FLAG_RELIABLE));
        ENetPacket* packet;
        while (!(packet = step())) {
        }
        // A sent packet belongs to ENet, a received one to the caller.
        enet_packet_destroy(packet);
    }

private:
    ENetPacket* step() {
        ENetEvent event;
        enet_host_service(client_, &event, 0);
        require(event.type != ENET_EVENT_TYPE_DISCONNECT, "enet: connection lost");
        return enet_host_service(server_, &event, 0) > 0 && event.type == ENET_EVENT_TYPE_RECEIVE ? event.packet : nullptr;
    }
    ENetHost *server_, *client_;
    ENetPeer* peer_;
};

// As the game runs it: the server and the connection are threads that sleep, and a third one asks.
class Threads {
public:
    Threads() {
        server_->onMessage = [this](UDPListener::Id id, std::span<const uint8_t> message) {
            // A single byte asks for the whole payload; anything else comes back as it is.
            server_->Write(id, message.size() == 1 ? std::span<const uint8_t>(payload) : message);
        };
        serving_ = std::thread([this] {
            while (!stop_) {
                pollfd waited{server_->fd(), POLLIN, 0};
                // Wakes after 10 ms at the latest, so that Update can send again what was lost and
                // stop_ is seen.
                poll(&waited, 1, 10);
                server_->Update(iclock());
            }
        });
        connection_ = std::thread([this] {
            std::vector<uint8_t> message;
            while (!stop_) {
                client_->Wait(15, &waker_);
                // exchange takes the request and clears it, so it is sent once however often the
                // loop turns.
                if (const int length = request_.exchange(0)) client_->Write(payload.data(), length);
                client_->Update(iclock());
                while (const int length = client_->Read(message)) received_ += length;
                received_.notify_all();
            }
        });
    }
    ~Threads() {
        stop_ = true;
        serving_.join();
        connection_.join();
    }
    void ask(int length, size_t replyLength) {
        // Comes before the request, or a quick reply could be counted and then erased.
        received_ = 0;
        request_ = length;
        waker_.wake();
        // wait returns only once the count differs from got, so a change between the load and the
        // wait isn't missed.
        for (size_t got; (got = received_) < replyLength;) received_.wait(got);
    }

private:
    std::unique_ptr<UDPListener> server_ = UDPListener::Listen("127.0.0.1", 0);
    std::unique_ptr<UDPSession> client_ = dial(*server_);
    Waker waker_;
    std::atomic<int> request_ = 0;
    std::atomic<size_t> received_ = 0;
    std::atomic<bool> stop_ = false;
    std::thread serving_, connection_;
};

}  // namespace

int main() {
    std::printf("1 MB over loopback, ms        KCP down   KCP up     ENet   down / ENet   up / ENet\n");
    for (const int loss : {0, 2, 10}) {
        lossPercent = 0;
        Kcp kcp;
        Enet enet;
        // Set only now, so that both connections are made without loss.
        lossPercent = loss;
        const double down = median(31, [&] { kcp.down(); }), up = median(31, [&] { kcp.up(); });
        const double peer = median(31, [&] { enet.transfer(); });
        std::printf("  %2d %% of the datagrams lost  %8.1f %8.1f %8.1f %13.2f %11.2f\n", loss, down, up, peer, down / peer, up / peer);
    }
    std::printf("threads that sleep, as in the game, ms (of the aim)\n");
    for (const int loss : {0, 2, 10}) {
        lossPercent = loss;
        Threads threads;
        const double request = median(301, [&] { threads.ask(100, 100); });
        const double init = median(15, [&] { threads.ask(1, Size); });
        std::printf("  %2d %% lost: request and reply %.2f (%.2f of 5), 1 MB asked for %.1f (%.2f of 200)\n",
                    loss,
                    request,
                    request / 5,
                    init,
                    init / 200);
    }
}
