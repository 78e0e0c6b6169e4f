#include "marchStore.h"
#include "records/core/effectIds.h"
#include "server/alliancewar/alliancewar.h"
#include "server/deeds.h"
#include "server/exploration/exploration.h"
#include "server/exploration/prison.h"
#include "server/heroes/heroes.h"
#include "server/items/items.h"
#include "server/items/states.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include "server/stock.h"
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
Id newMarchId() { return "march" + newId(kMarches); }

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
std::vector<const March*> guardsOf(const Site& site) {
    std::vector<const March*> guards = marchesAt(site);
    std::erase_if(guards, [](const March* march) { return march->method == kJoinRallyMarch; });
    return guards;
}
const March* holderOf(const Site& site) { return site.marches.empty() ? nullptr : findMarch(site.marches[0]); }

std::vector<Id> lordsAt(const Site& site) {
    if (site.type == kCityTile) return {site.subject};
    std::vector<Id> lords;
    for (const March* march : marchesAt(site)) lords.push_back(march->owner);
    return lords;
}

bool areAllies(const Id& one, const Id& other) {
    const Player *first = lookAt(one), *second = lookAt(other);
    return first && second && first != second && !allianceIdOf(*first).empty() && allianceIdOf(*first) == allianceIdOf(*second);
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
    for (const double time : marchRules::pieceTimes(pace,
                                                    march.home.index,
                                                    march.target.index,
                                                    worldGrid::sideOf(type),
                                                    type,
                                                    march.method == kScoutMarch ? kTradeMarch : march.method))
        way.push_back(int(std::clamp(time, kShortestPiece, 1e9)));
    return way;
}

static Loads usualLoads(const March& march) {
    const Player* owner = lookAt(march.owner);
    const bool gathers = isOneOf(march.targetType, {kResourceTile, kTerritoryMineTile});
    return owner ? loadsOf(*owner, march.troops, march.hero.id, gathers) : Loads();
}

double loadOf(const March& march) {
    const Loads loads = march.loads.empty() ? usualLoads(march) : march.loads;  // older games kept none
    return loadOf(march.troops, loads) * (1 + march.bonusLoad / 100.);
}

March& launch(March planned, Dictionary* news) {
    if (planned.uuid.empty()) planned.uuid = newMarchId();
    planned.loads = usualLoads(planned);
    if (planned.gathers > 0) planned.team = planned.uuid;
    March& march = editMarch(planned.uuid) = planned;
    edit(kMarchesByOwner, march.owner + "/" + march.uuid) = true;
    setOut(march, kMarchGoing, march.way);
    if (const Site* site = siteAt(march.target); site && site->type == march.targetType)
        for (const Id& uid : lordsAt(*site)) warn(march, uid);
    tellOfMarch(march, "push.world.march", nullptr, news);
    tellWarCounts(march);
    return march;
}

// --- rallies

bool isGathering(const March& march) { return march.state == kMarchGoing && march.gathers > 0 && marchNow() < march.start; }

bool isUnderway(const March& march) {
    return march.state == kMarchGoing || (march.state == kMarchStaying && march.method == kJoinRallyMarch);
}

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

std::vector<Id> lordsWith(const March& leader) {
    std::vector<Id> lords{leader.owner};
    for (const March* march : companionsOf(leader)) lords.push_back(march->owner);
    return lords;
}

std::vector<March*> partyOf(March& leader) {
    std::vector<March*> party{&leader};
    for (March* march : companionsOf(leader))
        if (march->method == kRallyMarch && march->state == kMarchGoing) party.push_back(march);
    return party;
}

void gatherFor(March& leader, double milliseconds) {
    const double way = leader.end - leader.start;
    leader.start = marchNow() + milliseconds;
    leader.end = leader.start + way;
    leader.gathers = milliseconds;
    planStep(leader, leader.start);
    tellOfMarch(leader, "push.world.march");
}

static void keepPace(March& march, const March& leader) {
    march.pieces = leader.pieces;
    march.start = leader.start;
    march.end = leader.end;
}

