#include "Ext/GUI/OnScreen.h"
#include "Ext/serviceSettings.h"
#include "controller/events/RepayController.h"
#include "controller/payment/PayController.h"
#include "desktop/billing.h"
#include "desktop/server_hook.h"
#include "engine/host/http.h"
#include "records/payment/StoreState.h"
#include "server/mail/mail.h"
#include "server/net/GameServer.h"
#include "server/payment/payment.h"
#include "storePlay.h"
#include "tests/cityPlay.h"
#include "view/payment/paymentWindows.h"

namespace {
void buyPackage(Game& game, const std::string& id) {
    PayController::getInstance()->callPayment(storeState().find(id), "test");
    game.play("wait 1.5; close; wait .5");
}

std::string buttonText(Game& game) { return dynamic_cast<ControlButton*>(game.find("m_costBtn"))->getTitleForState(ControlState::normal); }

std::string pageText(Game& game, const std::string& view) {
    Node* sheet = game.find(view);
    for (int depth = 0; sheet && depth < 2; ++depth) sheet = sheet->getChildren().empty() ? nullptr : sheet->getChildren().at(0);
    return sheet ? textOf(sheet) : "";
}

struct InRegion {
    InRegion(Game& game, const char* region) {
        provideBilling(data().publishRegion = region, false);
        game.logInAgain();
    }
    ~InRegion() { provideBilling(data().publishRegion = "market_global", false); }
};

void tapChannel(Game& game, const std::string& channel) {
    game.play("close; wait .5");
    PayController::getInstance()->callPayment(storeState().find("71008"), "test");
    game.play("until MolPaymentPopupView 2; wait .5; tap " + channel + "; wait 1.5");
}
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

TEST_CASE("the HUD's box follows the best offer through purchases, and falls back to the month card") {
    Game game({.level = 12});
    for (int round = 0; bestSaleOffer(); ++round) {
        REQUIRE(round < 20);
        const GoldExchangeItem& offer = *bestSaleOffer();
        INFO(offer.id);
        if (offer.popup_image != "7") CHECK(textIn(game, "m_rechargeNode", "m_timeLabel").size() >= 8);
        if (!offer.isEarned()) {
            buyPackage(game, std::string(offer.id));
            continue;
        }
        Dictionary* claimed = server::credit(game.player(), *server::findPackage(game.player(), offer.id), "friends");  // they have come
        claimed->set("buy_gold_pack", 1);
        game.push("push.pay", claimed);
        game.play("wait 1.5; close; wait .5");
    }
    CHECK(textIn(game, "m_rechargeNode", "m_timeLabel") == lang("101283"));
    game.play("tap m_rechargeNode; until MonthCardAdvertisingCell 2");
}

TEST_CASE("purchases move the spend-and-get bar; past the last level all rows are marked, and its end takes window and icon") {
    Game game({.level = 12});
    CHECK(!game.find("RepayIcon"));
    game.play("server event 57030 start 3600; login");
    buyPackage(game, "9001");
    tapEventIcon(game, "RepayIcon");
    game.play("until RepayView 2; wait .5");
    CHECK(game.find("m_progress")->getScaleX() == doctest::Approx((2100. - 1000) / 4000));
    CHECK(game.text("m_lblPointTitle") == lang("80170017", 2, "2,900"));
    CHECK((partOf(game, "tier1", "m_completeNode")->isVisible() && !partOf(game, "tier2", "m_completeNode")->isVisible()));

    buyPackage(game, "9005");
    tapEventIcon(game, "RepayIcon");
    game.play("until RepayView 2; wait .5; drag 320,900 320,400 .3; wait 1");
    CHECK(game.find("m_progress")->getScaleX() == 1);
    CHECK(game.text("m_lblPointTitle") == lang("80170017", 4, "0"));
    CHECK(partOf(game, "tier4", "m_completeNode")->isVisible());
    CHECK(std::ranges::count(server::mailsOf(game.player().uid), "80170007", [](auto* mail) { return mail->title; }) == 4);
    game.jump(3600);
    game.wait(1);
    CHECK((topWindow() == "" && !game.find("RepayIcon")));
}

TEST_CASE("a channel's page credits once and closes the popup; cancelled, failed or wrongly signed it credits nothing") {
    Game game({.level = 12});
    InRegion region(game, "mol");
    const int before = gold();
    game.play("billing cancel");
    tapChannel(game, "channel1");
    CHECK(pageText(game, "WebView") == "The payment was cancelled.");

    std::vector<server::WebRequest> asked;
    runningServer()->interceptWeb = [&](const server::WebRequest& request) {
        asked.push_back(request);
        return "HTTP/1.1 500 Down\r\nContent-Length: 0\r\n\r\n";
    };
    tapChannel(game, "channel1");
    runningServer()->interceptWeb = nullptr;
    REQUIRE(asked.size() == 3);
    CHECK(says(game, lang("80170013")));

    const auto fetchWith = [&](const char* changed, const std::string& to) {
        service::Query query;
        for (auto& [name, value] : asked[0].query) query.emplace_back(name.c_str(), name == changed ? to : value);
        auto* request = autoreleased(new HttpRequest);
        request->setUrl(service::pageAt("webPayBase", "/pay", query));
        HttpClient::getInstance().send(request);
        game.wait(1);
    };
    fetchWith("sig", std::string(32, '0'));
    fetchWith("uid", game.addLord("Anna").uid);
    fetchWith("orderid", game.player().uid + "-9");
    CHECK(gold() == before);
    for (int time : {1, 2}) {
        INFO(time);
        fetchWith("", "");
        CHECK(gold() == before + 1000);
        CHECK(!game.find("MolPaymentPopupView"));
    }
    tapChannel(game, "channel2");
    CHECK(gold() == before + 2000);
}

TEST_CASE("a name reaches the points store as one value, and its page goes with the window") {
    Game game({.level = 12});
    data().playerInfo->name = "a&b=<c>";
    game.play("open PointMallWebView; wait 1.5");
    CHECK(pageText(game, "webPage").find("Welcome, a&b=<c>.") != std::string::npos);
    game.play("close; wait 1");
    CHECK(!game.find("webPage"));
}

// The HUD replaces the spend-and-get icon at a notice that the icon hears too.
TEST_CASE("a listener that an earlier one destroys hears nothing of that notice") {
    Game game({.level = 12});
    Node* owner = game.find("m_storeBG");
    std::optional<Observers> listeners[2];
    int heard = 0;
    for (int index : {0, 1})
        listeners[index].emplace(owner).on("repay.info.init", [&, index] {
            ++heard;
            listeners[1 - index].reset();
        });
    postNotification("repay.info.init");
    CHECK(heard == 1);
}
