/*
 * Leads from the loading screen through login into the first scene of the game. start() registers
 * the observers and timers; from then on notices, timers and HTTP answers hand control on: an
 * account is chosen, the login goes out, the init data are awaited, and stepLoading() settles a
 * possible update before it raises m_entering. Meanwhile update() moves the bar each frame and,
 * once m_entering is set, tries gotoMainScene() until everything is there. The bar has two modes,
 * m_countdown for the coarse one and m_percent for the detailed one, which waits for the results
 * in m_checks. stop() ends timers, observers and a running login.
 */
#include "LoadingFlow.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/CrashController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "commands/init/InitCommand.h"
#include "commands/net/LoginCommand.h"
#include "controller/Features.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/convert.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "view/account/account.h"

static Scheduler& scheduler() { return Scheduler::getInstance(); }
static void note(const std::string& step) { game().setLoadingLog("LoadingScene", step); }
static void trace(const char* what) { CCDevice::sendTraceLogToHelpshift("loading", what); }

constexpr int kMostLogins = 5;  // then the connection's dialogs take over

// onConnectionLost() measures CONNECT_TIMES against kMostLogins, so a count left over from an
// earlier run would use up the retries before the first login.
LoadingFlow::LoadingFlow() {
    settings().setIntegerForKey("CONNECT_LOST", 1);
    settings().setIntegerForKey("CONNECT_TIMES", 1);
    settings().flush();
}

void LoadingFlow::start() {
    m_running = true;
    CCCommonUtils::recordStepForLoading("3");
    // Values below 1 are left out by statusText(), so no failure shows until there is a real
    // status.
    g_http_status = -1;
    g_retry_connect = 0;
    settings().setBoolForKey("td_stageresult_view", false);
    note("init");
    using Handler = void (LoadingFlow::*)(Ref*);
    static constexpr std::pair<const char*, Handler> observed[] = {
        {notice::startGame, &LoadingFlow::doLogin},
        {"InitFinish", &LoadingFlow::loginInitFinsh},
        {notice::loginFailed, &LoadingFlow::doLoginInitError},
        {notice::loggedIn, &LoadingFlow::doResourceUpdate},
        {notice::connected, &LoadingFlow::checkNetStep2Ok},
        {notice::networkThere, &LoadingFlow::onNetworkAvailable},
        {notice::reloadGame, &LoadingFlow::loadContinue},
        {notice::initProgress, &LoadingFlow::loadingInitProgress},
        {notice::loggedInAgain, &LoadingFlow::onRelogin},
        {notice::showLoadingHelp, &LoadingFlow::showFAQ},
        {"onResponsed3rdPlatformLoading", &LoadingFlow::loadingGPLoginCallback},
        {notice::connectError, &LoadingFlow::checkNetStep2Error},
    };
    for (auto& [name, handler] : observed) CCSafeNotificationCenter::getInstance()->addObserver(this, handler, name);

    // Kept as one piece because it runs either at once or only after the player has answered the
    // question about the cache.
    const auto begin = [this] {
        // No switches come from the web any more: these hold.
        m_switchesApplied = true;
        note("getHttpGlobeSwitchCallback");
        trace("call funcon.php fail[0]");
        CCDevice::testNetworkAndSendToHelpshift(CCDevice::getDeviceUid(), CCTypeDefinition::getServerListIP());
        data().aiServiceSwitch = data().newAccountCache = true;
        data().loadingGpLogin = data().forceGpLogin = g_useSmallLogin = false;
        // The delays set the order: onEnterInit() clears platformUid and makes the first network
        // check before showLoading() chooses a login, which reads platformUid.
        scheduler().schedule(this, &LoadingFlow::onEnterInit, 0, 0, 0.01f);
        scheduler().schedule(this, &LoadingFlow::showLoading, 0, 0, 0.1f);
    };
    // After this question nothing is scheduled until the player declines to clear the cache; then
    // loading begins as usual.
    if (data().pushLaunchAction != "clearCache") return begin();
    netHooks().ask(lang("139505"),
                   {
                       {lang("101274"), [] { game().clearCacheAndQuitGame(); }},
                       {lang("108532"), here(begin)},
                   });
    // showMainScene() reads the same field later to pick a scene, so the handled action must not
    // linger.
    data().pushLaunchAction.clear();
}

