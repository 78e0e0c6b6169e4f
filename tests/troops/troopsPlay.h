/*
 * Lets the troop tests drive the game with play scripts and read the outcome back from the screen
 * or the client's records. A test can open a building's window with tapRing, fill in an amount
 * with enter, and then have checkSameCounts hold the client's armies against the server's player,
 * who lives in the same process. The helpers report through the test framework's macros, so they
 * belong inside a running test case.
 */
#pragma once
// What the stories of the troops do again and again.
#include "controller/troops/ArmyController.h"
#include "desktop/screen_names.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/ui/text_input.h"
#include "server/troops/units.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include <fmt/ranges.h>

inline ArmyInfo& unit(const std::string& id) {
    REQUIRE(armies().getUnit(id));
    return *armies().getUnit(id);
}

inline int numberIn(Game& game, const std::string& label) { return toInt(replaceAll(game.text(label), ",", "")); }

// Into the first field on screen, or the one named.
inline void enter(Game& game, int number, const std::string& field = "EditBox") {
    game.play("tap " + field);
    // Twelve backspaces clear whatever amount the field already shows; otherwise the new digits
    // would join the old ones.
    for (int i = 0; i < 12; ++i) TextInput::getInstance().deleteBackward();
    game.play(fmt::format("type {}\\n; wait 0.1", number));
}

// From the city, by the building's ring.
inline void tapRing(Game& game, int building, const std::string& button, const std::string& window) {
    game.play(fmt::format("tap {}; until FunBuildBtnsView 2; wait 1; tap {}; until {} 2; wait 0.6", building, button, window));
}

inline void checkSameCounts(Game& game) {
    server::Player& lord = game.player();
    for (const auto* table : {&troopState().armyMap, &troopState().fortMap})
        for (auto& [id, type] : *table) {
            const TreatInfo* wounded = armies().getTreatInfo(id);
            // Both arrays keep one order: at home, away, wounded, treated. A unit without a
            // treatment record counts as zero in the last two.
            const std::array client{type.free, type.march, wounded ? wounded->dead : 0, wounded ? wounded->heal : 0};
            const std::array kept{server::countIn(lord, server::kAtHome, id),
                                  server::countIn(lord, server::kAway, id),
                                  server::countIn(lord, server::kWounded, id),
                                  server::countIn(lord, server::kTreated, id)};
            if (client != kept) FAIL_CHECK(fmt::format("{}: the client has {}, the server {}", id, client, kept));
        }
}

// Counts the hints of a class that appear while the game runs on.
inline int hintsWithin(Game& game, double seconds, const std::string& text) {
    std::vector<CCSafeObject<Node>> seen;
    // Looks every quarter second, so one second gives four looks. Labels are told apart by
    // identity: one that stays counts once, two with equal words count twice.
    for (; seconds > 0; seconds -= 0.25) {
        game.skip(0.25, 0.125);
        for (Node* label : findNodes(text))
            if (std::ranges::none_of(seen, [&](auto& known) { return known.get() == label; })) seen.push_back(label);
    }
    return int(seen.size());
}
