// The map itself: camera, requests, taps, what is drawn and when it goes.
#include "Ext/GUI/FlyHint.h"
#include "Ext/GUI/touchTests.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "desktop/server_hook.h"
#include "map.h"
#include "records/alliance/AllianceInfo.h"
#include "records/download/notices.h"
#include "scene/world/BlackCloud.h"
#include "scene/world/MapGuide.h"
#include "scene/world/MapStreaming.h"
#include "scene/world/WorldMapGenerater.h"
#include "scene/world/marchSprites.h"
#include "server/net/GameServer.h"
#include "tests/logged.h"
#include "view/hud/UIComponent.h"

static void moveBy(OnMap& game, Vec2 tiles) {
    game.map().ground().centreOn(game.map().getViewPointByTilePoint(Vec2(OnMap::kX, OnMap::kY) + tiles));
    game.wait(0.5);
}

static size_t countNodes(const Node* node, const std::string& name = "") {
    size_t count = name.empty() || node->getName() == name;
    for (auto& child : node->getChildren()) count += countNodes(child, name);
    return count;
}

TEST_CASE("map: the globe leads to the own city, and the back key closes a popup before it leads home") {
    OnMap game;
    CHECK(game.reads(lang("108678")));
    CHECK(!game.find("compass"));
    CHECK(!game.find("mapSpinner"));
    game.play("tap 320,568; wait 1");
    CHECK(game.offers("enter"));
    game.play("key back; wait 1");
    CHECK(game.buttons() == "no popup");
    game.play("key back; wait 3");
    CHECK(!WorldMapView::instance());
    CHECK(game.sent("world.leave").size() == 1);
}

TEST_CASE("map: it asks anew only when the camera has strayed far, and the compass leads back") {
    OnMap game;
    game.forgetSent();
    moveBy(game, {3, 3});
    CHECK(game.sent("world.get").empty());
    moveBy(game, {6, 0});
    CHECK(game.sent("world.get").size() == 1);
    moveBy(game, {10, 0});
    CHECK(game.reads("14km"));
    game.tapTwice("compass");  // whose second half opens no land that comes up there
    game.wait(0.8);
    CHECK(game.buttons() == "no popup");
    CHECK(game.map().ground().centreTile().distance({OnMap::kX, OnMap::kY}) < 1.5f);
    CHECK(!game.find("compass"));
}

TEST_CASE("map: who folds or unfolds the HUD's lists by a double tap touches nothing that comes up there") {
    OnMap game({.level = 25}, "server station field; server station camp; server station ruin; wait 1");
    const Vec2 before = game.map().ground().centreTile();
    for (const char* handle : {"m_cdExpansion", "m_cdExpansion", "m_ArrowNode"}) {
        INFO(handle);
        game.tapTwice(handle);
        game.wait(1);
        CHECK(game.buttons() == "no popup");
        CHECK(game.map().ground().centreTile() == before);
    }
}

TEST_CASE("map: a tap opens the tile under the finger at every zoom, tilted or not") {
    for (const bool tilted : {true, false}) {
        settings().setBoolForKey("ISetting_3DWorld", tilted);
        OnMap game;
        for (auto [pinch, zoom] : {std::pair{"wait 0", 1.f}, {"pinch 320,568 0.3 0.5", 0.95f}, {"pinch 320,568 2 0.5", 1.22f}}) {
            game.play(std::string(pinch) + "; wait 1");
            CHECK(game.map().ground().getScale() == doctest::Approx(zoom).epsilon(0.01));
            for (auto [x, y] : {std::pair{300, 300}, {299, 300}, {299, 299}, {300, 299}, {301, 301}, {297, 298}}) {
                CAPTURE(fmt::format("{}, {}: {},{}", tilted, pinch, x, y));
                game.tap(x, y);
                const bool isCity = game.offers("enter");
                CHECK(isCity == (x >= 299 && x <= 300));
                if (isCity || x == 301) CHECK(game.text("m_tilePoint") == (isCity ? "X:300 Y:300" : "X:301 Y:301"));
                game.play("key back; wait 0.3");
            }
        }
    }
    settings().setBoolForKey("ISetting_3DWorld", true);
}

