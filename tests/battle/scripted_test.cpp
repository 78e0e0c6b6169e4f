// Battles over the city, the siege, and the figures that they are made of.
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/LocalController.h"
#include "controller/core/SceneController.h"
#include "engine/host/files.h"
#include "onScreen.h"
#include "records/data.h"
#include "scene/battle/AttackEffectManager.h"
#include "scene/battle/BattleSoldier2.h"
#include "scene/battle/GongJian2.h"
#include "scene/battle/ScriptedBattles.h"
#include "scene/cropscene/CityGuide.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/test.h"
#include "view/hud/UIComponent.h"
#include "view/tutorial/GuideKaAppearView.h"

namespace {
// Works only while the city scene is shown, as the pointer is used unchecked; so do guide() and
// the checks built on them.
DozizedoScene& city() { return *DozizedoScene::shown(); }
CityGuide& guide() { return city().part<CityGuide>(); }

// Fallen units may still be on the scene, so they are sorted out by isAlive() and not by their
// presence.
size_t living(const std::string& resource) {
    return std::ranges::count_if(allOf<GuideUnit>(),
                                 [&](GuideUnit* unit) { return unit->isAlive() && unit->getResourceName() == resource; });
}

// The common ending of the tests that play a battle over the city. It allows 1.5 seconds for the
// last clearing up; then no battle or hero view may be left, the interface must be back, and the
// city must scroll again.
void checkCityIsUsable(Game& game) {
    game.wait(1.5);
    CHECK(allOf<ScriptedBattle>().empty());
    CHECK(allOf<GuideKaAppearView>().empty());
    CHECK(UIComponent::getInstance()->isVisible());
    CHECK(UIComponent::getInstance()->isNewPlot() != 1);
    CHECK(!data().viewportScrollLocked);
    CHECK(city().isCanMove());
}

// A downloaded script, for the length of a test.
struct OwnScript {
    // The file is written to the writable path, where the game finds it under the name of the
    // script that it replaces.
    OwnScript(const char* name, const std::string& text) : path(FileUtils::getInstance().getWritablePath() + name) {
        FileUtils::getInstance().write(path, text);
    }
    // Runs also when a REQUIRE throws, so that later tests don't play this script.
    ~OwnScript() { FileUtils::remove(path); }
    std::string path;
};
// Has just the two groups, the figures under "people" and the steps under "Operation"; either may
// be empty.
std::string scriptOf(const char* people, const char* steps) {
    return fmt::format(R"(<Database><Group id="people">{}</Group><Group id="Operation">{}</Group></Database>)", people, steps);
}
}

TEST_CASE("the intro plays, pauses for the hero, goes on, and ends with the charge of the tamed") {
    Game game({.level = 3});
    // Gathers warnings for the whole play, and the end demands that there were none.
    Logged warnings(LogLevel::warn);
    std::vector<std::string> told;
    Observers ears(&city());
    ears.on("guide_index_change", [&](String* step) { told.push_back(step->str()); });

    game.play("open IntroBattle; wait 4");
    CHECK(!UIComponent::getInstance()->isVisible());
    CHECK(data().viewportScrollLocked);
    CHECK(city().isBattleOn());
    const size_t firstWave = living("tongman");
    CHECK(firstWave > 10);
    CHECK(countNamed("attackEffect") > 10);

    game.play("until GuideKaAppearView");
    // Positions of all units in the order of the scene tree, so that two calls can be compared one
    // to one.
    const auto places = [] {
        std::vector<Vec2> all;
        for (GuideUnit* unit : allOf<GuideUnit>()) all.push_back(unit->getSprPosition());
        return all;
    };
    const auto paused = places();
    game.wait(0.8);
    // The cast hands doctest a plain bool instead of two vectors to print. While the hero's view
    // is up, no unit may move at all.
    CHECK(bool(places() == paused));

    game.skip(17.5, 0.1);
    REQUIRE(guide().getFirstBattle()->isOver());
    // The tamed come in three looks, which are counted together.
    const auto crowd = [] { return living("man1") + living("man2") + living("man3"); };
    const size_t standing = crowd();
    game.skip(9, 0.1);
    CHECK(crowd() < standing);
    // Nine seconds later the charge has cost some of them, with one explosion node each for
    // thirty.
    CHECK(allOf<guideZombieExplode>().size() == 30);

    const size_t besiegers = living("tongman");
    game.skip(10.6, 0.1);
    // The battle must still be there now, so that its removal falls into the two seconds that
    // follow and is told last.
    REQUIRE(guide().getFirstBattle());
    CHECK(allOf<guideZombieExplode>().empty());
    CHECK(living("tongman") < besiegers);
    game.skip(2, 0.1);
    // The whole list is compared, so a step told twice or out of order fails too.
    CHECK(told == std::vector<std::string>{"ka_appear", "tank_appear", "remove_first_battle"});
    CHECK(warnings.take() == std::vector<std::string>());
    checkCityIsUsable(game);
}

