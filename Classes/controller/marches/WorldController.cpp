#include "WorldController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/effectUtils.h"
#include "Ext/utils/timeUtils.h"
#include "commands/Request.h"
#include "commands/marches/PlaceCommands.h"
#include "controller/city/cityShorthands.h"
#include "controller/core/SceneController.h"
#include "controller/core/TimerController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include <cmath>
#include <set>

using worldGrid::tileOf;

WorldController* WorldController::getInstance() { return &GlobalData::state<WorldController>(); }

void WorldController::purge() {
    clearCityInfo();
    findings = {};
    borderRequests.clear();
    isMapActive = hasMapData = false;
    isAsyEnd = m_holdsNoticeBack = true;
    // Nobody would tell of the others' ends any more.
    std::set<std::string> rallies;
    for (auto& [uuid, march] : marches)
        if (march.isOwn()) rallies.insert(march.team);
    std::set<int> ownPlaces{getSelfCityIndex()};
    for (auto& [uuid, march] : marches)
        if (march.isOwn() && march.state == kMarchStaying) ownPlaces.insert(march.targetIndex);
    std::erase_if(marches, [&](const auto& entry) {
        const MarchInfo& march = entry.second;
        const bool comesForPlayer = march.state == kMarchGoing && ownPlaces.contains(march.targetIndex);
        return !march.isOwn() && !rallies.contains(march.uuid) && !(comesForPlayer && march.method != kZombieMarch);
    });
}

void WorldController::readSwitches(const Dictionary& init) {
    switches.isDiscoveryOpen = init.getBool("discoveryOpen", switches.isDiscoveryOpen);
    const Dictionary* config = init.getDictionary("dataConfig");
    if (!config) return;
    using S = Switches;
    constexpr Field<S> fields[] = {{"kingdomServerId", &S::launchCentre},
                                   {"kingdomServerMapSize", &S::launchCentreSize},
                                   {"leader_territory_rang", &S::leaderRange},
                                   {"heroactivitycrosslevel", &S::kuafuKillLvLimit},
                                   {"crossfight_bugreport", &S::killReportOpen},
                                   {"resource_station", &S::resourceStation},
                                   {"cross_open", &S::crossOpen}};
    fillRecord(switches, fields, *config);
    const Dictionary* territories = config->getDictionary("territory_version_switch");  // the first versions that have them
    const std::string version = territories ? territories->getString(data().platform == "android" ? "k1" : "k2") : "";
    switches.hasTerritories = !version.empty() && CCCommonUtils::checkVersion(version);
    if (const Dictionary* mark = config->getDictionary("scoutmark_time")) switches.scoutMarkMinutes = mark->getInt("k1");
    if (const Dictionary* missiles = config->getDictionary("antiMissileObj")) switches.missileLevel = missiles->getInt("k1");
    if (const Dictionary* territory = config->getDictionary("alliance_territory")) switches.territoryValue = territory->getInt("k3");
}

void WorldController::resetTime(double serverMilliseconds) {
    setWorldNow(serverMilliseconds);
    m_isClockSet = true;
}

// --- geometry

Vec2 WorldController::getPointByIndex(int index) { return {float(tileOf(index).x), float(tileOf(index).y)}; }

Vec2 WorldController::getPointByIndexNew(int index, int width, int height) {
    if (width == -1) width = height = worldGrid::kSide;
    return index < 1 || index > width * height ? Vec2(1, 1) : Vec2(float((index - 1) % width), float((index - 1) / width));
}

int WorldController::getIndexByPoint(Vec2 point, int width, int height) {
    if (width == -1) width = height = worldGrid::kSide;
    const bool isInside = point.x >= 0 && point.y >= 0 && point.x <= float(width - 1) && point.y <= float(height - 1);
    return isInside ? int(point.x) + 1 + int(point.y) * width : 0;
}

Vec2 WorldController::getChangePointByTypeNum(int number) {
    constexpr Vec2 ring[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};
    return ring[number >= 0 && number < 9 ? number : 0];
}

