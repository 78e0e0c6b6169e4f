// The stages of the last line, played from the city, and what the server makes of odd results.
#include "Ext/GUI/ScreenCover.h"
#include "controller/stages/TDGameController.h"
#include "records/heroes/HeroState.h"
#include "scene/stages/LoneBattleScene.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "server/city/city.h"
#include "server/stock.h"
#include "server/store/vip.h"
#include "tests/cityPlay.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/heroes/heroes.h"
#include "view/kit/speaker.h"

namespace {
constexpr const char* kToMap = "tap 9990017; until TDStageSelectScene 5; wait 1.5";
constexpr const char* kToFight = "tap stage101; until TDStageDetailView 2; wait .5; tap m_go; until TDPlotView 4; wait 1.2; tap m_txtNode; "
                                 "wait 1.2; tap m_txtNode; wait .5";

// The first districts are free, and with them the way to the map.
const Game::Start kWithLine{.prepare = [](server::Player& lord) { lord.state->set("_block", "8902"); }};

TDDozizedoScene* battle() { return StageScene::getInstance() ? StageScene::getInstance()->battle() : nullptr; }
std::string refusalOf(const Dictionary& reply) { return reply.getString("errorCode"); }
}

TEST_CASE("the first stage is won: it takes Energy, pays once, and opens the next") {
    Game game(kWithLine);
    game.play(kToMap);
    game.play(kToFight);
    game.play("tap place1; wait .4; tap card240030; wait .4; tap place2; wait .4; tap card240030; wait .4");
    REQUIRE(battle());
    CHECK(battle()->battle().turretCount() == 2);
    game.loseAnswer("zombie.stage.end");
    game.play("tap autoFightBtn; tap playSeedBtn; until TDStageResultView 90; wait 1");
    game.reconnect();
    game.wait(2);
    CHECK(game.find("RewardRow"));
    CHECK(!game.find("YesNoDialog"));
    CHECK(data().stageStrength == 114);
    CHECK(held(itemIds::kFieldNotes) == 3);
    CHECK(heroState().stars == 3);
    CHECK(stages().victoryIn(101)->rate == 3);
    game.play("tap m_go; wait 1");
    CHECK(!battle());
    CHECK(stages().progressOf(*stages().stage(102)) == kStageOpen);
    checkSameStock(game);
    game.logInAgain();
    CHECK(stages().stageToPlay(1) == 2);
    CHECK(data().stageStrength == 114);
}

TEST_CASE("without turrets the stage is lost, and costs nothing") {
    Game game(kWithLine);
    game.play(kToMap);
    game.play(kToFight);
    game.play("tap playSeedBtn; until TDStageResultView 90; wait .5; tap m_skillBtn3; wait .5");  // the finger is busy still
    CHECK(game.find("m_failureNode")->isVisible());
    CHECK(data().stageStrength == 120);
    CHECK(!stages().victoryIn(101));
    game.play("tap m_go; wait 1.5; tap stage101; until TDStageDetailView 2; key back; wait 1");

    // How to do better: the heroes, and the tree.
    for (auto [button, window, title] :
         {std::tuple("m_heroBtn", "HeroListPopupView", "200618"), {"m_treeBtn", "SkillTreeView", "defence_trees"}}) {
        game.play(kToFight);
        game.play(fmt::format("tap playSeedBtn; until TDStageResultView 90; wait 1; tap {}; until {} 3", button, window));
        CHECK(game.text("m_popupTitleName") == lang(title));
        game.play("tap m_backBtn; wait 1.5");
        CHECK(!battle());
    }
}

TEST_CASE("a stage that the server doesn't open isn't fought") {
    const auto story = [](Game& game) {
        game.play(kToMap);
        game.play("tap stage101; until TDStageDetailView 2; wait .5; tap m_go; wait 2");
    };
    replayWithMishaps(kWithLine, story, [](Game&, const Mishap& mishap) {
        if (mishap.request == "zombie.stage.enter") CHECK(!battle());
    });
}

