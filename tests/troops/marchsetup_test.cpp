// Who goes on a march, formations, the wall's defenders and the overview.
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "commands/troops/HireArmyCommands.h"
#include "controller/troops/RescueController.h"
#include "controller/troops/TroopsController.h"
#include "controller/world/WorldController.h"
#include "engine/ui/control_button.h"
#include "records/marches/notices.h"
#include "records/troops/HireArmyShop.h"
#include "server/lord/commander.h"
#include "server/marches/march.h"
#include "server/stateFile.h"
#include "tests/test.h"
#include "troopsPlay.h"
#include "view/troops/troops.h"

namespace {
void giveHeroes(server::Player& player) {
    player.list("userHero").removeAllObjects();
    for (auto [id, state] : {std::pair(240030, 0), {240031, 2}})
        player.list("userHero")
            .addObject(server::readState(
                fmt::format(R"({{"heroId": "{}", "heroUid": "{}", "heroLevel": 3, "heroState": {}}})", id, player.uid, state)));
}

// The client knows of a tile as the map would tell it.
int spawn(Game& game, const std::string& what, WorldCityType type, int amount = 0) {
    const server::Place city = server::cityOf(game.player());
    const Vec2 point = WorldController::getPointByIndex(city.index) + Vec2(3, 0);
    game.play(fmt::format("server spawn {} {} {}", what, point.x, point.y));
    const int index = WorldController::getIndexByPoint(point);
    WorldCityInfo& tile = world().tiles[index];
    tile.index = index;
    tile.type = type;
    tile.resource.type = 3;
    tile.resource.amount = amount;
    return index;
}

void setUp(Game& game, const MarchSetUp& wanted) {
    world().openMarchDeploy(wanted);
    game.wait(0.6);
}

void ally(Game& game, server::Player& other) {
    for (server::Player* each : {&game.player(), &other}) each->section("user").set("allianceId", "7");
}
}

TEST_CASE("the automatic fill") {
    const std::vector<FillRow> rows = {{"high", 600, 10}, {"none", 0, 10}, {"low", 600, 4}};
    const struct {
        int maximum;
        std::optional<double> load;
        SoldierCounts expected;
    } cases[] = {
        {1000, {}, {{"high", 600}, {"low", 400}}},
        {5000, {}, {{"high", 600}, {"low", 600}}},
        {250, {}, {{"high", 250}}},
        {1000, 206, {{"high", 21}}},
        {1000, 6001, {{"high", 600}, {"low", 1}}},
        {0, {}, {}},
    };
    for (auto& each : cases) CHECK(fillMarch(rows, each.maximum, each.load) == each.expected);
}

TEST_CASE("a formation's text") {
    QJFormationInfo formation;
    CHECK(!formation.updateFormatData(2, "heroid,7|name,abc|107001,100|107001,50|x|,5"));
    CHECK(formation.text() == "heroid,7|name,abc|107001,50");
    formation.soldiers = {{"a", 2001}, {"b", 999}};
    CHECK(TroopsController::scaledTo(formation, 1500) == SoldierCounts{{"a", 1000}, {"b", 499}});
}

TEST_CASE("the march fills to its size, highest tier first; an item widens it, and is spent only by a march that starts") {
    Game game({.level = 12});
    const int target = spawn(game, "nothing 1", kEmptyTile);
    setUp(game, {.target = placeAt(target)});
    CHECK(game.text("m_msg1Label") + game.text("m_msg3Label") == "3,430/3,430");
    CHECK(marchTroops().chosen("107303") == 500);
    CHECK(marchTroops().chosen("107202") == 430);
    CHECK(marchTroops().chosen("107001") == 0);
    CHECK(numberIn(game, "m_msg2Label") ==
          server::loadOf(marchTroops().selection(), server::loadsOf(game.player(), marchTroops().selection(), false, false)));

    Node* const troop = game.find("m_troops")->getChildren().at(0);
    enter(game, 251);
    game.play("tap m_addBtn");
    CHECK(marchTroops().chosen("107003") == 252);
    CHECK(game.find("m_troops")->getChildren().at(0) == troop);
    game.play("tap m_quickBtn; tap m_quickBtn; tap m_addNode; until UseItemStatusView 1; wait 0.6");
    game.tapTwice("m_useBtn", 4);
    game.play("tap m_popupReturnBtn; wait 1");
    CHECK(game.text("m_msg1Label") + game.text("m_msg3Label") == "4,116/4,116");

    game.refuse("world.march");
    game.play("tap m_marchBtn; wait 1; close");
    game.play("server units 107003 7");
    marchTroops().retSaveBattle();  // as the push of some other march would
    checkSameCounts(game);

    setUp(game, {.target = placeAt(target)});
    CHECK(game.text("m_msg3Label") == "4,116");
    const std::string time = game.text("m_timeLabel");
    game.play("tap m_marchBtn; wait 1");
    REQUIRE(world().marches.size() == 1);
    const MarchInfo march = world().marches.begin()->second;
    CHECK(CC_SECTOA(int((march.endTime - march.startTime) / 1000)) == time);
    CHECK(server::sizeOf(server::soldiersAway(game.player())) == 4116);
    CHECK((held(itemIds::kReserves20Percent) == 0 && marchTroops().getSelectArmyMaxItem() == 0));
    checkSameCounts(game);

    game.skip((march.endTime - march.startTime) / 1000 + 2);
    game.as(game.player(), "world.march.retreat", R"({"uuid": ")" + march.uuid + "\"}");
    game.skip((march.endTime - march.startTime) / 1000 + 2);
    CHECK(server::soldiersAway(game.player()).empty());
    checkSameCounts(game);
}

