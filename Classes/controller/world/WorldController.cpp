/*
 * Keeps what is known of the world map: loaded tiles, marches, the server's switches and the
 * states of the wars. Tiles are numbered from 1, row by row, and 0 means no place; the geometry
 * methods turn such an index into a point and back. Questions about a tile go through
 * getWorldCityInfo, which may find nothing, or tileOrLand, which then answers with plain land.
 * purge drops the tiles but keeps the marches that concern the player, and it also silences the
 * first throne notice after it.
 */
#include "WorldController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/timeUtils.h"
#include "WorldMap.h"
#include "commands/marches/MarchCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/core/TimerController.h"
#include "engine/base/find.h"
#include "engine/host/settings.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include <set>

using worldGrid::tileOf;

WorldController* WorldController::getInstance() { return &GlobalData::state<WorldController>(); }

void WorldController::purge() {
    clearCityInfo();
    findings = {};
    borderRequests.clear();
    isMapActive = hasMapData = false;
    // With the notice held back, the next watchThrone takes over the throne's state without
    // announcing it.
    isAsyEnd = m_holdsNoticeBack = true;
    // Nobody would tell of the others' ends any more.
    std::set<std::string> rallies;
    // A march's team is the uuid of the rally it belongs to, as the test below shows. These sets
    // must be complete before anything is erased, since the erasing needs them for each march.
    for (auto& [uuid, march] : marches)
        if (march.isOwn()) rallies.insert(march.team);
    // The player's places are his city and the tiles where his own marches stay.
    std::set<int> ownPlaces{getSelfCityIndex()};
    for (auto& [uuid, march] : marches)
        if (march.isOwn() && march.state == kMarchStaying) ownPlaces.insert(march.targetIndex);
    // Own marches, rallies they belong to, and marches on their way to one of the player's places
    // survive. A zombie march on its way there does not, unless one of the first two reasons
    // holds.
    std::erase_if(marches, [&](const auto& entry) {
        const MarchInfo& march = entry.second;
        const bool comesForPlayer = march.state == kMarchGoing && ownPlaces.contains(march.targetIndex);
        return !march.isOwn() && !rallies.contains(march.uuid) && !(comesForPlayer && march.method != kZombieMarch);
    });
}