TEST_CASE("a refused result says why, and the way back is free") {
    Game game(kWithLine);
    game.play(kToMap);
    game.play(kToFight);
    game.refuse("zombie.stage.end");
    game.play("tap autoFightBtn; tap playSeedBtn; until TDStageResultView 90; wait 1; key back; wait 1");
    CHECK(game.find("WaitInterface") == nullptr);
    CHECK(data().stageStrength == 120);
    if (game.find("m_go")) game.play("tap m_go; wait 1");
    CHECK(!battle());
    CHECK(stages().progressOf(*stages().stage(101)) == kStageOpen);
}

TEST_CASE("what was counted unheard stands on the map as soon as the line is back") {
    Game game(kWithLine);
    game.play("server stages 1 9 3; login; wait 3");
    game.play(kToMap);
    game.loseAnswer("zombie.stage.sweep");
    game.play("tap stage109; until TDStageDetailView 2; wait .5; tap m_strike; wait 1");
    game.reconnect();
    game.play("key back; wait 1");
    CHECK(game.text("m_powerLabel") == "114/120");
}

TEST_CASE("of more heroes than places the player chooses who comes") {
    Game game(kWithLine);
    for (int hero = 240031; hero <= 240036; ++hero) game.play(fmt::format("server hero {}", hero));
    game.play("login; wait 3");
    REQUIRE(stages().cards().size() == 7);
    game.play(kToMap);
    game.play(kToFight);
    game.play("until TDStageSelectCardView 2; wait .5; tap select240032; wait .2; tap select240034; wait .2; tap select240033; wait .2");
    game.play("tap groove1; wait .2; tap m_startGameBtn; wait 1");
    REQUIRE(battle()->cards().size() == 2);
    CHECK(battle()->cards()[0].hero == "240034");
    game.play("tap place1; wait .4; tap card240033; wait .4");
    CHECK(battle()->battle().turretCount() == 1);
}

TEST_CASE("the demonstration lends its heroes, asks no server and ends in the city") {
    Game game(kWithLine);
    LoneBattleScene::fight(kDemoStage);
    game.play("until TDDozizedoScene 5; wait 1; tap place1; wait .4; tap card240049; wait 2.5");
    CHECK(battle()->battle().turretCount() == 1);
    game.play("tap place1; wait .4; tap m_upgradeBtn; wait .4");
    CHECK(battle()->battle().turrets()[0].level == 2);
    for (const char* way : {"tap m_card", "tap m_nextBtn", "key back"}) {  // a new card comes, and joins the others
        INFO(way);
        battle()->pause(true);
        const double before = battle()->battle().time();
        openNewHeroCard("240031");
        game.play(fmt::format("until TDUnlockNewCardView 2; wait .5; {}; wait 1.5", way));
        CHECK(!game.find("TDUnlockNewCardView"));
        CHECK(battle()->battle().time() > before);
    }
    game.play("tap m_continueBtn; until TDStageResultView 2; wait 1; tap m_go; wait 4");
    CHECK(!StageScene::getInstance());
    CHECK(game.sent("zombie.stage.end").empty());
}

