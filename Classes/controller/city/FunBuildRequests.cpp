// The building controller's requests: what they check, what they change at once, and how that is put back.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "FoodShopController.h"
#include "FunBuildController.h"
#include "buildingCosts.h"
#include "buildingFacts.h"
#include "buildingSteps.h"
#include "cityHooks.h"
#include "commands/Request.h"
#include "controller/core/GameController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/queue/notices.h"
#include "records/troops/TroopState.h"

enum PaidWith { kAmounts, kGoldAtOnce, kGoldForMissing };  // "gold" of a request

// What a request about a building changed before its answer.
struct BuildingUndo {
    int id = 0;
    int loads = 0;  // a login since then has brought everything anew
    FunBuildInfo before;
    int qid = QUEUE_NONE;
    QueueInfo queue;
    std::vector<std::pair<int, int>> items;
    double servingEnd = 0;  // of the Diner, which work on it ends
};

void FunBuildController::setGold(const Dictionary& params, const char* key) {
    if (!params.has(key)) return;
    CCCommonUtils::goldChange(params.getInt(key));
    player().gold = params.getInt(key);
    cityHooks().amountsChanged();
}

static bool refuse(const std::string& text) {
    tellText(text);
    return false;
}

// "200001;3|200002;1". All entries are looked at before any item is taken.
static bool takeItems(const std::string& list, int gold, std::vector<std::pair<int, int>>& taken) {
    std::map<int, int> needs;
    for (auto entry : splitText(list, "|"))
        if (auto parts = splitText(entry, ";"); parts.size() > 1) needs[toInt(parts[0])] += toInt(parts[1]);
    if (gold <= 0)
        for (auto& [id, count] : needs)
            if (!tools().isItemEnough(id, count)) return refuse(lang("102198"));
    for (auto& [id, count] : needs)
        if (int used = tools().takeLocally(id, count)) taken.emplace_back(id, used);
    return true;
}

static BuildingUndo remember(const FunBuildInfo& record, int loads, int qid) {
    BuildingUndo undo;
    undo.id = record.buildKey;
    undo.loads = loads;
    undo.before = record;
    undo.qid = qid;
    if (QueueInfo* queue = queues().getQueueInfoById(qid)) undo.queue = *queue;
    if (record.type == buildingTypes::kDiner) undo.servingEnd = foodShops().getEndTime();
    return undo;
}

// The queue that was booked here may not be the one that the server took.
static void freeBooking(const BuildingUndo& undo) {
    QueueInfo* queue = queues().getQueueInfoById(undo.qid);
    if (!queue || queue->key != std::to_string(undo.id)) return;
    const double rentEnd = queue->endTime;  // it may have been extended meanwhile
    *queue = undo.queue;
    queue->endTime = rentEnd;
}

void FunBuildController::workRefused(const BuildingUndo& undo) {
    if (undo.loads != m_loads) return;
    for (auto& [id, count] : undo.items) tools().giveBack(id, count);
    freeBooking(undo);
    // A new one stays at level 0 until the refresh.
    if (FunBuildInfo* record = getFunbuildById(undo.id)) *record = undo.before;
    if (undo.servingEnd > 0) foodShops().setEndTime(undo.servingEnd);
    postNotification(notice::queueRemoved);
    postNotification(notice::upgradeNeedsChanged);
    confirmLater(undo.id);
}

void FunBuildController::confirmLater(int id) {
    if (FunBuildInfo* record = getFunbuildById(id)) record->pendingConfirm = 1;
    getDataFromServer();
}

void FunBuildController::confirmStock() {
    if (!m_needRefresh) getDataFromServer();
}

void FunBuildController::askAgain(float) {
    if (m_needRefresh && data().loggedIn) getDataFromServer();
}

static CommandBase* buildCommand(const char* name, const std::string& uuid, int gold, BuildingUndo undo) {
    CommandBase* request = Request::make(name);
    request->putParam("uuid", uuid);
    request->putParam("gold", gold);
    request->undo([undo = std::move(undo)] { buildings().workRefused(undo); });
    return request;
}

// Resources and items, where a reply tells them.
static void readStock(const Dictionary& params) {
    data().resourceInfo.setResourceData(params.getDictionary("resource"));
    eachDictionary(params.getArray("items"), [](const Dictionary& item) { tools().correctCount(item); });
}

// --- construction and upgrade

