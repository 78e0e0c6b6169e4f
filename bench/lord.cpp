// A tree's tab, an effect's sum, and the generals that a report brings.
#include "view/lord/lord.h"
#include "controller/lord/GeneralManager.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"

// Prints three costs in frames of 25 ms, all in one running game, and asserts none of them, so a
// slow result shows only in the printed text.
TEST_CASE("lord") {
    Game game({.level = 12});
    openSkillTree();
    game.wait(1);
    // A run taps two tabs, hence the half.
    const double tab = framesOf(10, [&] { game.play("tap m_tab1; tap m_tab2"); }) / 2;
    fmt::print("a tree's tab, with the frames of the tap: {:.2f} frames (aim: 2)\n", tab);

    const double sum = framesOf(10000, [] { GeneralManager::getInstance()->getValueByEffect(68); });
    fmt::print("an effect's sum: {:.5f} frames\n", sum);

    Dictionary* dict = Dictionary::create();
    dict->set("uuid", "report");
    // The figure is for the whole batch of 20, not for one general.
    const double generals = framesOf(20, [&] {
        for (int i = 0; i < 20; ++i) GeneralInfo::create(*dict);
    });
    fmt::print("20 generals of a report: {:.3f} frames (aim: 0.2)\n", generals);
}
