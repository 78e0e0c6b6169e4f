// The alliance's store, and goods for allies.
#include "Ext/shorthands.h"
#include "controller/world/WorldMap.h"
#include "server/mail/mail.h"
#include "server/payment/monthCards.h"
#include "server/world/land.h"
#include "servicesgame.h"
#include "view/allianceservices/allianceservices.h"

static std::string goods(int id) { return fmt::format(R"({{"goodsId": "{}"}})", id); }
static int stockOf(int id) { return allianceState().shopStock[id]; }

TEST_CASE("store: the leader stocks up, and of two members one gets the last piece") {
    Game game(kLeader);
    server::Player &ann = addFellow(game, "Ann"), &ben = addFellow(game, "Ben");
    for (server::Player* each : {&ann, &ben}) server::addContribution(*each, *server::allianceOf(*each), 0, 2000);
    const int points = int(server::pointsOf(*server::allianceOf(ann)));
    CHECK(errorOf(game, ann, "al.shop.buy.al", goods(itemIds::kSpeedUp1h)) == "115828");

    game.play("open AllianceShopView; wait 1; tap m_storeBtn; wait 1; tap goods:200202; wait 1; tap m_btnOk; wait 1");
    CHECK((stockOf(itemIds::kSpeedUp1h) == 4 && ownAlliance().alliancePoint == points - 200));
    server::addContribution(ann, *server::allianceOf(ann), 0, 50);
    game.wait(.5);
    CHECK(game.text("m_pointNumLabel") == CC_CMDITOA(points - 150));
    game.as(game.player(), "al.shop.buy.al", goods(itemIds::kSpeedUp8h));
    CHECK(game.pushedTo(ann, "al.shop.update").back()->getInt("num") == 1);
    CHECK(errorOf(game, ann, "al.shop.buy.usr", goods(itemIds::kSpeedUp8h)).empty());
    CHECK(errorOf(game, ben, "al.shop.buy.usr", goods(itemIds::kSpeedUp8h)) == "alliance_sold_out");
    CHECK((server::itemCount(ann, itemIds::kSpeedUp8h) == 1 && server::contributionOf(ben) == 2000));
    CHECK(errorOf(game, ben, "al.shop.buy.usr", goods(itemIds::kSpeedUp5m)).empty());  // always there
    CHECK(errorOf(game, game.player(), "al.shop.buy.al", goods(itemIds::kSpeedUp5m)) == "E100085");
    CHECK(errorOf(game, ben, "al.shop.buy.usr", goods(107000)) == "E100085");

    const int before = held(itemIds::kSpeedUp1h), own = ownAlliance().accPoint;
    game.play("tap m_bagBtn; wait 1; tap goods:200202; wait 1; tap m_btnOk; wait 1");
    CHECK((held(itemIds::kSpeedUp1h) == before + 1 && ownAlliance().accPoint == own - 200 && stockOf(itemIds::kSpeedUp1h) == 3));
    for (int piece = 0; piece < 3; ++piece) game.as(ben, "al.shop.buy.usr", goods(itemIds::kSpeedUp1h));
    game.wait(.5);
    CHECK_FALSE(game.find("goods:200202"));  // in the open store
}

TEST_CASE("trade: the rows share one load, plus adds one, and the tax is what the window says") {
    constexpr int kMarketSite = 12;
    Game::Start start = loneLeader();
    const auto found = start.prepare;
    start.level = 12;
    start.prepare = [found](server::Player& player) {
        found(player);
        server::placeBuilding(player, buildingTypes::kMarket, kMarketSite, 10, 0);
    };
    Game game(start);
    server::Player& ann = addFellow(game, "Ann", 7);
    ann.list("building").removeAllObjects();  // what her mines give would blur the figures
    server::placeBuilding(ann, server::kHeadquarters, 0, 7, 0);
    game.play("open AllianceMarketView; wait 1; tap m_btnHelp; until AllianceResourceTradeView 1; wait 1");
    CHECK(game.find(lang("115083")));  // Steel, for her headquarters
    const auto load = [](const char* total) { return lang("115074", std::string(total) + "/60,000"); };
    game.play("tap amount:0; type 40000\\n; wait .5");
    const Vec2 left = game.find("slider:3")->convertToWorldSpace({4, 20});
    game.play(fmt::format("drag {},{} {},{} .5; wait .5", int(left.x), int(left.y), int(left.x) + 300, int(left.y)));
    CHECK(game.find(load("60,000")));
    game.play("tap amount:0; type 10000\\n; wait .5");
    CHECK(game.find(load("30,000")));
    game.play("tap plus:3; wait .5");
    CHECK(game.find(load("30,001")));
    server::addAmount(game.player(), 0, 9000 - double(server::amountOf(game.player(), 0)));  // he no longer has the 10,000
    game.push("push.city.refresh", server::amounts(game.player()));
    game.wait(.5);
    CHECK(game.find(load("29,001")));

    const long long before = server::amountOf(ann, 0);
    game.refuse("world.march");
    game.play("tap m_btnTrade; wait 1; tap m_btnOk; wait 1; tap m_btnTrade; wait 2");
    CHECK((game.sent("world.march").size() == 2 && !game.find("AllianceResourceTradeView")));
    game.jump(7200);
    CHECK(server::amountOf(ann, 0) == before + 6840);

    game.play("open AllianceMarketView; wait 1; tap m_btnHelp; until AllianceResourceTradeView 1; wait 1; tap plus:3; wait .5");
    game.loseAnswer("world.march");
    game.play("tap m_btnTrade; wait .5");
    game.reconnect();
    CHECK(!game.find("AllianceResourceTradeView"));
}

