/*
 * Plays a city in a running game with its server. A new login must bring back the level and the
 * running upgrade, a new player must start from the defaults, and the clock command must hit a
 * time of day. Each case makes its own Game first, since the singletons it asks are filled by
 * that.
 */
#include "tests/game.h"
#include "controller/city/FunBuildController.h"
#include "records/GlobalData.h"
#include "tests/test.h"

TEST_CASE("a player comes back to the city as it was left") {
    Game game({.level = 6});
    auto depot = [] { return FunBuildController::getInstance()->getFunbuildById(404000007); };
    REQUIRE(FunBuildController::getInstance()->startUpFunBuild(400000000));
    game.wait(1);
    CHECK(game.sent("build.upgrade").size() == 1);
    const double end = FunBuildController::getInstance()->getFunbuildById(400000000)->updateTime;
    CHECK(end > game.now());
    game.logInAgain();
    CHECK(depot()->level == 6);
    CHECK(FunBuildController::getInstance()->getFunbuildById(400000000)->updateTime == end);
}

TEST_CASE("a new player has nothing of the one before") {
    Game game;
    CHECK(FunBuildController::getInstance()->getMainCityLv() == 1);
    CHECK(FunBuildController::getInstance()->getBuildIdByPos(6) == 0);
    CHECK(GlobalData::shared()->playerInfo->gold == 500);
}

TEST_CASE("the clock goes to the time of day that is asked for, however much game time has passed") {
    Game game;
    // Game time is moved first, so a command that ignored it would miss the hour.
    game.skip(1000);
    game.play("clock 18:00");
    const std::time_t now = std::time_t(game.now());
    const std::tm local = *std::localtime(&now);
    // Compared in minutes, 18 * 60 = 1080, as the seconds run on.
    CHECK(local.tm_hour * 60 + local.tm_min == 18 * 60);
}
