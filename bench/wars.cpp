// A list of 200 wars may cost no more while it scrolls than one of 10, and a building that is dragged over the map a quarter of a frame.
#include "measure.h"
#include "tests/alliancewar/pack.h"
#include "view/alliancewar/alliancewar.h"

// Plays the same commands five times and gives the real time of the middle round, so that one slow
// round doesn't count. Both tests build on it: one scrolls a list of 10 wars and then of 200 and
// compares them, the other drags a building and takes off what the same stretch costs at rest.
// Commands should therefore leave the window as they found it, or the rounds would differ.
static double medianMilliseconds(Game& game, const std::string& commands) {
    return timeRounds(5, [&] { game.play(commands); }).median * 1000;
}

TEST_CASE("a list of wars") {
    Pack game;
    double few = 0;
    // The short list must come first, as it is the measure for the long one.
    for (const int count : {10, 200}) {
        Array* list = Array::create();
        for (int i = 0; i < count; ++i)
            list->addObject(server::wireOf({{"uuid", fmt::format("war{}", i)},
                                            {"mType", 1},
                                            {"mySide", 0},
                                            {"attackUid", "7"},
                                            {"attackName", fmt::format("Rex {}", i)},
                                            {"attackId", tileAt(308, 300)},
                                            {"targetUid", game.player().uid},
                                            {"targetName", game.player().name()},
                                            {"targetId", tileAt(300, 300)},
                                            {"targetType", 1},
                                            {"waitTime", (game.now() - 60) * 1000},
                                            {"marchTime", (game.now() + 7200) * 1000}}));
        // Prepared before the window opens, so that its request for the list is answered with
        // these wars.
        game.answer("alliance.team.ls", server::wireOf("list", list));
        openAllianceWar();
        game.wait(1.5);
        // One second each way over the same 600 points, so every round ends where it began.
        const double time = medianMilliseconds(game, "drag 320,300 320,900 1; drag 320,900 320,300 1");
        // Still 0 only in the first pass, which therefore prints 1.00 for itself.
        if (few == 0) few = time;
        fmt::print("{:3} wars: two seconds of scrolling take {:.1f} ms, {:.2f} times as much as 10\n", count, time, time / few);
        // The next pass needs a window that is opened anew with the longer list.
        game.play("close; wait .5");
    }
}

// Opens the placing of an alliance building and drags it from a point 130 above the middle of its
// buttons, there and back.
TEST_CASE("placing a building") {
    Pack game("server territory unlock 6001");
    game.openEntry("115301");
    game.play("tap m_placeBtn; until QJAllianceAreaPopupView 6; wait 1");
    const Node* buttons = game.find("m_buttonNode");
    // The place to drag from is worked out from this node, so the test can't go on without it.
    REQUIRE(buttons);
    const Vec2 place = middleOf(buttons) + Vec2(0, 130);
    const auto at = [&](float x, float y) { return fmt::format("{:.0f},{:.0f}", place.x + x, place.y + y); };
    // Both play one second of the game: a wait of 1, or two drags of half a second. The difference
    // is then the cost of dragging alone.
    const double resting = medianMilliseconds(game, "wait 1"),
                 dragged =
                     medianMilliseconds(game, fmt::format("drag {} {} .5; drag {} {} .5", at(0, 0), at(90, 45), at(90, 45), at(0, 0)));
    const double frame = Director::getInstance()->getAnimationInterval() * 1000;
    // The times are milliseconds spent on a second of the game, so dividing by 1,000 gives the
    // share of each frame: 300 dragged and 50 at rest make 0.25.
    fmt::print("dragging a building: {:.3f} of a frame (aim: 0.25)\n", (dragged - resting) / 1000);
    fmt::print("  {:.1f} ms a second at rest, {:.1f} while it is dragged; a frame has {:.0f} ms\n", resting, dragged, frame);
}