static bool leaveSite(March& march);

void goAlong(March& march, const March& leader) {
    leaveSite(march);
    march.method = kRallyMarch;
    march.state = kMarchGoing;
    march.from = leader.home;
    march.target = leader.target;
    march.targetType = leader.targetType;
    march.subject = leader.subject;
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
        if (other != &march) {
            keepPace(*other, march);
            tellOfMarch(*other, "push.world.march.spd");
        }
    tellOfJoiner(march);
    if (march.state != kMarchGoing) return;
    for (const Id& uid : march.warned) tell(uid, "push.enemy.report", wireOf({{"uuid", march.uuid}, {"et", march.end}}));
    tellWarCounts(march);  // whoever reads of it sees when it arrives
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
    tellWarCountsAt(site.place);
}

// Answers whether the site has gone with it.
static bool leaveSite(March& march) {
    Site* site = editSite(march.target);
    if (!site || !std::erase(site->marches, march.uuid)) return false;
    const bool wasLast = !std::ranges::count(lordsAt(*site), march.owner);  // of his
    if (const TileKind* kind = tileKindOf(site->type); kind && kind->leave) kind->leave(march, *site);
    for (const March* other : movingMarches(march.target.kingdom))
        if (wasLast && other->state == kMarchGoing && other->target == march.target && other->warned.contains(march.owner))
            withdrawWarning(*other, march.owner);
    if (march.targetType != kCityTile) tellWarCountsAt(march.target);
    if (const March* rally = march.method == kJoinRallyMarch ? findMarch(march.team) : nullptr; rally && isGathering(*rally))
        warnAnew(*rally);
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
    // It came by way of its leader's city, and goes straight home.
    if (start != march.home) {
        March straight = march;
        straight.target.index = march.turnedAt;
        straight.method = kAttackMarch;
        return wayOf(straight, lord(march.owner));
    }
    double left = std::accumulate(march.way.begin(), march.way.end(), 0.) * share;
    std::vector<int> back;
    for (size_t i = 0; i < march.way.size() && (left >= 1 || back.empty()); left -= march.way[i++])
        back.insert(back.begin(), int(std::min<double>(left, march.way[i])));
    return back;
}

void turnHome(March& march, Turn why, Dictionary* news, Dictionary* spoils) {
    constexpr const char* pushes[] = {"push.world.march.retreat", "push.world.march.win", "push.world.march.fail", "push.world.march"};
    constexpr const char* hordePushes[] = {pushes[0], "push.monster.siege.def.fail", "push.monster.siege.def.win", pushes[3]};
    constexpr int kMessenger = 10'000;  // milliseconds: nobody is left who would have to walk
    if (!news) news = Dictionary::create();
    const std::vector<March*> companions = march.state == kMarchGoing ? companionsOf(march) : std::vector<March*>();
    if (march.state == kMarchGoing && marchNow() < march.end) withdrawWarnings(march);
    if (march.state == kMarchStaying && leaveSite(march)) news->set("empty", 1);
    const bool hasFallen = march.troops.empty() && !march.fallen.empty();
    const std::vector<int> way = wayBack(march);
    if (!findMarch(march.uuid)) return;  // its lord's city has just fallen
    setOut(march, kMarchReturning, hasFallen ? std::vector{kMessenger} : way);
    tellOfMarch(march, (march.owner.empty() ? hordePushes : pushes)[int(why)], news, spoils);
    tellWarCounts(march);
    for (March* other : companions)
        if (why == Turn::recalled) turnRound(*other);
        else turnHome(*other, Turn::done);
}

std::string loadSkillOf(const March& march) { return march.targetType == kResourceTile ? kGatheringSkill : kPlunderSkill; }