TEST_CASE("a march takes only as many as carry the field, or fit the room") {
    Game game({.level = 12});
    setUp(game, {.target = placeAt(spawn(game, "field 1", kResourceTile, 597))});
    CHECK(marchTroops().selection() == SoldierCounts{{"107003", 600 * CCCommonUtils::getResourceLoadByType(3) / unit("107003").load}});

    closeAllWindows();
    setUp(game, {.target = placeAt(5), .troopLimit = 700, .method = kReinforceMarch});
    enter(game, 500, "EditBox#3");
    CHECK(marchTroops().selection() == SoldierCounts{{"107003", 500}, {"107103", 200}});
    game.play("server wound 107003 450; wait 0.2");  // a choice above the new count is cut
    CHECK(game.text("m_msg1Label") == "250/");
}

TEST_CASE("a march that is being set up shrinks when a bonus ends, by the lowest") {
    Game game({.level = 12});
    game.play("server vip 1500 15; wait 0.5");
    setUp(game, {.target = placeAt(5)});
    CHECK(game.text("m_msg1Label") + game.text("m_msg3Label") == "3,430/3,430");
    const int first = marchTroops().chosen("107303");
    game.skip(18);
    CHECK(game.text("m_msg1Label") + game.text("m_msg3Label") == "2,930/2,930");
    CHECK((marchTroops().chosenTotal() == 2930 && marchTroops().chosen("107303") == first));
}

TEST_CASE("a march that is being set up goes on without a hero who is taken, and may have one who comes home") {
    Game game({.level = 12, .prepare = giveHeroes});
    setUp(game, {.target = placeAt(spawn(game, "nothing 1", kEmptyTile))});
    game.play("tap QJHeroInfoCell; wait 0.2");
    const int room = marchTroops().getMaxSoilder(-1, "240030");
    enter(game, 251);
    game.play("server hero state 240030 2; wait 0.5");
    CHECK(marchTroops().getMaxSoilder() < room);
    CHECK(marchTroops().chosenTotal() <= marchTroops().getMaxSoilder());
    CHECK(marchTroops().chosen("107003") == 251);

    const auto isAway = [](int card) { return findNodes("QJHeroInfoCell").at(card)->findByName("m_status")->isVisible(); };
    CHECK((isAway(0) && isAway(1)));
    game.play("server hero state 240031 0; wait 0.5");
    CHECK((isAway(0) && !isAway(1)));
    game.play("tap m_marchBtn; wait 1");
    REQUIRE(game.sent("world.march").size() == 1);
    CHECK(game.sent("world.march")[0]->getInt("heroId") == 0);
}

TEST_CASE("hired soldiers make room, up to their limit in one march") {
    Game game({.level = 12, .prepare = [](server::Player& player) { server::addUnits(player, "107900", 900); }});
    setUp(game, {.target = placeAt(5)});
    CHECK(marchTroops().chosen("107900") == 500);
    CHECK(game.text("m_msg3Label") == "4,430");
    CHECK(marchTroops().chosenTotal() == 4430);
    enter(game, 100);  // the others lose their room
    CHECK(marchTroops().selection() == SoldierCounts{{"107900", 100}});
    game.play("close");
    CHECK(marchTroops().getMaxSoilder() == 3430);
}

