// City, HUD and windows together, by a player's taps.
#include "tests/cityPlay.h"
#include "Ext/shorthands.h"
#include "controller/core/SceneController.h"
#include "desktop/screen_names.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/FunBuild.h"
#include "server/city/city.h"
#include "tests/test.h"
#include "view/hud/UIComponent.h"

namespace {
size_t flyingIcons() { return UIComponent::getInstance()->m_flyLayer->getChildrenCount(); }
std::string foodInHud() { return textOf(UIComponent::getInstance()->findByName("m_food")); }
std::pair<int, int> foodAndWood() { return {data().resourceInfo.food, data().resourceInfo.wood}; }
}

TEST_CASE("a cancelled upgrade gives all back, and it flies only while the city is shown") {
    const FarmTime slow(3600);
    Game game(farmCity());
    const auto before = foodAndWood();
    upgrade(game);
    REQUIRE(foodAndWood() != before);

    SUBCASE("in the city") {
        DozizedoBaseScene::shown()->onMoveToBuildAndOpen(kFarm, kMoveAndOpen, 0.1f, true);
        game.play("wait 1; tap m_btn2; wait 1; tap Cancel upgrade; wait 1; tap OK; wait 1");
        REQUIRE(flyingIcons() == 0);
        game.play("tap OK; wait .3");
        CHECK(flyingIcons() >= 2);
    }
    SUBCASE("on the island") {
        SceneController::getInstance()->gotoScene(kIslandScene);
        game.wait(5);
        REQUIRE(!DozizedoScene::shown());
        queues().startCancelQueue(kFirstBuilder);
        game.wait(0.3);
        CHECK(flyingIcons() == 0);
        goToCity();
    }
    game.wait(5);
    CHECK(flyingIcons() == 0);
    CHECK(foodAndWood() == before);
    CHECK(building(kFarm).level == 5);
    CHECK(building(kFarm).state == buildingState::idle);
}

TEST_CASE("a full farm is emptied into the HUD's figure") {
    constexpr int kNewFarm = 415000034;
    Game game(
        {.prepare = [](server::Player& player) { server::placeBuilding(player, buildingTypes::kFarm, 34, 1, 1); }});  // untouched for ages
    REQUIRE(foodInHud() == "20.0K");
    REQUIRE(buildings().getOutPut(kNewFarm) == 7000);
    game.play(fmt::format("tap {}; wait .3", kNewFarm));
    CHECK(flyingIcons() > 0);
    game.wait(5);
    CHECK(foodInHud() == "27.0K");
    CHECK(buildings().getOutPut(kNewFarm) < 5);
}

TEST_CASE("what is done while another scene is shown counts at once") {
    const FarmTime quick(20);
    Game game(farmCity());
    upgrade(game);
    SceneController::getInstance()->gotoScene(kIslandScene);
    game.skip(25);
    REQUIRE(!DozizedoScene::shown());
    CHECK(buildings().getFunbuildById(kFarm)->level == 6);
    CHECK(game.sent("queue.finish").size() == 1);
}

TEST_CASE("the site stays in sight above the window that builds on it") {
    for (const char* screen : {"640x852", "640x1136", "640x1494"}) {
        INFO(screen);
        Game game({.screen = screen});
        game.play("tap site34; until BuildListView 2; wait 1; tap m_upBtn; until BuildUpgradeView 2; wait 1");
        DozizedoBaseScene& city = *DozizedoBaseScene::shown();
        const Vec2 site = city.actorOf(34)->centre();
        CHECK(city.onGetSceenPt(site.x, site.y).y > rectangleOf(game.find("CenterNode")).getMaxY() + 80);
    }
}

TEST_CASE("two buildings of the inner city swap, though each was built on a site of its own") {
    Game game({.level = 8});
    buildings().OpenMoveBuild();
    game.play("wait 1; tap 404000007; wait 1; tap 423000010; until MoveBuildView 2; wait .5; tap m_okBtn; wait 2");
    CHECK(!buildings().isMoveMode());
    game.logInAgain();
    CHECK(buildings().getFunbuildById(404000010));
    CHECK(buildings().getFunbuildById(423000007));
}

TEST_CASE("a building moves to no empty site that is kept for another") {
    Game game;
    buildings().OpenMoveBuild();
    game.play("wait 1; tap 404000007; wait .5; tap site12; wait .5");
    CHECK(buildings().getMovePositions() == std::vector{7});
}

TEST_CASE("the back key ends the moving of buildings before it asks to quit") {
    Game game({.level = 7});
    buildings().OpenMoveBuild();
    game.play("wait 1; key back; wait 1");
    CHECK(!buildings().isMoveMode());
    CHECK(!game.find("YesNoDialog"));
    game.play("key back; until QuitGameView 1");
}

TEST_CASE("the back key closes a ring first, and leads from the island to the city") {
    Game game({.level = 25});
    game.play("tap 400000000; until FunBuildBtnsView 1; wait 1; key back; wait 1");
    CHECK(!game.find("FunBuildBtnsView"));
    CHECK(!game.find("YesNoDialog"));
    game.play("tap 400000000; until m_btn2 1");
    SceneController::getInstance()->gotoScene(kIslandScene);
    game.play("until DozizedoSceneEx 2; wait 2; key back; until DozizedoScene 2");
}

TEST_CASE("the ring of a building at the screen's edge is seen whole, and the HUD covers none of it") {
    constexpr int kBarracks = 423000010;
    Game game({.level = 12, .screen = "640x852"});
    DozizedoBaseScene& city = *DozizedoBaseScene::shown();
    Node* banner = UIComponent::getInstance()->findByName("m_kuangnode");
    banner->setVisible(true);
    banner->setScale(1);
    banner->getParent()->setPosition({-250, 5});
    const std::vector<Rect> taken = UIComponent::getInstance()->coveredPlaces();
    for (const auto& [building, buttons] : {std::pair(kFarm, 3), {kBarracks, 4}}) {
        const Vec2 foot = city.getFunBuildByBuild(building)->foot();
        for (const Vec2 place : {Vec2(40, 500), Vec2(600, 500), Vec2(400, 560), Vec2(320, 140)}) {
            city.onMoveToPosDir(foot.x, foot.y, place.x, place.y, 0, false);
            city.onShowBuildBtnsView(building);
            game.wait(0.5);
            for (int button = 1; button <= buttons; ++button) {
                INFO(building, " at ", place.x, ",", place.y, ", button ", button);
                const Node* node = game.find(fmt::format("m_btn{}", button));
                REQUIRE(node);
                const Rect box = boxInWindow(*node);
                CHECK(box.intersection({{}, window()}) == box);
                for (const Rect& each : taken) CHECK_FALSE(box.intersectsRect(each));
            }
        }
    }
}

TEST_CASE("a ring doesn't give way to the gain that has just flown over it") {
    Game game({.level = 24});
    UIComponent::getInstance()->showFlyCBView(0, 100);
    DozizedoBaseScene::shown()->onMoveToBuildAndOpen(423000010, kMoveCentre, 0.1f, true);
    game.play("wait 3; tap 423000010; wait 1");
    const Rect box = boxInWindow(*game.find("m_btnhero"));
    CHECK(box.intersection({{}, window()}) == box);
}
