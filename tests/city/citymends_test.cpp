// What a player once met in the city, by the steps that showed it.
#include "tests/test.h"
#include "Ext/utils/textUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "scene/cropscene/DozizedoScene.h"
#include "tests/game.h"

TEST_CASE("a screen of any shape shows the game as some phone would") {
    Game game;
    for (auto [screen, height] : {std::pair{"1366x768", 852.f}, {"300x1000", 1494.f}, {"640x1136", 1136.f}}) {
        game.play(std::string("screen ") + screen + "; wait 1");
        CHECK(Director::getInstance()->getWinSize().height == doctest::Approx(height).epsilon(0.002));
    }
}

TEST_CASE("zooming out ends at the first view") {
    Game game;
    auto* city = dynamic_cast<DozizedoScene*>(game.find("DozizedoScene"));
    REQUIRE(city);
    const float first = city->getTouchLayerScale();
    game.play("pinch 320,500 0.5 0.3; wait 2");
    CHECK(city->getTouchLayerScale() == doctest::Approx(first));
    game.play("pinch 320,500 2 0.3; wait 2; pinch 320,500 0.3 0.3; wait 2");
    CHECK(city->getTouchLayerScale() == doctest::Approx(first));
}

TEST_CASE("an upgrade that the server never answers is taken back with a word") {
    Game game({.level = 6});
    game.answer("build.upgrade", nullptr);
    game.play("tap 400000000; until FunBuildBtnsView; wait 1; tap m_btn1; until m_upBtn; wait 1; tap m_upBtn; wait 1");
    REQUIRE(game.sent("build.upgrade").size() == 1);
    game.skip(28);
    game.play("until FlyHint 10");
    CHECK(game.play("tree").find(lang("E100048").substr(0, 15)) != std::string::npos);
}

TEST_CASE("the colonel speaks only of buildings that stand") {
    Game game;
    REQUIRE(FunBuildController::getInstance()->getBuildNumByType(buildingTypes::kInstitute) == 0);
    for (int i = 0; i < 200; ++i) REQUIRE(FunBuildController::getInstance()->getTalkTips().find("Institute") == std::string::npos);
}
