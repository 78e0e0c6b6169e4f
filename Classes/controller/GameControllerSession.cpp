// GameController: the session, from a failed connect to the return from the background and the end of the game.
#include "GameController.h"
#include "AppLibHelper.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "InitParse.h"
#include "SceneController.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/gameHooks.h"

static GlobalData& data() { return *GlobalData::shared(); }
// Outside the controller, so it keeps its value when the controller is replaced; quitGame sets it
// and nothing here clears it.
static bool s_quitting = false;

constexpr int kLoadingScene = 0, kBattleScene = 2, kWorldScene = 11;

// --- connection

void GameController::onConnectError(Ref*) {
    constexpr int kPorts[] = {9933, 8088, 80};
    setLoginErrorLog("GameController", "onConnectError");
    gameHooks().disconnect();
    int next = kPorts[0];
    // Moves on to the port after the current one: 9933, 8088, 80. The last one, or a port not in
    // the list, leads back to 9933. The comparison is with the port in use, not with next, so one
    // failure moves one step.
    for (size_t i = 0; i + 1 < std::size(kPorts); ++i)
        if (gameHooks().port() == kPorts[i]) next = kPorts[i + 1];
    gameHooks().setPort(next);
    gameHooks().countConnectError();
    UserDefault& settings = UserDefault::getInstance();
    settings.setIntegerForKey("account_port", next);
    settings.setIntegerForKey("CONNECT_TIMES", settings.getIntegerForKey("CONNECT_TIMES") + 1);
    settings.setBoolForKey("agent", false);
    settings.flush();
    // m_reconnects grows in delayConnect, so this is the failure after the third delayed attempt.
    // The test is for equality: a count beyond 3 doesn't post it again.
    if (m_reconnects == 3) postNotification("msg_show_loadings_fqa");
    Scheduler::getInstance().schedule(this, &GameController::delayConnect, 0.2f, 0);
}

void GameController::delayConnect(float) {
    ++m_reconnects;
    gameHooks().connect();
}

// Connects at once and without counting, so it doesn't bring the notice in onConnectError nearer.
void GameController::reConnect(Ref*) { gameHooks().connect(); }
void GameController::doCmdConnectionLost(Ref*) { InitParse::cancel(); }

// The requests are cleared before the init goes out, so that the new init isn't among those
// dropped.
void GameController::doAppForegroundUpdate() {
    gameHooks().clearRequests();
    gameHooks().sendInit();
}

// --- back from the background

void GameController::doAppForegroundEvent(Ref*) {
    // The local name hides the function, hence the `::`. The reference may be used only up to the
    // logout below; after that the state is fetched anew.
    GlobalData& data = ::data();
    bool inTutorial = uiHooks().isInTutorial();
    // Popups stay open in the tutorial and when the player comes back from the support view or a
    // picture upload. A payment alone doesn't keep them.
    if (!inTutorial && !data.supportViewOpened && !data.headImageUploaded) PopupViewController::getInstance()->removeAllPopupView();
    if (data.rateTaskOpened && !data.rateTaskRewarded) gameHooks().openRating(false);
    else if (data.likeTaskOpened && !data.likeTaskRewarded) gameHooks().openRating(true);

    constexpr int kSessionSeconds = 60;
    // Read before the flags are reset further down. It decides between going on with the session
    // and logging out.
    bool wasBusyOutside = data.supportViewOpened || data.paymentInProgress || data.headImageUploaded;
    // Away for exactly 60 seconds still goes on, 61 logs out, unless the player was busy outside
    // or the game is still loading.
    if (wasBusyOutside || SceneController::getInstance()->currentSceneId == kLoadingScene || data.getWorldTime() - data.backgroundEnterTime <= kSessionSeconds) {
        // After a payment or a picture upload the session is neither resumed nor ended; only the
        // steps below run.
        if (data.playerInfo->isPlayerUid() && !data.paymentInProgress && !data.headImageUploaded) {
            resumeSession();
            // True means that the question about the cache is open; the steps below are then left
            // out.
            if (followPush()) return;
        }
    } else gameHooks().logout(true);

    GlobalData& now = ::data();  // a logout began a new state, and a new controller
    if (now.isGoogle() || now.isCafebazaar()) gameHooks().startBilling();
    now.supportViewOpened = now.paymentInProgress = false;
    // Scheduled on getInstance(), not on this, because a logout above may have replaced the
    // controller.
    if (now.pendingPayPush) Scheduler::getInstance().schedule(getInstance(), &GameController::redoPushData, 5, 1);
    UserDefault& settings = UserDefault::getInstance();
    // The result is shown on each return for as long as this setting is true, since it isn't
    // cleared here. A missing "td_stage_result" counts as true.
    if (settings.getBoolForKey("td_stageresult_view"))
        gameHooks().showStageResult(settings.getIntegerForKey("td_current_mapid"), settings.getBoolForKey("td_stage_result", true));
    // Uses the tutorial state read on entry, before a logout could change it.
    if (!inTutorial) gameHooks().pauseTowerDefense();
}

