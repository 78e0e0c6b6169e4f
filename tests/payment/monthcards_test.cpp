#include "server/payment/monthCards.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/OnScreen.h"
#include "Ext/utils/days.h"
#include "buyer.h"
#include "server/mail/mail.h"
#include "server/wire.h"
#include "server/world/worldStore.h"
#include "tests/marches/kingdom.h"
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

TEST_CASE("days that nobody has claimed when the card's date has passed can still be claimed, and the rest comes by mail") {
    Kingdom game;
    server::Player& anna = game.lord(300, 300);
    const auto buy = [&](const char* card) {
        game.realm->turn(game.now, [&] {
            server::addCardMonth(anna, card);
            return true;
        });
    };
    const auto claim = [&](const char* card) { return game.refusal(anna, "mCard.reward", fmt::format(R"({{"itemId":"{}"}})", card)); };
    const auto mailed = [&](const char* title) {
        std::vector<std::string> rewards;
        for (const server::StoredMail* mail : server::mailsOf(anna.uid))
            if (mail->title == title) rewards.push_back(mail->reward);
        return rewards;
    };
    buy("9006");
    buy("9007");
    CHECK((claim("9006") == "" && claim("9006") == "88160027"));
    game.pass(31 * 86400);
    CHECK(claim("9006") == "");
    for (int login = 0; login < 2; ++login) game.realm->logIn(anna, game.now);
    REQUIRE(mailed("88160030").size() == 1);
    CHECK(mailed("88160030")[0].starts_with("gold,0,1400|"));  // 28 days of 50
    REQUIRE(mailed("101281").size() == 1);
    CHECK(mailed("101281")[0].starts_with("gold,0,3000|"));
    CHECK(claim("9006") == "88160027");
    buy("9006");
    CHECK((claim("9006") == "" && claim("9006") == "88160027"));
    game.pass(31 * 86400);
    buy("9006");
    CHECK(mailed("88160030").size() == 2);
}

TEST_CASE("a card's last days: when it has ended its lock leads to what is unclaimed, and the next card tells its own price") {
    const auto claimed = [](int days) {
        return [days](server::Player& lord) {
            const int today = dayOf(server::turnTime());
            lord.section("_cards").setObject(server::wireOf({{"day", today - 29}, {"count", 30}, {"times", days}}), "9007");
        };
    };
    {
        Game game({.level = 12, .prepare = claimed(29)});
        CHECK((CCCommonUtils::checkMonthCardStates(1, true) && topWindow() == ""));
        game.jump(86400 - std::fmod(game.now(), 86400) + 3);
        CHECK((CCCommonUtils::checkMonthCardStates(1, true) && topWindow() == "MonthCardMainView"));
    }
    Game game({.level = 12, .prepare = claimed(30)});
    buyPackage(game, "9007");
    game.play("open MonthCardMainView; wait .5");
    CHECK(game.text("m_costTips") == lang("100902", "US $0.33"));
    CHECK(game.text("m_rewardNum") == lang("100960", 30, 30));
    CHECK(buttonText(game).starts_with(lang("101285")));
    game.jump(86400 - std::fmod(game.now(), 86400) + 3);
    game.wait(1);
    CHECK(buttonText(game) == lang("77004019") + " x1");
    game.loseAnswer("mCard.reward");
    game.play("tap m_costBtn; wait .5");
    game.reconnect();
    CHECK(buttonText(game).starts_with(lang("101285")));  // it was claimed
}

TEST_CASE("the card's badge is switched off by a touch outside its window, for others too; without the card the window leads to it") {
    Game game({.level = 12});
    openMonthCardBrand(false);
    game.play("wait .5; tap m_useBtn; until MonthCardMainView 2; wait .5");
    CHECK(isOnScreen(partOf(game, "welfare6", "m_select")));
    buyPackage(game, "9007");
    REQUIRE(game.player().section("user").getInt("brand") == 1);
    const auto othersSee = [&] {
        const Dictionary profile = game.as(game.player(), "get.user.info", fmt::format(R"({{"uid": "{}"}})", game.player().uid));
        const Dictionary* tile = server::describeSite(*server::siteAt(server::cityOf(game.player())));
        return std::pair(profile.getInt("brand"), tile->getInt("brand"));
    };
    CHECK(othersSee() == std::pair(1, 1));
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
    CHECK(othersSee() == std::pair(0, 0));
    game.play(fmt::format("server say {} state Hello; open ChatView; until ChatView 2; wait .5", game.player().name()));
    CHECK((game.find("m_cardBG") && !game.find("m_cardIcon")));  // his bubble stays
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
