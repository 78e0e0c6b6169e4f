// What the worn pieces give, which every sum in the game asks for, and the two warehouses with 500 pieces.
#include "view/equipment/equipment.h"
#include "controller/equipment/QJEquipmentController.h"
#include "measure.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("equipment") {
    Game game({.level = 12});
    const auto ask = [] {  // the quickest of several, as others use the processor too
        double best = 1e9;
        for (int i = 0; i < 9; ++i)
            best = std::min(best, framesOf(200000, [] { QJEquipmentController::getInstance()->getEquipEffect(68); }));
        return best;
    };
    const double few = ask();
    game.play("server equip 1201010 487; wait .5");
    fmt::print("an effect with 500 pieces: {:.2f} times as long as with 13 (aim: 1)\n", ask() / few);

    openWarehouse(true);  // its pictures are loaded
    game.play("wait 1; key back; wait 1");

    const double idle = framesOf(10, [&] { game.wait(0.025); });
    const auto show = [&](const char* name, auto open) {
        const double opening = framesOf(1,
                                        [&] {
                                            open();
                                            game.wait(0.025);
                                        }) -
                               idle;
        game.wait(1);
        const double wait = framesOf(1, [&] { game.wait(0.5); });
        const double choice = framesOf(1, [&] { game.play("tap m_itemNode1; wait .5"); }) - wait;
        fmt::print("{}: opens within {:.2f} frames (aim: 2), a piece is selected within {:.2f} (aim: 1)\n", name, opening, choice);
        game.play("key back; wait 1; key back; wait 1");
    };
    show("the wardrobe", [] { openWardrobe(-1); });
    show("the warehouse", [] { openWarehouse(true); });
}