TEST_CASE("the two intro scripts use every type of step, and no script names a picture that is missing") {
    Game game({.level = 3});
    Logged warnings(LogLevel::warn);
    // Opened before the scripts are read. The loop lets no game time pass, so the counts further
    // down still refer to this battle's opening seconds.
    game.play("open ZombieBattle; wait 1");
    std::set<int> types;
    for (const std::string name : {"guide_battle.xml", "zombie_battle.xml", "cargo_battle.xml"}) {
        CCRapidXMLParser* script = readBattleFile(name);
        for (const char* group : {"people", "Operation", "Fool"})
            for (auto& [id, record] : *script->getGroupByKey(group)) {
                const ScriptEntry entry{static_cast<Dictionary*>(record)};
                INFO(name, " ", entry.text("id"));
                // Of the two intro scripts only the steps count, picked by the O of "Operation";
                // types of other groups would blur the total of 20.
                if (name != "cargo_battle.xml" && group[0] == 'O') types.insert(entry.whole("type"));
                if (const std::string picture = entry.text("res"); !picture.empty()) CHECK(CCLoadSprite::getSF(picture + ".png"));
                // A resource ending in .png is a numbered series, checked by its last frame: with
                // a framcount of 3 that is number 2. Any other is the stem of a figure, so
                // "tongman" needs tongman_N_standby_0.png and the first frame of four more poses.
                const std::string stem = entry.text("resource");
                if (stem.ends_with(".png")) CHECK(CCLoadSprite::getSF(numbered(stem, entry.whole("framcount") - 1)));
                else if (!stem.empty())
                    for (const char* pose : {"N_standby", "NW_move", "W_standby", "SW_move", "S_move"})
                        CHECK(CCLoadSprite::getSF(fmt::format("{}_{}_0.png", stem, pose)));
            }
    }
    CHECK(types.size() == 20);

    game.skip(2.5, 0.1);
    CHECK(living("helicopter") == 3);
    CHECK(living("fireman") == 4);
    CHECK(living("tongman") == 0);
    game.skip(11, 0.1);
    CHECK(warnings.take() == std::vector<std::string>());
    checkCityIsUsable(game);
}

TEST_CASE("however the intro is broken or broken off, the city is usable afterwards") {
    Game game({.level = 3});
    // Warnings are expected here, so they are caught and not looked at.
    const Logged expected;
    // The script must stay in place while it plays, so the time passes inside the lambda, before
    // the file is removed.
    const auto playOwn = [&](const std::string& text, double seconds) {
        const OwnScript script("guide_battle.xml", text);
        guide().onPlayBattle();
        game.skip(seconds, 0.1);
    };
    // doctest runs the test anew from its top for each subcase, so each gets a fresh game and then
    // the same check at the end.
    SUBCASE("a script without steps") { playOwn(scriptOf("", ""), 2); }
    SUBCASE("a pause for a lesson that doesn't start") {
        // The first step pauses the battle at 0.2 seconds for a lesson. Since that doesn't start,
        // the step at 0.5 must still get its turn.
        playOwn(scriptOf("", R"(<I id="20000" born="0.2" type="7" isPause="1" guideId="1"/><I id="20001" born="0.5" type="3"/>)"), 3);
    }
    SUBCASE("odd ids, and steps without their values") {
        std::string steps;
        // One step for each type from 4 to 21, with ids from 200 to 1050. The %s%n in the names
        // would show up if a name were ever used as a printf format.
        for (int type = 4; type < 22; ++type)
            steps += fmt::format(
                R"(<I id="{}" born="0.1" type="{}" num="14" moveType="1" res="%s%n" resource="%s%n" framcount="3"/>)", 50 * type, type);
        // One figure has half a position, a broken timeline and a huge repeat; the other has no
        // values beyond its birth and type.
        playOwn(scriptOf(R"(<I id="7" born="0.1" action="0,4|x" position="5" repeat="999999999"/><I id="10005" born="0.1" type="1"/>)",
                         steps.c_str()),
                4);
    }
    SUBCASE("the city removes it under the hero's entrance") {
        guide().onPlayBattle();
        // Posted by hand, so that the hero's entrance is under way without playing the lessons
        // before it. Half a second later the battle is taken away beneath it.
        for (const char* name : {"msg_guide_remove_kaAppearView", "guide_collect_troops", "ka_appear", "tank_appear"})
            postNotification(name);
        game.wait(0.5);
        guide().removeFirstBattle();
    }
    SUBCASE("a logout") {
        game.play("open IntroBattle; wait 1");
        postNotification("ka_appear");
        game.logInAgain();
    }
    SUBCASE("another scene") {
        // Leaves for a battle scene in the middle of the intro and comes back, so the city has to
        // be usable after its scene was replaced.
        game.play("open IntroBattle; wait 1; open BattleDraw; until BattleScene; tap m_gobackBtn; until DozizedoScene; wait 2");
    }
    checkCityIsUsable(game);
}

