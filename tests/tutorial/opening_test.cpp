// New players are led from the comic to their first reward, whatever happens on the way.
#include "controller/city/FunBuildController.h"
#include "newcomer.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "server/city/city.h"
#include "tests/logged.h"
#include "view/tutorial/guideTips.h"

TEST_CASE("from the comic to the first reward by what each step asks") {
    constexpr double kLongest = 5 * 60;
    Newcomer game;
    game.begin();
    const double birth = game.now();
    game.goToCity();
    game.wait(2);
    CHECK(step().starts_with("500001"));
    game.follow("60301070");
    const int food = data().resourceInfo.food;
    game.play("guide follow; wait 12");  // zombies fall meanwhile
    CHECK(data().resourceInfo.food > food + 1000);
    game.follow("6080100");
    game.play("guide follow; wait 2");
    CHECK(game.now() - birth < kLongest);
    CHECK((step().empty() || step() == "70999990" || step() == "71000000"));  // the first quest brings the first lesson
    CHECK(!GuideController::needGuide());
    CHECK(DozizedoScene::shown()->part<CitySpecials>().find(specialIds::kMerchant)->isBuildVisible());
    CHECK(buildings().getBuildNumByType(buildingTypes::kFarm) == 2);
    CHECK(settings().getStringForKey("hideQuestGuide").empty());
    game.logInAgain();
    CHECK(SceneController::getInstance()->currentSceneId == kCityScene);
    CHECK(!guide().isInTutorial());
}

TEST_CASE("the first battle's lesson opens the list of its post, also if that was open before") {
    Newcomer game;
    game.begin();
    game.play("tap m_continueArea; wait 6; guide follow; until TDDozizedoScene 9; wait 1; tap place1; until TDUnlockNewCardView 4; wait 1");
    game.play("tap m_card; wait 1.5");
    game.follow("8504030");
    CHECK(game.find("m_menuNode"));
}

TEST_CASE("cut off in the middle, the opening goes on from its last scene; nothing is built twice") {
    Newcomer game;
    game.begin();
    game.goToCity();
    game.play("wait 1; guide 60301000");
    game.follow("60301040");
    game.play("login; wait 3");
    CHECK(step() == "60301000");
    game.follow("60301050");
    game.play("login; wait 3");
    game.follow("60800100");  // the ground is taken: this scene can't be done again, and the next one comes
    CHECK(buildings().getBuildNumByType(buildingTypes::kFarm) == 2);
}

TEST_CASE("a step that can't be done locks nobody in") {
    Newcomer game;
    game.begin();
    game.goToCity();
    game.play("wait 1; guide 15010060");
    guide().setGuide("6077020");  // at the Institute, while there is none
    game.wait(12);
    CHECK(step() != "6077020");
    for (int i = 0; i < 100 && !guide().isInTutorial(); ++i) game.wait(0.5);
    CHECK(guide().isInTutorial());  // the opening goes on by itself
}

TEST_CASE("the opening waits for whoever reads, and the back key doesn't cut its battle off") {
    Newcomer game;
    game.goOnWith("15010040");
    game.follow("15010070");
    game.play("until m_textLabel 20; wait 50");
    CHECK(step() == "15010070");
    game.play("tap m_textLabel; wait 1");
    CHECK(step() != "15010070");
    guide().setGuide("50000130");
    game.play("wait 4; key back; wait .5");
    CHECK(!topWindow());
}

TEST_CASE("saved at a step that no longer exists, the opening begins anew") {
    Newcomer game;
    const std::string uid = data().playerInfo->uid;
    settings().setBoolForKey(uid + "firstTimeEnterGuideWorld", true);
    settings().setStringForKey(uid + "guideStep", "12345");
    Logged log(LogLevel::warn);
    game.play("server guide on; login; wait 1");
    CHECK(step().starts_with("500001"));
    CHECK(std::ranges::any_of(log.take(), [](auto& line) { return line.find("12345 no longer exists") != line.npos; }));
}

TEST_CASE("a grown city is left alone, and gets tips") {
    Game game({.level = 12});
    CHECK(!GuideController::needGuide());
    game.play("wait 5");
    CHECK(!guide().isInTutorial());
    const int stage = guideTips::currentStage();
    CHECK(stage > 0);
    CHECK(openGuideTip(stage));
    CHECK(!openGuideTip(99));
}
