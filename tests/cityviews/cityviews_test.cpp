// The wishing well, and what a new level of the headquarters brings.
#include "tests/test.h"
#include "controller/city/cityShorthands.h"
#include "records/items/SacrificeInfo.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/mishaps.h"

namespace {
constexpr int kWell = 428000;
void openWell(Game& game) {
    game.play(fmt::format("tap {}; until FunBuildBtnsView 3; wait .6; tap Wish; until SacrificeOneCell 4; wait 1",
                          buildings().getMaxLvBuildByType(kWell)));
}
}

TEST_CASE("wishes are free at first, then cost gold, which is asked for once") {
    Game game({.level = 12});
    openWell(game);
    const long long fuel = server::amountOf(game.player(), 0);
    const int each = sacrificeInfo().wood, gold = server::goldOf(game.player());
    CHECK(each == 9710);
    game.play("server luck 5; tap m_okBtn; wait 1.5");
    CHECK(server::amountOf(game.player(), 0) - fuel == 5 * each);
    CHECK(game.text("luck") == "X5");
    while (sacrificeInfo().canFreePray()) game.play("server luck 1; tap m_okBtn; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold);

    game.play("server luck 1; tap m_okBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold - 10);
    game.play("server luck 1; tap m_okBtn; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold - 22);
}

TEST_CASE("a wish that is refused or lost can be made again") {
    replayWithMishaps(
        {.level = 12},
        [](Game& game) {
            openWell(game);
            game.play("tap m_okBtn; wait 1.5");
        },
        [](Game& game, const Mishap& mishap) {
            if (mishap.request != "user.pray") return;
            const int made = sacrificeInfo().prayCount;
            game.play("wait 1; tap m_okBtn; wait 1.5");
            CHECK(sacrificeInfo().prayCount == made + 1);
        });
}

TEST_CASE("a new level of the headquarters tells what it brings, once") {
    Game game({.level = 7});
    const int before = server::itemCount(game.player(), 200201);
    game.play("tap 400000000; until FunBuildBtnsView; wait 1; tap m_btn1; until m_upBtn; wait 1; tap m_upBtn; wait 1");
    game.jump(7 * 86400);
    game.wait(1);
    CHECK(server::itemCount(game.player(), 200201) > before);
    game.play("until FortUpReward 5; wait .5; tap _btn_enter; wait 1");
    CHECK_FALSE(game.find("FortUpReward"));
    game.logInAgain();
    game.wait(2);
    CHECK_FALSE(game.find("FortUpReward"));
}
