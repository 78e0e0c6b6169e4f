// What strolls and counts in a quiet city: five zombies, and the timers over the prison and the clone lab.
#include "view/exploration/exploration.h"
#include "engine/scene/node.h"
#include "engine/scene/scheduler.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"

static double shareOfFrame(int frames) {
    return framesOf(frames, [] { Scheduler::getInstance().update(float(kFrame)); });
}

TEST_CASE("exploration") {
    Game game({.level = 16});
    game.skip(240);
    Node* walker = guideToZombie();
    REQUIRE(walker);
    const CCSafeObject<Node> zombies = walker->getParent();
    MESSAGE("walkers: ", zombies->getChildrenCount());
    shareOfFrame(400);
    const double with = shareOfFrame(2000);
    zombies->removeFromParent();
    const double without = shareOfFrame(2000);
    fmt::print("five zombies: {:.4f} of a frame (aim: 0.02), the whole city {:.4f}\n", with - without, with);
}