bool WorldController::isFourGrid(WorldCityType type) {
    return isOneOf(type, {kCityTile, kRuinTile, kTrebuchetTile, kTerritoryTile, kTerritoryMineTile, kVirtualPlayerTile});
}

int WorldController::getSelfCityIndex() const { return std::max(0, data().cityPoint); }
Vec2 WorldController::getSelfPoint() const { return getSelfCityIndex() ? getPointByIndex(getSelfCityIndex()) : Vec2(-1, -1); }

MapType WorldController::getMapTypeByDefault() const { return data().serverType == kCrossMap ? kCrossMap : kNormalMap; }

bool WorldController::isInWorldScene() const { return SceneController::getInstance()->currentSceneId == kWorldScene; }

bool WorldController::getCastleSkinSwitch() const { return UserDefault::getInstance().getBoolForKey("WORLD_CASTLE_SKIN_ON", true); }
void WorldController::setCastleSkinSwitch(bool on) {
    UserDefault::getInstance().setBoolForKey("WORLD_CASTLE_SKIN_ON", on);
    UserDefault::getInstance().flush();
}

// --- tiles

WorldCityInfo* WorldController::getWorldCityInfo(int index) { return findIn(tiles, index); }

WorldCityInfo WorldController::tileOrLand(int index) {
    if (const WorldCityInfo* known = getWorldCityInfo(index)) return *known;
    WorldCityInfo land;
    land.setInfo(index, getCurrentServerId());
    return land;
}

void WorldController::clearCityInfo() {
    tiles.clear();
    ++m_cityInfoVersion;
}

bool WorldController::isCityCanSettle(int index) {
    return worldGrid::isIndex(index) && std::ranges::all_of(worldGrid::footprint(tileOf(index), 2), [this](worldGrid::Tile tile) {
               return worldGrid::isInside(tile) && tileOrLand(worldGrid::indexOf(tile)).isFreeLand();
           });
}

bool WorldController::isInFresherForbidenArea(int index) const {
    return worldGrid::isBarredToNewcomers(tileOf(index), data().worldConfig.resKeyLevel);
}

bool WorldController::isOurs(const WorldCityInfo::Hold& hold) const {
    const PlayerInfo& player = *data().playerInfo;
    return player.isInAlliance() ? hold.allianceId == player.allianceId : hold.ownerUid == player.uid;
}

void WorldController::changeScoutStateByName(const std::string& ownerName, int state) {
    PlayerTileInfo* owner = findPlayerTile(ownerName);
    if (!owner) return;
    owner->isScouted = state == 1;
    if (WorldCityInfo* tile = getWorldCityInfo(owner->cityIndex); tile && WorldMap::shown()) WorldMap::shown()->createCity(*tile);
}

bool WorldController::Range::contains(int index) const {
    const auto [x, y] = tileOf(index);
    return x >= minX && x <= maxX && y >= minY && y <= maxY;
}

void WorldController::initAleaderRangData(int index) {
    const auto [x, y] = tileOf(index);
    const int reach = switches.leaderRange;
    m_leaderRange = worldGrid::isIndex(index) ? Range{x - reach, x + reach, y - reach, y + reach} : Range{};
}

void WorldController::initResBuildingRangData(int index, int size) {
    const auto [x, y] = tileOf(index);
    m_resBuildingRange = {x - size / 2, x + size / 2 - 1, y - size / 2, y + size / 2 - 1};
}

// --- stamina and monsters

void WorldController::resetStaime(int points, double time) {
    stamina = {points, time};
    postNotification(worldNotices::kStamina);
}

void WorldController::addStamina(int points) {
    if (points && stamina.points >= 0) resetStaime(std::max(0, stamina.points + points), stamina.time);
}

void WorldController::readStamina(const Dictionary& params) {
    if (params.has("stamina")) resetStaime(params.getInt("stamina"), params.getDouble("lastStaminaTime", stamina.time));
}

marchRules::StaminaRule WorldController::staminaRule() const {
    const WorldConfig& config = data().worldConfig;
    return {config.maxStamina, config.statmineInterval[1], config.statmineInterval[0],
            CCCommonUtils::getEffectValueByNum(effectIds::kStaminaSpeed)};
}

