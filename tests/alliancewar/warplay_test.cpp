// An alliance's wars and territory as its members see them: by taps from the map and the alliance's home.
#include "controller/alliance/AllianceManager.h"
#include "server/alliance/alliance.h"
#include "Ext/utils/configUtils.h"
#include "server/heroes/heroRules.h"
#include "server/items/states.h"
#include "server/stock.h"
#include "tests/mishaps.h"
#include "tests/world/map.h"

namespace {
struct Pack : OnMap {
    server::Player &ben, &rex;
    explicit Pack(const std::string& before = "")
        : OnMap({.level = 12,
                 .prepare =
                     [](server::Player& player) {
                         if (!server::allianceOf(player)) server::foundAlliance(player, "Iron Wolves", "IRW");
                     }},
                before),
          ben(neighbour("Ben", 304, 304)), rex(neighbour("Rex", 308, 300)) {
        if (!server::allianceOf(ben)) server::joinAlliance(ben, server::allianceOf(player())->uid);
        server::addUnits(ben, "107000", 3000);
        server::endShield(rex);
        refresh();
    }
    void startRally() {
        look(308, 300);
        tap(308, 300);
        press("rally");
        play("tap m_btnOk");  // his shield ends
        play("until AllianceMassTeamView 2; wait .5; tap m_btnConfirm; wait .5");
        marchOut();
        play("until AllianceWarDetailView 3; wait 1");
    }
    server::Id team() {
        for (const server::March* march : server::marchesOf(player().uid))
            if (march->team == march->uuid) return march->uuid;
        return "";
    }
    Dictionary& joinAsBen() {
        return as(ben, "world.march",
                  fmt::format(R"({{"type": 5, "team": "{}", "point": {}, "heroId": 240030, "soldiers": {{"107000": 500}}}})", team(),
                              tileAt(kX, kY)));
    }
};
}

TEST_CASE("a rally is started at an enemy's city, joined, thinned and called off") {
    Pack game;
    server::addHero(game.ben, 240030);
    game.startRally();
    CHECK(game.text("m_statusTxt").find("00:0") != std::string::npos);
    CHECK(game.joinAsBen().getString("errorCode") == "");
    game.wait(2);
    CHECK(game.reads("Ben"));
    game.play("tap m_playerName#2; wait .6");
    CHECK(game.reads(CCCommonUtils::getNameById("240030")));
    game.press("m_sendHomeBtn");
    game.wait(1);
    CHECK(server::marchesOf(game.ben.uid)[0]->state == kMarchReturning);
    game.play("tap m_jieSanBtn; wait 2");
    CHECK(!game.find("AllianceWarDetailView"));
    CHECK(game.team().empty());
}

TEST_CASE("a building is placed from the alliance's home, built by troops, and given up") {
    Pack game("server territory unlock 6001; server territory stones 300; server units 107000 4000");
    game.play("tap m_allianceKuang; until AllianceInfoView 3; wait 1; tap entry:115301; until QJAllianceTerritoryView 3; wait 1.5");
    game.play("tap m_placeBtn; until QJAllianceAreaPopupView 6; wait 1");
    game.press("m_confirmBtn");
    game.wait(6);
    REQUIRE(game.sent("territory.create").size() == 1);
    const worldGrid::Tile place = worldGrid::tileOf(game.sent("territory.create")[0]->getInt("point"));
    CHECK(game.typeAt(place.x, place.y) == kTerritoryTile);

    game.look(place.x, place.y);
    game.tap(place.x, place.y);
    CHECK(game.offers("build"));
    game.press("build");
    game.marchOut();
    game.arrive();
    game.wait(2);
    game.tap(place.x, place.y);
    CHECK(game.offers("recall"));
    game.press("info");
    game.play("until QJTerritoryInformationView 2; wait 1.5");
    CHECK(game.reads(game.player().name()));
    game.play("tap m_withdrawBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1; tap m_btnOk; wait 4");
    CHECK(game.typeAt(place.x, place.y) == kEmptyTile);
    CHECK(server::marchesOf(game.player().uid)[0]->state == kMarchReturning);
}