TEST_CASE("a guard post stays chosen until its soldiers are sent elsewhere, and a skill armed until it finds ground") {
    Game game(kWithLine);
    LoneBattleScene::fight(kDemoStage);
    game.play("until TDDozizedoScene 5; wait 1; tap place1; wait .4; tap card240049; wait .4; tap place1; wait .4");
    REQUIRE(battle()->chosen() == 0);
    const Vec2 turret = game.find("place1")->convertToWorldSpace({48, 42});
    const auto tap = [&](Vec2 at) { game.play(fmt::format("tap {:.0f},{:.0f}; wait .4", at.x, at.y)); };
    const auto post = [] { return battle()->battle().turrets()[0].soldiers.at(0).post; };
    const Vec2 before = post();
    tap(turret + Vec2(0, -34));  // of the turret still, but near the road
    CHECK(battle()->chosen() == -1);
    CHECK(post() == before);
    tap(turret);
    tap(turret + Vec2(-60, -70));
    CHECK(battle()->chosen() == -1);
    CHECK(post().distance(before) > 20);
    game.play("tap place2; wait .4");
    REQUIRE(battle()->chosen() == 1);
    tap(turret + Vec2(-60, -70));  // there is nobody whom he could send
    CHECK(battle()->chosen() == -1);

    const Vec2 skill = middleOf(game.find("m_skillBtn1"));
    game.play("wait 23; tap place3; wait .4");
    for (int taps = 0; taps < 2; ++taps)  // on the hero who stands over that skill
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) {
            EventDispatcher::getInstance().dispatchTouches(phase, {{1, skill}});
            game.wait(.1);
        }
    CHECK(battle()->battle().turretCount() == 2);
    game.play("wait .5; tap m_skillBtn1; wait .3");
    tap({610, 60});  // beside the buttons
    CHECK(battle()->battle().fields().empty());
    tap(turret + Vec2(0, -70));
    CHECK(battle()->battle().fields().size() == 1);
}

TEST_CASE("the map remembers the difficulty, and opens a hard chapter after its normal one") {
    Game game(kWithLine);
    game.play("server stages 1 10 3; server stages 2 10 3; server stages 1001 10 3; login; wait 3");
    game.play(kToMap);
    game.play("tap m_hardSpr; wait 1.5");
    CHECK(TDStageSelectScene::getInstance()->chapter() == 1002);
    game.play("tap m_last; wait 1.5");
    CHECK(TDStageSelectScene::getInstance()->chapter() == 1001);
    game.play("key back; wait 4");
    tapEventIcon(game, "VAZEnterIcon");
    game.play("until TDStageSelectScene 5; wait 1.5");
    CHECK(TDStageSelectScene::getInstance()->chapter() == 1002);
}

TEST_CASE("a stage that has scrolled below the bar hears no tap on it") {
    Game game(kWithLine);
    game.play("server stages 1 5 3; login; wait 3");
    game.play(kToMap);
    const Vec2 hidden = game.find("stage103")->convertToWorldSpace({105, 30});
    REQUIRE((hidden.y > 0 && hidden.y < 130));
    game.play(fmt::format("tap {:.0f},{:.0f}; wait 1", hidden.x, hidden.y));
    CHECK(!game.find("TDStageDetailView"));
}

TEST_CASE("nothing opens over a battle by a tap that came before its clouds had closed") {
    Game game(kWithLine);
    game.play(kToMap);
    game.play("tap stage101; until TDStageDetailView 2; wait .5; tap m_go; wait .2; tap m_leader; until TDPlotView 4");
    CHECK(!game.find("HeroListPopupView"));
}

TEST_CASE("a battle stands still in its pause, and can be left") {
    Game game(kWithLine);
    game.play(kToMap);
    game.play(kToFight);
    game.play("until m_zombieHint1 6; tap m_zombieHint1; until TDStageZombieHintView 2; wait .5");
    const double introduced = battle()->battle().time();
    game.play("wait 2; tap m_sureBtn; wait .1");
    CHECK(battle()->battle().time() < introduced + 0.3);
    game.play("wait 2; tap m_pauseBtn; wait 1");
    const double before = battle()->battle().time();
    game.wait(3);
    CHECK(battle()->battle().time() == before);
    game.play("key back; wait 1");  // in whatever way it closes
    CHECK(battle()->battle().time() > before);
    game.push("push.al.leave", Dictionary::create());  // news open a dialog over it
    game.play("until YesNoDialog 2");
    const double told = battle()->battle().time();
    game.wait(3);
    CHECK(battle()->battle().time() == told);
    game.play("tap m_btnOk; wait 1");
    {
        const ScreenCover fallenCity{battle()};
        const double covered = battle()->battle().time();
        game.wait(3);
        CHECK(battle()->battle().time() == covered);
    }
    game.play("key back; until TDStagePauseView 2; wait .5; tap m_returnMapBtn; wait 1");
    CHECK(!battle());
    game.play("key back; wait 4");
    CHECK(!StageScene::getInstance());
}

