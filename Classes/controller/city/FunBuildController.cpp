#include "FunBuildController.h"
#include "CityActors.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "buildingSteps.h"
#include "commands/CommandBase.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/settings.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

static CCSafeObject<FunBuildController> s_instance;

CityActors* CityActors::shown() { return dynamic_cast<CityActors*>(sceneSwitch().getSceneLayer()); }

FunBuildController* FunBuildController::getInstance() {
    if (!s_instance) {
        s_instance = CCSafeObject<FunBuildController>::adopt(new FunBuildController());
        Scheduler::getInstance().schedule(s_instance.get(), &FunBuildController::updateResPreSed, 1);
    }
    return s_instance;
}

void FunBuildController::purgeData() {
    if (!s_instance) return;
    Scheduler::getInstance().unscheduleAllForTarget(s_instance);
    CCSafeNotificationCenter::getInstance()->removeAllObserver(s_instance);
    s_instance = nullptr;
}

FunBuildController::FunBuildController() { readConfiguration(); }

template <class F> static void eachRecord(const char* group, F&& visit) {
    for (auto& [key, record] : *LocalController::shared()->getGroupByKey(group))
        if (auto* dict = dynamic_cast<Dictionary*>(record)) visit(*dict);
}

void FunBuildController::readConfiguration() {
    zoneMaxCount = toInt(LocalTextController::shared()->ConstantTextINIManager()->getObjectByKey("CITY_ZONE_MAX_COUNT"));
    eachRecord("position", [this](const Dictionary& record) {
        int place = record.getInt("position");
        m_positionBuildings[place] = record.getString("building");
        tiles[place].fill(record);
    });
    eachRecord("position_unlock", [this](const Dictionary& record) { bigTiles[record.getInt("id")].fill(record); });
    eachRecord("talkTips", [this](const Dictionary& record) {
        if (int type = record.getInt("type"); type >= 0 && type < int(m_talkTips.size()))
            m_talkTips[type].push_back(record.getString("id"));
    });
    eachRecord("unlock", [this](const Dictionary& record) {
        Unlock& unlock = unlockTable[record.getInt("id")];
        unlock = {
            record.getInt("itemid"), record.getInt("level"), record.getInt("type"), record.getInt("num"), record.getString("item"), "", ""};
        const std::string dialogs = record.getString("dialog");
        auto parts = splitText(dialogs, ";");
        unlock.dialog = parts[0];
        if (parts.size() > 1) unlock.secondDialog = parts[1];
    });
    eachRecord("city_zone_list", [this](const Dictionary& record) { zoneBlocks[record.getInt("id")].fill(record); });
    eachRecord("city_zone", [this](const Dictionary& record) {
        CityZone& zone = zones[record.getInt("id")];
        zone.fill(record);
        zone.listId = findCityListId(zone.id);
    });
    eachRecord("city_zone_unit",
               [this](const Dictionary& record) { zoneUnits[record.getInt("id")] = {record.getInt("id"), record.getInt("position")}; });
    eachRecord("city_zone_icon", [this](const Dictionary& record) { zoneIcons[record.getInt("id")] = record.getInt("icon"); });
    eachRecord("city_zone_external", [this](const Dictionary& record) {
        zoneExternals[record.getInt("id")] = {record.getInt("id"), record.getInt("zone"), record.getString("build")};
    });
}

// --- look-ups

FunBuildInfo* FunBuildController::firstOf(const std::function<bool(const FunBuildInfo&)>& fits) const {
    for (auto& [id, record] : cityState().buildingMap)
        if (fits(record)) return &record;
    return nullptr;
}

FunBuildInfo* FunBuildController::getFunbuildById(int id) const { return findIn(cityState().buildingMap, id); }
FunBuildInfo* FunBuildController::getUpFunbuildById(int id, bool next) const {
    return next ? findIn(cityState().nextLevelMap, id) : getFunbuildById(id);
}

