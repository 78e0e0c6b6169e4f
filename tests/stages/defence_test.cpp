// The city's defence, played in its streets, and what the server makes of it.
#include "view/stages/defence.h"
#include "Ext/CCCommonUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/stages/QHTDGameController.h"
#include "controller/stages/TDGameController.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "scene/stages/CityDefence.h"
#include "server/heroes/heroes.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
QHTowerDefenseInfo& records() { return stageState().towerDefenseInfo; }
CityDefence& streets() { return DozizedoScene::shown()->part<CityDefence>(); }
void begin(Game& game) {
    goToDefence();
    game.play("until StartQHTDBattleView 5; wait .5; tap m_btnOK; wait 2");
}
int expItems() { return ToolController::getInstance()->getToolInfoById(itemIds::kFieldNotes).getCNT(); }
}

TEST_CASE("a new player's first defence has its tip, costs nothing and pays once") {
    Game game;
    REQUIRE(records().isNewState);
    begin(game);
    CHECK(game.text("m_textLabel") == lang("defence_tip"));
    CHECK(!streets().isRunning());
    game.reconnect();
    game.play("tap m_textLabel; wait 1");
    REQUIRE(streets().isRunning());
    CHECK_FALSE(game.find("m_textLabel"));
    CHECK(records().plantZombiesId == kFirstDefence);
    game.play("until QHTDBattleResultView 200; wait 1");
    CHECK(data().stageStrength == 120);
    CHECK(expItems() == 3);
    CHECK(!records().isNewState);
    game.play("key back; wait 1");
    checkSameStock(game);
    game.logInAgain();
    CHECK(expItems() == 3);
    CHECK(!records().plantZombiesId);
    game.loseAnswer("towerdefense.oldPlayer.refreshMonster");
    begin(game);  // the tutorial calls for another soon
    CHECK(!streets().isRunning());
    game.reconnect();
    CHECK(streets().isRunning());
}

TEST_CASE("the first night's zombies pay once, however often the tutorial begins it anew") {
    Game game;
    game.play("server guide on");
    for (bool pays : {true, false}) {
        const long long food = server::amountOf(game.player(), Reward::kFood);
        game.as(game.player(), "towerdefense.request.refreshMonster", fmt::format(R"({{"plantZombiesId": {}}})", kFirstDefence));
        REQUIRE(game.player().section("towerdefense").getInt("plantZombiesId") == kFirstDefence);
        for (int zombie = 0; zombie < 120; ++zombie)
            game.as(game.player(), "towerdefense.kill", fmt::format(R"({{"zombie": {}, "heroId": 0}})", zombie));
        REQUIRE(game.player().section("towerdefense").getInt("plantZombiesId") == 0);
        CHECK((server::amountOf(game.player(), Reward::kFood) > food) == pays);
    }
}

TEST_CASE("the alarm's tip says more at the first touch, and ends at the second") {
    Game game({.level = 6});
    bool hasEnded = false;
    openAlarmTip([&] { hasEnded = true; });
    game.play("wait 1");
    CHECK(!game.find("m_moreLabel"));
    game.play("tap m_textLabel; wait 1");
    REQUIRE(!hasEnded);
    CHECK(game.find("m_moreLabel"));
    game.play("tap m_textLabel; wait 1");
    CHECK(hasEnded);
}

TEST_CASE("without Energy no battle is asked for, and the player reads why") {
    Game game({.level = 6});
    game.play("server energy 19; login; wait 4");
    begin(game);
    CHECK(game.find(lang("stage_no_energy")));
    CHECK(game.sent("towerdefense.oldPlayer.refreshMonster").empty());
}

