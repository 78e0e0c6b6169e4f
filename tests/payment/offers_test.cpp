#include "buyer.h"
#include "controller/lua/LuaController.h"
#include "controller/payment/FreshRechargeController.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/monthCardOffer.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "server/mail/mail.h"
#include "server/payment/monthCards.h"
#include "server/payment/payment.h"
#include "tests/cityPlay.h"
#include "tests/mail/mailPlay.h"
#include "tests/mishaps.h"
#include "view/payment/offerParts.h"
#include "view/payment/paymentWindows.h"
#include "view/store/store.h"

static std::string shownOffer(Game& game) {
    auto* pager = dynamic_cast<Pager*>(game.find("Pager"));
    REQUIRE(pager);
    return pager->current();
}

TEST_CASE("a month card that is offered today still is when the game loads anew") {
    Game game({.level = 6});
    REQUIRE(showMonthCard());
    game.logInAgain();
    CHECK(showMonthCard());
}

TEST_CASE("the gold button opens the store, whose packs take turns, and whose rows sell again and again") {
    Buyer game;
    game.sellOnly({9101});
    game.play("tap m_nodeGoldIconTouch; until GoldExchangeView 2; wait .5");
    for (int package = 9000; package <= 9005; ++package) CHECK(game.find(fmt::format("package {}", package)));
    const auto packs = offersWhere(isAdvertised);
    REQUIRE(packs == std::vector<std::string>{"9100", "9101"});
    for (const char* pack : {"9100", "9101", "9100"}) {
        CHECK(shownOffer(game) == pack);
        game.skip(10, 1);
    }
    game.play("wait .6; tap m_showMoreNode; until GoldExchangeMoreListView 1");
    game.skip(11, 1);
    CHECK(shownOffer(game) == "9101");

    // A swipe over a price turns the page and buys nothing.
    game.play("key back; wait .5");
    const Vec2 price = boxInWindow(*game.find("m_costBtn")).origin + Vec2(20, 20);
    game.play(fmt::format("drag {},{} {},{} .2; wait .6", price.x + 100, price.y, price.x, price.y));
    CHECK(shownOffer(game) == "9100");
    CHECK(game.gained() == 0);

    game.play("tap package 9001; wait 1");
    CHECK(game.gained() == 2100);
    game.play("close; open GoldExchangeView; wait .5; tap package 9001; wait 1");
    CHECK(game.gained() == 4200);
    CHECK(unconsumedReceipts().empty());
}

TEST_CASE("a pack whose purchase went unheard with the line is sold out, in the open store too") {
    Buyer game;
    game.sellOnly({9101});
    game.loseAnswer("pay");
    game.play("open GoldExchangeView; wait .5; tap m_showMoreNode; wait .5; tap m_costBtn; wait .5");
    game.reconnect();
    game.wait(.5);
    CHECK((game.find(lang("E100076")) && unconsumedReceipts().empty()));
    game.play("key back; wait .5; tap m_costBtn; wait .5");
    CHECK(game.find(lang("88160029")));
    game.play("key back; wait .5");
    CHECK(shownOffer(game) == "9101");
    CHECK(game.text("m_badgeCount") == "1");  // the first purchases' stage
}

TEST_CASE("an offer takes the row of its price until it is bought") {
    Buyer game;
    game.buy("9000");  // it is for those who have bought before
    game.play("close; open GoldExchangeView; wait .5");
    CHECK(game.text("m_goldNum") == "1,200");
    CHECK(game.text("m_goldAddNum") == "+ 300");
    game.play("tap package 9000; wait 1; close; open GoldExchangeView; wait .5");
    CHECK(game.gained() == 2500);
    CHECK(game.text("m_goldNum") == "1,000");
}

