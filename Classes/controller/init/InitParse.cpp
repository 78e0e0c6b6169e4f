/*
 * Drives the init reply through its numbered steps and keeps requests and pushes in line with it.
 * A Reading holds the reply: its constructor clears old state and runs step 0, and run does the
 * rest, either a slice per frame or all at once. Reading::current marks the one that counts, so a
 * step that cancels or replaces it ends the loop. The busy flags go up in the constructor and come
 * down in finish or cancel.
 */
#include "InitParse.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/Features.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/net/PushBase.h"
#include "controller/payment/PayController.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/platform/loadingRecords.h"
#include "controller/social/FriendsController.h"
#include "engine/base/clock.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "sections.h"

static void complete(const InitReply& reply);
static void finish(const InitReply& reply);

struct InitStep {
    int step;
    void (*parse)(const InitReply& reply);
};
constexpr InitStep initSteps[] = {
    // in order; steps without a line belong to features, or do nothing
    {2, sections::initTime},
    {3, sections::initEffect},
    {4, sections::initTranslation},
    {5, sections::initGaid},
    {6, sections::initEffectState},
    {7, sections::initStatus},
    {8, sections::initWorld},
    {9, sections::initPray},
    {10, sections::initLord},
    {11, sections::initPushSetting},
    {13, sections::initMonthLyCards},
    {14, sections::initFreshRecharge},
    {15, sections::initPlayerInfo},
    {16, sections::initMailCount},
    {17, sections::initTrain},
    {18, sections::initResource},
    {20, sections::initConfigData},
    {20, sections::initChatShield},
    {20, sections::initVipStoreData},
    {25, sections::initUserHeroes},
    {30, sections::initArmy},
    {31, sections::initMissile},
    {32, sections::initFort},
    {33, sections::initTreat},
    {34, sections::initExchange},
    {41, sections::initServerStopTime},
    {42, sections::initMixInfo},
    {43, sections::initFBShare},
    {44, complete},
    {46, sections::initFacilities},
    {49, sections::initPlayerGuide},
    {51, sections::initHireArmyShop},
    {53, sections::initDebuff},
    {54, sections::initTerritoryStatus},
    {55, sections::initStateSelectData},
    {56, sections::initQHTDBattleData},
    {57, finish},
};

static void parseStep(int step, const InitReply& reply) {
    // There is no break, because a step may have several rows: step 20 has three, run in the order
    // of the table. Features' rows of the same step come after the core's and can rely on them.
    for (auto& row : initSteps)
        if (row.step == step) row.parse(reply);
    for (const InitRow* row : features::initRows(step)) {
        // A row without a key wants the whole reply, whether or not a section came, so partial
        // replies must not reach it: it might clear what they do not bring. A row with a key runs
        // only if its section is there.
        if (!*row->key) {
            if (!reply.partial) row->parse(nullptr, &reply.data);
        } else if (Ref* section = reply.data.objectForKey(row->key)) row->parse(section, &reply.data);
    }
}

// The reply being read. It outlives neither the connection nor the state that it fills.
class Reading : public Ref {
public:
    explicit Reading(Dictionary* params) : m_reply(params) {
        GlobalData& data = *GlobalData::shared();
        // Remembered before the id is emptied below, because finish compares it with the new
        // alliance.
        allianceBefore = data.playerInfo->allianceId;
        data.initParseBusy = g_isInDataParsing = true;
        data.socialFriendsData.clear();
        data.inviteFriends.clear();
        data.playerInfo->setAllianceId("");
        data.playerInfo->countryFlag.clear();
        if (g_isInLoadingScene) UserDefault::getInstance().setStringForKey("alliance_member_btn_status", "");  // it may be another player
        // What is left of the old player's reply must not reach the new state.
        CCSafeNotificationCenter::getInstance()->add(this, [](Ref*) { InitParse::cancel(); }, notice::recordsCleared);
        // Step 0 runs at once, so old state is gone before the first frame of reading. At this
        // point `current` does not yet point to this object.
        parseStep(0, {*params});
    }

    // At least one step, then more until the time is up. Step 44 opens the gates for requests and pushes; what follows it runs at once,
    // for it would overwrite what those bring.
    void run(double seconds);

    static inline CCSafeObject<Reading> current;
    std::string allianceBefore;

private:
    CCSafeObject<Dictionary> m_reply;
    int m_step = 0;
};

