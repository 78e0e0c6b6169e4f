// The overview: closed it must cost nothing, and open within two frames.
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"

// Opens the overview with a tap and subtracts the idle city's frames from what that takes; half a
// second is 20 frames of 25 ms, so idle is the cost of one.
TEST_CASE("the overview") {
    Game game({.level = 20});
    game.play("server station field; server station ruin; server station camp; login; wait 3");
    const auto framesFor = [&](const char* commands) { return framesOf([&] { game.play(commands); }); };
    const double idle = framesFor("wait .5") / 20;
    std::printf("it opens in %.2f frames (aim: 2)\n", framesFor("tap 24,508") - idle * 4);
    game.wait(1);
    std::printf("open it costs %.3f of a frame, closed the whole city %.3f\n", framesFor("wait .5") / 20 - idle, idle);
}
