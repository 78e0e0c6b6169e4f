/*
 * Keeps the line to the game server, over a native client or the Java side, and passes requests to
 * whichever is in use. doConnect() picks address and port and waits five seconds; success lands in
 * onConnection(). A loss lands in onConnectionLost(), which may first ask a status page and
 * otherwise goes on to handleLoss(). There the loading scene tries other ports, while in the game
 * a timer counts checks until the player is asked. Flags for connecting, an open dialog and logout
 * keep these paths from getting in each other's way.
 */
#include "NetController.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/DebugHelper.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/net/JavaNet.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "PushBase.h"
#include "SimpleNetController.h"
#include "commands/init/InitCommand.h"
#include "commands/net/LoginCommand.h"
#include "commands/net/LogoutCommand.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/init/InitParse.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "netHooks.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/core/notices.h"
#include "records/data.h"
#include <random>

// use_snc is read from the settings in doConnect(), use_kcp is set by getRealPort(). Either one
// makes isNative() true and so decides which client every call below goes to.
bool use_kcp, use_snc, g_net_enable_kcp = true;
int g_retry_connect, g_sfs__serverPort, g_sfs_status, g_http_status = -1;
std::string g_sfs_serverIP;

static NetController* s_instance = nullptr;
static Scheduler& scheduler() { return Scheduler::getInstance(); }
static std::string netText(const char* key) { return lang(key); }
static bool isNative() { return use_kcp || use_snc; }
static bool isInLoadingScene() { return sceneSwitch().currentSceneId == kLoadingScene; }
static bool mayDisturb() { return !data().inBackground; }

void setNetStatus(int status) {
    g_sfs_status = status;
    postNotification("msg_net_current_status");
}
static void setHttpStatus(int status) {
    g_http_status = status;
    postNotification("msg_net_current_status");
}

NetController* NetController::shared() {
    if (!s_instance) s_instance = new NetController;
    return s_instance;
}

void NetController::purgeShared() {
    // The pointer is emptied first, so the next shared() builds a new controller from the stored
    // account. Timers and observers must go before the release, or they would call an object that
    // is gone.
    if (NetController* old = std::exchange(s_instance, nullptr)) {
        old->disconnect();
        scheduler().unscheduleAllForTarget(old);
        CCSafeNotificationCenter::getInstance()->removeAllObserver(old);
        old->release();
    }
}

NetController::NetController() {
    Account account = AccountStore::load();
    // Address, port and zone are replaced together, so a built-in address is never paired with a
    // stored zone.
    if (account.ip.empty()) {
        account.ip = CCTypeDefinition::getServerIP();
        account.port = CCTypeDefinition::getServerPort();
        account.zone = CCTypeDefinition::getServerZone();
    }
    setServer(account);
    auto* bus = CCSafeNotificationCenter::getInstance();
    bus->addObserver(this, &NetController::onConnectionLost, notice::connectionLost);
    bus->addObserver(this, &NetController::onReLogin, "LoginKick");
    bus->addObserver(this, &NetController::onLogin, notice::loggedIn);
    bus->addObserver(this, &NetController::closeQuestion, notice::initProgress);
}
NetController::~NetController() = default;

// --- the line

void NetController::setServer(const Account& account) {
    setIp(account.ip);
    setPort(account.port);
    setZone(account.zone);
}

bool NetController::isConnected() const {
    return isNative() ? SimpleNetController::shared()->isConnected() : JavaNet::main().isConnected();
}

void NetController::connect() {
    // Lets the next loss ask the status page again, even if a line is up already or being made.
    m_askProbe = true;
    if (!isConnected() && !m_connecting) doConnect();
}

void NetController::disconnect() {
    m_connecting = false;
    // Without this the timer of an attempt given up here would still report a connect error.
    scheduler().unschedule(this, &NetController::checkSFSConnectTimeout);
    data().loggedIn = false;
    if (isNative()) SimpleNetController::shared()->disconnect();
    else JavaNet::main().disconnect();
}

void NetController::enterBackGround() { SimpleNetController::shared()->enterBackGround(); }
// m_wasUp is still true here if the line broke in the background, since handleLoss() returns early
// then and leaves the reconnection to this call.
void NetController::enterForeGround() {
    SimpleNetController::shared()->enterForeGround();
    // The line ends after a minute in the background, and a player who went to pay sends nothing that would bring it back.
    if (m_wasUp && !isConnected() && !isInLoadingScene() && !getIsLogout()) handleLoss();
}

