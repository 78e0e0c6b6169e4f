// A whole board of the lucky draw by taps: nine shots, the contest that counts them, and the line that shares it.
#include "controller/lottery/QJLotteryController.h"
#include "controller/lottery/ShootingRewardController.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

namespace {
void closeTop(Game& game) {
    PopupViewController::getInstance()->getCurrentPopupView()->closeSelf();
    game.wait(.7);
}
void shoot(Game& game, int target) {
    game.play(fmt::format("tap target {}; wait .5", target));
    if (game.find("YesNoDialog")) game.play("tap m_btnOk");
    game.wait(4);
}
constexpr const char* kToRange = "tap 9990010; until QJLotteryActView 3; wait 1; tap m_breakBtn; until QJLotteryActRewardView 3; wait 1";
}

TEST_CASE("nine shots end a board with cheers, and reach four stages of the contest, each claimed once") {
    Game game({.level = 12});
    game.play(std::string("server event 57009 start 7200; server lottery 200200 200201; login; ") + kToRange);
    game.play("tap target 0; wait .25; tap target 0; wait 4");
    CHECK_FALSE(game.find("YesNoDialog"));  // it has been hit
    for (int target = 1; target < kDrawPrizes; ++target) shoot(game, target);
    CHECK(luckyDraw().shots.size() == kDrawPrizes);
    CHECK(game.text("m_cheersLabel") == lang("170115"));
    checkSameStock(game);
    game.play("tap m_notEndBtn; until QJLotteryActView 3; wait 1; close; wait 1");

    game.loseAnswer("shooting.activity.start");
    game.play("tap TheActivity; until ActivityListView 3; wait 1; tap event:57009; until ShoottingActivityView 3; wait 1");
    game.reconnect();
    game.play("wait 1; tap m_btnCheck; until ShoottingRewardView 2; wait 1");
    CHECK(ShootingRewardController::getInstance()->total() == 1550);
    const std::string claim = "tap " + lang("7000007") + "; wait 1.5";  // the first that can be claimed
    strike(game, "shooting.activity.reward", claim);
    game.forgetSent();
    game.loseAnswer("shooting.activity.reward");
    game.play(claim);
    game.reconnect();
    game.wait(1);
    for (int stage = 1; stage < 4; ++stage) {
        game.play(claim);
        closeTop(game);
    }
    CHECK(game.sent("shooting.activity.reward").size() == 4);
    CHECK_FALSE(game.find(lang("7000007")));
    checkSameStock(game);
}

TEST_CASE("diamonds that are bought at the range are there to shoot with") {
    Game game({.level = 12});
    game.play(kToRange);
    const std::string before = game.text("m_totalNum");
    game.play("tap m_addShoot; until UseToolView 2; wait .5; tap m_buyBtn; wait 1; tap m_btnOk; wait 1; key back; wait 1");
    CHECK(game.text("m_totalNum") != before);
}

TEST_CASE("a board is told to the State, and opens from its line") {
    Game game({.level = 12});
    server::Player& ann = game.addLord("Ann", 12);
    game.play(std::string("server lottery 200200; login; ") + kToRange);
    shoot(game, 3);
    game.play("tap " + lang("170104") +
              "; until QJLotteryActShowView 2; wait .5; tap m_ShareBtn; until QJLotteryShareConfirmView 2; wait .5; "
              "tap m_kingShareBtn; wait 1; close; wait 1");
    REQUIRE(!game.pushedTo(ann, "push.chat").empty());
    const std::string board = game.pushedTo(ann, "push.chat").back()->getString("lotteryInfo");
    CHECK(board == luckyDraw().shareText());
    game.play("tap m_chatBG; wait 1.5; tap m_tab0; wait 1; tap m_joinBtn; until QJLotteryActShowView 3");
}