TEST_CASE("whoever leaves the alliance is offered no more goods or troops in an open list") {
    Game game(loneLeader());
    for (const char* window : {"AllianceMarketView", "YuanJunView"}) {
        server::Player& ann = addFellow(game, window);
        game.play(std::string("close; open ") + window + "; wait 1");
        CHECK(game.find("m_btnHelp"));
        game.as(ann, "al.leave");
        game.wait(1);
        CHECK_FALSE(game.find("m_btnHelp"));
    }
}

TEST_CASE("trade: the member's card and his city's tile lead there, and nobody trades without a market") {
    Game game(kLeader);
    const std::string fellow = server::lookAt(server::allianceOf(game.player())->members[0].uid)->name();
    settings().setStringForKey("alliance_member_btn_status", "1,1,1,1,1,1");
    game.play(std::string(kToMembers) + "; tap lord:" + fellow + "; wait 1; tap trade; until AllianceResourceTradeView 1; close; wait 1");
    const worldGrid::Tile city = server::cityOf(server::lord(server::uidOfName(fellow))).tile();
    showOnWorldMap(placeAt(worldGrid::indexOf(city)));
    game.play(
        fmt::format("until WorldMapView 15; wait 4; tap tile:{},{}; wait 1; tap aid; until AllianceResourceTradeView 1; close; wait 1",
                    city.x,
                    city.y));
    for (Dictionary* each : server::rows(game.player().list("building")))
        if (each->getInt("itemId") == buildingTypes::kMarket) game.player().list("building").removeObject(each);
    game.logInAgain();
    settings().setStringForKey("alliance_member_btn_status", "1,1,1,1,1,1");
    game.play("wait 2; " + std::string(kToMembers) + "; tap lord:" + fellow + "; wait 1; tap trade; wait .5");
    CHECK((game.find(lang("115075")) && game.find("AllianceManagerFunView") && !game.find("AllianceResourceTradeView")));
}

static std::string useOn(Game& game, int item, const server::Player& lord) {
    const std::string uuid = server::addItem(game.player(), item, 0)->getString("uuid");
    return errorOf(game, game.player(), "item.use", fmt::format(R"({{"uuid": "{}", "num": 1, "prtUid": "{}"}})", uuid, lord.uid));
}

TEST_CASE("store: a month card is for another member, kept when he is none, and dearer than the gold that it pays") {
    Game game(loneLeader());
    server::Player &ann = addFellow(game, "Ann"), &ben = game.addLord("Ben");
    setItems(game.player(), itemIds::kPresentForAlly, 2);
    for (const server::Player* lord : {&ben, static_cast<server::Player*>(&game.player())})
        CHECK(useOn(game, itemIds::kPresentForAlly, *lord) == "alliance_no_member");
    CHECK(useOn(game, itemIds::kPresentForAlly, ann).empty());
    CHECK((server::itemCount(game.player(), itemIds::kPresentForAlly) == 1 &&
           server::cardEnd(ann, server::kSupplyCard) > game.now() + 29 * 86400));
    const int before = server::goldOf(ann);
    game.as(ann, "mCard.reward", R"({"itemId": "9006"})");
    const int paidDaily = server::goldOf(ann) - before;
    CHECK((paidDaily > 0 && server::configRecord(std::to_string(itemIds::kPresentForAlly))->getInt("price") > 30 * paidDaily));
    const size_t letters = server::mailsOf(ann.uid).size();
    CHECK(useOn(game, itemIds::kPresentForAlly, ann).empty());
    CHECK(server::mailsOf(ann.uid).size() == letters);  // else presents drive out all that she has
}

TEST_CASE("store: bandages heal a member's wounded, and are kept when he has none") {
    constexpr int kBandages = 200736;
    Game game(loneLeader());
    server::Player& ann = addFellow(game, "Ann");
    setItems(game.player(), kBandages, 2);
    CHECK(useOn(game, kBandages, ann) == "alliance_no_wounded");
    ann.section("_wounded").set("107000", 600);
    CHECK(useOn(game, kBandages, ann).empty());
    CHECK((server::itemCount(game.player(), kBandages) == 1 && ann.section("_wounded").getInt("107000") == 100));
    CHECK(!game.pushedTo(ann, "hospital.receive").empty());
    CHECK(server::mailsOf(ann.uid).back()->contents == fmt::format("ally_sent_bandages|{}|500", game.player().name()));
}
