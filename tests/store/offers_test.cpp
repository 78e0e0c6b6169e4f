#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "desktop/server_hook.h"
#include "engine/host/http.h"
#include "server/net/GameServer.h"
#include "server/payment/payment.h"
#include "storePlay.h"
#include "tests/payment/buyer.h"
#include "view/payment/paymentWindows.h"

namespace {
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

TEST_CASE("when the HUD's offer ends, the next one takes its place") {
    Game game({.level = 12});
    const std::string first = bestSaleOffer()->id;
    game.play("server offer " + first + " 3; wait 5");
    REQUIRE((bestSaleOffer() && bestSaleOffer()->id != first));
    CHECK(game.find("m_rechargeNode"));
}

TEST_CASE("a channel's page credits once and closes the popup; cancelled, failed or wrongly signed it credits nothing") {
    Game game({.level = 12});
    InRegion region(game, "mol");
    const int before = gold();
    game.play("billing cancel");
    tapChannel(game, "channel1");
    CHECK(pageText(game, "WebView") == "The payment was cancelled.");

    std::vector<server::WebRequest> asked;
    runningServer()->interceptWeb = [&](const server::WebRequest& request) -> std::optional<std::string> {
        if (request.path != "/pay") return std::nullopt;
        asked.push_back(request);
        return "HTTP/1.1 500 Down\r\nContent-Length: 0\r\n\r\n";
    };
    tapChannel(game, "channel1");
    runningServer()->interceptWeb = nullptr;
    REQUIRE(asked.size() == 3);
    CHECK(says(game, lang("80170013")));

    // Signed as any client can.
    const auto fetchWith = [&](const std::string& changed, const std::string& to) {
        auto fields = asked[0].query;
        if (!changed.empty()) fields[changed] = to;
        if (changed != "sig")
            fields["sig"] = md5Hex(fields["channel"] + fields["orderid"] + fields["sid"] + fields["uid"] + service::text("webPayKey"));
        service::Query query;
        for (auto& [name, value] : fields) query.emplace_back(name.c_str(), value);
        auto* request = autoreleased(new HttpRequest);
        request->setUrl(service::pageAt("webPayBase", "/pay", query));
        HttpClient::getInstance().send(request);
        game.wait(1);
    };
    fetchWith("sig", std::string(32, '0'));
    fetchWith("uid", game.addLord("Anna").uid);
    fetchWith("orderid", game.player().uid + "-9-71008");  // he has opened another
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
    game.player().state->set("_language", "zh_CN");
    game.play("open PointMallWebView; wait 1.5");
    CHECK(pageText(game, "webPage").find("欢迎你，a&b=<c>。") != std::string::npos);
}
