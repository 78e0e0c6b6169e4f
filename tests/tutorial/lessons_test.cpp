// Each lesson, played in a city that has what it is about.
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "controller/city/buildingJobs.h"
#include "controller/research/ScienceController.h"
#include "desktop/screen_names.h"
#include "newcomer.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/special/CityLand.h"
#include "server/city/city.h"
#include "server/marches/march.h"
#include "server/queue/queues.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/troops/units.h"
#include "server/world/land.h"
#include "tests/cityPlay.h"
#include "tests/logged.h"
#include "view/troops/troops.h"
#include "view/tutorial/GuideView.h"
#include "view/tutorial/tutorial.h"
#include "view/tutorial/tutorialParts.h"

using namespace server;

namespace {
long long soldiers(Game& game) { return sizeOf(countsIn(game.player(), kAtHome)); }
long long building(Game& game) {  // work on it, or its end
    return (queueAtWork(game.player(), kBuilding) ? 1 : 0) + highestLevel(game.player(), kHeadquarters);
}
long long marches(Game& game) { return (long long)marchesOf(game.player().uid).size(); }
template <int item> long long items(Game& game) { return itemCount(game.player(), item); }
long long beatenHordes(Game& game) { return game.player().section("lord").getInt("pveLevel"); }
long long science(Game&) { return ScienceController::getInstance()->getScienceLevel(700200); }
template <const char* name> long long isOpen(Game& game) { return game.find(name) ? 1 : 0; }

void follow(Game& game) {
    for (int steps = 0; steps < 14 && !step().empty(); ++steps) game.play("guide follow; wait .5");
    game.wait(2);
}

void setLevel(Player& lord, int level) {
    placeBuilding(lord, kHeadquarters, 0, level, 0);
    lord.section("lord").set("pveLevel", 0);
}
constexpr char kForge[] = "EquipmentManufactureView", kHero[] = "HeroAdvanceView", kBattle[] = "towerBase",
               kMissions[] = "ExploreQuestNewView";
}

TEST_CASE("a lesson ends with what it teaches") {
    struct Lesson {
        const char* first;
        int level;  // of a grown city; below 0: of a newcomer's headquarters
        long long (*measure)(Game& game);
        const char* before = "";
    };
    constexpr Lesson lessons[] = {
        {"71000000", -1, building},
        {"71000200", -3, beatenHordes},
        {"4073300", 4, soldiers},
        {"6077010", 4, science},
        {"71000400", 4, marches},
        {"71000500", 4, items<itemIds::kFuel10k>, "server item 200590 1; login"},
        {"71000550",
         4,
         [](Game& game) { return -items<itemIds::kSpeedUp5m>(game); },
         "server item 200200 9; login; guide 71000010; wait 1; guide follow; wait 1; guide follow; wait 1; guide follow; wait 1"},
        {"4081600", 5, [](Game& game) { return (long long)game.sent("army.add").size(); }},
        {"71000700", 6, isOpen<kBattle>, "server zone 10001; login"},
        {"1429300",
         12,
         isOpen<kForge>,
         "server item 220010 9; server item 220020 9; server item 220030 9; server item 220040 9; server item 200050 9999; login"},
        {"71001000", 12, isOpen<kHero>},
        {"71001100", 12, [](Game& game) { return (long long)game.sent("plantscience.study").size(); }},
        {"8160310", 12, [](Game& game) { return (long long)game.sent("fort.build").size(); }},
        {"71001200", 12, isOpen<kMissions>},
        {"71000750", 12, isOpen<kBattle>},
    };
    std::unique_ptr<Game> game;
    int level = 0;
    for (const Lesson& lesson : lessons) {
        CAPTURE(lesson.first);
        if (std::exchange(level, lesson.level) != lesson.level) {
            game.reset();
            game = lesson.level > 0 ? std::make_unique<Game>(Game::Start{.level = lesson.level})
                                    : std::make_unique<Game>(Game::Start{.prepare = [&](Player& lord) { setLevel(lord, -lesson.level); }});
            game->logInAgain();
            game->player().section("_tutorial").set("isLed", 1);
        }
        closeAllWindows();
        game->play(std::string("wait .5; ") + lesson.before);
        const long long before = lesson.measure(*game);
        game->play(std::string("wait 2; guide ") + lesson.first);  // what a login brings comes first
        follow(*game);
        CHECK(step() == "");
        CHECK(lesson.measure(*game) > before);
        if (DozizedoScene::shown() && !topWindow()) CHECK(findNodes("queues").at(0)->isVisible());
    }
}

