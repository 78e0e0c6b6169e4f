// What troops do in the open: camp, gather, hunt hordes and search ruins.
#include "engine/base/convert.h"
#include "marchStore.h"
#include "records/troops/soldierIds.h"
#include "server/alliancewar/territory.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/holidays/holidays.h"
#include "server/items/items.h"
#include "server/lord/skillTrees.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include <cmath>
#include <random>

namespace server {
namespace {

// Of a tile that somebody may hold.
const char* checkHeldTile(Departure& departure) {
    const March* holder = departure.site ? holderOf(*departure.site) : nullptr;
    if (holder && areFriends(holder->owner, departure.lord.uid)) return "march_held_by_friend";
    departure.endsShield = holder;
    return nullptr;
}

void occupy(March& march, Site& site, void (*begin)(March&, Site&)) {
    Dictionary* news = Dictionary::create();
    const Place place = site.place;
    if (!takeSite(march, site, *news)) return;
    Site& taken = *editSite(place);
    if (begin) begin(march, taken);
    else reportCamp(lord(march.owner), taken, march.troops);
    stayAt(march, taken, news);
    if (news->has("fight")) tellTileChanged(place);
}

// --- camps

const char* checkCamp(Departure& departure) {
    if (!departure.site && (!isFree(departure.march.target, 1) || worldGrid::isInCentre(departure.march.target.tile()))) return "108733";
    if (departure.march.method == kHuntMarch) return kTargetGone;  // it was meant for a horde
    departure.march.targetType = kCampTile;
    return checkHeldTile(departure);
}

void describeCamp(const Site&, Dictionary&) {}
void pitchCamp(March& march, Site& site) { occupy(march, site, nullptr); }
void leaveCamp(March&, Site& camp) { removeSite(camp.place); }

// --- fields

constexpr int kSkillBonus = 50;

double gatheringSpeed(Player& lord, const Site& field) {
    return fieldSpeed(field) * std::max(0.01, 1 + (effect(lord, effectIds::kGathering) + territoryGathering(lord, field.place)) / 100);
}

long long gatheredBy(const March& march) {
    const March::Stay& stay = march.stay;
    return std::min(stay.load, stay.collected + (long long)((marchNow() - std::max(stay.since, stay.changed) + 1) / 1000 * stay.speed));
}

void planGatheringEnd(March& march) {
    planStay(march, std::ceil(marchNow() + double(march.stay.load - march.stay.collected) / march.stay.speed * 1000));
}

void describeField(const Site& field, Dictionary& tile) {
    setAll(tile, {{"t1", field.subject}, {"l", field.level}, {"v", field.stock.begin()->second}, {"rt", field.end}});
}

const char* checkField(Departure& departure) {
    if (!mayGather(departure.lord, toInt(departure.site->subject))) return "102196";
    if (const char* why = whyNotHisField(*departure.site, departure.lord)) return why;
    if (isSkillArmed(departure.lord, kGatheringSkill)) departure.march.bonusLoad = kSkillBonus;
    if (const char* why = checkHeldTile(departure)) return why;
    if (!departure.params.has("soldiers") || !departure.site->marches.empty()) return nullptr;
    for (const March* rival : movingMarches(departure.site->place.kingdom))
        if (rival->state == kMarchGoing && rival->target == departure.site->place && rival->owner != departure.lord.uid)
            tell(rival->owner,
                 "push.world.march.compete",
                 wireOf({{"userName", departure.lord.name()}, {"targetPoint", rival->target.index}}));
    return nullptr;
}

long long loadFrom(const Site& field, const March& march) {
    const auto [resource, left] = *field.stock.begin();
    return std::clamp((long long)(loadOf(march) / weightOf(resource)), 1LL, left);
}

void beginGathering(March& march, Site& field) {
    march.stay = {.speed = gatheringSpeed(lord(march.owner), field), .load = loadFrom(field, march)};
    march.gathering = March::kGathered;
    march.fieldLevel = field.level;
    planGatheringEnd(march);
}

void occupyField(March& march, Site& field) { occupy(march, field, beginGathering); }

void detailOfField(const Site& field, Player& asker, Dictionary& reply) {
    setAll(reply, {{"tq", field.stock.begin()->second}, {"spdraw", fieldSpeed(field)}});
    if (isSkillArmed(asker, kGatheringSkill)) setAll(reply, "armyloadMultiple", kSkillBonus);
    if (isInOwnTerritory(asker, field.place)) setAll(reply, "territory_positive_effect", 1);
    if (const March* march = holderOf(field))
        setAll(reply,
               {{"q", march->stay.load},
                {"spd", march->stay.speed},
                {"sdt", march->stay.since},
                {"collected", march->stay.collected},
                {"changeCollectSpdTime", march->stay.changed}});
}

void leaveField(March& march, Site& field) {
    auto& [resource, left] = *field.stock.begin();
    left -= march.goods[resource] = gatheredBy(march);
    if (left <= 0) removeSite(field.place);
}

void countGathered(March& march) {  // before its speed or load changes
    march.stay.collected = gatheredBy(march);
    march.stay.changed = marchNow();
}

void followGatheringSpeed(Player& lord, double, std::vector<Message>&) {
    for (const March* known : marchesOf(lord.uid)) {
        const Site* field = known->state == kMarchStaying && known->targetType == kResourceTile ? siteAt(known->target) : nullptr;
        const double speed = field ? gatheringSpeed(lord, *field) : 0;
        if (!field || known->stay.speed == speed) continue;
        March& march = editMarch(known->uuid);
        countGathered(march);
        march.stay.speed = speed;
        planGatheringEnd(march);
        tell(lord, "push.world.res.spd", toWire(march, lord.uid));
    }
}

// --- hordes

void describeHorde(const Site& horde, Dictionary& tile) {
    if (isEventMonster(horde.subject))
        return setAll(tile,
                      {{"t1", horde.subject},
                       {"l", horde.level},
                       {"st", horde.start},
                       {"rt", horde.end},
                       {"mmhp", 1},
                       {"mchp", 1},
                       {"mrn", horde.stock.at(0)}});
    setAll(tile,
           {{"t1", horde.subject},
            {"l", horde.level},
            {"st", horde.start},
            {"rt", horde.end},
            {"mmhp", sizeOf(troopsOfRecord(horde.subject))},
            {"mchp", sizeOf(troopsAt(horde))}});
}

void detailOfHorde(const Site& horde, Player&, Dictionary& reply) { describeHorde(horde, reply); }

const char* checkHorde(Departure& departure) {
    if (isEventMonster(departure.site->subject)) return kTargetGone;
    if (departure.site->level > pveLevelOf(departure.lord) + 1) return "march_horde_too_strong";
    departure.march.method = kHuntMarch;
    departure.march.stamina = switchOf("monster_decr");
    return nullptr;
}

// His first victory over hordes of this level. -> the turret points that it brings
int rankUp(Player& hunter, int level) {
    const int points = (level - pveLevelOf(hunter)) * kTurretPointsOfHorde;
    hunter.section("lord").set("pveLevel", level);
    tellDefenderTrees(hunter);
    return points;
}

Dictionary* spoilsOfHorde(Player& hunter, const std::string& id, Hunt& report) {
    const Dictionary& record = *configRecord("drops" + id);
    const int level = configRecord(id)->getInt("level");
    report.rewards = drawContents(record, 1);
    Dictionary* spoils = merged(wireOf("reward", give(hunter, report.rewards)), staminaNews(hunter));
    if (level > pveLevelOf(hunter)) {
        report.skillPoints = rankUp(hunter, level);
        const Rewards first = parseRewards(record.getString("first"));
        spoils->setObject(give(hunter, first), "killReward");
        report.rewards.insert(report.rewards.end(), first.begin(), first.end());
        report.isFirstKill = true;
    }
    happened(hunter, {Deed::beatHorde, 1, toInt(id), level});
    return spoils;
}

void huntHorde(March& march, Site& horde) {
    const BattleOutcome outcome = fightFor(march, horde, {.garrison = Force{"", troopsAt(horde), {}, horde.subject}, .breaksOff = true});
    horde.troops = outcome.defenders.back().standing;
    const long long left = outcome.winner == Winner::attacker ? 0 : sizeOf(horde.troops);
    Dictionary* news = wireOf({{"fight", 1}, {"mchp", left}, {"mId", horde.subject}});
    Hunt report{march.target, march.subject, left, sizeOf(troopsOfRecord(march.subject))};
    if (left > 0) {
        reportHunt(outcome, report);
        return turnHome(march, Turn::lost, news);
    }
    removeSite(march.target);
    Dictionary* spoils = spoilsOfHorde(lord(march.owner), march.subject, report);
    reportHunt(outcome, report);
    turnHome(march, Turn::won, news, spoils);
}

// The tutorial's horde stands only on the player's screen. It counts as his first, and he wins with whomever he has.
Dictionary* winTutorialFight(Call& call) {
    if (pveLevelOf(call.player) > 0) return Dictionary::create();
    const std::string horde = std::to_string(kFirstHorde);
    const Troops enemies = troopsOfRecord(horde);
    const Rewards prize = parseRewards(configRecord("drops" + horde)->getString("first"));
    constexpr int kEnough = 50;
    Troops hunters = partOfArmy(call.player, 1);
    hunters[soldierIds::kRecruit] += int(std::max(0LL, kEnough - sizeOf(hunters)));
    BattleOutcome outcome =
        battle({.attackers = {{call.player.uid, hunters}}, .defenders = {{"", enemies, {}, horde}}, .breaksOff = true, .isDemo = true});
    ForceOutcome& own = outcome.attackers[0];  // all come home
    own.standing = own.troops;
    own.wounded = own.dead = {};
    const Place place{call.player.kingdom(), call.params.getInt("index")};
    const int points = rankUp(call.player, 1);
    Dictionary* reply = wireOf("firstKillReward", give(call.player, prize));
    reportHunt(outcome,
               {.place = worldGrid::isIndex(place.index) ? place : cityOf(call.player),
                .horde = horde,
                .most = sizeOf(enemies),
                .rewards = prize,
                .isFirstKill = true,
                .skillPoints = points});
    happened(call.player, {Deed::beatHorde, 1, kFirstHorde, 1});
    return reply;
}

// --- ruins

constexpr double kFindingTime = 180'000;

double searchTime(int choice) { return switchOf("worldmap_time", fmt::format("k{}", choice).c_str()) * 60'000.; }

// One that is being searched stays open. Nobody shuts it to others: each finds things of his own.
void describeRuin(const Site& ruin, Dictionary& tile) {
    double end = ruin.end;
    for (const March* searcher : marchesAt(ruin)) end = std::max(end, searcher->stay.until / 1000);
    setAll(tile, {{"st", ruin.start}, {"rt", end}});
}

const char* checkRuin(Departure& departure) {
    const int choice = departure.march.stay.choice = departure.params.getInt("ept", 1);
    if (searchTime(choice) <= 0) return kOddRequest;
    for (const March* other : marchesOf(departure.lord.uid))
        if (other->targetType == kRuinTile && other->state != kMarchReturning) return "march_one_ruin";
    return marchNow() + searchTime(choice) > departure.site->end * 1000 ? "march_ruin_closes" : nullptr;
}

void enterRuin(March& march, Site& ruin) {
    march.stay.until = marchNow() + searchTime(march.stay.choice);
    march.stay.log = Array::create();
    planStay(march, marchNow() + kFindingTime);
    stayAt(march, ruin);
}

const Dictionary& drawFinding(const March& march) {
    std::seed_seq seed{unsigned(std::hash<Id>()(march.uuid)), unsigned(march.stay.log->count())};
    std::minstd_rand dice(seed);
    const Dictionary& findings = *configGroup("ruin_finding");
    int total = 0;
    for (auto& [id, finding] : findings) total += static_cast<Dictionary*>(finding)->getInt("weight");
    int drawn = int(dice() % std::max(1, total));
    for (auto& [id, finding] : findings)
        if ((drawn -= static_cast<Dictionary*>(finding)->getInt("weight")) < 0) return *static_cast<Dictionary*>(finding);
    return *Dictionary::create();
}

// What a finding does to the march; answers it as the log has it. Deeper zones give more.
Dictionary* find(March& march, const Dictionary& finding, int zone) {
    enum { kFight, kItem, kTrap, kResources };
    const int kind = finding.getInt("kind"), what = finding.getInt("what"), amount = finding.getInt("amount");
    const auto keep = [&](int thing, int count) {
        march.findings += fmt::format("{}{};{}", march.findings.empty() ? "" : "|", thing, count);
    };
    Dictionary* entry = wireOf({{"t", kind}, {"time", marchNow()}});
    if (kind == kFight) {
        const bool hasWon = sizeOf(march.troops) >= sizeOf(troopsOfRecord(std::to_string(what)));
        setAll(*entry, {{"npcId", std::to_string(what)}, {"fr", hasWon}, {"exp", hasWon ? amount * zone : 0}});
        if (hasWon) keep(Reward::kExp, amount * zone);
    } else if (kind == kItem) {
        setAll(*entry, "itemId", std::to_string(what));
        keep(what, 1);
    } else if (kind == kTrap) {
        Troops hurt;
        for (auto& [unit, count] : march.troops)
            if (const int share = int((long long)count * amount / 1000); share > 0) count -= hurt[unit] = share;
        if (hurt.empty()) return find(march, *wireOf({{"kind", kResources}, {"what", 3}, {"amount", 100}}), zone);  // too few to set it off
        takeLosses(lord(march.owner), hurt, Fell::away);
        setAll(*entry, "dead", toWire(hurt));
    } else {
        setAll(*entry, {{"resType", std::to_string(what)}, {"resValue", std::to_string(amount * zone)}});
        keep(what, amount * zone);
    }
    return entry;
}

void searchRuin(March& march, Site& ruin) {
    Dictionary* entry = find(march, drawFinding(march), ruin.level);
    march.stay.log->addObject(entry);
    tell(march.owner, "push.world.explore", entry);
    if (marchNow() >= march.stay.until) turnHome(march, Turn::done);
    else planStay(march, std::min(march.stay.until, marchNow() + kFindingTime));
}

void detailOfRuin(const Site& ruin, Player& asker, Dictionary& reply) {
    for (const March* march : marchesAt(ruin))
        if (march->owner == asker.uid)
            setAll(reply, {{"erp", march->stay.log.get()}, {"st", march->stay.since}, {"et", march->stay.until}});
}

constexpr TileKind wildTiles[] = {
    {kCampTile, describeCamp, checkCamp, pitchCamp, nullptr, nullptr, leaveCamp},
    {kResourceTile, describeField, checkField, occupyField, detailOfField, nullptr, leaveField},
    {kMonsterTile, describeHorde, checkHorde, huntHorde, detailOfHorde},
    {kRuinTile, describeRuin, checkRuin, enterRuin, detailOfRuin, searchRuin},
};

const char* useStaminaItem(ItemUse& use) {
    addStamina(use.player, use.amount());
    merged(&use.effects, staminaNews(use.player));
    tell(use.player, "push.stamina.rollback", staminaNews(use.player));
    return nullptr;
}

}

void lightenGatherer(March& march) {
    const Site& field = *siteAt(march.target);
    countGathered(march);
    march.stay.load = std::clamp(loadFrom(field, march), march.stay.collected, march.stay.load);
    planGatheringEnd(march);
}

bool mayGather(const Player& lord, int resource) {
    constexpr int kAlloy = 1, kSteel = 2;
    return highestLevel(lord, kHeadquarters) >= (resource == kSteel   ? switchOf("building_base", "k3")
                                                 : resource == kAlloy ? switchOf("building_base", "k4")
                                                                      : 0);
}

void addWildRules(Rules& rules) {
    for (const TileKind& kind : wildTiles) addTileKind(kind);
    rules.add(FollowRow{followGatheringSpeed});
    rules.add(HandlerRow{"tutorial.battle", winTutorialFight});
    addItemKind({3, 13, [](ItemUse& use) { return staminaOf(use.player).points >= kMostStamina ? "103746" : useStaminaItem(use); }});
}

}  // namespace server
