#include "QJTerritoryController.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/LocalController.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/alliancewar/TerritoryCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/AllianceRecords.h"
#include "records/data.h"
#include "records/fillRecord.h"

using namespace territoryRules;
constexpr int kMostLockedKeys = 4;

static Dictionary* territoryGroup(const char* name) {
    Dictionary* group = LocalController::shared()->getGroupByKey(name);
    return group ? group : Dictionary::create();
}

void QJTerritoryController::init() {
    m_effects.clear();
    const Dictionary* rows = territoryGroup("territory_effect");
    for (const std::string& key : rows->allKeys()) {
        const Dictionary& row = *rows->getDictionary(key);
        const std::string numbers = row.getString("k1");
        const auto parts = splitText(numbers, ";");
        if (parts.size() == 1 || parts.size() == kMostLockedKeys)
            for (std::string_view number : parts) m_effects[toInt(number)] = AllianceTerritoryEffectInfo(row);
    }
    m_ids.clear();
    m_infos.clear();
    if (!world().switches.hasTerritories) return;
    for (const std::string& id : territoryGroup("territory")->allKeys()) {
        m_ids.push_back(id);
        addLocked(id);
    }
}

void QJTerritoryController::clear() {
    m_given.clear();
    m_placed.clear();
    resAddInfoMap.clear();
    resAddIndex = 0;
    alliances().updateAllianceItemInfo(Array::create());  // its stock
    for (const std::string& id : m_ids) addLocked(id);
}

// --- requests

void QJTerritoryController::sendTerritoryShowCommand() { (new AllianceTerritoryShowCommand)->withSpinner()->sendAndRelease(); }

void QJTerritoryController::sendContriCommand(const std::string& towerId, int itemId, int count) {
    if (itemId > 0 && count > 0) (new AllianceTerritoryContriCommand(towerId, itemId, count))->withSpinner()->sendAndRelease();
}

// --- the configuration

const Dictionary* QJTerritoryController::getTerritoryConfigData(const std::string& id) {
    return id.empty() ? nullptr : territoryGroup("territory")->getDictionary(id);
}

int QJTerritoryController::getMaxLevel(const std::string& id) {
    const Dictionary* record = getTerritoryConfigData(id);
    return record ? highestLevel(*record) : 1;
}

int QJTerritoryController::getOpenTerritoryRank(const std::string& id) {
    const Dictionary* record = getTerritoryConfigData(id);
    return record ? record->getInt("rank") : 4;
}

std::string QJTerritoryController::getTerritoryName(const std::string& id) { return territoryName(id); }

std::string QJTerritoryController::getTerritoryStateName(int number, int state) {
    constexpr const char* names[] = {"115305", "115306", "115307", "115308", "115309", "115310", "115311"};
    if (state < kBuilding || state > kTornDown) return "";
    return lang(number > 0 && state == kBuilding ? "115431" : number > 0 && state == kHalted ? "115432" : names[state]);
}

std::string QJTerritoryController::getAniName(const std::string& id, int state) {
    const Dictionary* record = getTerritoryConfigData(id);
    if (!record) return "";
    const std::string list = record->getString("city_ani", "WorldBuild;WorldDamaged");
    const auto names = splitText(list, ";");
    const size_t place = state == kDamaged ? 1 : 0;
    return isOneOf(state, {kBuilding, kDamaged, kRepairing, kTornDown}) && place < names.size() ? std::string(names[place]) : "";
}

QJTerritoryController::Picture QJTerritoryController::getCityPicArr(const std::string& id, int variant) {
    const Dictionary* record = getTerritoryConfigData(id);
    const std::string pictures = record ? ofLevel(record->getString("city_pic"), variant + 1) : "";
    const auto parts = splitText(pictures, ";");
    if (parts.size() < 3) return {};
    return {std::string(parts[0]) + ".png", float(toInt(parts[1])), float(toInt(parts[2]))};
}

QJTerritoryController::Picture QJTerritoryController::getCityPicArr(const WorldCityInfo& tile) {
    const int state = tile.territory.state;
    return getCityPicArr(tile.territory.itemId.empty() ? kMain : tile.territory.itemId,
                         state >= kDamaged    ? 0
                         : state >= kBuilding ? 1
                                              : -1);
}

std::string QJTerritoryController::getPicName(const std::string& id) const {
    const Dictionary* record = getTerritoryConfigData(id);
    if (!record || isMain(*record)) return "territory_icon_main";
    return id == kStation ? "504_resIcon" : "territory_icon";
}

