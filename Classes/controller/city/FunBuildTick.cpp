// The building controller's part of the city's tick: timers that end, and what a new level brings.
#include "CityActors.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "FunBuildController.h"
#include "buildingSteps.h"
#include "cityHooks.h"
#include "commands/items/PrayerCommands.h"
#include "controller/quests/DailyActiveController.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"
#include "records/core/gameHooks.h"
#include "records/data.h"
#include "records/queue/notices.h"

using namespace buildingState;

void FunBuildController::refreshBuildState(float) {
    if (CityActors* city = CityActors::shown()) refreshBuildState(*city);
}

// Each level grants greater ones, once the server has ended the work too.
static void askForWishes(int id) {
    if (buildingIds::typeOf(id) == buildingTypes::kAssistanceCentre) (new SacrificeGetCommand)->silently()->sendAndRelease();
}

static void showBubbles(CityActors& city, int id, int state) {
    const auto* bubble = buildingTypes::bubble(buildingIds::typeOf(id));
    if (!bubble) return;
    if (state == idle || (state == upgrading && bubble->whileUpgrading)) city.showState(id);
    if (bubble->boost) city.checkIncreasedStatus(id);
}

void FunBuildController::refreshBuildState(CityActors& city) {
    if (!data().loggedIn || data().initParseBusy) return;  // the table is being filled
    const double now = data().getWorldTime();
    const bool mainCity = city.getZhuDaoBuild(), showsArrows = city.getTickCount() % 2 == 0;

    // Who hears of a change may add and remove buildings.
    std::vector<int> ids;
    ids.reserve(cityState().buildingMap.size());
    for (auto& [id, record] : cityState().buildingMap)
        if ((buildingIds::placeOf(id) < buildingIds::kIsland) == mainCity && record.buildKey == id) ids.push_back(id);

    for (int id : ids) {
        FunBuildInfo* record = getFunbuildById(id);
        if (!record) continue;
        const BuildingStep step = buildingSteps::advance(*record, now);
        const int secondsLeft = int(record->updateTime - now);
        const bool wasIdle = record->state == idle;
        record->state = step.state;
        if (step.create) city.onCreateBuild(id);
        if (step.showButtons) city.showBuildBtns(id);

        bool removed = step.then == BuildingStep::removes;
        if (step.then == BuildingStep::completes && step.state == demolished) {
            removed = completeDestroy(id);
            if (removed) startFinish(id);
            else clearUpBuildingInfo(id);
        } else if (step.then == BuildingStep::completes && completeUpOrCreate(id, step.state == constructed)) {
            if (step.state == constructed) city.onOpenBuildEnd(id);
            city.onUpgradeNewBuild(id);
            city.onResetBuild(id);
            if (step.timeUp) startFinish(id);
            else {  // the server ended it
                queues().startFinishQueue(queues().getQueueQidByKey(std::to_string(id)), false);
                clearUpBuildingInfo(id);
            }
            askForWishes(id);
            if (step.state == upgraded) postNotification(notice::upgradeNeedsChanged);
        }
        if (removed) {  // one a tick
            city.onCreateErrorBuild(id);
            cityState().buildingMap.erase(id);
            postNotification(notice::queueRemoved);  // the HUD lists researchers only where an Institute stands
            return;
        }

        if (!city.hasActor(id)) continue;
        if (step.bar == BuildingStep::counts) city.setTime(id, secondsLeft, false);
        else if (step.bar != BuildingStep::asItIs) city.setTime(id, 0, step.bar == BuildingStep::vanishes);
        if (wasIdle && showsArrows) city.updateUpIcon(id);
        if ((record = getFunbuildById(id))) showBubbles(city, id, record->state);
    }
}

// What is done while its city isn't on screen counts all the same.
bool FunBuildController::completeUnseen(int id) {
    const CityActors* city = CityActors::shown();
    const FunBuildInfo* record = getFunbuildById(id);
    if (!record || (city && city->hasActor(id))) return false;
    const int state = buildingSteps::advance(*record, data().getWorldTime()).state;
    if (state != constructed && state != upgraded) return false;
    completeUpOrCreate(id, state == constructed);
    startFinish(id);
    askForWishes(id);
    return true;
}

// The server may have told the new power already: it never grows beyond what all buildings give.
static void bookPower(const FunBuildInfo& risen) {
    double all = 0;
    for (auto& [id, record] : cityState().buildingMap)
        for (auto [level, power] : record.powerByLevel) all += level <= record.level ? power : 0;
    const auto gain = risen.powerByLevel.find(risen.level);
    double& power = player().buildingPower;
    if (gain == risen.powerByLevel.end() || power >= all) return;
    power = std::min(all, power + gain->second);
    gameHooks().showPlayer(true);
}

