// Somebody plays the opening who touches everything but what he is asked to.
#include "newcomer.h"
#include <random>

TEST_CASE("taps, drags and the back key anywhere don't stop the opening") {
    Newcomer game;
    game.begin();
    game.play("tap m_continueArea; wait 6");
    // The fixed seed repeats the same run of numbers, so a failure can be played again.
    std::minstd_rand dice(5);
    const auto roll = [&dice](int most) { return int(dice() % unsigned(most)); };
    const auto place = [&] { return fmt::format("{},{}", roll(640), roll(1136)); };
    constexpr int kMost = 90;
    int rounds = 0;
    for (; rounds < kMost && isBeingLed(); ++rounds) {
        for (int i = 0; i < 6; ++i) {
            const int what = roll(8);
            // Of the eight values, 0 is the back key, 1 a drag between two places, and 2 to 7 are
            // taps, so six in eight are taps.
            game.play(what == 0 ? "key back" : what == 1 ? "drag " + place() + " " + place() + " .3" : "tap " + place());
            game.wait(0.2);
        }
        game.play("guide follow; wait .3");
    }
    // Using up all 90 rounds counts as being stuck.
    CHECK(rounds < kMost);
    CHECK(!GuideController::needGuide());
    game.play("close; wait 1; close; wait 1");
    CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
}