// The update comes first because it clears the requests; what is asked for ahead of it could be
// lost.
void GameController::resumeSession() {
    doAppForegroundUpdate();
    recordPushData();
    gameHooks().fetchChat();
}

// Returns true only when it has opened the question about the cache, which stops
// doAppForegroundEvent. For "mail" and "world_map" it acts and still returns false.
bool GameController::followPush() {
    // Taken out before the checks, so an action is used up even when the tutorial or a new player
    // makes it ignored. It can't fire again on the next return.
    std::string action = std::exchange(data().pushLaunchAction, "");
    // Level 1 with 0 exp is a player who hasn't begun; level 1 with 10 exp has.
    bool hasBegun = data().playerInfo->level != 1 || data().playerInfo->exp != 0;
    if (uiHooks().isInTutorial() || !hasBegun) return false;
    if (data().functionOn8K9) {
        int scene = SceneController::getInstance()->currentSceneId;
        if (action == "mail") PopupViewController::getInstance()->removeAllPopupView();
        if (action == "world_map" && scene != kWorldScene && scene != kLoadingScene) SceneController::getInstance()->gotoScene(kWorldScene);
    }
    // This action has a switch of its own, so it works whether or not the one above is on.
    if (!data().functionOn8K11 || action != "clearCache") return false;
    Question question;
    question.text = gameHooks().text("139505", {});
    question.ok = gameHooks().text("101274", {});
    question.cancel = gameHooks().text("108532", {});
    question.hasCancel = true;
    // Asks for the controller when the button is pressed instead of capturing this, which a logout
    // could have replaced by then.
    question.onOk = [] { GameController::getInstance()->clearCacheAndQuitGame(); };
    YesNoDialog::open(question);
    return true;
}

void GameController::recordPushData() {
    if (std::string payload = CCDevice::getPushClickData(); !payload.empty()) gameHooks().recordPush(payload);
}

void GameController::redoPushData(float) {
    // The exchange empties the field before the push is handled, so another run of the timer finds
    // nothing, and a push stored meanwhile isn't wiped. The local reference holds the object
    // during the call.
    if (CCSafeObject<Dictionary> push = std::exchange(data().pendingPayPush, nullptr)) gameHooks().handlePush(push);
}

// --- after the start

void GameController::enableQueryHistoryPurchase() {
    // The flag is true while the check is waiting, so repeated calls don't start a second timer.
    if (std::exchange(m_purchaseQuery, true)) return;
    Scheduler::getInstance().schedule(this, &GameController::checkPurchaseInfoList, 5);
}

void GameController::checkPurchaseInfoList(float) {
    // Without a connection the timer is left running and the next run tries again.
    if (!gameHooks().isConnected()) return;
    Scheduler::getInstance().unschedule(this, &GameController::checkPurchaseInfoList);
    gameHooks().checkPurchases();
    // From here on enableQueryHistoryPurchase can start a new check.
    m_purchaseQuery = false;
}

// Polls from 1.5 seconds on, until doDelayFunc finds the chat ready and takes the timer off.
void GameController::delayPerformFunc() { Scheduler::getInstance().schedule(getInstance(), &GameController::doDelayFunc, 0, Scheduler::kForever, 1.5f); }

void GameController::doDelayFunc(float) {
    if (!gameHooks().chatReady()) return;
    // Taken off before the reports, so that the login is reported and the chat started once for
    // each delayPerformFunc.
    Scheduler::getInstance().unschedule(this, &GameController::doDelayFunc);
    PlayerInfo& player = *data().playerInfo;
    CCDevice::doPlatformCollectUserInfo(player.uid, player.name, std::to_string(player.level));
    AppLibHelper::triggerEventLoginComplete(player.uid, player.name, player.level);
    addMidnightObserver(0);
    gameHooks().startChat();
}

// --- level-up

