#pragma once
// The way of a request to a server and back, the same for the own kingdom and for a visited one: requests wait here until connection and
// login are up, meet their replies, and fail when none comes.
#include "commands/CommandBase.h"
#include <list>

class RequestRoad : public Ref {
public:
    void send(CommandBase* request);
    virtual void handleRecieve(Dictionary* reply);  // to the oldest request that takes it, else it is a push
    void clearRequestQueue();                       // fails what waits unsent
    void forgetRequests();                          // the old player's: nobody is there any more to hear of them
    bool isProcessing() const { return m_sending || !m_pending.empty(); }
    virtual bool isConnected() const = 0;
    virtual void doConnect(Ref* = nullptr) = 0;  // a new attempt, whatever runs

    static bool isConnectedToNetwork();
    static bool isWifiEnabled();

    const std::string& getIp() const { return m_ip; }
    void setIp(const std::string& ip) { m_ip = ip; }
    int getPort() const { return m_port; }
    void setPort(int port) { m_port = port; }
    const std::string& getZone() const { return m_zone; }
    void setZone(const std::string& zone) { m_zone = zone; }
    int getServerId() const { return m_serverId; }
    void setServerId(int id) { m_serverId = id; }
    bool getIsChangingServer() const { return m_changingServer; }
    void setIsChangingServer(bool changing) { m_changingServer = changing; }  // a loss is expected
    int getIsLogout() const { return m_loggedOut; }
    void setIsLogout(int loggedOut) { m_loggedOut = loggedOut; }  // only a login passes

    // --- for features to come; nobody uses these yet
    void cancelForTarget(const Ref* target);  // its callbacks aren't called any more
    bool getFirstReconnect() const { return m_firstReconnect; }
    void setFirstReconnect(bool first) { m_firstReconnect = first; }  // false: what was sent goes out again after the next login

protected:
    using Requests = std::list<CCSafeObject<CommandBase>>;

    virtual bool isLoggedIn() const = 0;
    virtual void transmit(CommandBase& request) = 0;  // connected: hands it to the line
    virtual CommandBase* makeLogin() = 0;             // with its reference given
    virtual void noticeDelay() {}                     // a reply took more than 30 s
    virtual void loginUnanswered() {}                 // the line is up, but neither an answer nor the login's data come

    void resume();  // connected: the waiting login, or a new one
    void failSent();
    void drainSoon();
    void onSendPendRequest(float);
    void checkSendTimeout(float);
    bool isDuplicate(const CommandBase& request) const;

    Requests m_sent, m_pending;
    bool m_connecting = false;  // an attempt runs

private:
    void recordFirstLogin();

    std::string m_ip, m_zone;
    int m_port = 0, m_serverId = 1, m_loggedOut = 0;
    bool m_changingServer = false, m_firstReconnect = true, m_sending = false, m_loginRecorded = false;
};
