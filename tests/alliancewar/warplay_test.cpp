// An alliance's wars and territory as its members see them: by taps from the map and the alliance's home.
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/written.h"
#include "controller/alliance/AllianceManager.h"
#include "desktop/screen_names.h"
#include "pack.h"
#include "records/alliance/AllianceRecords.h"
#include "records/city/buildingTypes.h"
#include "server/heroes/heroRules.h"
#include "tests/mishaps.h"
#include "view/allianceservices/allianceservices.h"
#include "view/alliancewar/alliancewar.h"
#include "view/store/store.h"

namespace {
void startRally(Pack& game) {
    game.look(308, 300);
    game.tap(308, 300);
    game.press("rally");
    game.play("tap m_btnOk");  // his shield ends
    game.play("until AllianceMassTeamView 2; wait .5; tap m_btnConfirm; wait .5");
    game.marchOut();
    game.play("until AllianceWarDetailView 3; wait 1");
}
server::Id teamOf(server::Player& leader) {
    for (const server::March* march : server::marchesOf(leader.uid))
        if (march->team == march->uuid) return march->uuid;
    return "";
}
constexpr const char* kOpenFirstRally = "tap m_teamTitleTxt; until AllianceWarDetailView 3; wait 1";
void rally(Pack& game, server::Player& leader, const server::Player& target) {
    const std::string order =
        fmt::format(R"({{"type": 4, "wtIndex": 2, "point": {}, "soldiers": {{"107000": 500}}}})", server::cityOf(target).index);
    REQUIRE(game.as(leader, "world.march", order).getString("errorCode") == "");
}
void joinFirstRally(Pack& game) {
    game.openWars();
    game.play(kOpenFirstRally);
    game.press("Free place");
    game.play("tap m_btnOk");  // his shield ends
    game.marchOut();
}
}

TEST_CASE("a rally is started at an enemy's city, joined, thinned and called off") {
    Pack game;
    server::addHero(game.ben, 240030);
    startRally(game);
    CHECK(game.text("m_statusTxt").find("00:0") != std::string::npos);
    const std::string joins = fmt::format(R"({{"type": 5, "team": "{}", "point": {}, "heroId": 240030, "soldiers": {{"107000": 500}}}})",
                                          teamOf(game.player()),
                                          tileAt(Pack::kX, Pack::kY));
    CHECK(game.as(game.ben, "world.march", joins).getString("errorCode") == "");
    game.wait(1);
    CHECK(game.play("find m_playerName#2").find("Ben") != std::string::npos);
    game.skip(15);  // he has come a good way
    game.play("tap m_playerName#2; wait .6");
    CHECK(game.reads(CCCommonUtils::getNameById("240030")));
    game.press("m_sendHomeBtn");
    game.wait(1);
    CHECK(server::marchesOf(game.ben.uid)[0]->state == kMarchReturning);
    game.play("tap m_jieSanBtn; wait 2");
    CHECK(!game.find("AllianceWarDetailView"));
    CHECK(teamOf(game.player()).empty());
}

