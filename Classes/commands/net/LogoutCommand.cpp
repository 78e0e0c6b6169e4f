/*
 * Takes the game from one account to the next login. A logout reply, whether it came from the
 * server or was made up by reloadNow(), goes through handleRecieve(), which puts doReload() off
 * for a moment. That step closes the windows, drops the connection and the session, purges the
 * global state and, for kind 0, changes to the loading scene. Starting over as a new player joins
 * the same path: NewACCCommand wipes what the device remembers of the old account, then calls
 * reloadNow().
 */
#include "LogoutCommand.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/Features.h"
#include "controller/account/accountSwitch.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "controller/platform/loadingRecords.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/account/notices.h"
#include "records/core/Drafts.h"
#include "records/core/notices.h"

static bool isLoading() { return sceneSwitch().currentSceneId == kLoadingScene; }

LogoutCommand::LogoutCommand(int kind) : CommandBase("logout"), m_kind(kind) { recordLoadingCommand("logout;"); }

// Builds a logout reply by hand and feeds it to a command of kind 0 that is never sent. "zoneName"
// has to be in it, because handleRecieve() ignores a reply without one; only its presence is
// tested. The same goes for "isReLogin", which makes doReload() keep the drafts.
void LogoutCommand::reloadNow(bool loginAgain) {
    Dictionary* params = Dictionary::create();
    params->set("zoneName", "muv");
    if (loginAgain) params->set("isReLogin", "true");
    Dictionary* reply = Dictionary::create();
    reply->set("cmd", "logout");
    reply->setObject(params, "params");
    autoreleased(new LogoutCommand(0))->handleRecieve(reply);
}

void LogoutCommand::leaveNow() {
    // Has to come before disconnect(), as the request needs the line.
    if (net().isConnected()) (new LogoutCommand(0))->sendAndRelease();
    net().disconnect();
    net().setIsLogout(true);
    reloadNow();
}

// Only the loading scene listens. In the game the way to a new login leads through it.
void LogoutCommand::beginLogin() {
    net().leaveSession();
    if (g_isInLoadingScene) postNotification(notice::loggedInAgain);
    else reloadNow();
}

bool LogoutCommand::handleRecieve(Dictionary* reply) {
    recordLoadingCommand("logoutRec;");
    setNetStatus(7);
    Dictionary* params = reply->getDictionary("params");
    // Kind 0 leads to the loading scene, so there is nothing left to do when the game is already
    // there. Kind 1 goes on even then.
    if ((isLoading() && m_kind == 0) || !params || !params->has("zoneName")) return true;
    m_params = params;
    // Until the reload, which tears down whatever may have called us.
    retain();
    // doReload() must run once for each retain() above, since it gives that reference back.
    Scheduler::getInstance().schedule(this, &LogoutCommand::doReload, 0, 0, 0.02f);
    return true;
}

void LogoutCommand::doReload(float) {
    // Takes over the reference from handleRecieve(), so that every way out of here releases the
    // command, the early return included.
    CCSafeObject<LogoutCommand> self = CCSafeObject<LogoutCommand>::adopt(this);
    // Asked a second time because the scene may have changed during the delay.
    if (isLoading() && m_kind == 0) return;
    closeAllWindows();
    callSuccess(NetResult::createWithSuccess(nullptr));
    net().disconnect();
    net().forgetRequests();
    net().leaveSession();
    net().setIsChangingServer(true);
    net().setIsLogout(true);
    // Holds the old state beyond the purge; the fields copied at the end are read from it.
    const CCSafeObject<GlobalData> old = GlobalData::shared();
    if (m_kind == 0) {
        sceneSwitch().gotoLoading();
        LocalController::shared()->resetAllXMlInfo();
        LocalTextController::shared()->initConstantINIInfo();
    }
    sceneSwitch().removeGUI();
    // He has only been away.
    const Drafts drafts = m_params->has("isReLogin") ? GlobalData::state<Drafts>() : Drafts();
    // The drafts had to be copied out before this call. Without "isReLogin" an empty Drafts is
    // written back instead, so the next player doesn't see the last one's.
    features::purgeForLogout();
    GlobalData::state<Drafts>() = drafts;
    // The loading scene has set these already, in the state that went.
    GlobalData& fresh = *GlobalData::shared();
    fresh.newAccountCache = old->newAccountCache;
    fresh.tempAccountCache = old->tempAccountCache;
    fresh.aiServiceSwitch = old->aiServiceSwitch;
    fresh.loadingGpLogin = old->loadingGpLogin;
    fresh.forceGpLogin = old->forceGpLogin;
    if (Node* panels = sceneSwitch().getLevelNode(2)) panels->setPositionY(0);
    // Kind 1 has not changed the scene, so its listeners are told, and only now that the new state
    // is filled.
    if (m_kind == 1) postNotification(notice::reloadGame);
}

// --- a new player

NewACCCommand::NewACCCommand(int old, int step, bool asksAgain) : CommandBase("new_account"), m_asksAgain(asksAgain) {
    putParam("old", old);
    if (step == 2) putParam("confirm", 1);
    m_spinner = true;
}

// Picks the refusals that get an answer of their own and switches off the usual error display for
// them. A "limitmainlevel" gives a toast with that level, even if m_asksAgain is false; otherwise
// m_asksAgain leads to the warning notice. The base class still handles the reply afterwards.
bool NewACCCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    if (params && params->has("errorCode") && (m_asksAgain || params->has("limitmainlevel"))) {
        m_errors = Errors::none;
        if (params->has("limitmainlevel")) toast("171201", params->getString("limitmainlevel"));
        else postNotification(notice::accountWarningBack);
    }
    return CommandBase::handleRecieve(reply);
}

void NewACCCommand::onReply(const Dictionary& params) {
    // Without a true "result" the old account stays as it is: everything below wipes local data.
    if (!params.getBool("result")) return;
    ChatServiceNative::changeGameUid();
    forgetSocialLogin();
    AccountStore::clear();

    UserDefault& settings = UserDefault::getInstance();
    for (const char* key : {"account_info",
                            "BranchLinkData",
                            "Guide_Fake",
                            "zombieGuide",
                            "onZombieGuide",
                            "firstOpenAlliance",
                            "Rescued",
                            "nextUpdateHeadPicTime"})
        settings.setStringForKey(key, "");
    // The exchange empties the global before markLinkUsed() gets the old text, so the same link is
    // not taken up again after the reload.
    if (!g_theBranchLinkData.empty()) markLinkUsed(std::exchange(g_theBranchLinkData, ""));
    if (!g_theBranchLinkUrl.empty()) markLinkUsed(std::exchange(g_theBranchLinkUrl, ""));
    settings.setStringForKey("onFixWatchTower", "watchTowerUnFixed");
    settings.setStringForKey("hideQuestGuide", "hideQuest");
    settings.setBoolForKey("TASK_TIPS_ON", true);
    settings.flush();
    CCDevice::cancelNotice(CCDevice::kAllNotices);
    // Sent while the connection still stands; the next line ends it.
    CommandBase::create("user.clean.post")->sendAndRelease();
    net().disconnect();
    LogoutCommand::reloadNow();
}
