#include "Ext/GUI/PopupViewController.h"
#include "controller/city/FunBuildController.h"
#include "engine/scene/director.h"
#include "tests/game.h"
#include "tests/test.h"

static std::string shape() {
    const Size window = Director::getInstance()->getWinSize();
    return fmt::format("{}x{}", window.width, window.height);
}

TEST_CASE("another size of the window scales what runs, and lays it out anew only when nothing is lost by it") {
    Game game({.level = 6, .screen = "640x1136"});
    const Node* city = game.find("DozizedoScene");
    game.play("screen 320x568");
    CHECK(shape() == "640x1136");
    CHECK(game.find("DozizedoScene") == city);

    game.play("tap m_settingsBtn; until SettingPopUpView 3; wait 0.6");
    const Node* window = game.find("SettingPopUpView");
    game.play("screen 900x1000; wait 1");  // bars beside it
    CHECK(shape() == "640x1136");
    CHECK(game.find("SettingPopUpView") == window);
    game.play("tap m_timeText; close; wait 1");
    CHECK(shape() == "640x852");
    CHECK(game.find("m_settingsBtn"));

    buildings().OpenMoveBuild();
    game.play("screen 640x1136; wait 1");
    CHECK(game.find("m_moveBuildLabel"));  // which says what to tap
    game.play("key back; wait 1; screen 640x852; wait 1");

    game.play("open BattleVictory; wait 1; screen 640x1136; wait 1");
    CHECK(shape() == "640x852");
}