TEST_CASE("a sale pack lists what it holds, brings it, and is sold out; the returning player's code doubles its gold") {
    Buyer game;
    game.sellOnly({9101, 9104, 9108});
    game.as(game.player(), "activation.code", R"({"code":"comeback"})");
    game.logInAgain();
    openOffer(kAnyOffer, "9108");
    game.wait(.5);
    CHECK(game.find("Iron keep (7 days)"));  // it says for how long
    game.play("close; wait .5");
    const int before = held(itemIds::kSpeedUp5m);
    openOffer(kAnyOffer, "9101");
    game.wait(.5);
    CHECK(game.text("m_getGoldNumText") == "2,000");
    CHECK(game.find(lang("500200101")));
    game.play("tap m_costBtn; until FreeListView 2; wait .5");
    CHECK(game.text("m_goldNumText") == "2,000");
    CHECK(std::pair(game.gained(), held(itemIds::kSpeedUp5m)) == std::pair(2000, before + 30));
    checkSameStock(game);
    CHECK_FALSE(storeState().onSale("9101"));
    CHECK(game.as(game.player(), "pay.before.check", R"({"productId":")" + storeState().find("9101")->product_id + "\"}").has("errorCode"));

    for (const char* offer : {"9104", "9102"}) {  // a script draws the second one's page
        game.play(fmt::format("close; server offer {} 3; wait .2", offer));
        openOffer(kAnyOffer, offer);
        game.skip(5);
        CHECK_FALSE(game.find("RechargeACTVCell"));  // it has ended
    }
}

TEST_CASE("a window that names an offer's gold follows the end of double gold") {
    const struct {
        PopupBaseView* (*open)();
        const char* label;
    } rows[] = {{[] { return openOffer(kAnyOffer, "9101"); }, "m_getGoldNumText"},
                {[] { return openPackageContents("9101"); }, "m_goldNumText"},
                {openGoldStore, "m_getGoldNumText"}};
    for (auto& row : rows) {
        Buyer game;
        game.sellOnly({9101});
        game.play("server state 503219 5; wait 1");
        const std::string window = row.open()->getName();
        INFO(window);
        game.wait(.5);
        CHECK(game.text(row.label) == "2,000");
        while (server::hasState(game.player(), stateIds::kDoubleGold, game.now())) game.wait(.05);
        CHECK(game.text(row.label) == "1,000");
        game.play("tap m_costBtn; until FreeListView 2");
        CHECK(game.gained() == 1000);
    }
}

TEST_CASE("money that is heard of late brings what held when it was paid") {
    for (const char* region : {"market_global", "onestore"}) {  // with an order of the server's, and without
        INFO(region);
        Buyer game(region);
        game.sellOnly({9101});
        game.play("server event 57030 start 30; server state 503219 30; billing hold; wait 1");
        game.buy("9101");
        game.skip(40, 1);
        game.play("server offer 9101 20000; wait .2");  // the next week's
        CHECK(game.gained() == 0);
        game.restart();
        CHECK(game.gained() == 2000);
        CHECK(game.text("m_goldNumText") == "2,000");
        CHECK(std::ranges::count(server::mailsOf(game.player().uid), "80170007", [](auto* mail) { return mail->title; }) == 1);
        CHECK(storeState().onSale("9101"));
    }
}

TEST_CASE("a pack whose goods need a higher headquarters isn't offered, nor sold, before") {
    Buyer game;
    const auto order = [&] { return game.as(game.player(), "pay.before.check", R"({"productId":"offer_9107"})").getString("errorCode"); };
    game.play("server offer 9107 9000; wait .2");
    CHECK_FALSE(storeState().onSale("9107"));
    CHECK(order() == "88160021");
    server::placeBuilding(game.player(), buildingTypes::kHeadquarters, 0, 12, 0);
    CHECK(order().empty());
    game.play("login; close; server offer 9107 9000; wait .2");
    openPackageContents("9107");
    game.wait(.5);
    CHECK(game.find(lang("88160032", lang("500200815"))));  // an ally's gift
}

TEST_CASE("the offers open on the one asked for, and a swipe past the last comes to the first") {
    Buyer game;
    game.sellOnly({9101, 9104});
    const auto packs = offersWhere(isAdvertised);
    openOffers(packs.back());
    game.wait(.5);
    CHECK(shownOffer(game) == packs.back());
    game.play("drag 540,790 100,790 .3; wait .5");
    CHECK(shownOffer(game) == packs.front());

    closeAllWindows();
    openOffers(packs.front());
    game.wait(1.1);        // their clocks have just ticked
    game.jump(8 * 86400);  // the store lists others before they tick again
    game.wait(3);
    CHECK_FALSE(game.find("GoldExchangePopUpView"));
}

