#pragma once
// The game's own client of the game server, over KCP or TCP. Each attempt is a Connection; what a former one still says is ignored.
#include "Ext/net/Connection.h"

class CommandBase;
class LoginCommand;

class SimpleNetController : public Ref {
public:
    using Transport = Connection::Transport;
    struct Events {
        std::function<void(Dictionary* reply)> received;
        std::function<void()> connected, lost;
    };
    static SimpleNetController* shared(int = 0);  // that of the player's own kingdom
    SimpleNetController(Transport transport, Events events) : m_transport(transport), m_events(std::move(events)) {}
    ~SimpleNetController() override { disconnect(); }

    void connect(const std::string& host, int port);
    void disconnect();
    bool isConnected() const { return m_connected; }
    void enterBackGround();
    void enterForeGround();

    void doLogin(LoginCommand* login, const std::string& zone);
    void login(const std::string& user, const std::string& password, const std::string& zone, Dictionary* params);
    void doSend(CommandBase* request);
    void send(const std::string& command, Dictionary* params);
    void doLogout();

    // --- for features to come; nobody uses these yet
    // Milliseconds until the server answers a handshake, -1 when it doesn't within 5 s, -2 without a session. Blocks.
    static int pingServer(const std::string& host, int port);

private:
    void transmit(std::vector<uint8_t> packet);
    void prepareHeartbeat();
    Transport m_transport;
    Events m_events;
    std::shared_ptr<Connection> m_connection;
    bool m_connected = false;
};