void LoadingFlow::stop() {
    // An HTTP answer can still arrive after this; onGetServerStatus() and onSpeedTest() look at
    // the flag and return.
    m_running = false;
    if (m_login) m_login->cancel();
    scheduler().unscheduleAllForTarget(this);
    CCSafeNotificationCenter::getInstance()->removeAllObserver(this);
}

void LoadingFlow::onEnterInit(float) {
    data().publishRegion = CCDevice::getPublishRegion();
    // For the publishers in waitingForLogin() this means that a new platform login has to come
    // before selectLogin() goes on.
    data().platformUid.clear();
    settings().setIntegerForKey("day_load_count", settings().getIntegerForKey("day_load_count") + 1);
    settings().flush();

    // Without a stored level the player counts as level 1, so the tips for that level are found.
    const int level = std::max(1, settings().getIntegerForKey("fun_build_main_level"));
    for (auto& [id, record] : *LocalTextController::shared()->DBOtherXMLManager()->getGroupByKey("loadingTips")) {
        const Dictionary* tips = CCCommonUtils::castDict(record);
        const auto range = CCCommonUtils::splitString(tips->getString("level_range"), ";");
        // Both ends belong to the range: "1;5" fits levels 1 to 5. The loop doesn't stop at a
        // match, so of several fitting records the last one visited gives the tips.
        if (range.size() < 2 || level < toInt(range[0]) || level > toInt(range[1])) continue;
        m_tipIds = CCCommonUtils::splitString(tips->getString("description"), ";");
        // A delay of 0 or none keeps the one already set.
        if (const int delay = tips->getInt("delay_time")) m_tipDelay = delay;
    }
    showNextTip(0);
    checkNetStep1();
    scheduler().scheduleUpdate(this, 0, [this](float seconds) { update(seconds); });
    runOnWorker(CCLoadSprite::prepareDozizedoResourceCacheWhenLoading);
}

// Draws from a pool and removes what it has drawn, so with three tips each is shown once before
// the pool is refilled. It then schedules itself again; with no tips at all it returns first and
// the chain ends.
void LoadingFlow::showNextTip(float) {
    if (m_tipIds.empty()) return;
    if (m_tipPool.empty()) m_tipPool = m_tipIds;
    const auto next = m_tipPool.begin() + data().getRand(0, int(m_tipPool.size()));
    m_tip = lang(*next);
    m_tipPool.erase(next);
    scheduler().schedule(this, &LoadingFlow::showNextTip, 0, 0, float(m_tipDelay));
}

void LoadingFlow::showLoading(float) {
    m_counting = true;
    selectLogin();
}

// --- who plays

bool LoadingFlow::waitingForLogin() {
    return (data().publishRegion == "360" || data().publishRegion == "cn_tencent") && data().platformUid.empty();
}
bool LoadingFlow::showServiceTerms() { return data().isOnestore() && settings().getStringForKey("service_terms_check").empty(); }

// Runs both as a direct call and as its own timer. While the terms or the platform login are
// outstanding, it comes back every half second and goes no further than the block below.
void LoadingFlow::selectLogin(float) {
    note("selectLogin");
    if (waitingForLogin() || showServiceTerms()) {
        // Only the first pass starts the timer and shows the terms; later ones would stack further
        // dialogs.
        if (!std::exchange(m_waitingForTerms, true)) {
            scheduler().schedule(this, &LoadingFlow::selectLogin, 0.5f);
            if (showServiceTerms()) showTerms(AppLibHelper::getServiceTerms(1), AppLibHelper::getServiceTerms(2));
        }
        if (waitingForLogin()) GamePublisher::doLogin();
        return;
    }
    // Without this the timer would go on and start a login every half second.
    if (std::exchange(m_waitingForTerms, false)) scheduler().unschedule(this, &LoadingFlow::selectLogin);
    tracking().startTiming("System", "Loading", "LoadingTime");
    const Account account = AccountStore::load();
    // A single one of the two ids is enough to log in. With neither, the server list is asked for;
    // otherwise the notice reaches doLogin() through the observer table.
    if (account.uid.empty() && account.uuid.empty()) sendCmdGetServerList();
    else postNotification(notice::startGame);
}

