// What belongs to another State: seen from home, by a guest, and by who only looks at it.
#include "Ext/utils/written.h"
#include "controller/world/WorldMap.h"
#include "desktop/server_hook.h"
#include "records/alliance/AllianceInfo.h"
#include "records/lord/GeneralState.h"
#include "records/quests/QuestInfo.h"
#include "scene/world/MapGuide.h"
#include "server/heroes/heroes.h"
#include "server/net/GameServer.h"
#include "tests/alliancewar/pack.h"
#include "view/quests/quests.h"

namespace {
constexpr int kHome = server::kFirstKingdom, kAbroad = server::kSecondKingdom;

void lookAbroad(OnMap& game) {
    if (!WorldMapView::instance()) game.enter();
    game.map().gotoTilePoint({700, 700}, true, kAbroad);
    game.wait(2);
    REQUIRE(world().getCurrentServerId() == kAbroad);
}
}

TEST_CASE("an ally who visits another State gets neither troops nor goods, and his war there can't be joined from here") {
    Pack game;
    game.neighbour("Max", 330, 300);
    game.play("server place 304 304 Ben 2; server place 330 300 Max 2; server for Ben attack Max 300; wait 1");

    settings().setStringForKey("alliance_member_btn_status", "1,1,1,1,1,1");
    for (const char* offer : {"reinforce", "trade"}) {
        game.play(fmt::format("close; wait 3; open AllianceInfoMembersView; wait 1; tap lord:Ben; wait 1; tap {}; wait .5", offer));
        CHECK(game.reads(lang("march_no_city")));
    }
    game.openWars();
    CHECK(game.reads(written::place(330, 300, kAbroad)));
    game.play("tap war:Max; wait 1; tap m_supportBtn; wait .5");
    CHECK(game.reads(lang("march_abroad")));
    CHECK((!game.find("m_marchBtn") && game.sent("world.march").empty()));
}

TEST_CASE("a guest is led to his alliance's land, and can only look at it; he builds none abroad") {
    Pack game;
    const worldGrid::Tile building = game.put("territory 6001 2 2");
    game.play("server territory unlock 6002; server visit 2 on; server item 200002 1");
    REQUIRE(game.as(game.player(), "cross.world.mv", R"({"type": 1, "serverId": 2, "itemUUid": "item200002"})").getString("errorCode") ==
            "");
    game.logInAgain();
    game.enter();
    REQUIRE(world().getSelfServerId() == kAbroad);
    game.play("server for Rex attack Ben 300; wait 1");
    CHECK(ownAlliance().getAllianceShowNum() > 0);
    CHECK(!game.find("m_helpNumTxt"));  // the button is barred to guests

    game.play("open QJAllianceTerritoryView; wait 1; tap m_coordNode; wait 4");
    CHECK(world().getCurrentServerId() == kHome);
    CHECK(game.map().ground().centreTile() == Vec2(building.x, building.y));
    CHECK(game.buttons() == "info");
    CHECK(!game.find("allianceBuildTip"));

    worldGrid::Tile land = worldGrid::tileOf(server::nearestFree({kAbroad, tileAt(700, 700)}, 3));
    game.play("close; tap m_goHomeBtn; wait 3");
    game.tapAt(land);
    game.press("place");
    CHECK(game.reads(lang("79000005")));
}

TEST_CASE("whatever names a place without its State leads home, also while another State is looked at") {
    const auto loseHero = [](server::Player& lord) {
        server::setHeroPlace(lord, 240030, server::kHeroCaptured, server::wireOf({{"ownerUid", "77"}, {"ownerPoint", tileAt(302, 300)}}));
    };
    OnMap game({.level = 12, .prepare = loseHero}, "server spawn field 1 302 300");
    QuestInfo quest;
    quest.gotype = 4;
    quest.go = Reward::kWood;
    const std::pair<const char*, std::function<void()>> links[] = {
        {"a number alone", [] { showOnWorldMap(placeAt(tileAt(302, 300)), true); }},
        {"a horde that the server names", [] { openMonsterAt(tileAt(302, 300)); }},
        {"a quest's field", [&] { goToQuestTarget(&quest); }},
        {"a hero's captor",
         [&] {
             game.play("open HeroListPopupView; wait 1; tap hero240030; until HeroPropertyView 2; wait .5; tap m_goBtn; wait 4; "
                       "tap tile:302,300");
         }},
    };
    for (auto& [name, follow] : links) {
        CAPTURE(name);
        lookAbroad(game);
        follow();
        game.wait(4);
        CHECK(world().getCurrentServerId() == kHome);
        CHECK(game.offers("occupy"));
        game.play("close; wait 1");
    }
}

TEST_CASE("a look at another State leaves the skills of the last line as they were learned") {
    OnMap game({.level = 12}, "server learn 3000000 2; server points turret 5; server learn 3002200 2; login");
    const auto learned = [] {
        return fmt::format("{} {}",
                           lordGeneral()->getSkill(abilityGroups::kHeroes, "3000000")->level,
                           lordGeneral()->getSkill(abilityGroups::kTurrets, "3002200")->level);
    };
    REQUIRE(learned() == "2 2");
    lookAbroad(game);
    CHECK(learned() == "2 2");
}

TEST_CASE("who looks at another State goes on looking at it after a lost connection") {
    OnMap game;
    lookAbroad(game);
    runningServer()->dropAll();
    game.skip(15, 0.125);
    REQUIRE(data().loggedIn);
    CHECK(world().getCurrentServerId() == kAbroad);
    const auto [x, y] = worldGrid::tileOf(server::nearestFree({kAbroad, tileAt(700, 700)}, 1));
    game.tap(x, y);
    CHECK((game.offers("relocate") && !game.offers("occupy")));
}

TEST_CASE("another size of the window leaves the map where it was, at home and abroad") {
    OnMap game;
    const auto staysAfter = [&](const char* size, Vec2 tile, int kingdom) {
        const float before = Director::getInstance()->getWinSize().height;
        game.play(size);
        REQUIRE(WorldMapView::instance());
        CHECK(Director::getInstance()->getWinSize().height != before);
        CHECK(game.map().ground().centreTile() == tile);
        CHECK(world().getCurrentServerId() == kingdom);
    };
    game.look(400, 500);
    staysAfter("screen 640x852; wait 2", {400, 500}, kHome);
    lookAbroad(game);
    staysAfter("screen 640x1136; wait 2", {700, 700}, kAbroad);
}

TEST_CASE("the ground stays under the finger that drags it over a border, there and back") {
    OnMap game;
    game.look(1200, 600);
    const auto crossBy = [&](const char* drag, int kingdom) {
        for (int drags = 0; drags < 6 && world().getCurrentServerId() != kingdom; ++drags) game.play(drag);
        REQUIRE(world().getCurrentServerId() == kingdom);
        return game.map().ground().centreTile().x;
    };
    CHECK(crossBy("drag 500,700 100,700 1; wait 1", kAbroad) < 5);
    CHECK(crossBy("drag 100,700 500,700 1; wait 1", kHome) > 1195);
    game.look(1202, 600);
    crossBy("pinch 320,568 1.3 1; wait 1; drag 500,700 100,700 1; wait 1", kAbroad);
    CHECK(game.map().ground().centreTile().x < 5);
}
