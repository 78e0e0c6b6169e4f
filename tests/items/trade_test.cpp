#include "commands/items/ItemCommands.h"
#include "commands/items/PrayerCommands.h"
#include "records/core/EffectState.h"
#include "records/items/SacrificeInfo.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/wireData.h"
#include "view/items/itemWindows.h"

template <class Command, class... Args> static void send(Game& game, Args... args) {
    (new Command(args...))->sendAndRelease();
    game.wait(.5);
}
static void setGold(Game& game, int amount) {
    server::addGold(game.player(), amount - server::goldOf(game.player()));
    data().playerInfo->gold = amount;
}

TEST_CASE("a bundle costs what it shows; who is short of gold can try again") {
    Game game({.level = 20});
    setGold(game, 3599);
    game.play("open BatchBuyItemView; wait 1; tap m_buyBtn#2; wait 1");
    CHECK(game.sent("item.buy").empty());
    CHECK(game.find("YesNoDialog"));
    setGold(game, 5000);
    game.play("key back; wait 1; tap m_buyBtn#2; wait 1");
    CHECK(gold() == 1400);
    game.tapTwice("m_buyBtn", 4);
    game.wait(1);
    CHECK(gold() == 1000);
    CHECK(game.find(lang("104911", lang("500200048"), 11, 12)));
    checkSameStock(game);
}

TEST_CASE("goods for a higher headquarters name its level, and aren't ordered") {
    Game game({.level = 12});
    game.play("open BatchBuyItemView; wait 1; tap m_buyBtn#2; wait 1");
    CHECK(game.find(lang("104917", 15, lang("500200048"))));
    CHECK(game.sent("item.buy").empty());
}

TEST_CASE("purchases that are under way together each serve their own caller") {
    Game game({.level = 12});
    std::string served;
    tools().buyTool(itemIds::kSpeedUp5m, 1, [&] { served += "a"; });
    tools().buyTool(itemIds::kSpeedUp15m, 2, [&] { served += "b"; }, 0, true);
    game.wait(1);
    CHECK(served == "ab");
    CHECK(tools().newGoodsList == std::vector{itemIds::kSpeedUp5m});  // the silent one isn't new
    checkSameStock(game);
}

TEST_CASE("fusing takes the recipe's materials for each piece") {
    Game game({.level = 12});
    game.play("server item 200601 7; server item 200611 3; server item 200202 0; wait .2");
    tools().useToolForFuse(itemIds::kClockwork, 2, 1, "200202", 0);
    openFusion(itemIds::kClockwork);
    game.play("wait 1; server item 200202 5; wait .2");
    CHECK(game.text("m_numText") == "5");
    game.play("server item 200202 2; wait .2");
    strike(game, "item.compose", "tap m_fuseBtn; wait .5; tap m_useBtn; wait .5");
    game.play("tap m_fuseBtn; wait .5; tap m_useBtn; wait 1; close");
    CHECK(std::tuple(held(itemIds::kClockwork), held(itemIds::kScrap), held(itemIds::kSpeedUp1h)) == std::tuple(1, 0, 3));
    checkSameStock(game);

    REQUIRE(openFusion(itemIds::kToolkit));
    game.play("wait 1");
    CHECK(!game.find("m_leftBtn"));
    game.play("tap m_rightBtn; wait .3; tap m_rightBtn; wait .3");
    CHECK(!game.find("m_rightBtn"));
    CHECK(game.text("m_target") == lang("500200048"));
    game.play("tap m_fuseBtn; wait 1");
    CHECK(game.find(lang("104962")));
    CHECK(game.sent("item.compose").size() == 4);

    tools().getToolInfoById(itemIds::kClockwork).paraMap = {{1, "200202\\200203"}, {2, "200601"}, {3, "2"}};
    CHECK(!openFusion(itemIds::kClockwork));
}

static std::vector<std::string> stall() {
    std::vector<std::string> goods;
    for (auto& each : tools().merchantItems)
        goods.push_back(fmt::format("{}x{} for {} of {}", each.itemId, each.itemNum, each.price, each.priceType));
    return goods;
}
static void buyRow(Game& game, int row) {
    const MerchantToolInfo goods = tools().merchantItems.at(row);
    tools().merchantBuyIndex = row + 1;
    tools().buyMerchantTool(std::to_string(goods.itemId), int(goods.itemNum), goods.price, goods.priceType, nullptr);
    tools().merchantBuyIndex = 1;  // another row is tapped before the answer comes
    game.wait(.5);
}