TEST_CASE("an hour in another app: Energy has grown, and a battle waits in its pause") {
    Game game(kWithLine);
    game.play("server energy 2; login; wait 3");
    game.play("background");
    game.jump(3600);
    game.play("foreground; wait 8");
    CHECK(data().stageStrength == 14);
    game.play(kToMap);
    game.play(kToFight);
    game.play("wait 2; background; wait 5; foreground; wait 1");
    REQUIRE(game.find("TDStagePauseView"));
    const double before = battle()->battle().time();
    game.play("wait 2; tap m_continueBtn; wait 1");
    CHECK(battle()->battle().time() < before + 1.5);
    CHECK(battle()->battle().time() > before);
}

TEST_CASE("a new Embassy brings no Energy") {
    constexpr int kId = buildingTypes::kEmbassy * 1000 + 14;
    Game game({.level = 6, .prepare = [](server::Player& lord) {
                   Array& all = lord.list("building");
                   for (size_t i = all.count(); i-- > 0;)
                       if (all.getDictionary(i)->getInt("pos") == 14) all.removeObject(all.getDictionary(i));
               }});
    game.play("server energy 2; login; wait 3");
    REQUIRE(buildings().startOpenFunBuild(buildingTypes::kEmbassy, 14));
    game.skip(buildings().getFunbuildById(kId)->updateTime - data().getWorldTime() + 3);
    REQUIRE(buildings().getFunbuildById(kId));
    REQUIRE(buildings().getFunbuildById(kId)->level == 1);
    CHECK(data().stageStrength < 20);
}

TEST_CASE("a login in the middle of a battle ends it") {
    Game game(kWithLine);
    game.play(kToMap);
    game.play(kToFight);
    game.play("tap place1; wait .4; tap card240030; wait 6");
    game.logInAgain();
    CHECK(!StageScene::getInstance());
    CHECK(data().stageStrength == 120);
}

TEST_CASE("what the server takes for a victory") {
    Game game({.level = 6});
    server::Player& lord = game.player();
    lord.section("_stages").removeAllObjects();
    const auto enter = [&](int stage) {
        return refusalOf(game.as(lord, "zombie.stage.enter", fmt::format(R"({{"stageId": {}}})", stage)));
    };
    const auto end = [&](int stage, int stars) {
        return refusalOf(game.as(lord, "zombie.stage.end", fmt::format(R"({{"stageId": {}, "rate": {}}})", stage, stars)));
    };
    CHECK(end(101, 3) != "");  // never entered
    CHECK(enter(102) == "192227");
    CHECK(enter(999) != "");
    CHECK(enter(100101) == "192227");
    CHECK(enter(101) == "");
    CHECK(end(101, 3) != "");  // too early
    game.skip(60);
    CHECK(end(101, 4) != "");
    CHECK(end(102, 3) != "");
    CHECK(end(101, 2) == "");
    CHECK(end(101, 3) == "");  // the first answer again, and no second victory
    CHECK(lord.section("_stages").getDictionary("101")->getInt("rate") == 2);
    CHECK(enter(102) == "");
    const auto openBox = [&] { return refusalOf(game.as(lord, "zombie.chapter.open.box", R"({"id": 11})")); };
    CHECK(openBox() == "stage_few_stars");
    game.play("server stages 1 4 3");
    CHECK(openBox() == "");
    CHECK(openBox() != "");
}

