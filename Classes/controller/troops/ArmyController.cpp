#include "ArmyController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/game/GainHint.h"
#include "Ext/GUI/screenOwner.h"
#include "commands/troops/ArmyCommands.h"
#include "controller/city/FoodShopController.h"
#include "controller/city/FunBuildController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "records/city/CityState.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/lord/SkillCDInfo.h"
#include "records/troops/notices.h"

static int fittedCount(double number) { return int(std::clamp(number, 0., double(INT_MAX))); }

template <class Table, class Value> static int totalOf(const Table& table, Value value) {
    double sum = 0;
    for (auto& [id, record] : table) sum += std::invoke(value, record);
    return fittedCount(sum);
}

static int sumOfBuildings(int type, int FunBuildInfo::* parameter) {
    return totalOf(cityState().buildingMap, [&](const FunBuildInfo& each) { return each.type == type ? each.*parameter : 0; });
}

static EffectOf effectsWith(const std::string& hero) {
    return [&hero](int number) { return double(CCCommonUtils::getEffectValueByNumAndHeroId(number, hero)); };
}

// --- totals and look-ups

int ArmyController::getTotalArmy() const {
    return totalOf(troopState().armyMap, [](const ArmyInfo& type) { return double(type.free) + type.march; });
}
int ArmyController::getTotalFree() const { return totalOf(troopState().armyMap, &ArmyInfo::free); }
int ArmyController::getTotalFortNum() const { return totalOf(troopState().fortMap, &ArmyInfo::free); }
int ArmyController::getTotalTreat() const { return totalOf(troopState().treatMap, &TreatInfo::heal); }
int ArmyController::getTotalDead() const { return totalOf(troopState().treatMap, &TreatInfo::dead); }
int ArmyController::getTotalFreeByType(int kind) const {
    if (kind < 2 || kind > 4) kind = 1;
    return totalOf(troopState().armyMap,
                   [&](const ArmyInfo& type) { return (getArmyTypeById(type.armyId) + 1) / 2 == kind ? type.free : 0; });
}

ArmyInfo* ArmyController::getUnit(const std::string& id) const {
    ArmyInfo* soldier = getArmyInfo(id);
    return soldier ? soldier : findIn(troopState().fortMap, id);
}

TreatInfo* ArmyController::getTreatInfo(const std::string& id) const { return findIn(troopState().treatMap, id); }

const ArmyServerInfo* ArmyController::getArmyServerInfo(const std::string& id, int costTable) const {
    const auto table = m_serverInfos.find(costTable);
    return table == m_serverInfos.end() ? nullptr : findIn(table->second, id);
}

int ArmyController::getArmyTypeById(const std::string& id) const { return toInt(CCCommonUtils::getPropById(id, "arm")); }

int ArmyController::getStarlvById(const std::string& id) const {
    const ArmyInfo* type = getArmyInfo(id);
    const FunBuildInfo* building = type ? buildings().getFunbuildById(buildings().getMaxLvBuildByType(toInt(type->getBuildId()))) : nullptr;
    return building ? building->getStarNum() : 0;
}

bool ArmyController::isHeroBeCaptured() const {
    const HeroInfo* hero = findIn(heroState().heroMap, heroKey(player().uid, CCCommonUtils::getAdjutantIdFormHeroes()));
    return hero && hero->getHeroState() > HERO_MARCH;
}

std::vector<std::string> ArmyController::getCreateSoldierIds(const std::string& openArms, bool traps) {
    auto& table = traps ? troopState().fortMap : troopState().armyMap;
    std::vector<std::string> ids;
    for (std::string_view entry : splitText(openArms, "|")) {
        const auto fields = splitText(entry, ";");
        ArmyInfo* type = fields.size() < 2 ? nullptr : findIn(table, std::string(fields[1]));
        if (!type) continue;
        type->unlockLevel = toInt(fields[0]);
        ids.push_back(type->armyId);
    }
    std::ranges::stable_sort(ids, std::greater(), [&](const std::string& id) { return table.at(id).unlockLevel; });
    return ids;
}

void ArmyController::noteUnlockLevels() {
    for (const Trainer& trainer : trainers)
        getCreateSoldierIds(CCCommonUtils::getPropById(std::to_string(trainer.building), "open_arms"), trainer.soldierClass == 0);
}

// --- room and costs