TEST_CASE("a page that tells of other offers while it is drawn gives way to theirs") {
    Game game;
    for (const std::vector<std::string>& others : {std::vector<std::string>(), {"c"}}) {
        Pager* pager = nullptr;
        const auto makePage = [&](const std::string& id) {
            if (id == "b") pager->show(others);
            return Node::create();
        };
        pager = Pager::create({.size = {640, 220}, .makePage = makePage});
        pager->show({"a", "b"});
        CHECK(pager->current() == (others.empty() ? "" : "c"));
        CHECK(pager->findByName("m_pageNode")->getChildrenCount() == 0);  // a dot for each page of several
    }
}

TEST_CASE("a pack with a gift mails it to the buyer's allies, and brings one of its chances") {
    Buyer game;
    server::Player &anna = game.addLord("Anna"), &ben = game.addLord("Ben");
    server::joinAlliance(anna, server::foundAlliance(game.player(), "Wardens", "WRD"));
    game.sellOnly({9103});
    auto chances = [] { return held(itemIds::kBlueprint) + held(itemIds::kShield1d) + held(itemIds::kSpeedUp1d); };
    auto gifts = [](server::Player& lord) {
        return std::ranges::count_if(server::mailsOf(lord.uid), [](auto* mail) { return mail->title == "88160023"; });
    };
    const int before = chances();
    game.buy("9103");
    CHECK(chances() == before + 1);
    CHECK(gifts(anna) == 1);
    CHECK(gifts(ben) + gifts(game.player()) == 0);
}

TEST_CASE("however many packs an ally buys, his gifts wait in one letter, and all of them are collected") {
    Buyer game;
    server::Player& anna = game.addLord("Anna");
    server::joinAlliance(anna, server::foundAlliance(game.player(), "Wardens", "WRD"));
    const auto letters = [] {
        std::vector<MailInfo*> found;
        for (auto& [uid, mail] : mailState().mailMap)
            if (mail->title.find(lang("88160023")) != mail->title.npos) found.push_back(mail);
        return found;
    };
    int orders = 0;
    const auto buy = [&](int packs) {
        onServer(game, [&](server::Player&) {
            server::Player& buyer = server::lord(anna.uid);
            while (packs-- > 0) server::credit(buyer, *server::findPackage(buyer, "9103"), fmt::format("order{}", ++orders));
        });
        game.wait(.5);
    };
    buy(1);
    REQUIRE(letters().size() == 1);
    const Reward gift = mailRewardsOf(letters()[0]->rewardId).at(0);
    buy(2);
    REQUIRE(letters().size() == 1);
    CHECK(mailRewardsOf(letters()[0]->rewardId) == Rewards{{gift.type, gift.id, 3 * gift.count}});
    const int before = held(gift.id);
    game.as(game.player(), "mail.reward", fmt::format(R"({{"uid": "{}"}})", letters()[0]->uid));
    CHECK(server::itemCount(game.player(), gift.id) == before + 3 * gift.count);
    buy(1);
    CHECK(letters().size() == 2);
}

TEST_CASE("a pack whose pages are a script's sells in the carousel and on its own page") {
    Buyer game;
    for (bool inCarousel : {true, false}) {
        game.play("close; server offer 9100 0; wait 1");
        game.sellOnly({9102});
        game.play("open GoldExchangeView; until m_buyArea 6; wait .5");
        if (!inCarousel) {
            closeAllWindows();
            openOffers();
            game.wait(.5);
        }
        game.play("server state 503219 4; wait 2");
        CHECK(game.text("m_goldLabel") == "4,200");
        game.skip(5, 1);
        CHECK(game.text("m_goldLabel") == "2,100");
        game.play(inCarousel ? "tap m_advertBtn" : "tap m_buyBtn");
        game.play("until FreeListView 2");
    }
    CHECK(game.gained() == 2 * 2100);
}