int NetController::getConnectTimes() const { return settings().getIntegerForKey("CONNECT_TIMES"); }
std::string NetController::getIpByType() const { return AccountStore::load().ip; }
bool NetController::isIran() const { return data().fromCountry == "IR" || data().isCafebazaar() || CCDevice::getLanguage() == "ar"; }

int NetController::getRealPort() {
    const struct {
        int port;
        bool kcp;
    } lines[] = {
        {CCTypeDefinition::getServerSocketPort(), false},
        {CCTypeDefinition::getServerPort(), false},
        {service::port("kcpPort"), g_net_enable_kcp},
    };
    // The stored count of attempts walks through the three lines: 0 takes the first, 1 the second,
    // 2 the third, 3 the first again. A negative count is taken as 0.
    const auto& line = lines[size_t(std::max(0, getConnectTimes())) % std::size(lines)];
    // A side effect that callers depend on: isNative() is right for the new attempt only after
    // this.
    use_kcp = line.kcp;
    return line.port;
}

void NetController::doConnect(Ref*) {
    ++g_retry_connect;
    // Read anew for each attempt, so a changed setting takes effect with the next connection.
    use_snc = settings().getBoolForKey("snc");
    // A new attempt may fail in its own right, and then the player may be asked again.
    m_dialogShown = false;
    m_switchNet = 0;
    if (!JavaNet::main().isThere()) return;
    m_connecting = true;
    // onConnection() takes this observer off again, as does handleLoss() when no attempt is
    // running.
    CCSafeNotificationCenter::getInstance()->addObserver(this, &NetController::onConnection, notice::connected);
    // An earlier attempt's timer must not cut short this one. The new one fires once, after five
    // seconds.
    scheduler().unschedule(this, &NetController::checkSFSConnectTimeout);
    scheduler().schedule(this, &NetController::checkSFSConnectTimeout, 0, 0, 5);
    g_sfs_serverIP = getRealIp();
    // Must come before isNative() is asked below, as getRealPort() settles which client is used.
    g_sfs__serverPort = getRealPort();
    printDebugKeyValue("Server_Port", g_sfs_serverIP + " " + std::to_string(g_sfs__serverPort));
    setNetStatus(1);
    if (isNative()) {
        SimpleNetController::shared()->connect(g_sfs_serverIP, g_sfs__serverPort);
    } else {
        // The Java side needs the zone now; the native client gets it only with the login, in
        // transmit().
        JavaNet::main().connect(g_sfs_serverIP, g_sfs__serverPort, getZone());
        postNotification("update_net_status");
    }
}

void NetController::checkSFSConnectTimeout(float) {
    // Cleared first, so that whoever hears the error can call connect() and isn't turned away.
    m_connecting = false;
    setNetStatus(3);
    if (!isConnected()) postNotification(notice::connectError);
}

void NetController::onConnection(Ref*) {
    game().setLoadingLog("NetController", "onConnection");
    setIsChangingServer(false);
    m_failedAttempts = 0;
    Account account = AccountStore::load();
    // A change of server is stored only here, once the line to it stands. If it can't be reached,
    // the old account stays.
    if (account.zone != getZone()) {
        account.ip = getIp();
        account.zone = getZone();
        account.port = getPort();
        AccountStore::save(account);
    }
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::connected);
    scheduler().unschedule(this, &NetController::checkSFSConnectTimeout);
    // A new line knows no login, so both flags fall before resume() sets things going again.
    data().loginSentFlag = data().loggedIn = false;
    m_wasUp = m_askProbe = true;
    resume();
}

// --- requests

bool NetController::isLoggedIn() const { return data().loggedIn; }
void NetController::noticeDelay() {
    if (CCCommonUtils::checkIsOpenByKey("net_delay_tips")) tellText(netText("171522"));
}

CommandBase* NetController::makeLogin() {
    auto* login = new LoginCommand;
    login->setDefaultUserName();
    login->setFailCallback(CallFunc::createWithObject(this, &NetController::onLoginFailed));
    return login;
}