int ArmyController::getMaxNumByType(Room kind, bool buildingsOnly, const std::string& hero) const {
    constexpr int ofKind[] = {buildingTypes::kSoldierCamp, buildingTypes::kWall, buildingTypes::kHospital};
    const int sum = sumOfBuildings(ofKind[kind], &FunBuildInfo::para1);
    if (buildingsOnly || kind == kBatch) return sum;
    return kind == kBeds ? hospitalBeds(sum, effectsWith(hero)) : int(sum + effectsWith(hero)(effectIds::kTrapRoom));
}

static const ArmyServerInfo* trainingInfoOf(const ArmyInfo& type) {
    const Trainer* trainer = trainerOfBuilding(toInt(type.getBuildId()));
    return trainer ? armies().getArmyServerInfo(type.armyId, trainer->costTable) : nullptr;
}

static int ownBatch() {
    return armies().getMaxNumByType(ArmyController::kBatch) + buildings().buildingBase[FunBuildController::kBatchSize] +
           int(CCCommonUtils::getEffectValueByNum(effectIds::kSoldierBatch));
}

int ArmyController::getTrainMax(const ArmyInfo& type, const std::string& hero) const {
    if (!type.isArmy) {
        const int batch = int(buildings().getFortBaseCount() + effectsWith(hero)(effectIds::kTrapBatch));
        return std::max(0, std::min(getMaxNumByType(kTrapRoom, false, hero) - getTotalFortNum(), batch));
    }
    const int batch = ownBatch();
    // The room for special soldiers changes with each batch, and the table doesn't.
    if (type.isSpecial() && data().superArmyTotalLimit > 0)
        return std::max(0, std::min(data().superArmyTotalLimit - data().superArmyTotal, batch));
    const ArmyServerInfo* told = trainingInfoOf(type);
    return told && told->maxTrainNum > 0 && told->ownBatch == batch ? told->maxTrainNum : batch;
}

static UnitCost costInForce(const ArmyServerInfo* told, const UnitCost& own) { return told && told->ownCost == own ? told->cost : own; }

UnitCost ArmyController::getTrainCost(const ArmyInfo& type, const std::string& hero) const {
    return costInForce(trainingInfoOf(type), ownTrainCost(type, hero));
}

UnitCost ArmyController::getTreatCost(const std::string& id, const std::string& hero) const {
    return costInForce(getArmyServerInfo(id, costTables::kHealing), ownTreatCost(id, hero));
}

UnitCost ArmyController::ownTrainCost(const ArmyInfo& type, const std::string& hero) const {
    if (!type.isArmy)
        return costToBuild(type.plainCost(), sumOfBuildings(buildingTypes::kTrapWorks, &FunBuildInfo::para2), effectsWith(hero)).rounded();
    return costToTrain(type.plainCost(),
                       getArmyTypeById(type.armyId),
                       sumOfBuildings(buildingTypes::kSoldierCamp, &FunBuildInfo::para2),
                       heroes().isIncludeGeneralEffect(),
                       effectsWith(hero))
        .rounded();
}

UnitCost ArmyController::ownTreatCost(const std::string& id, const std::string& hero) const {
    const ArmyInfo* type = getArmyInfo(id);
    return type ? costToHeal(type->plainCost(), {type->healRes, type->healTime, type->armyLevel}, effectsWith(hero)).rounded() : UnitCost();
}

int ArmyController::getTreatSilver(int count, const std::string& id) const {
    const ArmyInfo* type = getArmyInfo(id);
    return type ? fittedCount(count * (type->silver * type->healSilver / 100.) *
                              (1 - CCCommonUtils::getEffectValueByNum(effectIds::kCheaperHealing) / 100))
                : 0;
}

int ArmyController::getTreatData(const std::string& hero, UnitBill& bill) const {
    for (auto& [id, wounded] : troopState().treatMap)
        if (wounded.toHeal > 0) bill.add(getTreatCost(id, hero), wounded.toHeal);
    return totalOf(troopState().treatMap, &TreatInfo::toHeal);
}

std::vector<std::string> ArmyController::getWoundedIds() const {
    std::vector<std::string> ids;
    for (auto& [id, wounded] : troopState().treatMap)
        if (wounded.dead > 0 && getArmyInfo(id)) ids.push_back(id);
    std::ranges::stable_sort(ids, std::greater(), [](const std::string& id) { return toInt(id) % 100; });
    return ids;
}

