// GameController: the session, from a failed connect to the return from the background and the end of the game.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/serviceSettings.h"
#include "GameController.h"
#include "SceneController.h"
#include "commands/core/smallCommands.h"
#include "commands/init/InitCommand.h"
#include "commands/marches/MarchCommands.h"
#include "commands/net/LogoutCommand.h"
#include "commands/platform/PushCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/init/InitParse.h"
#include "controller/net/NetController.h"
#include "controller/net/PushBase.h"
#include "controller/payment/PayController.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/quests/QuestController.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"

static bool s_quitting = false;

// --- connection

void GameController::onConnectError(Ref*) {
    const int ports[] = {
        CCTypeDefinition::getServerPort(), CCTypeDefinition::getServerSocketPort(), CCTypeDefinition::getServerSocketPort_80()};
    setLoginErrorLog("GameController", "onConnectError");
    net().disconnect();
    const int next = net().getPort() == ports[0] ? ports[1] : net().getPort() == ports[1] ? ports[2] : ports[0];
    net().setPort(next);
    net().countConnectError();
    UserDefault& settings = UserDefault::getInstance();
    // The loading scene then asks where the server is: it may have moved.
    if (net().isReachToConnectTimes()) postNotification(notice::networkThere);
    settings.setIntegerForKey("account_port", next);
    settings.setIntegerForKey("CONNECT_TIMES", net().getConnectTimes() + 1);
    settings.setBoolForKey("agent", false);
    settings.flush();
    if (m_reconnects == 3) postNotification(notice::showLoadingHelp);
    Scheduler::getInstance().schedule(this, &GameController::delayConnect, 0.2f, 0);
}

void GameController::delayConnect(float) {
    ++m_reconnects;
    net().connect();
}

void GameController::reConnect(Ref*) { net().connect(); }

void GameController::doAppForegroundUpdate() {
    net().clearRequestQueue();
    (new InitCommand)->sendAndRelease();
}

// --- back from the background

void GameController::doAppForegroundEvent(Ref*) {
    GlobalData& data = ::data();
    bool inTutorial = isInTutorial();
    // While loading, and when the server has ended the session, a dialog is the only way on.
    const bool needsAnswer = sceneSwitch().currentSceneId == kLoadingScene || net().getIsLogout();
    if (!inTutorial && !needsAnswer && !data.supportViewOpened && !data.headImageUploaded) closeAllWindows();
    // Since the last login the game may have forgotten that he went; the server has not.
    const auto waits = [](const char* quest) {
        const QuestInfo* task = quests().find(quest);
        return task && task->state == QuestInfo::kComplete;
    };
    const bool rates = !data.rateTaskRewarded && (data.rateTaskOpened || waits("2900101")),
               likes = !data.likeTaskRewarded && (data.likeTaskOpened || waits("2900102"));
    if (PopupBaseView* view = rates || likes ? gameHooks().makeRatingView(!rates) : nullptr) {
        if (inTutorial) popups().pushPop(view, true);
        else popups().addPopupView(view);
    }

    constexpr int kSessionSeconds = 60;
    bool wasBusyOutside = data.supportViewOpened || data.paymentInProgress || data.headImageUploaded;
    if (wasBusyOutside || sceneSwitch().currentSceneId == kLoadingScene ||
        data.getWorldTime() - data.backgroundEnterTime <= kSessionSeconds) {
        if (data.playerInfo->isPlayerUid() && !data.paymentInProgress && !data.headImageUploaded) {
            resumeSession();
            if (followPush()) return;
        } else if (data.loggedIn) {  // pushes were dropped, and no init data come
            (new WorldMarchTimeUpCheckCommand)->sendAndRelease();
            ChatServiceNative::getChatAndMailData();
        }
    } else LogoutCommand::reloadNow(true);

    if (data.isGoogle() || data.isCafebazaar()) PayController::initBilling();
    data.supportViewOpened = data.paymentInProgress = false;
    if (data.pendingPayPush) Scheduler::getInstance().schedule(this, &GameController::redoPushData, 5, 1);
    UserDefault& settings = UserDefault::getInstance();
    if (settings.getBoolForKey("td_stageresult_view"))
        gameHooks().showStageResult(settings.getIntegerForKey("td_current_mapid"), settings.getBoolForKey("td_stage_result", true));
    if (!inTutorial) gameHooks().pauseTowerDefense();
}

void GameController::resumeSession() {
    doAppForegroundUpdate();
    recordPushData();
}

bool GameController::followPush() {
    std::string action = std::exchange(data().pushLaunchAction, "");
    bool hasBegun = player().level != 1 || player().exp != 0;
    if (isInTutorial() || !hasBegun) return false;
    if (data().functionOn8K9) {
        int scene = sceneSwitch().currentSceneId;
        if (action == "mail") closeAllWindows();
        if (action == "world_map" && scene != kWorldScene && scene != kLoadingScene) goToWorld();
    }
    if (!data().functionOn8K11 || action != "clearCache") return false;
    Question question;
    question.text = lang("139505");
    question.ok = lang("101274");
    question.cancel = lang("108532");
    question.hasCancel = true;
    question.onOk = [] { game().clearCacheAndQuitGame(); };
    YesNoDialog::open(question);
    return true;
}

