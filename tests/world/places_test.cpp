// Moving the city, favourites, going to a tile, the minimap and other kingdoms, by real taps.
#include "controller/items/ToolController.h"
#include "controller/marches/marchActions.h"
#include "engine/ui/edit_box.h"
#include "map.h"
#include "records/heroes/HeroState.h"
#include "server/alliance/alliance.h"
#include "tests/mishaps.h"
#include "view/world/world.h"

static void offerPlace(OnMap& game, int x, int y) {
    game.look(x, y);
    game.tap(x, y);
    game.press("relocate");
    REQUIRE(game.find("MoveCityPopUpView"));
}
static void confirmMove(OnMap& game) { game.play("tap m_moveBtn; until YesNoDialog 2; wait 0.5; tap m_btnOk; wait 5"); }
static bool mayMove(OnMap& game) { return static_cast<ControlButton*>(game.find("m_moveBtn"))->isEnabled(); }
static int held(int item) { return ToolController::getInstance()->getToolInfoById(item).getCNT(); }

static void dragLikeness(OnMap& game, worldGrid::Tile from, worldGrid::Tile to) {
    auto onScreen = [&](worldGrid::Tile tile, float beside) {
        const Vec2 middle = game.map().getViewPointByTilePoint(Vec2(tile.x, tile.y));
        const Vec2 point = game.map().ground().convertToWorldSpace(middle + Vec2(beside, 40));
        return fmt::format("{},{}", int(point.x), int(point.y));
    };
    game.play(fmt::format("drag {} {} 0.2; wait 0.5", onScreen(from, 0), onScreen(to, 40)));
    CHECK(game.find("cityLikeness")->getChildren().back()->getPosition().x == 0);  // it has settled on its ground
}

static worldGrid::Tile freePlaceNear(int x, int y) { return worldGrid::tileOf(server::nearestFree(OnMap::place(x, y), 2)); }

TEST_CASE("a city is dragged, shows red where it can't stand, and moves by item and then for gold") {
    OnMap game({.level = 12}, "server item 200002 1; server item 200005 0");
    const worldGrid::Tile first = freePlaceNear(305, 305), blocked{first.x + 1, first.y + 1};
    game.play(fmt::format("server spawn horde 1 {} {}; wait 0.5", blocked.x, blocked.y));
    offerPlace(game, first.x, first.y);
    CHECK((mayMove(game) && !game.find("taken")));
    dragLikeness(game, first, blocked);
    CHECK((!mayMove(game) && game.find("taken") && game.find("free")));
    dragLikeness(game, blocked, first);
    confirmMove(game);
    CHECK(world().getSelfCityIndex() == worldGrid::indexOf(first));
    CHECK(held(itemIds::kRelocation) == 0);
    CHECK(!settings().getBoolForKey(game.player().uid + "isFirstHelpMoveCity", true));

    const worldGrid::Tile second = freePlaceNear(295, 295);
    const int gold = data().playerInfo->gold;
    offerPlace(game, second.x, second.y);
    CHECK(game.text("m_countLabel") == "1,000");
    game.refuse("world.mv.gold");
    confirmMove(game);
    CHECK(data().playerInfo->gold == gold);
    game.play("close; wait 0.5");
    offerPlace(game, second.x, second.y);
    confirmMove(game);
    CHECK(data().playerInfo->gold == gold - 1000);
    CHECK(server::cityOf(game.player()).tile() == second);
    CHECK(!game.find("cityLikeness"));
    checkSameStock(game);
}

TEST_CASE("before he moves to another State, who holds prisoners is told that they go free") {
    Game game({.level = 16});
    HeroInfo& convict = heroState().heroMap["777_240001"];
    convict.heroUid = "777";
    convict.heroState = HERO_CAPTURED;
    game.play("open CrossServerAlertPopUpView; wait .5");
    CHECK(game.text("m_hintText").ends_with(lang("move_frees_prisoners")));
}

