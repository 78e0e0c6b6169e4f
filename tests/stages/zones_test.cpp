// The city's districts, freed one after another: by battles, by soldiers, and what comes of it.
#include "view/stages/zones.h"
#include "Ext/GUI/PopupViewController.h"
#include "commands/city/CityCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/stages/TDGameController.h"
#include "desktop/screen_names.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "scene/cropscene/special/CityLand.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "server/heroes/heroes.h"
#include "server/troops/army.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
constexpr int kLastLine = specialIds::kLastLine;

CityLand& land() { return DozizedoScene::shown()->part<CityLand>(); }
bool hasLastLine() { return DozizedoScene::shown()->part<CitySpecials>().find(kLastLine)->isBuildVisible(); }

// Its window, by a tap on the map; the first time an ally speaks.
void tapZone(Game& game) {
    land().searchCurrent();
    game.play("wait 3");
    if (game.find("WarCityZoneTipView")) game.play("tap m_contentText; wait 1");
    REQUIRE(game.find("WarCityZoneView"));
}
// By the player's own hands: the first one has no button that plays for him.
void win(Game& game) {
    game.play(
        "tap m_attack; until TDDozizedoScene 6; wait 1; tap place1; wait .4; tap card240030; wait .4; tap place2; wait .4; tap card240030; "
        "wait .4; tap playSeedBtn; wait 22; tap place3; wait .4; tap card240030; until TDStageResultView 90; wait 1; tap m_go; wait 6");
    REQUIRE(DozizedoScene::shown());
}
}

TEST_CASE("a new city frees its first block, whose box brings the last line") {
    Game game;
    CHECK(!hasLastLine());
    game.play("tap 9990013; until " + lang("190969") + " 1; wait 4");
    TDStageSelectScene::open();
    game.play("wait 1");
    CHECK(!TDStageSelectScene::getInstance());
    CHECK(buildings().currentZoneOrder == 10001);
    tapZone(game);
    game.play("tap m_instant; wait 1");
    CHECK(game.find("WarCityZoneTroopsView"));
    game.play("key back; wait 1");
    win(game);
    CHECK(buildings().currentZoneOrder == 10002);
    const auto defenders = buildings().remainArmy;
    game.logInAgain();
    CHECK(buildings().currentZoneOrder == 10002);
    CHECK(buildings().remainArmy == defenders);
    CHECK(!buildings().blockComplete);
    tapZone(game);
    win(game);
    CHECK(buildings().blockComplete);
    CHECK(!hasLastLine());
    const int items = ToolController::getInstance()->getToolInfoById(itemIds::kDrillManual).getCNT();
    game.play("wait 2; tap m_rewardNode; wait 3");
    CHECK(buildings().currentZoneOrder == 10003);
    CHECK(buildings().zonePower > 0);
    CHECK(hasLastLine());
    CHECK(ToolController::getInstance()->getToolInfoById(itemIds::kDrillManual).getCNT() == items + 1);
    CHECK(data().stageStrength == 120);
}

TEST_CASE("a lost district leads to what makes stronger") {
    for (const char* meanwhile : {"", "background; wait 5; foreground; wait 6; "}) {
        INFO(meanwhile);
        Game game;
        tapZone(game);
        game.play("tap m_attack; until TDDozizedoScene 6; wait 1; tap playSeedBtn; until TDStageResultView 90; wait 1");
        game.play(std::string(meanwhile) + "tap m_heroBtn; wait 6");
        CHECK(DozizedoScene::shown());
        CHECK(game.find("HeroListPopupView"));
    }
}

TEST_CASE("a block's land can be built on once it is claimed, and after the last one nothing is covered") {
    Game game({.level = 12});
    game.play("server zone 10005; server stages 102 3; login; wait 4");
    REQUIRE(buildings().blockComplete);
    CHECK(!game.find("site52")->hasVisibleParents());
    land().searchCurrent();
    game.play("wait 1; tap m_rewardNode; wait 3; key back; wait 1; key back; wait 1");
    CHECK(game.find("site52")->hasVisibleParents());
    CHECK(buildings().tiles[52].state == 2);
    game.play("server zone 10017; server stages 106 3; login; wait 4");
    land().searchCurrent();
    game.play("wait 1; tap m_rewardNode; wait 3");
    CHECK(game.find("WarCityZoneUnlockView"));
    CHECK(buildings().currentZoneOrder == FunBuildController::kAllZonesDone);
    CHECK(!land().zoneBuilding(8906));
}

TEST_CASE("a block whose claim was done unheard is free all the same") {
    Game game({.level = 12});
    game.play("server zone 10005; server stages 102 3; login; wait 4");
    land().searchCurrent();
    game.loseAnswer("unlock.city.zone.pvs");
    game.play("wait 1; tap m_rewardNode; wait 1");
    game.reconnect();
    CHECK((!game.find("m_rewardNode") && game.find("site52")->hasVisibleParents()));
}

