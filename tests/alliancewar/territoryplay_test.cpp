// An alliance's land in the hands of its members and enemies, by taps on the map.
#include "commands/alliancewar/TerritoryCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "controller/queue/QueueController.h"
#include "engine/ui/control_button.h"
#include "pack.h"
#include "server/allianceservices/allianceservices.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"

namespace {
constexpr const char* kGiveUp = "tap m_withdrawBtn; until YesNoDialog 2; wait .5; tap m_btnOk; wait 1; tap m_btnOk; wait 3";
void openPlunder(Pack& game, worldGrid::Tile building) {
    game.play("close; wait .5");
    game.look(building.x, building.y);
    game.play("tap allianceBuildTip; until AllianceOccupyPop 2; wait 1");
}
}

TEST_CASE("the resource station's tiles are placed from the map") {
    Pack game;
    game.put("territory 6001 3 3");
    const worldGrid::Tile station = game.put("territory 16005 3 1");
    game.tapAt(station);
    game.play("tap fields; until QJAddResLayer 2; wait 1; find field:3");

    game.play("server territory stones 300");
    const auto openStock = [&] {
        game.tapAt(station);
        game.play("tap fields; until QJAddResLayer 2; wait 1");
    };
    const auto place = [&] {
        openStock();
        game.tapIn("field:3", "m_btn");
        game.play("until QJResTileAddView 5; wait 1; tap m_confirmBtn; wait 2");
    };
    const int& stones = alliances().getAllianceItemInfo("26001")->count;
    strike(game, "alliance.build.resource", place, [&] { CHECK(stones == 300); });
    place();
    openStock();
    CHECK(stones == 280);
}

TEST_CASE("the first thing after a login, a tile of the station finds its place by itself") {
    Pack game;
    game.put("territory 6001 3 3");
    game.put("territory 16005 3 1");
    game.play("server territory stones 300");
    game.logInAgain();
    game.openEntry("115301");
    game.play("tap Resources; wait 1; tap Place; until QJResTileAddView 12");
    CHECK(dynamic_cast<ControlButton&>(*game.find("m_confirmBtn")).isEnabled());
}

TEST_CASE("what a territory gives is read in its window and counts for each member; its new name is read everywhere") {
    Pack game;
    const auto effects = [&] {
        return std::array{double(CCCommonUtils::getEffectValueByNum(effectIds::kTraining)),
                          server::effect(game.ben, effectIds::kTraining),
                          server::effect(game.ben, effectIds::kInfantryAttack)};
    };
    const auto before = effects();
    const worldGrid::Tile hall = game.put("territory 6001 3 3");
    const auto now = effects();
    CHECK(now[0] - before[0] == doctest::Approx(10));
    CHECK(now[1] - before[1] == doctest::Approx(10));
    CHECK(now[2] - before[2] == doctest::Approx(5));
    game.openInfo(hall);
    game.play("tap m_levelupBtn; until QJTerritoryFunctionView 3; wait 1");
    CHECK(game.reads("10%"));

    game.logInAgain();
    game.enter();
    game.play("open UpdateAllianceInfoView.territories; wait 1; tap m_inputRank5; type Wolfden\\n; wait .5");
    strike(game, "al.territoryname.set", "tap m_rankBtn; wait 1", [] { CHECK(ownAlliance().territories.at(1).second != "Wolfden"); });
    game.play("tap m_rankBtn; wait 1");
    game.openInfo(hall);
    CHECK(game.text("m_nameLabel").find("Wolfden") != std::string::npos);
    game.tapAt(hall);
    CHECK(game.reads("Wolfden", game.map().taps().popup()));
}