bool FunBuildController::completeUpOrCreate(int id, bool isCreate) {
    FunBuildInfo *record = getFunbuildById(id), *next = getUpFunbuildById(id, true);
    if (!record) return false;
    // Nobody told what the new level is like: show it, and ask.
    if (!next) {
        if (buildingIds::typeOf(id) != buildingTypes::kHeadquarters) ++record->level;
        record->state = idle;
        record->updateTime = 0;
        confirmLater(id);
        return true;
    }
    const int type = buildingIds::typeOf(id);
    const double now = data().getWorldTime();
    if (type == buildingTypes::kWall) {
        data().cityDefValue += next->para2 - record->para2;
        if (next->level == data().shieldBase2) player().protectEndTime = 0;
    }
    record->level = next->level;
    record->state = idle;
    record->time = next->time;
    record->prevExp = record->exp;
    record->exp = next->exp;
    record->silver = next->silver;
    record->wood = next->wood;
    record->stone = next->stone;
    record->food = next->food;
    record->iron = next->iron;
    record->item = next->item;
    record->science = next->science;
    record->building = next->building;
    record->limitValue = next->limitValue;
    record->updateTime = 0;
    record->destroyTime = next->destroyTime;
    record->readLevelInfo();
    record->para1 = next->para1;
    record->para2 = next->para2;
    record->para3 = next->para3;
    record->para4 = next->para4;
    record->para5 = next->para5;
    record->nextLevelParas = next->nextLevelParas;
    using F = FunBuildInfo;
    for (int F::* price : {&F::rebirthTime, &F::rebirthCostFood, &F::rebirthCostWood, &F::rebirthCostIron, &F::rebirthCostStone})
        if (next->*price > 0) record->*price = next->*price;
    for (auto& [number, text] : next->paraTexts) record->paraTexts[number] = text;

    if (const auto* producer = buildingTypes::producer(type)) {
        if (!isCreate || record->refreshTime <= 0 || now <= record->refreshTime) record->refreshTime = now;
        if (producer->resource >= 0) updateHavestPush();
    }
    const int level = record->level;
    bookPower(*record);
    updateDataAboutBuild(id);
    if (type == buildingTypes::kHeadquarters) {
        UserDefault& settings = UserDefault::getInstance();
        settings.setBoolForKey("AccountBindPopUp", false);
        settings.setIntegerForKey("fun_build_main_level", level);
        settings.flush();
    }
    return true;
}

bool FunBuildController::completeDestroy(int id) {
    if (getUpFunbuildById(id, true)) return true;
    if (FunBuildInfo* record = getFunbuildById(id)) {
        record->state = idle;
        record->updateTime = 0;
    }
    confirmLater(id);
    return false;
}

void FunBuildController::startFinish(int id) {
    clearUpBuildingInfo(id);
    if (int qid = queues().getQueueQidByKey(std::to_string(id)); qid > 0) queues().startFinishQueue(qid, true);
}

void FunBuildController::clearUpBuildingInfo(int id) { cityState().nextLevelMap.erase(id); }

bool FunBuildController::isProceedingQuest(const FunBuildInfo* record) {
    if (!record) return true;
    for (const std::string& quest : quests().wanting(buildingIds::typeOf(record->buildKey))) {
        const std::string guide = CCCommonUtils::getPropById(quest, "proceedingGuide");
        if (!guide.empty() && (guide != "6700000" || record->level <= 2)) cityHooks().startGuide(guide);
    }
    return true;
}

void FunBuildController::updateDataAboutBuild(int id) {
    const int type = buildingIds::typeOf(id);
    if (type != buildingTypes::kInstitute) cityHooks().buildingUpdated(id);
    FunBuildInfo* record = getFunbuildById(id);
    if (record && type == buildingTypes::kEmbassy && record->level == 1) data().lastAcceptEnergyTime = data().getWorldTime();
    if (record && type == buildingTypes::kHeadquarters) reactToMainLevel(record->level);
    updateAllOutPut();
}

void FunBuildController::reactToMainLevel(int level) {
    postNotification(notice::headquartersUpgraded);
    cityHooks().mainBuildingRose(level);
    if (level == 3) postNotification(notice::somebodyTalks);
    if (level == 4) UserDefault::getInstance().setIntegerForKey("survivor_flag", 0);
    dailyTasks().hasUnlockItem = true;
}
