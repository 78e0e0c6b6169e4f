// The city's half-second tick with a building on every site. It may take 8 % of a frame.
#include "tests/test.h"
#include "measure.h"
#include "controller/city/FunBuildController.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/city/city.h"
#include "tests/game.h"

// Times refreshBuildState in a city full of buildings, first with all of them idle and then with
// all being upgraded. The order counts, as the second case overwrites the state of each record and
// nothing sets it back.
TEST_CASE("the city's tick") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   server::placeBuilding(player, buildingTypes::kHeadquarters, 0, 20, 0);
                   // Sites 52 to 55 are left out; the others from 45 on get a farm of level 12.
                   for (int site = 45; site < DozizedoScene::kSites; ++site)
                       if (site < 52 || site > 55) server::placeBuilding(player, buildingTypes::kFarm, site, 12, 0);
                   for (int site : {29, 30, 31}) server::placeBuilding(player, buildingTypes::kFarm, site, 12, 0);
               }});
    GlobalData& data = *GlobalData::shared();
    auto measure = [&](const char* what) {
        const Rounds times =
            timeRounds(20, [] { FunBuildController::getInstance()->refreshBuildState(*DozizedoScene::shown()); }, [&] { game.skip(0.5); });
        std::printf("%-20s %5.1f%% of a frame, a slow one %5.1f%%: every other tick decides the arrows as well\n", what,
                    times.median / kFrame * 100, times.slow / kFrame * 100);
    };
    for (auto& [id, record] : cityState().buildingMap) record.refreshTime -= 5000;
    measure("idle, with output");
    // The upgrades end 9000 seconds from now, far beyond 20 rounds of half a second, so none is
    // completed while it is measured.
    for (auto& [id, record] : cityState().buildingMap)
        record.state = buildingState::upgrading, record.updateTime = data.getWorldTime() + 9000;
    measure("all being upgraded");
}
