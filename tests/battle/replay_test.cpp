/*
 * Plays battle reports in a running game and checks the figures on screen, the speed, the result
 * window and the way back. Reports come from the test server or from canned replies, through
 * BattleManager, which can also be handed one directly to parse. What the scene shows is compared
 * with the shared BattleObjectManager. Bad reports must leave energy, scene and the kept report as
 * they were.
 */
#include "controller/battle/BattleManager.h"
#include "controller/battle/GmController.h"
#include "controller/core/SceneController.h"
#include "onScreen.h"
#include "records/data.h"
#include "scene/battle/BattleScene.h"
#include "server/battle/fight.h"
#include "tests/game.h"
#include "tests/test.h"
#include "view/hud/UIComponent.h"
#include <random>

static int sceneId() { return SceneController::getInstance()->currentSceneId; }

// The report travels as text inside the reply, so a test can put in broken JSON as easily as a
// good document.
static Dictionary* replyWith(const std::string& report) {
    Dictionary* reply = Dictionary::create();
    reply->set("report", report);
    return reply;
}

// Adds up only standing units of kind 0 on that side, 0 for the attackers and 1 for the defenders;
// other kinds and the fallen are left out.
static int forcesShown(int side) {
    int sum = 0;
    for (BattleUnit* unit : allOf<BattleUnit>())
        if (unit->getId().side == side && unit->getId().kind == 0 && unit->isStanding()) sum += unit->getForces();
    return sum;
}

TEST_CASE("the test victory shows every kind of step, ends on the survivors, and plays again three times as fast") {
    Game game({.level = 6});
    game.play("open BattleVictory; until BattleScene");
    CHECK(!UIComponent::getInstance());
    const int sent = forcesShown(0);
    std::set<std::string> actions;
    // Registered once the battle scene is up, because the layer belongs to the current scene. The
    // set is declared before the observers and so outlives the callback that fills it.
    Observers ears(SceneController::getInstance()->getSceneLayer());
    ears.on("battle_sequence_result", [&](BattleResult* step) { actions.insert(step->action); });

    double begun = game.now();
    game.play("until BattleResulView 60");
    // Two seconds are taken off as a part that doesn't change with the speed. If the first run
    // took 32 seconds, slow is 30, and the fast one should take about 10 + 2.
    const double slow = game.now() - begun - 2;
    CHECK(actions == std::set<std::string>{"gj", "jn", "mv", "sk", "xj"});
    CHECK(game.text("m_resultTxt") == "Victory");
    CHECK(forcesShown(0) == BattleObjectManager::shared()->attRemainForces);
    CHECK(game.find(fmt::format("pos=0,force={}", allOf<BattleScene>()[0]->getUnitByIndex(0, 0)->getForces())));
    CHECK(allOf<BattleScene>()[0]->getUnitByIndex(1, 0)->getSoldier()->checkSoldierDie());

    game.play("wait 1; tap m_replayBtn");
    begun = game.now();
    game.play("wait 0.4; tap m_x3Btn");
    // Read shortly after the restart, when the full forces must be back and no blow has landed
    // yet.
    CHECK(forcesShown(0) == sent);
    game.play("until BattleResulView");
    CHECK(game.now() - begun - 2 == doctest::Approx(slow / 3).epsilon(0.15));
    CHECK(forcesShown(0) == BattleObjectManager::shared()->attRemainForces);
    game.play("wait 1; tap m_backBtn; until DozizedoScene; wait 2");
    CHECK(UIComponent::getInstance()->isVisible());
    // The x3 button changed the stored speed, so it is put back to 1.
    data().battleSpeed = 1;
}

TEST_CASE("a defeat leads back to the world, a double fall is a draw; a standstill opens no result") {
    Game game({.level = 6});
    data().battleSpeed = 1.f / 3;
    goToWorld();
    game.play("wait 4; open BattleDefeat; until BattleResulView");
    CHECK(game.text("m_resultTxt") == "Defeat");
    game.play("wait 1; tap m_backBtn; wait 3");
    CHECK(sceneId() == kWorldScene);

    // Both strike in round 0 for 6 rounds and take 5 of the other's 5 soldiers, so both fall, and
    // winside 2 must read as a draw.
    game.answer(
        "fight.test",
        replyWith(R"({"battlereport": {"winside": 2, "maxRound": 6, "report": "1_1_1|gj|2_1_1|0|6|5|sh|5;2_1_1|gj|1_1_1|0|6|5|sh|5"},
        "attacker": {"member": "1|107000|5|5|1|1"}, "defender": {"member": "1|107000|5|5|1|1"}})"));
    game.play("open BattleDraw; wait 1; until BattleResulView");
    CHECK(game.text("m_resultTxt") == "Draw");

    game.play("open BattleDraw; wait 1");
    // This time defenders are left standing. No result window may open even after 32 seconds, so
    // the back key is the way out.
    game.skip(32, 0.1);
    CHECK(!game.find("BattleResulView"));
    CHECK(forcesShown(0) == BattleObjectManager::shared()->attRemainForces);
    CHECK(forcesShown(1) > 0);
    game.play("key back; until DozizedoScene");
    data().battleSpeed = 1;
}