TEST_CASE("when the random gift is bought, its page shows the next one, which is what its button sells") {
    Buyer game;
    auto gift = [] { return LuaController::getInstance()->getRandItem(); };
    game.jump(7 * 86400);  // it waits for him, whatever the week
    openOffer(kRandomOffer);
    game.wait(.5);
    for (int draws = 0; gift()->id != "9122" && draws < 60; ++draws) game.play("tap m_drawBtn; wait .3");
    REQUIRE(game.text("m_goldLabel") == "2,100");  // the others hold 1,000
    game.reconnect();
    game.wait(.5);
    CHECK(game.text("m_goldLabel") == "2,100");
    game.play("tap m_buyBtn; wait 1; key back; wait .5");
    CHECK(game.gained() == 2100);
    CHECK(game.text("m_goldLabel") == "1,000");
    checkSameStock(game);
}

TEST_CASE("a pack's contents skip what has no count, and end with the equipment") {
    const Rewards rewards = packageRewards("200200;5|200201|3;1000", "1010201;1");
    REQUIRE(rewards.size() == 3);
    CHECK(std::tuple(rewards[0].type, rewards[1].id, rewards[2].type) == std::tuple(3, itemIds::kSpeedUp5m, int(Reward::kEquip)));
}

TEST_CASE("a resource's strip sells, and brings the player back once") {
    Buyer game;
    const int before = held(200314);
    openResourceItems(3);
    game.play("wait .5; tap m_trainBtn; until FreeListView 2; wait .5");
    CHECK(held(200314) == before + 4);
    CHECK_FALSE(game.find("UseResToolView"));
    game.play("key back; until UseResToolView 2; wait .5");
    CHECK_FALSE(game.find("RechargeADVCell"));
    closeAllWindows();
    game.buy("9100");
    game.play("until FreeListView 2; wait .5; key back; wait 1");
    CHECK_FALSE(game.find("UseResToolView"));
}

TEST_CASE("first purchases open stages, and each pays once") {
    Buyer game;
    auto waiting = [] { return FreshRechargeController::getInstance()->getCanExchangeCnt(); };
    game.play("open GoldExchangeFirstPayCell; wait .5; tap m_costBtn; until FreeListView 2");
    CHECK(waiting() == 1);
    game.buy("9001");
    game.play("close; wait .5");
    tapEventIcon(game, "FreshRechargeIcon");
    game.play("until FreshRechargeView 1; wait .5");
    CHECK(waiting() == 2);
    game.refuse("fresh.recharge.reward");
    game.play("tap m_rwdBtn; wait .5");
    if (game.find("YesNoDialog")) game.play("key back; wait .5");
    game.play("tap m_rwdBtn; wait .5");
    CHECK(game.gained() == 3100 + 200);
    checkSameStock(game);
    for (const char* stage : {R"({"id":"9160401"})", R"({"id":"9160403"})"})
        CHECK(game.as(game.player(), "fresh.recharge.reward", stage).has("errorCode"));
    game.logInAgain();
    CHECK(waiting() == 1);
}

TEST_CASE("an offer's page stays for a tap on its plate, closes for one beside it, and sells") {
    Buyer game;
    for (const char* page : {"GoldExchangeFirstPayCell", "MonthCardAdvertisingCell"}) {
        INFO(page);
        const int before = game.gained();
        game.play(fmt::format("close; open {}; wait .5; tap m_percentLabel; wait .5", page));
        REQUIRE(game.find(page));
        game.play("tap 10,20; wait .5");
        CHECK_FALSE(game.find(page));
        game.play(fmt::format("open {}; wait .5; tap m_costBtn; until FreeListView 2", page));
        CHECK(game.gained() == before + 1000);
    }
}

TEST_CASE("a pack that may be given away leads to a friend, and then says that nobody can pay for it") {
    Buyer game;
    game.addLord("Ben");
    game.sellOnly({9101});
    storeState().find("9101")->send_mail = true;
    openOffer(kAnyOffer, "9101");
    game.play("wait .5; tap m_btnGivePackage; until lord:Ben 3; wait .5; tap lord:Ben; wait .5; tap m_btnOk; wait 1");
    CHECK(game.find(lang("payment_not_for_others")));
    CHECK(game.gained() == 0);
}

