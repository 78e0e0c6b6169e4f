// An alliance's buildings on the map: what unlocks them, how troops build, guard and tear them down, and what they do.
#include "territory.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/alliance/nameWithTag.h"
#include "records/core/effectIds.h"
#include "server/allianceservices/allianceservices.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "territoryStore.h"
#include <cmath>

namespace server::territories {

constexpr const char* kStep = "territory.step";
constexpr double kRestSeconds = 3600, kPlunderShare = 0.05;
// Points of defence that the clock's rounding may leave undone: for a large army they are no time at all, and its next step is due now.
constexpr double kRounding = 0.1;

const Dictionary& recordOf(const std::string& id) { return *configRecord(id); }
std::vector<std::string> buildingIds() { return configGroup("territory")->allKeys(); }

const Territory& territoryOf(const Id& alliance) {
    static const Territory none;
    const Territory* territory = read(kTerritories, alliance);
    return territory ? *territory : none;
}

const Building* buildingOf(const Id& alliance, const std::string& id) { return findIn(territoryOf(alliance).buildings, id); }

bool isBuilding(const Site& site) {
    return isOneOf(site.type, {kTerritoryTile, kAllianceResourceTile}) && site.subject.find('/') != std::string::npos;
}

Building& change(const Key& key) { return edit(kTerritories, key.alliance).buildings[key.id]; }
int mostOf(const Building& building, const std::string& id) { return recordOf(id).getInt("defence") * std::max(1, building.goal); }

Defence defenceOf(const Building& building, const std::string& id) {
    return {building.stage, building.points, double(mostOf(building, id)), building.speed, building.since};
}

bool areOwners(const Site& site, const Id& uid) {
    const Player* lord = lookAt(uid);
    return lord && allianceIdOf(*lord) == Key(site.subject).alliance;
}

bool isHeldByEnemies(const Site& site) { return holderOf(site) && !areOwners(site, holderOf(site)->owner); }

long long soldiersAt(const Site& site) {
    long long sum = 0;
    for (const March* march : marchesAt(site)) sum += sizeOf(march->troops);
    return sum;
}

bool isPlundered(const Site& site) { return isHeldByEnemies(site) && soldiersAt(site) >= kPlunderers; }

long long garrisonOf(const Site& site) {
    const Key key(site.subject);
    const Building* building = buildingOf(key.alliance, key.id);
    return building ? (long long)recordOf(key.id).getInt("garrison") * std::max(1, building->level) : 0;
}

static int placesAt(const Site& site) {
    const Key key(site.subject);
    const Alliance* alliance = findAlliance(key.alliance);
    if (!isMain(recordOf(key.id)) || !alliance) return 1;
    return switchOf("world_alliancewar", "k2") + int(effect(*lookAt(alliance->leader()), effectIds::kRallySize));
}

// --- a building's life

void putBuilding(const Key& key, Place place) {
    const WorldCityType type = WorldCityType(recordOf(key.id).getInt("type"));
    Building& building = change(key);
    building.place = place;
    building.placed = turnTime();
    building.level = 0;
    building.goal = 1;
    building.points = 1;
    building.stage = kHalted;
    building.speed = 0;
    building.since = turnTime();
    putSite({place, type, key.text()});
}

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

static Mail letterAbout(const Site& site, const char* title, const std::string& enemy) {
    const Tile place = site.place.tile();
    return {.title = title,
            .contents = mailText("115467", {Key(site.subject).id, enemy, std::to_string(place.x), std::to_string(place.y)})};
}

static void writeToOwners(const Site& site, const char* title) {
    const Player* enemy = holderOf(site) ? lookAt(holderOf(site)->owner) : nullptr;
    if (!enemy) return;  // lost with a damaged store
    const Mail letter = letterAbout(site, title, nameWithTag(enemy->name(), allianceTagOf(*enemy)));
    for (const Id& member : findAlliance(Key(site.subject).alliance)->uids()) sendMoreOf(member, letter, turnTime());
}

static void writeToVictors(const Site& site) {
    const Alliance& owners = *findAlliance(Key(site.subject).alliance);
    for (const Id& uid : lordsAt(site))
        sendMail(uid, letterAbout(site, "territory_razed", nameWithTag(owners.name, owners.tag)), turnTime());
}

// After each change of its troops, its level or its goal.
void followChange(const Site& site) {
    const Key key(site.subject);
    Building& building = change(key);
    const bool wasWorking = building.level > 0 && building.stage != kTornDown;
    const int before = building.level;
    building.points = defenceAt(defenceOf(building, key.id), turnTime());
    building.since = turnTime();
    const long long soldiers = soldiersAt(site);
    const bool isFull = building.points >= mostOf(building, key.id) - kRounding;
    if (isFull && !isHeldByEnemies(site)) {
        building.level = building.goal;
        building.points = mostOf(building, key.id);
    }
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

// Anybody's from now on.
static void freeFields(const Id& alliance) {
    for (const Place place : territoryOf(alliance).tiles)
        if (isOwnField(siteAt(place), alliance)) {
            editSite(place)->more = nullptr;
            tellTileChanged(place);
        }
}

// It falls, or is given up: what was unlocked stays so.
void clearAway(const Site& fallen) {
    const Site site = fallen;
    const Key key(site.subject);
    Building& building = change(key);
    const Building old = building;
    cancel("territory." + key.text());
    building = Building{.isUnlocked = true, .name = old.name};
    if (!isMain(recordOf(key.id))) building.rests = turnTime() + kRestSeconds;
    // Nothing more follows from those who leave.
    editSite(site.place)->subject = "";
    recallFrom(site);
    const std::vector<Id> watchers = watchersOf(site.place);
    removeSite(site.place);
    tell(watchers,
         "push.territory.cancel",
         wireOf({{"pointId", site.place.index}, {"serverId", site.place.kingdom}, {"range", rangeOf(key.id)}, {"type", site.type}}));
    tellTileChanged(site.place);
    if (key.id == kStation) freeFields(key.alliance);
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
    const bool isGone = building->stage == kTornDown && defenceAt(defenceOf(*building, key.id), now) <= kRounding;
    const double periods = (now - building->since) / kPlunderSeconds;
    if (isPlundered(*site) && periods >= 1 - 1e-6 && std::abs(periods - std::round(periods)) < 1e-4) plunderStock(*site);
    if (isGone) {
        writeToOwners(*site, "105759");
        writeToVictors(*site);
        clearAway(*site);
    } else if (building->stage == kTornDown) planStepOf(*site);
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

void review(const Id& uid) {
    const Alliance* alliance = findAlliance(uid);
    if (!alliance) return;
    const Building* main = buildingOf(uid, kMain);
    for (const std::string& id : buildingIds()) {
        const Dictionary& record = recordOf(id);
        const Building* building = buildingOf(uid, id);
        if (!building || !building->isUnlocked) {
            if ((main ? main->level : 0) < neededMainLevel(record).level || !hasAll(*alliance, id, 1)) continue;
            Building& unlocked = change({uid, id});
            unlocked.isUnlocked = true;
            unlocked.given.clear();
        } else if (building->place.index && isWhole(building->stage) && building->goal < territoryRules::highestLevel(record) &&
                   isMain(record) && hasAll(*alliance, id, building->goal + 1)) {
            Building& rising = change({uid, id});
            rising.goal = rising.level + 1;
            rising.given.clear();
            rising.points = recordOf(id).getInt("defence") * rising.level;
            rising.stage = kHalted;
            rising.since = turnTime();
            followChange(*siteAt(rising.place));
        }
    }
}

// --- marches to a building

long long roomAt(const Site& site) { return int(site.marches.size()) < placesAt(site) ? garrisonOf(site) - soldiersAt(site) : 0; }

static const char* checkBuilding(Departure& departure) {
    const Site& site = *departure.site;
    const March* holder = holderOf(site);
    if (departure.march.method == kHuntMarch) return kTargetGone;
    const bool isOurs = areOwners(site, departure.lord.uid), areFriendsThere = holder && areFriends(holder->owner, departure.lord.uid);
    departure.endsShield = !isOurs || (holder && !areFriendsThere);
    if (departure.march.method == kRallyMarch && (isOurs ? !isHeldByEnemies(site) : areFriendsThere)) return "march_target_friend";
    if ((!isOurs || isHeldByEnemies(site)) && !areFriendsThere) return nullptr;
    const long long room = roomAt(site);
    if (sizeOf(departure.march.troops) <= room || !departure.params.has("soldiers")) return nullptr;
    setAll(*departure.refusalFields, "max", room);
    return room > 0 ? "115166" : "115403";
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
    } else if ((holder || areOwners(site, march.owner)) && sizeOf(march.troops) > roomAt(site)) return missTarget(march);
    Site* taken = editSite(place);
    if (!taken || taken->subject != subject) return turnRound(march);
    stayAt(march, *taken, news);
    const Key key(subject);
    if (isHeldByEnemies(*taken) && buildingOf(key.alliance, key.id)->stage != kTornDown) writeToOwners(*taken, "105757");
    followChange(*taken);
}

void forgetStage(March& march) {
    if (march.more)
        for (const char* name : {"territoryStartTime", "territoryUpdateTime", "territoryStat", "territoryLevel"})
            march.more->removeObjectForKey(name);
}

static void leaveBuilding(March& march, Site& site) {
    forgetStage(march);
    if (isBuilding(site)) followChange(site);
}

// --- members who come and go

// A building that he held as an enemy is guarded from now on.
static void takeOver(Player& lord, const Alliance& alliance) {
    for (const March* march : marchesOf(lord.uid))
        if (const Site* site = march->state == kMarchStaying ? siteAt(march->target) : nullptr; site && isBuildingOf(*site, lord.uid))
            followChange(*site);
    tell(lord, "push.territory.status.update", territoryNews(lord));
    review(alliance.uid);
}

static void dissolveTerritory(const Alliance& alliance) {
    for (auto& [id, building] : std::map(territoryOf(alliance.uid).buildings))
        if (const Site* site = building.place.index ? siteAt(building.place) : nullptr) clearAway(*site);
    freeFields(alliance.uid);
    erase(kTerritories, alliance.uid);
}

// --- what they do for members

static double valueOf(const std::string& id, int level, const Dictionary& row) {
    if (isMain(recordOf(id))) return row.getDouble(fmt::format("v{}", std::clamp(level, 1, 5)));
    return toDouble(ofLevel(row.getString("sv1"), numberOf(id)));
}

double territoryEffect(const Player& lord, int number) {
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

}  // namespace server::territories

namespace server {

using namespace territories;

// --- what other rules ask

Id allianceOfBuilding(const std::string& subject) { return Key(subject).alliance; }

bool isBuildingOf(const Site& site, const Id& uid) { return isBuilding(site) && areOwners(site, uid); }

bool isOfficerOfGarrison(const Site& site, const Player& lord) {
    return isBuilding(site) && holderOf(site) && areFriends(holderOf(site)->owner, lord.uid) && allianceRankOf(lord) >= kOfficerRank;
}

double fasterFire(const Player& lord) {
    if (allianceIdOf(lord).empty() || !cityOf(lord).index) return 0;
    for (const Id& alliance : idsOf(kTerritories)) {
        const Building* main = buildingOf(alliance, kMain);
        if (alliance != allianceIdOf(lord) && main && main->level > 0 && main->stage != kTornDown && covers(*main, kMain, cityOf(lord)))
            return configRecord("te6")->getDouble("v1");
    }
    return 0;
}

const char* whyNotHisField(const Site& field, Player& lord) {
    return field.more && field.more->has("af_al") && field.more->getString("af_al") != allianceIdOf(lord) ? "115482" : nullptr;
}

void addTerritoryRules(Rules& rules) {
    for (const WorldCityType type : {kTerritoryTile, kAllianceResourceTile})
        addTileKind({type, describeBuilding, checkBuilding, arriveAtBuilding, detailForPopup, nullptr, leaveBuilding});
    addTerritoryRequests(rules);
    addFieldRules(rules);
    addTerritorySamples(rules);
    rules.add(EventRow{kStep, stepBuilding});
    rules.add(EffectRow{
        [](const Player& lord, int number, double) { return number == effectIds::kGathering ? 0 : territoryEffect(lord, number); }});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) { merged(&init, territoryNews(lord)); }});
    addAllianceRow({.joined = takeOver,
                    .left = [](Player& lord, const Alliance&) { tell(lord, "push.territory.status.update", territoryNews(lord)); },
                    .dissolved = dissolveTerritory,
                    .describe = describeTerritory,
                    .describePlaces = describeTerritoryPlaces});
}

}  // namespace server
