// An alliance's buildings on the map: what unlocks them, how troops build, guard and tear them down, and what they do.
#include "territoryStore.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/core/effectIds.h"
#include "server/allianceservices/allianceservices.h"
#include "server/items/states.h"
#include "server/rewards.h"
#include "territory.h"
#include <cmath>

namespace server::territories {

constexpr const char *kStep = "territory.step", *kRankTooLow = "115286";
constexpr double kRestSeconds = 3600, kPlunderSeconds = 600, kPlunderShare = 0.05;
constexpr int kPlunderers = 3000;

const Dictionary& recordOf(const std::string& id) { return *configRecord(id); }
static std::vector<std::string> buildingIds() { return configGroup("territory")->allKeys(); }

const Territory& territoryOf(const Id& alliance) {
    static const Territory none;
    const Territory* territory = read(kTerritories, alliance);
    return territory ? *territory : none;
}

const Building* buildingOf(const Id& alliance, const std::string& id) { return findIn(territoryOf(alliance).buildings, id); }

static bool isBuilding(const Site& site) {
    return isOneOf(site.type, {kTerritoryTile, kAllianceResourceTile}) && site.subject.find('/') != std::string::npos;
}

Building& change(const Key& key) { return edit(kTerritories, key.alliance).buildings[key.id]; }
int mostOf(const Building& building, const std::string& id) { return recordOf(id).getInt("defence") * std::max(1, building.goal); }

static Defence defenceOf(const Building& building, const std::string& id) {
    return {building.stage, building.points, double(mostOf(building, id)), building.speed, building.since};
}

static bool areOwners(const Site& site, const Id& uid) {
    Player* lord = lookAt(uid);
    return lord && allianceIdOf(*lord) == Key(site.subject).alliance;
}

static bool isHeldByEnemies(const Site& site) { return holderOf(site) && !areOwners(site, holderOf(site)->owner); }

static long long soldiersAt(const Site& site) {
    long long sum = 0;
    for (const March* march : marchesAt(site)) sum += sizeOf(march->troops);
    return sum;
}

static bool isPlundered(const Site& site) { return isHeldByEnemies(site) && soldiersAt(site) >= kPlunderers; }

static long long garrisonOf(const Building& building, const std::string& id) {
    return (long long)recordOf(id).getInt("garrison") * std::max(1, building.level);
}

static int placesAt(const Site& site) {
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    if (!isMain(recordOf(key.id)) || !alliance) return 1;
    return switchOf("world_alliancewar", "k2") + int(effect(*lookAt(alliance->leader()), effectIds::kRallySize));
}

// --- telling

static Dictionary* describeOccupier(const Site& site) {
    const March* holder = isHeldByEnemies(site) ? holderOf(site) : nullptr;
    if (!holder) return nullptr;
    Player& lord = *lookAt(holder->owner);
    return wireOf("uid", lord.uid, "name", lord.name(), "allianceId", allianceIdOf(lord), "abbr", allianceTagOf(lord), "pic",
                  lord.section("user").getString("pic"), "team", site.marches.size() > 1);
}

static double stageEnd(const Building& building, const std::string& id) {
    const double left = secondsLeft(defenceOf(building, id), building.since);
    return left > 0 ? inMilliseconds(building.since + std::ceil(left)) : 0;
}

static Dictionary* describeState(const Site& site) {
    const Key key(site.subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    Dictionary* state =
        wireOf("stat", building.stage, "curDef", int(building.points), "maxDef", mostOf(building, key.id), "level", building.level,
               "startTime", building.since * 1000, "updateTime", stageEnd(building, key.id), "apst", int(isPlundered(site)));
    state->set("buildingSpd", building.speed / 1000);
    if (Dictionary* occupier = describeOccupier(site)) state->setObject(occupier, "owner");
    return state;
}

static void tellBuilding(const Site& site) {
    const Key key(site.subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    std::set<Id> hearers;
    for (const Id& address : watchersOf(site.place)) hearers.insert(address);
    for (const March* march : marchesAt(site)) {
        March& staying = editMarch(march->uuid);
        if (!staying.more) staying.more = Dictionary::create();
        setAll(*staying.more, "territoryStartTime", building.since * 1000, "territoryUpdateTime", stageEnd(building, key.id),
               "territoryStat", building.stage, "territoryLevel", building.level);
        Dictionary* own = merged(describeState(site), wireOf("pointId", site.place.index));
        tell(march->owner, "push.territory.update", merged(own, wireOf("uuid", march->uuid)));
        hearers.erase(march->owner);
    }
    tell(std::vector(hearers.begin(), hearers.end()), "push.territory.update",
         merged(describeState(site), wireOf("pointId", site.place.index)));
    tellWarCountOf(key.alliance);
}

void tellEffects(const Id& uid) {
    const Alliance* alliance = findAlliance(uid);
    if (!alliance) return;
    for (const Id& member : alliance->uids())
        if (isOnline(member)) tell(member, "push.territory.status.update", territoryNews(*lookAt(member)));
}

static int rangeOf(const std::string& id) { return recordOf(id).getInt("range"); }

// The square of its land; of an even side the middle lies between four tiles.
static bool isWithin(Tile tile, Tile middle, int range) {
    const int x = tile.x - middle.x + range / 2, y = tile.y - middle.y + range / 2;
    return x >= 0 && y >= 0 && x < range && y < range;
}

bool covers(const Building& building, const std::string& id, Place place) {
    return building.place.index && building.place.kingdom == place.kingdom && isWithin(place.tile(), building.place.tile(), rangeOf(id));
}

struct Land {
    Id alliance;
    std::string id;
    Tile middle;
    int range;
    double placed;
};

static std::vector<Land> landsNear(Place centre, int reach) {
    std::vector<Land> lands;
    for (const Id& alliance : idsOf(kTerritories))
        for (auto& [id, building] : territoryOf(alliance).buildings)
            if (building.place.index && building.place.kingdom == centre.kingdom)
                if (const int range = rangeOf(id); worldGrid::stepsBetween(building.place.tile(), centre.tile()) <= reach + range)
                    lands.push_back({alliance, id, building.place.tile(), range, building.placed});
    return lands;
}

// Where ranges overlap, the oldest has the land. Null: nobody has.
static const Land* oldestOver(const std::vector<Land>& lands, Tile tile) {
    const Land* oldest = nullptr;
    for (const Land& land : lands)
        if (isWithin(tile, land.middle, land.range) && (!oldest || land.placed < oldest->placed)) oldest = &land;
    return oldest;
}

static void tellNeighbours(const Building& building, const std::string& id) {
    if (!isMain(recordOf(id))) return;
    for (const Site* site : sitesAround(building.place, rangeOf(id) / 2))
        if (site->type == kCityTile && isOnline(site->subject))
            tell(site->subject, "push.territory.status.update", territoryNews(*lookAt(site->subject)));
}

// --- a building's life

static void planStepOf(const Site& site) {
    const Key key(site.subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    double next = secondsLeft(defenceOf(building, key.id), turnTime());
    next = next > 0 ? turnTime() + next : 0;
    if (isPlundered(site)) {
        const double raid = building.since + kPlunderSeconds * (std::floor((turnTime() - building.since) / kPlunderSeconds + 1e-6) + 1);
        next = next > 0 ? std::min(next, raid) : raid;
    }
    if (next > 0) at(next, kStep, wireOf("building", key.text()), "territory." + key.text());
    else cancel("territory." + key.text());
}

static void review(const Id& alliance);

// After each change of its troops, its level or its goal.
void followChange(const Site& site) {
    const Key key(site.subject);
    Building& building = change(key);
    const bool wasWorking = building.level > 0 && building.stage != kTornDown;
    const int before = building.level;
    building.points = defenceAt(defenceOf(building, key.id), turnTime());
    building.since = turnTime();
    const long long soldiers = soldiersAt(site);
    const bool isFull = building.points >= mostOf(building, key.id) - 1e-6;
    if (isFull && !isHeldByEnemies(site)) building.level = building.goal, building.points = mostOf(building, key.id);
    const bool rises = building.goal > building.level;
    building.stage = isHeldByEnemies(site) ? kTornDown
                     : isFull              ? (soldiers ? kGuarded : kUnguarded)
                     : rises               ? (soldiers ? kBuilding : kHalted)
                                           : (soldiers ? kRepairing : kDamaged);
    building.speed = isOneOf(building.stage, {kBuilding, kRepairing, kTornDown}) ? double(soldiers) / 1000 : 0;
    planStepOf(site);
    tellBuilding(site);
    if (before != building.level || wasWorking != (building.level > 0 && building.stage != kTornDown)) {
        tellEffects(key.alliance);
        tellNeighbours(building, key.id);
    }
    if (before != building.level) review(key.alliance);
}

// It falls, or is given up: what was unlocked stays so.
static void clearAway(const Site& fallen) {
    const Site site = fallen;
    const Key key(site.subject);
    Building& building = change(key);
    const Building old = building;
    cancel("territory." + key.text());
    building = Building{.isUnlocked = true, .name = old.name};
    if (!isMain(recordOf(key.id))) building.rests = turnTime() + kRestSeconds;
    editSite(site.place)->subject = "";  // nothing more follows from those who leave
    for (const Id& uuid : site.marches) turnHome(editMarch(uuid), Turn::recalled);
    const std::vector<Id> watchers = watchersOf(site.place);
    removeSite(site.place);
    tell(watchers, "push.territory.cancel", wireOf("pointId", site.place.index, "range", rangeOf(key.id), "type", site.type));
    tellTileChanged(site.place);
    tellEffects(key.alliance);
    tellNeighbours(old, key.id);
    tellWarCountOf(key.alliance);
}

static void plunderStock(const Site& site) {
    Territory& territory = edit(kTerritories, Key(site.subject).alliance);
    const int stones = int(territory.stones * kPlunderShare);
    if (stones <= 0) return;
    territory.stones -= stones;
    giveAndTell(lord(holderOf(site)->owner), {Reward::item(itemIds::kBuildingStone, stones)});
}

static void stepBuilding(const Dictionary& args, double now) {
    const Key key(args.getString("building"));
    const Building* building = buildingOf(key.alliance, key.id);
    const Site* site = building ? editSite(building->place) : nullptr;
    if (!site || site->subject != key.text()) return;
    const bool isGone = building->stage == kTornDown && defenceAt(defenceOf(*building, key.id), now) <= 1e-6;
    const double periods = (now - building->since) / kPlunderSeconds;
    if (isPlundered(*site) && periods >= 1 - 1e-6 && std::abs(periods - std::round(periods)) < 1e-4) plunderStock(*site);
    if (isGone) clearAway(*site);
    else if (building->stage == kTornDown) planStepOf(*site);
    else followChange(*site);
}

// --- unlocking. No request does it: it happens when all is there.

static bool hasAll(const Alliance& alliance, const std::string& id, int level) {
    const Building* building = buildingOf(alliance.uid, id);
    return std::ranges::all_of(needsOf(recordOf(id), level), [&](const Need& need) {
        if (need.kind == Need::kMembers) return (long long)alliance.members.size() >= need.amount;
        if (need.kind == Need::kPower) return powerOf(alliance) >= need.amount;
        if (need.kind == Need::kScience) return scienceLevelsOf(alliance) >= need.amount;
        const auto given = building ? building->given.find(need.what) : std::map<int, int>::const_iterator();
        return building && given != building->given.end() && given->second >= need.amount;
    });
}

static void review(const Id& uid) {
    const Alliance* alliance = findAlliance(uid);
    if (!alliance) return;
    const Building* main = buildingOf(uid, kMain);
    for (const std::string& id : buildingIds()) {
        const Dictionary& record = recordOf(id);
        const Building* building = buildingOf(uid, id);
        if (!building || !building->isUnlocked) {
            if ((main ? main->level : 0) < neededMainLevel(record) || !hasAll(*alliance, id, 1)) continue;
            Building& unlocked = change({uid, id});
            unlocked.isUnlocked = true;
            unlocked.given.clear();
        } else if (building->place.index && isWhole(building->stage) && building->goal < territoryRules::highestLevel(record) &&
                   isMain(record) && hasAll(*alliance, id, building->goal + 1)) {
            Building& rising = change({uid, id});
            rising.goal = rising.level + 1;
            rising.given.clear();
            rising.points = recordOf(id).getInt("defence") * rising.level, rising.stage = kHalted, rising.since = turnTime();
            followChange(*siteAt(rising.place));
        }
    }
}

// --- marches to a building

static bool hasRoom(const Site& site, long long soldiers) {
    const Key key(site.subject);
    return int(site.marches.size()) < placesAt(site) &&
           soldiersAt(site) + soldiers <= garrisonOf(*buildingOf(key.alliance, key.id), key.id);
}

static const char* checkBuilding(Departure& departure) {
    const Site& site = *departure.site;
    const March* holder = holderOf(site);
    if (departure.march.method == kHuntMarch) return kTargetGone;
    const bool isOurs = areOwners(site, departure.lord.uid), areFriendsThere = holder && areFriends(holder->owner, departure.lord.uid);
    departure.endsShield = !isOurs || (holder && !areFriendsThere);
    if (departure.march.method == kRallyMarch && (isOurs ? !isHeldByEnemies(site) : areFriendsThere)) return "march_target_friend";
    if ((isOurs && !isHeldByEnemies(site)) || areFriendsThere)
        return hasRoom(site, sizeOf(departure.march.troops)) || !departure.params.has("soldiers") ? nullptr : "115403";
    return nullptr;
}

static void arriveAtBuilding(March& march, Site& site) {
    const Place place = site.place;
    const std::string subject = site.subject;
    const March* holder = holderOf(site);
    Dictionary* news = Dictionary::create();
    if (holder && !areFriends(holder->owner, march.owner)) {
        const bool hasWon = takeSite(march, site, *news);
        if (!hasWon) {
            if (const Site* still = siteAt(place); still && still->subject == subject) followChange(*still);
            return;
        }
    } else if ((holder || areOwners(site, march.owner)) && !hasRoom(site, sizeOf(march.troops))) return turnRound(march);
    Site* taken = editSite(place);
    if (!taken || taken->subject != subject) return turnRound(march);
    stayAt(march, *taken, news);
    followChange(*taken);
}

static void describeBuilding(const Site& site, Dictionary& tile) {
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!alliance || !building) return;
    const Dictionary* occupier = describeOccupier(site);
    for (const char* name : {"o", "ai", "asn", "afn", "aic"})
        if (!occupier) tile.removeObjectForKey(name);
    if (occupier) setAll(tile, "oid", occupier->getString("uid"));
    const double end = stageEnd(*building, key.id);
    setAll(tile, "tuid", site.subject, "taid", alliance->uid, "tname", alliance->name, "tabbr", alliance->tag, "ticon", alliance->flag,
           "tlv", building->level, "tnickname", building->name, "tstat", building->stage, "tdef", int(building->points), "tdefmax",
           mostOf(*building, key.id), "tstime", std::floor(building->since), "tutime", std::floor(end / 1000), "trange", rangeOf(key.id),
           "tcount", numberOf(key.id), "tItemId", key.id, "apst", int(isPlundered(site)), "tactive", int(building->level > 0));
}

static void detailForPopup(const Site& site, Player&, Dictionary& reply) {
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!alliance || !building) return;
    merged(&reply, describeState(site));
    Dictionary* territory = wireOf("allianceAbbr", alliance->tag, "allianceId", alliance->uid, "level", building->level);
    if (!building->name.empty()) territory->set("name", building->name);
    if (Dictionary* occupier = describeOccupier(site)) territory->setObject(occupier, "owner");
    setAll(reply, "maxSoldier", garrisonOf(*building, key.id), "alreadySoldier", soldiersAt(site), "territory", territory);
}

static void leaveBuilding(March& march, Site& site) {
    if (march.more)
        for (const char* name : {"territoryStartTime", "territoryUpdateTime", "territoryStat", "territoryLevel"})
            march.more->removeObjectForKey(name);
    if (isBuilding(site)) followChange(site);
}

// --- requests

const char* whyNoOfficer(Player& lord, const std::string& id) {
    return !allianceOf(lord) ? kNoAlliance : allianceRankOf(lord) < recordOf(id).getInt("rank", kOfficerRank) ? kRankTooLow : nullptr;
}

Array* stockOf(const Id& alliance) {
    return Array::create({wireOf("itemId", itemIds::kBuildingStone, "count", territoryOf(alliance).stones)});
}

static Dictionary* listBuildings(const Alliance& alliance) {
    Array *buildings = Array::create(), *given = Array::create();
    for (const std::string& id : buildingIds()) {
        const Building* building = buildingOf(alliance.uid, id);
        if (!building) continue;
        for (auto [item, count] : building->given)
            given->addObject(wireOf("towerId", id, "itemId", std::to_string(item), "count", count, "level",
                                    building->isUnlocked ? building->level + 1 : 1, "allianceId", alliance.uid));
        if (!building->isUnlocked) continue;
        Dictionary* entry =
            wireOf("uid", Key(alliance.uid, id).text(), "tItemId", id, "type", recordOf(id).getInt("type"), "stat", building->stage,
                   "level", building->level, "curDef", int(defenceAt(defenceOf(*building, id), turnTime())), "pointId",
                   building->place.index, "cdTime", std::ceil(building->rests), "allianceAbbr", alliance.tag, "allianceName", alliance.name,
                   "effectStatus", int(building->stage == kTornDown));
        if (!building->name.empty()) entry->set("name", building->name);
        buildings->addObject(entry);
    }
    return wireOf("territory", buildings, "allianceItems", given, "warehouseItemList", stockOf(alliance.uid), "power", powerOf(alliance));
}

static Dictionary* tellTerritory(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    review(alliance->uid);
    return listBuildings(*alliance);
}

static const Site* buildingAt(Call& call, const char* key = "point") {
    const Site* site = siteAt({call.player.kingdom(), call.params.getInt(key)});
    return site && isBuilding(*site) ? site : nullptr;
}

static Dictionary* tellBuildingDetail(Call& call) {
    const Site* site = buildingAt(call);
    if (!site) return refusal(kNoBuilding);
    const Key key(site->subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    Dictionary* reply = describeState(*site);
    setAll(*reply, "point", site->place.index, "allianceId", key.alliance, "maxSoldier", garrisonOf(building, key.id), "alreadySoldier",
           soldiersAt(*site), "plunderIntervalTime", kPlunderSeconds, "plunderArmyNumLimit", kPlunderers);
    if (isPlundered(*site)) setAll(*reply, "plunderRefreshTime", (building.since + kPlunderSeconds) * 1000);
    if (!building.name.empty()) reply->set("name", building.name);
    Array* army = Array::create();
    const bool isFriend = holderOf(*site) && areFriends(holderOf(*site)->owner, call.player.uid);
    for (const March* march : marchesAt(*site)) {
        Dictionary* row = detailOf(*march);
        setAll(*row, "allianceId", allianceIdOf(*lookAt(march->owner)), "arrivalTime", march->stay.since, "startTime", march->start);
        if (!isFriend)
            for (const char* name : {"soldiers", "heroId", "heroLevel", "power", "totalTroops"}) row->removeObjectForKey(name);
        army->addObject(row);
    }
    reply->setObject(army, "army");
    return reply;
}

static Dictionary* answerGift(Player& lord, const Alliance& alliance) {
    review(alliance.uid);
    return merged(listBuildings(alliance), wireOf("itemLeftCnt", itemCount(lord, itemIds::kBuildingStone)));
}

static Dictionary* giveToStock(Call& call) {
    constexpr int kContribution = 10;
    const Alliance* alliance = allianceOf(call.player);
    const int count = call.params.getInt("count");
    if (!alliance) return refusal(kNoAlliance);
    if (call.params.getInt("itemId") != itemIds::kBuildingStone || count <= 0) return refusal(kOddRequest);
    if (count > kMostStones - territoryOf(alliance->uid).stones) return refusal("115450");
    if (const char* why = chargeItem(call.player, itemIds::kBuildingStone, count)) return refusal(why);
    edit(kTerritories, alliance->uid).stones += count;
    addContribution(call.player, *alliance, 0, count * kContribution);
    return merged(answerGift(call.player, *alliance), wireOf("accPoint", contributionOf(call.player), "point", contributionOf(call.player),
                                                             "alliancepoint", pointsOf(*alliance)));
}

static Dictionary* giveToBuilding(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    const std::string id = call.params.getString("towerId");
    const int count = call.params.getInt("count"), item = call.params.getInt("itemId");
    if (!alliance) return refusal(kNoAlliance);
    if (!configGroup("territory")->has(id) || item != itemIds::kBuildingStone || count <= 0) return refusal(kOddRequest);
    if (const char* why = whyNoOfficer(call.player, id)) return refusal(why);
    const Building* building = buildingOf(alliance->uid, id);
    const int level = building && building->isUnlocked ? building->goal + 1 : 1;
    if (building && building->isUnlocked && (!building->place.index || level > territoryRules::highestLevel(recordOf(id))))
        return refusal(kOddRequest);
    int missing = 0;
    for (const Need& need : needsOf(recordOf(id), level))
        if (need.kind == Need::kItem && need.what == item) missing += int(need.amount);
    if (building && building->given.contains(item)) missing -= building->given.at(item);
    if (count > missing) return refusal("territory_enough");
    if (count > territoryOf(alliance->uid).stones) return refusal("115461");
    Territory& territory = edit(kTerritories, alliance->uid);
    territory.stones -= count;
    territory.buildings[id].given[item] += count;
    territory.buildings[id].spent += count;
    return answerGift(call.player, *alliance);
}

static bool isClaimed(Place place) {
    for (const Id& alliance : idsOf(kTerritories))
        for (auto& [id, building] : territoryOf(alliance).buildings)
            if (covers(building, id, place)) return true;
    return false;
}

bool isOpenGround(Place place, int side) {
    return isFree(place, side) && !worldGrid::isInCentre(place.tile()) &&
           std::ranges::none_of(worldGrid::footprint(place.tile(), side),
                                [&](Tile tile) { return isClaimed({place.kingdom, worldGrid::indexOf(tile)}); });
}

void putBuilding(const Key& key, Place place) {
    const WorldCityType type = WorldCityType(recordOf(key.id).getInt("type"));
    Building& building = change(key);
    building.place = place, building.placed = turnTime();
    building.level = 0, building.goal = 1, building.points = 1, building.stage = kHalted, building.speed = 0, building.since = turnTime();
    putSite({place, type, key.text()});
}

static Dictionary* placeBuilding(Call& call) {
    const Key key(call.params.getString("uid"));
    const Alliance* alliance = allianceOf(call.player);
    const Place place{call.player.kingdom(), call.params.getInt("point")};
    Dictionary* reply = wireOf("point", place.index);
    if (!alliance || alliance->uid != key.alliance || !configGroup("territory")->has(key.id)) return merged(refusal(kNoBuilding), reply);
    if (const char* why = whyNoOfficer(call.player, key.id)) return merged(refusal(why), reply);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!building || !building->isUnlocked || building->place.index) return merged(refusal(kNoBuilding), reply);
    if (building->rests > call.now) return merged(refusal("115448"), reply);
    if (place.kingdom != alliance->kingdom || !isOpenGround(place, isMain(recordOf(key.id)) ? 3 : 2))
        return merged(refusal("march_place_taken"), reply);
    Price price;
    constexpr int resources[] = {Reward::kWood, Reward::kFood, Reward::kIron, Reward::kStone};
    for (const Need& need : placingPrice(recordOf(key.id))) price.resources[resources[need.what]] = need.amount;
    if (const char* why = charge(call.player, price)) return merged(refusal(why), reply);
    putBuilding(key, place);
    tell(watchersOf(place), "push.territory.create", wireOf("tid", place.index, "type", recordOf(key.id).getInt("type")));
    logAllianceEvent(alliance->uid, kTerritoryPlaced, {call.player.name(), recordOf(key.id).getString("type"), key.id});
    tellAllianceChanged(*alliance);
    return merged(merged(reply, amounts(call.player)), wireOf("remainGold", goldOf(call.player)));
}

static Dictionary* giveUpBuilding(Call& call) {
    const Site* site = buildingAt(call);
    Dictionary* reply = wireOf("pointId", call.params.getInt("point"));
    if (!site || !areOwners(*site, call.player.uid)) return merged(refusal(kNoBuilding), reply);
    const Key key(site->subject);
    if (const char* why = whyNoOfficer(call.player, key.id)) return merged(refusal(why), reply);
    const Building& building = *buildingOf(key.alliance, key.id);
    if (building.stage == kTornDown) return merged(refusal("territory_contested"), reply);
    const int back = int(building.spent * recordOf(key.id).getDouble("recycle"));
    clearAway(*site);
    edit(kTerritories, key.alliance).stones = std::min(kMostStones, territoryOf(key.alliance).stones + back);
    logAllianceEvent(key.alliance, kTerritoryGivenUp, {call.player.name(), recordOf(key.id).getString("type"), key.id});
    tellAllianceChanged(*findAlliance(key.alliance));
    return reply;
}

static Dictionary* renameBuildings(Call& call) {
    constexpr std::pair<const char*, const char*> keys[] = {
        {"nameOne", "uidOne"}, {"nameTwo", "uidTwo"}, {"nameThree", "uidThree"}, {"nameFour", "uidFour"}, {"nameFive", "uidFive"}};
    constexpr size_t kLongest = 30;
    const Alliance* alliance = allianceOf(call.player);
    if (const char* why = whyNoOfficer(call.player, kMain)) return refusal(why);
    std::vector<std::pair<Key, std::string>> renamed;
    for (auto [nameKey, uidKey] : keys) {
        const std::string name = call.params.getString(nameKey), uid = call.params.getString(uidKey);
        if (uid.empty() || name.empty()) continue;
        const Key key(uid);
        if (key.alliance != alliance->uid || !buildingOf(key.alliance, key.id) || name.size() > kLongest) return refusal(kNoBuilding);
        renamed.push_back({key, name});
    }
    for (auto& [key, name] : renamed) {
        Building& building = change(key);
        building.name = name;
        if (building.place.index) tellTileChanged(building.place);
    }
    tellAllianceChanged(*alliance);
    return Dictionary::create();
}

// --- members who leave, and what all are told

static void takeTroopsOut(Player& lord, const Alliance& alliance) {
    for (const March* march : marchesOf(lord.uid)) {
        const Site* site = march->state == kMarchStaying ? siteAt(march->target) : nullptr;
        const bool isOurs = site && (isBuilding(*site) || site->type == kTerritoryMineTile) && Key(site->subject).alliance == alliance.uid;
        if (isOurs) turnHome(editMarch(march->uuid), Turn::recalled);
    }
    tell(lord, "push.territory.status.update", territoryNews(lord));
}

static void dissolveTerritory(const Alliance& alliance) {
    for (auto& [id, building] : std::map(territoryOf(alliance.uid).buildings))
        if (const Site* site = building.place.index ? siteAt(building.place) : nullptr) clearAway(*site);
    for (const Place place : territoryOf(alliance.uid).tiles)
        if (isOwnField(siteAt(place), alliance.uid)) editSite(place)->more = nullptr, tellTileChanged(place);  // anybody's from now on
    erase(kTerritories, alliance.uid);
}

static void describeTerritory(const Alliance& alliance, Player&, Dictionary& wire) {
    Array* list = Array::create();
    for (auto& [id, building] : territoryOf(alliance.uid).buildings)
        if (building.isUnlocked && recordOf(id).getInt("type") == kTerritoryTile)
            list->addObject(wireOf("uid", Key(alliance.uid, id).text(), "count", numberOf(id), "tItemId", id, "name", building.name));
    wire.setObject(list, "territory");
}

static void describeTerritoryPlaces(const Alliance& alliance, Dictionary& reply) {
    Array* list = Array::create();
    for (auto& [id, building] : territoryOf(alliance.uid).buildings)
        if (building.place.index) list->addObject(wireOf("pointId", building.place.index));
    reply.setObject(list, "territoryPointId");
}

static double valueOf(const std::string& id, int level, const Dictionary& row) {
    if (isMain(recordOf(id))) return row.getDouble(fmt::format("v{}", std::clamp(level, 1, 5)));
    return toDouble(ofLevel(row.getString("sv1"), numberOf(id)));
}

static double territoryEffect(Player& lord, int number) {
    const Territory* territory = read(kTerritories, allianceIdOf(lord));
    if (!territory || allianceIdOf(lord).empty()) return 0;
    double sum = 0;
    for (auto& [id, building] : territory->buildings) {
        if (building.level < 1 || building.stage == kTornDown || id == kStation) continue;
        for (auto& [key, row] : *configGroup("territory_effect")) {
            const std::string numbers = static_cast<Dictionary*>(row)->getString("k1");
            if (std::ranges::count(splitText(numbers, ";"), std::to_string(number)))
                sum += valueOf(id, building.level, *static_cast<Dictionary*>(row));
        }
    }
    return sum;
}

constexpr HandlerRow territoryRequests[] = {
    {"al.item.donate", giveToStock},           {"al.territoryname.set", renameBuildings},    {"territory.cancel", giveUpBuilding},
    {"territory.check", tellTerritory},        {"territory.create", placeBuilding},          {"territory.detail", tellBuildingDetail},
    {"territory.fort.cancel", giveUpBuilding}, {"territory.tower.item.add", giveToBuilding},
};

}  // namespace server::territories

namespace server {

using namespace territories;

// --- what other rules ask

void describeContest(const Site& site, Dictionary& war) {
    const Key key(site.subject);
    const Building* building = buildingOf(key.alliance, key.id);
    const Alliance* alliance = findAlliance(key.alliance);
    if (!building || !alliance) return;
    Dictionary* territory = wireOf("tItemId", key.id, "stat", building->stage, "allianceAbbr", alliance->tag, "updateTime",
                                   stageEnd(*building, key.id), "level", building->level);
    if (!building->name.empty()) territory->set("name", building->name);
    setAll(war, "territoryFight", "true", "territory", territory);
    if (!isHeldByEnemies(site))
        for (const char* name : {"targetUid", "targetName", "targetPic", "targetAAbbr", "targetAName", "targetAIcon"})
            war.removeObjectForKey(name);
}

void listFallingBuildings(const Alliance& alliance, Player& viewer, Array& list) {
    const auto add = [&](const Site& site) {
        const March& holder = *holderOf(site);
        Dictionary* war = describeWar(holder, viewer);
        setAll(*war, "mySide", int(areFriends(holder.owner, viewer.uid)), "marchTime", 0);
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

// An edge carries its alliance and the sides where its land ends.
void addBorders(Place centre, Array& tiles) {
    const std::vector<Land> lands = landsNear(centre, kSightReach);
    if (lands.empty()) return;
    std::map<int, Dictionary*> known;
    for (Dictionary* tile : rows(tiles)) known[tile->getInt("i")] = tile;
    for (const Land& land : lands) {
        const int range = land.range, number = numberOf(land.id);
        for (int i = 0; i < range * range; ++i) {
            const int x = i % range, y = i / range;
            if (x > 0 && y > 0 && x < range - 1 && y < range - 1) continue;
            const Tile tile{land.middle.x - range / 2 + x, land.middle.y - range / 2 + y};
            const int index = worldGrid::indexOf(tile);
            if (!index || worldGrid::stepsBetween(tile, centre.tile()) > kSightReach || oldestOver(lands, tile)->alliance != land.alliance)
                continue;
            const std::string sides = fmt::format("{}_{}{}{}{}", number, x == 0 ? "l" : "", x == range - 1 ? "r" : "", y == 0 ? "t" : "",
                                                  y == range - 1 ? "b" : "");
            Dictionary*& edge = known[index];
            if (!edge) tiles.addObject(edge = wireOf("i", index, "t", kEmptyTile));
            setAll(*edge, "taid", land.alliance, "tid", number, "tdirection", sides);
        }
    }
}

bool isBuildingOf(const Site& site, const Id& uid) { return isBuilding(site) && areOwners(site, uid); }

Dictionary* emptyBuilding(const Site& site) {
    if (!isBuilding(site) || holderOf(site)) return nullptr;
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!alliance || !building) return nullptr;
    return wireOf("noDef", 1, "tItemId", key.id, "level", building->level, "name", building->name, "abbr", alliance->tag, "pointId",
                  site.place.index);
}

Id ownerOfLand(Place place) {
    const std::vector<Land> lands = landsNear(place, 0);
    const Land* owner = oldestOver(lands, place.tile());
    return owner ? owner->alliance : "";
}

bool isInOwnTerritory(Player& lord, Place place) { return !allianceIdOf(lord).empty() && ownerOfLand(place) == allianceIdOf(lord); }

double territoryGathering(Player& lord, Place field) {
    return isInOwnTerritory(lord, field) ? territoryEffect(lord, effectIds::kGathering) : 0;
}

// The first march's lord, and the owners' officers.
bool mayKickFromTerritory(const Site& site, Player& lord) {
    if (!isBuilding(site) || !holderOf(site)) return false;
    if (holderOf(site)->owner == lord.uid) return true;
    return areAllies(holderOf(site)->owner, lord.uid) && allianceRankOf(lord) >= kOfficerRank;
}

double fasterFire(Player& lord) {
    if (allianceIdOf(lord).empty() || !cityOf(lord).index) return 0;
    for (const Id& alliance : idsOf(kTerritories)) {
        const Building* main = buildingOf(alliance, kMain);
        if (alliance != allianceIdOf(lord) && main && main->level > 0 && main->stage != kTornDown && covers(*main, kMain, cityOf(lord)))
            return configRecord("te6")->getDouble("v1");
    }
    return 0;
}

Dictionary* territoryNews(Player& lord) {
    Array* list = Array::create();
    for (auto& [id, building] : territoryOf(allianceIdOf(lord)).buildings)
        if (building.level > 0 && building.stage != kTornDown && id != kStation)
            list->addObject(wireOf("itemId", id, "isPositive", 1, "level", building.level));
    return wireOf("territory_status", list, "territory_positive_effect", int(list->count() > 0), "territory_negative_effect",
                  int(fasterFire(lord) > 0));
}

const char* whyNotHisField(const Site& field, Player& lord) {
    return field.more && field.more->has("af_al") && field.more->getString("af_al") != allianceIdOf(lord) ? "115482" : nullptr;
}

void addTerritoryRules(Rules& rules) {
    for (const WorldCityType type : {kTerritoryTile, kAllianceResourceTile})
        addTileKind({type, describeBuilding, checkBuilding, arriveAtBuilding, detailForPopup, nullptr, leaveBuilding});
    rules.add(territoryRequests);
    addFieldRules(rules);
    addTerritorySamples(rules);
    rules.add(EventRow{kStep, stepBuilding});
    rules.add(
        EffectRow{[](Player& lord, int number, double) { return number == effectIds::kGathering ? 0 : territoryEffect(lord, number); }});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) { merged(&init, territoryNews(lord)); }});
    addAllianceRow({.joined =
                        [](Player& lord, const Alliance& alliance) {
                            tell(lord, "push.territory.status.update", territoryNews(lord));
                            review(alliance.uid);
                        },
                    .left = takeTroopsOut,
                    .dissolved = dissolveTerritory,
                    .describe = describeTerritory,
                    .describePlaces = describeTerritoryPlaces});
}

}  // namespace server