TEST_CASE("a month card: its first gift, the second builder, missed days, and its end") {
    Buyer game;
    MonthCardController& cards = *MonthCardController::getInstance();
    const int before = held(itemIds::kSpeedUp8h);
    game.buy("9007");
    CHECK(held(itemIds::kSpeedUp8h) == before + 3);
    CHECK(queue(kSecondBuilder).endTime - data().getWorldTime() > 29 * 86400);
    CHECK(server::queueOfUuid(game.player(), "queue6-2")->getDouble("endTime") / 1000 > game.now() + 29 * 86400);
    CHECK(game.as(game.player(), "pay.before.check", R"({"productId":"card_9007"})").has("errorCode"));

    const double lastDay = game.now() + 29 * 86400;
    CHECK(server::hasCardBenefit(game.player(), server::CardBenefit::secondResearch, lastDay));
    CHECK_FALSE(server::hasCardBenefit(game.player(), server::CardBenefit::secondResearch, lastDay + 86400));

    game.jump(2 * 86400);
    game.logInAgain();
    CHECK(cards.getMonthCardInfo("9007")->getCanTimes() == 3);
    for (int claim = 0; claim < 4; ++claim) {
        cards.rewardMonthCard("9007");
        game.wait(.3);
        CHECK(cards.getMonthCardInfo("9007")->hasTakenToday() == (claim >= 2));
    }
    CHECK(cards.getMonthCardInfo("9007")->getCanTimes() == 0);
    CHECK(game.gained() == 1000 + 3 * 100);
    checkSameStock(game);

    game.jump(86400);
    CHECK(cards.getMonthCardInfo("9007")->getCanTimes() == 1);  // of the new day, without a login

    game.jump(27 * 86400);
    game.logInAgain();
    CHECK_FALSE(cards.isBuyMonthCard("9007"));
    CHECK(queue(kSecondBuilder).endTime <= data().getWorldTime());
    for (const char* request : {"mCard.reward", "change.user.bb"})
        CHECK(game.as(game.player(), request, R"({"itemId":"9007"})").has("errorCode"));
    CHECK_FALSE(game.as(game.player(), "pay.before.check", R"({"productId":"card_9007"})").has("errorCode"));
}

TEST_CASE("a red packet that is paid for goes out with the purchase, and not with a later one") {
    Buyer game;
    const PayController::RedPacket packet{0, 1000, 5, "208016", "Cheers"};
    game.play("billing cancel");
    game.payments().pendingRedPacket = packet;
    game.buy("9020");
    game.buy("9020");
    CHECK(game.sent("send.red.pack").empty());
    game.payments().pendingRedPacket = packet;
    game.buy("9020");
    CHECK(game.sent("send.red.pack").size() == 1);
    CHECK(game.player().section("user").getInt("payTotal") == 2000);
    CHECK(game.find("ChatView"));
    CHECK(game.gained() == 0);
    CHECK(game.as(game.addLord("Anna"), "get.red.pack", R"({"uuid": "1"})").getInt("getGold") > 0);

    game.loseAnswer("pay");
    game.payments().pendingRedPacket = packet;
    game.buy("9020");
    game.reconnect();
    game.wait(1);
    CHECK(game.sent("send.red.pack").size() == 2);
}

TEST_CASE("what a pack draws by chance is told in the list after the purchase, and is in the bag") {
    Buyer game;
    game.sellOnly({9103});
    const std::vector<int> prizes{200048, 200402, 200205};
    const auto bag = [&] {
        std::vector<int> counts;
        for (int prize : prizes) counts.push_back(held(prize));
        return counts;
    };
    const std::vector<int> before = bag();
    game.buy("9103");
    game.play("until FreeListView 2; wait .5");
    const std::vector<int> after = bag();
    for (size_t i = 0; i < prizes.size(); ++i)
        CHECK(bool(game.find(CCCommonUtils::getNameById(std::to_string(prizes[i])))) == (after[i] > before[i]));
    CHECK(after != before);
}

TEST_CASE("the list after a purchase tells the doubled gold, and heroes among the gifts") {
    Buyer game;
    game.play("server state 503219 9000; wait 1");
    game.buy("9100");
    game.play("until FreeListView 2; wait .5");
    CHECK((game.gained() == 2000 && game.text("m_goldNumText") == "2,000"));
    CHECK(packageRewards("5;20|8:240037;1") == Rewards{{Reward::kGeneral, 240037, 1}, {Reward::kGold, 0, 20}});
}