void QJTerritoryController::addSpriteNode(const std::string& id, Node* node, float size) const {
    if (!node) return;
    node->removeAllChildren();
    Sprite* picture = CCLoadSprite::createSprite(getPicName(id) + ".png");
    CCCommonUtils::setSpriteMaxSize(picture, int(size), true);
    picture->setPosition(Vec2(node->getContentSize()) / 2);
    node->addChild(picture);
}

// --- the buildings

void QJTerritoryController::addLocked(const std::string& id) {
    const Dictionary& record = *getTerritoryConfigData(id);
    auto* info = AllianceTerritoryInfo::create();
    info->type = kTerritoryTile;
    info->tItemId = id;
    m_infos[id] = info;
    info->parseInfo(record);
    info->name = territoryName(id);
    info->pointId = -1;
    info->fromServer = false;
    info->fromConfig = true;
    info->isMain = isMain(record);
}

AllianceTerritoryInfo* QJTerritoryController::getTerritoryInfo(const std::string& id) const { return objectIn(m_infos, id); }

bool QJTerritoryController::addTerritoryInfo(AllianceTerritoryInfo* info) {
    const std::string id = !info ? "" : info->tItemId.empty() ? kMain : info->tItemId;
    if (!m_infos.contains(id)) return false;
    m_infos[id] = info;
    info->isMain = isMain(*getTerritoryConfigData(id));
    info->name = territoryName(id);
    if (info->type == kAllianceResourceTile) resAddIndex = std::max(0, info->pointId);
    return true;
}

void QJTerritoryController::takeReply(const Dictionary& params) {
    if (const Array* stock = params.getArray("warehouseItemList")) alliances().updateAllianceItemInfo(stock);
    if (const double power = params.getDouble("power"); power > 0) ownAlliance().fightPower = unsigned(power);
    const Array* list = params.getArray("territory");
    if (!list) return;
    m_given.clear();
    resAddIndex = 0;
    for (const std::string& id : m_ids) addLocked(id);
    eachDictionary(list, [this](const Dictionary& entry) {
        auto* info = AllianceTerritoryInfo::create();
        info->parseInfo(entry);
        addTerritoryInfo(info);
    });
    eachDictionary(params.getArray("allianceItems"), [this](const Dictionary& given) { addLockTerritoryData(given); });
}

void QJTerritoryController::updateLevel(const std::string& id, int level) {
    if (AllianceTerritoryInfo* info = getTerritoryInfo(id); info && level >= 0) info->level = level;
}

int QJTerritoryController::getNextLevel(const std::string& id) const {
    const AllianceTerritoryInfo* info = getTerritoryInfo(id);
    return info && isWhole(info->stat) && info->fromServer ? std::min(info->level + 1, getMaxLevel(id)) : 1;
}

int QJTerritoryController::getMainLevel() const {
    int level = 0;
    for (auto& [id, info] : m_infos)
        if (info->isMain) level = std::max(level, info->level);
    return level;
}

// --- what they ask for

std::array<long long, 4> QJTerritoryController::getResoureConditionVaule() {
    const ResourceInfo& stock = data().resourceInfo;
    std::array<long long, 4> amounts{stock.wood, stock.food, stock.iron, stock.stone};
    if (buildings().getMainCityLv() < buildings().getStoneOpenLv()) amounts[3] = 0;
    else if (buildings().getMainCityLv() < buildings().getIronOpenLv()) amounts[2] = 0;
    return amounts;
}

bool QJTerritoryController::isResoureCondition(const std::string& id) {
    const Dictionary* record = getTerritoryConfigData(id);
    if (!record) return !id.empty();
    const auto amounts = getResoureConditionVaule();
    return std::ranges::all_of(placingPrice(*record), [&](const Need& need) { return amounts[need.what] >= need.amount; });
}

static std::string keyOfGiven(const std::string& tower, const std::string& item, const std::string& alliance, int level) {
    return fmt::format("{},{},{},{}", tower, item, alliance, level);
}

void QJTerritoryController::addLockTerritoryData(const Dictionary& dict) {
    const std::string tower = dict.getString("towerId"), item = dict.getString("itemId"), alliance = dict.getString("allianceId");
    if (tower.empty() || item.empty() || dict.getInt("count") < 0) return;
    m_given[keyOfGiven(tower, item, alliance.empty() ? ownAlliance().uid : alliance, dict.getInt("level"))] = dict.getInt("count");
}

