// Somebody whose game is killed again and again while it leads him through the opening.
#include "Ext/CCCommonUtils.h"
#include "controller/quests/QuestController.h"
#include "newcomer.h"
#include "server/stock.h"

namespace {
constexpr const char* kEnd = "60800110";  // tells the server that the opening is over

struct Life {
    std::string begins;         // with this scene
    std::set<std::string> cut;  // the steps at which he is killed, once each
};

// One for the steps of each scene, from the scene before; and one for each step from which there is no way back.
std::vector<Life> lives() {
    std::vector<Life> all;
    std::string scene, before;
    bool isOver = false;
    for (std::string step = "50000100"; !step.empty(); step = CCCommonUtils::getPropById(step, "next")) {
        const bool isNewScene = CCCommonUtils::getPropById(step, "mark") == "1";
        if (isNewScene) before = std::exchange(scene, step);
        isOver |= step == kEnd;
        if (isNewScene || isOver) all.push_back({before.empty() ? scene : before, {}});
        all.back().cut.insert(step);
    }
    return all;
}

// What the server knows him to own, once he has claimed his first reward, without the loot of his battle.
std::map<std::string, long long> live(Life life) {
    Newcomer game;
    game.goOnWith(life.begins.c_str());
    for (int turn = 0; turn < 150 && (GuideController::needGuide() || step().starts_with("6080")); ++turn) {
        if (step() == "60800130" && life.cut.contains(kEnd)) guide().setGuide(kEnd);  // it is over in a moment
        game.play(life.cut.erase(step()) ? "login; wait 1" : "guide follow");
    }
    CHECK(life.cut.empty());
    guide().setGuide("");  // the first lesson may have begun
    game.wait(1);
    if (quests().recommended()->id == "2100101") game.play("close; wait 1; tap m_questReceiveBg; wait 1");
    CHECK(quests().recommended()->id != "2100101");
    guide().setGuide("");
    game.wait(1);
    checkFreeCity(game);

    std::map<std::string, long long> all = stockOnServer(game);
    std::set<int> fallen;  // in the city's defence, which goes on meanwhile; the longer he plays, the more
    for (auto& kill : game.sent("towerdefense.kill")) fallen.insert(kill->getInt("zombie"));
    for (const char* loot : {"food", "wood"}) all[loot] -= 100 * (long long)fallen.size();
    for (Dictionary* building : server::rows(game.player().list("building")))
        all[fmt::format("building {} on {}", building->getInt("itemId"), building->getInt("pos"))] = building->getInt("level");
    return all;
}
}

TEST_CASE("killed at each step, the player comes to the end of the opening, and nothing is built or paid twice") {
    const auto unbroken = live({"50000100", {}});
    for (const Life& life : lives()) {
        CAPTURE(life.begins);
        CAPTURE(*life.cut.begin());
        auto owned = live(life);
        for (auto& [what, amount] : unbroken) CHECK_MESSAGE(owned[what] == amount, what);
        CHECK(owned.size() == unbroken.size());
    }
}
