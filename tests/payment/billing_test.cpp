#include "buyer.h"
#include "engine/host/http.h"
#include "server/account/secrets.h"
#include "server/payment/receipt.h"
#include "tests/logged.h"
#include "tests/mail/mailPlay.h"

static int openWindows() { return PopupViewController::getInstance()->getCurrViewCount(); }

TEST_CASE("cancelling is silent, failing says so once, and of two quick taps the first buys") {
    Buyer game;
    Posts failures("pay_failed");
    int successes = 0;
    game.play("billing cancel");
    REQUIRE(game.payments().callPayment(storeState().find("9000"), "test", [&] { ++successes; }));
    game.wait(.5);
    CHECK(std::tuple(game.gained(), openWindows(), failures.count) == std::tuple(0, 0, 0));

    game.play("billing fail");
    game.buy("9000");
    CHECK(std::tuple(game.gained(), openWindows(), failures.count) == std::tuple(0, 1, 1));
    CHECK(game.find(lang("101296", "Google")));

    CHECK(game.payments().callPayment(storeState().find("9000"), "test"));
    CHECK_FALSE(game.payments().callPayment(storeState().find("9005"), "test"));
    game.wait(1);
    CHECK(game.gained() == 1000);
    CHECK(successes == 0);  // that was the cancelled one's
}

TEST_CASE("wherever a purchase is cut off, the next start ends with one credit, and no log shows a receipt") {
    const std::pair<const char*, void (*)(Buyer&)> cuts[] = {
        {"charged, and never reported",
         [](Buyer& game) {
             game.play("billing hold");
             game.buy("9000");
         }},
        {"the request is lost",
         [](Buyer& game) {
             game.answer("pay", nullptr);
             game.buy("9000");
         }},
        {"the request is refused",
         [](Buyer& game) {
             game.refuse("pay");
             game.buy("9000");
         }},
        {"the reply says neither yes nor no",
         [](Buyer& game) {
             game.answer("pay", wireData(R"({"itemId":"9000"})"));
             game.buy("9000");
         }},
        {"the reply is lost",
         [](Buyer& game) {
             loseAnswer(game, "pay", [&] { game.buy("9000"); });
             CHECK(game.payments().getPayState() == PayController::kIdle);
         }},
    };
    Buyer game;
    Logged log;
    int bought = 0;
    for (auto [name, cut] : cuts) {
        INFO(name);
        cut(game);
        CHECK(unconsumedReceipts().size() == 1);
        game.restart();
        CHECK(game.gained() == ++bought * 1000);
        CHECK(unconsumedReceipts().empty());
        closeAllWindows();
    }
    for (const std::string& line : log.take())
        for (auto& request : game.sent("pay")) REQUIRE(line.find(request->getString("signature")) == line.npos);
}

TEST_CASE("in a store without orders, what a tap promised holds for one purchase, and for a week") {
    Buyer game;
    game.sellOnly({9101});
    server::Player& anna = game.addLord("Anna");
    const std::string product = storeState().find("9101")->product_id;
    int orders = 0;
    const auto pay = [&] {
        const long long before = server::goldOf(anna);
        const std::string order = fmt::format("order{}", ++orders), packed = TestReceipt{anna.uid, order, product, "9101"}.packed();
        CHECK_FALSE(game.as(anna, "pay", fmt::format(R"({{"orderId":"{}","signdata":"{}"}})", order, packed)).has("errorCode"));
        return server::goldOf(anna) - before;
    };
    const auto tapDuringDoubleGold = [&] {
        game.play("server for Anna state 503219 30");
        game.as(anna, "pay.action", R"({"exchangeId":"9101"})");
        game.skip(40, 1);
    };
    tapDuringDoubleGold();
    CHECK(pay() == 2000);
    CHECK(pay() == 1000);
    tapDuringDoubleGold();
    game.jump(8 * 86400);
    CHECK(pay() == 1000);
}

