#pragma once
// The server's end of UDPSession: many sessions on one socket, told apart by address and conversation number.
//
// Poll fd(), or wait 10 ms at most, then call Update; it calls onMessage and onClosed. One thread at a time.
#include "PeerPlace.h"
#include "ikcp.h"

#include <functional>
#include <map>
#include <memory>
#include <netinet/in.h>
#include <span>
#include <string>

class UDPListener {
public:
    using Id = uint64_t;  // of a session; never used again
    // Bytes beside one answer, which may be a large file: who doesn't read must not fill our memory.
    static constexpr size_t MostWaiting = 4 << 20;

    // Nothing when the port is taken. Port 0 takes a free one.
    static std::unique_ptr<UDPListener> Listen(const std::string& address, int port);
    ~UDPListener();

    std::function<void(Id, std::span<const uint8_t>)> onMessage;
    // Asked before each message; false: it stays where it is, until a later Update. Unset: always.
    std::function<bool(Id)> isReady;
    // After a minute without a datagram, when the same address starts a new conversation, when more waits for the client than
    // MostWaiting, or to make room for another; not after Close.
    std::function<void(Id)> onClosed;

    int port() const;
    int fd() const { return socket_; }

    // False: nobody is ended for his silence, for whom time may stand still.
    bool endsSilent = true;

    // Takes in what has come, hands on the messages and sends what is due. The time is in milliseconds (iclock).
    void Update(uint32_t current);
    // Queues bytes of any length for the end of this Update, or the next. They leave in messages of at most 64 KiB, which
    // the client reads as one stream. False when there is no such session.
    bool Write(Id id, std::span<const uint8_t> bytes);
    // Something written hasn't been acknowledged yet, by anybody who hasn't left.
    bool isSending() const;
    std::string addressOf(Id id) const;                     // without its port; "": there is no such session
    static std::string hostOf(const std::string& address);  // the same, of the bytes of a sockaddr
    std::string ownAddressOf(Id id) const;                  // this machine's, as the other end has dialled it
    void setStanding(Id id, PeerPlace::Standing standing);
    // Sends what was written, once, and forgets the session. For a farewell that must arrive leave the session alone: it
    // ends by itself when the client is gone.
    void Close(Id id);

private:
    struct Session : PeerPlace {
        Session(UDPListener* listener, const std::string& address, in_addr own, uint32_t conv);
        UDPListener* listener;
        std::string address;  // the bytes of a sockaddr
        in_addr own;
        std::unique_ptr<ikcpcb, void (*)(ikcpcb*)> kcp;
        bool isLost = false;
    };

    explicit UDPListener(int socket) : socket_(socket) {}
    void input(const std::string& address, in_addr own, const char* datagram, long length, uint32_t current);
    void makeRoom(uint32_t current);
    void readMessages(Id id);
    void end(Id id);
    Session* find(Id id);

    int socket_;
    Id lastId_ = 0;
    std::map<Id, std::unique_ptr<Session>> sessions_;
    std::map<std::string, Id> byAddress_;
};
