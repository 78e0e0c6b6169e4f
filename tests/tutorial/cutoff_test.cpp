// The opening with a player who is cut off, refused, unheard or slow.
#include "Ext/GUI/YesNoDialog.h"
#include "controller/city/FunBuildController.h"
#include "controller/stages/QHTDGameController.h"
#include "newcomer.h"
#include "records/city/notices.h"
#include "records/stages/StageState.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "tests/logged.h"
#include "tests/mishaps.h"
#include "view/tutorial/GuideView.h"

TEST_CASE("whoever lets the first defence end before he builds has his harvest, claim and prize all the same") {
    Newcomer game;
    game.begin();
    game.goToCity();
    game.play("wait 1; guide 50000400");
    game.follow("60301000");
    // Nobody builds here: up to 60 skips of 5 seconds, or 300 seconds of game time, let the
    // defence run out by itself. The REQUIRE below makes sure that it ended and that the loop
    // didn't just give up.
    for (int i = 0; i < 60 && cityDefenceGame().stage(); ++i) game.skip(5, 0.1);
    game.skip(5, 0.1);
    REQUIRE(!cityDefenceGame().stage());
    CHECK(GuideController::needGuide());
    game.follow("6080100");
    CHECK(buildings().getBuildNumByType(buildingTypes::kFarm) == 2);
    game.play("guide follow; wait 1");
    // The prize must have been asked for exactly once, although the defence was over before the
    // lesson got to it.
    CHECK(game.sent("task.reward.get").size() == 1);
    if (!step().empty()) guide().setGuide("");  // the first lesson: windows that open by themselves wait for it
    game.play("until QHTDBattleResultView 3");
    checkFreeCity(game);
}

TEST_CASE("who comes back into the first defence hears neither its explanation again nor a word about the Farm that stands") {
    Newcomer game;
    game.begin();
    game.goToCity();
    game.play("wait 1; guide 50000400");
    game.follow("60301000");
    // Logging in anew in the middle of the lesson must bring back the same step, with no window
    // over it.
    game.play("login; wait 3");
    CHECK(step() == "60301000");
    CHECK(!topWindow());
    game.follow("60301050");
    game.play("login; wait 1");
    CHECK(step() == "60301050");
    game.follow("6080100");
}

TEST_CASE("with each request refused once, or lost once, the opening reaches its end") {
    for (const bool isLost : {false, true}) {
        CAPTURE(isLost);
        Newcomer game;
        game.begin();
        game.goToCity();
        // Names already in the set are never struck, so these two requests pass from the start.
        // For the others, insert reports true only at the first sending: that one fails and the
        // next goes through.
        std::set<std::string> struck{"time.heartbeat.check", "stat.tt"};
        game.onRequest = [&](const std::string& request) {
            // An answer of nullptr stands for a lost request, on which the client hears nothing;
            // the other case is a real reply that carries an error code.
            if (struck.insert(request).second) game.answer(request, isLost ? nullptr : server::refusal("E100085"));
        };
        // The limit of 90 turns keeps an opening that is stuck from hanging the test; the checks
        // after the loop then tell of it.
        for (int turn = 0; turn < 90 && isBeingLed(); ++turn) {
            // A failed request may put a question on top, and it has to be answered before the
            // guide is followed further.
            if (dynamic_cast<YesNoDialog*>(topWindow())) game.play("tap m_btnOk; wait .5");
            game.play("guide follow; wait .3");
        }
        // The handler refers to struck, which is destroyed before game, so it is taken away while
        // both still live. Requests sent during the wait below then pass unhindered.
        game.onRequest = nullptr;
        game.skip(40, 0.1);  // until the last one is given up, or sent again
        CHECK(!stageState().towerDefenseInfo.isNewState);
        checkFreeCity(game);
    }
}

TEST_CASE("a question that comes over a step's target is answered first") {
    Game game({.level = 3});
    game.play("guide 4073310; wait 3");
    // A hole wider than 1 shows that the step has found its target. Without this the question
    // would cover nothing, and the test would prove little.
    REQUIRE(guide().view()->hole().size.width > 1);
    YesNoDialog::showYesDialog("That didn't work.");
    game.play("wait 1; tap m_btnOk; wait 1");
    CHECK(!topWindow());
    CHECK(step() == "4073310");
    CHECK(guide().view()->isVisible());
    game.play("guide 71000000; wait 1");  // somebody speaks
    YesNoDialog::showYesDialog("That didn't work.");
    game.play("tap m_btnOk; wait 1");
    CHECK(!topWindow());
    CHECK(step() == "71000000");
    game.play("guide follow");
    CHECK(step() == "71000010");
}