// The path is about 108 long (90 across, 60 up), and the speed is 108, so one walk takes about a
// second. The waits are chosen around that: still at the start, halfway, arrived with the flash
// on, and back at the start.
TEST_CASE("a unit walks its path, repeats its timeline, and takes its flash with it") {
    Game game({.level = 3});
    const OwnScript script(
        "cargo_battle.xml",
        scriptOf(
            R"(<I id="10003" born="0.1" type="1" png="1" resource="a030_1" position="0,0||90,60" speed="108" action="0.25,4,8|1.5,1,3" delay="2" repeat="2"/>
           <I id="10000" born="0" type="1" resource="a010_0" position="0,0"/>)",
            R"(<I id="20000" born="9" type="3"/>)"));
    game.play("open CargoBattle; wait 0.25");
    // Of the two figures only the first counts as a GuideUnit, so index 0 is the walker.
    REQUIRE(allOf<GuideUnit>().size() == 1);
    GuideUnit* unit = allOf<GuideUnit>()[0];
    // Script positions are relative to 750,400 in the city. With that taken off, the results can
    // be compared with the path in the script.
    const auto way = [&] { return unit->getSprPosition() - Vec2(750, 400); };
    CHECK(way().x == 0);
    game.wait(0.7);
    // Across it makes about 90 a second, so 48 is a little over half a second of walking; the wide
    // tolerance allows for whole frames.
    CHECK(way().x == doctest::Approx(48).epsilon(0.2));
    CHECK(unit->getSprite()->getFacing() == "NW");
    // Moving right and up, it uses the NW pictures mirrored.
    CHECK(unit->getSprite()->isFlippedX());
    game.wait(1);
    CHECK(way().y == doctest::Approx(60));
    CHECK(countNamed("attackEffect") == 1);
    game.wait(0.35);
    // The timeline has begun again: the unit is back at its start, and the flash of the first
    // round must be gone.
    CHECK(way().x == 0);
    CHECK(countNamed("attackEffect") == 0);
    game.wait(3);
    CHECK(way().y == doctest::Approx(60));
    CHECK(countNamed("attackEffect") == 1);
    unit->zombieDead();
    // The flash goes at once, while the body's sprite is only gone after the wait; the unit itself
    // outlives its sprite.
    CHECK(countNamed("attackEffect") == 0);
    game.wait(3.6);
    CHECK(!unit->getSprite());

    UnitPlan early{.timeline = {{2, {kUnitMove, 9}}}};
    // A negative time would put the death before the move at 2. It has to land just after the
    // start instead, at 3.
    early.addAfterStart(-3, {kUnitDie, 5});
    CHECK(early.timeline.at(3).status == kUnitDie);
}