TEST_CASE("map: a tap on any head of a horde means the horde") {
    OnMap game;
    for (int level : {1, 16, 21, 26})  // those that look different
        for (int x : {301, 302}) {     // turned to one side and the other
            game.play(fmt::format("server spawn horde {} {} 302; wait 0.5", level, x));
            for (int i = 0; i < 3; ++i) {
                const Sprite& figure = dynamic_cast<Sprite&>(*game.map().tiles().nodesOf(MonsterTag, tileAt(x, 302)).at(i));
                const SpriteFrame& frame = *figure.getSpriteFrame();
                const float top = frame.getOffset().y + frame.getRect().size.height / 2, kChin = 14;
                const Vec2 head =
                    figure.getPosition() + Vec2(0, top + (0.5f - figure.getAnchorPoint().y) * figure.getContentSize().height - kChin);
                const Vec2 finger = game.map().ground().convertToWorldSpace(head);
                CAPTURE(fmt::format("level {}, figure {} at {}", level, i, x));
                game.play(fmt::format("tap {},{}; wait 1", finger.x, finger.y));
                CHECK(game.find("WildMonsterPopUp"));
                game.play("close; wait 0.5");
            }
        }
}

TEST_CASE("map: a tile's buttons come out from under the HUD, also after a drag") {
    OnMap game;
    const auto checkFree = [&] {
        const NewBaseTileInfo* popup = game.map().taps().popup();
        REQUIRE(popup);
        for (const Rect& part : popup->parts()) {
            const Rect box(popup->getPosition() + part.origin, part.size);
            for (const Rect& each : UIComponent::getInstance()->coveredPlaces()) {
                const Size common = box.intersection(each).size;
                CHECK(std::min(common.width, common.height) < 1);
            }
            CHECK(box.getMinX() >= 0);
            CHECK(box.getMaxX() <= 640);
        }
    };
    moveBy(game, {-1, 1});
    game.tap(OnMap::kX, OnMap::kY);
    game.wait(1);
    checkFree();
    game.play("drag 320,300 390,280 1; wait 2");
    checkFree();

    // Of a city whose middle lies outside.
    game.play("key back; wait 0.5");
    game.look(OnMap::kX, OnMap::kY);
    game.play("drag 400,700 150,700 3; wait 1.5; drag 400,700 320,700 3; wait 1.5; tap 30,592; wait 1.5");
    checkFree();
}

TEST_CASE("map: empty land closes an open popup, and a mountain can't be occupied") {
    OnMap game;
    game.tap(300, 300);
    game.tap(303, 303);
    CHECK(game.buttons() == "no popup");

    int x = 310;
    while (world().tileOrLand(tileAt(x, 300)).terrainType != worldGrid::Terrain::stop) ++x;
    game.look(x, 300);
    game.tap(x, 300);
    game.press("occupy");
    CHECK(game.reads(lang("108733")));
    CHECK(game.offers("occupy"));
}

TEST_CASE("map: the shortest phone shows all buttons around a city, free of the HUD") {
    OnMap game({.level = 12, .screen = "640x852"});
    game.tap(OnMap::kX, OnMap::kY);
    game.wait(2);
    const NewBaseTileInfo* popup = OnMap::map().taps().popup();
    REQUIRE(popup);
    for (int position = 1; position <= 6; ++position) {
        const Node* button = popup->getButton(position);
        if (!button->hasVisibleParents()) continue;
        INFO(button->getName());
        const Rect box = boxInWindow(*button);
        CHECK(box.intersection({{}, window()}) == box);
        for (const Rect& taken : UIComponent::getInstance()->coveredPlaces()) CHECK_FALSE(taken.containsPoint(middleOf(button)));
    }
}