TEST_CASE("a move to the leader takes its own item, which then cools down; the minimap shows him") {
    OnMap game({.level = 12}, "server item 200008 2");
    const worldGrid::Tile seat = freePlaceNear(400, 300);
    server::Player& leader = game.neighbour("Mara", seat.x, seat.y);
    server::foundAlliance(leader, "Ashen", "ASH");
    game.play("server alliance join ASH; wait 1");
    REQUIRE(data().playerInfo->isInAlliance());

    game.play("close; tap m_miniBG; until MinimapView 2; wait 1");
    CHECK(game.find("position_lord.png"));
    game.play("close; wait 0.5");

    const auto moveToHer = [&] {
        offerMoveTo(server::nearestFree(server::cityOf(leader), 2));
        game.play("until MoveCityPopUpView 3; wait 1");
        confirmMove(game);
    };
    strike(game, "world.mv", moveToHer, [] { CHECK(world().getSelfPoint() == Vec2(300, 300)); });
    moveToHer();
    CHECK(held(itemIds::kAllianceRelocation) == 1);
    CHECK(worldGrid::stepsBetween(server::cityOf(game.player()).tile(), seat) < 5);

    offerMoveTo(server::nearestFree(server::cityOf(leader), 2));
    game.play("until MoveCityPopUpView 3; wait 1");
    CHECK(game.text("m_timerLabel").starts_with(lang("104409")));
    confirmMove(game);
    CHECK((held(itemIds::kAllianceRelocation) == 1 && held(itemIds::kRelocation) == 1));

    game.play("close; wait 0.5; tap m_miniBG; until MinimapView 2; wait 1");  // next door, and still a marker of her own
    const Node *own = game.find("position_city.png"), *hers = game.find("position_lord.png");
    CHECK(own->getPosition().distance(hers->getPosition()) > own->boundingBox().size.width);
    game.play("tap position_lord.png; wait 1.5");
    CHECK(game.map().ground().centreTile().distance(Vec2(seat.x, seat.y)) < 2);
}

static void dragFavorite(OnMap& game, Vec2 way) {
    const Vec2 row = game.find("m_gotoButtonNode")->getParent()->convertToWorldSpace({250, 50});
    game.play(fmt::format("drag {},{} {},{} 0.2; wait 0.5", int(row.x), int(row.y), int(row.x + way.x), int(row.y + way.y)));
}

TEST_CASE("a favourite's row opens at a swipe to the left, and only then") {
    OnMap game({.level = 12});
    game.play("tap m_faveBG; until FavoriteList 2; wait 1");
    for (const auto [way, rests] : {std::pair<Vec2, float>{{-20, 60}, 0}, {{-100, 0}, -230}, {{100, 0}, 0}, {{-100, 5}, -230}}) {
        dragFavorite(game, way);
        game.play("wait 1");
        CHECK(game.find("m_gotoButtonNode")->getPositionX() == rests);
    }
    game.play("tap 320,60; wait 0.5");
    CHECK(game.find("m_gotoButtonNode")->getPositionX() == 0);
}

TEST_CASE("each Commander reads the States' names in his own language") {
    Game game;
    server::Player& mei = game.addLord("Mei");
    mei.state->set("_language", "zh_CN");
    const auto nameFor = [&](server::Player& reader) {
        return game.as(reader, "cross.server.ls").getArray("list")->getDictionary(0)->getString("name");
    };
    CHECK(nameFor(mei) == "铁疆");
    CHECK(nameFor(game.player()) == "Ferrowmark");
}

TEST_CASE("the list of kingdoms is zoomed within its limits, and a pinch is no tap") {
    OnMap game;
    game.play("open ServerListPopUpView; wait 1");
    for (const auto [factor, scale] : {std::pair{3., 1.25}, {0.3, 0.77}}) {
        game.play(fmt::format("pinch 320,500 {} 0.3; wait 1", factor));
        REQUIRE(game.find("ServerListPopUpView"));
        CHECK(game.find("kingdom1")->getParent()->getScale() == doctest::Approx(scale));
    }
}