TEST_CASE("only a true receipt of one's own credits, and only what it was paid for") {
    Buyer game;
    server::Player& anna = game.addLord("Anna");
    const long long before = server::goldOf(anna);
    auto send = [&](const TestReceipt& receipt, const std::string& signedAs = "") -> Dictionary& {
        return game.as(anna,
                       "pay",
                       fmt::format(R"({{"orderId":"{}","itemId":"9005","signData":"{}","signature":"{}"}})",
                                   receipt.order,
                                   receipt.data(),
                                   TestReceipt::sign(signedAs.empty() ? receipt.data() : signedAs)));
    };
    const std::string order = game.as(anna, "pay.before.check", R"({"productId":"zuanshi_1"})").getString("selfOrderId");
    const TestReceipt own{anna.uid, "A", "zuanshi_1", order};
    CHECK(send({anna.uid, "A", "zuanshi_6", "9005"}, own.data()).getInt("status") == 1);
    for (const char* item : {"9005", "nothing"}) CHECK(send({anna.uid, "B", "zuanshi_1", item}).getString("errorCode") == "payment_kept");
    const Dictionary& foreign = send({game.player().uid, "D", "zuanshi_1", "9000"});
    CHECK(foreign.has("errorCode"));
    CHECK(foreign.getString("orderId") == "D");
    CHECK(game.as(anna, "pay.test", R"({"itemId":"9005","orderId":"E"})").has("errorCode"));
    CHECK(server::goldOf(anna) == before);

    CHECK(send(own).getInt("status") == 0);
    CHECK(send(own).getInt("status") == 2);
    CHECK(server::goldOf(anna) == before + 1000);

    std::string latest;
    for (int i = 0; i < 120; ++i) latest = game.as(anna, "pay.before.check", R"({"productId":"zuanshi_1"})").getString("selfOrderId");
    CHECK(latest.starts_with(anna.uid + "-121-"));
    CHECK(anna.section("_orders").count() == 100);
    const std::string first = replaceAll(latest, "-121-", "-2-");  // the money for an order whose promise is forgotten counts too
    for (const std::string& each : {latest, first}) CHECK(send({anna.uid, "F" + each, "zuanshi_1", each}).getInt("status") == 0);
    CHECK(server::goldOf(anna) == before + 3000);
}

TEST_CASE("the billing's page believes the buyer alone, though any client can sign a receipt") {
    Buyer game;
    server::Player &anna = game.addLord("Anna"), &ben = game.addLord("Ben");
    std::string secrets[2];
    onServer(game, [&](server::Player&) {
        for (int i : {0, 1}) secrets[i] = server::newSecret(server::lord((i ? ben : anna).uid));
    });
    const long long before = server::goldOf(anna);
    int orders = 0;
    const auto report = [&](const std::string& secret) {
        const TestReceipt receipt{anna.uid, fmt::format("order{}", ++orders), "zuanshi_1", "9000"};
        auto* request = autoreleased(new HttpRequest);
        request->setUrl(service::page("listHost", "webPort", "/billing", {{"receipt", receipt.packed()}, {"secret", secret}}));
        HttpClient::getInstance().send(request);
        game.wait(1);
        return server::goldOf(anna) - before;
    };
    CHECK(report("") == 0);
    CHECK(report(secrets[1]) == 0);
    CHECK(report(secrets[0]) == 1000);
}

TEST_CASE("a present reaches whom it was bought for, without a window; if he has blocked the buyer, it is the buyer's own") {
    Buyer game;
    server::Player &anna = game.addLord("Anna"), &ben = game.player();
    int orders = 0;
    for (const bool isBlocked : {false, true}) {
        if (isBlocked) game.as(ben, "chat.lock", fmt::format(R"({{"uid": "{}"}})", anna.uid));
        const long long own = server::goldOf(anna), his = server::goldOf(ben);
        const std::string order = fmt::format("A{}", ++orders), packed = TestReceipt{anna.uid, order, "zuanshi_1", "9000"}.packed();
        game.as(anna, "pay", fmt::format(R"({{"orderId":"{}","signdata":"{}","toUID":"{}"}})", order, packed, ben.uid));
        CHECK(server::goldOf(anna) - own == (isBlocked ? 1000 : 0));
        CHECK(server::goldOf(ben) - his == (isBlocked ? 0 : 1000));
        game.wait(1);
        CHECK(gold() == server::goldOf(ben));
        CHECK(openWindows() == 0);
        CHECK(server::mailsOf(ben.uid).back()->contents == "present_text|Anna");
    }
}

TEST_CASE("what is paid for reaches its game before that may be left") {
    Buyer game;
    setNextBillingAnswer(BillingAnswer::hold);
    game.buy("9000");
    CHECK(unconsumedReceipts().size() == 1);
    game.play("open SetAccountView; wait 1");
    CHECK(game.gained() > 0);
    CHECK(unconsumedReceipts().empty());
}

TEST_CASE("a receipt that waits for another lord bothers nobody") {
    Buyer game("amazon");
    game.refuse("pay.amazon", "88160025");
    game.buy("9000");
    game.wait(1);
    CHECK(game.sent("pay.amazon").size() == 1);
    CHECK_FALSE(popups().getCurrentPopupView());
    CHECK(unconsumedReceipts().size() == 1);
}