FunBuildInfo* FunBuildController::getBuildingInforByItemID(int type) const {
    auto first = cityState().buildingMap.lower_bound(buildingIds::of(type, 0));
    return first != cityState().buildingMap.end() && buildingIds::typeOf(first->first) == type ? &first->second : nullptr;
}
FunBuildInfo* FunBuildController::getFunbuildByHeroId(int heroId) const {
    return firstOf([&](const FunBuildInfo& record) { return record.heroId == heroId; });
}
int FunBuildController::getBuildIdByPos(int pos) const {
    FunBuildInfo* record = firstOf([&](const FunBuildInfo& other) { return other.pos == pos; });
    return record ? record->buildKey : 0;
}
const std::string& FunBuildController::getBuildByPos(int pos) const {
    static const std::string nothing;
    auto found = m_positionBuildings.find(pos);
    return found == m_positionBuildings.end() ? nothing : found->second;
}
bool FunBuildController::canStand(int type, int pos) const {
    return std::ranges::count(CCCommonUtils::splitString(getBuildByPos(pos), ";"), std::to_string(type));
}
int FunBuildController::getBuildLevelById(int type) const {
    FunBuildInfo* record = getBuildingInforByItemID(type);
    return record ? record->level : 0;
}
int FunBuildController::getMainCityLv() const {
    FunBuildInfo* record = getFunbuildById(buildingIds::kHeadquarters);
    return record ? record->level : 1;
}
int FunBuildController::getBuildNumByType(int type) const {
    return int(std::count_if(
        cityState().buildingMap.begin(), cityState().buildingMap.end(), [&](auto& entry) { return entry.second.type == type; }));
}
bool FunBuildController::hasRoomFor(int type) const {
    const int most = toInt(CCCommonUtils::getPropById(std::to_string(type), "num"));
    return most <= 0 || getBuildNumByType(type) < most;
}

// The highest of a type among those that fit; the first of equals.
template <class Fits> static int highest(int type, Fits fits) {
    int id = 0, level = -1;
    for (auto& [key, record] : cityState().buildingMap)
        if (buildingIds::typeOf(key) == type && record.level > level && fits(record)) {
            id = key;
            level = record.level;
        }
    return id;
}
int FunBuildController::getMaxLvBuildByType(int type, int limit) const {
    return highest(type, [&](const FunBuildInfo& record) { return record.level < limit; });
}
int FunBuildController::getCanBoostBuild(int type) const {
    return highest(type, [now = data().getWorldTime()](const FunBuildInfo& record) {
        return record.state == buildingState::idle && record.effectTime < now;
    });
}
bool FunBuildController::isNormalStateBuildByType(int type) const {
    return firstOf([&](const FunBuildInfo& record) { return record.type == type && record.state == buildingState::idle; });
}
int FunBuildController::isCreatedBuilding(int type) const {
    auto holds = [&](const std::map<int, FunBuildInfo>& table) {
        auto first = table.lower_bound(buildingIds::of(type, 0));
        return first != table.end() && buildingIds::typeOf(first->first) == type;
    };
    return holds(cityState().buildingMap) + holds(cityState().nextLevelMap);
}
int FunBuildController::getBuildPara1ByType(int type) const {
    FunBuildInfo* record = getBuildingInforByItemID(type);
    return record ? record->para1 : 0;
}
int FunBuildController::getBuildPara2ByType(int type) const {
    FunBuildInfo* record = getBuildingInforByItemID(type);
    return record ? record->para2 : 0;
}

std::string FunBuildController::getHeroIDByBuildId(int id) const {
    FunBuildInfo* record = getFunbuildById(id);
    return record && record->heroId ? std::to_string(record->heroId) : "";
}
std::string FunBuildController::getHeroIDByBuildType(int type) const { return getHeroIDByBuildId(getMaxLvBuildByType(type)); }
bool FunBuildController::hasHeroPost(int id) const {
    const FunBuildInfo* record = getFunbuildById(id);
    return record && buildingIds::typeOf(id) != buildingTypes::kMissileSilo && record->isStationed > 0 &&
           record->level >= record->isStationed && getMainCityLv() >= data().heroEntry;
}
int FunBuildController::getBuildIdWithoutHero() const {
    for (auto& [id, record] : cityState().buildingMap)
        if (record.heroId == 0 && id != buildingIds::kHeadquarters && hasHeroPost(id)) return id;
    return -1;
}

