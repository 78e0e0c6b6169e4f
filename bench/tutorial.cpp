// What the tutorial costs: a cover with its burning hole and an arrow, the search for a target, and no step at all.
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/tutorial/GuideController.h"
#include "view/tutorial/GuideView.h"

static double shareOfFrame(int frames) {
    return framesOf(frames, [] {
        Scheduler::getInstance().update(float(kFrame));
        Director::getInstance()->drawScene();
    });
}

TEST_CASE("tutorial") {
    Game game({.level = 6});
    game.skip(10);
    shareOfFrame(200);
    const double city = shareOfFrame(1000);
    guide().removeFromParent();
    const double without = shareOfFrame(1000);
    game.play("guide 4073310; wait 3");  // barracks, with a hole over them
    REQUIRE(guide().view());
    const double pointing = shareOfFrame(1000);
    guide().setGuide("");
    game.play("guide 90003020");  // a button that isn't there
    const double seeking = shareOfFrame(300);
    fmt::print("of a frame: pointing {:.3f}, seeking {:.3f} (aim: 0.1), without a step {:.4f}, the whole city {:.3f}\n",
               pointing - city,
               seeking - city,
               city - without,
               city);
}