TEST_CASE("map: a young city is told at the tile that it can't move near the Capitol") {
    OnMap game({.level = 3});
    game.look(590, 600);
    int x = 590;
    while (game.typeAt(x, 600) != kEmptyTile) --x;
    game.tap(x, 600);
    game.press("relocate");
    CHECK(game.reads(lang("108878")));
    CHECK(!game.find("MoveCityPopUpView"));
}

TEST_CASE("map: the star adds a favourite, and says so the second time") {
    OnMap game({.level = 12}, "server spawn field 1 302 300");
    game.tap(302, 300);
    game.play("tap m_faveIcon; until AddFavorite 2; wait 0.8; tap m_btnOk; wait 1; close; wait 0.5");
    game.tap(302, 300);
    game.press("m_faveIcon");
    CHECK(game.reads(lang("108873")));
    CHECK(game.sent("world.favo.add").size() == 1);
}

TEST_CASE("map: a refresh draws only what has changed, and what is gone takes its popup along") {
    OnMap game({.level = 12}, "server spawn field 1 302 300; server spawn ruin 1 300 304");
    const size_t before = game.map().tiles().timesDrawn();
    game.refresh();
    CHECK(game.map().tiles().timesDrawn() == before);

    game.tap(302, 300);
    REQUIRE(game.offers("occupy"));
    game.play("server spawn nothing 1 302 300; wait 1.5");
    CHECK(game.buttons() == "no popup");
    CHECK(!game.wears(302, 300, kTilePicture));

    game.play("server spawn nothing 1 300 304; server spawn horde 1 299 304; wait 1.5");
    CHECK(world().tileOrLand(tileAt(299, 304)).objectIndex() == tileAt(299, 304));  // not the ruin's main tile
    CHECK(game.wears(299, 304, MonsterTag));
}

TEST_CASE("map: a city wears each mark until its time is over, without a new request") {
    constexpr std::pair<const char*, BatchTagType> marks[] = {{"pt", ProtectTag},
                                                              {"pt_resource", ResourceProtectTag},
                                                              {"ft", CityFireTag},
                                                              {"fireworks", FireworkTag},
                                                              {"rdt", DebuffTag},
                                                              {"halloween", HalloweenTag},
                                                              {"500900", AntiMissileTag},
                                                              {"500901", StinkBombTag},
                                                              {"500902", PoisonGasTag},
                                                              {"buff530001", DebuffTag}};
    OnMap game;
    game.neighbour("Bea", 303, 300, 0);
    for (auto [key, mark] : marks) {
        CAPTURE(key);
        game.play(fmt::format("server mark Bea {} 5; wait 1", key));
        game.refresh();
        CHECK(game.wears(303, 300, mark));
        game.forgetSent();
        game.skip(5);
        CHECK(!game.wears(303, 300, mark));
        CHECK(game.sent("world.get").empty());
    }
}

TEST_CASE("map: a city shows its lord's skin") {
    OnMap game({.level = 12}, "server item 200701 1");
    CHECK(!game.find("map_skin_keep"));
    ToolController::getInstance()->useTool(200701, 1);
    game.wait(3);
    game.refresh();
    game.play("until map_skin_keep 10");
}

TEST_CASE("map: a failed answer keeps what is drawn, and the next move asks again") {
    OnMap game({.level = 12}, "server spawn field 1 302 300");
    const std::function<void()> failures[] = {[&] {
                                                  game.refuse("world.get");
                                                  game.refresh();
                                              },
                                              [&] { game.refreshWith("[{\"i\":"); }};
    for (auto& fail : failures) {
        fail();
        game.play("close; wait 0.5");
        CHECK(game.wears(302, 300, kTilePicture));
        CHECK(!game.find("mapSpinner"));
        game.forgetSent();
        moveBy(game, {1, 0});
        moveBy(game, {0, 0});
        CHECK(game.sent("world.get").size() == 1);
    }

    // A lost one is followed by the login's data, and those by the map's.
    game.answer("world.get", nullptr);
    game.refresh();
    game.forgetSent();
    game.skip(40);
    CHECK(game.wears(302, 300, kTilePicture));
    CHECK(!game.find("mapSpinner"));
    CHECK(game.sent("world.get").size() == 1);
}