TEST_CASE("only a good report costs energy, replaces the kept one and changes the scene") {
    Game game({.level = 6});
    game.play("server gm 1; wait 0.2");
    const int energy = data().energy;
    // A refusal, an empty report, a cut one and no reply at all. CCSafeObject holds on to them,
    // since autoreleased objects would be gone once frames have run.
    const CCSafeObject<Dictionary> replies[] = {server::refusal("115282"), replyWith(""), replyWith("{\"battlereport\":"), nullptr};
    for (Dictionary* reply : replies) {
        game.answer("fight.test", reply);
        BattleManager::shared()->requestBattleInfo(0, 0, 5);
        // A null reply is given 40 seconds instead of one before the state is checked.
        game.skip(reply ? 1 : 40);
        CHECK(sceneId() == kCityScene);
        CHECK(data().energy == energy);
        CHECK(UIComponent::getInstance()->isVisible());
    }
    // 77 is an odd enough number to recognise this very report later on.
    game.play("server fight 107000=77 vs 107100=5");
    BattleManager::shared()->requestBattleInfo(0, 0, 5);
    game.play("until BattleScene");
    CHECK(data().energy == energy - 5);
    CHECK(forcesShown(0) == 77);
    CHECK(!BattleManager::shared()->parseBattleReport(replyWith("nonsense")));
    // Parsing null falls back on the kept report, so this shows that the nonsense just refused
    // hasn't replaced it.
    CHECK(BattleManager::shared()->parseBattleReport(nullptr));

    game.logInAgain();
    // A new login drops the kept report; the same fight can then still be had through the mail.
    CHECK(!BattleManager::shared()->parseBattleReport(nullptr));
    BattleManager::shared()->mailFightReport("1");
    game.play("until BattleScene");
    CHECK(forcesShown(0) == 77);
}

TEST_CASE("a cut or garbled document gives a text or a shorter replay") {
    Game game({.level = 6});
    game.play("server gm 1");
    const std::string good = game.as(game.player(), "fight.test", R"({"id": 1})").getString("report");
    // A fixed seed, so that a failure comes up again on the next run.
    std::mt19937 dice(3);
    int played = 0;
    for (int i = 0; i < 60; ++i) {
        std::string bad = good;
        // One to eight harms: document 9 gets 1 + 9 % 8 = 2.
        for (int harms = 1 + i % 8; harms > 0; --harms) {
            constexpr const char* rubbish[] = {"", "|", ";", "_", "-", "9", "2147483647", "-2147483648"};
            const size_t place = dice() % bad.size();
            // Only digits are hit, except in every tenth document, where separators and quotes may
            // go too. That keeps most of the JSON readable, so that the harm reaches the battle's
            // figures.
            if (std::isdigit(bad[place]) || i % 10 == 0) bad.replace(place, 1 + dice() % 3, rubbish[dice() % std::size(rubbish)]);
        }
        CAPTURE(bad);
        if (!BattleManager::shared()->parseBattleReport(replyWith(bad))) continue;
        ++played;
        BattleManager::goToBattle();
        game.skip(20, 0.8);
    }
    // Without this the test would also pass if every harmed document were refused.
    CHECK(played > 30);
    game.play("close; key back; until DozizedoScene");
}

TEST_CASE("the demo switch is a game master's alone, and ends with his flag or his login") {
    Game game({.level = 6});
    // The box has no parent, so CCSafeObject must keep it alive across the frames and the login.
    const CCSafeObject<Node> box = Node::create();
    box->addChild(Node::create(), 0, 2);
    // Returns what the controller holds afterwards, not what was asked for.
    const auto turnOn = [&] {
        GmController::getInstance()->setDemoBattle(box, true, true);
        return GmController::getInstance()->getDemoBattle();
    };
    CHECK(!turnOn());
    CHECK(!box->isVisible());
    game.play("server gm 1; wait 0.2");
    CHECK(turnOn());
    CHECK(box->isVisible());
    game.logInAgain();
    CHECK(!GmController::getInstance()->getDemoBattle());
    // The login cleared the switch but not the flag, so turning it on works again without a new
    // command.
    CHECK(turnOn());
    game.play("server gm 0; wait 0.2");
    CHECK(!GmController::getInstance()->getDemoBattle());
}