TEST_CASE("a later one costs Energy, gives loot and EXP, and goes on after a trip to the world") {
    Game game({.level = 6});
    begin(game);
    REQUIRE(streets().isRunning());
    CHECK(data().stageStrength == 100);
    const double before = streets().battle()->time();
    game.play("open StoreView; wait 30");  // it waits for whoever is reading
    CHECK(streets().battle()->time() - before < 2);
    game.play("close; wait 1");
    const int food = data().resourceInfo.food;
    game.play("until waveTip 10; wait 30");
    REQUIRE(streets().isRunning());
    CHECK(game.sent("towerdefense.kill").size() > 0);
    CHECK(data().resourceInfo.food > food);
    const size_t gone = records().gone.size();
    goToWorld();
    game.play("wait 5");
    goToCity();
    game.play("wait 6");
    REQUIRE(streets().isRunning());
    CHECK(records().gone.size() >= gone);
    game.logInAgain();
    game.wait(2);
    REQUIRE(streets().isRunning());
    CHECK(records().gone.size() >= gone);
    game.play("until QHTDBattleResultView 300; wait 1; key back; wait 1");
    CHECK(expItems() == 3);
    checkSameStock(game);
    begin(game);
    CHECK(!streets().isRunning());  // the zombies need a rest
    CHECK(game.find(lang("191011")));
    CHECK(data().stageStrength == 100);
    game.jump(31 * 60);
    begin(game);
    CHECK(streets().isRunning());
}

TEST_CASE("a zombie of whose end the server hasn't heard comes again") {
    Game game({.level = 6});
    begin(game);
    game.refuse("towerdefense.kill");
    game.play("until QHTDBattleResultView 400");
    CHECK(int(game.sent("towerdefense.kill").size() + game.sent("towerdefense.damage").size()) == stages().stage(31004)->zombies() + 1);
}

TEST_CASE("a battle that ended while its answers were lost, or its player was away, pays all the same") {
    for (bool leaves : {false, true}) {
        INFO(leaves);
        Game game({.level = 6});
        begin(game);
        game.player().section("_defence").set("since", game.now() - 1000);  // long enough for all to have come
        for (int zombie = 1; zombie <= stages().stage(31004)->zombies(); ++zombie)
            game.as(game.player(), "towerdefense.kill", fmt::format(R"({{"zombie": {}, "heroId": 0}})", zombie));
        if (leaves) {
            goToWorld();
            game.play("wait 5");
            goToCity();
        }
        game.play(leaves ? "until QHTDBattleResultView 10" : "until QHTDBattleResultView 300");
        CHECK(expItems() == 3);
        game.play("wait 5; key back; wait 5");
        CHECK(!streets().isRunning());
    }
}

TEST_CASE("a hero gains EXP where he is posted, and stands there as soon as he is") {
    Game game({.level = 12});
    game.play("server hero 240034 3 1; wait .5");
    begin(game);
    const auto turret = [](int site) { return streets().battle()->turrets()[size_t(site)]; };
    CHECK(turret(1).card.hero == "240034");
    CHECK(turret(0).card.hero == "");
    game.play("wait 45");
    const HeroInfo& hero = *ownHero("240034");
    CHECK((hero.heroLevel > 3 || hero.heroCurrentExp > 0));

    // He does although he marches.
    server::setHeroPlace(game.player(), 240034, server::kHeroMarches);
    const auto expOf = [&] {
        return std::pair(server::heroOf(game.player(), 240034)->getInt("heroLevel"),
                         server::heroOf(game.player(), 240034)->getInt("heroCurrentExp"));
    };
    const auto before = expOf();
    game.play("wait 15");
    CHECK(expOf() > before);

    const std::string wall = fmt::format(R"({{"buildingUUID": "{}"}})", buildings().getFunbuildById(buildingIds::kWall)->uuid);
    game.reconnect([&] { game.as(game.player(), "building.cancelappointhero", wall); });
    CHECK(turret(1).card.hero == "");
}