TEST_CASE("the open list of buildings hears of one that is done, of one that is taken, and of an ally's stones") {
    const ServerRule low(6001, "defence", 100);
    Pack game;
    const worldGrid::Tile hall = game.put("territory 6001 1 0");
    const std::string march = fmt::format(R"({{"point": {}, "soldiers": {{"107000": 500}}}})", tileAt(hall.x, hall.y));
    REQUIRE(game.as(game.ben, "world.march", march).getString("errorCode") == "");
    game.play("close; wait .5; tap m_homeBG; wait 4");  // far from the map
    game.openEntry("115301");
    const auto reads = [&](int stage) { return game.reads(QJTerritoryController::getTerritoryStateName(1, stage)); };
    game.skip(400);
    CHECK(reads(territoryRules::kGuarded));
    game.play("server territory attack 6001 5000");
    game.skip(10);
    CHECK(reads(territoryRules::kTornDown));
    server::addItem(game.ben, itemIds::kBuildingStone, 30);
    game.as(game.ben, "al.item.donate", fmt::format(R"({{"itemId": "{}", "count": 30}})", itemIds::kBuildingStone));
    game.wait(3);
    CHECK(game.reads("30/5,000"));
}

TEST_CASE("the open list of buildings hears of one that an ally has placed") {
    Pack game;
    game.play("server territory unlock 6001; server for Ben alliance rank 4");
    const server::Id& alliance = server::allianceOf(game.ben)->uid;
    game.openEntry("115301");
    game.as(game.ben, "territory.create", fmt::format(R"({{"uid": "{}/6001", "point": {}}})", alliance, tileAt(310, 310)));
    game.wait(2);
    CHECK(game.reads("X:310 Y:310"));
}

TEST_CASE("the open list of buildings hears that research was all that the next level lacked") {
    const ServerRule members(6001, "condition1", ""), power(6001, "condition2", ""), research(6001, "condition3", "0|3"),
        stones(6001, "itemid", "");
    Pack game;
    game.put("territory 6001 3 1");
    game.openEntry("115301");
    game.play("tap m_lockBtn; wait 1; server alliance science 801000 3; wait 2");
    CHECK(game.reads(QJTerritoryController::getTerritoryStateName(1, territoryRules::kHalted)));
    CHECK_FALSE(game.find("QJTerritoryUnlockTipsView"));
}

TEST_CASE("who reads what a building does while it falls comes back to the map, not to what is gone") {
    Pack game;
    const worldGrid::Tile hall = game.put("territory 6001 3 1");
    game.play("server territory attack 6001 5000; wait 4");
    game.openInfo(hall);
    game.play("tap m_levelupBtn; until QJTerritoryFunctionView 3; wait 1");
    game.jump(7200);
    game.play("key back; wait 1");
    CHECK_FALSE(game.find("QJTerritoryInformationView"));
}

TEST_CASE("a garrison is thinned, a full one takes nobody, and a tower that was given up rests beside a locked one") {
    const ServerRule fullWith(6001, "garrison", 500);
    Pack game;
    const worldGrid::Tile hall = game.put("territory 6001 3 1"), tower = game.put("territory 6002 3 1");
    const std::string march = fmt::format(R"({{"point": {}, "soldiers": {{"107000": 500}}}})", tileAt(hall.x, hall.y));
    REQUIRE(game.as(game.ben, "world.march", march).getString("errorCode") == "");
    game.arriveAs(game.ben);
    game.tapAt(hall);
    CHECK(!game.offers("guard"));
    game.press("info");
    game.wait(1.5);
    CHECK(game.reads(lang("115403")));

    (new AllianceTerritoryDetailCommand(tileAt(tower.x, tower.y)))->sendAndRelease();  // another window's answer
    game.wait(1);
    CHECK(game.text("m_playerName") == "Ben");
    game.play("tap m_playerName; wait .6; tap m_sendHomeBtn; wait 1");
    CHECK(server::marchesOf(game.ben.uid).at(0)->state == kMarchReturning);
    CHECK(!game.reads(lang("115403")));

    game.openInfo(tower);
    game.play(kGiveUp);
    game.openEntry("115301");
    const auto inRow = [&](const char* row, const char* part) {
        Node* node = game.find(row) ? game.find(row)->findByName(part) : nullptr;
        REQUIRE(node);
        return node;
    };
    game.wait(2);  // the countdown ticks
    CHECK(dynamic_cast<Label&>(*inRow("territory:6002", "m_statPlaceLabel")).getString().starts_with(lang("115448") + " 00:59:"));
    CHECK(dynamic_cast<Label&>(*inRow("territory:6003", "m_statPlaceLabel")).getString() == lang("115359"));
    CHECK(inRow("territory:6003", "m_lockBtn")->isVisible());
    CHECK(!inRow("territory:6003", "m_placeBtn")->isVisible());
}