int ArmyController::getTreatSolidierMaxNum(const std::string& hero) {
    std::array<long long, 4> stock;
    for (int i = 0; i < 4; ++i) stock[i] = std::max(0, CCCommonUtils::getCurResourceByType(i));
    for (const std::string& id : getWoundedIds()) {
        TreatInfo& wounded = *getTreatInfo(id);
        const UnitCost cost = getTreatCost(id, hero);
        wounded.toHeal = wounded.dead;
        for (int i = 0; i < 4; ++i)
            if (cost.resources[i] > 0) wounded.toHeal = std::min(wounded.toHeal, fittedCount(double(stock[i]) / cost.resources[i]));
        for (int i = 0; i < 4; ++i) stock[i] -= amountFor(wounded.toHeal, cost.resources[i]);
    }
    return totalOf(troopState().treatMap, &TreatInfo::toHeal);
}

long long missingOf(const UnitBill& bill, int resource) {
    return std::max(0LL, bill.resources[resource] - std::max(0, CCCommonUtils::getCurResourceByType(resource)));
}

int goldForMissing(const UnitBill& bill) {
    double gold = 0;
    for (int i = 0; i < 4; ++i)
        if (const long long missing = missingOf(bill, i)) gold += CCCommonUtils::getResGlodByType(i, fittedCount(double(missing)));
    return fittedCount(gold);
}

static int withFoodSaved(double food) {
    return fittedCount(std::ceil(food * std::max(0., 1 - CCCommonUtils::getEffectValueByNum(effectIds::kFoodSaved) / 100.) - 1e-6));
}

// The records hold it as a float, which is a little off for most hundredths.
static double exactUpKeep(const ArmyInfo& type) { return std::round(type.upkeep * 1e4) / 1e4; }

int ArmyController::getUpKeep(const ArmyInfo& type, int count) const { return withFoodSaved(count * exactUpKeep(type)); }

int ArmyController::getTotalUpKeep() const {
    double food = 0;
    for (auto& [id, type] : troopState().armyMap) food += (double(type.free) + type.march) * exactUpKeep(type);
    return std::max(0, withFoodSaved(food) - foodShops().getFoodReduce());
}

double ArmyController::getLoad(const ArmyInfo& type, int count, const std::string& hero, bool withHero, bool gathers) const {
    const EffectOf effect = effectsWith(hero);
    double percent = effect(effectIds::kLoad) + effect(effectIds::kArmLoad) + effect(effectIds::kArmLoad + getArmyTypeById(type.armyId)) +
                     (withHero ? 20 : 0);
    if (gathers) percent += CCCommonUtils::getEffectValueByNum(effectIds::kGatheringLoad);
    const bool carriesMore = lordSkillState("605200") == 1 || lordSkillState("615200") == 1;
    return double(type.load) * count * (1 + percent / 100) * (carriesMore ? 1 + data().armyLoadMultiple / 100 : 1);
}

// --- what the server tells

void postTroopsChanged() {
    for (const char* name : {notice::armyChanged, notice::troopsShownChanged}) postNotification(name);
}

template <class Record> static Record* warnedIfNull(Record* record, const Dictionary& entry) {
    if (!record) logWarn("the server speaks of a unit {} that isn't known", entry.getString("id"));
    return record;
}

void ArmyController::refreshArmyFreeNum(const Dictionary& entry) {
    ArmyInfo* type = warnedIfNull(getArmyInfo(entry.getString("id")), entry);
    if (!type) return;
    type->free = entry.getInt("free");
    type->march = entry.getInt("march", type->march);
}

void ArmyController::refreshFortFreeNum(const Dictionary& entry) {
    if (ArmyInfo* trap = warnedIfNull(findIn(troopState().fortMap, entry.getString("id")), entry)) trap->free = entry.getInt("free");
}

void ArmyController::refreshTreat(const Dictionary& entry) {
    refreshTreatDeadNum(entry);
    if (TreatInfo* wounded = getTreatInfo(entry.getString("id"))) wounded->heal = entry.getInt("heal");
}

void ArmyController::refreshTreatDeadNum(const Dictionary& entry) {
    const std::string id = entry.getString("id");
    if (!warnedIfNull(getArmyInfo(id), entry)) return;
    TreatInfo& wounded = troopState().treatMap[id];
    wounded.armyId = id;
    wounded.dead = std::max(0, entry.getInt("dead"));
    wounded.toHeal = std::min(wounded.toHeal, wounded.dead);
}

void ArmyController::refreshLeaderState(const Dictionary& params) {
    const int state = params.getInt("leaderState", -1);
    if (!params.has("heroId") || state < HERO_FREE || state > HERO_CLONED) return;
    if (HeroInfo* hero = ownHero(params.getString("heroId"))) hero->setHeroState(HeroStateType(state));
}