TEST_CASE("a formation with a hero stays on its tab, and gives exactly its counts") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   giveHeroes(player);
                   player.section("_formations").removeAllObjects();
               }});
    game.play("tap m_powerTouchNode; until TroopsView 1; wait 0.6; tap m_btnEdit; until MarchFormationView 1; wait 0.6; tap m_tab2");
    enter(game, 123, "EditBox#2");
    game.play("tap QJHeroInfoCell; tap EditBox; type a-\\n");
    CHECK(!dynamic_cast<ControlButton&>(*game.find("m_marchBtn")).isEnabled());
    game.play("tap EditBox");
    TextInput::getInstance().deleteBackward();
    game.refuse("formation.save");
    game.play("type b\\n; tap m_marchBtn; wait 1; tap m_marchBtn; wait 1");
    enter(game, 124, "EditBox#2");
    postNotification(notice::formationsChanged);  // had the answer come only now
    CHECK(marchTroops().chosen("107003") == 124);

    game.logInAgain();
    REQUIRE(marchTroops().getFormatDataByIndex(3));
    CHECK(marchTroops().getFormatDataByIndex(3)->text() == "heroid,240030|name,ab|107003,123");
    const int target = spawn(game, "nothing 1", kEmptyTile);
    setUp(game, {.target = placeAt(target)});
    game.play("tap QJHeroInfoCell#2; until " + lang("200606") + " 1; wait 0.3; tap m_btnOk; wait 0.5; tap ab");
    CHECK(marchTroops().selection() == SoldierCounts{{"107003", 123}});
    game.play("tap m_marchBtn; wait 1");
    CHECK(game.sent("world.march").at(0)->getInt("heroId") == 240030);

    game.play("server vip 1500 0; open TroopsView; wait 0.6; tap ab; until " + lang("111600") + " 1");
    CHECK(!game.find("MarchFormationView"));
}

TEST_CASE("a formation stands when somebody comes home, and troops chosen by hand when an item widens the march") {
    Game game({.level = 12, .prepare = [](server::Player& player) {
                   player.section("_formations").set("1", "heroid,|name,Raid|107000,3000|107200,430");
               }});
    setUp(game, {.target = placeAt(spawn(game, "nothing 1", kEmptyTile))});
    game.play("tap Raid; server units 107001 777; wait 0.3");
    CHECK(!dynamic_cast<ControlButton&>(*game.find("m_tab0")).isEnabled());
    game.play("tap m_quickBtn; drag 320,400 320,900 0.2; wait 1");
    for (const char* row : {"EditBox#3", "EditBox#2"}) enter(game, 9999, row);
    const SoldierCounts chosen = marchTroops().selection();
    REQUIRE(marchTroops().chosenTotal() == 3430);
    game.play("tap m_addNode; until UseItemStatusView 1; wait 0.6; tap m_useBtn; tap m_popupReturnBtn; wait 1");
    CHECK(game.text("m_msg3Label") == "4,116");
    CHECK(marchTroops().selection() == chosen);
}

TEST_CASE("the bounty item sends at most its number, counted once; a refusal leaves the window as it was") {
    Game game({.level = 12});
    server::Player& anna = game.addLord("Anna", 12);
    ally(game, anna);
    setUp(game, {.target = placeAt(server::cityOf(anna).index), .method = kBountyMarch, .bountyItem = itemIds::kEscortContract});
    game.play("tap m_marchBtn; until " + lang("105112") + " 1; wait 0.3; tap m_btnOk; wait 0.5");
    enter(game, 400, "EditBox#2");
    const std::string ofVehicles = game.text("m_timeLabel");
    enter(game, 400);
    CHECK(marchTroops().selection() == SoldierCounts{{"107003", 100}, {"107103", 400}});
    CHECK(game.text("m_timeLabel") > ofVehicles);

    game.refuse("world.march");
    game.play("tap m_marchBtn; until YesNoDialog 1; wait 0.3; tap m_btnOk; wait 0.5; tap m_marchBtn; wait 3");
    CHECK(unit("107103").free == 100);
    checkSameCounts(game);
}

TEST_CASE("troops that left as the line dropped aren't sent a second time") {
    for (MarchMethodType method : {kBountyMarch, kReinforceMarch}) {
        Game game({.level = 12});
        server::Player& anna = game.addLord("Anna", 12);
        ally(game, anna);
        setUp(game,
              {.target = placeAt(server::cityOf(anna).index), .troopLimit = 500, .method = method, .bountyItem = itemIds::kEscortContract});
        enter(game, 200);
        game.loseAnswer("world.march");
        game.play("tap m_marchBtn; wait 0.5");
        CHECK(popups().getCurrentPopupView());
        game.reconnect();
        game.wait(1);
        CHECK(!popups().getCurrentPopupView());
        checkSameCounts(game);
    }
}

