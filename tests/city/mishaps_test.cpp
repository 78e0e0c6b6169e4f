// What a player does in his city, with each request refused and lost.
#include "tests/mishaps.h"
#include "controller/city/FunBuildController.h"
#include "server/city/city.h"
#include "tests/cityPlay.h"
#include "tests/test.h"

const Game::Start kCanGrow{
    .level = 12, .prepare = [](server::Player& player) { server::placeBuilding(player, buildingTypes::kHeadquarters, 0, 13, 0); }};
constexpr const char* kUpgrading = "open BuildUpgradeView2; wait .5; tap m_upBtn; wait 1; open AcceleratePropsView; wait .5";

TEST_CASE("building, upgrading, hurrying and moving outlive a refusal and a lost answer") {
    const MishapStory stories[] = {
        {{}, "", "tap site34; until BuildListView 2; wait 1; tap m_upBtn; until BuildUpgradeView 2; wait 1; tap m_upBtn; wait 1"},
        {kCanGrow, "open BuildUpgradeView2; wait .5", "tap m_instantBtn; wait .5; tap m_btnOk; wait 2"},
        {kCanGrow, kUpgrading, "tap m_useBtn; wait .5; key back; wait 2"},
        {{.level = 8}, "tap 460000011; until FunBuildBtnsView 2; wait 1", "tap m_btn3; wait 1"},  // the diner serves
    };
    replayWithMishaps(stories);
    replayWithMishaps({.level = 8}, [](Game& game) {
        FunBuildController::getInstance()->OpenMoveBuild();
        game.play("wait 1; tap 404000007; wait 1; tap 423000010; until MoveBuildView 2; wait .5; tap m_okBtn; wait 2");
    });
}

TEST_CASE("what was won or bought is there, though only the server knows of it") {
    const struct {
        const char *request, *before, *taps;
    } rows[] = {
        {"online.reward", "open TimeExchangeView; wait 1", "tap m_rwdBtn"},
        {"hospital.cd", "open BuildingHospitalPopUpView; wait 1", "tap m_instantBtn"},
        {"user.pray", "open SacrificePopUpView; wait 2", "tap m_okBtn"},
        {"army.cd", "open ProductionSoldiersView; wait 1", "tap m_immediateBtn"},
        {"item.use", "server item 200377 1; login; wait 2; close; open UseToolView; wait 1", "tap m_useBtn"},  // VIP points
        {"user.equip", "open EquipmentManufactureView; wait 1", "tap m_instantBtn"},
    };
    Game game({.level = 12});
    game.jump(15 * 60);
    for (auto& row : rows) {
        INFO(row.request);
        game.play(std::string("close; wait 1; ") + row.before);
        loseAnswer(game, row.request, [&] { game.play(row.taps); });
        checkSameLord(game);
    }
}