TEST_CASE("a building that falls closes the window about it") {
    Pack game("server territory 6001 3 1; server territory stones 300; open QJAllianceTerritoryView; wait 1");
    const int& stones = alliances().getAllianceItemInfo("26001")->count;
    CHECK(stones == 300);
    const server::Site* hall = nullptr;
    for (const server::Site* site : server::sitesAround(OnMap::place(300, 300), 30))
        if (site->type == kTerritoryTile) hall = site;
    REQUIRE(hall);
    const auto [x, y] = hall->place.tile();
    game.look(x, y);
    game.tap(x, y);
    game.press("info");
    game.play("until QJTerritoryInformationView 2; wait 1");
    game.as(game.ben, "territory.check");
    game.play("server alliance dissolve; wait 3");
    CHECK(!game.find("QJTerritoryInformationView"));
    CHECK(stones == 0);
}

TEST_CASE("stones that don't arrive stay with the lord, and he can give again") {
    const auto prepare = [](server::Player& player) {
        server::foundAlliance(player, "Iron Wolves", "IRW");
        server::addItem(player, 200460, 5);
    };
    replayWithMishaps({.level = 12, .prepare = prepare},
                      "open QJAllianceTerritoryView; wait 1.5; tap m_contriBtn; until m_useBtn 2; wait .6; tap m_useBtn; wait 1.5",
                      [](Game& game, const Mishap& mishap) {
                          if (mishap.request != "al.item.donate") return;
                          CHECK((mishap.wasTold || mishap.isLost));
                          CHECK(server::itemCount(game.player(), 200460) == 5);
                      });
}

TEST_CASE("a place for a building that is refused or lost costs nothing") {
    const auto prepare = [](server::Player& player) { server::foundAlliance(player, "Iron Wolves", "IRW"); };
    replayWithMishaps({.level = 12, .prepare = prepare},
                      "server territory unlock 6001; server territory stones 300; open QJAllianceTerritoryView; wait 1.5; tap m_placeBtn; "
                      "wait 7; tap m_confirmBtn; wait 3");
}

// With Ben, an ally, and Rex, whose city lies where the window for a rally looks by itself.
static server::Player& settleNeighbours(Game& game) {
    server::Player& ben = game.addLord("Ben", 12);
    server::endShield(game.addLord("Rex", 12));
    server::joinAlliance(ben, server::allianceOf(game.player())->uid);
    server::addUnits(ben, "107000", 1000);
    game.play("server place 300 300; server place 312 300 Rex; server place 300 306 Ben; wait 1");
    return ben;
}

TEST_CASE("a rally that isn't started, thinned or called off stays as it was") {
    const auto prepare = [](server::Player& player) { server::foundAlliance(player, "Iron Wolves", "IRW"); };
    const auto story = [](Game& game) {
        server::Player& ben = settleNeighbours(game);
        game.play("open AllianceMassTeamView; wait 1; tap m_btnConfirm; until m_marchBtn 3; wait 1; tap m_marchBtn; wait 2");
        game.as(ben, "world.march",
                fmt::format(R"({{"type": 5, "team": "{}", "point": {}, "soldiers": {{"107000": 500}}}})",
                            server::marchesOf(game.player().uid)[0]->uuid, tileAt(300, 300)));
        game.play("wait 2; tap m_playerName#2; wait .6; tap m_sendHomeBtn; wait 1; tap m_jieSanBtn; wait 1");
    };
    replayWithMishaps({.level = 12, .prepare = prepare}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "world.march") CHECK(server::marchesOf(game.player().uid).empty());
        if (mishap.request == "al.ref.return") CHECK(game.find("m_sendHomeBtn"));
        if (mishap.request == "alliance.team.cancel") CHECK(game.find("AllianceWarDetailView"));
    });
}

TEST_CASE("reinforcements that can't be sent, or sent home, stay where they are") {
    const auto prepare = [](server::Player& player) { server::foundAlliance(player, "Iron Wolves", "IRW"); };
    const auto story = [](Game& game) {
        settleNeighbours(game);
        game.play("server reinforce Ben 1; wait 3; open YuanJunDetailView; wait 1; tap m_playerName; wait .6; tap m_sendHomeBtn; wait 1");
        game.play(
            "close; open YuanJunView; wait 1; tap m_btnHelp; wait 1; tap m_sendBtn; until m_marchBtn 3; wait 1; tap m_marchBtn; wait 2");
        CHECK(server::marchesOf(game.player().uid).size() == 1);
    };
    replayWithMishaps({.level = 12, .prepare = prepare}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "al.ref.return") CHECK(game.find("m_sendHomeBtn"));
        if (mishap.request == "world.march") CHECK(server::marchesOf(game.player().uid).empty());
    });
}
