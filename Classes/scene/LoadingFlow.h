#pragma once
// The way from the first picture into the game: who plays, on which server, the login, the init data, and how far the bar may go. It
// has no nodes; LoadingScene shows what it says.
#include "engine/base/values.h"
#include "engine/base/weak.h"
#include <functional>

class HttpClient;
class HttpResponse;
class LoginCommand;

class LoadingFlow : public Ref {
public:
    LoadingFlow();
    void start();
    void stop();  // the scene is left: nothing that is under way comes back here

    // --- what there is to see
    float progress() const;          // of the bar, 0 to 1
    std::string stageText() const;   // "Calling the server 45%"
    std::string statusText() const;  // for support: host, port, and how far the connection got
    const std::string& tip() const { return m_tip; }
    bool needsHelp() const { return m_needsHelp; }       // it takes long
    bool showsLogo() const { return m_countdown > 30; }  // of the store's publisher, at first
    bool showsChecks() const { return m_counting && !m_detailed; }
    struct Checks {
        bool network = false, socket = false, server = false;
    };
    const Checks& checks() const { return m_checks; }

    void onGoToHelpShift();

private:
    // For buttons of dialogs, which may outlive the scene.
    template <class F> std::function<void()> here(F call) {
        return [flow = WeakObject<LoadingFlow>(this), call = std::move(call)] {
            if (CCSafeObject<LoadingFlow> kept = flow.get(); kept && kept->m_running) call();
        };
    }

    // start
    void onEnterInit(float);
    void showLoading(float);
    void showNextTip(float);
    void selectLogin(float = 0);
    static bool waitingForLogin();  // of the publisher
    static bool showServiceTerms();

    // server list
    void sendCmdGetServerList();
    void onGetServerList(HttpClient*, HttpResponse* response);
    bool useServer(const class Value& reply);
    void askToRetryList(int status);
    void rememberAccount(const std::string& target);
    void onNetworkAvailable(Ref*);

    // is there a connection?
    void checkNetStep1();
    void checkNetStep2Ok(Ref*);
    void checkNetStep2Error(Ref*);
    void checkNetStep3(bool reached);
    void onLoginTimeout();
    void ask(const std::string& page, const char* tag, int seconds, void (LoadingFlow::*answer)(HttpClient*, HttpResponse*));  // "": nobody
    void onGetServerStatus(HttpClient*, HttpResponse* response);
    void onSpeedTest(HttpClient*, HttpResponse* response);

    // login and init data
    void doLogin(Ref* = nullptr);
    void onConnectionLost();
    void doResourceUpdate(Ref*);
    void doLoginInit(float);
    void doLoginInitError(Ref*);
    void loginInitFinsh(Ref*);
    void loadingInitProgress(Ref* percent);
    void onRelogin(Ref*);
    void loadContinue(Ref*);
    void loadingGPLoginCallback(Ref* json);

    // bar, and into the game
    void update(float seconds);
    void loadingAni();
    void onLoadingProgress();
    void stepLoading(float = 0);
    void forceUpdate();
    void gotoMainScene();
    void showMainScene();
    void showFAQ(Ref*);
    void offerHelp();

    static constexpr float kFinished = -1;
    int m_countdown = 80;  // frames of the first, plain part
    float m_percent = 5;
    bool m_detailed = true;  // the bar follows the steps, not the countdown
    bool m_counting = false, m_entering = false, m_isUpdateDeclined = false, m_switchesApplied = false, m_waitingForTerms = false,
         m_useAccountInfo = false, m_needsHelp = false;
    bool m_probeFailed = false;
    bool m_running = false;
    long m_httpStatus = 0;
    float m_elapsed = 0;
    Checks m_checks;
    std::string m_netCheckLog, m_accountInfo, m_tip;
    std::vector<std::string> m_tipIds, m_tipPool;
    int m_tipDelay = 2;
    CCSafeObject<LoginCommand> m_login;
};
