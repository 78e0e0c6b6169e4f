#include "Ext/GUI/fireBorder.h"
#include "Ext/QJCommonUtils.h"
#include "controller/store/VipStoreController.h"
#include "controller/world/WorldController.h"
#include "records/store/VipUtil.h"
#include "storePlay.h"
#include "tests/wireData.h"

static void comeBackAfter(Game& game, int days) {
    game.play("close");
    game.reconnect([&] { gameClock::step(days * 86400.); });
}

TEST_CASE("points fill the bar, a level brings its benefits, and they end with the time") {
    Game game({.level = 12, .prepare = emptyBag});
    game.play("server item 200377 1; tap m_vipNode; wait .5; tap m_barTouchNode; wait .5");
    tapIn(game, "item200377", "m_useBtn");
    game.play("wait .5; tap m_popupReturnBtn; wait .5");
    CHECK(game.find("m_progress")->getScaleX() == doctest::Approx(0.4));

    game.play("server vip 4000 20; wait 1");
    CHECK(game.text("m_vipLvText") == "VIP 5");
    for (int effect : {50, 53})
        CHECK(std::pair(server::effect(game.player(), effect, game.now()), double(CCCommonUtils::getVipEffectValueByNum(effect))) ==
              std::pair(16., 16.));
    CHECK(QJCommonUtils::getBuildingFreeTime() == 600);
    // What the game promises to who has no march left: more soldiers, not more marches.
    CHECK((VipUtil::getCurVipValueByKey("troop") == 1000 && world().getMaxMarchCount() == 1));
    CHECK(game.find("m_sprActive1"));
    game.wait(22);
    CHECK(!game.find("m_sprActive1"));
    CHECK(game.text("m_vipLeftTimeText") == lang("103012"));
    CHECK(VipUtil::getCurVipValueByKey("wood") == 0);
    CHECK(QJCommonUtils::getBuildingFreeTime() == 300);
    CHECK(server::effect(game.player(), 50, game.now()) == 0);
}

TEST_CASE("all ten pages swipe, and no further; a scroll turns none") {
    Game game({.level = 12});
    game.play("tap m_vipNode; wait .5; drag 320,300 330,500 .2; wait .5");
    CHECK(game.text("m_currentVIPText") == "VIP4");
    for (int page : {3, 2, 1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 10}) {
        static int swipes = 0;
        game.play(swipes++ < 4 ? "drag 200,400 450,400 .2; wait 1" : "drag 450,400 200,400 .2; wait 1");
        CHECK(game.text("m_currentVIPText") == "VIP" + std::to_string(page));
    }
    game.reconnect();
    CHECK(game.text("m_currentVIPText") == "VIP10");
    CHECK(textIn(game, "attack", "m_leftValueText") == "10%");
    tapIn(game, "vipStore", "m_openBtn");
    CHECK(game.text("m_newItemTxt") == lang("170219", "1,000"));
}

TEST_CASE("each day's first login brings points: more in a row, 100 at most, and 20 after a missed day") {
    Game game;
    CHECK(std::pair(data().playerInfo->vipScore, data().playerInfo->vipEndTime) == std::pair(0, 0));
    game.player().section("vip").set("score", 0);
    for (auto [days, gain] : {std::pair{0, 0}, {1, 20}, {1, 30}, {0, 0}, {1, 40}, {2, 20}, {1, 30}}) {
        const int before = data().playerInfo->vipScore, promised = data().playerInfo->vipNextDayScore;
        comeBackAfter(game, days);
        CHECK(data().playerInfo->vipScore - before == gain);
        if (days == 1) CHECK(promised == gain);
    }
    CHECK(data().playerInfo->vipLoginDays == 2);
    game.player().section("vip").set("nextDayScore", 100);
    comeBackAfter(game, 1);
    CHECK(data().playerInfo->vipNextDayScore == 100);
}

TEST_CASE("who plays on over midnight has the new day's points, and the days go on in a row") {
    Game game;
    game.play("clock 23:59; open VipDetailView; wait 50");
    CHECK(game.text("m_desText") == lang("103045", 20));
    game.wait(15);
    CHECK(game.text("m_vipLastPointNumText") == "20");
    CHECK(game.text("m_desText") == lang("103045", 30));
    game.logInAgain();
    CHECK(data().playerInfo->vipScore == 20);
    comeBackAfter(game, 1);
    CHECK(data().playerInfo->vipScore == 50);
    gameClock::step(3 * 86400.);  // the device slept, and the game on it
    game.logInAgain();
    CHECK(data().playerInfo->vipScore == 70);
}