void LoadingFlow::onRelogin(Ref*) {
    note("onRelogin");
    selectLogin();
}

// Sets the coarse bar counting again, as loadingAni() or loadingInitProgress() may have stopped
// it.
void LoadingFlow::loadContinue(Ref*) {
    m_counting = true;
    selectLogin();
}

// What the phone's own account service says; its names are kept for the login.
void LoadingFlow::loadingGPLoginCallback(Ref* json) {
    const auto* text = dynamic_cast<String*>(json);
    const Value answer = Value::parse(text ? text->str() : "");
    // All three values are written together; "-1" as name and uid marks that there is no account.
    const auto keep = [](const std::string& name, const std::string& uid, bool notAgain) {
        settings().setStringForKey("loadingGPName", name);
        settings().setStringForKey("loadingGPUid", uid);
        settings().setBoolForKey("notLoginGPAgain", notAgain);
        settings().flush();
    };
    if (!answer) return keep("-1", "-1", false);
    const std::string message = answer["msgId"].asString(), user = answer["userId"].asString();
    if (message.empty() || message == "logout_sucess_gamecenter") return;
    const bool google = message == "login_sucess_google", gameCenter = message == "login_sucess_gamecenter";
    // Stands before googleLoginState is set, so a Game Center answer without a user changes
    // nothing.
    if (gameCenter && user.empty()) return;
    data().googleLoginState = google || gameCenter;
    if (google && user.empty()) return;
    if (google) {
        data().platformUid = user;
        data().googleAccount = "google";
    }
    // The last argument becomes notLoginGPAgain: false after a Google login, true after Game
    // Center, and for other messages true except for "login_failed_google".
    if (google) keep(answer["displayName"].asString(), user, false);
    else if (gameCenter) keep(answer["userName"].asString(), user, true);
    else keep("-1", "-1", message != "login_failed_google");
}

// --- is there a connection?

void LoadingFlow::checkNetStep1() {
    m_checks.network = RequestRoad::isConnectedToNetwork();
    m_netCheckLog += m_checks.network ? "checkNetStep1 ok;" : "checkNetStep1 error;";
}

void LoadingFlow::checkNetStep2Ok(Ref*) {
    checkNetStep1();
    // The notice alone isn't enough: if the line has dropped again in the meantime, this goes the
    // way of an error.
    if (!net().isConnected()) return checkNetStep2Error(nullptr);
    m_checks.socket = true;
    m_netCheckLog += "checkNetStep2 ok;";
}

void LoadingFlow::checkNetStep2Error(Ref*) {
    CCCommonUtils::recordStepForLoading("6");
    // Only the first connectError notice is handled here, so a row of failed connections doesn't
    // send a probe each time.
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::connectError);
    // An error that arrives late, when the socket is already up, is of no interest.
    if (net().isConnected()) return;
    m_checks.socket = false;
    m_netCheckLog += "checkNetStep2 error;begin onLoginTimeout;";
    onLoginTimeout();
}

void LoadingFlow::checkNetStep3(bool reached) {
    m_checks.server = reached;
    m_netCheckLog += reached ? "checkNetStep3 ok" : "checkNetStep3 error";
}

// Asks the probe page whether the server is closed or out of reach; onGetServerStatus() takes the
// answer.
void LoadingFlow::onLoginTimeout() {
    CCCommonUtils::recordStepForLoading("7");
    note("onLoginTimeout");
    ask(NetController::probePage(), "get_server_status", 10, &LoadingFlow::onGetServerStatus);
}