void ArmyController::openUnit(const Dictionary& record, bool isArmy) {
    const std::string id = record.getString("id");
    if (id.empty()) return;
    ArmyInfo& unit = (isArmy ? troopState().armyMap : troopState().fortMap)[id] = ArmyInfo(record);
    unit.isArmy = isArmy;
    noteUnlockLevels();
}

void ArmyController::updateUnit(const Dictionary& record, bool isArmy) {
    auto& units = isArmy ? troopState().armyMap : troopState().fortMap;
    if (const auto known = units.find(record.getString("id")); known != units.end()) known->second.setArmyInfo(record);
    else openUnit(record, isArmy);
}

void ArmyController::readSpecialTotals(const Dictionary& params) {
    data().superArmyTotal = params.getInt("superArmyTotal", data().superArmyTotal);
    data().superArmyTotalLimit = params.getInt("superArmyTotalLimit", data().superArmyTotalLimit);
}

void ArmyController::updateArmyServerInfo(int type, const Dictionary& reply) {
    constexpr const char* resources[] = {"wood", "stone", "iron", "food"};
    readSpecialTotals(reply);
    const int batch = ownBatch();
    auto& table = m_serverInfos[type] = {};
    for (const std::string& id : reply.allKeys()) {
        const Dictionary* values = reply.getDictionary(id);
        if (!values) continue;
        ArmyServerInfo& info = table[id];
        for (int i = 0; i < 4; ++i) info.cost.resources[i] = std::max(0., values->getDouble(resources[i]));
        info.cost.seconds = std::max(0., values->getDouble("time")) / (type == costTables::kHealing ? 1 : 1000);
        info.cost = info.cost.rounded();
        info.maxTrainNum = values->getInt("maxTrainNum");
        info.ownBatch = batch;
        const ArmyInfo* unit = getUnit(id);
        if (type == costTables::kHealing) info.ownCost = ownTreatCost(id, "");
        else if (unit) info.ownCost = ownTrainCost(*unit, "");
    }
}

// --- the end of a job

void showSoldiersCame(const std::string& id, int count) {
    const std::string name = CCCommonUtils::getNameById(id);
    const bool overPopup = popups().getCurrViewCount() > 0;
    FlyHint_new::static_FlyHint(CCCommonUtils::getIcon(id),
                                lang("103673"),
                                lang("103674", name),
                                name,
                                count,
                                id,
                                overPopup,
                                0,
                                3,
                                0,
                                false,
                                0,
                                !overPopup && isInTutorial());
}

void showTrapsBuilt(const ArmyInfo& trap) { CCCommonUtils::flyHint(trap.getHeadIcon(), lang("103675"), lang("103676", trap.getName()), 1); }
void showHealed() { CCCommonUtils::flyHint("hospital_icon.png", lang("103677"), lang("103678"), 1); }

// The queue is freed right after these two. The tutorial's jobs aren't the server's.
void ArmyController::startFinishForce(const std::string& id, const std::string& queueUuid, bool skipRequest) {
    if (ArmyInfo* type = getArmyInfo(id)) type->finishTime = 0;
    if (!skipRequest && !isInNewGuide()) (new TrainSoldiertimeCommand(id, queueUuid))->sendAndRelease();
}

void ArmyController::startFinishFort(const std::string& id, const std::string& queueUuid) {
    if (ArmyInfo* trap = getUnit(id)) trap->finishTime = 0;
    if (!isInNewGuide()) (new FortEndCommand(id, queueUuid))->sendAndRelease();
}

void ArmyController::startFinishHospital(const std::string& queueUuid) {
    treatFinishTime = 0;
    sendOrRepeat([queueUuid] { return new TreatEndCommand(queueUuid); });
}

void ArmyController::setTreatFinishTime(double serverSeconds) { treatFinishTime = data().changeTime(serverSeconds); }

void ArmyController::setTreatEndTime(double worldSeconds) {
    treatFinishTime = int(worldSeconds);
    if (worldSeconds != 0 || getTotalTreat() == 0) return;
    for (auto& [id, wounded] : troopState().treatMap)
        if (ArmyInfo* type = getArmyInfo(id)) type->free = fittedCount(double(type->free) + std::exchange(wounded.heal, 0));
    showHealed();
    postTroopsChanged();
}

void ArmyController::cancelTreate() {
    treatFinishTime = 0;
    for (auto& [id, wounded] : troopState().treatMap) wounded.dead += std::exchange(wounded.heal, 0);
    postTroopsChanged();
}

bool ArmyController::costCD(int key, const std::string& itemId) {
    constexpr int kTrainingStatistics = 1;
    return queues().costCD(key, itemId, kTrainingStatistics);
}
