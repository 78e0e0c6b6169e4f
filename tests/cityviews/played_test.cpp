// The city's own windows with what other features bring to them, by taps.
#include "Ext/GUI/PopupViewController.h"
#include "controller/core/SceneController.h"
#include "controller/marches/QJMissileController.h"
#include "controller/quests/QuestController.h"
#include "desktop/screen_names.h"
#include "engine/base/convert.h"
#include "records/queue/QueueState.h"
#include "records/troops/TroopState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuild.h"
#include "server/city/city.h"
#include "server/payment/monthCards.h"
#include "server/troops/army.h"
#include "tests/payment/buyer.h"
#include "view/marches/marches.h"
#include "view/queue/AcceleratePropsView.h"

namespace {
std::string ringOf(int type) { return fmt::format("tap {}; until FunBuildBtnsView 2; wait 1", buildings().getMaxLvBuildByType(type)); }
}

TEST_CASE("of two studies, the institute's details cancel the first queue's, and name it") {
    constexpr const char *kCrops = "700100", *kTools = "710100";
    Game game({.level = 12});
    server::addCardMonth(game.player(), server::kBenefitCard);
    for (const char* science : {kCrops, kTools}) {
        game.play(fmt::format("server science {} 9", science));
        REQUIRE(!game.as(game.player(), "science.research", fmt::format(R"({{"itemId": "{}"}})", science)).has("errorCode"));
    }
    server::queueOfUuid(game.player(), "queue6-2")->setObject(server::number((game.now() + 600) * 1000), "updateTime");
    game.logInAgain();
    REQUIRE(queues().getQueueNumByType(queueTypes::kResearch) == 2);
    game.play("wait 1; " + ringOf(buildingTypes::kInstitute) + "; tap m_btn2; until FunBuildView 2; wait .6");
    game.play("tap m_instantBtn; until YesNoDialog 1; wait .5");
    CHECK(game.find(lang("135008", CCCommonUtils::getNameById(kCrops))));
    game.play("tap m_btnOk; wait .7; tap m_btnOk; wait 1");
    CHECK(game.sent("queue.cancel").size() == 1);
    REQUIRE(queues().getQueueNumByType(queueTypes::kResearch) == 1);
    CHECK(QueueController::getItemId(queues().getQueueInfoById(queues().getMinTimeQidByType(queueTypes::kResearch))->key) == toInt(kTools));
}

TEST_CASE("who is in no alliance is led to one from the speed-ups") {
    const FarmTime time(7200);
    Game game(farmCity());
    REQUIRE(buildings().startUpFunBuild(kFarm));
    game.wait(1.2);
    openPanel(AcceleratePropsView::create(AcceleratePropsView::kBuilding, kFarm, kFirstBuilder));
    game.play("wait .7; tap m_buyBtn; wait 1");
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 2);
}

TEST_CASE("the troops' board leads to the troops") {
    Game game({.level = 12});
    const Vec2 board = DozizedoScene::shown()->anchor("m_showSolderNode")->getPosition();
    DozizedoScene::shown()->onMoveToPos(board.x, board.y + 60, kMoveCentre, 0, 1, true);
    game.play("wait 1; tap 320,568; until TroopsView 1");
}

TEST_CASE("land that is too dear leads to resource items") {
    Game game({.level = 12});
    data().resourceInfo.wood = 5;
    game.play("open TileOpenView; wait 1; tap m_btn; until UseResToolView 1; key back; until TileOpenView 1");
}

TEST_CASE("a skill's harvest is seen over the mines, and the idle workshop leads to its materials") {
    Game game({.level = 12});
    game.play("server learn 615400 5; login; wait 2; open UseSkillPopUpView; wait 1; tap m_tab3; wait .5; tap skill615400; wait .7");
    const int fuel = data().resourceInfo.wood;
    game.play("tap m_useBtn; until HarvestSkillAni 5; wait 6");
    CHECK(data().resourceInfo.wood > fuel + 100000);
    CHECK(std::abs(data().resourceInfo.wood - server::amountOf(game.player(), 0)) <= 10);  // each mine is rounded
    DozizedoScene::shown()->lookAt(buildings().getMaxLvBuildByType(buildingTypes::kArmory), kMoveCentre);
    game.play("wait 1; tap MakeItemTip; wait 1");
    CHECK(PopupViewController::getInstance()->getCurrentPopupView());
}

