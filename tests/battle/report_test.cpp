// From the rule to the document, and from there to the client's records.
#include "records/battle/BattleObjectManager.h"
#include "server/battle/fight.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include <random>

using namespace server;

// Doubled braces are literal ones for fmt. The attacker has an empty and a short member among the
// good one, and the defender is empty, so that skipping and defaults are tested as well.
static std::string documentWith(const std::string& steps, int maxRound = 100) {
    return fmt::format(R"({{"battlereport":{{"winside":2,"maxRound":{},"attlost":7,"report":"{}"}},
        "attacker":{{"playername":"Ann","member":";1|107000|50|60|1|40;;2|107100|9","general":"1|240020|6","arenaRWD":{{"reputation":3}}}},
        "defender":{{}}}})",
                       maxRound,
                       steps);
}

// The steps come out of order, with empty fields, an unknown field and an empty step. The last
// three are to be dropped: a blow without its values, an unknown action and a negative round.
TEST_CASE("a document's steps land in their rounds, and what is short or unknown is skipped") {
    const auto battle = BattleObjectManager::read(documentWith(
        "1_1_1|mv|3|70|2_1_2|1|5;;1_1_1||gj|2_1_1|6|12|3|sh|0|zz|9|bj|1;xj|4|107900|1_1_1|sh|5;1_2_1|sk|102020|0|2_1_1|sh|40|2_1_2|sh|41;"
        "25|jn|7|2|2_1_3|sh|8;1_1_1|gj|2_1_1|6;1_1_1|dance|1|2|3|4|5;xj|-1|1|1_1_1|sh|5;",
        3));
    REQUIRE(battle);
    // The document says 3, but the blow that begins in round 6 lasts 12, so the battle is extended
    // to 18.
    CHECK(battle->maxRound == 18);
    CHECK(battle->attForces == 7);
    // The empty entry and "2|107100|9", which is too short, are left out.
    REQUIRE(battle->attacker.member.size() == 1);
    CHECK(battle->attacker.member[0].currForces == 50);
    // The document counts from 1 and the records from 0, so 40 becomes 39. The general's place 1
    // likewise becomes key 0.
    CHECK(battle->attacker.member[0].grid.y == 39);
    CHECK(battle->attacker.generals.at(0).level == 6);
    CHECK(battle->attacker.reputation == 3);
    CHECK(battle->defender.playerlevel == 1);

    std::string seen;
    for (auto& slot : battle->battleSequences)
        for (auto& step : slot.results) {
            // Round, action, actor (side, kind, index), target (side, index) and value. Hits of a
            // blow follow as value@round, those of a skill as value>target.
            seen += fmt::format("{} {} {}{}{}>{}{} {}",
                                step->round,
                                step->action,
                                step->actor.side,
                                step->actor.kind,
                                step->actor.index,
                                step->target.side,
                                step->target.index,
                                step->value);
            for (auto& hit : step->hurtList) seen += fmt::format(" {}@{}", hit.value, hit.round);
            for (auto& hit : step->skillhHurtEffs) seen += fmt::format(" {}>{}", hit.value, hit.target.index);
            seen += "; ";
        }
    // Sorted by round, though the document gave 1, 6, 4, 0, 2. "1_2_1" became 010, and the unknown
    // "zz" left no hit behind.
    CHECK(seen == "0 sk 010>00 0 40>0 41>1; 1 mv 000>11 0; 2 jn 000>12 8; 4 xj 000>00 5; 6 gj 000>10 3 0@12 1@16; ");
}

TEST_CASE("what is no report is refused") {
    // Nothing, an array, an object without a defender, too many rounds, a step in a far too late
    // round, and a document cut off after 60 characters.
    for (const std::string& text : {std::string(),
                                    std::string("[1]"),
                                    std::string(R"({"battlereport":{},"attacker":{}})"),
                                    documentWith("", 10001),
                                    documentWith("xj|2000000000|1|1_1_1|sh|5"),
                                    documentWith("").substr(0, 60)})
        CHECK_MESSAGE(!BattleObjectManager::read(text), text);
}

TEST_CASE("for any sides the losses fit their rows, the kills equal them, and the document says the same") {
    PackagedData data;
    std::mt19937 dice(5);
    // One to three parties, of which some may have no troops at all. Only a city gets traps and
    // towers.
    const auto anySide = [&](bool isCity) {
        Side side;
        for (int parties = 1 + dice() % 3; parties > 0; --parties) {
            Party& party = side.parties.emplace_back();
            // In a city about one row in four is a trap. The count's upper bound is a random power
            // of two up to 524288, so that tiny, zero and huge rows all occur. An id drawn twice
            // overwrites its row.
            for (int rows = dice() % 6; rows > 0; --rows)
                party.troops[std::to_string((isCity && dice() % 4 == 0 ? 108000 : 107000) + dice() % 4 * 100 + dice() % 10)] =
                    dice() % (1 << dice() % 20);
            // From -150 to 149. The cast comes before the subtraction, because the dice give
            // unsigned numbers, which would wrap around below zero.
            party.effects[fightEffects[dice() % std::size(fightEffects)]] = int(dice() % 300) - 150;
            if (dice() % 2) party.hero = {240020, int(dice() % 60)};
        }
        if (isCity) side.towers.assign(dice() % 3, 1 + dice() % 30);
        return side;
    };
    for (unsigned seed = 1; seed <= 300; ++seed) {
        CAPTURE(seed);
        const Side attackers = anySide(false), defenders = anySide(true);
        // Every fifth seed fights a hunt that may be broken off.
        const FightResult result = fight(attackers, defenders, {seed % 5 == 0}, seed);
        CHECK(result.attackers.kills() == result.defenders.fallen());
        CHECK(result.defenders.kills() == result.attackers.fallen());
        // The same sides, rules and seed must give the same document, letter for letter.
        CHECK(result.document == fight(attackers, defenders, {seed % 5 == 0}, seed).document);

        const auto battle = BattleObjectManager::read(result.document);
        REQUIRE(battle);
        std::map<std::pair<int, int>, long long> shown;  // by side and member
        for (auto& slot : battle->battleSequences)
            for (auto& step : slot.results) {
                long long& onTarget = shown[{step->target.side, step->target.index}];
                // A blow's losses are in its hurtList, so its own value is left out: with value 5
                // and one hit of 5, adding both would count 10 fallen.
                if (step->action != "gj") onTarget += step->value;
                for (auto& hit : step->hurtList) {
                    onTarget += hit.value;
                    // No hit may land after the step that deals it has ended.
                    CHECK(hit.round <= step->round + step->count);
                }
                for (auto& hit : step->skillhHurtEffs) shown[{hit.target.side, hit.target.index}] += hit.value;
            }
        for (int side : {0, 1}) {
            // Rows of the same group, from whichever party, are shown as one member, so their
            // losses are added up.
            std::map<int, long long> fallen;  // by group, in the members' order
            for (auto& party : (side ? result.defenders : result.attackers).parties)
                for (auto& row : party.rows) {
                    CHECK((row.fallen >= 0 && row.fallen <= row.count));
                    fallen[row.group] += row.fallen;
                }
            // The map runs through the groups in rising order, and members are numbered from 0 in
            // that order. A member that the replay never hits counts as 0, so its group must have
            // lost nobody.
            for (int member = 0; auto [group, count] : fallen) CHECK(shown[{side, member++}] == count);
        }
    }
}
