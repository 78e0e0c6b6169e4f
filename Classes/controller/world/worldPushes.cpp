// What the server tells of the world around the marches, and what the init data hold of it.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "WorldController.h"
#include "WorldMap.h"
#include "commands/world/PlaceCommands.h"
#include "controller/Features.h"
#include "controller/items/ToolController.h"
#include "controller/marches/EnemyInfoController.h"
#include "engine/scene/scheduler.h"
#include "records/alliance/AllianceInfo.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/world/notices.h"

namespace {

void refreshMap() {
    if (WorldMap::shown()) WorldMap::shown()->followNews();
}

bool isAboutShownState(const Dictionary& push) { return placeOfNews(push, "").kingdom == world().getCurrentServerId(); }

// One of the map's operations, while it shows what the news is about.
template <void (*act)(WorldMap& map, const Dictionary& params)> void onMap(Dictionary* params) {
    // The wrapper gives map operations the form that the table of pushes needs. News is dropped
    // when no map is shown or when it concerns a kingdom other than the current one, so the
    // operations themselves need not test for either.
    if (WorldMap::shown() && isAboutShownState(*params)) act(*WorldMap::shown(), *params);
}

void onAllianceChanged(WorldMap& map, const Dictionary& params) {
    // News without a pointId is passed on with (-1, -1) in place of a tile.
    map.followNews(params.has("pointId") ? WorldController::getPointByIndex(params.getInt("pointId")) : Vec2(-1, -1));
    postNotification("worldAllianceRefresh");
}

void onTileChanged(WorldMap& map, const Dictionary& params) {
    // Both keys are needed; with one of them missing the push has no effect.
    if (params.has("type") && params.has("pointId"))
        map.followNews(WorldController::getPointByIndex(params.getInt("pointId")), params.getInt("type"));
}

void onStateEnded(Dictionary* params) {
    // The tools expect the ended state under another key, so the id is put into a small dictionary
    // of its own. The map is refreshed after the states have been applied.
    Dictionary& ended = *Dictionary::create();
    ended.set("oldStatus", params->getInt("stateId"));
    tools().applyStates(ended);
    refreshMap();
}

// Three pushes share this function and differ in the key they carry and the end time they set,
// which the member pointer selects. The way leads from the tile to its owner's name and from there
// to the player's record; if either is unknown, nothing changes.
void setCityMark(const Dictionary& params, const char* key, double PlayerTileInfo::* end) {
    WorldCityInfo* tile = world().getWorldCityInfo(placeOfNews(params, "i"));
    PlayerTileInfo* owner = tile ? findPlayerTile(tile->ownerName) : nullptr;
    if (!owner) return;
    // The push counts in seconds and the record in milliseconds: 1700 is stored as 1700000.
    owner->*end = params.getDouble(key) * 1000;
    if (WorldMap::shown()) WorldMap::shown()->createCity(*tile);
    postNotification(notice::mapChanged);  // its popup may be open
}

void onRuinTime(Dictionary* params) {
    // The time is stored as it comes, without the factor that setCityMark applies. A ruin whose
    // tile is not loaded is passed over.
    if (WorldCityInfo* tile = world().getWorldCityInfo(params->getInt("id"))) tile->windowEnd = params->getDouble("rt");
}

void onTeleport(Dictionary* params) {
    // Index, type and owner's name are all required; otherwise neither records nor map are
    // touched.
    if (!params->has("i") || !params->has("t") || !params->has("o")) return;
    const int index = params->getInt("i"), type = params->getInt("t");
    const std::string name = params->getString("o");
    const bool isOwn = name == player().name;
    if (type == kCityTile) {
        // The subscript creates a record if this player had none. It is brought up to date even
        // when no map is shown or the news is of another kingdom, since the test for those comes
        // further down.
        PlayerTileInfo& owner = tileOwners().players[name];
        owner.protectEnd = params->getDouble("time");
        owner.fireEnd = 0;
        owner.cityIndex = index;
        owner.cityLevel = params->getInt("l");
        owner.recognize(name);
    }
    if (type == kCityTile && isOwn) {
        data().cityPoint = index;
        // A push that omits the value leaves the former one standing.
        data().cityDefValue = params->getInt("cityDefValue", data().cityDefValue);
        // A moved city no longer burns, so both fire times are cleared before listeners are told.
        data().cityFireTime = data().cityFireReceivedTime = 0;
        data().gridType = worldGrid::isInCentre(worldGrid::tileOf(index)) ? 0 : 2;
        postNotification(notice::cityFireChanged);
    }
    // The map comes last, so that whatever it draws is based on the records changed above.
    if (WorldMap::shown() && isAboutShownState(*params)) WorldMap::shown()->doTeleport(type, index, name);
}

void onCityFell() {
    // Zero stands for a city without a place; onTeleport sets the new index when the city is put
    // down again. The enemies are cleared before the notification, so its listeners find none.
    data().cityPoint = 0;
    data().cityFireTime = 0;
    enemyInfo().clearEnemies();
    postNotification(notice::cityFell);
}

// The answer comes from the switches that the init data set in worldInitRows.
bool hasTerritories() { return world().switches.hasTerritories; }

void onTerritoryPlaced(WorldMap& map, const Dictionary& params) {
    // The first argument is 1 for an area that is placed and 0 for one that is withdrawn. Here the
    // tile comes under "tid", in the push for a withdrawal under "pointId".
    if (hasTerritories()) map.doAllianceArea(1, params.getInt("tid"), params.getInt("type"));
}
void onTerritoryWithdrawn(WorldMap& map, const Dictionary& params) {
    if (!hasTerritories()) return;
    // The area's information is reset over its range first; the call after it is not given the
    // range.
    map.resetAAreaInfo(params.getInt("pointId"), params.getInt("range"));
    map.doAllianceArea(0, params.getInt("pointId"), params.getInt("type"));
}
void onMinePlaced(WorldMap& map, const Dictionary& params) {
    // Mines depend on their own switch, which must be exactly 2, and not on the one for
    // territories.
    if (world().switches.resourceStation == 2) map.doAllianceArea(1, params.getInt("tid"), params.getInt("type"));
}
void onResourceBuilding(WorldMap& map, const Dictionary& params) {
    map.doAddResTile(params.getInt("point"), params.getInt("type"), params.getInt("resType"));
}
void onTrebuchet(WorldMap& map, const Dictionary& params) { map.trebuchetAttack(params.getInt("pointId")); }

void onSiege(Dictionary* params) {
    // allianceInfo is read only for a member; others get an empty name.
    const std::string alliance = player().isInAlliance() ? player().allianceInfo->name : "";
    const int type = params->getInt("type");
    const std::string text = type == 1   ? lang("133044", alliance)
                             : type == 2 ? lang("133047", CCCommonUtils::getNameById(params->getString("id")))
                             : type == 3 ? lang("133048", alliance)
                                         : "";
    // A type other than 1 to 3 leaves the text empty and shows nothing. The hint's time is 59
    // seconds from now in milliseconds. The factor is written as a double because the stamp is an
    // int, and today's seconds times 1000 would overflow it.
    if (!text.empty()) CCCommonUtils::flySystemUpdateHint(data().getTimeStamp() * 1000. + 59000, true, text, 2, "");
}

void onWarTimes(Dictionary* params) {
    WorldActivityTimeInfo times;
    times.setData(*params);
    // The cast limits the assignment to the part that holds the times, so the rest of the entry
    // keeps its old state and the tick can notice the difference.
    static_cast<WorldActivityTimeInfo&>(worldActivities()[WorldActivityType(params->getInt("t"))]) =
        times;  // the tick tells of the new state
    refreshMap();
}

// What a march has cost in vain.
void onCostBack(Dictionary* params) {
    world().readStamina(*params);
    int& expeditions = player().discoveryRemainCount;
    // The reference is also the default, so a push without the key leaves the count unchanged.
    expeditions = params->getInt("discoveryRemainCount", expeditions);
}

// Each row ties a push to its handler. Handlers may take the parameters or do without them, which
// is why refreshMap can stand here directly, while those that need further arguments are wrapped
// in lambdas.
constexpr PushRow worldPushRows[] = {
    {"push.create.alliance.resource.point", onMap<onResourceBuilding>},
    {"push.kingdom.peace", [] { tell("visits_over"); }},
    {"push.kingdom.sent.home", [](Dictionary* params) { logInAfterMove(*params); }},
    {"push.kingdom.trebuchet.att", onMap<onTrebuchet>},
    {"push.kingdom.war.time", onWarTimes},
    {"push.world.remove.status", onStateEnded},
    {"push.monster.attack", onSiege},
    {"push.stamina.rollback", onCostBack},
    {"push.territory.cancel", onMap<onTerritoryWithdrawn>},
    {"push.territory.create", onMap<onTerritoryPlaced>},
    {"push.territory.resource.cancel", [] {}},
    {"push.territory.resource.create", onMap<onMinePlaced>},
    {"push.world.al.flush", onMap<onAllianceChanged>},
    {"push.world.explore", [](Dictionary* params) { world().addMonsetResearchInfo(*params, true); }},
    {"push.world.get", [](Dictionary* params) { setCityMark(*params, "pt", &PlayerTileInfo::protectEnd); }},
    {"push.world.get.fireworks", [](Dictionary* params) { setCityMark(*params, "fireworks", &PlayerTileInfo::fireworksEnd); }},
    {"push.world.mv", onTeleport},
    {"push.world.relic.finish", refreshMap},
    {"push.world.relic.reset.time", onRuinTime},
    {"push.world.resource.prt", [](Dictionary* params) { setCityMark(*params, "pt_resource", &PlayerTileInfo::resourceProtectEnd); }},
    {"push.world.user.crash", onCityFell},
    {"push.worldpoint.update", onMap<onTileChanged>},
    {"world.refresh", refreshMap},
};

// Marches need the player's kingdom and a place among the queues, so they are read after both.
void readWorld(Ref*, Dictionary* init) {
    const Dictionary* section = init->getDictionary("world");
    // Without a world section the map is not entered and marches, stamina and enemies stay as they
    // are.
    if (!section) return;
    world().enterMap();
    // The controller's time is set before the marches are handed over, as they carry start and end
    // times that are measured against it.
    world().resetTime(data().getMarchTime());
    world().doWhenBackToGame(section->getArray("m"), false);
    world().readStamina(*section);
    enemyInfo().initEnemyData(*section);
}

constexpr InitRow worldInitRows[] = {
    {10, "lord", [](Ref* lord, Dictionary*) { world().pveLevel = CCCommonUtils::castDict(lord)->getInt("pveLevel"); }},
    {20, "", [](Ref*, Dictionary* init) { world().readSwitches(*init); }},
    {30, "world", readWorld},
    {45, "", [](Ref*, Dictionary*) { (new WorldActivityGetCommand)->sendAndRelease(); }},
};

}

void registerWorldData() {
    features::add(worldPushRows);
    features::add(worldInitRows);
    // The controller comes and goes with the player.
    static Ref* const clock = new Ref;
    // The static Ref serves as the target under which the update is scheduled. As world() is
    // called at each tick, the update reaches the controller of that moment.
    Scheduler::getInstance().scheduleUpdate(clock, 0, [](float seconds) { world().update(seconds); });
}
