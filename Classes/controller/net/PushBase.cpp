#include "PushBase.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/ciphers.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "NetController.h"
#include "controller/Features.h"
#include "controller/core/GameController.h"
#include "controller/core/RewardController.h"
#include "controller/init/InitParse.h"
#include "controller/init/sections.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/log.h"
#include "engine/scene/scheduler.h"
#include "netHooks.h"
#include "records/GlobalData.h"
#include "records/alliancewar/notices.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"

static std::vector<CCSafeObject<Dictionary>> pushesBehindInit, wordsForLater;

// The loading screen and a scene that is left take their dialogs with them.
static bool isScreenLasting() { return !g_isInLoadingScene && !gameHooks().isInTransition(); }

static void hearWords(float) {
    if (!isScreenLasting() || data().inBackground) return;
    Scheduler::getInstance().unschedule(NetController::shared(), "words");
    for (Dictionary* push : std::exchange(wordsForLater, {})) PushBase::handleResponse(push);
}

static void hearLater(Dictionary* push) {
    wordsForLater.push_back(push);
    Scheduler::getInstance().schedule(NetController::shared(), "words", hearWords, 1);
}

// The server can't know what was heard just before the game was closed, so the device remembers it.
static bool isNews(const std::string& word) {
    constexpr size_t kRemembered = 50;
    constexpr const char* kHeard = "heard_words";
    const std::string mark = md5Hex(word);  // it may be any text
    std::vector<std::string> heard = CCCommonUtils::splitString(settings().getStringForKey(kHeard), ";");
    if (std::ranges::count(heard, mark)) return false;
    heard.push_back(mark);
    if (heard.size() > kRemembered) heard.erase(heard.begin());
    settings().setStringForKey(kHeard, fmt::format("{}", fmt::join(heard, ";")));
    settings().flush();
    return true;
}

// What the server says again if it may have been missed bears a mark, and opens a dialog. It is heard once, where the dialog lasts.
static bool hearsNow(Dictionary* push, const std::string& word) {
    if (word.empty()) return true;
    if (isScreenLasting()) return isNews(word);
    hearLater(push);
    return false;
}

void PushBase::handleResponse(Dictionary* push) {
    if (!push) return;
    const std::string name = push->getString("cmd");
    if (data().inBackground) {
        // Somebody paid on another screen: that must not be lost.
        if (name == "push.pay") data().pendingPayPush = push;
        else if (const Dictionary* params = push->getDictionary("params"); params && params->has("word")) hearLater(push);
        return;
    }
    const PushRow* row = features::push(name);
    if (!row) return logInfo("push {}: nobody handles it", name);
    Dictionary* params = push->getDictionary("params");
    if (Dictionary* train = push->getDictionary("train"); train && params) params->setObject(train, "train");  // it may stand beside them
    if (!data().initComplete && !row->beforeInit) {
        if (data().initParseBusy) pushesBehindInit.push_back(push);  // newer than the data being read, so it must not be lost
        return;
    }
    if (!params || hearsNow(push, params->getString("word"))) row->handle(params);
}

void PushBase::onInitEnded(bool isRead) {
    // What came earlier is in the new data, and the server says again what still holds.
    if (isRead) wordsForLater.clear();
    for (Dictionary* push : std::exchange(pushesBehindInit, {}))
        if (isRead) handleResponse(push);
}

void PushBase::onReceiveReward(Dictionary* params) {
    if (const std::string error = params->getString("errorCode"); !error.empty()) tell(error);
    else if (Array* rewards = params->getArray("reward")) rewarder().retReward(rewards, true, false);
}

// --- the connection's own

static void onInit(Dictionary* params) {
    recordLoginStep("2");
    postNotification("LoginInit");
    setNetStatus(6);
    if (!data().loggedIn) InitParse::start(params, "PushInit;");
}

static void askToQuit(const char* textKey, const char* buttonKey, bool pauses = false) {
    const auto ask = [=] { return netHooks().ask(lang(textKey), {{lang(buttonKey), [] { game().quitGame(); }}}); };
    net().endSession(ask, pauses);
}

static void logOff(const char* textKey, const char* buttonKey) { askToQuit(textKey, buttonKey, true); }

void PushUserOff::handleResponse() { logOff("E100083", "confirm"); }

static void onServerToStop(Dictionary* params) {
    const double time = params->getDouble("time");  // UTC milliseconds
    const int minutes = (data().changeTime(std::trunc(time / 1000)) - data().getWorldTime()) / 60;
    CCCommonUtils::flySystemUpdateHint(time, true, lang("105324", std::to_string(minutes)), 0, "");
}

static void onServerStop(Dictionary* params) {
    const int type = params->getInt("t"), kind = params->getInt("subT");
    if (type == 1) askToQuit("E100069", "confirm");
    else if (type == 2 && kind == 1) askToQuit("79001060", "79001063");
    else if (type == 2 && kind == 0) askToQuit("79001004", "79001063");
}

// Of an older one the city is still there, as it was some minutes before.
static void onSaveDamaged(Dictionary* params) { tell(params->getBool("isOlder") ? "E100902" : "E100901"); }

// --- small ones that only change the client state

static void onUpdateArmy(Dictionary* params) {
    if (Array* armies = params->getArray("armyArr")) {
        for (size_t i = 0; i < armies->count(); ++i) {
            const Dictionary* army = armies->getDictionary(i);
            if (!army) continue;
            auto known = troopState().armyMap.find(army->getString("armId"));
            if (known != troopState().armyMap.end()) known->second.free = army->getInt("free");
        }
    }
    postNotification(notice::armyChanged);
}

static void onTerritoryEffects(Dictionary* params) {
    data().territoryPositiveEffect = params->getInt("territory_positive_effect", data().territoryPositiveEffect);
    data().territoryNegativeEffect = params->getInt("territory_negative_effect", data().territoryNegativeEffect);
}

static void onTerritoryStatus(Dictionary* params) {
    onTerritoryEffects(params);
    sections::initTerritoryStatus({*params});
    postNotification(notice::territoryStatusChanged);
}

static void onStagesReinstated(Dictionary* params) { data().stageStrengthReinstateTime = params->getDouble("reinstateTime"); }

constexpr PushRow pushes[] = {
    // name, handler, also before the init data
    {"affairs.push", [] {}},
    {"alliance.affair", [] {}},
    {"init", onInit, true},
    {"init.error", [] { postNotification(notice::loginFailed); }, true},
    {"plantscience.reinstateTime", onStagesReinstated, true},
    {"push.elva.alert", [] { data().supportMessageFlag = 1; }},
    {"push.leave.ckf", [](Dictionary* params) { postNotification(notice::leaveCrossServer, params); }},
    {"push.receive.reward", PushBase::onReceiveReward},
    {"push.save.damaged", onSaveDamaged},
    {"push.server.stop", onServerStop},
    {"push.server.tostop", onServerToStop},
    {"push.status.give", [](Dictionary* params) { tell("79011074", params->getString("name")); }},
    {"push.t.effect.status", onTerritoryEffects},
    {"push.territory.status.update", onTerritoryStatus},
    {"push.update.army", onUpdateArmy},
    {"push.update.delCity", [](Dictionary* params) { data().cityDefValue -= params->getInt("delCityDef"); }},
    {"push.user.gm.off", [] { logOff("E100048", "105248"); }},
    {"push.user.off", PushUserOff::handleResponse},
    {"stageStrength.limit", [](Dictionary* params) { data().stageStrengthLimit = params->getInt("strengthLimt"); }, true},
    {"user.same", PushUserOff::handleResponse},
};

void registerNetworkPushes() { features::add(pushes); }
