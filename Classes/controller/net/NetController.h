#pragma once
// The connection to the player's own kingdom: which address and port is tried next, logging in again after a loss, and what the player
// is told when the line stays down.
#include "RequestRoad.h"
#include "engine/base/weak.h"

class HttpClient;
class HttpResponse;
struct Account;
struct DialogButton;

class NetController : public RequestRoad {
public:
    static NetController* shared();
    static void purgeShared();

    void setServer(const Account& account);  // for the next attempt
    bool isConnected() const override;
    void connect();  // unless it is up
    void doConnect(Ref* = nullptr) override;
    void disconnect();
    void enterBackGround();
    void enterForeGround();

    int getConnectTimes() const;  // attempts in the loading scene, across restarts; steers the port
    bool isReachToConnectTimes() const { return getConnectTimes() == 3; }
    std::string getRealIp() const { return getIp(); }
    int getRealPort();  // of the next attempt; chooses the line as well
    std::string getIpByType() const;
    bool isIran() const;
    bool isChina() const { return false; }
    void countConnectError() { ++m_failedAttempts; }
    static void getRandomUUID(std::string& out);
    static std::string probePage();  // answers whether the servers are in maintenance; "" without such a service

    // Timers, notifications and dialog buttons.
    void onLoginFailed(Ref* result);
    void loginUnanswered() override;  // also when its data are refused: asks the player
    void checkSFSConnectTimeout(float = 0);
    void doReconnection();
    void toggleAgent();
    void clickOK();

    // The session is over, and only this dialog leads on. A change of scene takes all windows with it, so it comes back until
    // `leaveSession`. With `pauses`, the game stands still behind it.
    void endSession(std::function<Node*()> ask, bool pauses = false);
    void leaveSession();

    // --- for features to come; nobody uses these yet
    int getSwitchNet() const { return m_switchNet; }
    void setSwitchNet(int line) { m_switchNet = line; }  // until the next attempt
    bool isProxy() const { return false; }               // no attempt goes by a proxy's line
    void checkGameConnection();
    void doJoinRoom();

private:
    NetController();
    ~NetController() override;
    bool isLoggedIn() const override;
    void transmit(CommandBase& request) override;
    CommandBase* makeLogin() override;
    void noticeDelay() override;

    void onConnection(Ref*);
    void onConnectionLost(Ref*);
    void onReLogin(Ref*);
    void onLogin(Ref*);
    void closeQuestion(Ref* = nullptr);
    void askForInit(float);
    void onGetServerStatus(HttpClient*, HttpResponse* response);
    void askProbe();
    void handleLoss();
    void retryInLoadingScene();
    void checkReConnection(float);
    void showFailure(bool reconnects);
    void ask(const std::string& text, const std::vector<DialogButton>& buttons);
    void watchFarewell(float);

    bool m_askProbe = true;  // the next loss first asks the web service whether the server is in maintenance
    bool m_dialogShown = false, m_wasUp = false;
    int m_failedAttempts = 0, m_reconnectChecks = 0, m_switchNet = 0;
    WeakObject<Node> m_question;  // about the connection; it goes when that is back
    std::function<Node*()> m_farewell;
    WeakObject<Node> m_farewellDialog;
    bool m_farewellPauses = false;
};
inline NetController& net() { return *NetController::shared(); }

extern bool use_kcp, use_snc;  // the line of this attempt: either means the native one, else the Java part's
extern bool g_net_enable_kcp;
extern int g_retry_connect;  // attempts since the start
extern std::string g_sfs_serverIP;
extern int g_sfs__serverPort;
extern int g_sfs_status, g_http_status;  // how far it got, for the loading scene
void setNetStatus(int status);           // g_sfs_status, and tells who shows it
