// The world's tick with 500 marches, and the figures of 20 armies. A frame has 25 ms.
#include "measure.h"
#include "scene/marches/MarchArmy.h"
#include "tests/test.h"
#include "tests/world/map.h"

// Prints two costs in frames and asserts neither: an update of a world that already has its
// marches, and making an army's figures together with draining the pool afterwards.
TEST_CASE("marches") {
    OnMap game;
    game.play("server marches 500");
    game.refresh();
    fmt::print("the tick with {} marches, drawn: {:.3f} frames (aim: 0.05)\n", world().marches.size(), framesOf(100, [] {
                   world().update(float(kFrame));
               }));

    MarchInfo army;
    army.hasLeader = true;
    for (int kind = 1; kind <= 4; ++kind) army.soldiers[kind] = {kind, 20000};
    // framesOf gives the mean for one army over 100 runs, and the factor scales it up: 0.04 frames
    // each would print as 0.80.
    fmt::print("20 new armies: {:.2f} frames (aim: 1)\n", 20 * framesOf(100, [&] {
                                                              MarchCrowd::create(army);
                                                              AutoreleasePool::current().drain();
                                                          }));
}
