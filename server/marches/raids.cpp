// What lords do to each other's cities: attack and plunder, scout, reinforce and trade. Virtual players are attacked likewise.
#include "engine/base/convert.h"
#include "marchStore.h"
#include "records/alliance/tradeRules.h"
#include "server/alliance/alliance.h"
#include "server/alliancewar/alliancewar.h"
#include "server/alliancewar/territory.h"
#include "server/city/city.h"
#include "server/city/defence.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/deeds.h"
#include "server/exploration/prison.h"
#include "server/items/states.h"
#include "server/lord/profiles.h"
#include "server/mail/mail.h"
#include "server/payment/monthCards.h"
#include "server/reports/reports.h"
#include <cmath>

namespace server {
namespace {

constexpr int kPlunderBonus = 50, kWallBlow = 100, kBurningSeconds = 1800;
constexpr const char* kShielded = "march_target_shielded";

// --- a city on the map

// Seconds, as tiles have them.
double markEnd(const Player& lord, int state) {
    constexpr double kFarOff = 4e9;
    return !hasState(lord, state) ? 0 : stateEnd(lord, state) < 0 ? kFarOff : std::floor(stateEnd(lord, state) / 1000);
}
double shieldEnd(const Player& lord) { return markEnd(lord, stateOfKind(lord, kShieldKind)); }
// By the commander's skill, or by an item.
double resourceShieldEnd(const Player& lord) {
    constexpr int kResourceShieldKind = 18;
    return std::max(markEnd(lord, stateIds::kNoPlunder), markEnd(lord, stateOfKind(lord, kResourceShieldKind)));
}

void describeCity(const Site& city, Dictionary& tile) {
    const Player* lord = lookAt(city.subject);
    if (!lord) return;
    const Dictionary& user = lord->section("user");
    describeLord(*lord, tile);
    setAll(tile,
           {{"l", highestLevel(*lord, kHeadquarters)},
            {"pt", shieldEnd(*lord)},
            {"ft", std::floor(lord->section("world").getDouble("ft") / 1000)},
            {"pt_resource", resourceShieldEnd(*lord)},
            {"cf", user.getString("countryflag", "UN")},
            {"pic", user.getString("pic")},
            {"officer", user.getString("officer")},
            {"un_officer", user.getString("un_officer")}});
    for (const int state : {stateIds::kAirDefence, 500901, 500902})
        if (hasState(*lord, state)) setAll(tile, std::to_string(state).c_str(), markEnd(*lord, state));
    if (const int skin = stateOfKind(*lord, kSkinKind))
        setAll(tile, {{"sid", skin}, {"set", stateEnd(*lord, skin) < 0 ? -1 : markEnd(*lord, skin)}});
    if (isGuest(*lord)) setAll(tile, "srcServer", homeKingdomOf(*lord));
    if (hasCardBenefit(*lord, CardBenefit::badge)) setAll(tile, "brand", user.getInt("brand"));
    if (Array* troubles = troublesOf(*lord); troubles->count()) setAll(tile, "buffList", troubles);
}

// Shields begin in many rules. Whichever it was, the map hears of it after that turn.
struct ShownMark {
    const char *key, *push;
    double (*end)(const Player&);
};
constexpr ShownMark shownMarks[] = {{"pt", "push.world.get", shieldEnd}, {"pt_resource", "push.world.resource.prt", resourceShieldEnd}};

bool isOutdated(Player& lord, const ShownMark& mark) {
    const Dictionary* shown = lord.state->getDictionary("_shownMarks");
    const double known = shown ? shown->getDouble(mark.key) : 0;
    return (known > turnTime() ? known : 0) != mark.end(lord);
}

void fall(Player& lord) {
    const Place place = cityOf(lord);
    releaseConvicts(lord);
    endMarchesOf(lord);
    clearCity(lord);
    lord.section("world").set("ft", 0);
    tellCityLeft(lord, place);
    tell(lord, "push.world.user.crash", Dictionary::create());
}

double cityFallsAt(Player& lord) { return cityOf(lord).index ? wallFallsAt(lord) : 0; }

void settleCity(Player& lord, double now, std::vector<Message>&) {
    if (const double time = cityFallsAt(lord); time > 0 && time <= now) fall(lord);
}

void showMarks(Player& lord, double, std::vector<Message>&) {
    const Place place = cityOf(lord);
    for (const ShownMark& mark : shownMarks) {
        if (!isOutdated(lord, mark)) continue;
        setAll(lord.section("_shownMarks"), mark.key, mark.end(lord));
        if (place.index)
            tell(watchersOf(place), mark.push, wireOf({{"i", place.index}, {"serverId", place.kingdom}, {mark.key, mark.end(lord)}}));
    }
}

// --- attacking

const char* whyNoEnemy(const Id& attacker, const Site& site) {
    const std::vector<Id> lords = lordsAt(site);
    if (lords.empty() ? isBuildingOf(site, attacker) : areFriends(lords[0], attacker)) return "march_target_friend";
    return site.type == kCityTile && isShielded(*lookAt(site.subject)) ? kShielded : nullptr;
}

const char* checkRaid(Departure& departure) {
    departure.endsShield = isOneOf(departure.site->type, {kCityTile, kVirtualPlayerTile});
    if (departure.endsShield && departure.march.method == kHuntMarch) return kTargetGone;  // it was meant for a horde
    if (isSkillArmed(departure.lord, kPlunderSkill)) departure.march.bonusLoad = kPlunderBonus;
    return whyNoEnemy(departure.lord.uid, *departure.site);
}

// Of each resource in proportion, as much as the survivors carry; each has his share of it. Answers what they took.
std::map<int, long long> loadBooty(March& leader, const std::map<int, long long>& within) {
    const std::vector<March*> party = partyOf(leader);
    double weight = 0, load = 0;
    std::vector<double> loads;
    for (auto [resource, amount] : within) weight += double(amount) * weightOf(resource);
    for (const March* march : party) load += loads.emplace_back(loadOf(*march));
    std::map<int, long long> taken;
    for (auto [resource, amount] : within) {
        if (amount <= 0 || load <= 0) continue;
        long long left = taken[resource] = weight <= load ? amount : (long long)(double(amount) * load / weight + 1e-6);
        for (size_t i = party.size(); i-- > 0;)
            left -= party[i]->goods[resource] = i == 0 ? left : (long long)(double(taken[resource]) * loads[i] / load);
    }
    return taken;
}

std::map<Id, Loot> lootOf(March& leader) {
    std::map<Id, Loot> loot;
    for (const March* march : partyOf(leader)) loot[march->owner] = march->goods;
    return loot;
}

void plunder(March& march, Player& victim) {
    if (isPlunderBarred(victim)) return;
    for (auto [resource, amount] : loadBooty(march, plunderable(victim))) addAmount(victim, resource, -double(amount));
    tell(victim, "push.city.refresh", amounts(victim));
    for (const March* each : partyOf(march)) notePlunder(victim.uid, each->owner, each->goods);
}

void raidCity(March& march, Site& city) {
    if (whyNoEnemy(march.owner, city)) return missTarget(march);
    const Place place = city.place;
    Player& victim = lord(city.subject);
    const BattleOutcome outcome = fightFor(march, city, {.city = victim.uid});
    const bool hasWon = outcome.winner == Winner::attacker;
    noteRaid(march, victim, hasWon);
    consoleAbsent(victim, !hasWon);
    FoughtFor report{.place = place};
    if (!hasWon) {
        reportBattle(outcome, report);
        return turnHome(march, Turn::lost, wireOf("fight", 1));
    }
    plunder(march, victim);
    report.isResourceShielded = isPlunderBarred(victim);
    report.loot = lootOf(march);
    for (auto [lord, goods] : lootOf(march))
        for (auto [resource, amount] : goods) report.loot[victim.uid][resource] -= amount;
    reportBattle(outcome, report);
    turnHome(march, Turn::won, wireOf({{"fight", 1}, {"ft", inMilliseconds(turnTime()) + kBurningSeconds * 1000}}));
    strikeWall(victim, kWallBlow);
    if (!cityOf(victim).index) happened(lord(march.owner), {Deed::destroyedCity});
}

void describeVirtualPlayer(const Site& site, Dictionary& tile) {
    const Dictionary& record = *configRecord(site.subject);
    setAll(tile,
           {{"t1", site.subject},
            {"o", record.getString("nick")},
            {"no", record.getString("name")},
            {"l", site.level},
            {"spic", record.getString("pic")},
            {"ai", ""},
            {"vpus", 0},
            {"ft", site.fireEnd}});
}

void raidVirtualPlayer(March& march, Site& site) {
    const BattleOutcome outcome =
        fightFor(march, site, {.garrison = Force{"", troopsAt(site), {}, configRecord(site.subject)->getString("nick")}});
    if (outcome.winner != Winner::attacker) {
        site.troops = outcome.defenders.back().standing;
        reportBattle(outcome, {.place = site.place, .tile = site.type, .subject = site.subject});
        return turnHome(march, Turn::lost, wireOf("fight", 1));
    }
    site.troops.clear();  // new guards for the next one
    const Loot taken = loadBooty(march, site.stock);
    reportBattle(outcome, {.place = site.place, .tile = site.type, .subject = site.subject, .loot = lootOf(march)});
    for (auto [resource, amount] : taken) site.stock[resource] -= amount;
    site.fireEnd = std::floor(turnTime()) + kBurningSeconds;
    if (std::ranges::all_of(site.stock, [](auto& entry) { return entry.second <= 0; })) site.end = std::min(site.end, site.fireEnd);
    turnHome(march, Turn::won, wireOf({{"fight", 1}, {"vpUuid", site.subject}, {"ft", site.fireEnd * 1000}}));
}

void detailOfTarget(const Site&, Player& asker, Dictionary& reply) {
    if (isSkillArmed(asker, kPlunderSkill)) setAll(reply, "armyloadMultiple", kPlunderBonus);
}

// --- scouting

int scoutPrice(const Site& site) {
    constexpr int kFoodALevel = 100;
    const std::vector<Id> lords = lordsAt(site);
    return kFoodALevel * std::max(1, lords.empty() ? site.level : highestLevel(*lookAt(lords[0]), kHeadquarters));
}

bool canBeScouted(const Site* site) {
    if (!site || site->type == kDiscoveryTile) return false;
    return site->type == kVirtualPlayerTile || !lordsAt(*site).empty() || emptyBuilding(*site);
}

const char* checkScout(Departure& departure) {
    if (highestLevel(departure.lord, kRadar) < 1) return "march_needs_radar";
    if (!canBeScouted(departure.site)) return kTargetGone;
    departure.price.resources[Reward::kFood] = scoutPrice(*departure.site);
    departure.endsShield = true;
    return whyNoEnemy(departure.lord.uid, *departure.site);
}

void comeInVain(March& march) {
    tellInVain(march);
    turnRound(march);
}

void scout(March& march, Site* site) {
    if (!canBeScouted(site) || whyNoEnemy(march.owner, *site)) return comeInVain(march);
    happened(lord(march.owner), {Deed::scouted});
    reportScouting(lord(march.owner), *site);
    turnHome(march, Turn::done);
}

Dictionary* tellScoutPrice(Call& call) {
    March march{.method = kScoutMarch, .home = cityOf(call.player), .target = {call.player.kingdom(), call.params.getInt("point")}};
    Dictionary* reply = wireOf("point", march.target.index);
    const Site* site = siteAt(march.target);
    if (!canBeScouted(site)) return merged(refusal(kTargetGone), reply);
    march.target = site->place;
    long long time = 0;
    for (int piece : wayOf(march, call.player)) time += piece;
    const std::vector<Id> lords = lordsAt(*site);
    if (const Dictionary* building = emptyBuilding(*site)) reply->set("tItemId", building->getString("tItemId"));
    setAll(*reply,
           {{"scoutTime", time},
            {"scoutCost", scoutPrice(*site)},
            {"pic",
             lords.empty() ? configRecord(site->subject)->getString("pic") : lookAt(lords[0])->section("user").getString("pic", "g044")}});
    return reply;
}

// --- helping

bool isCity(const Site* site) { return site && site->type == kCityTile; }
bool isAlliedCity(const Site* site, const Id& uid) { return isCity(site) && areAllies(site->subject, uid); }
const char* whyNoAlly(const Site* site, const Id& uid) {
    return isAlliedCity(site, uid) ? nullptr : isCity(site) ? "march_no_ally" : kTargetGone;
}
}

long long embassyRoom(const Player& host) {
    const int plain = levelSum(host, kEmbassy, "para3");
    return plain > 0 ? plain + int(effect(host, effectIds::kReinforcementRoom)) : 0;
}

namespace {

// Those on their way count too.
long long roomForAid(const Site& city, const Id& except) {
    long long room = embassyRoom(*lookAt(city.subject));
    for (const March* march : marchesAt(city))
        if (march->method == kReinforceMarch) room -= sizeOf(march->troops);
    for (const March* march : movingMarches(city.place.kingdom))
        if (march->method == kReinforceMarch && march->state == kMarchGoing && march->target == city.place && march->uuid != except)
            room -= sizeOf(march->troops);
    return std::max(0LL, room);
}

const char* checkAid(Departure& departure) {
    const Site* site = departure.site;
    if (site && isOneOf(site->type, {kThroneTile, kTrebuchetTile})) {
        departure.march.method = kAttackMarch;
        return checkTarget(departure);
    }
    if (const char* why = whyNoAlly(site, departure.lord.uid)) return why;
    departure.limit.reinforces = true;
    const long long room = roomForAid(*site, "");
    if (sizeOf(departure.march.troops) <= room) return nullptr;
    setAll(*departure.refusalFields, "max", room);
    return "115166";
}

const char* checkBounty(Departure& departure) {
    constexpr int kBountyItem = 32;  // its type
    const int item = departure.params.getInt("itemId");
    if (const char* why = whyNoAlly(departure.site, departure.lord.uid)) return why;
    if (configRecord(std::to_string(item))->getInt("type") != kBountyItem) return "102198";
    departure.price.items[departure.limit.item = item] = 1;
    return nullptr;
}

void joinDefence(March& march, Site* city) {
    if (!isAlliedCity(city, march.owner)) return comeInVain(march);
    if (march.method == kReinforceMarch && sizeOf(march.troops) > roomForAid(*city, march.uuid)) return comeInVain(march);
    happened(lord(march.owner), {Deed::reinforced});
    stayAt(march, *city);
}

Dictionary* tellRoomForAid(Call& call) {
    const Site* city = siteAt({call.player.kingdom(), call.params.getInt("point")});
    if (!isCity(city)) return refusal(kTargetGone);
    if (!areFriends(city->subject, call.player.uid)) return refusal("march_no_ally");
    const long long most = embassyRoom(*lookAt(city->subject));
    return wireOf({{"forces", most - roomForAid(*city, "")}, {"max", most}});
}

Dictionary* tellReinforcements(Call& call) {
    Array* list = Array::create();
    long long total = 0;
    if (const Site* city = siteAt(cityOf(call.player)))
        for (const March* march : guardsOf(*city)) {
            list->addObject(detailOf(*march));
            total += sizeOf(march->troops);
        }
    return wireOf({{"list", list}, {"forces", total}, {"maxForces", embassyRoom(call.player)}});
}

const char* checkTrade(Departure& departure) {
    if (const char* why = whyNoAlly(departure.site, departure.lord.uid)) return why;
    if (highestLevel(departure.lord, kMarket) < 1) return "115075";
    double weight = 0;
    if (Array* goods = departure.params.getArray("res"))
        for (const Dictionary* entry : rows(*goods)) {
            const int resource = entry->getInt("t", -1), amount = entry->getInt("v");
            if (resource < 0 || resource > Reward::kFood || amount < 0) return kOddRequest;
            if (amount > 0 && !mayGather(*lookAt(departure.site->subject), resource)) return "102196";
            departure.price.resources[resource] = departure.march.goods[resource] += amount;
            weight += amount * weightOf(resource);
        }
    if (weight <= 0) return kOddRequest;
    departure.march.tax =
        tradeRules::taxPercent(levelSum(departure.lord, kMarket, "para2"), effect(departure.lord, effectIds::kLowerTradeTax));
    const int load = tradeRules::loadLimit(levelSum(departure.lord, kMarket, "para1"), effect(departure.lord, effectIds::kTradeLoad));
    return weight > load ? "march_trade_too_heavy" : nullptr;
}

// Goods that find no ally come home untaxed.
void deliver(March& march, Site* city) {
    if (!isAlliedCity(city, march.owner)) return comeInVain(march);
    Player& receiver = lord(city->subject);
    Player& sender = lord(march.owner);
    Loot goods;
    for (auto [resource, amount] : std::exchange(march.goods, {}))
        addAmount(receiver, resource, double(goods[resource] = tradeRules::received(amount, march.tax)));
    reportGoods(sender, receiver, goods);
    tell(receiver, "push.city.refresh", amounts(receiver));
    turnHome(march, Turn::done);
}

constexpr MarchKind errands[] = {
    {kScoutMarch, false, true, checkScout, scout},
    {kTradeMarch, false, false, checkTrade, deliver},
    {kReinforceMarch, true, false, checkAid, joinDefence},
    {kBountyMarch, true, false, checkBounty, joinDefence},
};

}

std::map<int, long long> plunderable(Player& lord) {
    std::map<int, long long> beyond;
    for (int resource = 0; resource < 4; ++resource) beyond[resource] = beyondDepot(lord, resource);
    return beyond;
}

bool isPlunderBarred(const Player& lord) { return resourceShieldEnd(lord) > 0; }

void strikeWall(Player& lord, int points) {
    injure(lord, points, kBurningSeconds, turnTime(), lord.pushes);
    if (cityOf(lord).index && lord.section("world").getInt("cityDefValue") <= 0) fall(lord);
    else tellTileChanged(cityOf(lord));  // its fire mark
}

bool isHelp(const March& march) { return isOneOf(march.method, {kTradeMarch, kReinforceMarch, kBountyMarch}); }

static const char* whyInVain(const March& march, const Player& target) {
    if (cityOf(target) != march.target) return "raid_gone";
    const bool areFriendsNow = areFriends(target.uid, march.owner);
    if (!isHelp(march)) return areFriendsNow ? "raid_ally" : "raid_shielded";
    return areFriendsNow ? "aid_full" : "aid_no_ally";
}

static const char* whyInVain(const March& march) {
    if (march.method == kScoutMarch) return nullptr;
    if (isOneOf(march.targetType, {kThroneTile, kTrebuchetTile})) return "raid_war_over";
    if (!isOneOf(march.targetType, {kTerritoryTile, kAllianceResourceTile})) return nullptr;
    const Site* site = siteAt(march.target);
    return site && site->subject == march.subject ? "aid_garrison_full" : "raid_building_gone";
}

void tellInVain(const March& march) {
    static const std::map<int, const char*> titles = {
        {kScoutMarch, "114006"}, {kTradeMarch, "105750"}, {kReinforceMarch, "114012"}, {kBountyMarch, "114012"}};
    const Player* target = march.targetType == kCityTile ? lookAt(march.subject) : nullptr;
    const char* why = target ? whyInVain(march, *target) : whyInVain(march);
    if (!why) return;
    const Tile place = march.target.tile();
    const bool isForOurs = isBuildingOf({march.target, march.targetType, march.subject}, march.owner);
    std::vector<std::string> about{std::to_string(place.x), std::to_string(place.y)};
    if (target) about.insert(about.begin(), target->name());
    const Mail letter{.title = isForOurs                       ? "114012"
                               : titles.contains(march.method) ? titles.at(march.method)
                                                               : "raid_in_vain",
                      .contents = mailText(why, about)};
    for (const Id& uid : lordsWith(march)) sendMoreOf(uid, letter, turnTime());
}

void endMarchesOf(Player& lord) {
    for (const March* march : marchesOf(lord.uid)) {
        if (march->method == kMissileMarch) continue;
        tellCalledOff(*march, lord, "rally_without_city");
        const Place target = march->target;
        if (isUnderway(*march)) giveBackCost(editMarch(march->uuid), lord);
        endMarch(editMarch(march->uuid));
        tellTileChanged(target);
    }
}

void clearCity(Player& lord) {
    const Place place = cityOf(lord);
    const Site* city = siteAt(place);
    if (!city || city->subject != lord.uid) return;
    const std::vector<const March*> guests = marchesAt(*city);
    recallFrom(*city);
    liftCity(lord);
    for (const March* guest : guests)
        if (isHelp(*guest)) tellInVain(*guest);
    forgetMarchesTo(place, lord);
}

void tellCityMarks(Player& lord) {
    tellTileChanged(cityOf(lord));
    for (const KingdomInfo& kingdom : kingdoms)  // a Capitol bears its Governor's name
        if (kingOf(kingdom.id) == lord.uid) tellTileChanged({kingdom.id, worldGrid::kThroneIndex});
}

void addRaidRules(Rules& rules) {
    const auto showNewTag = [](Player& lord, const Alliance&) { tellCityMarks(lord); };
    addAllianceRow({.joined = showNewTag, .left = showNewTag});
    addTileKind({kCityTile, describeCity, checkRaid, raidCity, detailOfTarget});
    addTileKind({kVirtualPlayerTile, describeVirtualPlayer, checkRaid, raidVirtualPlayer, detailOfTarget});
    for (const MarchKind& kind : errands) addMarchKind(kind);
    rules.add(SettleRow{settleCity, cityFallsAt});
    rules.add(FollowRow{showMarks});
    rules.add(DeedRow{[](Player& lord, const Deed& deed) {
        if (deed.kind == Deed::built && deed.id == kHeadquarters) tellCityMarks(lord);
        if (deed.kind == Deed::built && deed.id == kRadar)  // it sees more of those who come
            for (Dictionary* warning : rows(*warningsOf(lord))) tell(lord, "push.enemy.report", warning);
    }});
    rules.add(HandlerRow{"world.scout.detail", tellScoutPrice});
    rules.add(HandlerRow{"al.ref.cnt", tellRoomForAid});
    rules.add(HandlerRow{"al.ref.list", tellReinforcements});
}

}  // namespace server