void WorldController::autoAddStamine() {
    const int before = stamina.points;
    stamina = marchRules::refilled(stamina, staminaRule(), getTime());
    if (stamina.points != before) postNotification(worldNotices::kStamina);
}

bool WorldController::canAttackMonster() const { return stamina.points >= data().worldConfig.monsterEnergyCost; }

int WorldController::getMonsterUsePower(int index) {
    const WorldCityInfo* tile = getWorldCityInfo(index);
    return tile && tile->type == kMonsterTile ? toInt(CCCommonUtils::getPropById(tile->monster.id, "usePower")) : 0;
}

int WorldController::getVirtualPlayerPower(int index) {
    const WorldCityInfo* tile = getWorldCityInfo(index);
    return tile && tile->type == kVirtualPlayerTile ? tile->virtualPlayerStamina : 0;
}

void WorldController::syncTDStrength(double time, int strength) {
    data().stageStrength = strength;
    data().lastStageStrengthTime = time;
    postNotification("notice_update_strength");
}

int WorldController::getStageStrengthIntervalTime() const { return int(data().stageStrengthReinstateTime); }

void WorldController::autoAddStageStrength() {
    const int strength = data().stageStrength, interval = getStageStrengthIntervalTime();
    const double since = data().lastStageStrengthTime;
    if (strength < 0 || since < 0 || interval <= 0 || strength >= data().stageStrengthLimit) return;
    // After a pause without frames several are due.
    const int points = int((getTime() - since) / interval);
    if (points < 1) return;
    syncTDStrength(since + double(points) * interval,
                   std::min(data().stageStrengthLimit, strength + points * getStageStrengthIntervalNum()));
}

void WorldController::addMonsetResearchInfo(const Dictionary& dict, bool notify) {
    findings.results.push_back(autoreleased(new MonsterSearchResultInfo(dict, int(findings.results.size()))));
    if (notify) postNotification(worldNotices::kFindings, findings.results.back());
}

void WorldController::getExplorePoint(std::function<void()> answered) {
    Request::make("get.act.discovery.point")
        ->then([answered](const Dictionary& params) {
            world().explorePoints.clear();
            if (const Array* points = params.getArray("point"))
                for (size_t i = 0; i < points->count(); ++i)
                    if (points->getInt(i) != -1) world().explorePoints.push_back(getPointByIndex(points->getInt(i)));
            if (answered) answered();
        })
        ->send();
}

// --- wars

WorldActivityState WorldController::getKingActivityStateByType(WorldActivityType type) const {
    const auto found = worldActivities().find(type);
    return found == worldActivities().end() ? kNotOpened : found->second.stateAt(getTime());
}

void WorldController::updateWorldActivityTime(const Dictionary& activity) {
    WorldActivityTimeInfo times;
    times.setData(activity);
    ::updateWorldActivityTime(WorldActivityType(activity.getInt("t")), times);
}

void WorldController::watchThrone() {
    const auto throne = worldActivities().find(kThroneActivity);
    if (throne == worldActivities().end()) return;
    const WorldActivityState state = throne->second.stateAt(getTime());
    if (std::exchange(throne->second.state, state) != state && !m_holdsNoticeBack) TimerController::getInstance()->showSystemNotice(state);
    m_holdsNoticeBack = false;
}

bool WorldController::canBattle_kill() const {
    return getCurrentServerId() == kuafuTargetServer && kuafuKillOpen == 1 && buildings().getMainCityLv() >= switches.kuafuKillLvLimit;
}

void WorldController::callMissMarchCmd(const std::string& marchUuid, int serverId) {
    (new WorldMissileMarch(marchUuid, serverId))->sendAndRelease();
}

// --- favourites

void WorldController::initFavoriteInfo() {
    if (favorites.empty()) (new WorldGetFavoriteCommand)->sendAndRelease();
}