void giveBackCost(March& march, Player& lord) {
    const Price paid = std::exchange(march.paid, {});
    giveBack(lord, paid);
    for (auto [item, count] : paid.items) tellItem(lord, item);
    if (std::ranges::max(paid.resources) > 0) tell(lord, "push.city.refresh", amounts(lord));
    if (std::exchange(march.bonusLoad, 0)) giveBackArmedSkill(lord, loadSkillOf(march));
    if (std::exchange(march.hero.vehicleAttack, 0)) giveBackHeroAttackSkill(lord, march.hero.id);
    if (march.stamina <= 0) return;
    addStamina(lord, std::exchange(march.stamina, 0));
    Dictionary* news = staminaNews(lord);
    if (march.method == kDiscoveryMarch) news->set("discoveryRemainCount", expeditionsLeft(lord));
    tell(lord, "push.stamina.rollback", news);
}

void turnRound(March& march) {
    Player* lord = findLord(march.owner);
    if (!findMarch(march.uuid)) return;  // his city has just fallen
    if (lord) giveBackCost(march, *lord);
    turnHome(march, Turn::recalled);
}

void recallFrom(const Site& site) {
    for (const March* march : marchesAt(site)) turnHome(editMarch(march->uuid), Turn::recalled);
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
        else {
            give(lord, {{resource, 0, amount}});
            setAll(*totals, resourceNames[resource], amountOf(lord, resource));
        }
        if (march.method == kTradeMarch) continue;
        happened(lord, {march.stay.load > 0 ? Deed::gathered : Deed::plundered, amount, resource});
    }
    if (totals->count()) tell(lord, "push.city.refresh", totals);
    if (!booty.empty()) giveAndTell(lord, booty);
    reportSearch(lord, march);
    if (march.gathering)
        reportHarvest(lord,
                      {.place = march.target,
                       .level = march.fieldLevel,
                       .load = march.gathering == March::kGathered ? march.goods : Loot(),
                       .found = parseRewards(march.findings),
                       .wasDrivenOff = march.gathering == March::kDrivenOff});
}

void endMarch(March& march) {
    if (march.state == kMarchStaying) leaveSite(march);
    if (march.state == kMarchGoing)
        for (March* other : companionsOf(march)) turnRound(*other);
    if (march.state == kMarchGoing && marchNow() < march.end) withdrawWarnings(march);  // also what their leaving has told
    std::vector<Id> hearers(march.warned.begin(), march.warned.end());
    hearers.push_back(march.owner);
    for (const Id& address : idsOf(kWatches))
        if (read(kWatches, address)->marches.contains(march.uuid)) {
            edit(kWatches, address).marches.erase(march.uuid);
            hearers.push_back(address);
        }
    tell(hearers, "push.world.march.del", wireOf("uuid", march.uuid));
    cancel("march." + march.uuid);
    erase(kMovingMarches, movingKey(march));
    erase(kMarchesByOwner, march.owner + "/" + march.uuid);
    erase(kMarches, march.uuid);
    // Of one that returns, that was told when it turned.
    if (march.state != kMarchReturning) tellWarCounts(march);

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
    // Settled, before anything depends on his bonuses. If his city falls by that, this march has ended.
    findLord(march.owner);
    if (!findMarch(march.uuid)) return;
    Site* site = editSite(march.target);
    if (march.state == kMarchStaying) {
        const TileKind* kind = site ? tileKindOf(site->type) : nullptr;
        return kind && kind->due ? kind->due(march, *site) : turnHome(march, Turn::done);
    }
    const MarchKind* kind = marchKindOf(march.method);
    if (!kind) return turnRound(march);
    if (kind->leave && marchNow() < march.end) {
        planStep(march, march.end);
        return kind->leave(march);
    }
    if (site && site->type == kCityTile) {  // Settled too, which may let his city fall.
        findLord(site->subject);
        site = editSite(march.target);
    }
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
static void logAssault(const Player& enemy, const Site& site, const Id& city) {
    const Player* victim = lookAt(site.type == kResourceTile && holderOf(site) ? holderOf(site)->owner : city);
    if (!victim) return;
    std::vector<std::string> words{victim->uid,
                                   victim->name(),
                                   std::to_string(site.place.tile().x),
                                   std::to_string(site.place.tile().y),
                                   allianceTagOf(enemy),
                                   enemy.name(),
                                   std::to_string(site.place.kingdom)};
    if (city.empty()) words.insert(words.begin() + 2, site.subject);
    logAllianceEvent(allianceIdOf(*victim), city.empty() ? kGatherersAttacked : kCityAttacked, words);
}

BattleOutcome fightFor(March& attacker, Site& site, const Assault& assault) {
    if (const Player* enemy = lookAt(attacker.owner)) logAssault(*enemy, site, assault.city);
    std::vector<Id> defenders;
    const std::vector<March*> party = partyOf(attacker);
    Battle setup{{}, assault.city, {}, assault.breaksOff, assault.isMerciful};
    for (const March* march : party)
        setup.attackers.push_back({march->owner, march->troops, march->hero, march->owner.empty() ? hordeOf(*march) : ""});
    for (const March* march : guardsOf(site)) {
        defenders.push_back(march->uuid);
        setup.defenders.push_back({march->owner, march->troops, march->hero});
    }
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
            if (site.type == kResourceTile) lightenGatherer(march);
            if (isOnline(march.owner)) tell(march.owner, "push.world.march.add", toWire(march, march.owner));
            continue;
        }
        // What it has gathered stays in the field.
        march.stay.load = 0;
        if (march.gathering) march.gathering = March::kDrivenOff;
        march.findings.clear();
        turnHome(march, Turn::lost);
    }
    return outcome;
}