void LoadingFlow::ask(const std::string& page, const char* tag, int seconds, void (LoadingFlow::*answer)(HttpClient*, HttpResponse*)) {
    // With no page set up nothing is sent, and the answering method is never called.
    if (page.empty()) return;
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(page);
    if (answer != &LoadingFlow::onSpeedTest) request->setRequestType(HttpRequest::Type::post);  // a stranger's page may refuse that
    request->setTag(tag);
    request->setConnectTimeout(seconds);
    request->setResponseCallback(this, answer);
    HttpClient::getInstance().send(request);
}

void LoadingFlow::onGetServerStatus(HttpClient*, HttpResponse* response) {
    if (!m_running) return;
    note("onGetServerStatus");
    // showFAQ() uses this to tell a silent server from one that has answered.
    m_probeFailed = !response->isSucceed();
    if (response->isSucceed()) m_httpStatus = response->getResponseCode();
    const Value answer = response->isSucceed() ? Value::parse(response->getText()) : Value();
    // A failed request leaves the answer empty and so doesn't count as closed: the announcement
    // appears only if the server itself sent a code other than 0.
    const bool closed = answer["code"].asInt() != 0;
    if (closed) {
        CCCommonUtils::recordStepForLoading("8");
        netHooks().showAnnouncement(answer["message"].asString());
    }
    // Needs an answer as well as code 0. A closed server and a silent one both fail here, which
    // leads to the test of the player's line below.
    checkNetStep3(answer && !closed);
    // Is it our servers, or the player's line?
    if (!m_checks.server) ask(service::text("speedTestPage"), "get_main_server_status", 30, &LoadingFlow::onSpeedTest);
}

void LoadingFlow::onSpeedTest(HttpClient*, HttpResponse* response) {
    if (!m_running) return;
    m_httpStatus = response->getResponseCode();
    checkNetStep3(response->isSucceed());
}

// --- login and init data

void LoadingFlow::doLogin(Ref*) {
    note("doLogin");
    CrashController::setUser(AccountStore::load().uid);
    // The push is emptied once it is recorded, because doLogin() runs again for each retry and
    // would record it anew.
    if (const std::string push = CCDevice::getPushTypeData(); !push.empty()) {
        CCCommonUtils::recordPushNotify(push, "");
        CCDevice::setPushTypeData("");
    }
    CCCommonUtils::recordStepForLoading("5");
    data().loginSentFlag = true;
    // Its failure would only start the next one.
    if (m_login) m_login->cancel();
    net().clearRequestQueue();
    m_login = new LoginCommand;
    if (m_useAccountInfo) m_login->setAccountInfo();
    m_login->setDefaultUserName();
    // Closes the circle of retries: a failure goes to onConnectionLost(), which calls doLogin()
    // again.
    m_login->setFailCallback(CallFunc::create(here([this] { onConnectionLost(); })));
    m_login->sendAndRelease();
}

void LoadingFlow::onConnectionLost() {
    CCCommonUtils::recordStepForLoading("12");
    note("onConnectionLost");
    game().setLoginErrorLog("LoadingScene", "onConnectionLost");
    // With a stored count of 5 another login still goes out, with 6 none does.
    if (settings().getIntegerForKey("CONNECT_TIMES") <= kMostLogins) doLogin();
}

// The server sends the init data by itself; only if they don't come are they asked for.
void LoadingFlow::doResourceUpdate(Ref*) {
    note("doResourceUpdate");
    // Repeats every 15 seconds, so an InitCommand without an answer is followed by another.
    // doLoginInit(), doLoginInitError() and stepLoading() each take the timer off.
    scheduler().schedule(this, &LoadingFlow::doLoginInit, 15);
}

void LoadingFlow::doLoginInit(float) {
    // Data that are already in or just being parsed must not be asked for a second time.
    if (data().loggedIn || data().initParseBusy) return scheduler().unschedule(this, &LoadingFlow::doLoginInit);
    data().loginSendTime = data().getWorldTime();
    CCCommonUtils::recordStepForLoading("3", 0, "loading");
    note("doLoginInit");
    (new InitCommand)->sendAndRelease();
}