TEST_CASE("each region has its price, its way to pay, and its way to catch up") {
    const struct {
        const char *region, *package, *price, *request;
        bool caches = false;
    } channels[] = {
        {"amazon", "9000", "US $4.99", "pay.amazon", true},
        {"onestore", "9000", "₩5500", "pay.tstore", true},
        {"nstore", "9000", "US $4.99", "pay.android", true},
        {"AppStore", "9000", "US $4.99", "pay.ios", true},
        {"cafebazaar", "9000", "175,000IRR", "pay.android"},
        {"cn_uc", "9000", "￥30", "pay.before.check"},
        {"mycard", "71027", "TWD 150", "mycard.check"},
        {"mol", "71008", "THB 175", "molsea.payment.start"},
    };
    for (auto& channel : channels) {
        INFO(channel.region);
        Buyer game(channel.region);
        const GoldExchangeItem* package = storeState().find(channel.package);
        REQUIRE(package);
        CHECK(PayController::getDollarText(package->dollar, package->product_id) == channel.price);
        CHECK_FALSE(PayController::getDollarText("9.99", "card_9007").ends_with("-1"));
        game.buy(channel.package);
        if (game.find("MolPaymentPopupView")) game.play("tap channel1; wait 1");
        game.wait(.5);
        CHECK(game.gained() == 1000);
        CHECK(game.sent(channel.request).size() == 1);
        CHECK(game.payments().getPayState() == PayController::kIdle);
        if (channel.caches) {
            settings().setStringForKey("MUVPurchaseInfoList", "broken|#|record");
            game.answer(channel.request, nullptr);
            game.buy(channel.package);
            CHECK(PayController::cachedOrders().size() == 1);
            game.restart();
            CHECK(game.gained() == 2000);
        }
        CHECK(PayController::cachedOrders().empty());
        CHECK(unconsumedReceipts().empty());
    }
}

TEST_CASE("a card's seller is refused at the start or at the check: the text shows, and the next purchase works") {
    Buyer game("mycard");
    for (const char* request : {"mycard.start", "mycard.check"}) {
        INFO(request);
        game.refuse(request, "88160021");
        game.buy("71027");
        game.wait(.5);
        CHECK(game.find(lang("88160021")));
        CHECK(game.payments().getPayState() == PayController::kIdle);
        game.play("close; wait 4");
    }
    CHECK(game.gained() == 1000);  // the seller had told the server of the second one
}

TEST_CASE("a price is taken apart at its last mark, if one or two digits follow that") {
    const std::tuple<const char*, const char*, double, const char*> prices[] = {
        {"₩5,500", "₩", 5500, ""},
        {"5,49 €", "", 5.49, " €"},
        {"US$ 1,299.50", "US$ ", 1299.5, ""},
        {"1.299,5kr", "", 1299.5, "kr"},
    };
    for (auto [text, before, amount, after] : prices) {
        const PriceParts parts = PriceParts::of(text);
        CHECK(std::pair(parts.before, parts.after) == std::pair<std::string, std::string>(before, after));
        CHECK(parts.amount == doctest::Approx(amount));
    }
    CHECK(PriceParts::of("free").amount == 0);
}

TEST_CASE("a game master pays from his quota until it is spent, then like everybody") {
    Buyer game;
    game.play("server gm 1; login");
    game.buy("9005");
    CHECK(game.sent("pay").empty());
    CHECK(data().gmGold == 99);
    game.buy("9000");
    CHECK(game.sent("pay.test").size() == 1);
    data().gmGold = 0;  // the server knows better
    game.buy("9000");
    game.wait(.5);
    CHECK(game.sent("pay").size() == 2);
    CHECK(game.gained() == 27000);
}

TEST_CASE("an order that is refused or lost charges nothing, and the next one works") {
    Buyer game;
    game.refuse("pay.before.check", "88160021");
    game.buy("9000");
    CHECK(game.find(lang("88160021")));
    game.play("close; wait .5");
    game.answer("pay.before.check", wireData(R"({"productId":"zuanshi_1"})"));  // an order without a number
    game.buy("9000");
    CHECK(unconsumedReceipts().empty());
    CHECK(game.find(lang("101296", "Google")));
    game.play("close; wait .5");
    game.answer("pay.before.check", nullptr);
    game.buy("9000");
    game.skip(kTimeOut, 2);
    CHECK(unconsumedReceipts().empty());
    game.buy("9000");
    CHECK(game.gained() == 1000);
}
