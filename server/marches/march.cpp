#include "engine/base/convert.h"
#include "marchStore.h"
#include "server/alliance/alliance.h"
#include "server/alliancewar/alliancewar.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/exploration/exploration.h"
#include "server/exploration/prison.h"
#include "server/heroes/heroes.h"
#include "server/items/states.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include "server/lord/armedSkills.h"
#include "server/lord/commander.h"
#include <cmath>
#include <numeric>

namespace server {

// --- the tables

static std::map<int, MarchKind>& marchKinds() {
    static std::map<int, MarchKind> kinds;
    return kinds;
}
static std::map<int, TileKind>& tileKinds() {
    static std::map<int, TileKind> kinds;
    return kinds;
}
void addMarchKind(const MarchKind& kind) { marchKinds()[kind.method] = kind; }
void addTileKind(const TileKind& kind) { tileKinds()[kind.type] = kind; }
const MarchKind* marchKindOf(int method) { return marchKinds().contains(method) ? &marchKinds().at(method) : nullptr; }
const TileKind* tileKindOf(int type) { return tileKinds().contains(type) ? &tileKinds().at(type) : nullptr; }

// --- looking up

constexpr Kind<bool> kMarchesByOwner{"marchOfLord"}, kMovingMarches{"marchOnItsWay"};  // "uid/uuid", "kingdom/uuid"
constexpr const char* kMarchEvent = "march.step";

double marchNow() { return std::round(turnTime() * 1000); }
const March* findMarch(const Id& uuid) { return read(kMarches, uuid); }
March& editMarch(const Id& uuid) { return edit(kMarches, uuid); }

static std::vector<const March*> marchesListed(Kind<bool> index, const std::string& prefix) {
    std::vector<const March*> found;
    for (const Id& key : idsOf(index, prefix)) found.push_back(findMarch(key.substr(prefix.size())));
    return found;
}
std::vector<const March*> marchesOf(const Id& uid) { return marchesListed(kMarchesByOwner, uid + "/"); }
std::vector<const March*> movingMarches(int kingdom) { return marchesListed(kMovingMarches, fmt::format("{}/", kingdom)); }
std::string hordeOf(const March& march) { return march.more ? march.more->getString("monsterId") : ""; }
static Id movingKey(const March& march) { return fmt::format("{}/{}", march.target.kingdom, march.uuid); }

std::vector<const March*> marchesAt(const Site& site) {
    std::vector<const March*> found;
    for (const Id& uuid : site.marches) found.push_back(findMarch(uuid));
    return found;
}
const March* holderOf(const Site& site) { return site.marches.empty() ? nullptr : findMarch(site.marches[0]); }

std::vector<Id> lordsAt(const Site& site) {
    if (site.type == kCityTile) return {site.subject};
    std::vector<Id> lords;
    for (const March* march : marchesAt(site)) lords.push_back(march->owner);
    return lords;
}

bool areAllies(const Id& one, const Id& other) {
    Player *first = lookAt(one), *second = lookAt(other);
    return first && second && first != second && !allianceIdOf(*first).empty() && allianceIdOf(*first) == allianceIdOf(*second);
}

// --- what clients are told

static int fromIndex(const March& march) {
    return march.state == kMarchReturning ? march.turnedAt : march.from.index ? march.from.index : march.home.index;
}
static int toIndex(const March& march) { return march.state == kMarchReturning ? march.home.index : march.target.index; }

static long long firstDigitOf(long long count) {
    long long unit = 1;
    while (count / unit >= 10) unit *= 10;
    return count / unit * unit;
}

// By class, for the figures on the map.
static Array* armyOf(const March& march, bool isExact) {
    std::map<int, std::pair<long long, long long>> classes;  // all, and the fallen
    const auto classOf = [](const std::string& unit) { return std::clamp(configRecord(unit)->getInt("arm_1"), 1, 4); };
    for (auto& [unit, count] : march.troops) classes[classOf(unit)].first += count;
    for (auto& [unit, count] : march.fallen) classes[classOf(unit)].first += count, classes[classOf(unit)].second += count;
    Array* army = Array::create();
    for (auto& [soldierClass, counts] : classes) {
        const long long total = isExact ? counts.first : firstDigitOf(counts.first);
        if (total > 0) army->addObject(wireOf("armId", soldierClass - 1, "total", total, "dead", counts.second * total / counts.first));
    }
    return army;
}

Array* soldierList(const Troops& troops) {
    Array* list = Array::create();
    for (auto& [unit, count] : troops) list->addObject(wireOf("armyId", unit, "count", count));
    return list;
}

Dictionary* toWire(const March& march, const Id& address) {
    const MarchOwner relation = march.owner == address ? kOwnMarch : areAllies(march.owner, address) ? kAlliedMarch : kForeignMarch;
    Dictionary* wire = wireOf("uuid", march.uuid, "ouid", march.owner, "oType", relation, "mType", march.method, "tType", march.targetType,
                              "sType", march.state, "sp", fromIndex(march), "dp", toIndex(march), "st", march.start, "et", march.end, "mt",
                              march.end - march.start, "serverId", march.target.kingdom, "army", armyOf(march, relation != kForeignMarch),
                              "heroId", march.hero.id, "hasLeader", int(march.hero.id != 0));
    if (Player* owner = lookAt(march.owner)) {
        const Dictionary& user = owner->section("user");
        setAll(*wire, "o", owner->name(), "asn", allianceTagOf(*owner), "officer", user.getString("officer"), "countryFlag",
               user.getString("countryflag", "UN"));
        if (const int skin = stateOfKind(*owner, kSkinKind)) wire->set("sid", skin);
    }
    if (march.pieces.size() > 1) {
        Array* pieces = Array::create();
        for (int piece : march.pieces) pieces->addObject(wireOf("mt", piece));
        wire->setObject(pieces, "mt2");
    }
    if (Player* target = march.warned.empty() ? nullptr : lookAt(*march.warned.begin())) wire->set("tali", allianceIdOf(*target));
    if (!march.team.empty()) wire->set("team", march.team);
    if (const March* leader = march.team.empty() ? nullptr : findMarch(march.team);
        leader && isGathering(*leader) && (leader == &march || march.state == kMarchStaying))
        setAll(*wire, "sType", kMarchStaying, "tct", leader->start - leader->gathers, "st", leader->start, "et", leader->end);
    const March::Stay& stay = march.stay;
    if (march.state == kMarchStaying && stay.load > 0 && relation == kOwnMarch)
        setAll(*wire, "q", stay.load, "spd", stay.speed, "sdt", stay.since, "collected", stay.collected, "changeCollectSpdTime",
               stay.changed);
    else if (march.state == kMarchStaying && stay.until > 0) setAll(*wire, "exploreSt", stay.since, "exploreTime", stay.until - stay.since);
    return merged(wire, march.more);
}

Dictionary* detailOf(const March& march) {
    Dictionary* member =
        wireOf("uuid", march.uuid, "uid", march.owner, "soldiers", soldierList(march.troops), "totalTroops", sizeOf(march.troops));
    if (Player* owner = lookAt(march.owner))
        setAll(*member, "name", owner->name(), "pic", owner->section("user").getString("pic"), "picVer",
               owner->section("user").getInt("picVer"), "power", totalPowerOf(*owner));
    if (march.hero.id) setAll(*member, "heroId", std::to_string(march.hero.id), "heroLevel", march.hero.level);
    return member;
}

static bool passesNear(const March& march, Place centre) {
    if (centre.kingdom != march.target.kingdom) return false;
    const Tile a = worldGrid::tileOf(fromIndex(march)), b = worldGrid::tileOf(toIndex(march)), middle = centre.tile();
    double enter = march.state == kMarchStaying ? 1 : 0, leave = 1;
    for (const auto axis : {&Tile::x, &Tile::y}) {
        const double start = a.*axis - middle.*axis, way = b.*axis - a.*axis, reach = kSightReach + 1;
        if (way == 0 && std::abs(start) > reach) return false;
        if (way == 0) continue;
        enter = std::max(enter, std::min((-reach - start) / way, (reach - start) / way));
        leave = std::min(leave, std::max((-reach - start) / way, (reach - start) / way));
    }
    return enter <= leave;
}

Array* marchesAround(Place centre, const std::vector<const Site*>& sites, const Id& address, std::set<Id>& told) {
    std::vector<const March*> near = movingMarches(centre.kingdom);
    std::erase_if(near, [&](const March* march) { return !passesNear(*march, centre); });
    for (const Site* site : sites)
        for (const March* march : marchesAt(*site)) near.push_back(march);
    Array* list = Array::create();
    for (const March* march : near) {
        list->addObject(toWire(*march, address));
        told.insert(march->uuid);
    }
    return list;
}

// The owner, those it comes for, and whoever has it on his map. One who sees its way for the first time hears of the whole march.
void tellOfMarch(const March& march, const char* push, const Dictionary* news, const Dictionary* spoils) {
    std::set<Id> hearers = march.warned;
    hearers.insert(march.owner);
    if (const March* leader = findMarch(march.team)) hearers.insert(leader->owner);
    const bool isWhole = std::string_view(push) == "push.world.march";
    for (const Id& address : idsOf(kWatches)) {
        const Watch& watch = *read(kWatches, address);
        if (watch.marches.contains(march.uuid)) {
            hearers.insert(address);
        } else if (passesNear(march, watch.centre)) {
            edit(kWatches, address).marches.insert(march.uuid);
            if (isWhole) hearers.insert(address);
            else if (!hearers.contains(address)) tell(address, "push.world.march.add", toWire(march, address));
        }
    }
    for (const Id& address : hearers)
        if (isOnline(address)) tell(address, push, merged(merged(toWire(march, address), news), address == march.owner ? spoils : nullptr));
}

// --- the Radar

static Dictionary* warningOf(const March& march, Player& lord) {
    constexpr int kSeesTotal = 5, kSeesSoldiers = 10, kSeesHero = 15;
    const int radar = highestLevel(lord, kRadar);
    Dictionary* report = merged(wireOf("uuid", march.uuid, "arrivalTime", march.end), march.more);
    if (radar < 1 && !march.owner.empty()) return report;  // a horde hides nothing
    setAll(*report, "uid", march.owner, "type", march.method == kHuntMarch ? kAttackMarch : march.method, "createTime", march.start,
           "marchTime", march.end - march.start, "xy", march.home.index, "defXy", march.target.index, "defType", march.targetType);
    if (Player* owner = lookAt(march.owner)) {
        const Dictionary& user = owner->section("user");
        setAll(*report, "name", owner->name(), "abbr", allianceTagOf(*owner), "allianceId", allianceIdOf(*owner), "level",
               user.getInt("level"), "pic", user.getString("pic"), "picVer", user.getInt("picVer"));
    }
    if (radar >= kSeesTotal || march.owner.empty()) setAll(*report, "totalTroops", sizeOf(march.troops));
    if (radar >= kSeesSoldiers) setAll(*report, "soldiers", soldierList(march.troops));
    if (radar >= kSeesHero && march.hero.id) setAll(*report, "heroId", std::to_string(march.hero.id), "heroLevel", march.hero.level);
    report->removeObjectForKey("et");  // in a report it means that the march was withdrawn
    return merged(report, march.more && march.more->has("name") ? march.more.get() : nullptr);
}

Array* warningsOf(Player& lord) {
    Array* list = Array::create();
    for (const March* march : movingMarches(lord.kingdom()))
        if (march->state == kMarchGoing && march->warned.contains(lord.uid)) list->addObject(warningOf(*march, lord));
    return list;
}

// Without a Radar nothing tells friend from foe, so a friend raises no alarm.
static void warn(March& march, const Id& uid) {
    const MarchKind* kind = marchKindOf(march.method);
    Player* lord = lookAt(uid);
    if (!lord || uid == march.owner || march.method == kAllianceEventMarch) return;
    const bool isFriendly = (kind && !kind->isHostile) || areAllies(march.owner, uid);
    if (isFriendly && (march.targetType != kCityTile || highestLevel(*lord, kRadar) < 1)) return;
    march.warned.insert(uid);
    tell(uid, "push.enemy.report", warningOf(march, *lord));
}

static void withdrawWarnings(const March& march) {
    tell(std::vector(march.warned.begin(), march.warned.end()), "push.enemy.report", wireOf("uuid", march.uuid, "et", marchNow()));
}

// --- steps

static void planStep(const March& march, double milliseconds) {
    at(milliseconds / 1000, kMarchEvent, wireOf("uuid", march.uuid), "march." + march.uuid);
}
void planStay(March& march, double milliseconds) { planStep(march, milliseconds); }

static void setOut(March& march, MarchState state, std::vector<int> pieces) {
    march.state = state;
    march.pieces = std::move(pieces);
    march.start = marchNow() + (state == kMarchGoing ? march.gathers : 0);
    march.end = march.start + std::accumulate(march.pieces.begin(), march.pieces.end(), 0.);
    edit(kMovingMarches, movingKey(march)) = true;
    planStep(march, isGathering(march) ? march.start : march.end);
}

std::vector<int> wayOf(const March& march, Player& lord) {
    constexpr double kShortestPiece = 1000;
    if (const MarchKind* kind = marchKindOf(march.method); kind && kind->time) return kind->time(march, lord);
    marchRules::Pace pace{{}, float(slowestSpeed(march.troops)), [&lord](int number) { return effect(lord, number); }};
    for (size_t i = 0; i < pace.factors.size(); ++i)
        pace.factors[i] = switches().getDictionary("world_marchtime")->getDouble(fmt::format("k{}", i + 1));
    const Site* site = siteAt(march.target);
    const WorldCityType type = site ? site->type : kEmptyTile;
    std::vector<int> way;
    for (const double time : marchRules::pieceTimes(pace, march.home.index, march.target.index, worldGrid::sideOf(type), type,
                                                    march.method == kScoutMarch ? kTradeMarch : march.method))
        way.push_back(int(std::clamp(time, kShortestPiece, 1e9)));
    return way;
}

March& launch(March planned, Dictionary* news) {
    if (planned.uuid.empty()) planned.uuid = "march" + newId(kMarches);
    if (planned.gathers > 0) planned.team = planned.uuid;
    March& march = editMarch(planned.uuid) = planned;
    edit(kMarchesByOwner, march.owner + "/" + march.uuid) = true;
    setOut(march, kMarchGoing, march.way);
    if (const Site* site = siteAt(march.target); site && site->type == march.targetType)
        for (const Id& uid : lordsAt(*site)) warn(march, uid);
    tellOfMarch(march, "push.world.march", nullptr, news);
    return march;
}

// --- rallies

bool isGathering(const March& march) { return march.state == kMarchGoing && march.gathers > 0 && marchNow() < march.start; }

std::vector<March*> companionsOf(const March& leader) {
    std::vector<March*> found;
    if (leader.team.empty() || leader.team != leader.uuid) return found;
    std::vector<const March*> near = movingMarches(leader.target.kingdom);
    if (const Site* city = siteAt(leader.home)) std::ranges::copy(marchesAt(*city), std::back_inserter(near));
    for (const March* march : near)
        if (march->team == leader.uuid && march->uuid != leader.uuid && march->state != kMarchReturning)
            found.push_back(&editMarch(march->uuid));
    return found;
}

std::vector<March*> partyOf(March& leader) {
    std::vector<March*> party{&leader};
    for (March* march : companionsOf(leader))
        if (march->method == kRallyMarch && march->state == kMarchGoing) party.push_back(march);
    return party;
}

void gatherFor(March& leader, double milliseconds) {
    const double way = leader.end - leader.start;
    leader.start = marchNow() + milliseconds, leader.end = leader.start + way;
    leader.gathers = milliseconds;
    planStep(leader, leader.start);
    tellOfMarch(leader, "push.world.march");
}

static void keepPace(March& march, const March& leader) {
    march.pieces = leader.pieces, march.start = leader.start, march.end = leader.end;
}

static bool leaveSite(March& march);

void goAlong(March& march, const March& leader) {
    leaveSite(march);
    march.method = kRallyMarch, march.state = kMarchGoing;
    march.from = leader.home;
    march.target = leader.target, march.targetType = leader.targetType, march.subject = leader.subject;
    march.way = leader.way;
    keepPace(march, leader);
    cancel("march." + march.uuid);  // its leader arrives for all
    edit(kMovingMarches, movingKey(march)) = true;
    tellOfMarch(march, "push.world.march");
}

// It goes faster from where it is, so its start moves too.
void hasten(March& march, double milliseconds) {
    const double now = marchNow(), left = march.end - now, share = left > 0 ? std::max(0., left - milliseconds) / left : 0;
    march.start = std::round(now - (now - march.start) * share);
    march.end = std::round(now + left * share);
    for (int& piece : march.pieces) piece = int(piece * share);
    planStep(march, march.end);
    tellOfMarch(march, "push.world.march.spd");
    for (March* other : partyOf(march))
        if (other != &march) keepPace(*other, march), tellOfMarch(*other, "push.world.march.spd");
    tellOfJoiner(march);
    if (march.state == kMarchGoing)
        for (const Id& uid : march.warned) tell(uid, "push.enemy.report", wireOf("uuid", march.uuid, "et", march.end));
}

void setWayTime(March& march, double milliseconds) {
    for (int& piece : march.way) piece = int(piece * (milliseconds / (march.end - march.start)));
    hasten(march, march.end - march.start - milliseconds);
}

void stayAt(March& march, Site& site, Dictionary* news) {
    const std::vector<March*> party = partyOf(march);
    march.state = kMarchStaying;
    march.stay.since = marchNow();
    site.marches.push_back(march.uuid);
    erase(kMovingMarches, movingKey(march));
    tellOfMarch(march, "push.world.march.win", news);
    march.warned.clear();
    tellWarCounts(march);
    for (March* other : party)
        if (other != &march) stayAt(*other, site);
    if (site.type == kCityTile) return;
    for (const March* other : movingMarches(site.place.kingdom))
        if (other->state == kMarchGoing && other->target == site.place && !other->warned.contains(march.owner))
            warn(editMarch(other->uuid), march.owner);
}

// Answers whether the site has gone with it.
static bool leaveSite(March& march) {
    Site* site = editSite(march.target);
    if (!site || !std::erase(site->marches, march.uuid)) return false;
    if (const TileKind* kind = tileKindOf(site->type); kind && kind->leave) kind->leave(march, *site);
    for (const March* other : movingMarches(march.target.kingdom))
        if (other->state == kMarchGoing && other->target == march.target && march.targetType != kCityTile &&
            other->warned.contains(march.owner)) {
            editMarch(other->uuid).warned.erase(march.owner);
            tell(march.owner, "push.enemy.report", wireOf("uuid", other->uuid, "et", marchNow()));
        }
    return !siteAt(march.target);
}

// The part of the way that it has come, backwards, and the tile where that ends.
static std::vector<int> wayBack(March& march) {
    const double whole = march.end - march.start;
    const double share = march.state == kMarchGoing && whole > 0 ? std::clamp((marchNow() - march.start) / whole, 0., 1.) : 1;
    const Place start = march.from.index ? std::exchange(march.from, {}) : march.home;
    const Tile from = start.tile(), to = march.target.tile();
    march.turnedAt =
        worldGrid::indexOf({from.x + int(std::lround((to.x - from.x) * share)), from.y + int(std::lround((to.y - from.y) * share))});
    if (start != march.home) {  // it came by way of its leader's city, and goes straight home
        March straight = march;
        straight.target.index = march.turnedAt, straight.method = kAttackMarch;
        return wayOf(straight, lord(march.owner));
    }
    double left = std::accumulate(march.way.begin(), march.way.end(), 0.) * share;
    std::vector<int> back;
    for (size_t i = 0; i < march.way.size() && (left >= 1 || back.empty()); left -= march.way[i++])
        back.insert(back.begin(), int(std::min<double>(left, march.way[i])));
    return back;
}

// Nobody is left who would have to walk.
static std::vector<int> wayOfFallen(std::vector<int> way) {
    constexpr int kMessenger = 10'000;  // milliseconds
    return {std::min(kMessenger, std::accumulate(way.begin(), way.end(), 0))};
}

void turnHome(March& march, Turn why, Dictionary* news, Dictionary* spoils) {
    constexpr const char* pushes[] = {"push.world.march.retreat", "push.world.march.win", "push.world.march.fail", "push.world.march"};
    constexpr const char* hordePushes[] = {pushes[0], "push.monster.siege.def.fail", "push.monster.siege.def.win", pushes[3]};
    if (!news) news = Dictionary::create();
    const std::vector<March*> companions = march.state == kMarchGoing ? companionsOf(march) : std::vector<March*>();
    if (march.state == kMarchGoing && marchNow() < march.end) withdrawWarnings(march);
    if (march.state == kMarchStaying && leaveSite(march)) news->set("empty", 1);
    const bool hasFallen = march.troops.empty() && !march.fallen.empty();
    setOut(march, kMarchReturning, hasFallen ? wayOfFallen(wayBack(march)) : wayBack(march));
    tellOfMarch(march, (march.owner.empty() ? hordePushes : pushes)[int(why)], news, spoils);
    tellWarCounts(march);
    for (March* other : companions) turnHome(*other, why == Turn::recalled ? why : Turn::done);
}

void turnRound(March& march) {
    if (Player* owner = march.stamina > 0 ? findLord(march.owner) : nullptr) {
        addStamina(*owner, std::exchange(march.stamina, 0));
        tell(*owner, "push.stamina.rollback", staminaNews(*owner));
    }
    turnHome(march, Turn::recalled);
}

// A ruin or a lonely place. Who turned back before he found anything has nothing to tell.
static void reportSearch(Player& lord, const March& march) {
    if (!isOneOf(march.targetType, {kRuinTile, kDiscoveryTile, kCostlyDiscoveryTile}) || march.findings.empty()) return;
    Troops lost = march.fallen;
    if (march.stay.log)
        for (const Dictionary* finding : rows(*march.stay.log))
            for (auto& [unit, count] : troopsOf(finding->getDictionary("dead"))) lost[unit] += count;
    reportExpedition(lord, {march.target, int((march.start - march.stay.since) / 1000), parseRewards(march.findings), lost});
}

static void unload(March& march, Player& lord) {
    Rewards booty = parseRewards(march.findings);
    Dictionary* totals = Dictionary::create();
    for (auto [resource, amount] : march.goods) {
        if (amount <= 0) continue;
        if (resource == kGoldField) booty.push_back({Reward::kGold, 0, amount});
        else give(lord, {{resource, 0, amount}}), setAll(*totals, resourceNames[resource], amountOf(lord, resource));
        if (march.method != kTradeMarch) happened(lord, {march.stay.load > 0 ? Deed::gathered : Deed::plundered, amount, resource});
    }
    if (totals->count()) tell(lord, "push.city.refresh", totals);
    if (!booty.empty()) giveAndTell(lord, booty);
    reportSearch(lord, march);
    if (march.gathering)
        reportHarvest(lord, {.place = march.target,
                             .level = march.fieldLevel,
                             .load = march.gathering == March::kGathered ? march.goods : Loot(),
                             .found = parseRewards(march.findings),
                             .wasDrivenOff = march.gathering == March::kDrivenOff});
}

void endMarch(March& march) {
    if (march.state == kMarchStaying) leaveSite(march);
    if (march.state == kMarchGoing && marchNow() < march.end) withdrawWarnings(march);
    if (march.state == kMarchGoing)
        for (March* other : companionsOf(march)) turnHome(*other, Turn::recalled);
    std::vector<Id> hearers(march.warned.begin(), march.warned.end());
    hearers.push_back(march.owner);
    for (const Id& address : idsOf(kWatches))
        if (read(kWatches, address)->marches.contains(march.uuid))
            edit(kWatches, address).marches.erase(march.uuid), hearers.push_back(address);
    tell(hearers, "push.world.march.del", wireOf("uuid", march.uuid));
    cancel("march." + march.uuid);
    erase(kMovingMarches, movingKey(march));
    erase(kMarchesByOwner, march.owner + "/" + march.uuid);
    erase(kMarches, march.uuid);
    if (march.state != kMarchReturning) tellWarCounts(march);  // or that was done when it turned

    Player* lord = findLord(march.owner);
    if (!lord) return;
    if (const MarchKind* kind = marchKindOf(march.method); kind && kind->comeHome) kind->comeHome(march, *lord);
    if (!march.troops.empty()) comeHome(*lord, march.troops);
    if (const Dictionary* hero = heroOf(*lord, march.hero.id); hero && hero->getInt("heroState") == kHeroMarches)
        setHeroPlace(*lord, march.hero.id, kHeroFree);
    unload(march, *lord);
}

static void stepMarch(const Dictionary& args, double) {
    if (!findMarch(args.getString("uuid"))) return;
    March& march = editMarch(args.getString("uuid"));
    if (march.state == kMarchReturning) return endMarch(march);
    findLord(march.owner);  // settled, before anything depends on his bonuses
    Site* site = editSite(march.target);
    if (march.state == kMarchStaying) {
        const TileKind* kind = site ? tileKindOf(site->type) : nullptr;
        return kind && kind->due ? kind->due(march, *site) : turnHome(march, Turn::done);
    }
    const MarchKind* kind = marchKindOf(march.method);
    if (!kind) return turnRound(march);
    if (kind->leave && marchNow() < march.end) return planStep(march, march.end), kind->leave(march);
    const bool isTarget = site && site->place == march.target && site->type == march.targetType && site->subject == march.subject;
    kind->arrive(march, isTarget ? site : nullptr);
}

// --- fights

static void applyOutcome(March& march, const ForceOutcome& outcome) {
    march.troops = outcome.standing;
    std::erase_if(march.troops, [](auto& entry) { return entry.second <= 0; });
    march.fallen = outcome.wounded;
    for (auto& [unit, count] : outcome.dead) march.fallen[unit] += count;
}

// An attack on a member's city or gatherers stands in the log of his alliance.
static void logAssault(Player& enemy, const Site& site, const Id& city) {
    Player* victim = lookAt(site.type == kResourceTile && holderOf(site) ? holderOf(site)->owner : city);
    if (!victim) return;
    std::vector<std::string> words{
        victim->uid,          victim->name(), std::to_string(site.place.tile().x), std::to_string(site.place.tile().y),
        allianceTagOf(enemy), enemy.name()};
    if (city.empty()) words.insert(words.begin() + 2, site.subject);
    logAllianceEvent(allianceIdOf(*victim), city.empty() ? kGatherersAttacked : kCityAttacked, words);
}

BattleOutcome fightFor(March& attacker, Site& site, const Assault& assault) {
    if (Player* enemy = lookAt(attacker.owner)) logAssault(*enemy, site, assault.city);
    const std::vector<Id> defenders = site.marches;
    const std::vector<March*> party = partyOf(attacker);
    Battle setup{{}, assault.city, {}, assault.breaksOff, assault.isMerciful};
    for (const March* march : party)
        setup.attackers.push_back({march->owner, march->troops, march->hero, march->owner.empty() ? hordeOf(*march) : ""});
    for (const March* march : marchesAt(site)) setup.defenders.push_back({march->owner, march->troops, march->hero});
    if (assault.garrison) setup.defenders.push_back(*assault.garrison);
    BattleOutcome outcome = battle(setup);
    settleCaptives(outcome, assault.city);

    noteAllianceFight(attacker, site, assault.city, outcome.winner == Winner::attacker);
    if (outcome.captured.id && outcome.winner == Winner::defender) attacker.hero = {};
    if (outcome.captured.id && outcome.winner == Winner::attacker && assault.city.empty()) editMarch(defenders[0]).hero = {};
    for (size_t i = 0; i < party.size(); ++i) applyOutcome(*party[i], outcome.attackers[i]);
    for (size_t i = 0; i < defenders.size(); ++i) {
        March& march = editMarch(defenders[i]);
        applyOutcome(march, outcome.defenders[i + !assault.city.empty()]);
        if (outcome.winner != Winner::attacker && !march.troops.empty()) {
            if (isOnline(march.owner)) tell(march.owner, "push.world.march.add", toWire(march, march.owner));
            continue;
        }
        march.stay.load = 0;  // what it has gathered stays in the field
        if (march.gathering) march.gathering = March::kDrivenOff;
        march.findings.clear();
        turnHome(march, Turn::lost);
    }
    return outcome;
}

bool takeSite(March& march, Site& site, Dictionary& news) {
    const March* holder = holderOf(site);
    if (!holder) return true;
    if (areFriends(holder->owner, march.owner)) return turnRound(march), false;
    if (site.end > 0) site.end = std::max(site.end, turnTime() + 1);  // one that only its holder has kept must last until it changes hands
    const Site before = site;                                         // a camp goes with its last troops
    endShield(lord(march.owner));
    news.set("fight", 1);
    const BattleOutcome outcome = fightFor(march, site);
    reportBattle(outcome, {.place = before.place, .tile = before.type, .subject = before.subject});
    const bool hasWon = outcome.winner == Winner::attacker;
    if (!hasWon) turnHome(march, Turn::lost, &news);
    if (hasWon && !siteAt(before.place)) putSite(before).marches.clear();
    return hasWon;
}

// --- leaving

Troops partOfArmy(Player& lord, double share) {
    Troops troops = soldiersAtHome(lord);
    const double all = std::max(1LL, sizeOf(troops)), wanted = std::min<double>(all * share, largestMarch(lord));
    for (auto& [unit, count] : troops) count = int(count * wanted / all);
    std::erase_if(troops, [](auto& entry) { return entry.second <= 0; });
    return troops;
}

static const char* checkLeaving(Departure& departure, const MarchKind& kind) {
    Player& lord = departure.lord;
    March& march = departure.march;
    if (const char* why = kind.check(departure)) return why;
    int out = 0;
    for (const March* other : marchesOf(lord.uid)) {
        out += marchRules::takesMarchSlot(other->method);
        const bool isTheSame =
            other->state == kMarchGoing && other->target == march.target && other->method == march.method && other->troops == march.troops;
        if (isTheSame && marchNow() - other->start < 1000) return "101465";  // a request that came twice
    }
    const int most = marchRules::mostMarches([&](int number) { return effect(lord, number); });
    departure.refusalFields->set("max", departure.refusalFields->getInt("max", most));
    if (marchRules::takesMarchSlot(march.method) && out >= most) return "108867";
    if (staminaOf(lord).points < march.stamina) return "137490";
    return nullptr;
}

static Departure planDeparture(Player& lord, const Dictionary& params) {
    March march;
    march.owner = lord.uid;
    march.method = MarchMethodType(params.getInt("type"));
    march.home = cityOf(lord);
    march.target = {lord.kingdom(), params.getInt("point")};
    const Site* site = siteAt(march.target);
    if (site) march.target = site->place, march.targetType = site->type, march.subject = site->subject;
    return {lord, params, march, site};
}

static bool attacksCity(const March& march) { return march.method == kAttackMarch && march.targetType == kCityTile; }

static const char* checkTroops(Departure& departure) {
    constexpr int kWidensByShare = 16, kWidensByCount = 23;  // types of items
    Player& lord = departure.lord;
    March& march = departure.march;
    if (const int item = departure.params.getInt("itemId"); item && !departure.limit.item) {
        if (!isOneOf(configRecord(std::to_string(item))->getInt("type"), {kWidensByShare, kWidensByCount})) return kOddRequest;
        departure.price.items[departure.limit.item = item] = 1;
    }
    if (const int id = departure.params.getInt("heroId"); id > 0) {
        const Dictionary* hero = heroOf(lord, id);
        if (!hero || hero->getInt("heroState") != kHeroFree) return "march_hero_away";
        march.hero = fightHeroOf(lord, id);
        departure.limit.heroRoom = heroMarchRoom(lord, id);
        const auto isVehicle = [](auto& entry) { return configRecord(entry.first)->getInt("arm_1") == 2; };
        if (attacksCity(march) && hasHeroAttackSkill(lord, id) && !std::ranges::all_of(march.troops, isVehicle)) return kOddRequest;
    }
    return checkMarch(lord, march.troops, departure.limit);
}

static bool hasWholeCounts(const Dictionary* soldiers) {
    return !soldiers || std::ranges::all_of(soldiers->allKeys(), [&](const std::string& unit) {
        return soldiers->getDouble(unit) == soldiers->getInt(unit) && soldiers->getInt(unit) >= 0;
    });
}

Dictionary* depart(Player& lord, const Dictionary& params, Id* left) {
    Departure departure = planDeparture(lord, params);
    March& march = departure.march;
    const MarchKind* kind = marchKindOf(march.method);
    const bool hasTroops = kind && kind->hasTroops && march.targetType != kDiscoveryTile;  // that one is a walk
    if (!kind || !march.home.index || !worldGrid::isIndex(march.target.index) || !hasWholeCounts(params.getDictionary("soldiers")))
        return refusal(kOddRequest);
    if (hasTroops) march.troops = troopsOf(params.getDictionary("soldiers"));
    const char* why = checkLeaving(departure, *kind);
    if (!why && hasTroops) why = checkTroops(departure);
    if (!why) why = charge(lord, departure.price);
    if (why) return merged(refusal(why), departure.refusalFields);

    addStamina(lord, -march.stamina);
    if (march.hero.id) setHeroPlace(lord, march.hero.id, kHeroMarches);
    if (attacksCity(march)) march.hero.vehicleAttack = spendHeroAttackSkill(lord, march.hero.id);
    constexpr const char* kArmedSkills[] = {"605200", "615200"};
    if (march.bonusLoad) spendArmedSkill(lord, kArmedSkills[march.targetType == kResourceTile]);
    Dictionary* news = staminaNews(lord);
    if (departure.endsShield) {
        endShield(lord);
        news->set("prt", 1);
    }
    if (march.way.empty()) march.way = wayOf(march, lord);
    const Id uuid = launch(march, news).uuid;
    if (!march.troops.empty()) sendOut(lord, march.troops);
    if (left) *left = uuid;
    tellWarCounts(*findMarch(uuid));

    Dictionary* reply = merged(wireOf("uuid", uuid, "gold", goldOf(lord)), amounts(lord));
    if (march.method == kRallyMarch) reply->setObject(describeWar(*findMarch(uuid), lord), "allianceBattleTeam");
    if (march.method == kDiscoveryMarch) setAll(*reply, "discoveryRemainCount", expeditionsLeft(lord));
    if (const int item = departure.limit.item) reply->setObject(addItem(lord, item, 0), "remain");
    return reply;
}

// --- requests

template <MarchMethodType method> static Dictionary* checkBeforeMarch(Call& call) {
    Departure departure = planDeparture(call.player, *wireOf("point", call.params.getInt("point"), "type", method));
    if (!worldGrid::isIndex(departure.march.target.index)) return refusal(kOddRequest);
    if (call.params.getInt("cityType") != departure.march.targetType) return refusal(kTargetGone);
    // The player chose a tile without an enemy on it, and one has come since.
    const March* holder = departure.site ? holderOf(*departure.site) : nullptr;
    if (holder && call.params.getInt("wantToFight", -1) == 0 && !areFriends(holder->owner, call.player.uid)) return refusal(kTargetMoved);
    if (const char* why = checkLeaving(departure, *marchKindOf(method))) return merged(refusal(why), departure.refusalFields);
    return wireOf("needBreakShield", departure.endsShield && isShielded(call.player));
}

// The march that the player may command under that name. A rally on its way obeys, as a whole, everybody who marches in it.
static March* ownMarch(Call& call) {
    const March* march = findMarch(call.params.getString("uuid"));
    const March* leader = march && march->method == kRallyMarch && march->state == kMarchGoing ? findMarch(march->team) : nullptr;
    if (leader && !isGathering(*leader)) {
        March& rally = editMarch(leader->uuid);
        const bool isInIt = std::ranges::any_of(partyOf(rally), [&](const March* each) { return each->owner == call.player.uid; });
        return isInIt ? &rally : nullptr;
    }
    return march && march->owner == call.player.uid ? &editMarch(march->uuid) : nullptr;
}

// A missile to another State flies in two marches, whose times belong together.
static bool fliesInSteps(const March& march) { return march.method == kMissileMarch && march.more->has("attackInfo"); }

static Dictionary* speedUpMarch(Call& call) {
    constexpr int kSpeedUpItem = 2, kForMarches = 2;
    March* march = ownMarch(call);
    if (!march) march = joinerOf(call.player, call.params.getString("uuid"));
    if (!march || march->state == kMarchStaying || isGathering(*march) || fliesInSteps(*march)) return refusal(kNoSuchMarch);
    const int item = itemOfUuid(call.player, call.params.getString("itemUUid"));
    const Dictionary& record = *configRecord(std::to_string(item));
    const std::string para = record.getString("para");
    const auto parts = splitText(para, ";");
    if (record.getInt("type") != kSpeedUpItem || record.getInt("type2") != kForMarches || parts.size() < 3) return refusal("102198");
    if (const char* why = chargeItem(call.player, item, 1)) return refusal(why);
    happened(call.player, {Deed::usedItem, 1, item});
    hasten(*march, toInt(parts[2]) * 1000.);
    return wireOf("uuid", march->uuid, "remain", addItem(call.player, item, 0));
}

static Dictionary* recallMarch(Call& call) {
    March* march = ownMarch(call);
    if (!march || march->state == kMarchReturning || isOneOf(march->method, {kGiftMarch, kMissileMarch})) return refusal(kNoSuchMarch);
    Dictionary* reply = wireOf("uuid", march->uuid);
    if (march->state == kMarchGoing && !isGathering(*march)) {
        const int item = march->method == kRallyMarch ? itemIds::kRallyRecall : itemIds::kRecallOrder;
        if (const char* why = chargeItem(call.player, item, 1)) return refusal(why);
        happened(call.player, {Deed::usedItem, 1, item});
        reply->setObject(addItem(call.player, item, 0), "remain");
    }
    turnHome(*march, Turn::recalled);
    return reply;
}

// His, and those on their way to a rally of his, which he may speed up.
static Array* ownMarches(Player& lord) {
    Array* list = Array::create();
    for (const March* march : marchesOf(lord.uid))
        if (march->target.kingdom == lord.kingdom()) list->addObject(toWire(*march, lord.uid));
    for (const March* march : movingMarches(lord.kingdom()))
        if (march->owner != lord.uid && joinerOf(lord, march->uuid)) list->addObject(toWire(*march, lord.uid));
    return list;
}

static Array* soldierCounts(Player& lord) {
    Troops home = soldiersAtHome(lord), away = soldiersAway(lord);
    Array* list = Array::create();
    for (auto& [id, record] : *configGroup("arms")) {
        const std::string unit(id.view());
        if (static_cast<Dictionary*>(record)->getInt("buildId") != kTrapWorks)
            list->addObject(wireOf("id", unit, "free", home[unit], "march", away[unit]));
    }
    return list;
}

static Dictionary* tellOwnMarches(Call& call) {
    return merged(wireOf("m", ownMarches(call.player), "army", soldierCounts(call.player), "enemy", warningsOf(call.player)),
                  staminaNews(call.player));
}

static Dictionary* tellCounts(Call& call) {
    const Id uuid = call.params.getString("uuid");
    const March* march = findMarch(uuid);
    return wireOf("uuid", uuid, "isOut", march && march->owner == call.player.uid, "soldiers", soldierCounts(call.player), "gold",
                  goldOf(call.player));
}

static Dictionary* tellMarchInDetail(Call& call) {
    const Id uuid = call.params.getString("uuid");
    const March* march = findMarch(uuid);
    const bool maySee = march && (areFriends(march->owner, call.player.uid) ||
                                  (march->owner.empty() && !march->warned.empty() && areFriends(*march->warned.begin(), call.player.uid)));
    if (!maySee) return merged(refusal(kNoSuchMarch), wireOf("uuid", uuid));
    Dictionary* detail = merged(
        detailOf(*march), wireOf("targetPointIndex", march->target.index, "marchState", march->state, "targetType", march->targetType,
                                 "marchType", march->method, "startStamp", march->start, "endStamp", march->end, "ownerUid", march->owner));
    if (march->state == kMarchStaying && march->stay.speed > 0)  // what it gathers, from when on, and at most
        setAll(*detail, "actionSpeed", march->stay.speed, "territoryStartTime", march->stay.since, "actionMax", march->stay.load);
    return detail;
}

// --- stamina

marchRules::Stamina staminaOf(Player& lord) {
    const Dictionary& world = lord.section("world");
    const auto interval = pairs(switches().getString("monster_interval"));
    const marchRules::StaminaRule rule{kMostStamina, interval.empty() ? 0 : interval[0].first, interval.empty() ? 0 : interval[0].second,
                                       effect(lord, effectIds::kStaminaSpeed)};
    return marchRules::refilled({world.getInt("stamina", kMostStamina), world.getDouble("lastStaminaTime")}, rule, marchNow());
}

void addStamina(Player& lord, int points) {
    if (points == 0) return;
    const marchRules::Stamina now = staminaOf(lord);
    setAll(lord.section("world"), "stamina", std::clamp<long long>((long long)now.points + points, 0, INT_MAX), "lastStaminaTime",
           now.time);
}

Dictionary* staminaNews(Player& lord) {
    const marchRules::Stamina now = staminaOf(lord);
    return wireOf("stamina", now.points, "lastStaminaTime", now.time);
}

int pveLevelOf(Player& lord) { return lord.section("lord").getInt("pveLevel"); }

static void fillWorldInit(Player& lord, double, Dictionary& init) {
    Dictionary* world = merged(copyOf(lord.section("world")), staminaNews(lord));
    setAll(*world, "m", ownMarches(lord), "enemy", warningsOf(lord), "maxstamina", kMostStamina);
    init.setObject(world, "world");
    Dictionary* user = copyOf(*init.getDictionary("user"));
    user->set("serverMax", int(std::size(kingdoms)));
    init.setObject(user, "user");
}

// --- attacks, which do what their target's kind of tile says

const char* checkTarget(Departure& departure) {
    const TileKind* kind = tileKindOf(departure.site ? departure.site->type : kCampTile);
    return kind && kind->check ? kind->check(departure) : kOddRequest;
}

static void arriveAtTarget(March& march, Site* site) {
    if (!site && march.targetType == kCampTile && isFree(march.target, 1)) site = &putSite({march.target, kCampTile});
    if (site) tileKindOf(site->type)->arrive(march, *site);
    else {
        if (march.targetType == kResourceTile) march.gathering = March::kFoundNothing;
        if (Player* hunter = march.method == kHuntMarch ? findLord(march.owner) : nullptr)
            reportMissed(*hunter, march.target, march.subject);
        turnRound(march);
    }
}

constexpr HandlerRow marchRequestRows[] = {
    {"common.res.syn", tellCounts},
    {"world.christmas.march.check", checkBeforeMarch<kFestiveMarch>},
    {"world.get.march", tellMarchInDetail},
    {"world.march", [](Call& call) { return depart(call.player, call.params); }},
    {"world.march.check", checkBeforeMarch<kAttackMarch>},
    {"world.march.retreat", recallMarch},
    {"world.march.spd", speedUpMarch},
    {"world.user.march", tellOwnMarches},
};

void addMarchRequests(Rules& rules) {
    rules.add(marchRequestRows);
    rules.add(EventRow{kMarchEvent, stepMarch});
    rules.add(InitRow{fillWorldInit});
    for (const MarchMethodType method : {kAttackMarch, kHuntMarch}) addMarchKind({method, true, true, checkTarget, arriveAtTarget});
}

}  // namespace server