bool FunBuildController::startOpenFunBuild(int type, int pos, int gold, bool payMissing) {
    if (type < 1 || type >= INT_MAX / buildingIds::kPlaces || pos < 0 || pos >= buildingIds::kPlaces) return false;
    const int id = getBuildKey(type, pos);
    // It stands, or a request for it is on its way.
    if (getFunbuildById(id)) return false;
    FunBuildInfo record(LocalController::shared()->getObjectByKey(std::to_string(type)));
    if (record.type != type) {
        logWarn("building {} isn't in the configuration", type);
        return false;
    }
    record.buildKey = id;
    record.type = type;
    record.pos = pos;
    const int seconds = buildSeconds(record);
    BuildingUndo undo = remember(record, m_loads, queues().canMakeItemByType(queueTypes::kBuilding, seconds));
    if (!canPay(record, gold) || !takeItems(record.item, gold, undo.items)) return false;

    record.state = buildingState::placed;
    record.updateTime = data().getWorldTime() + seconds;
    cityState().buildingMap[id] = record;
    deduct(record);

    const int paid = payMissing ? kGoldForMissing : gold >= 1 ? kGoldAtOnce : kAmounts;
    CommandBase* request = Request::make("build.create");
    request->putParam("itemId", std::to_string(type));
    request->putParam("pos", pos);
    request->putParam("gold", paid);
    request->onReply([undo, paid](const Dictionary& params) {
        freeBooking(undo);
        buildings().endOpenFunBuild(params, paid, undo.id);
        queues().initQueueData(params);
    });
    request->undo([undo] { buildings().workRefused(undo); });
    queues().updateQueueInfo(undo.qid, record.updateTime, id);
    if (paid != kGoldAtOnce) postNotification(notice::timeBarNeeded, Integer::create(id));
    request->sendAndRelease();
    askAgain();
    return true;
}

// A building whose queue works can't be upgraded; the text names what is in the way.
static bool isFree(const FunBuildInfo& record) {
    const int type = buildingIds::typeOf(record.buildKey);
    if (type == buildingTypes::kHospital) {
        int hurt = 0;
        for (auto& [id, treat] : troopState().treatMap) hurt += treat.heal;
        return hurt < 1 || refuse(lang("102158"));
    }
    constexpr int workshops[] = {buildingTypes::kInstitute, buildingTypes::kArmory, buildingTypes::kWorkshop};
    constexpr int barracks[] = {
        buildingTypes::kInfantryBarracks, buildingTypes::kVehicleFactory, buildingTypes::kGunneryRange, buildingTypes::kZombiePens};
    const bool trains = std::count(std::begin(barracks), std::end(barracks), type);
    if (!trains && !std::count(std::begin(workshops), std::end(workshops), type)) return true;
    QueueInfo* queue = queues().getQueueInfoById(queues().getMinTimeQidByType(queueTypes::ofBuilding(type)));
    if (!queue) return true;
    const std::string job = QueueController::getJobName(*queue);
    return refuse(trains ? lang("102156", lang(record.name), job) : lang("102157", job));
}

bool FunBuildController::startUpFunBuild(int id, int gold, bool payMissing) {
    FunBuildInfo* record = getFunbuildById(id);
    if (!record || !buildingSteps::atRest(record->state)) return false;
    if (record->uuid.empty()) {
        getDataFromServer();
        return false;
    }
    if (!isFree(*record)) return false;
    const int seconds = buildSeconds(*record);
    BuildingUndo undo = remember(*record, m_loads, queues().canMakeItemByType(queueTypes::kBuilding, seconds));
    if (!canPay(*record, gold) || !takeItems(record->item, gold, undo.items)) return false;

    const int paid = payMissing ? kGoldForMissing : gold >= 1 ? kGoldAtOnce : kAmounts;
    record->state = buildingState::upgrading;
    record->updateTime = data().getWorldTime() + seconds;
    record->goldWait = paid == kGoldAtOnce;
    const double end = record->updateTime;
    if (id == buildingIds::kHeadquarters) AppLibHelper::fbEventMainBuildingLevel(record->level + 1);
    // What it tells may change the table.
    deduct(*record);

    auto request = buildCommand("build.upgrade", undo.before.uuid, paid, undo);
    request->onReply([undo, paid](const Dictionary& params) {
        freeBooking(undo);
        buildings().endUpFunBuild(params, paid, undo.id);
    });
    queues().updateQueueInfo(undo.qid, end, id);
    if (paid != kGoldAtOnce) postNotification(notice::timeBarNeeded, Integer::create(id));
    request->sendAndRelease();
    askAgain();
    return true;
}

// The work runs on the server's timer. Answers the building.
static int startTimer(const Dictionary& params, int id) {
    FunBuildController::setGold(params, "remainGold");
    readStock(params);
    const std::string key = queues().addQueueInfo(params);
    if (!key.empty()) id = toInt(key);
    if (FunBuildInfo* record = buildings().getFunbuildById(id)) {
        storeValue(record->updateTime, params.objectForKey("updateTime"), worldSeconds);
        // An earlier "build.info" may have been answered in between, and knew of no work.
        if (buildingSteps::atRest(record->state) && record->updateTime > data().getWorldTime()) record->state = buildingState::upgrading;
    }
    postNotification(notice::checkTime, Integer::create(id));
    return id;
}