TEST_CASE("map: odd objects are passed over or get a stand-in") {
    OnMap game;
    Logged warnings(LogLevel::warn);
    const double end = game.now() + 600;
    game.showObjects(fmt::format(R"({{"i": {}, "t": 77}}, {{"i": 5, "t": 1, "o": "Edge"}}, {{"i": -4, "t": 3}},
                                    {{"i": {}, "t": 9, "t1": "1", "mchp": 1, "mmhp": 0, "st": 1, "rt": {}}})",
                                 tileAt(303, 300),
                                 tileAt(300, 303),
                                 end));
    CHECK(warnings.take().size() == 4);
    CHECK(game.wears(300, 303, MonsterTag));
    game.tap(303, 300);
    CHECK(game.buttons() == "no popup");
    game.tap(300, 303);
    CHECK(game.find("WildMonsterPopUp"));
}

TEST_CASE("map: the Capitol counts down to its war, and a tap gives the notice") {
    OnMap game({.level = 12}, "server throne close");
    game.look(600, 600);
    game.tap(600, 600);
    CHECK((game.find("WarNoticeInfoView") || game.offers("troops")));
    CHECK(game.wears(600, 600, ProtectTag));
    game.play("close; server throne open; wait 1");
    game.refresh();
    CHECK(!game.wears(600, 600, ProtectTag));
    const std::string left = game.text("throneCountdown");
    game.wait(2);
    CHECK(game.text("throneCountdown") < left);
}

TEST_CASE("map: an alliance's building has borders on its outer sides, and is drawn where it is placed anew") {
    OnMap game;
    data().playerInfo->allianceId = "ours";
    auto building = [](int y, const char* alliance) {
        return fmt::format(R"({{"i": {}, "t": 14, "taid": "{}", "tid": 1, "tname": "Ash", "tItemId": "6002", "tstat": 2, "trange": 5}},
                              {{"i": {}, "t": 0, "taid": "{}", "tid": 1, "tdirection": "1_rb"}},
                              {{"i": {}, "t": 0, "taid": "{}", "tid": 2, "tdirection": "2_l"}})",
                           tileAt(303, y),
                           alliance,
                           tileAt(302, 304),
                           alliance,
                           tileAt(303, 304),
                           alliance);
    };
    game.map().doAllianceArea(1, tileAt(303, 299), kTerritoryTile);
    game.showObjects(building(299, "ours"));
    CHECK(!game.wears(303, 299, NamePlateTag));  // it is still dropping into place
    game.wait(5);

    auto border = [&] { return game.map().tiles().nodesOf(kTilePicture, tileAt(302, 304)); };
    auto shows = [](const Node* side, const char* frame) {
        return static_cast<const Sprite*>(side)->getSpriteFrame() == CCLoadSprite::getSF(frame);
    };
    game.showObjects(building(299, "ours"));
    CHECK(countNodes(&game.map(), "territoryOutline") == 1);
    CHECK(game.reads(lang("115442", 2)));  // "Ash" is the alliance's name
    REQUIRE(border().size() == 1);         // none towards the same alliance's other land
    CHECK(shows(border()[0], "allianceLine_blue.png"));

    game.map().resetAAreaInfo(tileAt(303, 304), 4);  // another of its buildings is given up
    CHECK(border().empty());
    game.map().streaming().followGround();  // the camera moves before the answer comes
    game.wait(0.1);
    game.showObjects(building(299, "ours"));
    CHECK(border().size() == 1);

    game.showObjects(building(301, "theirs"));
    CHECK(!game.wears(303, 299, NamePlateTag));
    CHECK(game.wears(303, 301, NamePlateTag));
    CHECK(countNodes(&game.map(), "territoryOutline") == 0);
    CHECK(shows(border()[0], "allianceLine_red.png"));
}