TEST_CASE("a newcomer is shown what his card does, and the way to it is lit until he has used it") {
    Game game;
    openVip(true);
    game.wait(0.5);
    CHECK(hasFireBorder(game.find("m_touchVipNode")));
    game.play("tap m_touchVipNode; wait .5");
    CHECK(hasFireBorder(partOf(game, "item200374", "m_useBtn")));
    CHECK(!hasFireBorder(partOf(game, "item200375", "m_useBtn")));

    game.play("server item 200374 2; tap m_useBtn; wait 1");
    CHECK(!hasFireBorder(partOf(game, "item200374", "m_useBtn")));

    game.play("close; server vip 0 0; login; wait .5");
    postNotification("guide.prop.use", Integer::create(itemIds::kVip1d));
    game.wait(0.4);
    CHECK(std::pair(game.text("m_nowValue"), game.text("m_nextValue")) == std::pair<std::string, std::string>("5 min", "6 min"));
    game.play("tap m_btnUse; wait 1.5");
    CHECK(topWindow() == "");
    CHECK(QJCommonUtils::getBuildingFreeTime() == 360);
    openVip(true);
    game.wait(0.5);
    CHECK(!hasFireBorder(game.find("m_touchVipNode")));

    game.play("close; wait .5; server item 200374 2");
    openPropGuide(itemIds::kVip1d);
    game.loseAnswer("item.use");
    game.play("wait .4; tap m_btnUse; wait .4");
    game.reconnect();
    CHECK(topWindow() == "");  // what has been used isn't offered again
}

TEST_CASE("the VIP store opens and rises for points; a limit holds over a login and is back after the reset") {
    Game game({.level = 28, .prepare = emptyBag});
    const PlayerInfo& me = *data().playerInfo;
    auto enter = [&] { game.play("close; wait .5; tap m_vipNode; wait .5; tap m_openBtn; wait 1"); };
    enter();
    game.play("tap m_buttonVipstore; until VipStoreView 2; wait .5");
    CHECK(game.text("m_vipPointLab") == "5,500");
    CHECK(isOnScreen(partOf(game, "goods8701020", "m_lock1")));
    game.play("tap m_upBtn; wait .4; tap m_buttonVipstore; wait 1");
    CHECK(game.text("m_vipPointLab") == "500");
    CHECK(!isOnScreen(partOf(game, "goods8701020", "m_lock1")));
    CHECK(VipUtil::ownLevel() == 10);

    const int before = gold();
    for (const char* goods : {"goods8701011", "goods8701011", "goods8701012"}) {
        tapIn(game, goods, "m_BuyBtn1");
        game.play("tap m_btnOk; wait 3");
    }
    CHECK(std::tuple(gold(), held(itemIds::kShield8h), held(itemIds::kFood50k), me.vipActivePoint) == std::tuple(before - 560, 2, 1, 465));
    game.logInAgain();
    enter();
    CHECK(textIn(game, "goods8701011", "m_countLabel1") == "0");
    tapIn(game, "goods8701011", "m_BuyBtn1");
    CHECK(topWindow() == "VipStoreView");
    game.play("close");
    game.jump(86400);
    enter();
    CHECK(textIn(game, "goods8701011", "m_countLabel1") == "2");
}

TEST_CASE("what the VIP store refuses") {
    Game game;
    server::Player& lord = game.addLord("Rich", 28);
    auto buy = [&](const char* id) {
        return game.as(lord, "vip.store", fmt::format(R"({{"method": "purchaseGoods", "id": "{}"}})", id)).getString("errorCode");
    };
    auto raise = [&] { return game.as(lord, "vip.store", R"({"method": "upgradeVipStore"})").getString("errorCode"); };
    CHECK(buy("8701010") == "E100085");  // closed
    CHECK(raise() + raise() == "");
    CHECK(raise() == "80170016");
    for (const char* id : {"8701030", "200202", ""}) CHECK(buy(id) == "E100085");
    CHECK(buy("8701022") + buy("8701022") == "");
    CHECK(buy("8701023") == "80170016");
    CHECK(buy("8701011") + buy("8701011") + buy("8701011") == "80170015");
    game.play("server for Rich vip 500000 0");
    CHECK(buy("8701010") == "170223");
    game.play("server for Rich vip 399999 60");
    CHECK(buy("8701010") == "170223");

    game.play("server for Rich item 200376 1");
    game.as(lord, "item.use", R"({"uuid": "item200376", "num": 1})");
    CHECK(game.as(lord, "vip.store", R"({"method": "getpanelInfo"})").getDictionary("vipstore")->getInt("activepoint") == 99);
}

TEST_CASE("the store's list drops hidden goods, and keeps the first count of an id") {
    Game game;
    VipStoreController& store = *VipStoreController::getInstance();
    store.initVipStore(
        *wireData(R"({"vipstore": {"goods": [{"id": "1", "purchaseLimit": 5}, {"id": "2", "isGray": 1}, {"id": "3", "isGray": 2}, {}],
                                                  "lockGoods": [{"id": "1", "num": 2}, {"id": "1", "num": 4}]}})"));
    REQUIRE(store.goods.size() == 2);
    CHECK(std::tuple(store.goods[0].currency, store.leftToday(store.goods[0]), store.greyGoods.at(0).id) == std::tuple(5, 3, "3"));
}

TEST_CASE("the VIP store survives each refusal and loss") {
    replayWithMishaps(
        {.level = 28},
        "tap m_vipNode; wait .5; tap m_openBtn; wait .5; tap m_buttonVipstore; wait 1; tap m_BuyBtn1; wait .5; tap m_btnOk; wait 3");
}
