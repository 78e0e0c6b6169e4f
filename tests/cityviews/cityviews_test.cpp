// The wishing well, and what a new level of the headquarters brings.
#include "Ext/CCCommonUtils.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/cityviews/AvatarController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "records/data.h"
#include "records/items/SacrificeInfo.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
void openWell(Game& game) {
    game.play(fmt::format("tap {}; until FunBuildBtnsView 3; wait .6; tap Wish; until SacrificeOneCell 4; wait 1",
                          buildings().getMaxLvBuildByType(buildingTypes::kAssistanceCentre)));
}
}

TEST_CASE("wishes are free at first, then cost gold, which is asked for once") {
    Game game({.level = 20});
    openWell(game);
    const long long fuel = server::amountOf(game.player(), 0);
    const int each = sacrificeInfo().wood, gold = server::goldOf(game.player());
    CHECK(each == 60000);
    game.play("server luck 5; tap m_okBtn; wait 1.5");
    CHECK(server::amountOf(game.player(), 0) - fuel == 5 * each);
    CHECK(game.text("luck") == "x5");
    while (sacrificeInfo().canFreePray()) game.play("server luck 1; tap m_okBtn; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold);

    game.play("server luck 1; tap m_okBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold - 10);
    game.play("server luck 1; tap m_okBtn; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold - 22);
}

TEST_CASE("a new Assistance centre grants wishes at once, and its next level greater ones") {
    constexpr int kSite = 14;
    Game game({.prepare = [](server::Player& lord) { server::placeBuilding(lord, buildingTypes::kHeadquarters, 0, 8, 0); }});
    ++data().serverBaseTime;  // the phone's clock is a little ahead
    REQUIRE(buildings().startOpenFunBuild(buildingTypes::kAssistanceCentre, kSite));
    game.wait(6);
    CHECK(sacrificeInfo().canFreePray());
    const int first = sacrificeInfo().wood;
    REQUIRE(buildings().startUpFunBuild(buildingIds::of(buildingTypes::kAssistanceCentre, kSite)));
    game.play("open SacrificePopUpView; wait 6");
    CHECK(sacrificeInfo().wood > first);
    CHECK(game.find(written::count(sacrificeInfo().wood)));
}

TEST_CASE("a wish that is refused or lost can be made again") {
    replayWithMishaps(
        {.level = 12},
        [](Game& game) {
            openWell(game);
            game.play("tap m_okBtn; wait 1.5");
        },
        [](Game& game, const Mishap& mishap) {
            if (mishap.request != "user.pray") return;
            const int made = sacrificeInfo().prayCount;
            game.play("wait 1; tap m_okBtn; wait 1.5");
            CHECK(sacrificeInfo().prayCount == made + 1);
        });
}

TEST_CASE("after thirty wishes the well rests until the next day") {
    Game game({.level = 12});
    openWell(game);
    for (int wish = 0; wish < 30; ++wish) {
        REQUIRE(sacrificeInfo().prayCount == wish);
        game.play("tap m_okBtn; wait 1");
        if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait 1");
    }
    CHECK(game.text("m_desText") == lang("102325"));
    CHECK_FALSE(sacrificeInfo().canFreePray());
    game.play("tap m_okBtn; wait .5");
    CHECK(game.sent("user.pray").size() == 30);
    game.play("key back; wait 1");
    game.jump(86400);
    openWell(game);
    CHECK((sacrificeInfo().canFreePray() && sacrificeInfo().prayCount == 0));
}

TEST_CASE("a double tap pays for one wish") {
    Game game({.level = 12});
    openWell(game);
    while (sacrificeInfo().canFreePray()) game.play("tap m_okBtn; wait 1");
    game.play("tap m_okBtn; wait 1; tap m_btnOk; wait 1");  // only this one is asked for
    const int made = sacrificeInfo().prayCount;
    game.tapTwice("m_okBtn");
    game.wait(1);
    CHECK(sacrificeInfo().prayCount == made + 1);
}

TEST_CASE("at level 7 the well has no Steel and no Alloy") {
    Game game({.level = 7});
    game.play("open SacrificePopUpView; wait 1.5");
    CHECK((game.find(lang("102299", 8)) && game.find(lang("102299", 12))));
}

TEST_CASE("a new level of the headquarters tells what it brings, once") {
    Game game({.level = 7});
    const int before = server::itemCount(game.player(), itemIds::kSpeedUp15m);
    game.play("tap 400000000; until FunBuildBtnsView; wait 1; tap m_btn1; until m_upBtn; wait 1; tap m_upBtn; wait 1");
    game.jump(7 * 86400);
    game.wait(1);
    CHECK(server::itemCount(game.player(), itemIds::kSpeedUp15m) > before);
    game.play("until FortUpReward 5; wait .5; close; wait 1");  // and the wish for stars, if it came too
    CHECK_FALSE(game.find("FortUpReward"));
    game.logInAgain();
    game.wait(2);
    CHECK_FALSE(game.find("FortUpReward"));
}

TEST_CASE("what a new level tells and asks waits for the city") {
    Game game({.level = 7});
    game.play("tap 400000000; until FunBuildBtnsView; wait 1; tap m_btn1; until m_upBtn; wait 1; tap m_upBtn; wait 1; close; wait 1; "
              "tap m_homeBG; until WorldMapView 8; wait 3; close");
    game.jump(7 * 86400);
    game.wait(3);
    REQUIRE(buildings().getMainCityLv() == 8);
    CHECK_FALSE(game.find("FiveStarTaskView"));
    game.play("close; wait 1; tap m_homeBG; until FortUpReward 8; wait .5; close; until FiveStarTaskView 3");
}

TEST_CASE("what waits behind a window isn't lost when that leads to another scene") {
    Game game({.level = 7});
    game.play("tap 400000000; until FunBuildBtnsView; wait 1; tap m_btn1; until m_upBtn; wait 1; tap m_upBtn; wait 1; close; wait 1; "
              "open HeroAdvanceItemsAchieveView; wait .5");
    game.jump(7 * 86400);
    game.play("wait 2; tap m_goToBtn#2; until WorldMapView 8; wait 3");
    if (!game.find("FortUpReward")) game.play("close; wait 2");  // the horde that it may lead to
    for (const char* news : {"FortUpReward", "FiveStarTaskView"}) game.play(fmt::format("until {} 5; wait .5; close; wait .5", news));
}

TEST_CASE("a look is tried on, bought, worn, taken off and worn again without losing time") {
    constexpr int kKeep = 510901, kDefence = 811;
    Game game({.level = 12});
    const double before = server::effect(game.player(), kDefence);
    game.play(
        "tap 400000000; until FunBuildBtnsView 2; wait .7; tap City skin; until AvatarView 3; until Iron keep 8; tap Iron keep; wait .5");
    CHECK(ToolController::getInstance()->getMaincitySkin().empty());
    const int gold = server::goldOf(game.player());
    game.play("tap m_buyBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1.5");
    CHECK(server::goldOf(game.player()) == gold - 1000);
    CHECK(ToolController::getInstance()->getMaincitySkin() == "skin_keep");
    CHECK(server::effect(game.player(), kDefence) == before + 5);
    CHECK(CCCommonUtils::getEffectValueByNum(kDefence) == doctest::Approx(server::effect(game.player(), kDefence)));

    const double end = server::stateEnd(game.player(), kKeep);  // the sample's three days and seven more
    CHECK((end / 1000 - game.now()) / 86400 == doctest::Approx(10).epsilon(0.01));
    const auto select = [&](int state) {
        (new SkinSeletCommand(state))->sendAndRelease();
        game.wait(0.5);
    };
    select(stateIds::kPlainCity);
    CHECK(ToolController::getInstance()->getMaincitySkin().empty());
    CHECK(server::effect(game.player(), kDefence) == before);
    select(kKeep);
    CHECK(server::stateEnd(game.player(), kKeep) == doctest::Approx(end).epsilon(1e-9));
    game.logInAgain();
    CHECK(ToolController::getInstance()->getMaincitySkin() == "skin_keep");
    game.jump(11 * 86400);
    game.logInAgain();
    CHECK(ToolController::getInstance()->getMaincitySkin().empty());
    select(kKeep);
    CHECK(ToolController::getInstance()->getMaincitySkin().empty());  // it has ended
}

TEST_CASE("a look for good can't be bought or used twice") {
    constexpr int kPalaceItem = 200777;
    Game game({.level = 12});
    game.play("server item 200777 2; wait .2");
    const auto use = [&] { return game.as(game.player(), "item.use", R"({"uuid": "item200777", "num": 1})").getString("errorCode"); };
    CHECK(use().empty());
    CHECK(use() == "skin_owned");
    CHECK(server::itemCount(game.player(), kPalaceItem) == 1);
    const int gold = server::goldOf(game.player());
    CHECK(game.as(game.player(), "item.buy", R"({"itemId": "200777", "num": 1})").getString("errorCode") == "skin_owned");
    CHECK(server::goldOf(game.player()) == gold);

    const auto order = [&] { return game.as(game.player(), "pay.before.check", R"({"productId": "offer_9109"})").getString("errorCode"); };
    CHECK(order().empty());
    game.play("server skin 510905 -1; wait .2");
    CHECK(order() == "skin_owned");
}

TEST_CASE("the list of looks sells days, and gives back what is owned for good, and the plain city") {
    Game game({.level = 12});
    const auto worn = [] { return ToolController::getInstance()->getMaincitySkin(); };
    game.play("open SkinListView; until SkinListDayCell#3 8; wait 2");
    CHECK(game.text("m_desLabel") == lang("skin_winter_about"));
    game.play("tap 30 days; tap m_okBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 2");
    CHECK(worn() == "skin_winter");
    CHECK_FALSE(game.find("SkinListView"));
    game.play("server skin 510904 -1; login; wait 1; open SkinListView; wait 2");
    CHECK(game.text("m_timeLabel").starts_with("29d"));

    const auto choose = [&](int towards) {
        game.play(fmt::format("tap {},118; wait 1.5; tap m_okBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 2", towards));
    };
    choose(194);
    CHECK(worn() == "skin_palace");
    game.play("open SkinListView; wait 2");
    choose(194);
    CHECK(worn().empty());
}

TEST_CASE("the overview tells what runs, and its buttons lead there") {
    Game game({.level = 12});
    game.as(game.player(), "army.add", R"({"id": "107002", "num": 120})");
    game.logInAgain();
    game.play("tap m_openBtn; wait 1; until In progress 1");
    const QueueInfo* queue = QueueController::getInstance()->getQueueInfoById(
        QueueController::getInstance()->getMinTimeQidByType(queueTypes::ofBuilding(buildingTypes::kInfantryBarracks)));
    REQUIRE(queue);
    CHECK(game.find(CC_SECTOA(int(queue->finishTime - data().getWorldTime()))));
    game.play("tap Go; wait 1.5");  // the idle builder's
    CHECK_FALSE(game.find("In progress"));
    game.play("tap m_openBtn; wait 1; drag 300,380 300,640 1.5; wait 1; tap 528,559; wait 1");  // the idle institute's
    CHECK(game.find("FunBuildBtnsView"));
}

TEST_CASE("the overview tells an idle builder's lord what to do when no quest wants a building") {
    Game game({.level = 30});
    game.play("tap m_openBtn; wait 1; tap 528,735; wait 1");
    CHECK(game.find(lang("102295")));
}