TEST_CASE("a member's speed-up hurries the whole rally, also on his map") {
    Pack game;
    server::Player& max = game.neighbour("Max", 420, 300, 12);
    server::endShield(max);
    rally(game, game.ben, max);
    const server::Id team = teamOf(game.ben);
    const std::string joins =
        fmt::format(R"({{"type": 5, "team": "{}", "point": {}, "soldiers": {{"107000": 500}}}})", team, server::cityOf(game.ben).index);
    const std::string own = game.as(game.player(), "world.march", joins).getString("uuid");
    game.play("server item 200228 1; login");
    game.enter();
    game.skip((world().marches.at(team).endTime - worldNow()) / 1000 - 400);  // it has left
    openMarchSpeedUp(own);
    game.play("wait .5; tap m_useBtn; wait 1");
    CHECK(world().marches.at(own).endTime < worldNow() + 120'000);
    CHECK(world().marches.at(team).endTime == world().marches.at(own).endTime);
}

TEST_CASE("an ally's rally is joined from the war list, and his city leads back there while it gathers") {
    Pack game;
    rally(game, game.ben, game.rex);
    joinFirstRally(game);
    game.arrive();
    game.tapAt(server::cityOf(game.ben).tile());
    CHECK(OnMap::buttons() == "aid profile reinforce war");
    game.press("war");
    game.play("until AllianceWarView 3; wait 1");
    game.skip(900);
    game.tapAt(server::cityOf(game.ben).tile());
    CHECK(!OnMap::offers("war"));

    // He looks away while it marches. His place is free all the same once they are home.
    game.play("close; wait .5; tap m_homeBG; wait 3");
    game.skip(3 * 3600);
    CHECK(server::marchesOf(game.player().uid).empty());
    CHECK(world().getCurrentMarchCount() == 0);
}

TEST_CASE("whoever has reached the rally is past speeding up, and a rally called off under another window is gone behind it") {
    Pack game;
    rally(game, game.ben, game.rex);
    joinFirstRally(game);
    openMarchSpeedUp(game.ownMarch().uuid);
    game.wait(1);
    CHECK(game.find("UseCDToolView"));
    game.arrive();
    CHECK(!game.find("UseCDToolView"));

    game.openWars();
    game.play(kOpenFirstRally);
    openAllianceHelp();
    game.wait(1);
    REQUIRE(!game.find("AllianceWarDetailView"));
    game.as(game.ben, "alliance.team.cancel", fmt::format(R"({{"teamUid": "{}"}})", teamOf(game.ben)));
    game.play("wait 1; key back; wait 1");
    CHECK(game.find("AllianceWarView"));
}

TEST_CASE("an ally is helped from the war list: it tells who comes but not with what, and how much his Embassy takes") {
    Pack game;
    Dictionary* embassy = nullptr;
    for (Dictionary* building : server::rows(game.ben.list("building")))
        if (building->getInt("itemId") == buildingTypes::kEmbassy) embassy = building;
    REQUIRE(embassy);
    const server::Place city = server::cityOf(game.ben);
    embassy->set("itemId", buildingTypes::kHospital);
    game.tapAt(city.tile());
    game.loseAnswer("al.ref.cnt");
    game.press("reinforce");
    game.reconnect();
    game.play("until YuanJunTipView 2; wait 1");
    CHECK(game.text("m_tipTxt1") == lang("115174"));
    game.play("close; wait .5");

    server::setAll(*embassy, {{"itemId", buildingTypes::kEmbassy}, {"level", 10}});
    server::foundAlliance(game.rex, "Night Owls", "OWL");
    server::addUnits(game.rex, "107000", 500);
    server::endShield(game.ben);
    rally(game, game.rex, game.ben);
    const Dictionary& war = *game.as(game.player(), "alliance.team.ls").getArray("list")->getDictionary(0);
    CHECK(war.getArray("member")->getDictionary(0)->getString("name") == "Rex");
    CHECK(!war.getArray("member")->getDictionary(0)->has("soldiers"));

    game.openWars();
    game.play(kOpenFirstRally);
    game.play("tap m_supportBtn; until YuanJunTipView 2; wait 1");
    CHECK(game.text("m_numTxt") == "0/10,000");
    game.play("tap m_sendBtn");
    game.marchOut();
    game.arrive();
    CHECK(game.as(game.ben, "al.ref.list").getArray("list")->count() == 1);
    game.openWars();
    game.play(kOpenFirstRally);
    game.play("tap m_goHomeBtn; wait 1");
    CHECK(game.ownMarch().state == kMarchReturning);
}

TEST_CASE("the war list has an attack, missiles from here and abroad, and hordes on a tab of their own; what is over leaves it") {
    constexpr const char* kHorde = "9401";
    Pack game({.level = 22});  // missiles spare younger cities
    game.neighbour("Max", 292, 300, 22);
    server::Player& kai = game.addLord("Kai", 22);
    game.play("server place 400 400 Kai 2; server attack Rex 90; server missile Max 90; server missile Kai; wait 1");

    game.refuse("alliance.team.ls");
    game.openWars();
    CHECK(!game.reads(lang("115129")));  // that there is no war
    CHECK(ownAlliance().militaryNum == 3);

    game.openWars();
    for (const char* row : {"war:Rex", "war:Max", "war:Kai"}) {
        CAPTURE(row);
        CHECK(game.find(row));
    }
    const auto [x, y] = server::cityOf(kai).tile();
    CHECK(game.reads(written::place(x, y, 2)));
    CHECK(game.reads(lang(QJCommonUtils::getMissilePropById("53301", "name"))));
    game.tapIn("war:Rex", "m_signClick4");
    game.wait(2);
    CHECK(!game.find("AllianceWarView"));
    CHECK(game.map().taps().popup());

    game.play(fmt::format("server zombies {} 900; wait .5", kHorde));
    CHECK(ownAlliance().militaryNum == 4);
    game.openWars();
    game.play("tap m_tabBtn2; wait .5");
    CHECK(game.reads(CCCommonUtils::getNameById(kHorde)));
    CHECK(!game.find("war:Kai"));
    game.play("tap m_tabBtn1; wait .5");
    game.skip(90);
    CHECK(!game.find("war:Rex"));
    CHECK(game.find("war:Kai"));
    game.play("server place 320 320; wait 1");
    CHECK(ownAlliance().militaryNum == 0);
}

TEST_CASE("the bulletin of past fights comes in pages of twenty, to its end") {
    Game game({.level = 12, .neighbours = true});
    game.loseAnswer("al.fight.bulletin");
    game.play("tap m_allianceKuang; until AllianceInfoView 3; wait 1; tap entry:115190; until AllianceWarView 3; wait 1; tap m_btnResult; "
              "until AllianceWarResultView 3; wait 1");
    game.reconnect();
    game.wait(1);
    for (int pull = 0; pull < 14; ++pull) game.play("drag 320,200 320,900 .5; wait 1.5");
    std::vector<int> pages;
    for (const auto& request : game.sent("al.fight.bulletin")) pages.push_back(request->getInt("start"));
    CHECK(pages == std::vector{0, 0, 20, 40});  // of 45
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
    const auto openInformation = [&] {
        game.tap(place.x, place.y);
        CHECK(game.offers("recall"));
        game.press("info");
        game.play("until QJTerritoryInformationView 2; wait 1.5");
        CHECK(game.reads(game.player().name()));
    };
    const char* giveUp = "tap m_withdrawBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1; tap m_btnOk; wait 4";
    openInformation();
    strike(game, "territory.cancel", giveUp, openInformation);
    game.play(giveUp);
    CHECK(game.typeAt(place.x, place.y) == kEmptyTile);
    CHECK(server::marchesOf(game.player().uid)[0]->state == kMarchReturning);
}

TEST_CASE("the window about a building follows its reader's rank, and closes when that falls") {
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
    for (const int rank : {1, 5}) {
        game.play(fmt::format("server alliance rank {}; wait 1", rank));
        CHECK(dynamic_cast<ControlButton&>(*game.find("m_withdrawBtn")).isEnabled() == (rank == 5));
    }
    game.as(game.ben, "territory.check");
    game.play("server alliance dissolve; wait 3");
    CHECK(!game.find("QJTerritoryInformationView"));
    CHECK(stones == 0);
}

TEST_CASE("an ally is one on the map wherever he moves, and a stranger as soon as the player is out") {
    Pack game;
    const auto isAllied = [&](const char* name) {
        const std::vector<Node*> labels = findNodes(name);
        REQUIRE(!labels.empty());
        return labels[0]->getColor() == Color3B{0, 253, 255};
    };
    game.play("server place 300 304 Ben; wait 1");
    CHECK(isAllied("(IRW)Ben"));
    game.play("server alliance rank 4; server alliance expel; wait 1");
    CHECK_FALSE(isAllied("(IRW)Ben"));
}

TEST_CASE("stones that don't arrive stay with the lord, and he can give again") {
    const auto prepare = [](server::Player& player) {
        foundWolves(player);
        server::addItem(player, itemIds::kBuildingStone, 5);
    };
    replayWithMishaps(
        {.level = 12, .prepare = prepare},
        "open QJAllianceTerritoryView; wait 1.5; tap m_contriBtn; until m_useBtn 2; wait .6; tap m_addBtn; tap m_useBtn; wait 1.5",
        [](Game& game, const Mishap& mishap) {
            if (mishap.request != "al.item.donate") return;
            CHECK((mishap.wasTold || mishap.isLost));
            CHECK(server::itemCount(game.player(), itemIds::kBuildingStone) == 5);
        });
}

TEST_CASE("stones for a building close the list of what it lacks") {
    Game game({.level = 12, .prepare = foundWolves});
    game.play("server territory stones 300; open QJAllianceTerritoryView; wait 1.5; open QJTerritoryUnlockTipsView; wait 1");
    game.play("tap m_contriBtn; until m_useBtn 2; wait .6; tap m_addBtn");
    strike(game, "territory.tower.item.add", "tap m_useBtn; wait .5");
    game.forgetSent();
    game.play("tap m_useBtn; wait 1.5");
    CHECK(game.sent("territory.tower.item.add").size() == 1);
    CHECK_FALSE(game.find("QJTerritoryUnlockTipsView"));
}

TEST_CASE("the list of what a building lacks doesn't lie over the items that bring it") {
    const auto prepare = [](server::Player& player) {
        foundWolves(player);
        server::addAmount(player, Reward::kWood, -1e9);
    };
    Game game({.level = 12, .prepare = prepare});
    game.play("server territory unlock 6002; open QJAllianceTerritoryView; wait 1.5; open QJTerritoryUnlockTipsView; wait 1");
    game.play("tap m_contriBtn; until UseResToolView 1");
    CHECK_FALSE(game.find("QJTerritoryUnlockTipsView"));
}

TEST_CASE("a place for a building that is refused or lost costs nothing") {
    replayWithMishaps({.level = 12, .prepare = foundWolves},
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
    const auto story = [](Game& game) {
        server::Player& ben = settleNeighbours(game);
        game.play("open AllianceMassTeamView; wait 1; tap m_btnConfirm; until m_marchBtn 3; wait 1; tap m_marchBtn; wait 2");
        game.as(ben,
                "world.march",
                fmt::format(R"({{"type": 5, "team": "{}", "point": {}, "soldiers": {{"107000": 500}}}})",
                            server::marchesOf(game.player().uid)[0]->uuid,
                            tileAt(300, 300)));
        game.play("close; wait .5");
        openAllianceWar();
        game.play(
            fmt::format("wait 1.5; {}; tap m_playerName#2; wait .6; tap m_sendHomeBtn; wait 1; tap m_jieSanBtn; wait 1", kOpenFirstRally));
    };
    replayWithMishaps({.level = 12, .prepare = foundWolves}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "world.march") CHECK(server::marchesOf(game.player().uid).empty());
        if (mishap.request == "al.ref.return") CHECK(game.find("m_sendHomeBtn"));
        if (mishap.request == "alliance.team.cancel") CHECK(game.find("AllianceWarDetailView"));
    });
}

