#include "tests/mishaps.h"
#include "tests/store/storePlay.h"
#include "tests/wireData.h"
#include "view/items/itemWindows.h"

namespace {
constexpr const char* kShield = R"({"itemId": 200402, "itemNum": 1, "price": 450, "price_hot": 1000, "priceType": 5, "color": 3})";
constexpr const char* kFoodForSteel = R"({"itemId": 3, "itemNum": 50000, "price": 45000, "priceType": 2, "color": 1, "type": 0})";
constexpr const char* kBest = R"("bestItem": {"goodsId": "200402;1", "price": 450, "priceType": 5, "color": 3}, )";

Dictionary* offer(const std::string& goods, const char* best = kBest) {
    return wireData(fmt::format(R"({{{}"goldCost": 0, "hotItem": [{}]}})", best, goods));
}

// Past the warning, when the draw happens to hold the special goods.
void refreshFreely(Game& game) {
    game.play("tap m_btnRefresh; wait .4");
    if (says(game, lang("104951"))) agree(game);
    game.wait(2.5);
}
}

TEST_CASE("the first refresh is free, the second asks for 25 gold, and midnight brings one new offer") {
    Game game({.level = 12});
    const int before = gold();
    openMerchant();
    game.wait(1);
    refreshFreely(game);
    CHECK(std::pair(game.sent("hot.item.refresh").size(), gold()) == std::pair(size_t(1), before));
    game.play("tap m_btnRefresh; wait .4");
    CHECK(textIn(game, "YesNoDialog", "m_goldNum") == "25");
    agree(game);
    game.wait(2.5);
    CHECK(gold() == before - 25);

    game.play("clock 23:59; tap m_BuyBtn; wait .5");
    game.forgetSent();
    game.skip(120);
    CHECK(game.sent("hot.item.v2.get").size() == 1);
    CHECK(topWindow() == "MerchantView");
    CHECK(!game.find("m_lblRefresh"));
}

TEST_CASE("a bought row turns alone") {
    Game game({.level = 12});
    openMerchant();
    game.wait(1);
    const std::vector<MerchantToolInfo> before = tools().merchantItems;
    const int row = int(std::ranges::find_if(before, [](auto& goods) { return goods.priceType <= 5; }) - before.begin());
    tapIn(game, fmt::format("goods{}", row), "m_BuyBtn");
    game.play("tap m_btnOk; wait 3");
    CHECK(game.sent("hot.item.v2.buy").size() == 1);
    for (int index = 0; index < 4; ++index) {
        const int price = (index == row ? tools().merchantItems : before)[index].price;
        CHECK(textIn(game, fmt::format("goods{}", index), "m_priceLabel1") == CC_CMDITOA(price));
    }
}

TEST_CASE("a double tap on an item's tip only ends it, also where a button lies below") {
    Game game({.level = 12});
    openMerchant();
    game.wait(1);
    tapIn(game, "goods2", "m_item");
    game.wait(.5);
    REQUIRE(game.find("ToastView"));
    game.tapTwice("m_BuyBtn");
    game.wait(.5);
    CHECK(!game.find("ToastView"));
    CHECK(topWindow() == "MerchantView");
}

TEST_CASE("an offer that is none has its place all the same") {
    Game game({.level = 12});
    game.answer("hot.item.v2.get", offer(R"({"itemId": -100000000, "itemNum": 1, "price": 10, "priceType": -7, "color": -1, "type": -3})"));
    openMerchant();
    game.wait(1);
    CHECK(game.find("goods0"));
}

TEST_CASE("what the merchant refuses to sell, or never answers for, can be bought again") {
    const auto story = [](Game& game) {
        openMerchant();
        game.wait(1);
        const auto& goods = tools().merchantItems;
        const int row = int(std::ranges::find_if(goods, [](auto& each) { return each.priceType <= 5; }) - goods.begin());
        tapIn(game, fmt::format("goods{}", row), "m_BuyBtn");
        game.play("tap m_btnOk; wait 3");
    };
    replayWithMishaps({.level = 12}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request != "hot.item.v2.buy") return;
        game.forgetSent();
        game.play("tap m_btnOk; wait 3");
        CHECK(game.sent("hot.item.v2.buy").size() == 1);
        CHECK(topWindow() == "MerchantView");
        checkSameStock(game);
    });
}

TEST_CASE("special goods on offer warn first; a short resource leads to its tab with the right count") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   emptyBag(player);
                   server::addAmount(player, 2, 10000. - double(server::amountOf(player, 2)));
               }});
    game.answer("hot.item.v2.get", offer(fmt::format("{}, {}", kShield, kFoodForSteel)));
    openMerchant();
    game.play("wait 1; tap m_btnRefresh; wait .4");
    CHECK(says(game, lang("104951")));
    game.play("tap 5,5; wait .5");
    CHECK(game.sent("hot.item.refresh").empty());

    const int row = tools().merchantItems[0].itemId == 3 ? 0 : 1;
    tapIn(game, fmt::format("goods{}", row), "m_BuyBtn");
    game.play("tap m_btnOk; wait .4");
    agree(game);
    tapIn(game, "item200321", "m_buyBtn");
    CHECK(shownAmount(game) == "4");
}

TEST_CASE("few goods, none, or no special ones lock nothing, and the next offer shows whole") {
    Game game({.level = 12});
    game.answer("hot.item.v2.get", offer(kFoodForSteel, ""));
    openMerchant();
    game.wait(1);
    CHECK((game.find("m_tipLabel") && !game.find("m_itemNode1") && !game.find("goods1")));
    game.answer("hot.item.refresh", offer(""));
    refreshFreely(game);
    CHECK(!game.find("goods0"));
    game.refuse("hot.item.refresh");
    game.play("tap m_btnRefresh; wait .5");
    agree(game);
    refreshFreely(game);
    CHECK((game.find("goods3") && game.find("m_itemNode1") && !game.find("m_tipLabel")));
}

TEST_CASE("silver is taken, from who has enough") {
    Game game({.level = 12});
    constexpr const char* kLot = R"({"itemId": 200200, "itemNum": 5, "price": 1000, "priceType": 4, "num": 1})";
    game.as(game.player(), "hot.item.v2.get");
    game.player().section("_merchant").getArray("goods")->addObject(String::create("9160341"));
    CHECK(game.as(game.player(), "hot.item.v2.buy", kLot).getString("errorCode") == "102197");
    const int before = server::itemCount(game.player(), itemIds::kSpeedUp5m);
    game.player().section("resource").set("silver", 1500);
    CHECK(game.as(game.player(), "hot.item.v2.buy", kLot).getDictionary("resource")->getInt("silver") == 500);
    CHECK(server::itemCount(game.player(), itemIds::kSpeedUp5m) == before + 5);
}