TEST_CASE("map: a city that moves takes no tap until it stands, and all else does") {
    OnMap game;
    game.map().doTeleport(1, tileAt(304, 300), "Bea");
    game.wait(1);
    game.tap(304, 300);
    CHECK(game.buttons() == "no popup");
    game.tap(300, 300);
    CHECK(game.offers("enter"));
}

TEST_CASE("map: a fallen city blocks all play, also after a restart, until it is built again") {
    OnMap game;
    game.play("server destroy; until cityCrash 3; key back; wait 1; find cityCrash; login; until cityCrash 20; wait 2");
    game.refuse("world.user.rcr");
    game.play("tap m_buttonRebuild; wait 1; close; wait 1; find cityCrash; tap m_buttonRebuild; wait 1");
    const worldGrid::Tile home = server::cityOf(game.player()).tile();
    CHECK(game.reads(fmt::format("X:{} Y:{}", home.x, home.y)));
    game.wait(3);
    CHECK(!game.find("cityCrash"));
    CHECK(game.map().ground().centreTile().distance(Vec2(home.x, home.y)) < 1.5f);
    CHECK(game.typeAt(home.x, home.y) == kCityTile);
}

TEST_CASE("map: over the border lies another kingdom, where no troops go") {
    OnMap game;
    DynamicTiledMap& ground = game.map().ground();
    const Vec2 towards = WorldController::getServerPosById(2) - WorldController::getServerPosById(1);
    const Vec2 step{-towards.y, -towards.x}, edge = Vec2(600, 600) + step * 598;
    game.look(int(edge.x), int(edge.y));
    int changes = 0;
    Observers ear(&game.map());
    ear.on("world.server.changed", [&] { ++changes; });
    const Vec2 stride = game.map().getViewPointByTilePoint(edge + step) - game.map().getViewPointByTilePoint(edge);
    for (int i = 0; i < 10; ++i) {
        ground.centreOn(ground.viewCentre() + stride);
        game.wait(0.2);
    }
    game.wait(3);
    REQUIRE(world().getCurrentServerId() == 2);
    CHECK(changes == 1);
    CHECK(ground.centreTile() == edge + step * (10 - 1204));
    CHECK(game.map().layers().masks->getChildrenCount() == 8);

    game.play("tap 320,568; wait 1");
    CHECK(game.buttons() != "no popup");
    CHECK(!game.offers("occupy"));
    game.play("tap m_goHomeBtn; wait 3");
    CHECK(world().getCurrentServerId() == 1);
    CHECK(game.wears(300, 300, NamePlateTag));
}

TEST_CASE("map: the tutorial's tiles stay while its lesson lasts, and then the map drags and loads again") {
    OnMap game({.level = 12}, "server spawn field 1 303 300");
    MapGuide& guide = game.map().guide();
    worldLesson() = {.firstEntry = true, .step = "6031200"};
    game.refresh();
    const int camp = guide.getFakeCampIndex();
    CHECK(world().tileOrLand(camp).type == kVirtualPlayerTile);
    postNotification(notice::artPacksCame);
    game.wait(1);
    CHECK(!game.map().tiles().nodesOf(kTilePicture, camp).empty());
    CHECK(guide.getNodeByType("food"));
    game.wait(1.5);
    game.forgetSent();
    game.play("drag 320,500 320,800 0.3; wait 0.5");
    game.refresh();
    CHECK(game.map().ground().centreTile() == Vec2(303, 300));
    CHECK(game.sent("world.get").empty());

    worldLesson().firstEntry = false;
    worldLesson().step.clear();
    game.play("wait 1; drag 320,500 320,800 0.3; wait 1");
    CHECK(!game.sent("world.get").empty());
    CHECK(game.map().ground().centreTile() != Vec2(303, 300));
    CHECK(game.map().tiles().nodesOf(NamePlateTag, camp).empty());

    worldLesson().fieldMonster = true;
    game.look(300, 300);
    game.refresh();
    game.play("tap 100,400; until WildMonsterPopUp 2");  // any tap means the horde
}

