#include "Ext/tell.h"
#include "Ext/utils/dailyReset.h"
#include "storePlay.h"

TEST_CASE("a shortage is filled on the spot: the dialog proposes what covers it, and the packs are opened at once") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   emptyBag(player);
                   setFood(player, 50000);
               }});
    const int before = gold(), food = data().resourceInfo.food;
    openResourceItems(3, {{3, food + 25000}});
    game.wait(0.5);
    tapIn(game, "item200311", "m_buyBtn");
    CHECK(shownAmount(game) == "3");
    CHECK(game.text("m_costNum") == "24");
    game.play("tap m_btnOk; wait .4");
    agree(game);
    game.wait(3);
    CHECK(topWindow() == "UseResToolView");
    CHECK(gold() == before - 24);
    CHECK(held(itemIds::kFood10k) == 0);
    CHECK(data().resourceInfo.food == doctest::Approx(food + 30000).epsilon(0.005));

    game.play("close; wait .5; tap m_foodBarNode; wait .5");
    tapIn(game, "item200311", "m_buyBtn");
    CHECK(shownAmount(game) == "1");

    game.play("close; server item 200311 5; wait .5");
    openResourceItems(3, {{3, data().resourceInfo.food + 25000}});
    game.wait(0.5);
    tapIn(game, "item200311", "m_useBtn");
    CHECK(shownAmount(game) == "3");
    tapIn(game, "ToolNumSelectView", "m_useBtn");
    game.wait(1);
    CHECK(held(itemIds::kFood10k) == 2);
    CHECK(textIn(game, "item200311", "m_numLabel") == lang("80170010", 2));
}

TEST_CASE("who taps on after the last piece buys none, and uses up nothing else") {
    Game game({.level = 12, .prepare = emptyBag, .screen = "640x1494"});
    game.play("server item 200310 1; server item 200734 1; server item 200816 1; tap m_foodBarNode; wait .5");
    game.tapTwice("m_useBtn");
    CHECK(topWindow() == "UseResToolView");
    CHECK(held(itemIds::kFood1k) == 0);
    game.wait(1);
    game.tapTwice("m_useBtn");
    CHECK(held(200734) + held(200816) == 1);
}

TEST_CASE("an upgrade's row leads to what it lacks, and is met on the way back") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("open BuildUpgradeView; wait .5");
    const int price = server::configRecord("400013")->getInt("food");
    setFood(game.player(), price - 25000);
    game.play("close; login; open BuildUpgradeView; wait 1");
    const auto foodButton = [&] {
        for (Node* value : findNodes("m_valueLabel"))
            if (Node* button = value->getParent()->findByName("m_btn"); textOf(value).ends_with(CC_CMDITOA(price)) && isOnScreen(button))
                return button;
        return static_cast<Node*>(nullptr);
    };
    REQUIRE(foodButton());
    game.play("tap " + placeOf(foodButton()) + "; until UseResToolView 2; wait .5");
    tapIn(game, "item200311", "m_buyBtn");
    CHECK(shownAmount(game) == "3");
    game.play("tap m_btnOk; wait .4");
    agree(game);
    game.play("wait 3; tap m_popupReturnBtn; until BuildUpgradeView 2; wait 1.5");
    CHECK(!foodButton());
}

TEST_CASE("the resource window has a tab for each resource that the city knows") {
    for (auto [level, tabs] : {std::pair{3, 2}, {8, 3}, {12, 4}}) {
        Game game({.level = level});
        game.play("tap m_woodBarNode; wait .5");
        int shown = 0;
        for (const char* tab : {"m_woodBtn", "m_foodBtn", "m_ironBtn", "m_stoneBtn"}) shown += bool(game.find(tab));
        CHECK(shown == tabs);
        game.play("tap m_foodBtn; wait .3");
        CHECK((game.find("item200310") && !game.find("item200300")));
    }
}

TEST_CASE("what was paid for is used, although all windows have closed before the answer") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("open UseToolView; wait .5");
    const int points = data().playerInfo->vipScore;
    tapIn(game, "item200376", "m_buyBtn");
    game.play("tap m_btnOk");
    closeAllWindows();
    game.wait(2);
    CHECK(data().playerInfo->vipScore == points + 100);
    CHECK(held(itemIds::kVipPoints100) == 0);
}

