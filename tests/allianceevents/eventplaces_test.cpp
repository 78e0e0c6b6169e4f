// From the list of events to their places on the map, by taps.
#include "server/alliance/alliance.h"
#include "tests/world/map.h"

static const char* toEvents = "wait 1; tap TheActivity; until ActivityListView 2; wait .5; ";

TEST_CASE("a boss is announced with a countdown; then its page leads a member to it, and another lord to join an alliance") {
    Game game({.level = 12});
    game.play("server event 57004 soon 7200; login; wait 1; " + std::string(toEvents) + "tap event:57004; until AllianceActBossView 2");
    CHECK(game.find("m_readyTime"));
    game.play("close; server event 57004 start; login; wait 1; open AllianceActBossView; wait .5; tap m_btnAddAlliance; wait 1");
    CHECK(game.find("JoinAllianceView"));
    server::foundAlliance(game.player(), "Iron Wolves", "IRW");
    game.play("close; login; wait 1; open AllianceActBossView; wait .5; tap m_btnBattle; wait 4");
    const auto centre = WorldMapView::instance()->ground().centreTile();
    const WorldCityInfo* boss = world().getWorldCityInfo(tileAt(int(centre.x), int(centre.y)));
    REQUIRE(boss);
    CHECK(boss->type == kBossTile);
}

TEST_CASE("a guest with a ticket goes by taps from the list of events to the launch centre; without one he is told") {
    Game game({.level = 16});
    game.play("server event 57026 start; server event 57026 stage; server item 200002 1; login; wait 1; " + std::string(toEvents) +
              "tap event:57026; until GreatLaunchCenterDetailView 2; wait 1; tap m_mapBtn; wait 5");
    REQUIRE(world().isInGreatLaunchCenter());
    const worldGrid::Tile land = worldGrid::tileOf(server::nearestFree({server::kLaunchCentre, tileAt(560, 600)}, 2));
    const auto ask = [&] {
        showOnWorldMap(worldGrid::indexOf(land), server::kLaunchCentre, true);
        game.play("wait 2; tap relocate; wait 1");
    };
    ask();
    CHECK(game.find(lang("171777")));
    game.play("server item 200455 1; wait 1");
    ask();
    game.play(
        "tap m_moveBtn; until CrossServerAlertPopUpView 2; wait .5; tap m_confirmBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 5");
    CHECK(game.player().kingdom() == server::kLaunchCentre);
}
