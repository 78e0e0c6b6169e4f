// The commander's own skills, used from the window that lists them all, and heroes who are prisoners.
#include "server/lord/commander.h"
#include "controller/heroes/QJHeroController.h"
#include "server/heroes/heroes.h"
#include "server/marches/march.h"
#include "server/wire.h"
#include "tests/test.h"
#include "tests/troops/troopsPlay.h"

TEST_CASE("every skill of the commander leaves the game and its server agreed, also when its window is closed at once") {
    constexpr const char* skills[] = {
        "601000", "602700", "602800", "605200", "612000", "612100", "615200", "615300", "615400", "625100", "625200", "650007"};
    bool closesAtOnce = false;
    for (const char* skill : skills) {
        INFO(skill);
        Game game({.level = 25, .prepare = [skill](server::Player& player) {
                       player.section("_skills").set(skill, 1);
                       server::addStamina(player, -60);
                   }});
        game.play("server wound 107003 60; wait 0.5; open UseSkillPopUpView; wait 0.8");
        game.play(fmt::format("tap skill{}; wait 0.5; tap m_useBtn", skill));
        if (closesAtOnce = !closesAtOnce; closesAtOnce) game.play("close");
        game.wait(4);
        CHECK(game.sent("skill.use").size() == 1);
        if (std::string(skill) != "615400") checkSameStock(game);  // each side rounds five hours of output for itself
        else
            for (int i = 0; i < 4; ++i) CHECK(std::abs(CCCommonUtils::getCurResourceByType(i) - server::amountOf(game.player(), i)) <= 1);
        checkSameCounts(game);
        CHECK(std::llround(player().getTotalPower()) == server::totalPowerOf(game.player()));
    }
}

TEST_CASE("a skill that isn't learned leads to its tree") {
    Game game({.level = 12});
    game.play("open UseSkillPopUpView; wait 0.8; tap m_tab2; wait 0.5; tap skill601000; wait 0.5; until " + lang("118005") +
              " 1; tap m_useBtn; wait 1");
    CHECK(game.sent("skill.use").empty());
    CHECK(!game.find("UseSkillPopUpView"));
}

TEST_CASE("a dead hero learns nothing, which is said once") {
    Game game({.level = 25});
    game.play(
        "server hero 240037 30 10 2; server hero state 240037 3; login; wait 3; open HeroListPopupView; wait 1; tap hero240037; wait 1; "
        "tap m_upLevelBtn; wait .5; tap m_useAllBtn; wait .5");
    CHECK(findNodes(lang("200606")).size() == 1);
    CHECK(game.sent("item.use").empty());
}

TEST_CASE("a prisoner's window shows his captor, and only his attributes") {
    Game game({.level = 12});
    server::setHeroPlace(
        game.player(),
        240030,
        server::kHeroCaptured,
        server::wireOf(
            {{"ownerUid", "77"}, {"ownerName", "Rex"}, {"ownerPoint", 5000}, {"captureTime", game.now() * 1000}, {"cdTime", 3600000}}));
    game.logInAgain();
    game.play("tap m_quest; wait 1; tap hero240030; until HeroPropertyView 2; wait 0.5");
    CHECK(game.text("m_leaderName") == "Rex");
    CHECK(game.text("m_timeTxt").starts_with("00:59:5"));
    game.play("tap m_upLevelBtn; until " + lang("200606") + " 1");
    CHECK(!game.find("HeroUpLevelView"));
    game.play("wait 3; tap chooseHeroRightBtn; wait 0.5; tap m_upLevelBtn; until HeroUpLevelView 1");
}