static void putLine(CommandBase& login) {
    constexpr const char* kinds[] = {"", "L0", "A0", "E0"};  // by the player's choice of line
    const int line = settings().getIntegerForKey("net_line_index");
    // With choice 2, the first attempt sends A01 and later ones A09. A choice outside 1 to 3 adds
    // nothing to the login.
    if (line >= 1 && line <= 3) login.putParam("KCPMode", std::string(kinds[line]) + (g_retry_connect > 1 ? "9" : "1"));
}

// Logins and logouts have calls of their own in both clients; all other requests go out by one
// common way.
void NetController::transmit(CommandBase& request) {
    if (auto* login = dynamic_cast<LoginCommand*>(&request)) {
        putLine(*login);
        setNetStatus(40);
        if (!isNative()) {
            setNetStatus(4);
            // The Java side takes the login in pieces and needs no waiting for further data.
            return JavaNet::main().login(login->getData(), login->getUsername(), login->getPassword());
        }
        // Until the Java part has added what it knows, and says so.
        login->retain();
        // True means that the Java part will answer later, and the reference taken above is kept
        // for it. Otherwise the login goes out at once and the reference is given back.
        if (JavaNet::queryLoginParam(login->getData(), login)) return;
        SimpleNetController::shared()->doLogin(login, getZone());
        login->release();
    } else if (request.getCommand() == "logout") {
        if (isNative()) SimpleNetController::shared()->doLogout();
        else JavaNet::main().logout();
    } else if (isNative()) {
        SimpleNetController::shared()->doSend(&request);
    } else {
        JavaNet::main().send(request.getCommand(), request.getData());
    }
}

// The server sends the init data by itself after a login. The loading scene asks again if need be; in the game it is our business.
void NetController::onLogin(Ref*) {
    // Once, after 15 seconds. askForInit() then sees for itself whether asking is still needed.
    scheduler().schedule(this, &NetController::askForInit, 0, 0, 15);
    closeQuestion();
}

void NetController::closeQuestion(Ref*) {
    // The cast gives null both when there is no dialog and when it is of another kind, so this may
    // be called at any time.
    if (auto* dialog = dynamic_cast<PopupBaseView*>(m_question.get())) dialog->closeSelf();
}

// Data that has come but is still being read counts as an answer; asking then would bring it a
// second time.
void NetController::askForInit(float) {
    if (isConnected() && !isLoggedIn() && !isInLoadingScene() && !data().initParseBusy) (new InitCommand)->sendAndRelease();
}

// --- losing it

void NetController::onConnectionLost(Ref*) {
    m_connecting = false;
    data().loggedIn = false;
    setNetStatus(20);
    // Data half read belongs to the session that has just ended.
    InitParse::cancel();
    // When the server is being changed the old line is meant to end, so there is no panel, no
    // probe and no new attempt from here.
    if (getIsChangingServer()) return;
    postNotification("show_connection_panel");
    CCDevice::sendTraceLogToHelpshift("NetController", "ConnectionLost");
    if (m_askProbe) askProbe();
    else handleLoss();
}

std::string NetController::probePage() {
    const Account account = AccountStore::load();
    return service::page("probeHost",
                         "webPort",
                         "/gameservice/probe.php",
                         {
                             {"uuid", CCDevice::getDeviceUid()},
                             {"loginFlag", "1"},
                             {"country", data().fromCountry},
                             {"gameuid", account.uid},
                             {"lang", LocalTextController::shared()->getLanguageFileName()},
                             {"serverId", account.serverId},
                             {"serverIp", account.ip},
                         });
}

void NetController::askProbe() {
    // Cleared before the request goes out: a second loss, even before the answer, goes straight to
    // handleLoss().
    m_askProbe = false;
    const std::string page = probePage();
    if (page.empty()) return handleLoss();
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(page);
    request->setRequestType(HttpRequest::Type::post);
    request->setTag("get_server_status");
    request->setConnectTimeout(10);
    request->setResponseCallback(this, &NetController::onGetServerStatus);
    HttpClient::getInstance().send(request);
}