void LoadingFlow::doLoginInitError(Ref*) {
    // Otherwise the timer would go on asking for init data behind the dialog.
    scheduler().unschedule(this, &LoadingFlow::doLoginInit);
    netHooks().ask(lang("114141"), {{lang("confirm"), [] {}}});
    checkNetStep3(false);
}

void LoadingFlow::loginInitFinsh(Ref*) { scheduler().schedule(this, &LoadingFlow::stepLoading, 0, 0, 0.1f); }

// The init data report their progress in percent, and each mode of the bar translates it in its
// own way. An object that is no Integer is ignored.
void LoadingFlow::loadingInitProgress(Ref* object) {
    const auto* percent = dynamic_cast<Integer*>(object);
    if (!percent) return;
    // Data can only come from a server that was reached, whatever an earlier probe said.
    if (!m_checks.server) checkNetStep3(true);
    if (m_detailed) {
        // Maps 0 to 100 onto 60 to 80: a value of 50 gives 70. At 100 the bar stands at 80, from
        // where onLoadingProgress() runs it out by itself.
        m_percent = float(percent->getValue() / 5 + 60);
        onLoadingProgress();
    } else {
        m_counting = false;
        // Maps 0 to 100 onto a countdown from 30 to 10: a value of 50 gives 20. Counting is
        // switched off so that loadingAni() doesn't move it as well.
        m_countdown = int(30 - percent->getValue() / 100.f * 20);
    }
}

// Can run several times: from the timer of loginInitFinsh(), after the player has put off an
// update, and after a visit to the store. As long as an update question is open it returns before
// m_entering is set, so the game isn't entered.
void LoadingFlow::stepLoading(float) {
    checkNetStep3(true);
    note("stepLoading:serverTime:" + CCCommonUtils::timeStampToDate(data().getWorldTime()));
    scheduler().unschedule(this, &LoadingFlow::doLoginInit);
    data().language = CCDevice::getLanguage();
    data().platform = "android";
    const std::string store = data().publishRegion == "market_global" ? "GOOGLE" : data().publishRegion;
    const DialogButton update{lang("confirm"), here([this] { forceUpdate(); })};
    if (data().updateType == 1 && !m_isUpdateDeclined) {  // another login may offer it again
        // Clears the offer and runs the whole step again, which now passes both update checks.
        const auto later = here([this] {
            m_isUpdateDeclined = true;
            data().updateType = 0;
            stepLoading();
        });
        netHooks().ask(lang("77779900", store), {update, {lang("cancel_btn_label"), later}});
        return;
    }
    // This kind offers no second button: the only way on is forceUpdate().
    if (data().updateType == 2) {
        CCCommonUtils::recordStepForLoading("10");
        netHooks().ask(lang("77779900", store), {update});
        return;
    }
    CCCommonUtils::recordStepByHttp("4", "");
    if (data().musicRecordSwitch) {
        if (!settings().getBoolForKey("isEffectOn", true)) CCCommonUtils::recordStepByHttp("9", "function");
        if (!settings().getBoolForKey("isBGMusicOn", true)) CCCommonUtils::recordStepByHttp("10", "function");
    }
    // From the next frame on update() calls gotoMainScene().
    m_entering = true;
    // The line may have gone behind a question.
    if (!data().loggedIn && !data().initParseBusy) net().connect();
}

void LoadingFlow::forceUpdate() {
    const std::string& store = data().updateStoreUrl;
    // Without a usable address, empty or the word "null", there is nowhere to send the player, so
    // the game ends.
    if (store.empty() || store == "null") return game().quitGame();
    game().updateVersion();
    // Who comes back from the store without it is asked again.
    scheduler().schedule(this, &LoadingFlow::stepLoading, 0, 0, 1);
}

// --- the bar

float LoadingFlow::progress() const {
    // Tested first, as kFinished is a mark for the end in both modes and not a percentage to
    // divide.
    if (m_percent == kFinished) return 1;
    // The coarse bar starts at 1/80 with a countdown of 80, stands at 51/80 with 30 and is full at
    // 1. Both modes can overshoot, for example a countdown of -3 would give 84/80, hence the limit
    // of 1.
    return std::min(1.f, m_detailed ? m_percent / 100 : float(81 - m_countdown) / 80);
}