TEST_CASE("a kingdom that was tapped is shown, though the list comes again meanwhile") {
    OnMap game;
    game.play("open ServerListPopUpView; wait 1; tap kingdom2; wait 0.1");
    world().getServerList();
    game.wait(3);
    CHECK(world().getCurrentServerId() == 2);
}

TEST_CASE("favourites are added, filtered, renamed from another kingdom, visited and deleted") {
    OnMap game({.level = 12}, "server spawn field 1 302 300");
    game.tap(302, 300);
    game.play(
        "tap m_addBtn; until AddFavorite 2; wait 0.5; tap m_icon3; tap m_btnOk; wait 1; tap m_faveBG; until FavoriteList 2; wait 0.5");
    CHECK(game.text("m_position") == lang("108763", 1, 302, 300));
    CHECK(game.find("m_newMark"));
    game.press("m_tab2");
    CHECK(game.text("m_name") == "Horde");
    game.play("close; wait 0.5");

    showOnWorldMap(placeAt(worldGrid::kThroneIndex, 2));
    game.play("wait 3; open FavoriteList; wait 0.5; tap m_tab3; wait 0.5");
    dragFavorite(game, {-100, 0});
    game.play("tap m_editBtn; until AddFavorite 2; wait 0.5; tap m_nameEdit");
    static_cast<EditBox*>(game.find("m_nameEdit"))->setText("");
    game.play("type A name of twenty-five signs\\n; wait 0.3; tap m_btnOk; wait 1");
    CHECK(game.text("m_name") == "A name of twent");
    CHECK(world().favorites.size() == 4);

    game.play("tap m_name; wait 3");
    CHECK(world().getCurrentServerId() == 1);
    CHECK(game.offers("occupy"));

    game.play("key back; open FavoriteList; wait 0.5");
    dragFavorite(game, {-100, 0});
    const char* remove = "tap m_btnDel; until YesNoDialog 2; wait 0.5; tap m_btnOk; wait 1";
    strike(game, "world.favo.del", remove);
    dragFavorite(game, {-100, 0});
    game.loseAnswer("world.favo.del");
    game.play(remove);
    game.reconnect();
    CHECK(!game.reads("A name of twent"));
    CHECK(game.player().list("_favorites").count() == 3);
}

TEST_CASE("typed numbers are kept on the map, and an unknown kingdom is refused") {
    OnMap game;
    game.play(
        "tap m_worldUINode; until MoveToView 2; wait 0.5; tap m_xEdit; type 1500\\n; tap m_zEdit; type 9\\n; tap m_GotoBtn; wait 0.5");
    CHECK(static_cast<EditBox*>(game.find("m_xEdit"))->getText() == "1200");
    CHECK(game.text("m_hintText") == lang("108757"));
    game.play("tap m_zEdit; type 2\\n; tap m_GotoBtn; wait 1");
    CHECK(world().getCurrentServerId() == 2);
    CHECK(game.map().ground().centreTile().x == 1200);
}

