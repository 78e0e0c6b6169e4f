#include "Ext/GUI/OnScreen.h"
#include "buyer.h"
#include "tests/store/storePlay.h"
#include "view/payment/paymentWindows.h"

static std::string buttonText(Game& game) {
    return dynamic_cast<ControlButton*>(game.find("m_costBtn"))->getTitleForState(ControlState::normal);
}

TEST_CASE("the month card tells its price a day; bought and claimed it counts down, and at midnight the claim is back") {
    Game game({.level = 12});
    game.play("open MonthCardMainView; wait .5");
    CHECK(game.text("m_costTips") == lang("100902", "US $0.33"));
    game.play("tap m_costBtn; wait 2; close; wait .5; open MonthCardMainView; wait .5");
    CHECK(game.text("m_rewardNum") == lang("100960", 30, 30));
    game.play("tap m_costBtn; wait 2; close; wait .5; open MonthCardMainView; wait .5");
    CHECK(game.text("m_rewardNum") == lang("100960", 29, 30));
    CHECK(buttonText(game).starts_with(lang("101285")));
    game.play("tap m_costBtn; wait .5");
    CHECK(game.sent("mCard.reward").size() == 1);

    game.jump(86400 - std::fmod(game.now(), 86400) + 3);
    game.wait(1);
    CHECK(buttonText(game) == lang("77004019") + " x1");
    game.play("tap m_costBtn; wait 2; close; wait .5; open MonthCardMainView; wait .5");
    CHECK(game.text("m_rewardNum") == lang("100960", 28, 30));
}

TEST_CASE("the card's badge is switched off by a touch outside its window, for others too; without the card the window leads to it") {
    Game game({.level = 12});
    openMonthCardBrand(false);
    game.play("wait .5; tap m_useBtn; until MonthCardMainView 2; wait .5");
    CHECK(isOnScreen(partOf(game, "welfare6", "m_select")));
    buyPackage(game, "9007");
    REQUIRE(game.player().section("user").getInt("brand") == 1);
    const auto switchOff = [&] {
        openMonthCardBrand(true);
        game.play("wait .5; tap m_switch2; wait .2");
        CHECK(game.player().section("user").getInt("brand") == 1);
        game.play("tap 10,10; wait 1");
    };
    strike(game, "change.user.bb", switchOff, [] { CHECK(data().playerInfo->getMonthCardBrand() == 1); });
    switchOff();
    CHECK(topWindow() == "");
    CHECK(std::pair(game.player().section("user").getInt("brand"), game.player().section("user").getInt("bubble")) == std::pair(0, 1));
    CHECK(data().playerInfo->getMonthCardBrand() == 0);
}

TEST_CASE("a claim that is refused or lost can be made again") {
    auto story = [](Game& game) {
        buyPackage(game, "9007");
        game.play("open MonthCardMainView; wait .5; tap m_costBtn; wait 1");
    };
    replayWithMishaps({.level = 12}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "mCard.reward") CHECK(((mishap.isLost || mishap.wasTold) && buttonText(game) == lang("77004019") + " x1"));
    });
}
