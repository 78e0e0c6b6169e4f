// With every type of soldier at home: a step of a slider in the march window, and the overview's largest section.
#include "view/troops/troops.h"
#include "controller/troops/TroopsController.h"
#include "desktop/screen_names.h"
#include "engine/ui/control_slider.h"
#include "measure.h"
#include "server/troops/units.h"
#include "tests/game.h"
#include "tests/test.h"

// Gives the player 100 of each unit that isn't a trap, so both windows are as full as they get. A
// slider in the march window is then moved 200 times, and in the overview a section is opened by a
// tap.
TEST_CASE("troops") {
    Game game({.level = 30, .prepare = [](server::Player& player) {
                   for (const Dictionary* unit : server::allUnits())
                       if (!server::isTrap(*unit)) server::addUnits(player, unit->getString("id"), 100);
               }});
    game.play("open BattleView; wait 1");
    // The second slider of the window. Both at() and the cast to a reference throw if it isn't
    // there or is of another kind.
    auto& slider = dynamic_cast<ControlSlider&>(*findNodes("CCSliderBar").at(1));
    const SoldierCounts before = marchTroops().selection();
    const float top = slider.getMaximumValue();
    // Goes from 1 to 50 per cent of the maximum and starts again, so each step sets a value that
    // differs from the last.
    const double step = framesOf(200, [&](int i) { slider.setValue(top * float(1 + i % 50) / 100); });
    // Without a changed selection, the steps would have timed a slider that moves no soldiers.
    REQUIRE(marchTroops().selection() != before);
    fmt::print("a step of a slider: {:.3f} frames (aim: 0.2)\n", step);

    game.play("close; open TroopsView; wait 1; tap At home; wait 0.2");
    const double opening = framesOf(1, [&](int) { game.play("tap At home"); });
    // The heading was tapped once before; rows on show prove that the timed tap opened the section
    // and didn't fold it up.
    REQUIRE(game.find("InfoCellSprite"));
    fmt::print("the section of those at home opens, with the frames of the tap: {:.2f} frames (aim: 2)\n", opening);
}