TEST_CASE("the mall: a typed count is bought without the return key, asks once more, and is marked new in the bag") {
    Game game({.level = 12, .prepare = emptyBag});
    const int before = gold();
    game.play("tap m_storeBG; until StoreMallView 1; wait .4");
    CHECK(game.sent("hot.item.get").size() == 1);
    tapIn(game, "item200202", "m_buyBtnSpr1");
    game.play("tap EditBox; type 7; wait .2");
    CHECK(game.text("m_costNum") == "280");
    game.play("tap m_btnOk; wait .4");
    CHECK(says(game, lang("104954", tools().getToolInfoById(itemIds::kSpeedUp1h).getName() + " x7")));
    agree(game);
    game.wait(3.5);
    CHECK(topWindow() == "StoreView");
    CHECK(std::pair(gold(), held(itemIds::kSpeedUp1h)) == std::pair(before - 280, 7));
    game.play("tap m_bagBtn; wait .3");
    CHECK(game.find("m_newNode"));
    game.play("tap m_storeBtn; tap m_bagBtn; wait .3");
    CHECK(!game.find("m_newNode"));
}

TEST_CASE("the mall: goods whose answer was lost have been bought, and the dialog asks for them no more") {
    Game game({.level = 12, .prepare = emptyBag});
    const int before = gold();
    game.play("tap m_storeBG; until StoreMallView 1; wait .4");
    const auto buy = [&] {
        tapIn(game, "item200202", "m_buyBtnSpr1");
        game.play("tap m_btnOk; wait .4");
    };
    game.refuse("item.buy");
    buy();
    game.play("key back; wait .3");  // the refusal
    game.reconnect([&] { server::addGold(game.player(), -100); });
    CHECK(topWindow() == "StoreBuyConfirmDialog");
    game.answer("item.buy", nullptr);
    game.play("tap m_btnOk; wait .4");
    game.reconnect([&] { server::addGold(game.player(), -100); });
    CHECK(topWindow() == "StoreBuyConfirmDialog");  // it never arrived, but another purchase did
    game.loseAnswer("item.buy");
    game.play("tap m_btnOk; wait .4");
    game.reconnect();
    game.wait(2);
    CHECK(topWindow() == "StoreView");
    CHECK(std::pair(gold(), held(itemIds::kSpeedUp1h)) == std::pair(before - 240, 1));
}

TEST_CASE("the mall: every tab is stocked at level 10, and a box shows its contents while it is held") {
    Game game({.level = 10, .screen = "640x1385"});
    openStore(StoreTab::mall);
    for (const char* tab : {"m_warBtn", "m_buffBtn", "m_resBtn", "m_othBtn", "m_hotBtn"}) {
        game.play(std::string("wait .3; tap ") + tab + "; wait .3");
        CHECK_MESSAGE(std::ranges::count_if(findNodes("StoreMallCell"), isOnScreen) >= 6, tab);
    }
    const std::string box = placeOf(partOf(game, "item200503", "m_picBG1"));
    size_t mostSeen = 0;
    game.find("StoreView")
        ->schedule(
            [&](float) {
                if (Node* tip = game.find("StoreMallCellTip")) mostSeen = tip->findByName("m_rewards")->getChildrenCount();
            },
            "look",
            0.05f);
    game.play("tap " + box + "; wait .5");
    CHECK(mostSeen == 0);
    toast("88160002");
    game.play("drag " + box + " " + box + " 0.6; wait .1");
    CHECK(mostSeen == 5);
    CHECK(!game.find("StoreMallCellTip"));
    CHECK(says(game, lang("88160002")));  // what else has been told stays
}

TEST_CASE("short of a currency, the dialog buys nothing and leads to where it is had") {
    Game game({.level = 12});
    const struct {
        int costType;
        const char* leadsTo;
    } cases[] = {
        {2, "UseResToolView"}, {Purchase::kGold, "GoldExchangeView"}, {Purchase::kStorePoints, "UseToolView"}, {itemIds::kRefitParts, ""}};
    for (auto& each : cases) {
        confirmPurchase({.goods = Reward::item(itemIds::kSpeedUp1h),
                         .unitPrice = INT_MAX,
                         .costType = each.costType,
                         .most = 9,
                         .proposed = 4,
                         .buy = [](int) -> CommandBase* {
                             FAIL_CHECK("bought");
                             return nullptr;
                         }});
        game.wait(0.4);
        CHECK(game.text("m_costNum") == "8,589,934,588");
        CHECK(game.find("m_costNum")->getColor().g < 200);
        game.play("tap m_btnOk; wait .4");
        agree(game);
        CHECK(topWindow() == each.leadsTo);
        game.play("close; wait .5");
    }
}

TEST_CASE("after a refusal or no answer the dialog takes OK again, and nothing is spent twice") {
    auto story = [](Game& game) {
        game.play("tap m_foodBarNode; wait .5");
        tapIn(game, "item200311", "m_buyBtn");
        game.play("tap m_btnOk; wait 4");
    };
    replayWithMishaps({.level = 12, .prepare = emptyBag}, story, [](Game& game, const Mishap& mishap) {
        CHECK(held(itemIds::kFood10k) == (mishap.request == "item.use"));
        if (mishap.request != "item.buy") return;
        game.forgetSent();
        game.play("tap m_btnOk; wait 4");
        CHECK(game.sent("item.use").size() == 1);
    });
}

