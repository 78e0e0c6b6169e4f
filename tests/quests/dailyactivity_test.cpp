// The page of the day's tasks, among the alliance's rewards.
#include "Ext/utils/textUtils.h"
#include "controller/quests/DailyActiveController.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "scene/cropscene/special/SpeBuild.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/net/GameServer.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

TEST_CASE("a finished task fills the bar, and its crate is claimed once") {
    Game game({.level = 12});
    game.play("open AllianceSignView; wait 1; drag 160,600 480,600 .3; wait 2");
    CHECK(game.text("m_numTTF1") == "45");
    for (const char* points : {"55", "65"}) {  // half of it is done, then all
        runningServer()->realm().turn(game.now(), [&] {
            server::happened(server::lord(game.player().uid), {server::Deed::scouted, 2});
            return true;
        });
        game.play("wait 4");
        CHECK(game.text("m_numTTF1") == points);
    }

    constexpr const char* kClaim = "tap activity crate 20; until DailyActiveBoxInfoView 1; wait .5; tap m_okBtn; wait 2";
    strike(game, "daily.quest.reward", kClaim, [] { CHECK(dailyTasks().boxes.at(20).state == DailyActiveBoxInfo::kReady); });
    game.forgetSent();
    game.play(kClaim);
    CHECK(dailyTasks().curReward == 20);
    CHECK_FALSE(game.find("DailyActiveBoxInfoView"));
    game.play("tap activity crate 20; wait .5");
    CHECK_FALSE(game.find("DailyActiveBoxInfoView"));
    CHECK(game.sent("daily.quest.reward").size() == 1);
    checkSameStock(game);

    game.play("clock 23:59; wait 70");
    CHECK(game.text("m_numTTF1") == "0");
}

TEST_CASE("a locked task names its level, or isn't open yet; the others lead to their place") {
    Game game({.level = 5});
    game.play("open AllianceSignView; wait 1; drag 160,600 480,600 .3; wait 1; drag 320,300 320,700 .3; wait 1; tap task:2700012; wait .7");
    CHECK(game.find(lang("133108", 12)));
    dailyTasks().items["2700012"].accept1 = 30;
    game.play("tap m_btnOk; wait .5; tap task:2700012; wait .7");
    CHECK(game.find(lang("5000303")));
    game.play(
        "tap m_btnOk; wait .5; drag 320,500 320,100 .3; wait 1; tap task:2700008; until DailyActiveItemInfoView 1; wait .5; tap m_goBtn; wait 2");
    CHECK_FALSE(game.find("AllianceSignView"));
}

TEST_CASE("what counted before its task opened is told as that opens") {
    Game game({.level = 5});
    runningServer()->realm().turn(game.now(), [&] {
        server::Player& lord = server::lord(game.player().uid);
        server::happened(lord, {server::Deed::bought});
        server::placeBuilding(lord, server::kHeadquarters, 0, 6, game.now());
        server::happened(lord, {server::Deed::built, 1, server::kHeadquarters, 6});
        return true;
    });
    game.wait(1);
    CHECK(dailyTasks().items.at("2700010").times == 1);
}

static const Game::Start kMember{.level = 12, .prepare = foundWolves};

TEST_CASE("the tab's badge counts the crates that wait") {
    Game game(kMember);
    game.play("tap m_allianceKuang; until AllianceInfoView 3; wait 1; tap entry:5000105; until AllianceSignView 3; wait 1; "
              "drag 160,600 480,600 .3; wait 1");
    const auto badge = [&] {
        Node* node = game.find("m_activeBtn")->findByName("m_badge");
        return node->isVisible() ? textOf(node->findByName("m_badgeCount")) : "";
    };
    CHECK(badge() == "2");
    for (auto [points, left] : {std::pair{20, "1"}, {40, ""}}) {
        game.play(fmt::format("tap activity crate {}; until DailyActiveBoxInfoView 1; wait .5; tap m_okBtn; wait 2", points));
        CHECK(badge() == left);
    }
}

TEST_CASE("the tavern, where it is shown, leads to the day's tasks") {
    Game game(kMember);
    DozizedoScene::shown()->part<CitySpecials>().find(specialIds::kTavern)->showBoxBuildBtnsView();
    game.play("wait .8; tap " + lang("133190") + "; until AllianceSignView 3; wait 1");
    CHECK(game.find("activity crate 20"));
}

TEST_CASE("the task to sign in leads there, and is done by it") {
    Game game;
    REQUIRE(dailyTasks().activePoints == 0);
    game.play("open AllianceSignView; wait 1; drag 160,600 480,600 .3; wait 1; tap task:2700002; until DailyActiveItemInfoView 1; wait .5; "
              "tap m_goBtn; until PortActView 3; wait 1; tap m_rwdBtn; wait 3");
    CHECK(game.sent("signIn.reward").size() == 1);
    CHECK(dailyTasks().activePoints == 10);
}