void WorldController::readSwitches(const Dictionary& init) {
    switches.isDiscoveryOpen = init.getBool("discoveryOpen", switches.isDiscoveryOpen);
    const Dictionary* config = init.getDictionary("dataConfig");
    // Without this section the switches below keep their values; within it a missing kingdom id
    // does too.
    if (!config) return;
    using S = Switches;
    constexpr Field<S> fields[] = {{"kingdomServerMapSize", &S::launchCentreSize},
                                   {"leader_territory_rang", &S::leaderRange},
                                   {"heroactivitycrosslevel", &S::kuafuKillLvLimit},
                                   {"crossfight_bugreport", &S::killReportOpen},
                                   {"resource_station", &S::resourceStation},
                                   {"cross_open", &S::crossOpen}};
    fillRecord(switches, fields, *config);
    launchCentre().kingdom = config->getInt("kingdomServerId", launchCentre().kingdom);
    const Dictionary* territories = config->getDictionary("territory_version_switch");  // the first versions that have them
    const std::string version = territories ? territories->getString(data().platform == "android" ? "k1" : "k2") : "";
    // A missing or empty version turns territories off, rather than keeping the earlier value.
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

// A width of -1 means the whole world, and the given height is then ignored. In a grid 10 wide,
// index 25 is (4, 2): 24 % 10 and 24 / 10. An index outside the grid gives (1, 1), which is also a
// real point, so check the index beforehand if that matters.
Vec2 WorldController::getPointByIndexNew(int index, int width, int height) {
    if (width == -1) width = height = worldGrid::kSide;
    return index < 1 || index > width * height ? Vec2(1, 1) : Vec2(float((index - 1) % width), float((index - 1) / width));
}

// The reverse: (4, 2) in a grid 10 wide is 4 + 1 + 20 = 25. Fractions are cut off, so (4.7, 2.3)
// gives 25 too, but x = 9.5 is already outside and gives 0.
int WorldController::getIndexByPoint(Vec2 point, int width, int height) {
    if (width == -1) width = height = worldGrid::kSide;
    const bool isInside = point.x >= 0 && point.y >= 0 && point.x <= float(width - 1) && point.y <= float(height - 1);
    return isInside ? int(point.x) + 1 + int(point.y) * width : 0;
}

// 0 is the tile itself, and 1 to 8 go once around it; another number counts as 0.
Vec2 WorldController::getChangePointByTypeNum(int number) {
    constexpr Vec2 ring[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};
    return ring[number >= 0 && number < 9 ? number : 0];
}

bool WorldController::isFourGrid(WorldCityType type) {
    return isOneOf(type, {kCityTile, kRuinTile, kTrebuchetTile, kTerritoryTile, kTerritoryMineTile, kVirtualPlayerTile});
}

// A negative city point becomes 0, which getSelfPoint takes for no city and answers with (-1, -1).
int WorldController::getSelfCityIndex() const { return std::max(0, data().cityPoint); }
Vec2 WorldController::getSelfPoint() const { return getSelfCityIndex() ? getPointByIndex(getSelfCityIndex()) : Vec2(-1, -1); }

MapType WorldController::getMapTypeByDefault() const { return data().serverType == kCrossMap ? kCrossMap : kNormalMap; }

bool WorldController::isInWorldScene() const { return sceneSwitch().currentSceneId == kWorldScene; }

bool WorldController::getCastleSkinSwitch() const { return UserDefault::getInstance().getBoolForKey("WORLD_CASTLE_SKIN_ON", true); }
void WorldController::setCastleSkinSwitch(bool on) {
    UserDefault::getInstance().setBoolForKey("WORLD_CASTLE_SKIN_ON", on);
    // Written out at once, so the choice isn't lost if the app ends abruptly.
    UserDefault::getInstance().flush();
}

// --- tiles

WorldCityInfo* WorldController::getWorldCityInfo(int index) { return findIn(tiles, index); }

// The tiles are stored by index alone, and the same index exists in other kingdoms. The kingdom is
// therefore compared, or a stranger's tile could be taken for this one.
WorldCityInfo* WorldController::getWorldCityInfo(const worldGrid::Place& place) {
    WorldCityInfo* tile = getWorldCityInfo(place.index);
    return tile && tile->serverId == place.kingdom ? tile : nullptr;
}

// Given only an index, a loaded tile of whichever kingdom will do; the current kingdom is used
// just for the land made up in its absence.
WorldCityInfo WorldController::tileOrLand(int index) {
    const WorldCityInfo* known = getWorldCityInfo(index);
    return known ? *known : tileOrLand(worldGrid::Place{getCurrentServerId(), index});
}

// The answer is a copy, and made-up land isn't entered in `tiles`, so asking never makes a tile
// count as loaded.
WorldCityInfo WorldController::tileOrLand(const worldGrid::Place& place) {
    if (const WorldCityInfo* known = getWorldCityInfo(place)) return *known;
    WorldCityInfo land;
    land.setInfo(place.index, place.kingdom);
    return land;
}

void WorldController::clearCityInfo() {
    // Pointers that getWorldCityInfo gave out are invalid from here on.
    tiles.clear();
    ++m_cityInfoVersion;
}

bool WorldController::isCityCanSettle(int index) {
    // All tiles of the footprint of size 2 must be free. Each is tested for lying inside the world
    // before its index is taken, so a city can't hang over the edge.
    return worldGrid::isIndex(index) && std::ranges::all_of(worldGrid::footprint(tileOf(index), 2), [this](worldGrid::Tile tile) {
               return worldGrid::isInside(tile) && tileOrLand(worldGrid::indexOf(tile)).isFreeLand();
           });
}

bool WorldController::isInFresherForbidenArea(int index) const {
    return worldGrid::isBarredToNewcomers(tileOf(index), data().worldConfig.resKeyLevel);
}

bool WorldController::isOurs(const WorldCityInfo::Hold& hold) const {
    // In an alliance the alliance's hold decides, so a fellow member's counts as ours; without
    // one, only the player's own does.
    return player().isInAlliance() ? hold.allianceId == player().allianceId : hold.ownerUid == player().uid;
}

void WorldController::changeScoutStateByName(const std::string& ownerName) {
    const PlayerTileInfo* owner = findPlayerTile(ownerName);
    if (!owner) return;
    // Redraws the city only if its tile is loaded and the map is shown; otherwise there is nothing
    // to draw.
    if (WorldCityInfo* tile = getWorldCityInfo(owner->cityIndex); tile && WorldMap::shown()) WorldMap::shown()->createCity(*tile);
}

bool WorldController::Range::contains(int index) const {
    const auto [x, y] = tileOf(index);
    return x >= minX && x <= maxX && y >= minY && y <= maxY;
}

void WorldController::initAleaderRangData(int index) {
    const auto [x, y] = tileOf(index);
    const int reach = switches.leaderRange;
    // The tile is the middle: a reach of 3 around x = 10 gives 7 to 13, seven tiles, as both ends
    // count.
    m_leaderRange = worldGrid::isIndex(index) ? Range{x - reach, x + reach, y - reach, y + reach} : Range{};
}

void WorldController::initResBuildingRangData(int index, int size) {
    const auto [x, y] = tileOf(index);
    // For a size of 4 at x = 10 this is 8 to 11, both included: the upper end is one less, because
    // the tile itself belongs to the upper half.
    m_resBuildingRange = {x - size / 2, x + size / 2 - 1, y - size / 2, y + size / 2 - 1};
}

// --- wars

WorldActivityState WorldController::getKingActivityStateByType(WorldActivityType type) const {
    const auto found = worldActivities().find(type);
    return found == worldActivities().end() ? kNotOpened : found->second.stateAt(getTime());
}

void WorldController::updateWorldActivityTime(const Dictionary& activity) {
    // The member hides the free function of the same name, hence the leading :: in the call below.
    WorldActivityTimeInfo times;
    times.setData(activity);
    ::updateWorldActivityTime(WorldActivityType(activity.getInt("t")), times);
}

void WorldController::watchThrone() {
    const auto throne = worldActivities().find(kThroneActivity);
    // Leaves m_holdsNoticeBack as it is, so the silence lasts until there is a throne entry to
    // look at.
    if (throne == worldActivities().end()) return;
    const WorldActivityState state = throne->second.stateAt(getTime());
    if (throne->second.state != state) {
        // Stored before the notice and even when it is held back, so one change is announced once
        // at most.
        throne->second.state = state;
        if (!m_holdsNoticeBack) timers().showSystemNotice(state);
    }
    m_holdsNoticeBack = false;
}

// Needs all three: being in the target kingdom, the event open, and a main city of at least the
// level that readSwitches took from the server.
bool WorldController::canBattle_kill() const {
    return getCurrentServerId() == kuafuTargetServer && kuafuKillOpen == 1 && buildings().getMainCityLv() >= switches.kuafuKillLvLimit;
}

void WorldController::callMissMarchCmd(const std::string& marchUuid, int serverId) {
    (new WorldMissileMarch(marchUuid, serverId))->sendAndRelease();
}
