// Levels of the commander, and what they bring.
#include "records/data.h"
#include "server/lord/commander.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/test.h"

namespace {
int speedUps(Game& game) {
    return server::itemCount(game.player(), itemIds::kSpeedUp5m) + server::itemCount(game.player(), itemIds::kSpeedUp15m);
}
}

TEST_CASE("four new levels open four windows, and each is paid once") {
    Game game;
    const int before = speedUps(game);
    game.play("server exp 1000; until UserUpgradeView 2; wait .5");
    CHECK(data().playerInfo->level == 5);
    CHECK(data().playerInfo->exp == 306);
    CHECK(data().playerInfo->maxExp == 600);
    CHECK((long long)data().playerInfo->getTotalPower() == server::totalPowerOf(game.player()));
    CHECK(game.text("m_lvLabel") == "2");
    CHECK(game.text("m_powNumLabel") == "+34");
    CHECK(game.text("m_skillNumLabel") == "+1");
    game.play("tap 320,600; wait 3");
    CHECK(game.text("m_lvLabel") == "3");
    game.play("tap 320,600; wait 1");
    CHECK(speedUps(game) == before + 4);

    game.logInAgain();  // killed after the second: the others are still due
    game.play("until UserUpgradeView 5; wait .5");
    CHECK(game.text("m_lvLabel") == "4");
    game.play("tap 320,600; wait 3; tap 320,600; wait 3");
    CHECK(!game.find("UserUpgradeView"));
    CHECK(speedUps(game) == before + 8);
    CHECK(server::claimedLevel(game.player()) == 5);

    for (int level : {5, 6, 4, 0, -1}) {
        INFO(level);
        CHECK(game.as(game.player(), "levelUp.reward", fmt::format(R"({{"level": {}}})", level)).has("errorCode"));
    }
}

TEST_CASE("who rises while he looks at another app is told at his return") {
    Game game;
    game.play("background; server exp 70; wait 1; foreground; until UserUpgradeView 5");
    game.play("wait .5; background; wait 1; foreground; until UserUpgradeView 5");  // the one that he had open has closed
}

TEST_CASE("a shared level is claimed with that") {
    Game game;
    game.play("server exp 1000; until UserUpgradeView 2; wait .5; tap m_fbShareBtn; background; wait 100; foreground; wait 1");
    CHECK(server::claimedLevel(game.player()) == 2);
}

TEST_CASE("a reward that was refused waits for the next start") {
    Game game;
    game.refuse("levelUp.reward");
    game.play("server exp 70; until UserUpgradeView 2; wait .5; tap 320,600; wait 1");
    CHECK(!game.find("UserUpgradeView"));
    CHECK(server::claimedLevel(game.player()) == 1);
    game.logInAgain();
    game.play("until UserUpgradeView 5");
}
