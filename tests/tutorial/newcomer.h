#pragma once
// A player whom the tutorial leads from his first moment on.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "controller/core/SceneController.h"
#include "desktop/screen_names.h"
#include "records/data.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuild.h"
#include "tests/game.h"
#include "tests/sameLord.h"
#include "tests/test.h"
#include "view/tutorial/GuideController.h"

inline const std::string& step() { return guide().step(); }
inline bool isBeingLed() { return guide().isInTutorial() || GuideController::needGuide(); }
inline PopupBaseView* topWindow() { return PopupViewController::getInstance()->getCurrentPopupView(); }

// Every test's player has the same id, on one device.
inline void forgetLessons() { settings().deleteValueForKey(data().playerInfo->uid + "hadLessons"); }

// A lord who has the opening behind him, and is led on.
inline void leadOn(Game& game) {
    forgetLessons();
    game.play("server guide on");
    game.player().section("towerdefense").set("isNewState", false);
    game.play("login; close; wait 1");
}

// With a finger, wherever the last step has left the camera: it may hold it no more.
inline void dragToHeadquarters(Game& game) {
    constexpr float kFar = 200, kNear = 60;
    const Vec2 middle(320, 568);
    for (int drags = 0; drags < 12; ++drags) {
        if (topWindow()) game.play("close; wait .5");  // a defence that ended only now tells its result
        const DozizedoScene& city = *DozizedoScene::shown();
        const Vec2 way = middle - city.getTopLayer()->convertToWorldSpace(city.getFunBuildByBuild(buildingIds::kHeadquarters)->centre());
        if (way.length() <= kNear) return;
        const Vec2 to = middle + Vec2(std::clamp(way.x, -kFar, kFar), std::clamp(way.y, -kFar, kFar));
        game.play(fmt::format("drag {:.0f},{:.0f} {:.0f},{:.0f} .5; wait .5", middle.x, middle.y, to.x, to.y));
    }
    FAIL_CHECK("the map can't be dragged");
}

// Nothing of a step is left: the client agrees with the server, and a building can be tapped.
inline void checkFreeCity(Game& game) {
    CHECK(step().empty());
    CHECK(!GuideController::needGuide());
    CHECK(settings().getStringForKey("hideQuestGuide").empty());
    CHECK(!game.find("WaitInterface"));
    checkSameStock(game);
    for (int i = 0; i < 8 && topWindow(); ++i) game.play("close; wait .5");
    game.wait(1);
    guide().setGuide("");  // a lesson may have waited for the windows
    CHECK(findNodes("ZombieManager").size() == 1);
    dragToHeadquarters(game);
    game.play("tap 400000000; wait 1");
    CHECK(game.find("m_btn1"));
}

struct Newcomer : Game {
    explicit Newcomer(const Start& start = {}) : Game(start) {
        forgetLessons();
        const std::string uid = data().playerInfo->uid;
        settings().setIntegerForKey("world_btn_touch_times", 0);
        for (const char* key : {"firstTimeEnterGuideWorld", "finishedGuide", "hasReadDefenceTip"})
            settings().setBoolForKey(uid + key, false);
        settings().setStringForKey(uid + "guideStep", "");
    }
    void begin() {
        play("server guide on; login; wait 1");
        REQUIRE(SceneController::getInstance()->currentSceneId == kComicScene);
    }
    void goOnWith(const char* scene) {  // as if he had come so far
        const std::string uid = data().playerInfo->uid;
        settings().setBoolForKey(uid + "firstTimeEnterGuideWorld", true);
        settings().setStringForKey(uid + "guideStep", scene);
        settings().setStringForKey("onFixWatchTower", "watchTowerUnFixed");
        play("server guide on; login; wait 1");
        REQUIRE(step().starts_with(std::string(scene).substr(0, 6)));
    }
    void goToCity() {  // past the comic, the helicopter and the battle that is only a show
        play("tap m_continueArea; wait 6; guide follow; wait 6");
        for (int i = 0; i < 20 && SceneController::getInstance()->currentSceneId != kCityScene; ++i) play("guide follow; wait 1");
        REQUIRE(SceneController::getInstance()->currentSceneId == kCityScene);
    }
    void follow(const char* until) {
        for (int i = 0; i < 60 && step() != until && isBeingLed(); ++i) play("guide follow; wait .3");
        CHECK(step() == until);
    }
};