int QJTerritoryController::getLockTerritoryData(const std::string& tower, const std::string& item, int level) const {
    return valueIn(m_given, keyOfGiven(tower, item, ownAlliance().uid, level));
}

// --- placing

std::string QJTerritoryController::getCreateTerritory(int tile) const { return valueIn(m_placed, tile); }

void QJTerritoryController::initAddresInfo(const Dictionary& reply) {
    resAddInfoMap.clear();
    eachDictionary(reply.getArray("alliacneResourceInfo"), [this](const Dictionary& entry) {
        auto* info = QJAddResInfo::create();
        info->parse(entry);
        resAddInfoMap[info->type] = info;
    });
}

// --- what they do

float QJTerritoryController::getTerritoryEffectValue(const std::string& id, int level, int effect) const {
    const auto found = m_effects.find(effect);
    if (id.empty() || found == m_effects.end()) return 0;
    const AllianceTerritoryEffectInfo& row = found->second;
    if (id == kMain) return float(level == 1 ? row.v1 : level == 2 ? row.v2 : row.k2);
    return float(toInt(ofLevel(row.sv1, numberOf(id))));
}

std::string QJTerritoryController::getTerritoryEffectValue(const std::string& id, int level, const Dictionary& effect) const {
    const AllianceTerritoryInfo* info = getTerritoryInfo(id);
    if (!info) return "";
    if (level <= 0) ++level;
    return info->isMain ? effect.getString(fmt::format("v{}", level)) : ofLevel(effect.getString(fmt::format("sv{}", level)), numberOf(id));
}

float QJTerritoryController::getTerritoryNegativeEffectValueByNum() const {
    constexpr int kFasterFire = 122;
    if (!player().isInAlliance()) return 0;
    const Dictionary* rows = territoryGroup("territory_effect");
    for (const std::string& key : rows->allKeys())
        if (const Dictionary& row = *rows->getDictionary(key); row.getInt("K1") == kFasterFire)
            return float(toDouble(getTerritoryEffectValue(kMain, 1, row)));
    return 0;
}

// --- tiles

void readTerritoryTile(WorldCityInfo& tile, const Dictionary& params) {
    auto& area = tile.territory;
    area.state = params.getInt("stat", area.state);
    area.defence = params.getInt("curDef", area.defence);
    area.maxDefence = params.getInt("maxDef", area.maxDefence);
    for (const char* key : {"buildingSpd", "speed"}) area.speed = params.has(key) ? params.getDouble(key) * 1000 : area.speed;
    if (params.has("startTime")) area.startTime = params.getDouble("startTime") / 1000;
    if (params.has("updateTime")) area.updateTime = params.getDouble("updateTime") / 1000;
    area.apst = params.getInt("apst", area.apst);
    // A detail reply has these in a dictionary of their own.
    const Dictionary *detail = params.getDictionary("territory"), &building = detail ? *detail : params;
    area.level = building.getInt("level", area.level);
    if (detail) {
        area.tag = detail->getString("allianceAbbr", area.tag);
        area.allianceId = detail->getString("allianceId", area.allianceId);
    }
    if (detail || params.has("name")) area.nickname = building.getString("name");
    const Dictionary* owner = building.getDictionary("owner");
    area.occupier = {};
    if (owner)
        area.occupier = {owner->getString("uid"),
                         owner->getString("name"),
                         owner->getString("allianceId"),
                         owner->getString("abbr"),
                         owner->getString("pic"),
                         owner->getBool("team")};
    tile.ownerName = area.occupier.name;
    tile.allianceTag = area.occupier.tag;
}

Defence territoryDefenceOf(const WorldCityInfo& tile) {
    const auto& area = tile.territory;
    return {area.state, double(area.defence), double(area.maxDefence), area.speed, area.startTime};
}

const WorldCityInfo* territoryAround(int index) {
    const worldGrid::Tile place = worldGrid::tileOf(index);
    for (auto& [at, tile] : world().tiles) {
        if (!isOneOf(tile.type, {kTerritoryTile, kAllianceResourceTile}) || tile.mainIndex != at) continue;
        const worldGrid::Tile centre = worldGrid::tileOf(at);
        const int range = tile.territory.range, x = place.x - centre.x + range / 2, y = place.y - centre.y + range / 2;
        if (x >= 0 && y >= 0 && x < range && y < range) return &tile;
    }
    return nullptr;
}
