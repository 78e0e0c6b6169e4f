#include "Ext/CCSafeNotificationCenter.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "engine/base/clock.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/FunBuild.h"
#include "server/city/city.h"
#include "tests/game.h"
#include "tests/test.h"

static DozizedoScene& city() {
    REQUIRE(DozizedoScene::shown());
    return *DozizedoScene::shown();
}

static void goTo(Game& game, int scene) {
    SceneController::getInstance()->gotoScene(scene);
    game.skip(4);
    REQUIRE(SceneController::getInstance()->currentSceneId == scene);
}

TEST_CASE("city: every site has an actor; buildings that have no site are left out") {
    Game game({.level = 8, .prepare = [](server::Player& player) {
                   for (int site : {82, 99, 120}) server::placeBuilding(player, buildingTypes::kFarm, site, 1, 0);
                   server::placeBuilding(player, 499000, 30, 1, 0);
                   Dictionary* twin = Dictionary::create();
                   twin->set("itemId", buildingTypes::kSteelMill);
                   twin->set("pos", 33);
                   twin->set("level", 1);
                   twin->set("uuid", "twin");
                   player.list("building").addObject(twin);
                   player.list("building").addObject(Dictionary::create());
               }});
    CHECK(city().actors().size() == 82);
    CHECK(city().getBuildNodeByPos(0)->getBuildId() == 400000000);
    CHECK(city().getBuildNodeByPos(30)->isSite());
    CHECK(!city().getBuildNodeByPos(33)->isSite());
    CHECK(city().getFunBuildByBuild(401000012)->depth() > city().getFunBuildByBuild(400000000)->depth());
    CHECK(city().getFunBuildByBuild(403000006)->depth() < city().getFunBuildByBuild(400000000)->depth());
}

TEST_CASE("city: no drag or pinch shows what lies outside the map") {
    for (const char* screen : {"640x852", "640x1494"}) {
        Game game({.screen = screen});
        CHECK(city().getTouchLayerScale() == 0.5f);
        for (const char* gesture : {"drag 60,250 600,600 .1", "drag 600,600 60,250 .1", "pinch 320,420 .2 .3", "pinch 320,420 5 .3"}) {
            INFO(screen, " ", gesture);
            for (int i = 0; i < 3; ++i) {
                game.play(gesture);
                for (int frame = 0; frame < 20; ++frame) {
                    game.wait(0.1);
                    const Vec2 low = city().getPosOfScreenPos({}), high = city().getPosOfScreenPos(Director::getInstance()->getWinSize());
                    REQUIRE((low.x > -1 && low.y > -1 && high.x < 4699 && high.y < 3799));
                }
            }
        }
        CHECK(city().getTouchLayerScale() == doctest::Approx(1.2));
    }
}

TEST_CASE("city: camera moves and their lock") {
    Game game;
    city().onMoveToPos(1000, 800, kMoveCentre, 0, 0.5f, false);
    CHECK(city().getTouchLayer()->getPosition() == Vec2(-180, 168));

    city().onMoveToPos(2000, 2000, kMoveCentre, 0.5f, 1, true);
    city().onMoveToPos(3000, 3000, kMoveCentre, 0.5f, 1, true);  // dropped
    game.wait(0.7);
    CHECK(city().onGetSceenPt(2000, 2000).distance({320, 568}) < 1);
    CHECK(city().isCanMove());

    for (bool locked : {false, true}) {
        city().setUnMoveScence(locked);
        city().onMoveToPos(2500, 2500, kMoveKeepScale, 0.5f, 0, true, true);
        CHECK(!city().isCanMove());
        game.wait(0.7);
        CHECK(city().isCanMove() == !locked);
    }

    city().setUnMoveScence(false);
    postNotification("msg_main_scence_savePos");
    city().onMoveToBuildAndOpen(33, kMoveAboveMenu, 0.25f, true);
    game.wait(0.5);
    CHECK(city().getTouchLayerScale() == doctest::Approx(1.3));
    postNotification("msg_main_scence_goback");
    game.wait(0.5);
    CHECK(city().onGetSceenPt(2500, 2500).distance({320, 568}) < 1);
    CHECK(city().getTouchLayerScale() == 1);
}