TEST_CASE("what a skill brings counts once, though the line drops on the way to the city") {
    Game game({.level = 12});
    game.play("server learn 615400 5; server learn 612100 1; login; wait 2");
    for (const char* tapSkill : {"tap m_tab3; wait .5; tap skill615400", "tap m_tab4; wait .5; tap skill612100"}) {
        goToWorld();
        game.play(fmt::format("wait 4; open UseSkillPopUpView; wait 1; {}; wait .7; tap m_useBtn; wait .2", tapSkill));
        game.reconnect();
        game.play("wait 6");
        CHECK(DozizedoScene::shown());
        CHECK(std::abs(data().resourceInfo.wood - server::amountOf(game.player(), 0)) <= 10);
        int traps = 0;
        for (auto& [id, trap] : troopState().fortMap) traps += trap.free;
        CHECK(traps == server::sizeOf(server::trapsOf(game.player())));
    }
}

TEST_CASE("a new level's news waits for the window that bought it, and explains itself") {
    Game game({.level = 7, .prepare = [](server::Player& player) { player.section("user").set("gold", 900000); }});
    game.play("tap 400000000; until FunBuildBtnsView; wait 1; tap m_btn1; until m_instantBtn; wait 1; tap m_instantBtn; wait 1");
    for (int questions = 0; questions < 3 && game.find("YesNoDialog"); ++questions) game.play("tap m_btnOk; wait 1");
    REQUIRE(buildings().getMainCityLv() == 8);
    if (game.find("m_instantBtn")) {
        CHECK_FALSE(game.find("FortUpReward"));
        game.play("close");
    }
    game.play("until FortUpReward 5; wait .7");
    const auto top = [] { return PopupViewController::getInstance()->getCurrentPopupView(); };
    for (; classOf(top()) != "FortUpReward"; game.wait(.5)) top()->closeSelf();  // a wish for stars may lie over it
    game.play("tap FortUpRewardItem; wait .5");
    CHECK(game.find("_infoNode"));
    game.play("tap 620,60; wait .5");  // beside the window
    REQUIRE(game.find("FortUpReward"));
    CHECK_FALSE(game.find("_infoNode"));

    game.play("close; wait 1");
    server::placeBuilding(game.player(), buildingTypes::kHeadquarters, 0, 9, 0);  // while he is away
    game.logInAgain();
    game.play("until FortUpReward 5");
}

// The button in the overview's row of that name.
static void press(Game& game, const std::string& row, const char* name = "m_moreBtn") {
    for (Node* label : findNodes(row)) {
        Node* button = label->getParent() ? label->getParent()->getChildByName(name) : nullptr;
        if (!button || !isOnScreen(button)) continue;
        game.tapOn(button);
        return game.wait(1.5);
    }
    FAIL(row);
}

TEST_CASE("the overview's times are those of the jobs, and each button leads to its place") {
    constexpr const char *kOpen = "tap m_openBtn; wait 1", *kFurther = "; drag 300,380 300,640 1.5; wait 1";
    const FarmTime time(7200);
    Game::Start start = farmCity(foundWolves);
    start.level = 12;
    Game game(start);
    game.play("server science 700100 9; server units 107000 2000; server station field");
    REQUIRE(!game.as(game.player(), "science.research", R"({"itemId": "700100"})").has("errorCode"));
    game.logInAgain();
    upgrade(game);
    game.play(std::string("wait 1; ") + kOpen);
    const auto shows = [&](int seconds) { return game.find(CC_SECTOA(seconds)) || game.find(CC_SECTOA(seconds + 1)); };
    CHECK(shows(secondsLeft(kFirstBuilder)));
    CHECK(shows(secondsLeft(queues().getMinTimeQidByType(queueTypes::ofBuilding(buildingTypes::kInstitute)))));
    press(game, lang("83000226"));  // the first builder's
    CHECK((game.find("AcceleratePropsView") && !game.find("OverviewPopCell")));

    game.play(std::string("key back; wait 1; ") + kOpen + kFurther);
    const auto march = std::ranges::find_if(queueState().queueMap, [](auto& queue) { return queue.second.isShowProgress(); });
    REQUIRE(march != queueState().queueMap.end());
    CHECK(shows(progressOfMarch(march->first).secondsLeft));
    game.play(std::string("wait .1") + kFurther + kFurther + kFurther);
    press(game, lang("133130"));
    CHECK((game.find("AllianceScienceView") && !game.find("OverviewPopCell")));
    game.play(std::string("close; wait 1; ") + kOpen + kFurther + kFurther + kFurther + kFurther);
    press(game, lang("102319"));  // the well's
    CHECK_FALSE(game.find("OverviewPopCell"));
}

