// What is told of an alliance's buildings: on the map, in its windows and in the war list.
#include "territory.h"
#include "territoryStore.h"
#include <cmath>

namespace server::territories {

static Dictionary* describeOccupier(const Site& site) {
    const March* holder = isHeldByEnemies(site) ? holderOf(site) : nullptr;
    if (!holder) return nullptr;
    const Player& lord = *lookAt(holder->owner);
    return wireOf({{"uid", lord.uid},
                   {"name", lord.name()},
                   {"allianceId", allianceIdOf(lord)},
                   {"abbr", allianceTagOf(lord)},
                   {"pic", lord.section("user").getString("pic")},
                   {"team", site.marches.size() > 1}});
}

double stageEnd(const Building& building, const std::string& id) {
    const double left = secondsLeft(defenceOf(building, id), building.since);
    return left > 0 ? inMilliseconds(building.since + std::ceil(left)) : 0;
}

Dictionary* describeState(const Site& site) {
    const Key key(site.subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    Dictionary* state = wireOf({{"stat", building.stage},
                                {"curDef", int(building.points)},
                                {"maxDef", mostOf(building, key.id)},
                                {"level", building.level},
                                {"startTime", building.since * 1000},
                                {"updateTime", stageEnd(building, key.id)},
                                {"apst", int(isPlundered(site))}});
    state->set("buildingSpd", building.speed / 1000);
    if (Dictionary* occupier = describeOccupier(site)) state->setObject(occupier, "owner");
    return state;
}

void tellBuilding(const Site& site) {
    const Key key(site.subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    const auto describeNews = [&] {
        return merged(describeState(site), wireOf({{"pointId", site.place.index}, {"serverId", site.place.kingdom}}));
    };
    std::set<Id> hearers;
    for (const Id& address : watchersOf(site.place)) hearers.insert(address);
    for (const March* march : marchesAt(site)) {
        March& staying = editMarch(march->uuid);
        if (!staying.more) staying.more = Dictionary::create();
        setAll(*staying.more,
               {{"territoryStartTime", building.since * 1000},
                {"territoryUpdateTime", stageEnd(building, key.id)},
                {"territoryStat", building.stage},
                {"territoryLevel", building.level}});
        tell(march->owner, "push.territory.update", merged(describeNews(), wireOf("uuid", march->uuid)));
        hearers.erase(march->owner);
    }
    tell(std::vector(hearers.begin(), hearers.end()), "push.territory.update", describeNews());
    tellWarCountOf(key.alliance);
}

void tellEffects(const Id& uid) {
    const Alliance* alliance = findAlliance(uid);
    if (!alliance) return;
    // Not only looked at: whoever is away gathers at another speed from now on.
    for (const Id& member : alliance->uids()) tell(member, "push.territory.status.update", territoryNews(lord(member)));
}

void tellNeighbours(const Building& building, const std::string& id) {
    if (!isMain(recordOf(id))) return;
    for (const Site* site : sitesAround(building.place, rangeOf(id) / 2))
        if (site->type == kCityTile && isOnline(site->subject))
            tell(site->subject, "push.territory.status.update", territoryNews(*lookAt(site->subject)));
}

// --- on the map

void describeBuilding(const Site& site, Dictionary& tile) {
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!alliance || !building) return;
    const Dictionary* occupier = describeOccupier(site);
    for (const char* name : {"o", "ai", "asn", "afn", "aic"})
        if (!occupier) tile.removeObjectForKey(name);
    if (occupier) setAll(tile, "oid", occupier->getString("uid"));
    const double end = stageEnd(*building, key.id);
    setAll(tile,
           {{"tuid", site.subject},
            {"taid", alliance->uid},
            {"tname", alliance->name},
            {"tabbr", alliance->tag},
            {"ticon", alliance->flag},
            {"tlv", building->level},
            {"tnickname", building->name},
            {"tstat", building->stage},
            {"tdef", int(building->points)},
            {"tdefmax", mostOf(*building, key.id)},
            {"tstime", std::floor(building->since)},
            {"tutime", std::floor(end / 1000)},
            {"trange", rangeOf(key.id)},
            {"tcount", numberOf(key.id)},
            {"tItemId", key.id},
            {"apst", int(isPlundered(site))},
            {"tactive", int(building->level > 0)}});
}

void detailForPopup(const Site& site, Player&, Dictionary& reply) {
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!alliance || !building) return;
    merged(&reply, describeState(site));
    Dictionary* territory = wireOf({{"allianceAbbr", alliance->tag}, {"allianceId", alliance->uid}, {"level", building->level}});
    if (!building->name.empty()) territory->set("name", building->name);
    if (Dictionary* occupier = describeOccupier(site)) territory->setObject(occupier, "owner");
    const long long soldiers = soldiersAt(site);
    setAll(reply, {{"maxSoldier", soldiers + roomAt(site)}, {"alreadySoldier", soldiers}, {"territory", territory}});
}

// --- in the alliance

// By which an officer names them, also before they are unlocked.
void describeTerritory(const Alliance& alliance, const Player&, Dictionary& wire) {
    Array* list = Array::create();
    for (const std::string& id : buildingIds()) {
        if (recordOf(id).getInt("type") != kTerritoryTile) continue;
        const Building* building = buildingOf(alliance.uid, id);
        list->addObject(wireOf(
            {{"uid", Key(alliance.uid, id).text()}, {"count", numberOf(id)}, {"tItemId", id}, {"name", building ? building->name : ""}}));
    }
    wire.setObject(list, "territory");
}

void describeTerritoryPlaces(const Alliance& alliance, Dictionary& reply) {
    Array* list = Array::create();
    for (auto& [id, building] : territoryOf(alliance.uid).buildings)
        if (building.place.index) list->addObject(wireOf("pointId", building.place.index));
    reply.setObject(list, "territoryPointId");
}

}  // namespace server::territories