TEST_CASE("the minimap leads to a tile, its arrow to the neighbour, and the list to the launch centre") {
    OnMap game;
    settings().setBoolForKey("isMiniMapOpened", false);
    game.look(500, 500);
    game.play("tap m_miniBG; until MinimapView 2; wait 1");
    CHECK(game.reads(lang("103750")));
    CHECK(game.text("m_throneLabel").starts_with(lang("110086")));
    game.play("tap m_settingBtn; wait 0.5; tap m_zoneBtn; wait 0.5");
    CHECK(!game.reads(lang("103750")));
    game.play("close; wait 0.5; tap m_miniBG; until MinimapView 2; wait 1; tap position_city.png; wait 1.5");
    CHECK(!game.find("MinimapView"));
    CHECK(game.map().ground().centreTile().distance({300, 300}) < 2);

    game.look(1150, 600);
    game.play("tap m_miniBG; until MinimapView 2; wait 1");
    CHECK(!game.reads(lang("103750")));
    game.play("tap neighbour; until YesNoDialog 2; wait 0.5; tap m_btnOk; wait 1.5");
    CHECK(!game.find("position_city.png"));
    game.play("tap 320,568; wait 1.4");
    CHECK(game.find("ChangeServerCover"));
    CHECK(world().getCurrentServerId() == 2);

    game.play(
        "wait 3; tap m_miniBG; until MinimapView 2; wait 1; tap m_serverBtn; until ServerListPopUpView 2; wait 1; tap kingdom3; wait .5; tap m_mapBtn; wait 4");
    CHECK(world().isInGreatLaunchCenter());
    game.play("tap m_miniBG; until MinimapView 2; wait 1");
    CHECK((!game.find("neighbour") && !game.find("m_zoneBtn") && !game.find("m_legend")));
    game.play("tap 520,568; wait 1.5");  // 200 points beside the Capitol are 21 tiles here
    CHECK(game.map().ground().centreTile().distance({621, 579}) < 4);
}

TEST_CASE("the way back from a neighbour's minimap leads into that kingdom") {
    OnMap game;
    settings().setBoolForKey("isMiniMapOpened", true);
    game.look(1150, 600);
    game.play("tap m_miniBG; until MinimapView 2; wait 1; tap neighbour; until YesNoDialog 2; wait 0.5; tap m_btnOk; wait 1.5");
    game.play("key back; wait 3");
    CHECK(!game.find("MinimapView"));
    CHECK(world().getCurrentServerId() == 2);
}

TEST_CASE("a young city moves to another kingdom and logs in there") {
    OnMap game({.level = 3}, "server item 200009 1");
    const worldGrid::Tile land = worldGrid::tileOf(server::nearestFree({2, tileAt(100, 100)}, 2));
    showOnWorldMap(placeAt(worldGrid::indexOf(land), 2), true);
    game.play("wait 3; tap settle; wait 1; tap m_confirmBtn; wait 1; tap m_confirmBtn; wait 1");
    if (game.find("YesNoDialog")) game.press("m_btnOk");
    game.play("wait 2; until m_homeBG 30");
    CHECK(game.player().kingdom() == 2);
    CHECK(world().getSelfServerId() == 2);
}

TEST_CASE("a guest moves to the kingdom at war and home again, each time for an item") {
    OnMap game({.level = 16}, "server visit 2 on; server item 200002 2; server item 200005 0");
    for (int kingdom : {2, 1}) {
        const int land = server::nearestFree({kingdom, tileAt(100, 100)}, 2);
        showOnWorldMap({kingdom, land}, true);
        game.play("wait 3; tap relocate; wait 1");
        if (kingdom == 2) game.press("m_btnOk");
        game.play("tap m_moveBtn; wait 1; tap m_confirmBtn; wait 1; tap m_btnOk; wait 3; until m_homeBG 30; wait 2");
        CHECK(server::cityOf(game.player()) == server::Place{kingdom, land});
        CHECK(world().getSelfServerId() == kingdom);
        CHECK(held(itemIds::kRelocation) == kingdom - 1);
        game.enter();
    }
}

TEST_CASE("the last holder of the throne is named in the list of kingdoms") {
    OnMap game({.level = 16}, "server throne open; server units 107000 500");
    afterMarchDeploy({.target = placeAt(worldGrid::kThroneIndex), .haveOwner = kOwned, .soldiers = server::wireOf("107000", 500)});
    game.wait(0.5);
    game.jump(game.ownMarch().end / 1000 - game.now() + 5);
    game.play("wait 2; server throne close; wait 2; close; open ServerListPopUpView; wait 1");
    CHECK(game.reads(lang("110025", game.player().name())));
}
