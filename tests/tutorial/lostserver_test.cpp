// The server goes away in the middle of the opening, and comes back.
#include "Ext/serviceSettings.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "desktop/server_hook.h"
#include "controller/city/cityShorthands.h"
#include "newcomer.h"
#include <set>
#include "server/net/GameServer.h"

static std::string scene() { return settings().getStringForKey(data().playerInfo->uid + "guideStep"); }

// In every other scene it stays away until the game gives up and asks.
static void loseServer(Game& game, bool forLong) {
    if (forLong) service::useServer("127.0.0.1", 1);
    runningServer()->dropAll();
    game.wait(1);
    if (!forLong) return game.wait(3);
    for (int i = 0; i < 120 && !netHooks().isAsking(); ++i) game.wait(0.5);
    CHECK(netHooks().isAsking());
    service::useServer("127.0.0.1", runningServer()->port());
    game.play("tap m_btnOk; wait 1");
    for (int i = 0; i < 60 && (!data().loggedIn || SceneController::getInstance()->currentSceneId != kCityScene); ++i) game.wait(0.5);
    game.wait(2);
}

TEST_CASE("each scene of the opening goes on after the server was lost") {
    Newcomer game;
    game.begin();
    game.goToCity();
    game.wait(1);
    std::set<std::string> cut;
    for (int i = 0; i < 100 && isBeingLed(); ++i) {
        if (const std::string now = scene(); !now.empty() && cut.insert(now).second) {
            CAPTURE(now);
            loseServer(game, cut.size() % 2 == 0);
            CHECK(NetController::shared()->isConnected());
            CHECK(data().loggedIn);
        }
        game.play("guide follow; wait .3");
    }
    CHECK(cut.size() >= 5);
    CHECK(!GuideController::needGuide());
    CHECK(buildings().getBuildNumByType(buildingTypes::kFarm) == 2);
}
