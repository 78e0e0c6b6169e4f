#pragma once
// A second connection, to the kingdom whose map the player looks at. It comes back by itself until it is told to end, and then asks again
// for what the map needs.
#include "RequestRoad.h"

class NetControllerAdvanced : public RequestRoad {
public:
    static NetControllerAdvanced* shared(int = 0);
    static void purgeShared(int = 0);

    bool isConnected() const override;
    void handleRecieve(Dictionary* reply) override;  // marks it: pushes may be about the other kingdom
    void connect();
    void doConnect(Ref* = nullptr) override;
    void disconnect();

    void initConnectionList();
    bool prepareIpAndPort();  // of the next attempt; false: there is no server to try
    int getRealPort(bool proxy) const;
    void addSpecialCommand(CommandBase* request);  // sent again after each login
    void clearSpecialCommand() { m_special.clear(); }
    void setIsLogin(bool loggedIn) { m_loggedIn = loggedIn; }
    bool isIran() const;
    bool isChina() const;

    void onLoginFailed(Ref* result);

    // --- for features to come; nobody uses these yet
    void doJoinRoom();
    std::string getRealIp() const { return getIp(); }
    std::string getIpByType() const;
    void doReconnection();
    bool getIsLogin() const { return m_loggedIn; }

private:
    struct tagServerInfo {
        std::string host;  // "": the kingdom's own
        int port;
        bool proxy;
    };
    NetControllerAdvanced();
    bool isLoggedIn() const override { return m_loggedIn; }
    void transmit(CommandBase& request) override;
    CommandBase* makeLogin() override;
    void onConnection(Ref*);
    void onConnectionLost(Ref*);
    void onLoginFinish(Ref*);
    void checkSFSConnectTimeout(float);

    std::vector<tagServerInfo> m_servers;
    size_t m_attempt = 0;
    Requests m_special;
    bool m_loggedIn = false, m_ended = false;  // ended: by `disconnect`
};

class LoginCrossServerCommand : public CommandBase {
public:
    LoginCrossServerCommand() : CommandBase("login") {}
    void setDefaultUserName();
    void send() override { NetControllerAdvanced::shared()->send(this); }
    bool handleRecieve(Dictionary* reply) override;

    const std::string& getUsername() const { return m_username; }
    const std::string& getPassword() const { return m_password; }

    // --- for features to come; nobody uses these yet
    void setUsername(const std::string& name) { m_username = name; }
    void setPassword(const std::string& password) { m_password = password; }

private:
    std::string m_username, m_password;
};
