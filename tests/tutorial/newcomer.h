#pragma once
// A player whom the tutorial leads from his first moment on.
#include "Ext/shorthands.h"
#include "controller/core/SceneController.h"
#include "records/data.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/tutorial/GuideController.h"

inline const std::string& step() { return guide().step(); }

struct Newcomer : Game {
    explicit Newcomer(const Start& start = {}) : Game(start) {
        const std::string uid = data().playerInfo->uid;  // every test's player has the same, on one device
        for (const char* key : {"firstTimeEnterGuideWorld", "finishedGuide"}) settings().setBoolForKey(uid + key, false);
        settings().setStringForKey(uid + "guideStep", "");
    }
    void begin() {
        play("server guide on; login; wait 1");
        REQUIRE(SceneController::getInstance()->currentSceneId == 15);
    }
    void goToCity() {  // past the comic, the helicopter and the battle that is only a show
        play("tap m_continueArea; wait 6; guide follow; wait 6");
        for (int i = 0; i < 20 && SceneController::getInstance()->currentSceneId != 1; ++i) play("guide follow; wait 1");
        REQUIRE(SceneController::getInstance()->currentSceneId == 1);
    }
    void follow(const char* until) {
        for (int i = 0; i < 60 && step() != until && (guide().isInTutorial() || GuideController::needGuide()); ++i)
            play("guide follow; wait .3");
        CHECK(step() == until);
    }
};