TEST_CASE("city: free sites") {
    Game game;
    CHECK(city().getCheBuildTileId() == 8);
    CHECK(city().findCanBuildTile(52, "") == 52);  // asked for, though its land is shut
    CHECK(city().findCanBuildTile(33, "415000") == 17);
    CHECK(city().findCanBuildTile(33, "423000") == 10);
    CHECK(city().findCanBuildTile(0, "462000") == 60);
    CHECK(city().findCanBuildTile(33, "400000") == -1);
    CHECK(city().findCanBuildTile(82, "") == -1);
    for (auto [site, found] : {std::pair(14, 14), {8, -1}, {30, -1}, {52, -1}, {0, -1}})
        CHECK(city().findCanBuildTileInInnerCity(site) == found);
}

TEST_CASE("city: the actors follow what the server says is true") {
    Game game;
    server::placeBuilding(game.player(), buildingTypes::kOilWell, 33, 2, game.now());
    server::placeBuilding(game.player(), buildingTypes::kFarm, 20, 1, game.now());
    game.play("background; wait 20; foreground; wait 2");
    CHECK(city().getBuildNodeByPos(20)->getBuildId() == 415000020);
    CHECK(city().getBuildNodeByPos(33)->getBuildId() == 413000033);
}

TEST_CASE("city: to the island and back tells the server each time, and leaves nothing behind") {
    Game game({.level = 22});
    const size_t versions = game.sent("user.xml.ver.set").size(), entries = game.sent("towerdefense.inPage").size();
    CHECK(versions == 1);
    CHECK(entries == 1);
    auto there = [&] {
        goTo(game, 13);
        CHECK(DozizedoBaseScene::shown()->actors().size() == 20);
        CHECK(DozizedoBaseScene::shown()->hasActor(467000106));
        goTo(game, 1);
    };
    auto census = [&] {
        game.forgetSent();
        return std::array{liveObjects::count(),
                          CCSafeNotificationCenter::getInstance()->observerCount(),
                          Scheduler::getInstance().timerCount(),
                          size_t(ResourceUsedController::getInstance()->countOf("Dozizedo/Dozizedo_22.plist"))};
    };
    there();
    CHECK(game.sent("user.xml.ver.set").size() == 1);
    CHECK(game.sent("towerdefense.inPage").size() == 2);
    CHECK(game.sent("towerdefense.outPage").size() == 1);
    const auto before = census();
    for (int i = 0; i < 50; ++i) there();
    const auto after = census();
    for (size_t i = 0; i < after.size(); ++i)
        CHECK_MESSAGE(after[i] < before[i] + 50, i);  // the weather differs; a leak grows with each trip
}

TEST_CASE("city: a player who leaves before the pictures are there leaves nothing to be built") {
    Game game;
    goTo(game, 13);
    SceneController* scenes = SceneController::getInstance();
    scenes->doLastSceneClear(kCityScene);
    scenes->doSceneInit({kCityScene}, false, true);
    const CCSafeObject<DozizedoScene> left = &city();
    scenes->doLastSceneClear(kIslandScene);
    scenes->doSceneInit({kIslandScene}, false, true);
    game.wait(2);
    CHECK(left->actors().empty());
}

TEST_CASE("city: more buildings take no more draw calls") {
    auto calls = [](int farms) {
        Game game({.prepare = [farms](server::Player& player) {
            for (int i = 0; i < farms; ++i)
                server::placeBuilding(player,
                                      i % 2   ? buildingTypes::kSteelMill
                                      : i % 4 ? buildingTypes::kFarm
                                              : buildingTypes::kHospital,
                                      17 + i,
                                      1,
                                      gameClock::wall());
        }});
        city().onMoveToPos(3400, 1550, kMoveCentre, 0, 0.5f, true);
        for (auto& child : city().getTouchLayer()->getChildren())
            child->setVisible(child == city().getBatchNode() || child == city().getPlateNode());
        for (auto& child : city().getChildren()) child->setVisible(child == city().getTouchLayer());
        game.find("UIComponent")->setVisible(false);
        game.wait(0.05);
        return static_cast<RecorderBackend*>(Director::getInstance()->getBackend())->drawCalls();
    };
    const int few = calls(4);
    CHECK(few < 25);  // with the special buildings around
    CHECK(calls(15) <= few);
}
