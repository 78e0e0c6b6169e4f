// The ring of prizes and the reels of the welcome draw must turn in less than half a frame.
#include "measure.h"
#include "tests/cityPlay.h"
#include "tests/test.h"

static double frameShare(Game& game) {  // in per cent, over a second
    return framesOf([&] { game.wait(1); }) / 40 * 100;
}

TEST_CASE("what turns") {
    Game game({.level = 12});
    game.play("open SevenDayNewView; wait 2");
    const double ringAtRest = frameShare(game);
    game.play("tap m_lotteryBtn; wait .1");
    std::printf("the ring:  %5.1f%% of a frame, at rest %5.1f%%\n", frameShare(game), ringAtRest);
    game.play("close; server daily; login; wait 2; close; open LoginRewardView; wait 2");
    const double reelsAtRest = frameShare(game);
    game.play("tap m_btnLottery; wait 1");
    std::printf("the reels: %5.1f%% of a frame, at rest %5.1f%%\n", frameShare(game), reelsAtRest);
}