// Setting out to fight ends a shield. Whoever has one was never asked whether he would fight, or has raised it since.
bool givesWay(const March& march, const March& holder) { return areFriends(holder.owner, march.owner) || isShielded(*lookAt(march.owner)); }

static void returnEmptyHanded(March& march) {
    if (march.targetType == kResourceTile) march.gathering = March::kFoundNothing;
    turnRound(march);
}

bool takeSite(March& march, Site& site, Dictionary& news) {
    const March* holder = holderOf(site);
    if (!holder) return true;
    if (givesWay(march, *holder)) {
        returnEmptyHanded(march);
        return false;
    }
    // One that only its holder has kept must last until it changes hands.
    if (site.end > 0) site.end = std::max(site.end, turnTime() + 1);
    // A camp goes with its last troops.
    const Site before = site;
    news.set("fight", 1);
    const BattleOutcome outcome = fightFor(march, site);
    reportBattle(outcome, {.place = before.place, .tile = before.type, .subject = before.subject});
    const bool hasWon = outcome.winner == Winner::attacker;
    if (!hasWon) turnHome(march, Turn::lost, &news);
    if (hasWon && !siteAt(before.place)) putSite(before).marches.clear();
    return hasWon;
}

// --- stamina. What has come back by one speed stays when that changes.

constexpr const char* kStaminaSpeed = "_staminaSpeed";  // per cent faster, as "lastStaminaTime" is meant for

marchRules::Stamina staminaOf(Player& lord) {
    const Dictionary& world = lord.section("world");
    const auto interval = pairs(switches().getString("monster_interval"));
    const marchRules::StaminaRule rule{kMostStamina,
                                       interval.empty() ? 0 : interval[0].first,
                                       interval.empty() ? 0 : interval[0].second,
                                       lord.state->getDouble(kStaminaSpeed)};
    return marchRules::refilled({world.getInt("stamina", kMostStamina), world.getDouble("lastStaminaTime")}, rule, marchNow());
}

void addStamina(Player& lord, int points) {
    if (points == 0) return;
    const marchRules::Stamina now = staminaOf(lord);
    setAll(lord.section("world"),
           {{"stamina", std::clamp<long long>((long long)now.points + points, 0, INT_MAX)}, {"lastStaminaTime", now.time}});
}

Dictionary* staminaNews(Player& lord) {
    const marchRules::Stamina now = staminaOf(lord);
    return wireOf({{"stamina", now.points}, {"lastStaminaTime", now.time}});
}

