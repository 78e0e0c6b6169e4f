#pragma once
// Accepts TCP connections on one port and moves their bytes. Call Update often; one thread at a time.
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

class TcpListener {
public:
    using Id = uint64_t;                                                               // of a connection; never used again
    static std::unique_ptr<TcpListener> Listen(const std::string& address, int port);  // null: the port is taken
    ~TcpListener();

    std::function<void(Id, std::span<const uint8_t>)> onData;
    std::function<void(Id)> onClosed;  // by the other end

    void Update();
    void Write(Id id, std::span<const uint8_t> bytes);
    void Close(Id id);  // once everything written is sent
    bool isSending() const;
    bool isFromThisMachine(Id id) const;  // by the loopback address

private:
    struct Peer {
        int socket;
        std::vector<uint8_t> unsent;
        bool closing = false;
    };
    explicit TcpListener(int socket) : m_socket(socket) {}
    bool receive(Id id);  // false: the other end is gone
    static bool flush(Peer& peer);
    void drop(Id id);

    int m_socket;
    Id m_lastId = 0;
    std::map<Id, Peer> m_peers;
};