void GameController::recordPushData() {
    if (std::string payload = CCDevice::getPushClickData(); !payload.empty()) (new PushRecordCommand("", payload))->sendAndRelease();
}

void GameController::redoPushData(float) {
    if (CCSafeObject<Dictionary> push = std::exchange(data().pendingPayPush, nullptr)) PushBase::handleResponse(push);
}

// --- after the start

void GameController::enableQueryHistoryPurchase() {
    if (std::exchange(m_purchaseQuery, true)) return;
    Scheduler::getInstance().schedule(this, &GameController::checkPurchaseInfoList, 5);
}

void GameController::checkPurchaseInfoList(float) {
    if (!net().isConnected()) return;
    Scheduler::getInstance().unschedule(this, &GameController::checkPurchaseInfoList);
    payments().checkPurchaseInfoList();
    m_purchaseQuery = false;
}

void GameController::delayPerformFunc() {
    Scheduler::getInstance().schedule(getInstance(), &GameController::doDelayFunc, 0, Scheduler::kForever, 1.5f);
}

void GameController::doDelayFunc(float) {
    if (!ChatServiceNative::isReady()) return;
    Scheduler::getInstance().unschedule(this, &GameController::doDelayFunc);
    platformCollectUserInfo(player().uid, player().name, std::to_string(player().level));
    AppLibHelper::triggerEventLoginComplete(player().uid, player().name, player().level);
    addMidnightObserver(0);
    ChatServiceNative::initChatService();
}

// --- what others post

void GameController::doFlyText(Ref* text) {
    auto* string = dynamic_cast<String*>(text);
    Node* layer = sceneSwitch().getCurrentLayerByLevel(kDialogLevel);
    if (string && layer) CCCommonUtils::flyTextOnParent(string->str(), layer, Vec2(Director::getInstance()->getWinSize()) / 2, {255, 0, 0});
}

void GameController::GetFacebookFriend(Ref* requests) {
    removeWaitInterface();
    std::string inviter;
    if (auto* list = dynamic_cast<Array*>(requests)) {
        if (Dictionary* first = list->getDictionary(0)) inviter = first->getString("fromId");
    } else inviter = Value::parse(UserDefault::getInstance().getStringForKey("appRequestFriends"))[0]["from"]["id"].asString();
    if (!inviter.empty()) (new FBInviteConfirmCommand(inviter))->sendAndRelease();
}

// --- the end

bool IsQuitGame() { return s_quitting; }

void GameController::quitGame(Ref*) {
    if (net().isConnected()) net().disconnect();
    s_quitting = true;
    CCDevice::finishGame();
    Director::getInstance()->end();
}

void GameController::clearCacheAndQuitGame(Ref*) { quitGame(); }  // downloads are checked at each start: nothing to clear

void GameController::platformQuit() { CCDevice::doPlatformQuit(); }
void GameController::platformCollectUserInfo(const std::string& uid, const std::string& name, const std::string& level) {
    CCDevice::doPlatformCollectUserInfo(uid, name, level);
}
void GameController::showFaq(Ref*) { LogoutCommand::reloadNow(false); }

// --- pages and reports

void GameController::updateVersion(Ref*) { CCDevice::updateVersion(data().updateStoreUrl, data().updateDownloadUrl); }
void GameController::goTurntoUrl(const std::string& url) {
    data().supportViewOpened = true;  // however long he reads, he comes back to where the link was
    CCDevice::updateVersion(url);
}
void GameController::gotoFaceBookLike() {
    if (const std::string page = service::text("storePage"); !page.empty()) goTurntoUrl(page);
}

void GameController::sendURLRequest(const std::string& url) {
    HttpRequest* request = autoreleased(new HttpRequest());
    request->setUrl(url);
    request->setRequestType(HttpRequest::Type::post);
    request->setConnectTimeout(1);
    request->setTag("log" + std::to_string(m_urlRequests++));
    HttpClient::getInstance().send(request);
}

void GameController::callJWApi(const std::string& query) {
    const std::string host = service::address("analyticsHost", "analyticsPort");
    if (!host.empty()) sendURLRequest(host + "/v4/muv/" + percentEncoded(player().uid) + "?" + query);
}

void GameController::trackVisit() {
    callJWApi("action=visit&update=ref,xafrom=" + percentEncoded(data().language) + ";MUV@" + percentEncoded(data().platform) + ";" +
              percentEncoded(data().publishRegion) + ";" + percentEncoded(data().versionName));
    trackUserLocale();
}

void GameController::trackUserLocale() {
    callJWApi("update0=language," + percentEncoded(data().language) + "&timestamp=" + std::to_string(data().getWorldTime()) +
              "&update1=identifier," + percentEncoded(UserDefault::getInstance().getStringForKey("account_zone")) + "&update2=platform," +
              percentEncoded(data().platform));
}