static void complete(const InitReply& reply) {
    if (g_isInLoadingScene && (GlobalData::shared()->isGoogle() || GlobalData::shared()->isCafebazaar())) PayController::initBilling();
    if (g_isInLoadingScene && reply.has("first_login")) {
        AppLibHelper::triggerEventCompletedRegistration(player().uid, player().name);
        AppLibHelper::googleRemarketingReporter("completedRegistration", "");
    }
    if (g_isInLoadingScene && reply.has("two_days_login")) AppLibHelper::sendAdjustTrack("two_days_login");
    // Outside the loading screen the player is in the middle of the game: only what is shown gets fresh numbers.
    postNotification(g_isInLoadingScene ? "InitFinish" : notice::resourcesChanged);
    // Who heard it may have logged out.
    if (Reading::current) GlobalData::shared()->loggedIn = GlobalData::shared()->initComplete = true;
}

static void finish(const InitReply& reply) {
    CCCommonUtils::recordStepForLoading("9");
    // The flags fall before anyone is told, for start refuses a new reply while initParseBusy is
    // up.
    GlobalData::shared()->initParseBusy = g_isInDataParsing = false;
    PushBase::onInitEnded(true);
    if (g_isInLoadingScene) return;
    // The player is back from another app, or the line was down: pushes were lost, and all that is on screen may be old.
    followAlliance(Reading::current->allianceBefore, reply.dict("alliance"));
    ChatServiceNative::getChatAndMailData();
    if (friends().m_friendEnabled) friends().startGetFriendsData();
    postNotification(notice::initDone);
    popups().tellNewLogin();
}

void Reading::run(double seconds) {
    // A step may cancel the reading and drop `current`; this reference keeps the object alive
    // until the loop has ended.
    CCSafeObject<Reading> self(this);
    double end = gameClock::processorTime() + seconds;
    // The counter is already one ahead when the clock is asked. After step 43 it is 44, so the
    // frame may still end there; after step 44 it is 45, and the rest runs without a pause.
    do {
        int step = m_step++;
        // The last step leaves the scheduler before it runs, so no later frame can call a reading
        // that is done.
        if (step == InitParse::kSteps - 1) Scheduler::getInstance().unscheduleUpdate(this);
        // Step 0 shows 0, step 19 shows 33 and step 57 shows 100.
        postNotification(notice::initProgress, Integer::create(int(float(step) / (InitParse::kSteps - 1) * 100)));
        // Asked again after the notice, since a listener may have cancelled the reading. Step 0 is
        // skipped because the constructor ran it.
        if (current == this && step > 0) parseStep(step, {*m_reply});
        // Cleared only after the last step, as finish still reads allianceBefore through it.
        if (m_step == InitParse::kSteps && current == this) current = nullptr;
    } while (current == this && (m_step > 44 || gameClock::processorTime() < end));
}

bool InitParse::start(Dictionary* params, const char* trace) {
    GlobalData& data = *GlobalData::shared();
    // A reply that holds nothing but "success" counts as empty and is refused.
    bool isEmpty = !params || !params->count() || (params->count() == 1 && params->has("success"));
    if (isEmpty || !params->getString("errorCode").empty() || data.initParseBusy) return false;
    if (!g_isInLoadingScene) {
        parseData(params);
        return true;
    }
    recordLoadingCommand(trace);
    Reading::current = autoreleased(new Reading(params));
    // The callback holds a bare pointer. That works because `current` keeps the reading alive, and
    // both run and cancel unschedule it before they let go.
    Scheduler::getInstance().scheduleUpdate(Reading::current, 0, [reading = Reading::current.get()](float) { reading->run(0.008); });
    return true;
}

void InitParse::parseData(Dictionary* params) {
    CCSafeObject<Reading> reading = autoreleased(new Reading(params));
    Reading::current = reading;
    // An endless time limit means that only the last step or a cancel ends the loop.
    reading->run(INFINITY);
}

void InitParse::cancel() {
    if (!Reading::current) return;
    Scheduler::getInstance().unscheduleUpdate(Reading::current);
    Reading::current = nullptr;
    GlobalData::shared()->initParseBusy = g_isInDataParsing = false;
    PushBase::onInitEnded(false);
}

// Steps 44 and 57 are left out on purpose of this path: a partial reply neither opens the gates
// nor touches the busy flags, and posts initDone itself. Of step 20 only two sections are called,
// without initConfigData. Steps with no core row, such as 12, are here for the features' rows.
void InitParse::parseSecDataInit(Dictionary* params) {
    if (!params) return;
    InitReply reply{*params, true};
    for (int step : {10, 11, 12, 14}) parseStep(step, reply);
    sections::initAlliance(reply);
    for (int step : {16, 18}) parseStep(step, reply);
    sections::initChatShield(reply);
    sections::initVipStoreData(reply);
    for (int step : {23, 24, 27, 29, 31, 53, 32, 33, 36, 37, 39, 40, 42, 43, 47, 51, 52, 46}) parseStep(step, reply);
    postNotification(notice::initDone);
}