namespace server {

using namespace territories;

void describeContest(const Site& site, Dictionary& war) {
    const Key key(site.subject);
    const Building* building = buildingOf(key.alliance, key.id);
    const Alliance* alliance = findAlliance(key.alliance);
    if (!building || !alliance) return;
    Dictionary* territory = wireOf({{"tItemId", key.id},
                                    {"stat", building->stage},
                                    {"allianceAbbr", alliance->tag},
                                    {"updateTime", stageEnd(*building, key.id)},
                                    {"level", building->level}});
    if (!building->name.empty()) territory->set("name", building->name);
    setAll(war, {{"territoryFight", "true"}, {"territory", territory}});
    if (!isHeldByEnemies(site))
        for (const char* name : {"targetUid", "targetName", "targetPic", "targetAAbbr", "targetAName", "targetAIcon"})
            war.removeObjectForKey(name);
}

void listFallingBuildings(const Alliance& alliance, const Player& viewer, Array& list) {
    const auto add = [&](const Site& site) {
        const March& holder = *holderOf(site);
        Dictionary* war = describeWar(holder, viewer);
        setAll(*war, {{"mySide", int(areFriends(holder.owner, viewer.uid))}, {"marchTime", 0}});
        for (const char* name : {"teamId", "targetUid", "targetName"}) war->removeObjectForKey(name);
        list.addObject(war);
    };
    for (auto& [id, building] : territoryOf(alliance.uid).buildings)
        if (building.stage == kTornDown && building.place.index)
            if (const Site* site = siteAt(building.place); site && holderOf(*site)) add(*site);
    for (const Id& member : alliance.uids())
        for (const March* march : marchesOf(member))
            if (const Site* site = march->state == kMarchStaying ? siteAt(march->target) : nullptr;
                site && isBuilding(*site) && holderOf(*site) == march && isHeldByEnemies(*site))
                add(*site);
}

Dictionary* emptyBuilding(const Site& site) {
    if (!isBuilding(site) || holderOf(site)) return nullptr;
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!alliance || !building) return nullptr;
    return wireOf({{"noDef", 1},
                   {"tItemId", key.id},
                   {"level", building->level},
                   {"name", building->name},
                   {"abbr", alliance->tag},
                   {"pointId", site.place.index}});
}

Dictionary* territoryNews(const Player& lord) {
    Array* list = Array::create();
    for (auto& [id, building] : territoryOf(allianceIdOf(lord)).buildings)
        if (building.level > 0 && building.stage != kTornDown && id != kStation)
            list->addObject(wireOf({{"itemId", id}, {"isPositive", 1}, {"level", building.level}}));
    return wireOf({{"territory_status", list},
                   {"territory_positive_effect", int(list->count() > 0)},
                   {"territory_negative_effect", int(fasterFire(lord) > 0)}});
}

}  // namespace server
