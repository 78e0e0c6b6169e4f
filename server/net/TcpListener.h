#pragma once
// Accepts TCP connections on one port and moves their bytes. Call Update often; one thread at a time.
#include "Ext/net/PeerPlace.h"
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
    std::function<bool(Id)> isReady;   // asked before each reading; false: the bytes stay where they are. Unset: always
    std::function<void(Id)> onClosed;  // by the other end, by silence, or for who doesn't read what he is sent

    bool endsSilent = true;  // false: of those who have greeted, nobody is ended for his silence

    // The time is in milliseconds (iclock). Each connection is read once.
    void Update(uint32_t current);
    void Write(Id id, std::span<const uint8_t> bytes);
    void Close(Id id);  // once everything written is sent
    bool isSending() const;
    std::string addressOf(Id id) const;     // without its port
    std::string ownAddressOf(Id id) const;  // this machine's, as the other end has dialled it

    // Strangers may be silent for a few seconds, others for longer than a client in the background is.
    void setStanding(Id id, PeerPlace::Standing standing);

private:
    struct Peer : PeerPlace {
        int socket;
        std::vector<uint8_t> unsent = {};
        size_t sent = 0;  // of these, at their front
        bool closing = false, isLost = false;
    };
    explicit TcpListener(int socket) : m_socket(socket) {}
    void accept(uint32_t current);
    void makeRoom(uint32_t current);
    bool receive(Id id, uint32_t current);  // false: the other end is gone
    static bool flush(Peer& peer, uint32_t current);
    void end(Id id);

    int m_socket;
    Id m_lastId = 0;
    std::map<Id, Peer> m_peers;
};