TEST_CASE("the bounty item goes from the bag, by the list of members, to an ally's city") {
    Game game({.level = 12, .neighbours = true});
    game.play(
        "tap m_storeBG; wait 1; tap m_bagBtn; wait 1; drag 320,200 320,900 1; wait 2; drag 320,200 320,900 1; wait 2; tap item200432; wait 1; tap m_useBtn; wait 0.5");
    game.play("tap m_btnOk; until Deputy 2; wait 1; tap Deputy; wait 1; tap lord:Ironborn; until BountyTroopView 2; wait 0.6");
    enter(game, 200);
    game.play("tap m_marchBtn; until WorldMapView 5; wait 1; find " + lang("79010952"));
    CHECK((unit("107003").free == 300 && unit("107003").march == 200));
    CHECK(held(itemIds::kEscortContract) == 0);
    REQUIRE(game.sent("world.march").size() == 1);
    checkSameCounts(game);
}

TEST_CASE("the overview agrees with the server, shows an ally's troops, and follows the records") {
    Game game({.level = 12, .screen = "640x1385"});
    server::Player& anna = game.addLord("Anna", 12);
    ally(game, anna);
    giveHeroes(anna);
    const int city = server::cityOf(game.player()).index;
    REQUIRE(
        !game.as(anna,
                 "world.march",
                 fmt::format(R"({{"point": {}, "type": 7, "heroId": 240030, "hasLeader": 1, "soldiers": {{"107000": 70, "107202": 30}}}})",
                             city))
             .has("errorCode"));
    gameClock::setLead(gameClock::lead() + 7200);
    game.play("wait 1; open TroopsView; wait 0.6; tap At home; wait 0.2");
    const auto counts = [&] {
        std::vector<std::string> texts;
        std::vector<Node*> labels = findNodes("m_troopTitleTextNum");
        std::erase_if(labels, [](Node* label) { return !isOnScreen(label); });
        std::ranges::sort(labels, std::greater(), [](Node* label) { return rectangleOf(label).origin.y; });
        for (Node* label : labels) texts.push_back(textOf(label));
        return fmt::format("{}", fmt::join(texts, " "));
    };
    CHECK(counts() == "18,000 0 100 480/3,100 1,600/3,100");
    CHECK(game.text("m_troopNumText3") == "5,580/h");

    game.play("tap Reinforcements; wait 0.2");
    CHECK(game.text("m_powerTxt") == lang("115029", written::count(server::totalPowerOf(anna))));
    float below = 9999;
    for (const char* row : {"m_playerName", "QJHeroInfoCell", "m_troopType", "Defender", "Machine gunner"}) {
        INFO(row);
        REQUIRE(game.find(row));
        CHECK(rectangleOf(game.find(row)).getMaxY() <= std::exchange(below, rectangleOf(game.find(row)).getMinY()));
    }
    game.play("tap Defender; until UpgradeUnlockDetailView 1; close");

    game.refuse("al.ref.list");
    game.play("open TroopsView; wait 0.6; tap At home; server wound 107019 20; wait 0.2");
    CHECK(counts() == "18,000 0 0 500/3,100 1,600/3,100");
    game.play("tap Wounded; until " + lang("103455") + " 1");
}

TEST_CASE("hired and rescued soldiers show at once in the city's squares and the open overview") {
    Game game({.level = 25, .prepare = [](server::Player& player) {
                   for (const char* where : {server::kAtHome, server::kLost}) player.section(where).removeAllObjects();
                   server::addCount(player, server::kLost, "107300", 5);
               }});
    CHECK(findNodes("square").empty());
    game.play("open TroopsView; wait 0.6");
    const HireArmyShopItem offer = hireArmyShop().items.at(0);
    (new HireArmyCommand(offer.configId, true, false))->sendAndRelease();
    game.wait(3);
    CHECK(numberIn(game, "m_troopNumText1") == offer.num);

    RescueController& station = *RescueController::getInstance();
    station.selectedArmyIds = {"107300"};
    station.toSendCommand(0);
    game.skip(30);
    station.toSendCommand(2);
    game.wait(0.5);
    CHECK(numberIn(game, "m_troopNumText1") == offer.num + 5);
    game.play("close; wait 0.5");
    std::set<int> kinds;
    for (Node* square : findNodes("square")) kinds.insert(square->getTag());
    CHECK(kinds == std::set{1, 4});
    checkSameCounts(game);
}

