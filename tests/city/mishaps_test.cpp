// What a player does in his city, with each request refused and lost.
#include "controller/city/FunBuildController.h"
#include "server/city/city.h"
#include "tests/mishaps.h"
#include "tests/test.h"

const Game::Start kCanGrow{.level = 12, .prepare = [](server::Player& player) { server::placeBuilding(player, 400000, 0, 13, 0); }};
constexpr const char* kUpgrading = "open BuildUpgradeView2; wait .5; tap m_upBtn; wait 1; open AcceleratePropsView; wait .5";

TEST_CASE("building, upgrading, hurrying and moving outlive a refusal and a lost answer") {
    const MishapStory stories[] = {
        {{}, "", "tap site34; until BuildListView 2; wait 1; tap m_upBtn; until BuildUpgradeView 2; wait 1; tap m_upBtn; wait 1"},
        {kCanGrow, "open BuildUpgradeView2; wait .5", "tap m_instantBtn; wait .5; tap m_btnOk; wait 2"},
        {kCanGrow, kUpgrading, "tap m_useBtn; wait .5; key back; wait 2"},
    };
    replayWithMishaps(stories);
    replayWithMishaps({.level = 8}, [](Game& game) {
        FunBuildController::getInstance()->OpenMoveBuild();
        game.play("wait 1; tap 404000007; wait 1; tap 423000010; until MoveBuildView 2; wait .5; tap m_okBtn; wait 2");
    });
}