TEST_CASE("Build in the overview leads to a site where that building may stand, and proposes it") {
    Game game({.prepare = [](server::Player& lord) { server::placeBuilding(lord, buildingTypes::kHeadquarters, 0, 2, 0); }});
    game.play("tap m_openBtn; wait 1");
    press(game, lang("102020"), "m_openBtn");
    CHECK(quests().buildingToChoose == buildingTypes::kInfantryBarracks);
    constexpr int kItsSite = 10;
    const DozizedoScene& city = *DozizedoScene::shown();
    CHECK(city.getBuildNodeByPos(kItsSite)->centre().distance(city.getHand()->getPosition()) < 150);
}

TEST_CASE("in a young city the overview names the levels that its places need") {
    Game game({.level = 3});
    game.play("tap m_openBtn; wait 1; drag 300,380 300,720 .2; wait 1; drag 300,380 300,720 .2; wait 1");
    std::string words = lang("102299", "#");
    words.resize(words.find('#'));
    CHECK(game.find(words));
    game.play("wait 12");
    CHECK(!game.find("questHand"));  // it would lie over the list
    game.play("key back; wait 1");
    CHECK((!game.find("OverviewPopCell") && !game.find("QuitGameView")));
}

TEST_CASE("the locked builder leads to the month card, which brings him") {
    Buyer game;
    queue(kSecondBuilder).endTime = 1;  // his rent is over
    game.play("tap m_openBtn; wait 1");
    press(game, lang("83000227"), "m_openBtn");
    game.play("until MonthCardMainView 2; wait 1; tap m_costBtn; wait 3");
    CHECK(queue(kSecondBuilder).endTime > data().getWorldTime());
}

TEST_CASE("without a month card the overview's locked builder is hired for gold") {
    Game game({.level = 12});
    data().monthlyCardSwitch = false;
    queue(kSecondBuilder).endTime = 1;
    const int before = gold();
    game.play("tap m_openBtn; wait 1");
    press(game, lang("83000227"), "m_openBtn");
    game.play("tap m_btnUseDiamond; wait 1");
    CHECK(gold() == before - 250);
    CHECK(queue(kSecondBuilder).endTime > data().getWorldTime());
}

TEST_CASE("missiles are made faster by their own items") {
    Game game({.level = 22});
    game.play("open QJMissileListLayer; wait .5; tap m_actBtn; wait 1");
    const QueueInfo* job = QJMissileController::working();
    REQUIRE(job);
    const int left = secondsLeft(job->qid), qid = job->qid;
    openPanel(
        AcceleratePropsView::create(AcceleratePropsView::kMissiles, buildings().getMaxLvBuildByType(buildingTypes::kMissileSilo), qid));
    game.play("wait .7; tap m_useBtn; wait .5; key back; wait 1");
    CHECK(game.sent("queue.ccd.m").size() == 1);
    CHECK(secondsLeft(qid) < left - 60);
    game.logInAgain();
    const QueueInfo* after = QJMissileController::working();
    CHECK((!after || after->finishTime - data().getWorldTime() < left - 60));
}

TEST_CASE("what soldiers eat and what the commander has learned stand in the city's production") {
    Game game({.level = 12});
    game.play("server learn 610007 5; login; wait 1; open MainCityView; wait 1");
    const auto figure = [&](const char* label) { return toInt(CCCommonUtils::replaceString(game.text(label), ",", "")); };
    const int eaten = figure("m_info4Label");
    CHECK(eaten > 0);
    game.play("tap m_moreBtn; until MainCityMoreView 2; wait .5");  // Alloy
    CHECK(game.text("m_msg2Label3") != "0/h");
    game.play("close; server units 107000 50000; login; wait 1; open MainCityView; wait 1");
    CHECK(figure("m_info4Label") > eaten);
}