TEST_CASE("a damaged city's window leads to the heroes, a tower, and a building without a hero") {
    Game game({.level = 12});
    game.play("server health 40; login; wait 4");
    openCityHealth();
    game.play("wait 1; tap m_heroListBg; until HeroListPopupView 2; wait .5; close; wait 1");
    for (const char* way : {"m_buildDefenseBg", "m_campBg"}) {
        INFO(way);
        openCityHealth();
        game.play(fmt::format("wait 1; tap {}; wait 2", way));
        CHECK(!game.find("AddHealthView"));
        CHECK((DozizedoScene::shown()->getHand()->isVisible() || DozizedoScene::shown()->getBtnsView().isOpen()));
        game.play("wait 6");
    }
    CHECK(game.find("m_btnhero"));

    // On the map it is repaired, and wins points back, as at home.
    game.play("server health 0; login; wait 4; close");
    goToWorld();
    game.play("wait 5");
    game.jump(600);
    game.play("wait 2");
    CHECK(game.text("m_healthTxt") == "2");
    openCityHealth();
    game.play("wait 1; tap m_defBtn; wait 1.5; close; wait 1");
    CHECK(game.text("m_healthTxt") == "52");
}

TEST_CASE("a city that falls is repaired, for nothing or for gold") {
    Game game({.level = 6});
    game.play("server health 5; login; wait 4");
    const auto end = [&] { return game.as(game.player(), "towerdefense.oldPlayer.refreshMonster"); };
    CHECK(!end().has("errorCode"));
    const auto arrive = [&](int zombie) {
        return game.as(game.player(), "towerdefense.damage", fmt::format(R"({{"zombie": {}}})", zombie));
    };
    CHECK(arrive(1).getInt("healthValueState") == 1);
    CHECK(arrive(2).has("errorCode"));
    CHECK(end().getString("errorCode") == "191005");
    REQUIRE(streets().isRunning());
    game.reconnect();  // it has fallen unheard
    CHECK(!streets().isRunning());
    game.jump(1800);  // it wins a point back every five minutes
    game.wait(2);
    CHECK(records().healthValue == 6);
    game.play("tap m_buttonRebuild; wait 1; tap m_defBtn; wait 1.5");
    CHECK(records().healthValue == 56);
    CHECK(records().healthValueState == 0);
    const int gold = data().playerInfo->gold;
    records().healthValue = 80;
    game.play("tap m_fufeiBtn; until YesNoDialog 2; wait .5");
    records().healthValue = 50;  // meanwhile more of them have come: it costs more than he has agreed to
    game.play("tap m_btnOk; wait 1");
    CHECK(game.sent("towerdefense.restore.healthValue").empty());
    game.play("tap m_btnOk; wait 1.5");
    CHECK(records().healthValue == 100);
    CHECK(data().playerInfo->gold == gold - 22);
    CHECK(game.as(game.player(), "towerdefense.free.healthValue").getString("errorCode") == "191000");
}

TEST_CASE("a battle or a repair that is refused or lost costs nothing, and can be asked for again") {
    replayWithMishaps({.level = 6}, begin, [](Game&, const Mishap& mishap) {
        if (mishap.request == "towerdefense.oldPlayer.refreshMonster") CHECK(data().stageStrength == 120);
    });
    const auto repair = [](Game& game) {
        game.play("server health 40; login; wait 4");
        openCityHealth();
        game.play("wait 1; tap m_defBtn; wait 1.5; tap m_fufeiBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1.5");
    };
    replayWithMishaps({.level = 6}, repair, [](Game& game, const Mishap& mishap) {
        if (mishap.request != "towerdefense.free.healthValue") return;
        game.play("tap m_defBtn; wait 1.5");
        CHECK(records().healthValue == 90);
    });
}

TEST_CASE("each zombie counts once, and only such as there are") {
    Game game({.level = 6});
    const auto kill = [&](int zombie) {
        return game.as(game.player(), "towerdefense.kill", fmt::format(R"({{"zombie": {}, "heroId": 0}})", zombie)).getString("errorCode");
    };
    CHECK(kill(1) != "");
    game.as(game.player(), "towerdefense.oldPlayer.refreshMonster");
    CHECK(kill(1) != "");  // it can't have come yet
    game.wait(2);
    CHECK(kill(1) == "");
    CHECK(kill(stages().stage(31004)->zombies()) != "");
    CHECK(kill(1) != "");
    CHECK(kill(0) != "");
    CHECK(kill(5000) != "");
    CHECK(game.as(game.player(), "towerdefense.oldPlayer.refreshMonster").getString("errorCode") == "191004");
}