std::string LoadingFlow::stageText() const {
    const int percent = int(progress() * 100);
    // The limits belong to the lower stage: 15 percent still shows the first text, 16 the second,
    // 61 the third.
    return lang(percent <= 15 ? "170629" : percent <= 60 ? "170630" : "170631") + " " + std::to_string(percent) + "%";
}

std::string LoadingFlow::statusText() const {
    const size_t dot = g_sfs_serverIP.find('.');  // not the whole address
    // Keeps the part from the first dot on, so "alpha.beta" becomes ".beta". Without a dot the
    // first three characters go: "gateway" becomes "eway". Names of up to three characters stay
    // whole, because substr(3) throws on a text shorter than that.
    const std::string host = g_sfs_serverIP.size() <= 3 ? g_sfs_serverIP : g_sfs_serverIP.substr(dot == std::string::npos ? 3 : dot);
    const std::string failure = g_http_status < 1 ? "" : std::to_string(g_http_status) + " ";
    return fmt::format("S:({}{} {} {})", failure, host.empty() ? "0" : host, g_sfs__serverPort, g_sfs_status);
}

// The order matters: loadingAni() decides on the mode of the bar before onLoadingProgress() uses
// it, and gotoMainScene() comes last, when the bar has moved.
void LoadingFlow::update(float seconds) {
    constexpr float kPatience = 10;
    m_elapsed += seconds;
    if (m_elapsed > kPatience) offerHelp();
    setUpCustomerSupport();
    if (m_counting) loadingAni();
    onLoadingProgress();
    if (m_entering) gotoMainScene();
}

void LoadingFlow::loadingAni() {
    // The countdown leaves 80 in this same call, so the music and the choice of mode happen once.
    // The detailed bar is taken if the last HTTP status wasn't 200 or the switch asks for it.
    if (m_countdown == 80) {
        sounds().playBGMusic("sfx_logo_loading");
        m_detailed = m_httpStatus != 200 || data().loadingOptimizedSwitch;
    }
    // Holds the bar at 6/80 until the terms are accepted and the platform login is there.
    if (m_countdown == 75 && (showServiceTerms() || waitingForLogin())) return;
    // Goes no further than 30, which is 63 percent; the rest is left to the init data and
    // gotoMainScene().
    if (m_countdown <= 30) m_counting = false;
    else --m_countdown;
}

// Each part of the way ends where the next needs something that isn't there yet.
void LoadingFlow::onLoadingProgress() {
    if (m_percent == kFinished || !m_detailed) return;
    const auto advance = [this](float by, float end, bool mayPass) {
        m_percent += by;
        // Pulls the bar back to the end of its stage: at 60 without a server it goes to 65 and at
        // once back to 60.
        if (m_percent > end && !mayPass) m_percent = end;
    };
    // Between 60 and 80 no branch applies, so there the bar moves only when loadingInitProgress()
    // sets it.
    if (m_percent <= 10) advance(0.1f, 10, m_switchesApplied);
    else if (m_percent <= 15) advance(5, 15, m_checks.network);
    else if (m_percent <= 60) advance(5, 60, m_checks.socket && m_checks.server);
    else if (m_percent >= 80) {
        // From 80 it takes six calls: 85, 90, 95, 100, 105 and 110, which is past 105 and
        // finishes. If the data are still being parsed, it goes on counting until they are done.
        m_percent += 5;
        if (m_percent > 105 && !data().initParseBusy) m_percent = kFinished;
    }
}

// --- into the game