void NetController::onGetServerStatus(HttpClient*, HttpResponse* response) {
    // The answer may come late. If a line is up by then, neither an announcement nor a new attempt
    // is wanted.
    if ((isInLoadingScene() && isReachToConnectTimes()) || isConnected()) return;  // the loading scene asks for the server list then
    // No answer says nothing about the game server: without a network there is none either.
    const Value answer = response && response->isSucceed() ? Value::parse(response->getText()) : Value();
    // A code other than 0 means the server has something to say, and the player reads that in
    // place of a reconnection. Code 0 and no answer both lead to handleLoss().
    if (answer["code"].asInt()) netHooks().showAnnouncement(answer["message"].asString());
    else handleLoss();
}

void NetController::handleLoss() {
    // A request may have begun a new connection already, whose success must be heard.
    if (!m_connecting) CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::connected);
    // The answers to requests already sent would have come over the line that is gone.
    failSent();
    const bool retriesHere = isInLoadingScene();
    // Leaves m_wasUp as it is, so that enterForeGround() comes back here.
    if (data().inBackground && !retriesHere) return;  // until the player is back
    // Attempts that fail are followed by others (GameController), but somebody must make the first.
    if (std::exchange(m_wasUp, false) && !retriesHere && !m_connecting && !getIsLogout()) doConnect();
    // m_reconnectChecks is above 0 while checkReConnection() is counting, and a second timer isn't
    // needed then.
    if (m_dialogShown || !mayDisturb() || m_reconnectChecks != 0) return;
    m_dialogShown = true;
    if (retriesHere) retryInLoadingScene();
    else scheduler().schedule(this, &NetController::checkReConnection, 5);
}

void NetController::retryInLoadingScene() {
    if (m_question || isConnected()) return;
    ++m_failedAttempts;
    const int times = getConnectTimes();
    // Each pass here adds one to CONNECT_LOST. Ten passes bring it from 0 to 10; the eleventh
    // finds more than 9, starts it over and sets CONNECT_TIMES to 4, after which the player is
    // asked instead.
    if (times == 3) {
        postNotification(notice::networkThere);
        const int lost = settings().getIntegerForKey("CONNECT_LOST");
        if (lost > 9) settings().setIntegerForKey("CONNECT_TIMES", 4);
        settings().setIntegerForKey("CONNECT_LOST", lost > 9 ? 0 : lost + 1);
        settings().flush();
        return;
    }
    // Stored before doConnect(), because getRealPort() picks the line by it: a count of 0 becomes
    // 1, and the attempt uses the second line.
    settings().setIntegerForKey("CONNECT_TIMES", times + 1);
    settings().flush();
    if (times <= 2) doConnect();
    else {
        setHttpStatus(4);
        showFailure(false);
    }
    const std::string server = getIpByType();
    CCDevice::testNetworkAndSendToHelpshift(CCDevice::getDeviceUid(), server.empty() ? CCTypeDefinition::getServerListIP() : server);
}

void NetController::checkGameConnection() {
    if (!isConnected()) scheduler().schedule(this, &NetController::checkReConnection, 0.5f);
}

void NetController::checkReConnection(float) {
    if (getIsLogout() || isConnected()) {
        m_reconnectChecks = 0;
        return scheduler().unschedule(this, &NetController::checkReConnection);
    }
    // Three checks pass in silence and the fourth asks. At the five seconds set by handleLoss()
    // that is after 20 seconds, at the half second of checkGameConnection() after two.
    if (++m_reconnectChecks <= 3) return;
    m_reconnectChecks = 0;
    // In the background the count starts over but the timer goes on, so the question comes once
    // the player is back.
    if (!mayDisturb()) return;
    scheduler().unschedule(this, &NetController::checkReConnection);
    setHttpStatus(5);
    ask(netText("E100048"), {{netText("105248"), [] { net().clickOK(); }}});
}

void NetController::onLoginFailed(Ref* result) {
    auto* failure = dynamic_cast<NetResult*>(result);
    // A result of another kind, or none, counts as code 0 and is handled like any other failure.
    const int code = failure ? failure->getErrorCode() : 0;
    game().setLoginErrorLog("NetController", "onLoginFailed, code:" + std::to_string(code));
    // The logout flag stops the reconnections in handleLoss(), checkReConnection() and
    // enterForeGround().
    if (code == 6) return setIsLogout(true);
    if (m_dialogShown || !mayDisturb() || isConnected()) return;
    m_dialogShown = true;
    setHttpStatus(3);
    showFailure(true);
}