bool WorldController::isInFavorite(const WorldCityInfo& tile, int server) const {
    return std::ranges::any_of(worldGrid::footprint(tileOf(tile.objectIndex()), tile.mainIndex > 0 ? 2 : 1),
                               [&](worldGrid::Tile each) { return favorites.contains(getFavoriteKey(worldGrid::indexOf(each), server)); });
}

// --- kingdoms

int WorldController::getCurrentServerId() const { return data().playerInfo->currentServerId; }
int WorldController::getSelfServerId() const { return data().playerInfo->serverId; }

const ServerListInfo* WorldController::findServer(int id) const {
    const auto found = std::ranges::find(serverList, id, &ServerListInfo::id);
    return found != serverList.end() ? &*found : id != -1 && kingdomServer.id == id ? &kingdomServer : nullptr;
}

void WorldController::getServerList() { (new GetAllServerListCommand)->sendAndRelease(); }

// Outwards from the middle of a grid that is large enough for all.
static void layOutSpiral(std::vector<ServerListInfo>& servers) {
    constexpr worldGrid::Tile directions[] = {{0, -1}, {-1, 0}, {0, 1}, {1, 0}};
    const int side = int(std::ceil(std::sqrt(4 * std::ceil(double(servers.size()) / 9)))) + 4, middle = 3 * ((side + 1) / 2) / 2;
    int column = middle - 1, row = middle, direction = 0, run = 0, steps = 1;
    for (ServerListInfo& server : servers) {
        server.column = column, server.row = row;
        server.picture = ((2 * (middle - row) + 3 + (middle - column)) % 6 + 6) % 6 + 1;
        column += directions[direction].x, row += directions[direction].y;
        if (++steps < run + (direction == 0) - (direction == 1)) continue;
        direction = (direction + 1) % 4, steps = 0;
        if (direction == 1) run += 2;
    }
}

void WorldController::parseServerList(const Dictionary& reply) {
    if (!reply.getArray("list")) return;
    serverList.clear();
    if (const Dictionary* centre = reply.getDictionary("kingdomServer")) (kingdomServer = {}).fill(*centre);
    eachDictionary(reply.getArray("list"), [this](const Dictionary& entry) { serverList.emplace_back().fill(entry); });
    layOutSpiral(serverList);
    if (const ServerListInfo* home = findServer(getSelfServerId())) data().playerInfo->serverName = home->name;
}

// The map asks for these at every move.
static const std::map<int, Vec2>& serverBlocks() {
    static std::map<int, Vec2> blocks;
    if (blocks.empty())
        for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("serverpos"))
            if (auto* block = dynamic_cast<Dictionary*>(entry))
                blocks[toInt(id.view())] = {float(block->getInt("X")), float(block->getInt("Y"))};
    return blocks;
}

Vec2 WorldController::getServerPosById(int id) {
    const auto found = serverBlocks().find(id);
    return found == serverBlocks().end() ? Vec2() : found->second;
}

int WorldController::getServerIdByServerPoint(Vec2 block) {
    for (auto& [id, place] : serverBlocks())
        if (place == block) return id;
    return -1;
}

int WorldController::getRoundServer(int id, int neighbour) {
    constexpr Vec2 around[] = {{-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}};
    assert(neighbour >= 0 && neighbour < 8);
    return getServerIdByServerPoint(getServerPosById(id) + around[neighbour]);
}

Vec2 WorldController::getChangeViewPosByServerPos(Vec2 block, bool gapped) const {
    if (currentMapType != kNormalMap) return {};
    const float side = gapped ? kBlockWidth / kTileWidth : worldGrid::kSide;
    return {(block.x - block.y) * side * kTileWidth / 2, (block.x + block.y) * side * kTileHeight / 2};
}

Vec2 WorldController::getServerViewPosByPos(Vec2 block) const {
    constexpr float kGap = 384;
    if (currentMapType != kNormalMap) return {};
    return getChangeViewPosByServerPos(block - getServerPosById(getCurrentServerId()), true) + kBlocksCentre +
           Vec2(kGap - kBlockWidth / 2.f, kGap - kBlockHeight / 2.f);
}