TEST_CASE("each corner of the light on a free site means that site, not its neighbour") {
    constexpr float kWithin = 6;
    Game game({.prepare = [](Player& lord) { setLevel(lord, 5); }});
    leadOn(game);
    for (const std::string lesson : {"71000110", "6076910"})
        for (const auto [right, up] : {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
            INFO(lesson, right, up);
            closeAllWindows();
            guide().setGuide("");
            game.play("wait 1; guide " + lesson + "; wait 3");
            const Rect& light = guide().view()->hole();
            REQUIRE(light.size.width > 0);
            game.play(fmt::format("tap {:.0f},{:.0f}; wait .5",
                                  right ? light.getMaxX() - kWithin : light.getMinX() + kWithin,
                                  up ? light.getMaxY() - kWithin : light.getMinY() + kWithin));
            CHECK(step() != lesson);
        }
}

TEST_CASE("killed in any lesson, the player finds a free city") {
    const struct {
        Game::Start start;
        std::vector<std::pair<const char*, int>> lessons;  // and how many of its steps are done
    } players[] = {
        {{.level = 12},
         {{"71000000", 2}, {"6700000", 0},  {"7829990", 1},  {"71000050", 1}, {"4073300", 3}, {"6120300", 0},  {"6120399", 1},
          {"71000300", 2}, {"71000200", 3}, {"6077010", 3},  {"71000400", 2}, {"8120300", 0}, {"71000500", 2}, {"4081600", 2},
          {"71000700", 0}, {"71000750", 2}, {"71001000", 2}, {"8160310", 3},  {"1429300", 3}, {"71001100", 2}, {"71001200", 2}}},
        {{.prepare = [](Player& lord) { setLevel(lord, 5); }}, {{"71000100", 3}, {"6076900", 3}, {"71000600", 3}}},  // these build
    };
    for (auto& [start, lessons] : players) {
        Game game(start);
        leadOn(game);
        for (auto [lesson, steps] : lessons) {
            CAPTURE(lesson);
            game.play(std::string("close; wait .5; guide ") + lesson + "; wait 1");
            for (; steps > 0 && !step().empty(); --steps) game.play("guide follow; wait .3");
            game.play("login; wait 1");
            checkFreeCity(game);
        }
    }
}

TEST_CASE("the second day's helicopter lands, and is shown, also to who has left before") {
    for (const char* then : {"wait 5", "login; close; wait 1; close; wait 1"}) {
        CAPTURE(then);
        Game game({.level = 6});
        game.play("server secondday 1");
        leadOn(game);
        game.play(std::string("open TheSecondDayRewardView; wait 1; tap m_btnGet; wait 3; ") + then);
        CHECK(step() == "71001200");
        follow(game);
        CHECK(step() == "");
        CHECK(game.find(kMissions));
    }
}

TEST_CASE("the first free district brings the lesson of the Last line, once") {
    Game game({.prepare = [](Player& lord) { setLevel(lord, 5); }});
    game.play("server zone 10002; server stages 101 2");
    leadOn(game);
    const auto closeAll = [&] {
        for (int windows = 0; windows < 6 && topWindow(); ++windows) game.play("close; wait 1.5");
    };
    closeAll();
    DozizedoScene::shown()->part<CityLand>().searchCurrent();
    game.play("wait 1; tap m_rewardNode; wait 3");
    closeAll();
    CHECK(step() == "71000750");
    game.play("login; close; wait 2");
    CHECK(step().empty());
}

TEST_CASE("a lesson whose window closes for the way to the map waits for the way back") {
    Game game({.level = 4});
    leadOn(game);
    game.play("open PushSettingView; wait 1");
    for (const char* lesson : {"71000300", "71000400"}) guide().willGuide(lesson);
    closeAllWindows();
    goToWorld();
    game.wait(8);
    CHECK(step() == "");
    goToCity();
    game.wait(8);
    CHECK(step() == "71000400");  // he knows the map already
}

TEST_CASE("the first trap works begin their lesson, later ones don't") {
    settings().setBoolForKey("key_fort_zombie", false);
    Game game({.level = 12, .prepare = [](Player& lord) { placeBuilding(lord, kSoldierCamp, 16, 1, 0); }});
    leadOn(game);
    CHECK(!guide().startFortGuide("8160310"));  // there are none yet
    for (const char* expected : {"8160310", ""}) {
        placeBuilding(game.player(), kTrapWorks, 16, 1, 0);
        game.play("login; close; wait 1");
        guide().buildingUpdate(kTrapWorks * 1000 + 16);
        game.wait(1);
        CHECK(step() == expected);
        guide().setGuide("");
    }
    CHECK(game.sent("get.zombie").size() == 1);
}

TEST_CASE("the lesson of a building that rises during another follows that one") {
    constexpr int kSite = 9;
    Game game({.prepare = [](Player& lord) {
        setLevel(lord, 5);
        placeBuilding(lord, buildingTypes::kGunneryRange, kSite, 1, 0);
    }});
    leadOn(game);
    game.play("close; wait .5; guide 71000100; wait 1");
    guide().buildingUpdate(buildingTypes::kGunneryRange * 1000 + kSite);
    game.wait(1);
    CHECK(step() == "71000100");
    guide().setGuide("");
    game.wait(1.5);
    CHECK(step() == "4081600");
}

TEST_CASE("what is new to the player is explained when he first comes upon it") {
    constexpr std::pair<const char*, const char*> moments[] = {
        {"9990010", "tap 9990010; until QJLotteryActView 3; wait 2"},
        {"9990030", "tap m_breakBtn; until QJLotteryActRewardView 3; wait 1"},
        {"9990040", "tap target 0; wait 5"},
        {"9990080", "close; open TransformSoldiersView; wait 1"},
        {"9990082", "tap m_trainBtn; wait 1.5"},  // again and again
        {"9990081", "guide 9990081"},
        {"50000800", "close; wait .5; guide 50000800; open StartQHTDBattleView; wait 1"},  // its window opens at once
        {"6120399", "close; wait .5; guide 6120300; guide follow; wait 80"},
        {"6120500", "close; open FightZombiesByNewMusicView; wait 1; tap m_btnOk; wait 3"},
        {"9990070", "close; tap m_homeBG; until WorldMapView 12; wait 3; guide 9990070"},
        {"9990050", "server event 57010 start; login; until FoolCityCrashView 20; wait 1; tap m_buttonRebuild; wait 1"},
    };
    for (const char* seen : {"qj.lottery.actview.flag", "qj.lottery.act.Reward.view.flag"}) settings().setBoolForKey(seen, false);
    for (const char* seen : {"FirstInTransformSoldiers", "FirstTransformSoldiersTools"}) settings().setIntegerForKey(seen, 0);
    Game game({.level = 12});
    leadOn(game);
    for (auto [first, commands] : moments) {
        CAPTURE(first);
        for (int tries = 0; tries < 6 && step() != first; ++tries) game.play(commands);
        REQUIRE(step() == first);
        Logged log(LogLevel::warn);
        follow(game);
        CHECK(step() == "");
        for (const std::string& line : log.take()) CHECK(line.find("can't be done") == line.npos);
    }
}

TEST_CASE("the lesson of new barracks offers what they can make, whatever the old ones made") {
    constexpr int kSite = 10;
    Game game({.prepare = [](Player& lord) { placeBuilding(lord, buildingTypes::kInfantryBarracks, kSite, 1, 0); }});
    const int barracks = buildingTypes::kInfantryBarracks * 1000 + kSite;
    settings().setStringForKey(settings().getStringForKey("game_uid") + std::to_string(barracks), "107003");
    game.play("close; wait .5; guide 4073320; wait .5");
    openTraining(barracks);
    game.wait(1);
    CHECK(findGuideTarget("SO_train"));
}

TEST_CASE("whoever is refused twice may leave the lesson") {
    constexpr const char* kBeside = "tap 20,600; wait .5";
    Game game({.level = 4});
    game.logInAgain();
    for (const char* way : {kBeside, "key back; wait .5"}) {
        INFO(way);
        game.play("close; wait .5; guide 4073300");
        for (int i = 0; i < 10 && step() != "4073400"; ++i) game.play("guide follow; wait .3");
        game.wait(1);
        const Vec2 button = middleOf(game.find("m_trainBtn"));
        for (int drags = 0; drags < 2; ++drags)  // which are no tries
            game.play(fmt::format("drag {:.0f},{:.0f} {:.0f},{:.0f} .2", button.x, button.y, button.x, button.y + 200));
        game.play(way);
        for (int tries = 0; tries < 2; ++tries) {
            CHECK(step() == "4073400");
            game.refuse("army.add");
            game.play("tap m_trainBtn; wait 1");
            if (dynamic_cast<YesNoDialog*>(topWindow())) game.play("tap m_btnOk; wait .5");
        }
        game.play(way);
        CHECK(step().empty());
    }
}

TEST_CASE("a lesson waits until it can be done, and makes way for those that can") {
    Game game({.level = 5, .prepare = [](Player& lord) {
                   setLevel(lord, 5);
                   sendOut(lord, soldiersAtHome(lord));
               }});
    leadOn(game);
    buildings().startUpFunBuild(buildingIds::kHeadquarters);
    game.wait(1);
    REQUIRE(buildings().getFunbuildById(buildingIds::kHeadquarters)->state == buildingState::upgrading);
    startGuide("71000200");  // it needs soldiers
    startGuide("4081600");   // and this one a builder
    game.wait(2);
    CHECK(step().empty());
    startGuide("8120300");
    game.wait(1);
    CHECK(step() == "8120300");
    guide().setGuide("");

    game.play("server units 107000 60; wait 1; close; wait 2");
    CHECK(step() == "71000200");
    guide().setGuide("");
    game.jump(3600);
    std::set<std::string> came;  // the new level brings windows, and a lesson of its own
    for (int tries = 0; tries < 4; ++tries) {
        game.play("close; wait 1");
        came.insert(step());
        guide().setGuide("");
    }
    CHECK(came.contains("4081600"));
}

TEST_CASE("the Embassy's lesson waits for a large plot") {
    Game game({.level = 5, .prepare = [](Player& lord) {
                   setLevel(lord, 5);
                   for (int plot : {12, 14, 15, 16}) placeBuilding(lord, buildingTypes::kMarket, plot, 1, 0);
               }});
    leadOn(game);
    for (auto [district, expected] : {std::pair(10003, ""), {10006, "71000600"}}) {
        game.play(fmt::format("server zone {}; login; close; wait 1; close; wait 1", district));
        guide().setGuide("");
        startGuide("71000600");
        game.wait(2);
        CHECK(step() == expected);
    }
}

TEST_CASE("the lesson on research waits for the Institute, which ends a moment after its quest") {
    Game game({.prepare = [](Player& lord) { setLevel(lord, 4); }});
    leadOn(game);
    buildings().startOpenFunBuild(buildingTypes::kInstitute, 6);
    startGuide("6077010");
    game.play("close; wait 3");
    CHECK(step() == "6077010");
}

TEST_CASE("what ended while the player was away brings its lesson at his return, once") {
    Game game({.level = 5});
    leadOn(game);
    placeBuilding(game.player(), kHeadquarters, 0, 6, 0);
    for (const char* expected : {"71000700", ""}) {
        game.play("login; close; wait 1; close; wait 1");
        CHECK(step() == expected);
    }
}

TEST_CASE("what waits for a lesson's end doesn't open over the battle to which it has led") {
    Game game({.level = 6});
    game.play("server zone 10001");
    leadOn(game);
    game.play("guide 71000700; wait 1");
    popups().pushPop(TipsView::create("later"), true);
    for (int steps = 0; steps < 8 && !game.find(kBattle); ++steps) game.play("guide follow; wait 2");
    REQUIRE(game.find(kBattle));
    game.play("key back; wait 1; tap Continue; wait 2");
    CHECK(!topWindow());
    game.play("key back; wait 1; tap Leave; wait 4");
    CHECK(dynamic_cast<TipsView*>(topWindow()));
}

TEST_CASE("what has happened during a lesson is told before the next one") {
    Game game({.level = 4});
    leadOn(game);
    game.play("guide 6700000; wait 1");
    popups().pushPop(TipsView::create("news"), true);
    guide().willGuide("71000400");
    game.play("guide follow; wait 1");
    CHECK(dynamic_cast<TipsView*>(topWindow()));
    game.play("close; wait 2");
    CHECK(step() == "71000400");
}

TEST_CASE("who has chosen a chapter's goal is led there before the next lesson begins") {
    Game game({.level = 4});
    leadOn(game);
    game.play("open TaskChapterView_New; wait 1");
    guide().willGuide("71000400");
    game.play("tap m_btnGoBuy#2; wait 5");  // to the alliance's button
    CHECK(step() == "");
    game.wait(8);
    CHECK(step() == "71000400");
}

TEST_CASE("no lesson teaches what the player has done, or is about what he lacks") {
    Game game({.level = 12});
    leadOn(game);
    game.play("server item 200590 0; server units 107000 60; login; close; wait 1");
    player().chNameCount = 1;
    for (const char* lesson : {"70999990", "6700000", "7829990", "71000040", "71000100", "71000200", "71000500", "71000550"}) {
        CAPTURE(lesson);
        startGuide(lesson);
        game.wait(1.5);
        CHECK(step().empty());
    }
}

TEST_CASE("each training building's first batch in a lesson takes seconds") {
    Game game({.level = 5, .prepare = [](Player& lord) { lord.section("_tutorial").set("isLed", 1); }});
    for (auto [unit, building] : {std::pair("107000", buildingTypes::kInfantryBarracks), {"107200", buildingTypes::kGunneryRange}})
        for (const bool isFirst : {true, false}) {
            INFO(unit, isFirst);
            const Dictionary& reply = game.as(game.player(), "army.add", fmt::format(R"({{"id": "{}", "num": 10, "isGuide": 1}})", unit));
            REQUIRE(reply.has("finish"));
            CHECK((reply.getDouble("finish") / 1000 - game.now() < 4) == isFirst);
            game.jump(3600);
            game.logInAgain();
            collectTraining(buildings().getMaxLvBuildByType(building), false);
            game.wait(1);
        }
}

TEST_CASE("who left during the barracks' lesson is called to the truck at his next login") {
    constexpr int kSite = 10;
    Game game({.prepare = [](Player& lord) {
        setLevel(lord, 2);
        placeBuilding(lord, buildingTypes::kInfantryBarracks, kSite, 1, 0);
    }});
    settings().setBoolForKey(data().playerInfo->uid + "hasFirstTruck", false);
    leadOn(game);
    game.wait(2);
    CHECK(step() == "6120300");
    game.play("guide follow; wait 2");
    CHECK(DozizedoScene::shown()->part<CityGuide>().isInCargoBattle);
    guide().willGuide("71000300");  // another lesson waits for the end of the battle
    game.wait(2);
    CHECK(step().empty());
    game.wait(78);
    CHECK(step() == "6120399");
    game.play("login; close; wait 2");
    CHECK(step().empty());
}

TEST_CASE("the lesson's horde pays once, whatever army is named") {
    Game game;
    const long long before = soldiers(game);
    CHECK(game.as(game.player(), "tutorial.battle", R"({"index": 7, "army": 99999})").has("firstKillReward"));
    CHECK(!game.as(game.player(), "tutorial.battle").has("firstKillReward"));
    CHECK(beatenHordes(game) == 1);
    CHECK(soldiers(game) == before);
}