// Gold finished the work: the next tick of the city completes it.
static FunBuildInfo* finishAtOnce(const Dictionary& params, int id, int state) {
    FunBuildController::setGold(params, "remainGold");
    readStock(params);
    buildings().pushBuildQueue(params);
    FunBuildInfo* record = buildings().getFunbuildById(id);
    if (!record) return nullptr;
    record->state = state;
    record->updateTime = data().getWorldTime();
    record->goldWait = false;
    return record;
}

void FunBuildController::endOpenFunBuild(const Dictionary& params, int gold, int id) {
    if (Dictionary* job = params.getDictionary("itemObj"); job && job->has("is_stationed")) {
        if (FunBuildInfo* record = getFunbuildById(id)) {
            record->heroId = job->getInt("heroId");
            record->isStationed = job->getInt("is_stationed");
        }
        if (buildingIds::typeOf(id) == buildingTypes::kInstitute) postNotification(notice::researchHeroShown);
    }
    if (gold == kGoldAtOnce && params.has("remainGold")) {
        if (FunBuildInfo* record = finishAtOnce(params, id, buildingState::constructed)) {
            record->uuid = params.getString("uuid");
            record->heroId = params.getInt("heroId");
            record->isStationed = params.getInt("is_stationed");
        }
        return;
    }
    id = startTimer(params, id);
    FunBuildInfo *record = getFunbuildById(id), *next = getUpFunbuildById(id, true);
    if (record && next) record->uuid = next->uuid;
    const std::string type = std::to_string(buildingIds::typeOf(id));
    tellGuide("BC_" + type + "_build");
    UserDefault::getInstance().setBoolForKey((player().uid + type + "hasBuilt").c_str(), true);
    UserDefault::getInstance().flush();
}

void FunBuildController::endUpFunBuild(const Dictionary& params, int gold, int id) {
    if (gold == kGoldAtOnce && params.has("remainGold")) {
        finishAtOnce(params, id, buildingState::upgraded);
        // The builder that was booked isn't needed.
        postNotification(notice::queueRemoved);
        if (buildingIds::typeOf(id) != buildingTypes::kHeadquarters) return;
        postNotification(notice::initDone);
        return;
    }
    id = startTimer(params, id);
    tellGuide("BC_" + std::to_string(buildingIds::typeOf(id)) + "_up");
}

// --- speed-ups

static std::string markOf(const FunBuildInfo& record) { return std::to_string(record.buildKey) + ":" + std::to_string(record.level); }

static int notSped() {
    postNotification(notice::speedUpDone);
    return 0;
}

// A speed-up was granted: work that is over waits for the next tick.
static CallFunc* finishedWhenDue(int id) {
    return CallFunc::create([id] {
        FunBuildInfo* record = buildings().getFunbuildById(id);
        const bool over = queues().getQueueQidByKey(std::to_string(id)) < 1;
        if (!record || (!over && data().getWorldTime() < record->updateTime)) return;
        record->state = buildingSteps::afterTimer(record->state);
        buildings().completeUnseen(id);
    });
}

int FunBuildController::costCD(int id, const std::string& itemId, int count, int gold) {
    FunBuildInfo* record = getFunbuildById(id);
    if (!record) return 0;
    if (record->uuid.empty()) {
        getDataFromServer();
        return notSped();
    }
    if (gold > 0 && player().gold < gold) {
        YesNoDialog::gotoPayTips();
        return notSped();
    }
    const int item = toInt(itemId);
    if (item && (count < 1 || !tools().isItemEnough(item, count))) {
        tell("102198");
        return notSped();
    }
    const bool finishNow = !item || data().getWorldTime() >= record->updateTime;
    const bool works = record->state == buildingState::constructing || record->state == buildingState::upgrading ||
                       record->state == buildingState::demolishing;
    if (finishNow && !works) return notSped();
    const int qid = queues().getQueueQidByKey(std::to_string(id));
    if (qid < 1) notSped();
    else {
        if (item) tools().takeLocally(item, count);
        queues().startCCDQueue(qid, itemId, finishNow, gold, markOf(*record), 1, count, finishedWhenDue(id), [item, count] {
            if (item) tools().giveBack(item, count);
        });
    }
    if (m_needRefresh) {
        postNotification(notice::speedUpDone);
        getDataFromServer();
    }
    return 1;
}