void GameController::doUserLevelUp(Ref*) {
    // After a battle: the replay is not interrupted.
    CCSafeNotificationCenter::getInstance()->addObserver(this, &GameController::delayLevelUp, "scene_changed");
    // Tried at once too. Outside a battle this call removes the observer just added; in one it
    // stays and waits for the scene to change.
    delayLevelUp(nullptr);
}

void GameController::delayLevelUp(Ref*) {
    // Returns with the observer still in place, so each change of scene tries again until the
    // battle is over.
    if (SceneController::getInstance()->currentSceneId == kBattleScene || gameHooks().isBattlePlaying()) return;
    CCSafeNotificationCenter::getInstance()->removeObserver(this, "scene_changed");
    PopupBaseView* view = gameHooks().makeLevelUpView();
    // The observer is gone by now, so a level-up without a view isn't tried again.
    if (!view) return;
    PopupViewController& popups = *PopupViewController::getInstance();
    if (uiHooks().isInTutorial()) gameHooks().showLevelUpInTutorial(view);
    else if (popups.getCurrViewCount() > 0) popups.pushPop(view);
    else popups.addPopupView(view);
}

void GameController::doFlyText(Ref* text) {
    // A null or another type fails the cast and is ignored.
    if (auto* string = dynamic_cast<String*>(text)) gameHooks().flyError(string->str());
}

void GameController::GetFacebookFriend(Ref* requests) {
    removeWaitInterface();
    std::string inviter;
    // An Array is used alone, even if its first entry is no dictionary: the inviter then stays
    // empty and nothing is asked. With anything else the saved text is read:
    // [{"from":{"id":"42"}}] gives 42.
    if (auto* list = dynamic_cast<Array*>(requests)) {
        if (Dictionary* first = list->getDictionary(0)) inviter = first->getString("fromId");
    } else inviter = Value::parse(UserDefault::getInstance().getStringForKey("appRequestFriends"))[0]["from"]["id"].asString();
    if (!inviter.empty()) gameHooks().confirmInvite(inviter);
}

// --- the end

bool IsQuitGame() { return s_quitting; }

void GameController::quitGame(Ref*) {
    if (gameHooks().isConnected()) gameHooks().disconnect();
    // Set before the platform and the director shut down, so code that runs during that already
    // sees IsQuitGame as true.
    s_quitting = true;
    CCDevice::finishGame();
    Director::getInstance()->end();
}

void GameController::clearCacheAndQuitGame(Ref*) { quitGame(); }  // downloads are checked at each start: nothing to clear

void GameController::platformQuit() { CCDevice::doPlatformQuit(); }
void GameController::showFaq(Ref*) { gameHooks().logout(false); }

// --- pages and reports

void GameController::updateVersion(Ref*) { CCDevice::updateVersion(data().updateStoreUrl, data().updateDownloadUrl); }
void GameController::goTurntoUrl(const std::string& url) { CCDevice::updateVersion(url); }
void GameController::gotoFaceBookLike() { if (!storePage.empty()) goTurntoUrl(storePage); }

void GameController::sendURLRequest(const std::string& url) {
    HttpRequest* request = autoreleased(new HttpRequest());
    request->setUrl(url);
    request->setRequestType(HttpRequest::Type::post);
    request->setConnectTimeout(1);
    // The counter gives each request its own tag: log0, log1 and so on. No callback is set, so
    // neither an answer nor a failure is noticed here.
    request->setTag("log" + std::to_string(m_urlRequests++));
    HttpClient::getInstance().send(request);
}

// An empty host turns these reports off. The query is appended as it is, so callers must encode
// the values in it themselves.
void GameController::callJWApi(const std::string& query) {
    if (!analyticsHost.empty()) sendURLRequest(analyticsHost + "/v4/muv/" + percentEncoded(data().playerInfo->uid) + "?" + query);
}

void GameController::trackVisit() {
    // Only the values are encoded; the commas, semicolons and equals signs between them are part
    // of the format. An & inside a raw value would start a new parameter.
    callJWApi("action=visit&update=ref,xafrom=" + percentEncoded(data().language) + ";MUV@" + percentEncoded(data().platform) + ";" +
              percentEncoded(data().publishRegion) + ";" + percentEncoded(data().versionName));
    trackUserLocale();
}

void GameController::trackUserLocale() {
    callJWApi("update0=language," + percentEncoded(data().language) + "&timestamp=" + std::to_string(data().getWorldTime()) + "&update1=identifier," +
              percentEncoded(UserDefault::getInstance().getStringForKey("account_zone")) + "&update2=platform," + percentEncoded(data().platform));
}