TEST_CASE("an alliance's building is guarded on the map until the last of several allies has left it") {
    Pack game;
    const worldGrid::Tile hall = game.put("territory 6001 3 1");
    const int place = tileAt(hall.x, hall.y);
    game.look(hall.x, hall.y);
    for (server::Player* lord : {&game.ben, &game.rex}) {
        if (!server::allianceOf(*lord)) server::joinAlliance(*lord, server::allianceOf(game.player())->uid);
        const std::string march = fmt::format(R"({{"point": {}, "soldiers": {{"107000": 10}}}})", place);
        REQUIRE(game.as(*lord, "world.march", march).getString("errorCode") == "");
        game.arriveAs(*lord);
    }
    for (server::Player* lord : {&game.ben, &game.rex}) {
        CHECK(world().getWorldCityInfo(place)->territory.state == territoryRules::kGuarded);
        game.as(*lord, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", server::marchesOf(lord->uid).at(0)->uuid));
        game.wait(1);
    }
    CHECK(world().getWorldCityInfo(place)->territory.state == territoryRules::kUnguarded);
}

TEST_CASE("who guards his alliance's tower may raise a shield, who holds an enemy's station may not") {
    for (const bool isOurs : {true, false}) {
        CAPTURE(isOurs);
        Pack game;
        if (!isOurs) server::foundAlliance(game.rex, "Rust Rats", "RAT");
        const std::string lord = isOurs ? "" : "for Rex ";
        game.put(lord + "territory 6001 3 1");
        const worldGrid::Tile building = game.put(lord + (isOurs ? "territory 6002 3 1" : "territory 16005 3 1"));
        const std::string march = fmt::format(R"({{"point": {}, "soldiers": {{"107000": 100}}}})", tileAt(building.x, building.y));
        REQUIRE(game.as(game.player(), "world.march", march).getString("errorCode") == "");
        game.arrive();
        REQUIRE(game.ownMarch().state == kMarchStaying);
        for (const bool isNew : {false, true}) {
            if (isNew) game.logInAgain();
            CHECK(QueueController::checkMarchStatus() != isOurs);
        }
    }
}

TEST_CASE("too few plunderers read how many are missing; enough of them take a twentieth of the stones") {
    Pack game({.infantry = 2000});
    server::foundAlliance(game.rex, "Night Owls", "OWL");
    const worldGrid::Tile hall = game.put("for Rex territory 6001 3 1");
    game.play("server for Rex territory stones 300");
    game.tapAt(hall);
    CHECK(game.offers("scout"));
    game.press("attack");
    game.play("tap m_btnOk");  // the own shield ends
    game.marchOut();
    game.arrive();
    game.refresh();
    game.tapAt(hall);
    game.play(fmt::format("server spawn field 1 {} {}; wait 2", hall.x + 8, hall.y + 8));  // the map is told anew
    CHECK((game.offers("recall") && !game.offers("attack")));
    openPlunder(game, hall);
    CHECK(game.text("m_timeLabel") == "2000/3000");
    CHECK(territories().getTerritoryInfo("6001")->level == 0);  // that is the enemy's

    const std::string help = fmt::format(R"({{"point": {}, "soldiers": {{"107000": 1500}}}})", tileAt(hall.x, hall.y));
    REQUIRE(game.as(game.ben, "world.march", help).getString("errorCode") == "");
    game.arriveAs(game.ben);
    game.refresh();
    openPlunder(game, hall);
    CHECK(game.text("m_timeLabel").starts_with(lang("171653", "00:09:")));
    const int stones = server::itemCount(game.player(), itemIds::kBuildingStone);
    game.jump(600);
    CHECK(server::itemCount(game.player(), itemIds::kBuildingStone) == stones + 15);

    for (server::Player* lord : {&game.player(), &game.ben})
        game.as(*lord, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", server::marchesOf(lord->uid).at(0)->uuid));
    game.tapAt(hall);
    game.press("scout");
    CHECK(game.text("m_name").starts_with("(OWL)"));
}

TEST_CASE("the owners of a plundered building see when they lose the next stones") {
    Pack game;
    const worldGrid::Tile hall = game.put("territory 6001 3 1");
    game.play("server territory stones 300; server territory attack 6001 4000; wait 4");
    game.refresh();
    openPlunder(game, hall);
    CHECK(game.text("m_timeLabel").starts_with(lang("171657", "00:09:")));
    CHECK(game.text("m_plunderTips1").find("Rex") != std::string::npos);
    game.jump(7200);  // it has fallen
    game.wait(1);
    CHECK_FALSE(game.find("AllianceOccupyPop"));
}

TEST_CASE("an alliance's mine is dug by its members, and given up by its officers") {
    constexpr int kOlderMines = 2;
    Pack game;
    const worldGrid::Tile mine = game.put("territory mine 0");
    game.tapAt(mine);
    game.press("occupy");
    game.marchOut();
    game.arrive();
    game.refresh();
    game.loseAnswer("world.get.march");
    game.openInfo(mine);
    game.reconnect();
    const std::string gathered = game.text("m_alreadyGetText");
    game.wait(20);
    CHECK(game.text("m_alreadyGetText") != gathered);

    // The switch of its pushes is off by itself.
    const int index = tileAt(mine.x, mine.y), usual = world().switches.resourceStation;
    const auto amountAfterPush = [&] {
        game.push("push.territory.resource.update", server::wireOf({{"pointId", index}, {"tq", 1234}, {"stat", 6}}));
        return (long long)world().getWorldCityInfo(index)->territoryMine.amount;
    };
    CHECK(amountAfterPush() > 1234);
    world().switches.resourceStation = kOlderMines;
    CHECK(amountAfterPush() == 1234);
    world().switches.resourceStation = usual;

    game.as(game.player(), "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", game.ownMarch().uuid));
    game.wait(1);
    CHECK_FALSE(game.find("TerritoryResourceDetailView"));
    game.openInfo(mine);
    game.play(kGiveUp);
    CHECK(game.typeAt(mine.x, mine.y) == kEmptyTile);
    CHECK(game.ownMarch().state == kMarchReturning);

    server::foundAlliance(game.rex, "Night Owls", "OWL");
    game.openInfo(game.put("for Rex territory mine 1"));
    CHECK(!dynamic_cast<ControlButton&>(*game.find("m_withdrawBtn")).isEnabled());
}

TEST_CASE("seven stones, typed without the return key, are seven stones, and seventy points of contribution") {
    Pack game("server item 200460 10; wait .5");
    const int before = server::contributionOf(game.player());
    game.openEntry("115301");
    game.play("tap m_contriBtn; until m_useBtn 2; wait .6; tap EditBox; type 7; tap m_useBtn; wait 1.5");
    CHECK(server::itemCount(game.player(), itemIds::kBuildingStone) == 3);
    CHECK(server::contributionOf(game.player()) == before + 70);
    CHECK(alliances().getAllianceItemInfo("26001")->count == 7);

    game.loseAnswer("al.item.donate");
    game.play("tap m_contriBtn; until m_useBtn 2; wait .6; tap m_addBtn; tap m_useBtn; wait .5");
    game.reconnect();
    CHECK(!game.find("QJDonateResourceView"));

    game.play("tap m_lockBtn; wait 1");
    game.loseAnswer("territory.tower.item.add");
    game.play("tap m_contriBtn; until m_useBtn 2; wait .6; tap m_addBtn; tap m_useBtn; wait .5");
    game.reconnect();
    CHECK((!game.find("QJDonateResourceView") && game.reads("1/100")));
}