TEST_CASE("map: nothing piles up on a long way or over many trips") {
    OnMap game;
    size_t mostNodes = 0, mostTiles = 0;
    for (int step = 1; step <= 60; ++step) {
        game.map().gotoTilePoint(Vec2(300 + 14 * step, 300));
        game.skip(0.6, 0.1);
        const size_t nodes = countNodes(&game.map()), tiles = world().tiles.size();
        if (step <= 10) {
            mostNodes = std::max(mostNodes, nodes);
            mostTiles = std::max(mostTiles, tiles);
        }
        CHECK(nodes < 2 * mostNodes);
        CHECK(tiles < 2 * mostTiles);
    }
    std::vector<size_t> timers;
    for (int trip = 0; trip < 4; ++trip) {
        game.play("key back; wait 3");
        game.enter();
        timers.push_back(CCSafeNotificationCenter::getInstance()->observerCount() + ResourceUsedController::getInstance()->shareCount());
    }
    CHECK(timers[3] == timers[1]);
}

TEST_CASE("map: a flood of news is answered with one question at a time, and the last of it isn't missed") {
    OnMap game;
    const auto flood = [&](int seconds) {
        for (int tenth = 0; tenth < 10 * seconds; ++tenth) {
            for (int i = 0; i < 20; ++i) runningServer()->push(game.player().uid, "world.refresh", Dictionary::create());
            game.push("push.worldpoint.update", server::wireOf({{"type", 1}, {"pointId", tileAt(300 + tenth % 5, 303)}}));
        }
    };
    const auto asked = [&] { return game.sent("world.get").size(); };
    game.wait(1);
    game.forgetSent();
    flood(3);
    CHECK((asked() >= 3 && asked() <= 7));
    game.wait(2);
    game.forgetSent();
    game.loseAnswer("world.get");
    flood(2);
    CHECK(asked() == 1);
    game.skip(60, 0.25);
    CHECK(asked() > 1);
}

TEST_CASE("map: it can be left in the middle of anything") {
    const std::pair<const char*, std::function<void(OnMap&)>> doings[] = {
        {"an answer", [](OnMap& game) { game.map().updateDynamicMap(); }},
        {"a popup", [](OnMap& game) { game.tap(302, 300); }},
        {"a teleport",
         [](OnMap& game) {
             game.map().doTeleport(1, tileAt(304, 304), "Bea");
             game.wait(1);
         }},
        {"a horde's fight",
         [](OnMap& game) {
             game.map().tiles().startMonsterFight(tileAt(300, 303), {});
             game.wait(1);
         }},
    };
    const std::function<void(OnMap&)> ways[] = {[](OnMap& game) { game.map().leaveWorld(); },
                                                [](OnMap& game) { game.logInAgain(); },
                                                [](OnMap& game) { game.map().gotoTilePoint({50, 50}, true, 2); }};
    for (auto& [name, begin] : doings) {
        CAPTURE(name);
        OnMap game({.level = 12}, "server spawn field 1 302 300; server spawn horde 1 300 303");
        for (auto& leave : ways) {
            if (!WorldMapView::instance()) game.enter();
            begin(game);
            leave(game);
            game.skip(10, 0.25);
        }
        game.play("tap m_goHomeBtn; wait 3");
        CHECK(game.wears(300, 303, MonsterTag));
        game.tap(302, 300);
        CHECK(game.offers("occupy"));
    }
}

TEST_CASE("figures face where they go") {
    struct Case {
        float heading;  // clockwise from the right
        int direction;
        bool mirrored;
    };
    for (auto [heading, direction, mirrored] : {Case{180, 0, false},
                                                {-179, 0, false},
                                                {0, 0, true},
                                                {90, 90, false},
                                                {-90, -90, false},
                                                {135, 45, false},
                                                {45, 45, true},
                                                {-135, -45, false},
                                                {-40, -45, true}}) {
        CAPTURE(heading);
        CHECK(facingOf(heading).direction == direction);
        CHECK(facingOf(heading).mirrored == mirrored);
    }
}