TEST_CASE("the wall's defenders change only with the reply, and the march window asks about them") {
    Game game({.level = 12, .prepare = giveHeroes});
    TroopsController& troops = marchTroops();
    troops.updateTmpDefenceData("107003", 10);
    troops.updateTmpDefenceHeroData("nobody", 1);
    game.refuse("wall.defence");
    troops.saveDefence(1, false);
    game.play("wait 0.5; close");
    CHECK((troops.defence().empty() && troops.autoDefenceType == 0));
    loseAnswer(game, "wall.auto.def", [&] { troops.saveAutoDefence(1); });
    CHECK(troops.autoDefenceType == 1);
    game.play("close");
    game.loseAnswer("wall.defence");
    troops.saveDefence(0, false);
    game.reconnect();
    CHECK(!popups().getCurrentPopupView());  // no word of a failure
    game.play("wait 0.5; server defend 107103; login");
    CHECK(marchTroops().defence() == SoldierCounts{{"107003", 0}, {"107103", 0}});

    setUp(game, {.target = placeAt(5)});
    game.play("tap m_marchBtn; until " + lang("102193") + " 1; close");
    CHECK(game.sent("world.march").empty());
    marchTroops().saveDefence(0, false);  // nobody
    game.wait(0.5);
    CHECK(marchTroops().defence().empty());

    (new StationHeroCMD(buildings().getFunbuildById(buildingIds::kWall)->uuid, "240030"))->sendAndRelease();
    setUp(game, {.target = placeAt(5)});
    game.play("tap QJHeroInfoCell; wait 0.2; tap m_marchBtn; until " + lang("102193") + " 1; close");
    CHECK(game.sent("world.march").empty());
}

TEST_CASE("a game master's demo battle costs nobody anything") {
    Game game({.level = 12});
    game.play("server gm 1");
    setUp(game, {.target = placeAt(spawn(game, "horde 20", kMonsterTile))});
    const server::Troops before = server::soldiersAtHome(game.player());
    game.play("tap m_gmDemoBattle; tap m_marchBtn; wait 1");
    CHECK((game.sent("world.march").empty() && !game.find("BattleView")));
    CHECK(game.as(game.player(), "world.demo.battle", server::writeState(*game.sent("world.demo.battle").at(0))).has("report"));
    CHECK(server::soldiersAtHome(game.player()) == before);
    checkSameCounts(game);
}

TEST_CASE("the sample city has two neighbours' reinforcements") {
    Game game({.level = 6, .neighbours = true});
    const Array* list = game.as(game.player(), "al.ref.list").getArray("list");
    REQUIRE(list->count() == 2);
    CHECK(list->getDictionary(0)->has("heroId") != list->getDictionary(1)->has("heroId"));
}

TEST_CASE("with each request refused or lost, no soldier is missing or counted twice, and the window works on") {
    const auto dismiss = [](Game& game, const char* button) {
        enter(game, 7);
        game.play(fmt::format("tap {}; until YesNoDialog 1; wait 0.3; tap m_btnOk; wait 0.5", button));
    };
    const struct {
        std::function<void(Game&)> play;
        const char* again;  // sends the request once more, where the window stays
    } stories[] = {
        {[](Game& game) {
             setUp(game, {.target = placeAt(spawn(game, "nothing 1", kEmptyTile))});
             game.play("tap m_marchBtn; wait 1");
         },
         "m_marchBtn"},
        {[](Game& game) { game.play("open MarchFormationView; wait 0.6; tap m_addBtn; tap m_marchBtn; wait 0.5"); }, "m_marchBtn"},
        {[](Game& game) { game.play("open TroopsView; wait 0.6"); }, nullptr},
        {[&](Game& game) {
             game.play("open SoldierInfoView; wait 0.6; tap m_jieguSp; wait 0.1");
             dismiss(game, "m_okBtn");
         },
         nullptr},
        {[&](Game& game) {
             game.play("open FireSoldierView; wait 0.6");
             dismiss(game, "m_fireBtn");
         },
         nullptr},
    };
    for (auto& story : stories)
        replayWithMishaps({.level = 12}, story.play, [&](Game& game, const Mishap& mishap) {
            CHECK((mishap.wasTold || mishap.isLost || mishap.request == "user.armys"));
            checkSameCounts(game);
            if (!story.again || !game.find(story.again)) return;
            game.play(fmt::format("tap {}; wait 1", story.again));
            CHECK(game.sent(mishap.request).size() == 2);
            checkSameCounts(game);
        });
}
