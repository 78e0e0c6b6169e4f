// The heroes' list and window, a held EXP item, and twelve heroes in one push.
#include "server/heroes/heroes.h"
#include "engine/scene/node.h"
#include "measure.h"
#include "records/heroes/HeroState.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/heroes/heroes.h"

// Times the opening of the heroes' list and of a hero's window, a push of all heroes while the
// list is open, and an EXP item under a held finger. The steps share one game and build on the
// windows left open before them, so their order matters.
TEST_CASE("heroes") {
    Game game({.level = 25});
    game.play("open HeroListPopupView; wait 1; key back; wait 1; open NewHeroPopupView; wait 1; key back; wait 1");  // pictures are loaded
    const double idle = framesOf(40, [&] { game.wait(0.025); });
    const auto opening = [&](const char* name) {
        // The one frame that is waited for is part of the time, so an idle one is subtracted.
        const double frames = framesOf(1, [&] { game.play(fmt::format("open {}; wait .025", name)); }) - idle;
        game.play("wait 1");
        return frames;
    };
    fmt::print("the list opens within {:.2f} frames (aim: 2)\n", opening("HeroListPopupView"));
    const double push = framesOf(10, [&] {
        keepHeroes(game.player().state->getArray("userHero"));
        game.wait(0.025);
    });
    fmt::print("all heroes in one push, under the open list: {:.2f} frames\n", push - idle);
    game.play("key back; wait 1");
    fmt::print("a hero's window opens within {:.2f} frames (aim: 2)\n", opening("NewHeroPopupView"));
    game.play("tap m_upLevelBtn; wait 1");
    const Vec2 item = game.find("item210034")->convertToWorldSpace({50, 50});
    const double still = framesOf(1, [&] { game.wait(0.75); }) / 30;
    // One point of movement in 0.75 s stands for a finger held still; that time is 30 frames of 25
    // ms.
    const double held = framesOf(1, [&] { game.play(fmt::format("drag {},{} {},{} .75", item.x, item.y, item.x + 1, item.y)); }) / 30;
    fmt::print("a held item costs {:.2f} of a frame (aim: 0.2)\n", held - still);
}