TEST_CASE("sweeps go as far as Energy and battles do, and the next day has new ones") {
    Game game(kWithLine);
    game.play("server stages 1 9 3; server energy 50");
    server::addVipPoints(game.player(), 1'000'000);
    game.logInAgain();
    game.play(kToMap);
    game.play("tap stage109; until TDStageDetailView 2; wait .5");
    strike(game, "zombie.stage.sweep", "tap m_strikeTen; wait .5", [] { CHECK(data().stageStrength == 50); });
    game.play("tap m_strikeTen; until TDStageResultView 3; wait 1");
    CHECK(data().stageStrength == 2);
    CHECK(stages().battlesLeft(*stages().stage(109)) == 2);
    CHECK(held(itemIds::kFieldNotes) == 8);
    // The second half of a double tap falls on "Fight", on which the result lay.
    game.tapTwice("m_go");
    game.wait(1);
    CHECK_FALSE(game.find("YesNoDialog"));
    game.play("tap m_go; until YesNoDialog 1");
    game.jump(86400);
    game.wait(5);
    CHECK(stages().battlesLeft(*stages().stage(109)) == 10);
    game.logInAgain();
    CHECK(stages().battlesLeft(*stages().stage(109)) == 10);
}

TEST_CASE("who speaks before a battle looks like the people of the region") {
    Game game;
    CCLoadSprite::doResourceByGeneralIndex(100, true);
    const auto speaker = [] {
        const CCSafeObject<Node> place = Node::create();
        addSpeaker(place, "guide_woman", "");
        return dynamic_cast<Sprite*>(place->getChildren().at(0).get())->getSpriteFrame();
    };
    const auto picture = [](const char* name) { return CCLoadSprite::loadResource(name); };
    auto& region = data().publishRegion;
    CHECK(speaker() == picture("guide_woman.png"));
    data().serverSwitchMap["guidebyconuntry"] = "1";
    CHECK(speaker() == picture("guide_new_woman.png"));
    region = "cafebazaar";
    CHECK(speaker() == picture("guide_archer.png"));
    for (const char* hero : {"240035", "240038"}) CHECK(CCLoadSprite::getSF(CCCommonUtils::getHeroBustPicById(hero)));
}

TEST_CASE("a hero's missing part leads to its stage") {
    Game game(kWithLine);
    openItemSources(itemIds::kWornBlade, 5, Sources::list);
    game.play("until HeroAdvanceItemsAchieveView 1; wait 1");
    CHECK(game.find("First Street"));
    game.play("key back; wait 1");
    TDStageSelectScene::open(101);
    game.play("until TDStageDetailView 8");
    CHECK(TDStageSelectScene::getInstance());
}

TEST_CASE("a stage's box opens once, after its victory") {
    Game game(kWithLine);
    game.play("server stages 1 4 3; login; wait 3");
    game.play(kToMap);
    strike(game, "zombie.stage.open.box", "tap box103; until TDStageBoxGiftView 2; wait 1; tap m_rewardBtn; wait .5");
    game.forgetSent();
    game.play("tap box103; until TDStageBoxGiftView 2; wait 1; tap m_rewardBtn; until ChestUseView 3; wait 1; key back; wait 1");
    CHECK(held(itemIds::kDrillManual) == 1);
    game.play(
        "tap box103; until TDStageBoxGiftView 2; wait 1; tap m_rewardBtn; wait 1; tap box106; until TDStageBoxGiftView 2; wait 1; tap m_rewardBtn; wait 1");
    CHECK(game.sent("zombie.stage.open.box").size() == 1);
    checkSameStock(game);
}

TEST_CASE("boxes for stars open once, and lost requests leave nothing behind") {
    const auto story = [](Game& game) {
        game.play("server stages 1 5 3; login; wait 3");
        game.play(kToMap);
        game.play("tap m_chapterBox1; wait 1");
    };
    replayWithMishaps(kWithLine, story, [](Game&, const Mishap& mishap) {
        if (mishap.request == "zombie.chapter.open.box") CHECK(stages().chapterBox(1, 1) == TDGameController::Box::ready);
    });
    Game game(kWithLine);
    game.play("server stages 1 5 3; login; wait 3");
    game.play(kToMap);
    game.answer("zombie.chapter.open.box", nullptr);
    game.tapTwice("m_chapterBox1");
    CHECK(game.sent("zombie.chapter.open.box").size() == 1);
}
