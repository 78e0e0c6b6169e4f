/*
 * Runs fight() directly, with no game or scene around it, on sides built from unit ids and head
 * counts. Winners are compared with fixed expectations, and the attackers' fallen with figures,
 * limits or the result of another fight. A PackagedData object is created first in each test,
 * before the first fight. The cases go from single match-ups, through sweeps over tiers and seeds,
 * to mixed sides, heroes and hunts.
 */
#include "server/battle/fight.h"
#include "tests/packagedData.h"
#include "tests/test.h"

using namespace server;

namespace {
// An id is the base of its kind plus a tier from 0 to 9, so 107003 is infantry of the fourth tier.
// The four soldier kinds lie 100 apart in the order of the circle: each beats the next one.
constexpr int kInfantry = 107000, kVehicles = 107100, kGunners = 107200, kZombies = 107300, kSpikes = 108000;

// Troops are keyed by the unit id as text, so the number is converted here. The result has one row
// and neither hero nor effects.
Party party(int unit, int count) { return {{{std::to_string(unit), count}}}; }
Side side(int unit, int count) { return {{party(unit, count)}}; }
}

TEST_CASE("kind, numbers, tier, bonus, traps and towers decide as the design says") {
    PackagedData data;
    Side eager = side(kInfantry, 1000), towered = side(kInfantry + 3, 1000);
    eager.parties[0].effects[801] = 20;
    towered.towers = {12, 12};
    // Four of these make 2000 soldiers, so that row must cost the same 304 as a single party of
    // 2000.
    const Party quarter = party(kInfantry, 500);
    const struct {
        const char* what;
        Side attackers, defenders;
        Winner winner;
        // A row that keeps -1 has its loss left unchecked; 0 is a real expectation, as for the
        // empty city.
        int loss = -1;  // the attackers'
    } cases[] = {
        {"infantry beat vehicles", side(kInfantry, 1000), side(kVehicles, 1000), Winner::attacker, 426},
        {"vehicles beat gunners", side(kVehicles, 1000), side(kGunners, 1000), Winner::attacker, 294},
        {"gunners beat zombies", side(kGunners, 1000), side(kZombies, 1000), Winner::attacker, 437},
        {"zombies beat infantry", side(kZombies, 1000), side(kInfantry, 1000), Winner::attacker, 275},
        {"a tenth more", side(kInfantry, 1100), side(kInfantry, 1000), Winner::attacker, 668},
        {"twice as many", side(kInfantry, 2000), side(kInfantry, 1000), Winner::attacker, 304},
        {"the same of four lords", {{quarter, quarter, quarter, quarter}}, side(kInfantry, 1000), Winner::attacker, 304},
        {"ten times as many", side(kInfantry, 10000), side(kInfantry, 1000), Winner::attacker, 95},
        {"equals", side(kInfantry, 1000), side(kInfantry, 1000), Winner::draw},
        {"the last tier against the first", side(kInfantry + 9, 1000), side(kInfantry, 15000), Winner::attacker},
        {"a fifth more attack", eager, side(kInfantry, 1000), Winner::attacker, 618},
        {"spikes stop infantry", side(kInfantry + 3, 700), side(kSpikes + 3, 1000), Winner::defender, 700},
        {"but no vehicles", side(kVehicles + 3, 700), side(kSpikes + 3, 1000), Winner::attacker},
        {"two towers", side(kInfantry + 3, 2000), towered, Winner::attacker, 563},
        {"an empty city", side(kInfantry, 1), {{Party{}}, {30, 30}}, Winner::attacker, 0},
        {"nobody attacks", {}, side(kInfantry, 1), Winner::defender, 0},
        {"nobody at all", side(999, 50), side(kInfantry, -3), Winner::draw, 0},
    };
    for (auto& row : cases) {
        INFO(row.what);
        const FightResult result = fight(row.attackers, row.defenders);
        CHECK(result.winner == row.winner);
        INFO(result.attackers.fallen());
        // Two soldiers of tolerance either way: 426 accepts 424 to 428.
        if (row.loss >= 0) CHECK(std::abs(result.attackers.fallen() - row.loss) <= 2);
    }
}

TEST_CASE("the circle holds at every tier and with any luck, and a tier beats the one below") {
    PackagedData data;
    for (int kind = 0; kind < 4; ++kind) {
        // The remainder closes the circle: for kind 3 the prey is kind 0, so 107300 hunts 107000.
        const int hunter = kInfantry + 100 * kind, prey = kInfantry + 100 * ((kind + 1) % 4);
        for (int tier = 0; tier < 10; ++tier) {
            CAPTURE(hunter + tier);
            CHECK(fight(side(hunter + tier, 1000), side(prey + tier, 1200)).winner == Winner::attacker);
            // The same pair with the roles swapped, so that the win can't come from being the
            // attacker.
            CHECK(fight(side(prey + tier, 1200), side(hunter + tier, 1000)).winner == Winner::defender);
            // Tier 0 has none below it, and this comparison is made for infantry only.
            if (tier > 0 && kind == 0) CHECK(fight(side(hunter + tier, 1000), side(hunter + tier - 1, 1200)).winner == Winner::attacker);
        }
        std::set<long long> losses;
        for (unsigned seed = 1; seed <= 100; ++seed) {
            const FightResult result = fight(side(hunter, 1000), side(prey, 1000), {}, seed);
            CHECK(result.winner == Winner::attacker);
            losses.insert(result.attackers.fallen());
        }
        // The winner stays the same for all hundred seeds, but the losses must differ, or the seed
        // would have no effect.
        CHECK(losses.size() > 10);
    }
}

TEST_CASE("decoys gain nothing, a hero has kills of his own, and a hunt is broken off") {
    PackagedData data;
    Side decoyed = side(kVehicles, 1000);
    // One unit of each of three other kinds joins the 1000 vehicles; they may cost the attackers
    // three more at most.
    for (int unit : {kSpikes, kInfantry, kZombies}) decoyed.parties[0].troops[std::to_string(unit)] = 1;
    const FightResult plain = fight(side(kVehicles, 2000), side(kVehicles, 1000));
    CHECK(fight(side(kVehicles, 2000), decoyed).attackers.fallen() <= plain.attackers.fallen() + 3);

    Side led = side(kVehicles, 2000);
    led.parties[0].hero = {240020, 50};
    const FightResult withHero = fight(led, side(kVehicles, 1000));
    CHECK(withHero.attackers.fallen() < plain.attackers.fallen());
    CHECK(withHero.attackers.parties[0].heroKills > 50);
    // The attackers have a single row, so the hero's kills and that row's must add up to the 1000
    // defenders.
    CHECK(withHero.attackers.parties[0].heroKills + withHero.attackers.parties[0].rows[0].kills == 1000);

    const FightResult hunt = fight(side(kInfantry, 1000), side(kInfantry, 1000), {.breaksOff = true});
    CHECK(hunt.winner == Winner::defender);
    // Equal sides would draw, but a hunt that breaks off counts as the defender's win, after 200
    // to 279 of 1000 have fallen.
    CHECK(hunt.attackers.fallen() >= 200);
    CHECK(hunt.attackers.fallen() < 280);
}
