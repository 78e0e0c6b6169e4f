#include "ArmyCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/ArmyController.h"
#include "engine/scene/scheduler.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/troops/RefitState.h"
#include "records/troops/notices.h"

// What was paid: the new amounts of the resources and of gold.
static void readPayment(const Dictionary& params, const Dictionary* amounts) {
    FunBuildController::setGold(params, "gold");
    data().resourceInfo.setResourceData(amounts);
}

// --- soldiers and traps

BatchCommand::BatchCommand(const char* name, const std::string& id, int count) : CommandBase(name), m_id(id), m_count(count) {
    putParam("id", id);
    putParam("num", count);
}

void BatchCommand::onReply(const Dictionary& params) {
    if (ArmyInfo* unit = armies().getUnit(m_id)) {
        unit->setFinishiTime(params);
        unit->train = m_count;
    }
    armies().readSpecialTotals(params);
    if (const Dictionary* queue = params.getDictionary("queue")) queues().addQueueInfo(*queue);
    readPayment(params, &params);
    postTroopsChanged();
    postNotification(notice::armyDataChanged);
}

CollectBatchCommand::CollectBatchCommand(const char* name, const std::string& id, const std::string& queueUuid)
    : CommandBase(name), m_id(id) {
    putParam("id", id);
    putParam("uuid", queueUuid);
    if (const QueueInfo* queue = queues().getQueueInfoById(queues().getQueueQidByUuid(queueUuid))) m_job = *queue;
    if (const ArmyInfo* unit = armies().getUnit(id)) m_count = unit->train;
}

void CollectBatchCommand::onReply(const Dictionary& params) {
    ArmyInfo* unit = armies().getUnit(m_id);
    if (!unit) return;
    unit->free = params.getInt("free", unit->free + m_count);
    unit->train = unit->finishTime = 0;
    armies().readSpecialTotals(params);
    if (unit->isArmy) {
        if (!popups().getCurrentPopupView()) uiHooks().soldiersAddPower(int(unit->power * float(m_count)));
        showSoldiersCame(m_id, m_count);
    } else {
        showTrapsBuilt(*unit);
    }
    postTroopsChanged();
    for (const char* name : {notice::armyDataChanged, notice::troopsHarvested, notice::resourcesChanged}) postNotification(name);
}

void CollectBatchCommand::undo() { takeBackCollection(m_job); }

fireandcomman::fireandcomman(const std::string& id, int count, const std::string& command) : CommandBase(command), m_id(id) {
    putParam("id", id);
    putParam("num", count);
}

void fireandcomman::onReply(const Dictionary& params) {
    if (ArmyInfo* unit = armies().getUnit(m_id)) unit->free = params.getInt("free", unit->free);
    eachDictionary(params.getArray("hospital"), [](const Dictionary& entry) { armies().refreshTreatDeadNum(entry); });
    armies().readSpecialTotals(params);
    postTroopsChanged();
}

// Windows work without its answer, so it has no spinner and fails unheard.
ArmyUserCommand::ArmyUserCommand(int type, bool isGuide) : CommandBase("user.armys"), m_type(type) {
    m_errors = Errors::none;
    putParam("type", type);
    putParam("isGuide", isGuide);
}

void ArmyUserCommand::onReply(const Dictionary& params) {
    const int type = params.getInt("type", m_type);
    if (type == costTables::kSpecialTotals) {
        armies().readSpecialTotals(params);
        return postNotification(notice::specialTroopsChanged);
    }
    armies().updateArmyServerInfo(type, params);
    postNotification(notice::armyTypeChanged);
}

// --- the hospital

TreatStartCommand::TreatStartCommand(const WoundedCounts& counts, bool buysResources) : CommandBase("hospital.cure"), m_counts(counts) {
    for (auto& [id, count] : counts) putParam(id, count);
    putParam("isBuyRes", int(buysResources));
}

void TreatStartCommand::onReply(const Dictionary& params) {
    armies().setTreatFinishTime(params.getDouble("finish") / 1000);
    for (auto& [id, count] : m_counts)
        if (TreatInfo* wounded = armies().getTreatInfo(id)) {
            wounded->heal = count;
            wounded->dead = std::max(0, wounded->dead - count);
            wounded->toHeal = 0;
        }
    readPayment(params, &params);
    if (const Dictionary* queue = params.getDictionary("queue")) queues().addQueueInfo(*queue);
    postTroopsChanged();
    postNotification(notice::healingBegun);
}

static void readHealed(const Dictionary& params) {
    eachDictionary(params.getArray("army"), [](const Dictionary& entry) { armies().refreshArmyFreeNum(entry); });
    eachDictionary(params.getArray("hospital"), [](const Dictionary& entry) { armies().refreshTreat(entry); });
    readPayment(params, params.getDictionary("resource"));
    postTroopsChanged();
}

TreatStartUseGoldCommand::TreatStartUseGoldCommand(const WoundedCounts& counts) : CommandBase("hospital.cd") {
    for (auto& [id, count] : counts) putParam(id, count);
}

void TreatStartUseGoldCommand::onReply(const Dictionary& params) {
    for (auto& [id, wounded] : troopState().treatMap) wounded.toHeal = 0;
    readHealed(params);
    showHealed();
    postNotification(notice::healingBegun);
}

void TreatEndCommand::onReply(const Dictionary& params) {
    armies().setTreatEndTime(0);
    readHealed(params);
}

// --- the refit

void TrainsfromSoldierCommand::onReply(const Dictionary& params) {
    refits().refreshTransfromInfo(params.getDictionary("troopTran"));
    const Dictionary* gift = params.getDictionary("giftItem");
    if (const Dictionary* item = gift ? gift : params.getDictionary("item"))
        tools().addTool(item->getInt("itemId"), item->getInt("count"), item->getString("uuid"));
    if (gift) postNotification(notice::promotionGift);
    postNotification(notice::promotionDone);
    if (params.getDouble("trooptranPower") > player().trooptranPower) {
        player().previousTotalPower = player().getTotalPower();
        player().trooptranPower = params.getDouble("trooptranPower");
        player().totalPower = player().getTotalPower();
        postNotification(notice::powerGained);
    }
    if (params.getBool("isUpgrade")) postNotification(notice::promotionUpgraded, Integer::create(params.getInt("randomResultPointType")));
}

// --- asking twice

namespace {
struct Repeats {
    struct Waiter : Ref {};
    CCSafeObject<Ref> target = CCSafeObject<Ref>::adopt(new Waiter);  // its timers end with it, at logout
    int count = 0;
};
}

void sendOrRepeat(std::function<CommandBase*()> makeNew) {
    constexpr float kPause = 10;
    CommandBase* first = makeNew();
    first->silently()->orElse([makeNew] {
        Repeats& repeats = GlobalData::state<Repeats>();
        Scheduler::getInstance().schedule(
            repeats.target, std::to_string(++repeats.count), [makeNew](float) { makeNew()->sendAndRelease(); }, 0, 0, kPause, false);
    });
    first->sendAndRelease();
}