TEST_CASE("a free block without a reward is claimed by itself") {
    Game game({.level = 12});
    game.play("server zone 10011; server stages 104 3; login; wait 6");
    CHECK(buildings().currentZoneOrder == 10012);
    CHECK(game.sent("unlock.city.zone.pvs").size() == 1);
}

TEST_CASE("a box that isn't answered stays where it is") {
    const auto claim = [](Game& game) {
        game.play("server zone 10005; server stages 102 3; login; wait 4");
        land().searchCurrent();
        game.play("wait 1; tap m_rewardNode; wait 3");
    };
    replayWithMishaps({.level = 12}, claim, [](Game& game, const Mishap& mishap) {
        if (mishap.request != "unlock.city.zone.pvs") return;
        CHECK(buildings().blockComplete);
        game.play("tap m_rewardNode; wait 3");
        CHECK(buildings().currentZoneOrder == 10006);
    });
}

TEST_CASE("who taps a later district is led to the one that is next") {
    Game game({.level = 8});
    game.play("server zone 10003; login; wait 4");
    land().selectedZone = 10005;
    openZone(true);
    game.play("wait 1");
    CHECK(game.text("m_needSearchText") == "Baker's Row can wait. Mill Lane comes first.");
    game.play("tap m_attack; wait 4");
    if (game.find("WarCityZoneTipView")) game.play("tap m_contentText; wait 1");
    CHECK(game.text("m_attackText") == "Attack");
    CHECK(game.text("m_titleText") == "Mill Lane");
}

TEST_CASE("a district's battle that is left changes nothing") {
    Game game({.level = 8, .screen = "640x1494"});
    game.play("server zone 10003; login; wait 4");
    tapZone(game);
    game.play("tap m_attack; until TDDozizedoScene 6; wait 2");
    CHECK(rectangleOf(game.find("ground")).size.height >= 1494);
    game.play("key back; until TDStagePauseView 2; wait .5; tap m_returnMapBtn; wait 8");
    REQUIRE(DozizedoScene::shown());
    CHECK(buildings().currentZoneOrder == 10003);
    CHECK(!land().warRunning);
    tapZone(game);
}

TEST_CASE("soldiers free a district when enough of them come, and the defenders' losses last") {
    Game game({.level = 8});
    game.play("server zone 10003; login; wait 4");
    const auto attack = [&](int soldiers, int hero = 0) {
        constexpr const char* kTroops = R"({{"zoneId": 10003, "heroId": {}, "soldiers": {{"107000": {}}}}})";
        return game.as(game.player(), "unlock.city.zone", fmt::format(kTroops, hero, soldiers));
    };
    server::setHeroPlace(game.player(), 240030, server::kHeroDead);
    CHECK(attack(60, 240030).getString("errorCode") == "march_hero_away");
    const int before = server::soldiersAtHome(game.player())["107000"];
    const auto lost = attack(60);
    REQUIRE(!lost.getBool("isWin"));
    CHECK(lost.getInt("monsterDead") > 0);
    CHECK(server::soldiersAtHome(game.player())["107000"] < before);
    const auto again = attack(60);
    CHECK(again.getInt("monsterDead") + again.getInt("monsterLeft") == lost.getInt("monsterLeft"));
    const auto won = attack(400);
    CHECK(won.getBool("isWin"));
    CHECK(won.getDictionary("stageData")->getInt("rate") == 1);
    CHECK(attack(400).getString("errorCode") == "zone_not_now");
    CHECK(game.as(game.player(), "unlock.city.zone.pvs", "{}").getString("errorCode") == "zone_not_now");
}

TEST_CASE("a defeat of soldiers is shown, and leads to training") {
    Game game({.level = 8});
    game.play("server zone 10003; login; wait 4");
    openZoneAttack();
    game.play("wait 1; tap m_btnContinue; wait 1");
    REQUIRE(game.find("BattleView"));
    closeAllWindows();
    (new UnlockCityZoneCommand(10003, server::toWire({{"107000", 3}}), 0))->sendAndRelease();
    game.play("until WarCityZoneReturnView 8; wait .5");
    if (game.find("WarCityZoneTipView")) game.play("key back; wait 1");
    game.play("tap m_trainingBtn; wait 2");
    CHECK(game.find("WarCityZoneMovePowerView"));
    CHECK(!land().warRunning);

    // All of them meet only the rest.
    closeAllWindows();
    game.wait(4);
    openZoneAttack();
    game.play("wait 1; tap m_btnContinue; until m_marchBtn 3; wait 1; tap m_marchBtn; wait .5");
    if (game.find("YesNoDialog")) game.play("tap m_btnOk; wait .5");  // some of them guard the city
    game.play("until WarCityZoneReturnView 8; wait .5; tap m_btnClose; wait 4");
    CHECK(buildings().currentZoneOrder == 10004);
    CHECK(!land().warRunning);
}