int FunBuildController::getNeedMainLv(int type) const {
    const std::string needs = CCCommonUtils::getPropById(std::to_string(type), "building");
    for (auto entry : splitText(needs, "|"))
        if (auto parts = splitText(entry, ";"); parts.size() > 1 && toInt(parts[0]) == buildingTypes::kHeadquarters) return toInt(parts[1]);
    return -1;
}

// --- data from the server

void FunBuildController::readServer(FunBuildInfo& record, const Dictionary& dict) {
    record.SetInfoFromServer(&dict);
    const int type = dict.getInt("itemId");
    if (type == buildingTypes::kHeadquarters) {
        // Campaigns count a player once a certain level is reached.
        if ((record.level == 2 && data().appsflyerOpt == 3) || (record.level == 5 && data().appsflyerOpt == 4)) CCDevice::initAppsFlyer();
        UserDefault::getInstance().setIntegerForKey("fun_build_main_level", record.level);
        UserDefault::getInstance().flush();
    }
    if (type == buildingTypes::kSoldierCamp && record.level == 30 && record.starNum > 0) starTable[record.starNum] = record.para2;
    if (Dictionary* next = dict.getDictionary("nextLevelInfo")) initSetUpBuildingInfo(*next);
}

int FunBuildController::idOf(const Dictionary& dict) {
    const int type = dict.getInt("itemId"), pos = dict.getInt("pos");
    if (type > 0 && type < INT_MAX / buildingIds::kPlaces && pos >= 0 && pos < buildingIds::kPlaces) return buildingIds::of(type, pos);
    logWarn("building {} at place {} is skipped", type, pos);
    return 0;
}

void FunBuildController::pushBuildQueue(const Dictionary& next) {
    const int id = idOf(next);
    if (!id) return;
    FunBuildInfo& record = cityState().nextLevelMap[id];
    record.buildKey = id;
    record.type = buildingIds::typeOf(id);
    record.SetInfoFromServer(&next);
}

void FunBuildController::initSetUpBuildingInfo(const Dictionary& next) {
    pushBuildQueue(next);
    if (FunBuildInfo* record = getUpFunbuildById(idOf(next), true)) record->updateTime = 0;
}

void FunBuildController::retDataFromServer(const Dictionary* init) {
    dataLoaded = true;
    Array* buildings = init ? init->getArray("building") : nullptr;
    if (!buildings) return game().removeWaitInterface();
    ++m_loads;
    m_needRefresh = false;
    const FunBuildInfo* main = getFunbuildById(buildingIds::kHeadquarters);
    // At the first login, nothing has risen.
    const int levelBefore = main ? main->level : INT_MAX;
    readField(init, true);
    std::set<int> standing;
    eachDictionary(buildings, [&](const Dictionary& dict) {
        if (dict.getInt("itemId") == buildingTypes::kWorkshop) return;
        const int id = idOf(dict);
        if (!id) return;
        Dictionary* config = LocalController::shared()->getObjectByKey(std::to_string(buildingIds::typeOf(id)));
        if (!config->count()) return logWarn("building {} isn't in the configuration", buildingIds::typeOf(id));

        standing.insert(id);
        FunBuildInfo& record = cityState().buildingMap[id];
        record.SetInfoFromXml(config);
        record.buildKey = id;
        readServer(record, dict);
        const bool works = queues().getFinishTimeByKey(std::to_string(id)) > 0;
        record.state = works ? buildingSteps::working(record) : int(buildingState::idle);
    });
    std::erase_if(cityState().buildingMap,
                  [&](auto& entry) { return !standing.contains(entry.first); });  // torn down or moved while the game was away
    updateAllOutPut();
    updateHavestPush();
    if (getMainCityLv() > levelBefore) postNotification(notice::headquartersUpgraded);  // while the phone slept
    postNotification(notice::transitionOver);
}

void FunBuildController::resetBuildHeroDate(const Dictionary& params) {
    if (!params.getArray("buildings")) return;
    eachDictionary(params.getArray("buildings"), [this](const Dictionary& dict) {
        FunBuildInfo* record = getFunbuildById(idOf(dict));
        if (!record) return;
        record->heroId = dict.getInt("heroId");
        record->isStationed = dict.getInt("is_stationed");
        postNotification(notice::stationedHeroMoved, String::create(std::to_string(record->pos)));
    });
    postNotification(notice::stationedHeroesChanged);
}