TEST_CASE("the cargo battle stands still under windows unless it is ticked; the fool battle ends on the ruined city") {
    Game game({.level = 6});
    game.play("open CargoBattle; wait 1; open KitSample; open HatredRankView; wait 1");  // a guard's tip is up
    // Taken while two windows are open. Twelve seconds of game time under them may add no unit.
    const size_t units = allOf<GuideUnit>().size();
    game.skip(12, 0.1);
    REQUIRE(allOf<GuideUnit>().size() == units);
    // Ticked by hand, the battle goes on in spite of the windows, so it is the frame calls that
    // they hold back.
    for (int i = 0; i < 15; ++i) allOf<BattleCargoSceneNew>()[0]->onEnterFrame();
    CHECK(allOf<GuideUnit>().size() > units);
    game.play("close");
    game.skip(6.5, 0.1);
    // After the windows close it resumes where it stood, so it is still on after 6.5 seconds and
    // ends during the wait of the check that follows.
    CHECK(allOf<BattleCargoSceneNew>().size() == 1);
    checkCityIsUsable(game);

    game.play("open CargoBattleGuide; wait 1");
    const Vec2 camera = city().getTouchLayer()->getPosition();
    game.play("drag 300,500 100,300 0.3; tap 320,500; wait 0.5");
    // During the guided battle neither the drag may move the camera nor the tap open a building's
    // buttons.
    CHECK(bool(city().getTouchLayer()->getPosition() == camera));
    CHECK(!game.find("FunBuildBtnsView"));
    CHECK(allOf<BattleCargoSceneNew>().size() == 1);
    game.skip(8, 0.1);
    checkCityIsUsable(game);

    game.play("open FoolBattle; wait 1");
    CHECK(living("tongman") > 0);
    game.skip(8.5, 0.1);
    // The interface is back before the player has rebuilt, because the crash view belongs to the
    // city and not to the battle.
    game.play("until FoolCityCrashView 2");
    CHECK(UIComponent::getInstance()->isVisible());
    game.play("until m_buttonRebuild; wait 1; tap m_buttonRebuild; wait 3");
    checkCityIsUsable(game);
}

TEST_CASE("the siege: the general walks, arrows fly, the gate breaks, and the city returns") {
    Game game({.level = 3});
    Logged warnings(LogLevel::warn);
    game.play("open BattlefieldScene");
    std::vector<std::string> told;
    // The siege tells its steps on the parent of the scene layer, unlike the intro, which tells
    // them on the city.
    Observers ears(SceneController::getInstance()->getSceneLayer()->getParent());
    ears.on("guide_index_change", [&](String* step) { told.push_back(step->str()); });
    Node* field = SceneController::getInstance()->getSceneLayer()->findByName("m_field");
    // The general is the last soldier in the tree, so the search in tree order finds him at the
    // back.
    BattleSoldier2* general = allOf<BattleSoldier2>().back();
    const Vec2 start = general->getSoldierPosition(), camera = field->getPosition();
    game.wait(4.3);
    // He walks 200 right and 100 down, while the field slides left to keep up with him; no arrow
    // may fly before he has arrived.
    CHECK(general->getSoldierPosition().distance(start + Vec2(200, -100)) < 1);
    CHECK(field->getPosition().x < camera.x);
    CHECK(allOf<GongJian2>().empty());
    game.wait(2);
    CHECK(allOf<GongJian2>().size() > 50);
    game.play("until brokenGate 3");
    game.skip(7.5, 0.1);
    // Both are told before the siege ends, each of them once.
    CHECK(told == std::vector<std::string>{"begin1", "begin2"});
    game.play("until DozizedoScene; wait 2");
    CHECK(warnings.take() == std::vector<std::string>());
    checkCityIsUsable(game);
}

TEST_CASE("a square says its lines in turn, and begins anew after a rest") {
    Game game({.level = 12});
    BattleSoldier2Group* zombies = allOf<BattleSoldier2Group>().back();
    // Makes sure that the last group in the tree is the one whose lines are expected below.
    REQUIRE(zombies->getTag() == 4);
    // Brings the square on screen, as the taps go to real screen points.
    city().onMoveToPos(zombies->getPositionX(), zombies->getPositionY(), kMoveCentre, 0, 1, true, true);
    const auto said = [&](double rest) {
        game.wait(rest);
        // Worked out anew for each tap from the group's current place, ten below its origin.
        const Vec2 point = zombies->convertToWorldSpace({0, -10});
        game.play(fmt::format("tap {},{}; wait 0.2", int(point.x), int(point.y)));
        return game.text("m_talk");
    };
    CHECK(said(1) == "Grrr... yes... Commander...");
    CHECK(said(1.5) == "Infantry... crunchy...");
    CHECK(said(1.5) == "No... biting... friends...");
    CHECK(said(1.5) == "Nice... collar...");
    // This line isn't checked. The pauses of 1.5 seconds so far led on to the next line; only the
    // 10.5 that follow bring back the first.
    said(1.5);
    CHECK(said(10.5) == "Grrr... yes... Commander...");
}