TEST_CASE("the merchant keeps his order over a restart, and a bought row changes alone") {
    Game game({.level = 12});
    game.play("server item 200611 500; server item 200612 500");
    send<ToolMerchantGetCommand>(game);
    for (int round = 0; round < 20; ++round) {
        std::vector<std::string> before = stall();
        REQUIRE(before.size() == 4);
        buyRow(game, 2);
        CHECK(stall()[2] != before[2]);
        before[2] = stall()[2];
        CHECK(stall() == before);
        checkSameStock(game);
    }
    auto goods = [] {
        std::string all;
        for (auto& each : tools().merchantItems) all += fmt::format("{}x{} ", each.itemId, each.itemNum);
        return all;
    };
    const std::string seen = goods();
    game.logInAgain();
    send<ToolMerchantGetCommand>(game);
    CHECK(goods() == seen);

    const MerchantToolInfo row = tools().merchantItems[0];
    const std::string cheaper = fmt::format(
        R"({{"itemId": {}, "itemNum": {}, "price": 1, "priceType": {}, "num": 1}})", row.itemId, int(row.itemNum), row.priceType);
    CHECK(game.as(game.player(), "hot.item.v2.buy", cheaper).has("errorCode"));
}

TEST_CASE("the merchant's refreshes get dearer until the next day, and he sells nothing from the road") {
    Game game({.level = 12});
    std::vector<int> paid;
    for (int i = 0; i < 7; ++i) {
        const int before = gold();
        send<ToolMerchantRefreshCommand>(game);
        paid.push_back(before - gold());
    }
    CHECK(paid == std::vector{0, 25, 50, 100, 200, 400, 400});
    game.jump(86400);
    CHECK(game.as(game.player(), "hot.item.v2.get").getInt("goldCost") == 0);
    game.play("server merchant away; wait .2");
    CHECK(tools().getMerchante_state() == ToolController::kMerchantAway);
    CHECK(game.as(game.player(), "hot.item.refresh").getString("errorCode") == "104940");
}

TEST_CASE("the hot sale charges its own price, for five of each of six items") {
    Game game({.level = 12});
    setGold(game, 90000);
    send<ToolHotGetCommand>(game);
    std::vector<int> hot;
    std::ranges::copy_if(tools().mallHotList, std::back_inserter(hot), [](int id) { return tools().getToolInfoById(id).isHot; });
    REQUIRE(hot.size() == 6);
    const ToolInfo& item = tools().getToolInfoById(hot[0]);
    const int before = held(hot[0]), price = item.hotPrice;
    CHECK(price < item.price);
    const auto buy = [&](int count) {
        tools().buyHotTool(hot[0], count, nullptr, price);
        game.wait(.5);
    };
    strike(game, "hot.item.buy", [&] { buy(1); }, [&] { CHECK(std::pair(held(hot[0]), item.hotNum) == std::pair(before, 5)); });
    for (int count : {4, 2}) buy(count);
    CHECK(std::tuple(held(hot[0]), gold(), item.hotNum) == std::tuple(before + 4, 90000 - 4 * price, 1));
    checkSameStock(game);
}

TEST_CASE("the merge shop charges its row's price, whatever the client thinks") {
    Game game({.level = 12});
    game.play("server item 209701 50; server item 200202 0; wait .2");
    tools().initMergeShop();
    REQUIRE(tools().mergeShopList.size() == 8);
    send<ToolMergeBuyCommand>(game, "200202", 2, 1);
    CHECK(std::pair(held(itemIds::kMergerToken), held(itemIds::kSpeedUp1h)) == std::pair(10, 2));
    send<ToolMergeBuyCommand>(game, "200202", 1, 1);
    CHECK(held(itemIds::kSpeedUp1h) == 2);
}

TEST_CASE("items cost less than gold on the spot, for the longest job and for any boost") {
    Game game({.level = 1});
    const auto record = [](int id) -> const Dictionary& { return *server::configRecord(std::to_string(id)); };
    const int day = record(itemIds::kSpeedUp1d).getInt("price");
    for (int level = 1; level <= 30; ++level) {
        CAPTURE(level);
        const int days = record(buildingTypes::kHeadquarters + level).getInt("time") / 86400;
        CHECK(days * day <= server::goldForTime(days * 86400));
        for (auto& [type, item, para] : buildingTypes::boosters)
            CHECK(record(item).getInt("price") < record(type + level).getInt(fmt::format("para{}", para)));
    }
}

TEST_CASE("a wish never costs more than its gift") {
    Game game({.level = 8});
    const SacrificeInfo& well = sacrificeInfo();
    for (int i = 0; i < well.prayCountFree + 5; ++i) {
        CHECK(well.goldFood <= CCCommonUtils::getResGlodByType(Reward::kFood, well.food));
        send<SacrificeBuyCommand>(game, 3, well.canFreePray() ? 0 : well.goldFood, well.food);
        CHECK(well.prayCount == i + 1);
    }
}