// While the line holds, nothing else asks the player, and the request may go out again for ever. The question goes once an answer comes.
void NetController::loginUnanswered() {
    // One question at a time, however often the login goes unanswered.
    if (m_question) return;
    ask(netText("E100048"), {{netText("105248"), [] {
                                  if (!isInLoadingScene()) return net().clickOK();
                                  net().disconnect();
                                  net().forgetRequests();  // a new line answers none of them
                                  postNotification(notice::loggedInAgain);
                              }}});
}

// Whoever plays through a proxy can leave it here.
void NetController::showFailure(bool reconnects) {
    const bool hasProxy = settings().getBoolForKey("agent");
    // Captured by value, since the button is pressed long after this function has returned. With a
    // proxy set, even a plain failure to connect goes by way of a new login.
    std::vector<DialogButton> buttons{{netText("105248"), [=] {
                                           if (reconnects || hasProxy) net().doReconnection();
                                           else net().doConnect();
                                       }}};
    if (hasProxy) buttons.push_back({netText("77770155"), [] { net().toggleAgent(); }});
    ask(netText("E100048"), buttons);
}

void NetController::doReconnection() {
    // Lets onLoginFailed() ask again if this login fails too.
    m_dialogShown = false;
    makeLogin()->sendAndRelease();
}

void NetController::toggleAgent() {
    const bool agent = !settings().getBoolForKey("agent");
    settings().setBoolForKey("agent", agent);
    // Written out before the logout below, so that the choice is there when the game starts over.
    settings().flush();
    data().agent = agent;
    LocalController::shared()->init();
    LogoutCommand::leaveNow();
    closeAllWindows();
}

void NetController::clickOK() {
    LogoutCommand::reloadNow(true);
    // Stays true until the next doConnect() or doReconnection(), so a loss during the reload opens
    // no second dialog.
    m_dialogShown = true;
}

void NetController::onReLogin(Ref*) { PushUserOff::handleResponse(); }

void NetController::ask(const std::string& text, const std::vector<DialogButton>& buttons) { m_question = netHooks().ask(text, buttons); }

// --- the end of a session

void NetController::endSession(std::function<Node*()> ask, bool pauses) {
    constexpr float kInterval = 0.5f;  // enough for it to fade in
    // No login behind the dialog: two devices would push each other out for ever.
    setIsLogout(true);
    // The function is kept, not just its dialog, because watchFarewell() may have to build the
    // dialog again.
    m_farewell = std::move(ask);
    m_farewellPauses = pauses;
    m_farewellDialog = m_farewell();
    if (m_farewellDialog) scheduler().schedule(this, &NetController::watchFarewell, kInterval);
}

void NetController::leaveSession() {
    m_farewell = nullptr;
    scheduler().unschedule(this, &NetController::watchFarewell);
}

void NetController::watchFarewell(float) {
    // Whoever clears the logout flag ends the farewell; the timer stops by itself at its next
    // tick.
    if (!getIsLogout()) return leaveSession();
    // A dialog without a parent has been taken off the scene and is built anew. The pause comes at
    // a later tick, when the dialog has had its half second to appear.
    if (!m_farewellDialog || !m_farewellDialog->getParent()) m_farewellDialog = m_farewell();
    else if (m_farewellPauses) Director::getInstance()->pause();
}

// --- small things

void NetController::doJoinRoom() {
    // Without a room of their own, players join the one named by the number of their country.
    JavaNet::main().joinRoom(player().roomName.empty() ? std::to_string(player().country) : player().roomName);
}

void NetController::getRandomUUID(std::string& out) {
    std::random_device random;
    uint32_t words[4];
    for (uint32_t& word : words) word = random();
    // Sets the top digit of the third group: 0x12345678 becomes 0x12344678, written as 1234-4678.
    words[1] = (words[1] & 0xFFFF0FFF) | 0x4000;  // version 4
    // Sets the two top bits to 10, the variant of the standard, so the fourth group begins with 8,
    // 9, a or b: 0xDEADBEEF becomes 0x9EADBEEF. Its lower half opens the last group.
    words[2] = (words[2] & 0x3FFFFFFF) | 0x80000000;
    out = fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:04x}{:08x}",
                      words[0],
                      words[1] >> 16,
                      words[1] & 0xFFFF,
                      words[2] >> 16,
                      words[2] & 0xFFFF,
                      words[3]);
}
