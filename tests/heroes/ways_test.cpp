// Where a hero's windows and skills lead, and how others see him.
#include "controller/core/SceneController.h"
#include "controller/heroes/QJHeroController.h"
#include "server/heroes/heroes.h"
#include "server/stock.h"
#include "tests/world/map.h"
#include "view/heroes/heroes.h"
#include "view/hud/UIComponentView.h"

TEST_CASE("the sale's icon goes with the last hero on sale") {
    Game game({.level = 12});
    const auto isShown = [&] {
        auto* icons = dynamic_cast<UIComponentView*>(game.find("UIComponentView"));
        return icons && icons->findCell(2);
    };
    CHECK(isShown());
    game.play("server hero 240037; wait 1.5; close; wait .5");
    CHECK(isShown());
    game.loseAnswer("user.hero");
    game.play("tap m_quest; wait 1; tap hero240040; wait .5");
    game.reconnect();
    game.play("close; wait .5");
    CHECK(!isShown());
}

TEST_CASE("the older window uses EXP items from its list, and saves and resets a hero's own tree") {
    Game game({.level = 12, .prepare = [](server::Player& player) { player.section("_skills").set("600001", 2); }});
    server::addGold(game.player(), 100000);
    game.logInAgain();
    game.play("open HeroPopupView; until HeroPopupView 2; wait .5; tap hero240030; wait .5");
    game.play(
        "tap m_clickSkill; until SkillTreeView 2; wait .5; tap skill 600001; until SkillStudyView 1; wait .3; tap m_updateBtn; wait .4; "
        "key back; wait 1");
    const auto learned = [&] {
        const HeroInfo* hero = ownHero("240030");
        const GeneralSkillInfo* skill = hero ? hero->getSkill("50000", "600001") : nullptr;
        return skill ? skill->level : -1;
    };
    CHECK(learned() == 1);
    game.logInAgain();
    CHECK(learned() == 1);
    game.play(
        "open HeroPopupView; until HeroPopupView 2; wait .5; tap hero240030; wait .5; tap m_clickSkill; until SkillTreeView 2; wait .5; "
        "tap m_skillResetBtn; until YesNoDialog 1; wait .3");
    CHECK(OnMap::reads(lang("105447")));
    game.play("tap m_btnOk; wait 2");
    CHECK(learned() == 0);
    CHECK(game.player().section("_skills").getInt("600001") == 2);  // the lord's
    game.play("server hero state 240030 2; wait .3");
    constexpr const char* kStudy = R"({"type": "20", "heroId": "240030", "abilityId": "50000", "skill": {"600001": 1}})";
    CHECK(game.as(game.player(), "user.hero", kStudy).getString("errorCode") == "200606");  // a prisoner learns nothing
    game.play(
        "close; open HeroPopupView; until HeroPopupView 2; wait .5; tap hero240033; wait .5; tap m_pieceAdd; until UseExpView 2; wait .5; "
        "tap m_useBtn; wait 1");
    REQUIRE(game.find("ToolNumSelectView"));
    const int exp = ownHero("240033")->heroCurrentExp, left = server::itemCount(game.player(), itemIds::kFieldNotes);
    game.play("tap m_useBtn; wait 1.5");
    CHECK(!game.find("ToolNumSelectView"));
    const int used = left - server::itemCount(game.player(), itemIds::kFieldNotes);
    CHECK(used > 0);
    CHECK((ownHero("240033")->heroLevel > 3 || ownHero("240033")->heroCurrentExp == exp + 100 * used));
}

TEST_CASE("a skill for gathering ends on the map") {
    Game game({.level = 12});
    game.play(
        "server hero 240033 8 2; wait .5; open UseSkillPopUpView; wait .8; tap skill690006; wait .5; tap m_useBtn; until WorldMapView 8");
    CHECK(SceneController::getInstance()->currentSceneId == kWorldScene);
}

TEST_CASE("skills that exclude each other, or have nothing to do, say why") {
    const struct {
        const char *skill, *armed, *why;
    } cases[] = {{"602700", "605200", "105479"}, {"605200", "602700", "105480"}, {"625100", "", "118011"}, {"605300", "", "118012"}};
    for (auto& row : cases) {
        INFO(row.skill);
        Game game({.level = 25, .prepare = [&](server::Player& player) {
                       player.section("_skills").set(row.skill, 1);
                       if (*row.armed) player.section("_skills").set(row.armed, 1);
                   }});
        game.play("open UseSkillPopUpView; wait .8");
        if (*row.armed)
            game.play(
                fmt::format("tap skill{}; wait .5; tap m_useBtn; wait 2; close; wait .5; open UseSkillPopUpView; wait .8", row.armed));
        game.forgetSent();
        game.play(fmt::format("tap skill{}; until YesNoDialog 1; wait .3", row.skill));
        CHECK(OnMap::reads(lang(row.why)));
        CHECK(game.sent("skill.use").empty());
    }
}

TEST_CASE("another player's hero leads his army in his own figure") {
    OnMap game;
    server::Player& anna = game.neighbour("Anna", 303, 303);
    server::Player& rex = game.neighbour("Rex", 306, 300);
    for (server::Player* lord : {&anna, &rex}) lord->section("effectState").removeAllObjects();
    game.as(anna,
            "world.march",
            fmt::format(R"({{"point": {}, "type": 0, "heroId": 240034, "hasLeader": 1, "soldiers": {{"107000": 50}}}})", tileAt(306, 300)));
    REQUIRE(server::marchesOf(anna.uid).size() == 1);
    game.refresh();
    game.wait(1);
    REQUIRE(world().marches.size() == 1);
    CHECK(world().marches.begin()->second.heroId == 240034);
    CHECK(game.find("leader"));
}

TEST_CASE("a swipe turns to the next hero on every page, without a celebration; a slot opens the equipment") {
    Game game({.level = 12});
    game.play("tap m_quest; wait 1; tap hero240030; until NewHeroPopupView 2; wait .6");
    std::string before = game.text("m_heroNameLabel");
    for (const char* page : {"m_upLevelBtn", "m_advanceBtn", "m_evolutionBtn", "m_propertyBtn"}) {
        game.play(fmt::format("tap {}; wait .5; drag 420,900 180,900 .3; wait .6", page));
        CHECK(game.text("m_heroNameLabel") != before);
        CHECK(!game.find("OfficerLevelUpAnim"));
        before = game.text("m_heroNameLabel");
    }
    game.play("tap m_equipNode1; until EquipWareroomView 2");
}

TEST_CASE("what a promotion lacks is found on the map, and in a stage") {
    Game game({.level = 12});
    const auto go = [&](int source, int item = itemIds::kWornBlade) {  // they stand below each other: to buy it, a horde, a stage
        openItemSources(item, 3);
        game.play("wait .8");
        const Vec2 first = game.find("m_goToBtn")->convertToWorldSpace({55, 30});
        game.play(fmt::format("tap {},{}", first.x, first.y - 104 * source));
    };
    go(2);
    game.play("until TDStageDetailView 8; close; wait .5");
    game.logInAgain();
    go(1);
    game.play("until WorldMapView 8; until FindNearMonster 3; wait 1; close; wait .5");
    go(2, itemIds::kFieldNotes);
    game.play("until StartQHTDBattleView 10");
}
