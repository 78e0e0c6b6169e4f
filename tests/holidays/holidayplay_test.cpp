// Holidays by taps.
#include "controller/holidays/AprilFoolActController.h"
#include "controller/holidays/ChristmasActController.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

TEST_CASE(
    "the list of events leads to the jesters' exchange, whose levels are bought in order; midnight brings a new list, and the end closes it") {
    Game game({.level = 12});
    game.play("server event 57110 soon 5; server item 209174 12; login; wait 6");  // it begins while he plays
    tapEventIcon(game, "TheActivity");
    game.play(
        "until ActivityListView 2; wait .5; tap event:57110; wait 1; tap m_openBtn; until AprilFoolActView 2; wait 1; tap m_btnReward; wait 1");
    CHECK(held(itemIds::kJesterToken) == 10);
    CHECK(AprilFoolActController::getInstance()->level == 1);
    game.refuse("activity.exchange.reward");
    game.play("tap m_btnReward#2; wait 1");
    CHECK((held(itemIds::kJesterToken) == 10 && AprilFoolActController::getInstance()->level == 1));
    game.play("tap m_btnReward#2; wait 1");
    CHECK((held(itemIds::kJesterToken) == 6 && AprilFoolActController::getInstance()->level == 2));
    game.jump(86400);
    game.wait(3);
    CHECK(AprilFoolActController::getInstance()->level == 0);
    checkSameStock(game);
    game.play("key back; wait 1; tap m_openBtn; until AprilFoolActView 2; wait 1");
    game.jump(7 * 86400);
    game.wait(2);
    CHECK((game.find("ActivityChristmasView") && !game.find("m_openBtn")));  // the holiday has ended
}

TEST_CASE("on fools' day the joke battle plays once, and its tokens come") {
    Game game({.level = 12});
    game.play("server event 57010 start; login; until FoolCityCrashView 20; background; wait 1; foreground; wait 1; "
              "tap m_buttonRebuild; until + 5 1; wait 3");
    CHECK(held(itemIds::kJesterToken) == 5);
    game.play("login; wait 15");
    CHECK_FALSE(game.find("FoolCityCrashView"));
    checkSameStock(game);
}

TEST_CASE("snowballs for gold: three hits and their EXP; a refused throw can be made again") {
    Game game({.level = 12});
    game.play("server event 57011 start; login; wait 1; open SnowBallActivityViewPopUp; wait 1");
    const auto& snowman = ChristmasActController::getInstance()->snowman;
    REQUIRE(snowman.throwsLeft() == 10);
    game.refuse("snowball.throw");
    game.play("tap m_goldThrowBtn; wait 1; tap m_goldThrowBtn; wait 6");
    CHECK(snowman.throwsLeft() == 9);
    CHECK(game.sent("snowball.throw").size() == 2);
    game.play("tap m_resThrowBtn; wait 4; tap m_buyBtn; wait 1");
    CHECK((snowman.throwsLeft() == 8 && snowman.curLevel == 2));
    checkSameStock(game);
    game.jump(7 * 86400);  // the games end
    game.wait(2);
    CHECK_FALSE(game.find("m_resThrowBtn"));
}

TEST_CASE("masks at the gate open their window; sweets bring a gift, and silence closes it") {
    Game game({.level = 12});
    foundWolves(game.player());
    game.play("server event 57019 start; login; wait 1; server halloween");
    game.skip(22);
    game.play("until HalloweenActivityGiveCandyPopUpView 3; wait .5; tap m_jumpBtn; wait 1");
    CHECK(held(itemIds::kBagOfSweets) == 1);
    game.play("server halloween");
    game.skip(22);
    REQUIRE(game.find("HalloweenActivityGiveCandyPopUpView"));
    game.skip(62);
    CHECK_FALSE(game.find("HalloweenActivityGiveCandyPopUpView"));
}