TEST_CASE("chests take their keys: too few lead to the mall, and a chest of chance gives only what it lists") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("server item 200741 10; server item 200742 5; tap m_storeBG; wait .5; tap item200741; wait .3; tap m_useBtn; wait .4");
    CHECK(game.text("m_needKey") == "2/5");
    game.play("tap m_addBtn; tap m_addBtn");
    CHECK(game.text("m_needKey") == "6/5");
    game.play("tap m_greyBtn; wait .3");
    CHECK(game.sent("item.use").empty());
    game.play("tap m_needBtn; wait .4");
    CHECK(game.find("item200742"));  // the key, however far down its list

    game.play("tap m_bagBtn; wait .3; tap m_useBtn; wait .4; tap m_addBtn");
    tapIn(game, "PropNewUseChestsView", "m_useBtn");
    game.wait(1);
    CHECK(std::pair(held(itemIds::kSealedArmyChest), held(200742)) == std::pair(8, 1));
    CHECK(topWindow() == "ChestUseView");
    const std::string listed = tools().getToolInfoById(itemIds::kSealedArmyChest).para;
    for (auto& [id, item] : tools().getTools())
        if (item.getCNT() > 0 && id != itemIds::kSealedArmyChest && id != 200742)
            CHECK(listed.find(";" + item.name + ";") != std::string::npos);
}

TEST_CASE("a recipe runs as often as its scarcest material allows") {
    Game game({.level = 12, .prepare = emptyBag});
    for (auto [scrap, most] : {std::pair{5, "/3"}, {2, "/2"}, {0, "/0"}}) {
        game.play(fmt::format("server item 200601 7; server item 200611 {}; wait .2", scrap));
        openToolFuseSelect(itemIds::kClockwork, "200202", 0);
        game.wait(0.3);
        CHECK(game.text("m_numMaxText") == most);
        CHECK(shownAmount(game) == "1");
        game.play("close");
    }
}

TEST_CASE("a buff is bought from the status list, counts down in both windows, works, and ends") {
    Game game({.level = 12, .prepare = emptyBag, .screen = "640x1494"});
    const int before = gold();
    game.play("server state 501051 600; server state 501050 900; tap m_statusBtn; until status15 2; tap status2; wait .5");
    CHECK(!game.find("m_timeLabel"));
    game.play("server item 200711 1; wait .3");  // a march brings one
    CHECK(isOnScreen(partOf(game, "item200711", "m_useBtn")));
    std::map<int, double> usual;  // what heroes give
    for (int effect : {801, 804}) usual[effect] = server::effect(game.player(), effect, game.now());
    tapIn(game, "item200710", "m_buyBtn");
    agree(game);
    game.wait(1);
    CHECK(gold() == before - 200);
    CHECK(game.text("m_timeLabel").find("07:59:5") != std::string::npos);
    for (int effect : {801, 804}) {
        CHECK(server::effect(game.player(), effect, game.now()) == usual[effect] + 20);
        CHECK(CCCommonUtils::getEffectValueByNum(effect) == usual[effect] + 20);
    }
    game.skip(600);
    game.play("tap m_popupReturnBtn; wait .5");
    CHECK(isOnScreen(partOf(game, "status2", "m_timeTxt")));
    CHECK((!game.find("status15") && game.find("status16")));  // they have no items
    game.skip(300);
    CHECK(!game.find("status16"));
    game.jump(8 * 3600);
    CHECK(!isOnScreen(partOf(game, "status2", "m_timeTxt")));
    CHECK(server::effect(game.player(), 801, game.now()) == usual[801]);
}

TEST_CASE("the gathering window lists its goods by itself, and without 'buy_and_use' a question still ends in the use") {
    Game game({.level = 12, .prepare = emptyBag});
    data().serverSwitchMap["buy_and_use"] = "0";
    openItemStatus(8);
    game.play("server state 510080 600; wait .5");
    tapIn(game, "item200411", "m_buyBtn");
    CHECK(says(game, lang("effect_lengthens")));
    agree(game);
    agree(game);
    game.wait(1);
    CHECK(game.sent("item.use").size() == 1);
    CHECK(topWindow() == "UseItemStatusView");
    CHECK(game.text("m_timeLabel").find("08:09:5") != std::string::npos);
}

TEST_CASE("the next reset is the first after now, however long ago the login was") {
    Game game;
    const double first = nextDailyReset();
    CHECK(first == std::ceil(game.now() / 86400) * 86400);
    data().tomorrowTime = first - 5 * 86400;
    CHECK(nextDailyReset() == first);
}
