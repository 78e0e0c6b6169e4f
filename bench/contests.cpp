// Long rankings of contests, and what a point costs when many take part.
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"
#include "tests/wireData.h"
#include "view/contests/contestKit.h"

// Times the opening and scrolling of long contest lists, and then a scored point with 200 and with
// 2000 lords. The lists are made up as JSON and reach the game as a server's answer or go directly
// to the window. Idle frames are subtracted from the figures for the lists, so that these show
// only what the windows add.
TEST_CASE("contests: long lists") {
    Game game({.level = 12});
    // A quarter of a second is 10 frames of 25 ms, so this is the cost of one; the 0.3 s below
    // count as 12.
    const double idle = framesOf([&] { game.wait(0.25); }) / 10;

    std::string lords, tiers;
    for (int rank = 1; rank <= 100; ++rank) {
        lords += fmt::format(R"({}{{"uid": "{}", "name": "Lord {}", "abbr": "ASH", "server": 1, "rank": {}, "rewardId": 1}})",
                             rank > 1 ? "," : "",
                             rank,
                             rank,
                             rank);
        tiers += std::string(rank > 1 ? "," : "") +
                 R"({"reward": [{"type": 5, "value": 100}, {"type": 0, "value": 5}, {"type": 1, "value": 5}]})";
    }
    const auto past = [&] {
        std::string all;
        for (int contest = 1; contest <= 5; ++contest)
            all += fmt::format(R"({}{{"endTime": {}000, "userList": [{}]}})", contest > 1 ? "," : "", contest * 86400, lords);
        return wireData("{\"history\": [" + all + "]}");
    };
    // The answer is in place before the window opens: five contests of 100 lords make its 500
    // ranks.
    game.answer("hero.event.ranking.his.get", past());
    fmt::print("500 past ranks open: {:.2f} frames (aim: 2)\n", framesOf([&] {
                                                                    openScoreHistory(kPastPlayers);
                                                                    game.wait(0.3);
                                                                }) - idle * 12);
    // Stops the test if the rows are missing, since scrolling an empty window would say nothing.
    REQUIRE(game.find("(ASH)Lord 1"));
    game.play("wait 1; drag 320,300 320,900 .2");
    fmt::print("scrolling them: {:.2f} of a frame (aim: .25)\n", framesOf([&] { game.wait(0.25); }) / 10 - idle);
    game.play("close; wait 1");
    const Array* all = wireData("{\"list\": [" + tiers + "]}")->getArray("list");
    fmt::print("100 tiers open: {:.2f} frames (aim: 2)\n", framesOf([&] {
                                                               openRankTiers(all, kStageTiers, "37");
                                                               game.wait(0.025);
                                                           }) - idle);
}

TEST_CASE("contests: a point among many") {
    Game game({.level = 12});
    game.play("server event 57012 start; server event 57014 start");
    int lords = 0;
    for (int wanted : {200, 2000}) {
        // The count goes on from the first round, so the second adds 1800 lords to the 200.
        for (; lords < wanted; ++lords) game.play(fmt::format("server lord Lord{} 0", lords));
        fmt::print("a point among {} lords: {:.2f} ms\n", wanted, millisecondsOf(50, [&] { game.play("server score 57012 1"); }));
    }
}
