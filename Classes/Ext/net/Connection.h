#pragma once
// One connection to a game server, from the handshake to its end; the next attempt is another object. It lives on a thread of its own and
// reports to the main one. While the game's clock is stepped there is no thread: `stepAll` does its work.
#include "Packet.h"
#include "Waker.h"
#include "messages.h"
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

class Connection : public std::enable_shared_from_this<Connection> {
public:
    enum class Transport { kcp, tcp };
    struct Events {  // on the main thread, and none after `close`
        std::function<void()> connected;
        std::function<void(Dictionary* reply)> received;
        std::function<void(bool lost)> ended;  // lost: nobody asked for it
    };
    static std::shared_ptr<Connection> open(Transport transport, const std::string& host, int port, Events events);
    ~Connection();

    // By the main thread.
    void send(std::vector<uint8_t> packet);
    void close();                                                     // what was sent before still leaves
    void setInBackground(bool inBackground);                          // after a minute there it ends
    void setWorldTimeLead(int seconds) { worldTimeLead_ = seconds; }  // of the server's world time over the device's clock
    void setSecret(bool secret) { secret_ = secret; }                 // the server wants parameters enciphered, the heartbeat's too

    // Does a round of work for all connections, and says whether some of it is still on its way. Only with a stepped clock.
    static bool stepAll();

private:
    class Line;  // moves bytes
    class KcpLine;
    class TcpLine;
    Connection(Transport transport, const std::string& host, int port, Events events);
    void run();
    bool pass();  // false: it has ended
    bool openLine();
    void beat(double now);
    void onBody(std::span<const uint8_t> body);
    void tell(std::function<void(Events&)> event);
    void end(bool lost);

    const Transport transport_;
    const std::string host_;
    const int port_;
    Events events_;        // main thread
    bool closed_ = false;  // likewise

    std::mutex mutex_;
    std::vector<std::vector<uint8_t>> queue_;  // under the mutex
    std::atomic<double> backgroundSince_{0};   // 0: in front
    std::atomic<bool> closing_{false}, secret_{false};
    std::atomic<int> worldTimeLead_{0};
    Waker waker_;

    std::unique_ptr<Line> line_;  // from here on: the connection's thread
    SNCHelper::PacketReader reader_;
    double lastReceived_ = 0, lastHeartbeat_ = 0;
    bool connected_ = false, ended_ = false;
};
