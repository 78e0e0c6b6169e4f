// From the list of events to their places on the map, by taps.
#include "controller/marches/marchActions.h"
#include "records/allianceevents/SiegeState.h"
#include "server/alliance/alliance.h"
#include "server/holidays/holidays.h"
#include "server/stock.h"
#include "tests/world/map.h"
#include "view/allianceevents/allianceevents.h"

static const char* toEvents = "wait 1; tap TheActivity; until ActivityListView 2; wait .5; ";

// As if the phone slept while his troops are out.
static void untilHome(OnMap& game) {
    for (int way = 0; way < 6 && !server::marchesOf(game.player().uid).empty(); ++way) {
        game.jump(std::max(0., game.ownMarch().end / 1000 - game.now()));
        game.wait(2);
    }
    REQUIRE(server::marchesOf(game.player().uid).empty());
    if (!WorldMapView::instance()) game.enter();
}

TEST_CASE("a boss is announced with a countdown; then its page leads a member to it, and another lord to join an alliance") {
    Game game({.level = 12});
    game.play("server event 57004 soon 7200; login; wait 1; " + std::string(toEvents) + "tap event:57004; until AllianceActBossView 2");
    CHECK(game.find("m_readyTime"));
    game.play("close; server event 57004 start; login; wait 1; open AllianceActBossView; wait .5; tap m_btnAddAlliance; wait 1");
    CHECK(game.find("JoinAllianceView"));
    foundWolves(game.player());
    game.play("close; login; wait 1; open AllianceActBossView; wait .5; tap m_btnBattle; wait 4");
    const auto centre = WorldMapView::instance()->ground().centreTile();
    const WorldCityInfo* boss = world().getWorldCityInfo(tileAt(int(centre.x), int(centre.y)));
    REQUIRE(boss);
    CHECK(boss->type == kBossTile);
}

TEST_CASE("a guest with a ticket goes by taps from the list of events to the launch centre, holds its throne, and wins") {
    Game game({.level = 16, .prepare = foundWolves});
    game.play("server event 57026 start; server event 57026 stage; server item 200002 1; login; wait 1; " + std::string(toEvents) +
              "tap event:57026; until GreatLaunchCenterDetailView 2; wait 1; tap m_mapBtn; wait 5");
    REQUIRE(world().isInGreatLaunchCenter());
    const worldGrid::Tile land = worldGrid::tileOf(server::nearestFree({server::kLaunchCentre, tileAt(560, 600)}, 2));
    const auto ask = [&] {
        showOnWorldMap(placeAt(worldGrid::indexOf(land), server::kLaunchCentre), true);
        game.play("wait 2; tap relocate; wait 1");
    };
    ask();
    CHECK(game.find(lang("171777")));
    game.play("server item 200455 1; wait 1");
    ask();
    game.play(
        "tap m_moveBtn; until CrossServerAlertPopUpView 2; wait .5; tap m_confirmBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 5");
    CHECK(game.player().kingdom() == server::kLaunchCentre);

    game.play("server event 57026 stage; server units 107000 500");
    afterMarchDeploy({.target = placeAt(worldGrid::kThroneIndex), .haveOwner = kOwned, .soldiers = server::wireOf("107000", 500)});
    game.wait(1);
    REQUIRE(!server::marchesOf(game.player().uid).empty());
    game.jump(server::marchesOf(game.player().uid)[0]->end / 1000 - game.now() + 605);
    game.play("wait 2; wait .1");
    openLaunchCentre();
    game.wait(1);
    CHECK((game.find("Iron Wolves") && game.find("10")));
    game.play("tap " + lang("launch_centre_users") + "; wait .5");
    CHECK(game.find("(IRW)" + game.player().name()));
    game.jump(290 * 60);
    CHECK(game.player().kingdom() == server::kFirstKingdom);
}

TEST_CASE("whose city falls at the launch centre goes home by a tap") {
    Game game({.level = 16});
    game.play("server event 57026 start; server event 57026 stage; server item 200002 1; server item 200455 1");
    game.as(
        game.player(), "cross.world.mv", R"({"point": 0, "serverId": 3, "type": 5, "itemUUid": "item200002", "ticketUUid": "item200455"})");
    game.play("login; wait 2; server destroy; until cityCrash 3; wait 1");
    REQUIRE(world().isInSelfServer(server::kLaunchCentre));
    game.play("tap m_GreatLaunchCenterButton; wait 5");
    CHECK(world().isInSelfServer(server::kFirstKingdom));
    CHECK(world().getSelfCityIndex() == server::cityOf(game.player()).index);
}

TEST_CASE("one rally wounds a boss, and the next one kills it") {
    OnMap game({.level = 16, .prepare = foundWolves}, "server event 57004 start");
    const server::Place place{server::kFirstKingdom, game.as(game.player(), "get.act.boss.point").getInt("id")};
    const auto [x, y] = place.tile();
    const auto strength = [&] { return server::siteAt(place) ? server::sizeOf(server::troopsAt(*server::siteAt(place))) : 0; };
    const auto rally = [&] {
        game.play("server units 107000 3000");
        game.look(x, y);
        game.tap(x, y);
        game.play("tap m_btn; until AllianceMassTeamView 2; wait .5; tap m_btnConfirm; wait .5");
        game.marchOut();
        game.play("until AllianceWarDetailView 3; close");
        untilHome(game);
    };
    constexpr int kFresh = 50000;  // in the outer zones one rally would do
    server::editSite(place)->troops = {{"107000", kFresh}};
    rally();
    CHECK((strength() > 0 && strength() < kFresh));
    REQUIRE(server::editSite(place));
    server::editSite(place)->troops = {{"107000", 5}};
    rally();
    CHECK(strength() == 0);
}

TEST_CASE("reinforcements fight the siege's hordes at an ally's city, and the kills are their lord's") {
    OnMap game({.level = 12, .prepare = foundWolves});
    server::Player& ben = game.neighbour("Ben", 304, 300);
    server::joinAlliance(ben, server::allianceOf(game.player())->uid);
    ben.section("_units").removeAllObjects();
    game.refresh();
    game.tap(304, 300);
    game.press("reinforce");
    game.press("m_sendBtn");
    game.marchOut();
    game.arrive();
    game.player().section("_units").removeAllObjects();  // nobody else of his is left
    game.play("server event 57003 start 10800");
    REQUIRE(game.as(game.player(), "monster.siege.start").has("pointId"));
    for (int wave = 2; wave <= 8; ++wave) game.play("server siege wave");  // the first ones fall to the towers
    game.skip(65);
    openSiegeRewards();
    game.wait(1);
    CHECK(siegeState().info.userKill > 0);
}

TEST_CASE("a tap on a jester sends a visit, which brings tokens home") {
    OnMap game({.level = 12}, "server event 57010 start");
    const auto [x, y] = worldGrid::tileOf(server::nearestJester(game.player()));
    game.look(x, y);
    game.tap(x, y);
    game.press("m_btn");
    CHECK(game.ownMarch().method == kFestiveMarch);
    untilHome(game);
    const int tokens = server::itemCount(game.player(), itemIds::kJesterToken);
    CHECK((tokens >= 1 && tokens <= 3));
    CHECK(world().activityMarchesToday == 1);
}