static void followStaminaSpeed(Player& lord, double, std::vector<Message>&) {
    const double speed = effect(lord, effectIds::kStaminaSpeed);
    if (speed == lord.state->getDouble(kStaminaSpeed)) return;
    merged(&lord.section("world"), staminaNews(lord));
    lord.state->set(kStaminaSpeed, speed);
}

int pveLevelOf(Player& lord) { return lord.section("lord").getInt("pveLevel"); }

// --- attacks, which do what their target's kind of tile says

const char* checkTarget(Departure& departure) {
    const TileKind* kind = tileKindOf(departure.site ? departure.site->type : kCampTile);
    return kind && kind->check ? kind->check(departure) : kOddRequest;
}

void missTarget(March& march) {
    if (march.method == kHuntMarch || march.targetType == kBossTile)
        for (const Id& uid : lordsWith(march))
            if (Player* hunter = findLord(uid)) reportMissed(*hunter, march.target, march.subject);
    tellInVain(march);
    returnEmptyHanded(march);
}

void arriveAtTarget(March& march, Site* site) {
    if (!site && march.targetType == kCampTile && isFree(march.target, 1)) site = &putSite({march.target, kCampTile});
    if (site) tileKindOf(site->type)->arrive(march, *site);
    else missTarget(march);
}

// --- a damaged store

// Of what it has lost others still speak: lists, sites, those who follow a leader, soldiers and heroes who are away.
static void mendMarches(double) {
    for (const Id& uuid : idsOf(kMarches))
        if (const Id& owner = findMarch(uuid)->owner; !owner.empty() && !lookAt(owner)) erase(kMarches, uuid);
    for (const Kind<bool> index : {kMarchesByOwner, kMovingMarches})
        for (const Id& key : idsOf(index))
            if (!findMarch(key.substr(key.find('/') + 1))) erase(index, key);
    for (const Place place : changedSites()) {
        const Site* site = siteAt(place);
        if (!site || std::ranges::all_of(site->marches, findMarch)) continue;
        std::vector<Id>& marches = editSite(place)->marches;
        std::erase_if(marches, [](const Id& uuid) { return !findMarch(uuid); });
        if (marches.empty() && site->type == kCampTile) removeSite(place);
    }

    std::map<Id, Troops> marching;
    std::set<std::pair<Id, int>> heroes;
    for (const Id& uuid : idsOf(kMarches)) {
        March& march = editMarch(uuid);
        for (auto& [id, count] : march.troops) marching[march.owner][id] += count;
        heroes.emplace(march.owner, march.hero.id);
        edit(kMarchesByOwner, march.owner + "/" + uuid) = true;
        if (march.state != kMarchStaying) edit(kMovingMarches, movingKey(march)) = true;
        const bool follows = !march.team.empty() && (march.state == kMarchGoing || march.targetType == kCityTile);
        if (follows && march.state != kMarchReturning && !findMarch(march.team)) turnHome(march, Turn::recalled);
        else if (march.state != kMarchStaying && !timeOf("march." + uuid) && !(follows && march.team != uuid)) planStep(march, march.end);
    }
    for (const Player* each : lookAtAll()) {
        if (soldiersAway(*each) != marching[each->uid]) setAway(lord(each->uid), marching[each->uid]);
        if (const Array* all = each->state->getArray("userHero"))
            for (const Dictionary* hero : rows(*all))
                if (const int id = hero->getInt("heroId"); hero->getInt("heroState") == kHeroMarches && !heroes.contains({each->uid, id}))
                    setHeroPlace(lord(each->uid), id, kHeroFree);
    }
}

void addMarchSteps(Rules& rules) {
    rules.add(MendRow{"marches", mendMarches});
    rules.add(EventRow{kMarchEvent, stepMarch});
    rules.add(FollowRow{followStaminaSpeed});
    for (const MarchMethodType method : {kAttackMarch, kHuntMarch}) addMarchKind({method, true, true, checkTarget, arriveAtTarget});
}

}  // namespace server