int FunBuildController::NewcostCD(int id) {
    FunBuildInfo* record = getFunbuildById(id);
    if (!record) return 0;
    const int qid = queues().getQueueQidByKey(std::to_string(id));
    const double end = record->updateTime - pendingSeconds();
    const bool finishNow = data().getWorldTime() >= end;
    const bool works = record->state == buildingState::constructing || record->state == buildingState::upgrading ||
                       record->state == buildingState::demolishing;
    if (qid < 1 || (finishNow && !works)) {
        takeBackSpeedUps(std::exchange(tools().accPropMap, {}), qid);
        return notSped();
    }
    // With the old end, the city's tick would complete what the server may yet refuse.
    if (!finishNow) record->updateTime = end;
    queues().newStartCCDQueue(qid, finishNow, 0, markOf(*record), 1, finishedWhenDue(id));
    if (m_needRefresh) {
        postNotification(notice::speedUpDone);
        getDataFromServer();
    }
    return 1;
}

void FunBuildController::cancelBuildState(int id) {
    clearUpBuildingInfo(id);
    FunBuildInfo* record = getFunbuildById(id);
    if (!record) return;
    record->state = buildingSteps::afterCancel(record->state);
    record->updateTime = 0;
}

// --- demolition

bool FunBuildController::startDestroyBuild(int id) {
    FunBuildInfo* record = getFunbuildById(id);
    if (!record) return false;
    if (record->uuid.empty()) {
        getDataFromServer();
        return false;
    }
    const int qid = queues().canMakeItemByType(queueTypes::kBuilding, record->destroyTime);
    if (qid == QUEUE_NONE) return refuse(lang("102152"));
    if (record->num <= 1 || !buildingSteps::atRest(record->state)) return false;

    const BuildingUndo undo = remember(*record, m_loads, qid);
    record->state = buildingState::demolishing;
    record->updateTime = data().getWorldTime() + record->destroyTime;
    const double end = record->updateTime;
    auto request = buildCommand("build.destroy", record->uuid, 0, undo);
    request->onReply([undo](const Dictionary& params) {
        freeBooking(undo);
        buildings().endDestroyBuild(params, undo.id);
    });
    queues().updateQueueInfo(qid, end, id);
    postNotification(notice::resourcesChanged);
    postNotification(notice::timeBarNeeded, Integer::create(id));
    request->sendAndRelease();
    askAgain();
    return true;
}

void FunBuildController::endDestroyBuild(const Dictionary& params, int id) {
    queues().addQueueInfo(params, id);
    cityState().nextLevelMap[id] = FunBuildInfo();
    cityState().nextLevelMap[id].buildKey = id;
    if (FunBuildInfo* record = getFunbuildById(id)) storeValue(record->updateTime, params.objectForKey("updateTime"), worldSeconds);
    postNotification(notice::checkTime, Integer::create(id));
}

// --- the truth after a failure

// Until it is answered: what a failed request took comes back by nothing else.
void FunBuildController::getDataFromServer() {
    constexpr float kPause = 5;
    m_needRefresh = true;
    CommandBase* request = Request::make("build.info");
    request->onReply([](const Dictionary& params) { buildings().retSetData(params); });
    request->undo([] { Scheduler::getInstance().schedule(getInstance(), &FunBuildController::askAgain, 0, 0, kPause); });
    request->silently()->sendAndRelease();
}

// A building in doubt was read anew: its state and its builder follow what the server says.
static void followServer(FunBuildInfo& record) {
    using namespace buildingState;
    const int id = record.buildKey;
    QueueInfo* queue = queues().getQueueInfoById(queues().getQueueQidByKey(std::to_string(id)));
    if (record.updateTime == 0) {
        record.state = record.level == 0 ? refused : record.state == upgrading ? upgradeUnknown : workUnknown;
        buildings().clearUpBuildingInfo(id);
        if (queue) queues().startFinishQueue(queue->qid, false);
        return;
    }
    if (record.state != placed) record.state = buildingSteps::working(record);
    if (record.state == demolishing) cityState().nextLevelMap[id].buildKey = id;
    // Where the answer that told the queue is lost, one that is free is taken for it.
    if (queue) queue->finishTime = record.updateTime;
    else queues().updateQueueInfo(queues().canMakeItemByType(queueTypes::kBuilding, 0), record.updateTime, id);
    postNotification(notice::checkTime, Integer::create(id));
}

void FunBuildController::retSetData(const Dictionary& params) {
    m_needRefresh = false;
    setGold(params, "gold");
    readStock(params);
    Array* list = params.getArray("building");
    if (!list) return game().removeWaitInterface();

    eachDictionary(list, [this](const Dictionary& dict) {
        FunBuildInfo* record = getFunbuildById(idOf(dict));
        if (!record || !record->pendingConfirm) return;
        record->pendingConfirm = 0;
        readServer(*record, dict);
        followServer(*record);
    });
    while (FunBuildInfo* gone = firstOf([](const FunBuildInfo& record) { return record.pendingConfirm; })) {  // never built, or torn down
        gone->pendingConfirm = gone->level = gone->updateTime = 0;
        followServer(*gone);
    }
    updateAllOutPut();
}