TEST_CASE("prayers are free at first, then cost 10 gold and 2 more each time, up to 30 a day") {
    Game game({.level = 20});
    const SacrificeInfo& well = sacrificeInfo();
    REQUIRE(well.prayCountFree > 0);
    std::vector<int> paid;
    for (int i = 0; i < 30; ++i) {
        const int before = gold(), food = data().resourceInfo.food;
        send<SacrificeBuyCommand>(game, 3, well.canFreePray() ? 0 : well.goldFood, well.food);
        paid.push_back(before - gold());
        CHECK(std::set{1, 2, 5, 10}.contains((data().resourceInfo.food - food) / well.food));
        if (i == 0) CHECK(game.as(game.player(), "user.pray", R"({"resource": 3, "gold": 0, "num": 99999999})").has("errorCode"));
    }
    CHECK(std::vector(paid.begin() + well.prayCountFree - 1, paid.begin() + well.prayCountFree + 2) == std::vector{0, 10, 12});
    const std::string more = fmt::format(R"({{"resource": 3, "gold": {}, "num": {}}})", well.goldFood, well.food);
    CHECK(game.as(game.player(), "user.pray", more).getString("errorCode") == "88160004");
    checkSameStock(game);
}

TEST_CASE("a red packet is drawn once by each, its shares make the total, and the rest returns next day") {
    Game game({.level = 12});
    server::Player &anna = game.addLord("Anna"), &ben = game.addLord("Ben");
    game.play("server item 208016 2; wait .2");
    const int before = gold();
    tools().stratSendRedPacket(0, 100, 3, "208016", "Enjoy", true);
    game.wait(1);
    CHECK(std::pair(gold(), held(itemIds::kRedPacket)) == std::pair(before - 100, 1));

    const int annaBefore = server::goldOf(anna), share = game.as(anna, "get.red.pack", R"({"uuid": "1"})").getInt("getGold");
    CHECK((share >= 1 && share <= 98));
    const Dictionary& again = game.as(anna, "get.red.pack", R"({"uuid": "1"})");
    CHECK(!again.has("getGold"));
    CHECK(again.getInt("recordGold") == share);
    CHECK(server::goldOf(anna) == annaBefore + share);
    game.jump(86401);
    CHECK(game.as(ben, "get.red.pack", R"({"uuid": "1"})").getInt("status") == 3);
    CHECK(server::goldOf(game.player()) == before - 100);
    CHECK(server::mailsOf(game.player().uid).back()->reward == fmt::format("gold,0,{}", 100 - share));

    REQUIRE(!game.as(game.player(), "send.red.pack", R"({"total": 3, "num": 3, "useGold": true})").has("errorCode"));
    for (server::Player* lord : {&anna, &ben, &game.player()})
        CHECK(game.as(*lord, "get.red.pack", R"({"uuid": "2"})").getInt("getGold") == 1);

    game.play("server item 208016 1");
    for (const char* bad : {R"({"total": 100, "num": 3, "useGold": false})",
                            R"({"total": 2, "num": 3, "useGold": true})",
                            R"({"total": -5, "num": 2, "useGold": true})",
                            R"({"total": 100001, "num": 3, "useGold": true})",
                            R"({"total": 100, "num": 3, "useGold": true, "range": 1})"})
        CHECK(game.as(game.player(), "send.red.pack", bad).has("errorCode"));
}

TEST_CASE("a code works once, in any case of letters") {
    Game game({.level = 12});
    for (auto [code, text] : {std::pair{"nothing", "101276"},
                              {"FirstWinter", "101277"},
                              {"welcome", "101279"},
                              {"WELCOME", "101278"},
                              {"comeback", "77775161"}}) {
        game.forgetSent();
        game.play(fmt::format("open CDkeyPopUpView; wait 1; tap m_editBox; type {}; wait .2; tap m_btnOk; wait .5", code));
        CHECK(game.find(lang(text)));
        CHECK(!game.find("CDkeyPopUpView"));
        game.wait(4);
    }
    CHECK(CCCommonUtils::getEffectValueByNum(243) == 200);
    CHECK(game.as(game.player(), "activation.code", R"({"code": "  ferrowmark "})").getInt("result", -1) == 0);
}

TEST_CASE("refused and lost: a text, a usable window, nothing spent") {
    for (const char* story : {"open BatchBuyItemView; wait 1; tap m_buyBtn#2; wait 1",
                              "open CDkeyPopUpView; wait 1; tap m_editBox; type WELCOME; wait .2; tap m_btnOk; wait 1"})
        replayWithMishaps({.level = 20}, story, [](Game& game, const Mishap& mishap) {
            CHECK((mishap.isLost || mishap.wasTold));
            game.forgetSent();
            game.play(mishap.request == "item.buy" ? "tap m_buyBtn#2; wait 1" : "tap m_btnOk; wait 1");
            CHECK(game.sent(mishap.request).size() == 1);
        });
}
