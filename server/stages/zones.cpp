// The city's districts. They stand in blocks and are freed one after another: by their stage, or by soldiers, whose losses last as the
// enemy's do. Who has freed a whole block claims its land.
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "server/battle/battle.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/wire.h"
#include "stages.h"

namespace server {

constexpr int kFirstBlock = 8901, kAllDone = 100000;
constexpr const char *kNotNow = "zone_not_now", *kCityLow = "stage_city_low";

static const Dictionary& blockRecord(int block) { return *configRecord(std::to_string(block)); }
static bool exists(int block) { return blockRecord(block).has("city"); }
static std::vector<int> numbersOf(const std::string& list) {
    std::vector<int> numbers;
    for (std::string_view part : splitText(list, ","))
        if (!part.empty()) numbers.push_back(toInt(part));
    return numbers;
}
static std::vector<int> zonesOf(int block) { return numbersOf(blockRecord(block).getString("city")); }
static const Dictionary& zoneRecord(int zone) { return *configRecord(std::to_string(zone)); }

static bool owns(const Player& lord, const std::string& land) {
    const std::string opened = "," + lord.section("user").getString("openedPos") + ",";
    return !land.empty() && opened.find("," + land + ",") != std::string::npos;
}

// A city from before the districts has freed all up to the last land that it bought.
static int blockOf(const Player& lord) {
    if (const int kept = lord.state->getInt("_block")) return kept;
    int next = kFirstBlock;
    for (int block = kFirstBlock; exists(block); ++block)
        if (owns(lord, blockRecord(block).getString("land"))) next = block + 1;
    return exists(next) ? next : kAllDone;
}

static int nextZone(const Player& lord) {  // 0: the block is free
    for (int zone : zonesOf(blockOf(lord)))
        if (!victoryIn(lord, zoneRecord(zone).getInt("stageid"))) return zone;
    return 0;
}

bool isFoughtFor(const Player& lord, int stage) {
    const int zone = nextZone(lord);
    return zone > 0 && zoneRecord(zone).getInt("stageid") == stage;
}

int freedDistricts(const Player& lord) {
    int count = 0;
    const int current = blockOf(lord);
    for (int block = kFirstBlock; exists(block); ++block)
        count += std::ranges::count_if(zonesOf(block),
                                       [&](int zone) { return block < current || victoryIn(lord, zoneRecord(zone).getInt("stageid")); });
    return count;
}

// Clients know the defenders by kinds of their own, which fight as soldiers.
static std::string unitOf(int kind, int zone) { return std::to_string(zoneRecord(kind).getInt("unit") + zoneRecord(zone).getInt("tier")); }

// "_zoneArmy": what stands in the next district, {"zone", "troops" by kind}, once soldiers have been there.
static Troops defendersOf(Player& lord, int zone) {
    if (Dictionary& kept = lord.section("_zoneArmy"); kept.getInt("zone") == zone && zone > 0)
        return troopsOf(kept.getDictionary("troops"));
    Troops troops;
    for (auto [unit, count] : pairs(zoneRecord(zone).getString("army"))) troops[std::to_string(unit)] = count;
    return troops;
}

static Troops asSoldiers(const Troops& defenders, int zone) {
    Troops soldiers;
    for (auto& [kind, count] : defenders) soldiers[unitOf(toInt(kind), zone)] = count;
    return soldiers;
}

Dictionary* fieldOf(Player& lord) {
    const int zone = nextZone(lord);
    std::string army;
    double power = 0;
    for (auto& [unit, count] : zone ? defendersOf(lord, zone) : Troops()) {
        if (count <= 0) continue;
        army += fmt::format("{}{};{}", army.empty() ? "" : "|", unit, count);
        power += configRecord(unitOf(toInt(unit), zone))->getDouble("power") * count;
    }
    return wireOf({{"blockingId", blockOf(lord)}, {"power", int(std::ceil(power))}, {"remainArmy", army}});
}

// --- soldiers go there

static Dictionary* attackZone(Call& call) {
    Player& lord = call.player;
    const int zone = call.params.getInt("zoneId"), hero = call.params.getInt("heroId");
    if (zone <= 0 || zone != nextZone(lord)) return refusal(kNotNow);
    if (highestLevel(lord, kHeadquarters) < zoneRecord(zone).getInt("level")) return refusal(kCityLow);
    const Troops troops = troopsOf(call.params.getDictionary("soldiers"));
    if (const char* why = checkMarch(lord, troops, {.hero = hero})) return refusal(why);

    Troops defenders = defendersOf(lord, zone);
    sendOut(lord, troops);
    const BattleOutcome outcome =
        battle({.attackers = {{.owner = lord.uid, .troops = troops, .hero = fightHeroOf(lord, hero)}},
                .defenders = {{.troops = asSoldiers(defenders, zone), .name = zoneRecord(zone).getString("name")}}});
    const ForceOutcome &own = outcome.attackers[0], &enemy = outcome.defenders[0];
    comeHome(lord, own.standing);
    const bool isWon = outcome.winner == Winner::attacker;
    Dictionary* reply = Dictionary::create();
    if (isWon) reply = winStage(lord, stageOf(zoneRecord(zone).getInt("stageid")), 1, 1, call.now);
    lord.section("_zoneArmy").removeAllObjects();
    for (auto& [kind, count] : defenders) count = valueIn(enemy.standing, unitOf(toInt(kind), zone));
    if (!isWon) setAll(lord.section("_zoneArmy"), {{"zone", zone}, {"troops", toWire(defenders)}});

    Troops lost = own.wounded;
    for (auto& [unit, count] : own.dead) lost[unit] += count;
    setAll(*reply,
           {{"isWin", isWon},
            {"attLeft", sizeOf(own.standing)},
            {"attWounded", sizeOf(own.wounded)},
            {"attKill", outcome.attackers[0].result.heroKills + sizeOf(enemy.dead)},
            {"attPowerLost", own.powerLost()},
            {"monsterLeft", sizeOf(enemy.standing)},
            {"monsterDead", sizeOf(enemy.dead)},
            {"monsterPowerLost", enemy.powerLost()},
            {"monsterKill", sizeOf(lost)},
            {"armyLost", toWire(lost)},
            {"currentField", fieldOf(lord)}});
    return reply;
}

// --- a free block becomes the lord's

static Dictionary* claimBlock(Call& call) {
    Player& lord = call.player;
    const int block = blockOf(lord);
    if (!exists(block) || nextZone(lord) > 0) return refusal(kNotNow);
    const Dictionary& record = blockRecord(block);
    lord.state->set("_block", std::to_string(exists(block + 1) ? block + 1 : kAllDone));
    lord.section("_zoneArmy").removeAllObjects();
    const std::string land = record.getString("land");
    if (!land.empty() && !owns(lord, land)) {
        Dictionary& user = lord.section("user");
        const std::string opened = user.getString("openedPos");
        user.set("openedPos", opened + (opened.empty() ? "" : ",") + land);
        happened(lord, {Deed::openedLand, 1, toInt(land)});
    }
    Dictionary* reply = wireOf({{"currentField", fieldOf(lord)}, {"openedPos", land}});
    if (record.getInt("reward")) reply->setObject(give(lord, itemRewardsOf(record.getString("prize"))), "reward");
    return reply;
}

static void fillZones(Player& lord, double, Dictionary& init) { init.setObject(fieldOf(lord), "currentField"); }

static const char* orderZone(Order& order) {
    const int wanted = order.number(0);
    int block = kFirstBlock;
    while (exists(block) && zonesOf(block).back() < wanted) ++block;
    if (!exists(block) || zonesOf(block).front() > wanted) return "there is no such district: they are 10001 to 10017";
    Dictionary& user = order.player.section("user");
    std::string opened;
    for (int before = kFirstBlock; before < block; ++before)
        if (const std::string land = blockRecord(before).getString("land"); !land.empty()) opened += (opened.empty() ? "" : ",") + land;
    user.set("openedPos", opened);
    order.player.state->set("_block", std::to_string(block));
    const auto isClosed = [block](int site) {
        for (int closed = block; exists(closed); ++closed)
            for (int unit : numbersOf(blockRecord(closed).getString("unit")))
                if (configRecord(std::to_string(unit))->getInt("position") == site) return true;
        return false;
    };
    // Nothing stands on land that isn't free.
    Array* kept = Array::create();
    for (Dictionary* building : rows(order.player.list("building")))
        if (!isClosed(building->getInt("pos"))) kept->addObject(building);
    order.player.state->setObject(kept, "building");
    order.player.section("_zoneArmy").removeAllObjects();
    for (int each = kFirstBlock; exists(each); ++each)
        for (int zone : zonesOf(each)) {
            const std::string stage = zoneRecord(zone).getString("stageid");
            if (zone < wanted) order.player.section("_stages").setObject(wireOf("rate", 1), stage);
            else order.player.section("_stages").removeObjectForKey(stage);
        }
    return nullptr;
}

constexpr HandlerRow zoneHandlers[] = {{"unlock.city.zone", attackZone}, {"unlock.city.zone.pvs", claimBlock}};

void addZones(Rules& rules) {
    rules.add(zoneHandlers);
    rules.add(InitRow{fillZones});
    rules.add(WordRow{"zone", "ID: the city's next district is that one, 10001 to 10017; a login shows it", orderZone});
}

}  // namespace server