void LoadingFlow::gotoMainScene() {
    m_counting = false;
    // Lets the coarse bar run out first, five a frame: from 30 it takes six frames to reach 0.
    if (m_countdown > 1) {
        m_countdown -= 5;
        return;
    }
    // Tried anew each frame until the login is complete, parsing is over and, in detailed mode,
    // the bar has come to its end.
    if (!data().loggedIn || data().initParseBusy || (m_detailed && m_percent != kFinished)) return;
    // Without this the next update() would switch the scene a second time.
    m_entering = false;
    m_percent = kFinished;
    CCCommonUtils::recordStep("5");
    note("gotoMainScene");
    showMainScene();
    tracking().endTiming("System", "Loading", "LoadingTime");
}

void LoadingFlow::showMainScene() {
    // Level 1 with no experience counts as a player who hasn't begun; such a player isn't led to
    // the place a push names.
    const bool hasBegun = player().level != 1 || player().exp != 0;
    const bool followsNotice = data().functionOn8K9 && !isInTutorial() && hasBegun;
    // Takes the snapshot and clears it in one go, so that a later loading isn't mistaken for
    // another move between servers.
    const bool moved = std::exchange(sceneSwitch().crossServerSnapshot, nullptr);
    int scene = kCityScene;
    // A move or a followed push comes before the comic, even if the tutorial is still due.
    if (moved || (followsNotice && data().pushLaunchAction == "world_map")) scene = kWorldScene;
    else if (needsTutorial() && !settings().getBoolForKey(player().uid + "firstTimeEnterGuideWorld")) scene = kComicScene;
    if (followsNotice && (data().pushLaunchAction == "chat" || data().pushLaunchAction == "mail")) data().sceneTransitionPending = false;
    // If there is no such scene among the features, the city opens instead.
    sceneSwitch().gotoScene(features::scene(scene) ? scene : kCityScene);
    data().pushLaunchAction.clear();
}

// --- help

void LoadingFlow::offerHelp() {
    // update() calls this every frame once the patience is over, and showFAQ() calls it too; the
    // network test runs only the first time.
    if (std::exchange(m_needsHelp, true)) return;
    // Tests the server of the stored account, or the one with the server list if the account has
    // none.
    const std::string server = AccountStore::load().ip;
    CCDevice::testNetworkAndSendToHelpshift(CCDevice::getDeviceUid(), server.empty() ? CCTypeDefinition::getServerListIP() : server);
}

void LoadingFlow::showFAQ(Ref*) {
    // Marks that help is needed even if the ten seconds in update() aren't over yet.
    offerHelp();
    if (popups().getCurrentPopupView()) return;  // he already reads why: in a maintenance, say
    // Nothing of ours answers. The server may have moved; if the list fails too, its dialog offers another try.
    if (m_probeFailed) return sendCmdGetServerList();
    netHooks().ask(lang("E100085"), {{lang("E100075"), here([this] { onGoToHelpShift(); })}, {lang("cancel_btn_label"), [] {}}});
}

// Packs what is known about the failed loading, as tags and as one line of log, and opens the help
// page with it.
void LoadingFlow::onGoToHelpShift() {
    const std::string server = serverIdOfZone(net().getZone()), version = CCDevice::getVersionCode();
    Value tags = Value::list();
    for (const std::string& tag :
         {std::string("loading"), "s" + server, data().publishRegion == "market_global" ? "google" : data().publishRegion, version})
        tags.add(tag);
    Value metadata = Value::map();
    metadata.set("hs-tags", tags);
    metadata.set("VersionCode", version);
    // The part after "new check net log" shows how far the checks came. With no network it may
    // begin "checkNetStep1 error;checkNetStep2 error;begin onLoginTimeout;".
    metadata.set("loadingLog",
                 fmt::format("==sid:{}, ip:{}, port:{}, zoon:{}, ErrorLog:{}{}==new check net log:{}",
                             server,
                             net().getIp(),
                             net().getPort(),
                             net().getZone(),
                             game().getLoginErrorLog(),
                             game().getLoadingLogString(),
                             m_netCheckLog));
    Value config = Value::map();
    config.set("hs-custom-metadata", metadata);
    data().supportViewOpened = true;
    ECServiceNative::showSingleFAQ("109", config);
    trace(fmt::format("time[{:.2f}s]", m_elapsed).c_str());
}