TEST_CASE("a page that opens by itself over a step's target can be left, and the step goes on") {
    Game game({.level = 6});
    // Another lord founds the alliance, so that the player has one to join; its window then opens
    // over the step without his having asked for it.
    server::foundAlliance(game.addLord("Ben", 12), "Night Owls", "OWL");
    game.play("close; wait .5; guide 71000060; wait 2");
    REQUIRE(guide().view()->hole().size.width > 1);
    game.play("server alliance join OWL; wait 1; tap OK; until AllianceInfoView 3; wait 1");
    CHECK(step() == "71000060");
    game.play("key back; wait 1");
    CHECK(!topWindow());
    CHECK(guide().view()->isVisible());
    game.play("guide follow");
    CHECK(step() == "71000070");
}

TEST_CASE("a step still points at what is drawn anew as the player comes back") {
    Game game({.level = 12});
    // Two follows lead from 71001100 to 71001120, the step whose target must survive the trip to
    // the background.
    game.play("close; wait .5; guide 71001100; wait 1; guide follow; wait 1; guide follow; wait 3");
    REQUIRE(step() == "71001120");
    game.play("background; wait 1; foreground; wait 1; guide follow; wait 1");
    CHECK(step() == "71001130");
}

TEST_CASE("news of a new level waits until a fallen city stands again") {
    Game game({.level = 6});
    game.play("close; wait 1; server destroy; until cityCrash 3");
    // Posted by hand while the fallen city's window is up. Nothing may open during the next two
    // seconds; the reward window is awaited only after the rebuild button is tapped.
    postNotification(notice::headquartersUpgraded);
    game.wait(2);
    CHECK(!topWindow());
    game.play("tap m_buttonRebuild; until FortUpReward 12");
    CHECK(!game.find("cityCrash"));
}

TEST_CASE("a fallen city stands before any lesson, and the back key leaves it alone") {
    Game game({.level = 10});
    for (const char* lesson : {"71000010", "71000000"}) {  // one points, one speaks
        CAPTURE(lesson);
        game.play(std::string("close; wait .5; guide ") + lesson + "; wait 2; server destroy; until cityCrash 3; wait 1; key back; wait 1");
        CHECK(!topWindow());
        CHECK(step() == lesson);
        game.play("tap m_buttonRebuild; wait 6");
        CHECK(!game.find("cityCrash"));
        // Rebuilding ends the lesson that the fall interrupted, whereas the back key before it had
        // to leave both window and step as they were.
        CHECK(step().empty());
        // Back to the city, so that the second lesson starts from the same scene as the first.
        game.play("tap m_homeBG; until DozizedoScene 12; wait 2");
    }
}

TEST_CASE("soldiers whose training was never answered are asked for again, or no more when the player has left") {
    constexpr double kPatience = 32;  // seconds: until the game offers to log in anew
    for (const bool leaves : {false, true}) {
        CAPTURE(leaves);
        Game game({.level = 4});
        game.logInAgain();
        game.play("close; wait .5; guide 4073300");
        for (int i = 0; i < 10 && step() != "4073400"; ++i) game.play("guide follow; wait .3");
        game.wait(1);
        // Has to be set before the tap, since the tap is what sends the request that is to stay
        // unanswered.
        game.answer("army.add", nullptr);
        game.play("tap m_trainBtn");
        game.wait(kPatience);
        REQUIRE(dynamic_cast<YesNoDialog*>(topWindow()));
        // The question is closed without choosing either button, so the game doesn't log in anew
        // and the step has to come back by itself.
        topWindow()->closeSelf();
        game.wait(1);
        CHECK(step() == "4073400");
        CHECK(guide().view()->isVisible());
        CHECK(guide().view()->hole().size.width > 1);
        // Leaving must end the lesson for good. If he stays, the same step is followed again and
        // training has to get through this time, on to 4073510.
        if (leaves) {
            game.play("close; wait 1");
            CHECK(step().empty());
            continue;
        }
        game.play("guide follow; wait .5; guide follow");
        CHECK(step() == "4073510");
    }
}

TEST_CASE("a lesson leads to the first district") {
    Game game({.prepare = [](server::Player& lord) {
        server::placeBuilding(lord, server::kHeadquarters, 0, 6, 0);
        lord.section("towerdefense").set("isNewState", false);
    }});
    // Listens from here on, so warnings raised while the windows are closed count as well as those
    // of the lesson.
    Logged log(LogLevel::warn);
    for (int i = 0; i < 6; ++i) game.play("close; wait .5");  // a new city has many
    game.play("guide 71000700");
    // Six follows at most; the step must be empty by then, which means that the lesson has run to
    // its end.
    for (int i = 0; i < 6 && !step().empty(); ++i) game.play("guide follow; wait .5");
    CHECK(step().empty());
    for (const std::string& line : log.take()) CHECK(line.find("can't be done") == line.npos);
}
