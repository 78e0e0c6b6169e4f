// The world's tick with 500 marches, and the figures of 20 armies. A frame has 25 ms.
#include "tests/test.h"
#include "engine/base/clock.h"
#include "scene/marches/MarchArmy.h"
#include "tests/world/map.h"

template <class Work> static double framesOf(int times, Work work) {
    const double start = gameClock::processorTime();
    for (int i = 0; i < times; ++i) work(), AutoreleasePool::current().drain();
    return (gameClock::processorTime() - start) / times / 0.025;
}

TEST_CASE("marches") {
    OnMap game;
    game.play("server marches 500");
    game.refresh();
    fmt::print("the tick with {} marches, drawn: {:.3f} frames (aim: 0.05)\n", world().marches.size(),
               framesOf(100, [] { world().update(0.025f); }));

    MarchInfo army;
    army.hasLeader = true;
    for (int kind = 1; kind <= 4; ++kind) army.soldiers[kind] = {kind, 20000};
    fmt::print("20 new armies: {:.2f} frames (aim: 1)\n", 20 * framesOf(100, [&] { MarchCrowd::create(army); }));
}