TEST_CASE("fog opens around a point, and is still open when it is made again") {
    Game game;
    const CCSafeObject<BlackCloud> fog = BlackCloud::create("testFog", 0, 128);
    REQUIRE(fog);
    const Vec2 point{320, 500}, cell = fog->getMapTiledPos(point);
    CHECK(!fog->checkFog(int(point.x), int(point.y)));
    const uint32_t closed = fog->tileAt(cell);
    fog->openFog(point, 2);
    CHECK(fog->checkFog(int(point.x), int(point.y)));
    CHECK(fog->tileAt(cell) != closed);
    CHECK(fog->getFogOpenPercent(3) == 0);
    CHECK(BlackCloud::create("testFog", 0, 128)->tileAt(cell) == fog->tileAt(cell));
}

TEST_CASE("generated land depends on its seed alone") {
    WorldMapGenerater one(1), same(1), other(2);
    for (auto* each : {&one, &same, &other}) each->generateMap();
    CHECK(one.terrain.size() >= size_t(worldGrid::kTileCount));
    CHECK((one.terrain == same.terrain && one.decoration == same.decoration));
    CHECK((one.terrain != other.terrain));
}

TEST_CASE("map: a young city is asked twice before it moves to another kingdom") {
    OnMap game({.level = 3}, "server item 200009 1");
    game.map().gotoTilePoint({50, 50}, true, 2);
    game.wait(3);
    int x = 50;
    while (game.typeAt(x, 50) != kEmptyTile) ++x;
    game.tap(x, 50);
    game.press("settle");
    for (const char* question : {"170330", "settle_for_good"}) {
        CHECK(game.sent("cross.world.mv").empty());
        CHECK(game.text("m_hintText") == lang(question));
        game.refuse("cross.world.mv");
        game.press("m_confirmBtn");
    }
    if (game.find("m_btnOk") && game.sent("cross.world.mv").empty()) game.press("m_btnOk");  // what the Depot doesn't hold
    CHECK(game.sent("cross.world.mv").size() == 1);
    CHECK(!game.map().viewport().moveLocked);

    while (!world().isCityCanSettle(tileAt(x, 50))) ++x;  // or it chooses its place
    game.play("close; wait 1");
    game.tap(x, 50);
    game.refuse("cross.world.mv");
    game.press("relocate");
    if (game.find("m_btnOk")) game.press("m_btnOk");
    game.play("tap m_moveBtn; wait 1; tap m_confirmBtn; wait 1; tap m_btnOk; wait 1");
    REQUIRE(game.sent("cross.world.mv").size() == 2);
    CHECK(game.sent("cross.world.mv")[1]->getInt("type") == 0);
    CHECK(game.sent("cross.world.mv")[1]->getInt("point") == tileAt(x, 50));
}

TEST_CASE("map: the launch centre can't be dragged past its border") {
    OnMap game;
    game.map().gotoTilePoint({600, 600}, true, server::kLaunchCentre);
    game.wait(3);
    REQUIRE(world().isInGreatLaunchCenter());
    const int edge = world().getGreatLaunchCenterRangeMaxX();
    game.look(edge - 1, 600);
    for (int i = 0; i < 3; ++i) game.play("drag 560,450 80,690 0.3; wait 0.5");
    CHECK(game.map().ground().centreTile().x == edge);
    game.play("wait 1; tap m_goHomeBtn; wait 3");
    CHECK(game.wears(300, 300, NamePlateTag));
}

TEST_CASE("map: a gun's shot lands on the Capitol") {
    OnMap game({.level = 12}, "server throne open");
    game.look(604, 602);
    game.push("push.kingdom.trebuchet.att", server::wireOf("pointId", tileAt(610, 600)));
    game.wait(1.2);
    CHECK(game.wears(600, 600, BigExplosionTag));
}
