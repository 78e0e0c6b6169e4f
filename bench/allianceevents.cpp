// A wave of the siege against an alliance of 50.
#include "measure.h"
#include "server/alliance/alliance.h"
#include "server/troops/army.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

TEST_CASE("alliance events") {
    Kingdom game;
    server::Player& anna = game.lord(300, 300, 15);
    const server::Id alliance = foundWolves(anna);
    server::addUnits(anna, "107005", 20000);
    for (int i = 1; i < 50; ++i) {
        server::Player& member = game.lord(300 + i % 10 * 4, 300 + i / 10 * 4, 15);
        server::joinAlliance(member, alliance, 1);
        server::addUnits(member, "107005", 20000);
    }
    game.order(anna, "event 57003 start 10800");
    game.ask(anna, "monster.siege.start");
    for (int wave = 1; wave <= 3; ++wave) {
        const double leaving = framesOf([&] { game.order(anna, "siege wave"); });
        game.pass(57);
        double longest = 0;
        for (int frame = 0; frame < 4 / kFrame; ++frame) longest = std::max(longest, framesOf([&] { game.pass(kFrame); }));
        fmt::print("wave {}: leaves in {:.2f} frames, its longest frame takes {:.2f} (aim: 1)\n", wave, leaving, longest);
    }
}