TEST_CASE("the list of troops hears of reinforcements that arrive while it is open") {
    Game game({.level = 12, .prepare = foundWolves});
    settleNeighbours(game);
    game.play("open TroopsView; wait .6; tap At home; wait .5");
    const std::string find = "find m_troopTitleTextNum#3", before = game.play(find);
    game.play("server reinforce Ben 1; wait 3");
    CHECK(game.play(find) != before);
}

TEST_CASE("reinforcements that can't be sent, or sent home, stay where they are") {
    const auto story = [](Game& game) {
        settleNeighbours(game);
        game.play("server reinforce Ben 1; wait 3; open YuanJunDetailView; wait 1; tap m_playerName; wait .6; tap m_sendHomeBtn; wait 1");
        game.play(
            "close; open YuanJunView; wait 1; tap m_btnHelp; wait 1; tap m_sendBtn; until m_marchBtn 3; wait 1; tap m_marchBtn; wait 2");
        CHECK(server::marchesOf(game.player().uid).size() == 1);
    };
    replayWithMishaps({.level = 12, .prepare = foundWolves}, story, [](Game& game, const Mishap& mishap) {
        if (mishap.request == "al.ref.return") CHECK(game.find("m_sendHomeBtn"));
        if (mishap.request == "world.march") CHECK(server::marchesOf(game.player().uid).empty());
    });
}
