// Reports to try the windows with. They come from the writers, about fights that nobody has lost anything in.
#include "parties.h"
#include "records/heroes/HeroConfig.h"
#include "server/city/city.h"
#include "server/neighbours.h"
#include "server/stock.h"

namespace server {
namespace {

struct Scene {  // who meets whom
    Player &lord, &other;
    int number;  // of its kind, from 0
};

Troops anArmy(int size) { return {{"107000", size}, {"107003", size * 2}, {"107101", size}, {"107202", size / 2}, {"107300", size / 4}}; }

Force forceOf(Player& lord, int size, int hero = 0) { return {lord.uid, anArmy(size), {hero, hero ? 12 : 0}}; }

// A demo fight leaves all fallen dead.
BattleOutcome fought(Battle setup) {
    setup.isDemo = true;
    BattleOutcome outcome = battle(setup);
    for (auto* side : {&outcome.attackers, &outcome.defenders})
        for (ForceOutcome& force : *side)
            if (!force.owner.empty())  // a horde has no hospital
                for (auto& [unit, count] : force.dead) {
                    force.wounded[unit] = count * 2 / 3;
                    count -= count * 2 / 3;
                }
    return outcome;
}

Place besides(Player& lord) { return {lord.kingdom(), nearestFree(cityOf(lord), 1, 3)}; }

void attack(Scene& scene, int own, int enemies, const FoughtFor& about) {
    Battle setup{.attackers = {forceOf(scene.lord, own, 240049)}, .defenders = {forceOf(scene.other, enemies, 240031)}};
    reportBattle(fought(setup), about);
}

FoughtFor plunder(const Scene& scene, long long fuel, long long food) {
    return {.place = cityOf(scene.other),
            .loot = {{scene.lord.uid, {{Reward::kWood, fuel}, {Reward::kFood, food}}},
                     {scene.other.uid, {{Reward::kWood, -fuel}, {Reward::kFood, -food}}}}};
}

void defend(Scene& scene) {
    const BattleOutcome outcome = fought({.attackers = {forceOf(scene.other, 30000, 240031)}, .city = scene.lord.uid});
    reportBattle(outcome, {.place = cityOf(scene.lord), .loot = {{scene.lord.uid, {{Reward::kWood, -950}, {Reward::kFood, -30}}}}});
}

std::string hordeOf(int level) { return std::to_string(kFirstHorde + level - 1); }

BattleOutcome hunted(Player& lord, int size, int level) {
    const std::string horde = hordeOf(level);
    return fought({.attackers = {forceOf(lord, size)}, .defenders = {{"", troopsOfRecord(horde), {}, horde}}, .breaksOff = true});
}

void hunt(Scene& scene, int size, int level, Rewards rewards, bool isFirst) {
    const BattleOutcome outcome = hunted(scene.lord, size, level);
    const long long most = sizeOf(troopsOfRecord(hordeOf(level)));
    const long long left = outcome.winner == Winner::attacker ? 0 : std::max(1LL, sizeOf(outcome.defenders.back().standing));
    reportHunt(outcome, {besides(scene.lord), hordeOf(level), left, most, rewards, isFirst, isFirst ? 2 : 0});
}

const Rewards prey = {Reward::item(itemIds::kSpeedUp5m, 2), {Reward::kWood, 0, 1200}, {Reward::kExp, 0, 120}};

void strike(Scene& scene, bool isOwn, bool wasShotDown) {
    reportStrike({.attacker = isOwn ? scene.lord.uid : scene.other.uid,
                  .victim = isOwn ? scene.other.uid : scene.lord.uid,
                  .missile = std::to_string(53301 + scene.number % 3),
                  .wasShotDown = wasShotDown,
                  .destroyed = wasShotDown ? Loot() : Loot{{Reward::kWood, 12000}, {Reward::kFood, 8000}},
                  .chips = wasShotDown ? 0 : 3,
                  .wall = wasShotDown ? 0 : 50});
}

struct SampleKind {
    const char* name;
    int copies;  // that `--sample` gives
    void (*write)(Scene& scene);
};

// clang-format off
constexpr SampleKind sampleKinds[] = {
    {"attack",    1, [](Scene& scene) { attack(scene, 1000, 400, plunder(scene, 950, 30)); }},
    {"beaten",    1, [](Scene& scene) { attack(scene, 400, 900, {.place = cityOf(scene.other)}); }},
    {"hopeless",  1, [](Scene& scene) { attack(scene, 10, 5000, {.place = cityOf(scene.other)}); }},
    {"draw",      1, [](Scene& scene) {
        BattleOutcome outcome = fought({.attackers = {forceOf(scene.lord, 500)}, .defenders = {forceOf(scene.other, 500)}});
        outcome.winner = Winner::draw;
        reportBattle(outcome, {.place = besides(scene.other), .tile = kCampTile});
    }},
    {"defence",   1, defend},
    {"shielded",  1, [](Scene& scene) { attack(scene, 1000, 300, {.place = cityOf(scene.other), .isResourceShielded = true}); }},
    {"captive",   1, [](Scene& scene) {
        BattleOutcome outcome = fought({.attackers = {forceOf(scene.lord, 1500, 240049), forceOf(scene.other, 600, heroIds::kCommander)},
                                        .defenders = {forceOf(scene.other, 700, 240031), forceOf(scene.other, 200)}});
        outcome.captured = {240031, 12};
        reportBattle(outcome, plunder(scene, 24000, 18000));
    }},
    {"field",     1, [](Scene& scene) { attack(scene, 800, 500, {.place = besides(scene.other), .tile = kResourceTile}); }},
    {"wave",     12, [](Scene& scene) {
        const int level = 1 + scene.number % 20;
        const BattleOutcome outcome = fought({.attackers = {{"", troopsOfRecord(hordeOf(level)), {}, hordeOf(level)}},
                                              .defenders = {forceOf(scene.lord, 100 + 20 * level)}});
        reportWave(outcome, {cityOf(scene.lord), hordeOf(level), scene.number % 3, scene.number, 100 * level});
    }},
    {"siege",     1, [](Scene& scene) { reportSiegeEnd(scene.lord.uid, {cityOf(scene.lord), hordeOf(20), 3, 17, 24500}); }},
    {"scout",     1, [](Scene& scene) { reportScouting(scene.lord, *siteAt(cityOf(scene.other))); }},
    {"scouted",   1, [](Scene& scene) { reportScouting(scene.other, *siteAt(cityOf(scene.lord))); }},
    {"explore",   1, [](Scene& scene) {
        const Rewards found = {Reward::item(itemIds::kSpeedUp1h, 2), Reward::item(itemIds::kFuel10k, 3)};
        reportExpedition(scene.lord, {besides(scene.lord), 3600, found, {{"107000", 20}}});
    }},
    {"harvest",  45, [](Scene& scene) {
        Harvest harvest{.place = besides(scene.lord), .level = 1 + scene.number % 6, .load = {{scene.number % 4, 1000 + 350 * scene.number}}};
        if (scene.number % 9 == 4) harvest.load.clear();
        if (scene.number % 9 == 5) { harvest.load.clear(); harvest.wasDrivenOff = true; }
        if (scene.number % 9 == 6) harvest.found = {Reward::item(itemIds::kSpeedUp5m, 1), Reward::item(itemIds::kFuel1k, 2)};
        if (scene.number % 9 == 7) harvest.level = -1;
        reportHarvest(scene.lord, harvest);
    }},
    {"goods",     3, [](Scene& scene) {
        Loot goods;
        for (int resource = 0; resource <= scene.number % 4; ++resource) goods[resource] = 5000 + resource * 1250;
        reportGoods(scene.other, scene.lord, goods);
    }},
    {"camp",      1, [](Scene& scene) {
        const Place place = besides(scene.lord);
        reportCamp(scene.lord, {.place = place, .type = kCampTile}, {{"107003", 400}, {"107101", 250}, {"107202", 120}, {"107300", 60}});
    }},
    {"capitol",   1, [](Scene& scene) { reportCamp(scene.lord, *siteAt({scene.lord.kingdom(), worldGrid::kThroneIndex}), anArmy(100)); }},
    {"hunt",     22, [](Scene& scene) { hunt(scene, 1200, 1 + scene.number % 5, prey, false); }},
    {"firstkill", 1, [](Scene& scene) {
        Rewards rewards = prey;
        for (int item : {itemIds::kFuel1k, itemIds::kFood1k}) rewards.push_back(Reward::item(item, 1));
        hunt(scene, 1500, 3, rewards, true);
    }},
    {"repelled",  1, [](Scene& scene) { hunt(scene, 20, 12, {}, false); }},
    {"missed",    1, [](Scene& scene) { reportMissed(scene.lord, besides(scene.lord), hordeOf(4)); }},
    {"boss",      1, [](Scene& scene) {
        const BattleOutcome outcome = hunted(scene.lord, 800, 25);
        const Rewards won = {Reward::item(itemIds::kSpeedUp5m, 5), {Reward::kGold, 0, 50}};
        reportBoss(outcome, {besides(scene.lord), hordeOf(25), 750, 2000, {{scene.lord.uid, 500}}, won});
    }},
    {"bosskill",  1, [](Scene& scene) {
        const BattleOutcome outcome = hunted(scene.lord, 800, 25);
        const Rewards won = {Reward::item(itemIds::kSpeedUp5m, 5), {Reward::kGold, 0, 50}, {Reward::kFood, 0, 20000}, Reward::item(itemIds::kFuel1k, 3)};
        reportBoss(outcome, {besides(scene.lord), hordeOf(25), 0, 2000, {{scene.lord.uid, 500}}, {}, {{scene.lord.uid, won}}});
    }},
    {"missile",   1, [](Scene& scene) { strike(scene, true, false); }},
    {"intercepted", 1, [](Scene& scene) { strike(scene, true, true); }},
    {"struck",    1, [](Scene& scene) { strike(scene, false, false); }},
    {"shotdown",  1, [](Scene& scene) { strike(scene, false, true); }},
};
// clang-format on

// Somebody else with a city; null: there is nobody.
Player* partnerOf(Player& player, bool mayBePlayer) {
    for (const Player* each : lookAtAll(player.kingdom()))
        if (each->uid != player.uid && (mayBePlayer || each->isNeighbour()) && cityOf(*each).index) return &lord(each->uid);
    return nullptr;
}

void write(const SampleKind& kind, Player& player, Player& other, int count) {
    for (int number = count - 1; number >= 0; --number) {
        Scene scene{player, other, number};
        kind.write(scene);
    }
}

const char* orderReport(Order& order) {
    const auto kind = std::ranges::find(sampleKinds, order.word(0), &SampleKind::name);
    if (kind == std::end(sampleKinds)) {
        static std::string names = "there are:";
        if (names.size() < 12)
            for (const SampleKind& each : sampleKinds) names += std::string(" ") + each.name;
        return names.c_str();
    }
    Player* other = order.words.size() > 2 ? order.lordAt(2) : partnerOf(order.player, true);
    if (!other) return "there is no other lord";
    write(*kind, order.player, *other, std::clamp(order.number(1, 1), 1, 1000));
    return nullptr;
}

void giveSampleReports(Player& player, int, double) {
    Player* other = player.isNeighbour() ? nullptr : partnerOf(player, false);
    if (!other || !cityOf(player).index) return;
    for (const SampleKind& kind : sampleKinds) write(kind, player, *other, kind.copies);
}

}

void addReportSamples(Rules& rules) {
    rules.add(WordRow{"report", "KIND [COUNT] [LORD]: reports of that kind come; without a kind it lists them", orderReport});
    rules.add(SampleRow{giveSampleReports});
}

}  // namespace server
