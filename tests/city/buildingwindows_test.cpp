// What a building's ring opens: details, levels, production, moving, the wall.
#include "controller/city/buildingFacts.h"
#include "controller/city/cityDefence.h"
#include "desktop/screen_names.h"
#include "records/city/CityState.h"
#include "server/city/defence.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "view/city/FunBuildView.h"
#include "view/city/MainCityView.h"
#include "view/city/buildingTexts.h"
#include "view/upgrade/BuildMoreInfoView.h"
#include "view/upgrade/CityDefenseView.h"

namespace {
// Plays 0.6 s after opening, so that callers find the panel in place when they read its labels or
// tap its buttons.
void showDetails(Game& game, int id) {
    openPanel(FunBuildView::create(id));
    game.wait(0.6);
}
// Value and bonus are joined without a gap and each fact ends in a space, so 1,000 with a bonus of
// 250 reads "1,000+250 " and a figure without a bonus "500 ". The result of the lookup is
// dereferenced at once, so the city must have a building of that type.
std::string figures(int type) {
    std::string text;
    for (auto& fact : detailsOf(*buildings().getBuildingInforByItemID(type))) text += fact.value + fact.bonus + " ";
    return text;
}

// A wall of 5,000 out of 6,000, far from the centre: fire takes 600 an hour.
struct Wall : ServerRule {
    // The rule is a base and the game a member, so the rule is set up before the city is made and
    // goes after it.
    Wall() : ServerRule(419007, "para2", 6000) {}
    Game game{farmCity([](server::Player& player) {
        player.section("world").set("cityDefValue", 5000);
        player.section("world").set("gridType", 2);
    })};
    void setOnFire(int seconds) {
        // At 12.3 this waits 0.8 and lands on 13.1, with nearly a whole second still ahead.
        game.wait(std::ceil(game.now()) - game.now() + 0.1);  // so the news arrives within the same second
        std::vector<server::Message> pushes;
        // The server's news is gathered in pushes and handed to the client by hand, since the
        // injury is done directly and not through a request.
        server::injure(game.player(), 0, seconds, game.now(), pushes);
        game.push(pushes[0].name, pushes[0].params);
    }
    void show() {
        openPanel(CityDefenseView::create(buildingIds::kWall));
        game.wait(0.5);
    }
};
}

TEST_CASE("details add the bonuses to a building's figures") {
    // Declared before the game, so that the rules are in place when the farm city is made.
    const ServerRule rules[] = {
        {415005, "para1", 1000},
        {415005, "para2", 8000},
        {404007, "para1", 2000},
        {404007, "para4", 3000},
        {411007, "para1", 500},
    };
    Game game(farmCity([](server::Player& player) {
        for (auto [effect, value] : {std::pair(53, 25), {132, 10}, {38, 50}, {72, 100}, {73, 200}, {57, 10}})
            giveEffect(player, effect, value);
    }));
    // 25 per cent of 1,000 is 250, and 10 per cent of 8,000 is 800.
    CHECK(figures(buildingTypes::kFarm) == "1,000+250 8,000+800 ");
    // Both bonuses come to half the figure and the same 150 on top: 1,000 + 150 for 2,000, and
    // 1,500 + 150 for 3,000.
    CHECK(figures(buildingTypes::kDepot) == "2,000+1,150 3,000+1,650 ");  // steel and alloy aren't open yet
    CHECK(figures(buildingTypes::kHospital) == "500 1,000+320 ");
    // A running boost doubles the base, while the bonus is still reckoned from the single 1,000
    // and stays at 250.
    building(kFarm).effectTime = data().getWorldTime() + 100;
    CHECK(figures(buildingTypes::kFarm) == "2,000+250 8,000+800 ");

    FunBuildInfo& barracks = *buildings().getBuildingInforByItemID(buildingTypes::kInfantryBarracks);
    // Out of order and with a broken entry in between: the one fact expected is for level 10,
    // which is neither the first entry nor the lowest.
    barracks.openArms = "13;107003|7;107001|x|10;107002|31;107004";
    REQUIRE(detailsOf(barracks).size() == 1);
    CHECK(detailsOf(barracks)[0].name == lang("102262", 10, CCCommonUtils::getNameById("107002")));
    // At 13 just the entry for level 31 is still ahead, beyond the highest level of 30, so there
    // is nothing to announce.
    barracks.level = 13;
    CHECK(detailsOf(barracks).empty());
}

TEST_CASE("every building tells of itself and of its levels, also with its data gone") {
    Game game({.level = 30});
    std::set<int> seen;
    for (auto& [id, record] : cityState().buildingMap) {
        // One building of each type is enough, as the city has several of some.
        if (!seen.insert(record.type).second) continue;
        INFO(id);
        for (auto& fact : detailsOf(record)) CHECK_FALSE(fact.name.empty());
        showDetails(game, id);
        CHECK(game.text("m_lvLabel") == (record.type == buildingTypes::kMissileSilo ? "Lv. 10(MAX)" : "Lv. 30(MAX)"));
        game.play("tap m_upBtn; until BuildMoreInfoView");
        // One row for each level and one for the headings: 31 rows, or 11 for the silo.
        CHECK(int(readLevelTable(record.information).size()) == maxBuildLevel(record.type) + 1);
        closeAllWindows();
        // The record is a reference into the city's own map, so the windows opened next read these
        // bare separators. They must still open and lead on to the level table.
        record.information = record.openArms = "|;,";
        record.paraTexts.clear();
        showDetails(game, id);
        game.play("tap m_upBtn; until BuildMoreInfoView");
        closeAllWindows();
    }
    showDetails(game, 415000030);
    CHECK_FALSE(game.find("m_instantBtn"));
    CHECK_FALSE(game.find("m_upBtn"));
}

TEST_CASE("the details tear down what the city may have several of") {
    const ServerRule time(415005, "time", 50);
    Game game(farmCity());
    showDetails(game, buildingIds::kWall);
    CHECK_FALSE(game.find("m_instantBtn"));
    closeAllWindows();
    showDetails(game, kFarm);
    game.play("tap m_instantBtn; until YesNoDialog");
    // Nothing may be sent before the question is answered.
    CHECK(game.sent("build.destroy").empty());
    game.play("tap m_btnOk; wait 7");
    CHECK_FALSE(game.find("FunBuildView"));
    CHECK_FALSE(buildings().getFunbuildById(kFarm));
}

TEST_CASE("the details of a building that is being torn down close when it is gone") {
    const ServerRule time(415005, "time", 50);
    Game game(farmCity());
    // The job is begun before the details open, so the window has to notice an end that it didn't
    // start itself.
    REQUIRE(buildings().startDestroyBuild(kFarm));
    game.wait(0.5);
    showDetails(game, kFarm);
    game.skip(60);
    REQUIRE_FALSE(buildings().getFunbuildById(kFarm));
    CHECK_FALSE(game.find("FunBuildView"));
}

TEST_CASE("the details cancel a job after two questions, unless it ends meanwhile") {
    const FarmTime time(30);
    Game game(farmCity());
    upgrade(game);
    showDetails(game, kFarm);
    CHECK(game.text("m_btnMsgLabel") == lang("135000"));
    // The first OK answers the first question and brings up the second, which is left open for
    // both subcases.
    game.play("tap m_instantBtn; wait 0.5; tap m_btnOk; wait 0.5");
    CHECK(game.find(lang("102195")));
    SUBCASE("in time") {
        game.play("tap m_btnOk");
        // Longer than the 30 s of the upgrade: a job that was still running would have made the
        // farm level 6 by now.
        game.skip(35);
        CHECK(building(kFarm).level == 5);
    }
    SUBCASE("too late, and the builder has another job by now") {
        // The upgrade ends while the second question is open, and the builder goes on to the other
        // farm. An OK given now must not cancel that new job, so no request may go out.
        game.skip(31);
        upgrade(game, kOtherFarm);
        game.play("tap m_btnOk; wait 0.5");
        CHECK(game.sent("queue.cancel").empty());
        CHECK(game.text("m_btnMsgLabel") == lang("102121"));
    }
}

TEST_CASE("the details follow a building that rises while they are open") {
    const FarmTime time(30);
    Game game(farmCity());
    upgrade(game);
    showDetails(game, kFarm);
    // The upgrade ends behind the open window: both the level and the button's text have to change
    // without opening it again.
    game.skip(33);
    CHECK(game.text("m_lvLabel") == "Lv. 6");
    CHECK(game.text("m_btnMsgLabel") == lang("102121"));
}

TEST_CASE("buildings are moved for a permit, else for its price") {
    Game game(farmCity([](server::Player& player) { setItems(player, itemIds::kMovingPermit, 1); }));
    const int before = gold();
    // Enters move mode through the headquarters' details and picks two sites. The requests
    // themselves are sent by the OK button, which is left to the caller.
    auto pick = [&](int first, int second) {
        showDetails(game, buildingIds::kHeadquarters);
        game.play("tap m_instantBtn; wait 0.5");
        REQUIRE(buildings().isMoveMode());
        buildings().SetMoveBuildPos(first);
        buildings().SetMoveBuildPos(second);
        game.wait(0.5);
    };
    pick(27, 23);
    game.play("tap 20,300; wait 0.5");
    // Neither site 23 nor the tap at 20,300 counts as a second choice: 27 stays alone.
    CHECK(buildings().getMovePositions() == std::vector{27});
    buildings().SetMoveBuildPos(10);  // no farm may stand there
    // Going back from the dialog has to end move mode too, or the next pick would start in the
    // middle of this one.
    game.play("wait 0.5; tap m_okBtn; until YesNoDialog; key back; wait 0.5");
    CHECK_FALSE(buildings().isMoveMode());
    // The server has moved the building, but the client isn't told. After reconnecting it must
    // show the new site, with the permit spent once and no gold taken.
    game.loseAnswer("build.move");
    pick(27, kEmptySite);
    game.play("tap m_okBtn; wait 0.5");
    game.reconnect();
    CHECK_FALSE(buildings().isMoveMode());
    CHECK(buildings().getBuildIdByPos(kEmptySite) == 415000029);
    CHECK(std::pair(held(itemIds::kMovingPermit), gold()) == std::pair(0, before));

    // The single permit is gone by now, so moving back costs 150 gold.
    pick(kEmptySite, 27);
    game.play("tap m_okBtn; wait 1");
    CHECK(gold() == before - 150);
    // One short of the price, so a dialog comes up and move mode ends.
    data().playerInfo->gold = 149;
    pick(27, kEmptySite);
    game.play("tap m_okBtn; until YesNoDialog");
    CHECK(game.sent("build.move").size() == 3);
    CHECK_FALSE(buildings().isMoveMode());
}

TEST_CASE("production adds up, and leads to its buildings") {
    const ServerRule hourly(415005, "para1", 1000);
    Game game(farmCity([](server::Player& player) { giveEffect(player, 53, 25); }));
    building(kFarm).effectTime = data().getWorldTime() + 100;
    openPanel(MainCityView::create(buildingIds::kHeadquarters));
    game.wait(0.5);
    // Eight farms make 8,000, the quarter adds 2,000, and the one boosted farm adds its plain
    // 1,000 once more.
    CHECK(game.find("11,000"));  // eight farms and a quarter more, and a boost
    CHECK(game.find(lang("102299", 8)));
    game.play("tap m_moreBtn; until MainCityMoreView");
    CHECK(game.find("11,000/h"));
    CHECK(game.text("m_msg2Label4") == "1,000/h");
    CHECK(game.find("+250"));
    game.skip(100);
    CHECK(game.find("10,000/h"));  // the boost is over
    game.play("key back; until MainCityView; tap m_info1Label; until MainCityMoreView; tap m_bg; wait 1");
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 0);
}

TEST_CASE("the level table reads its little language and marks the present level") {
    Game game(farmCity());
    // Rows are split by "|", cells by ";", texts within a cell by "*", and a text's id from its
    // values by ",". The empty row is dropped, x is read as 0, and a text with too many values
    // comes out empty.
    CHECK(readLevelTable("102121;102105||102272,1234567*102170,-5000,x;102170,1,2,3|") ==
          LevelTable{{{"Demolish"}, {"More"}}, {{"Lv. 1,234,567", "-5,000/0"}, {""}}});
    building(kFarm).level = 3;
    // The headings are row 0, so level 3 is the row with "Lv. 33". The row for level 1 has one
    // cell instead of two, which must not shift the mark.
    building(kFarm).information = "102121;102105|102272,11|2,2;102272,22|3,3;102272,33|4,4;102272,44";
    openDialog(BuildMoreInfoView::create(kFarm));
    game.wait(0.5);
    REQUIRE(game.find("Lv. 33"));
    const Rect mark = rectangleOf(findNodes("current level").at(0)), text = rectangleOf(game.find("Lv. 33"));
    CHECK(mark.containsPoint({text.getMidX(), text.getMidY()}));  // also after the row with one cell
}

TEST_CASE("a fire takes its points for good, and never more than there are") {
    Wall wall;
    wall.setOnFire(1800);
    wall.show();
    CHECK(wall.game.text("m_statusDesc") == "Loses 1 every 6 s");
    CHECK(wall.game.text("m_timeDesc") == "29m left");
    const double begin = data().cityFireReceivedTime;
    // Times here are in milliseconds: 900 s at one point every 6 s take 150 of the 5,000.
    CHECK(cityDefence(begin + 900'000) == 4850);
    wall.game.skip(1900);
    CHECK(wall.game.text("m_defbarLabel") == "4,700/6,000");
    CHECK(wall.game.text("m_defMsgLabel") == lang("102341"));

    // Stretches the fire far beyond what the wall can bear: 100,000 s would take over 16,000
    // points, and the result has to stop at 0.
    data().cityFireTime = begin + 1e9;
    CHECK(cityDefence(begin + 1e8) == 0);
    // With no loss per hour there is no number of seconds per point to tell, so the text is empty.
    data().worldConfig.cityFire1Values[0] = 0;
    wall.game.wait(1.1);
    CHECK(wall.game.text("m_statusDesc") == "");
}

TEST_CASE("the wall is repaired now and then, and gold ends the fire") {
    Wall wall;
    wall.setOnFire(7200);
    // Ten points are lost after 60 s and the eleventh goes at 66 s, so the few waits below still
    // leave 4,990.
    wall.game.skip(61);
    const auto hudAlarms = [] { return findNodes("m_fireGlow").at(0)->getChildrenCount() > 0; };
    CHECK(hudAlarms());
    wall.show();
    const int before = gold();
    // The first purchase is refused, so the fire's message must stay. The second goes through and
    // is the one that costs 50 gold.
    wall.game.refuse("buy.citydef");
    wall.game.play("tap m_fufeiBtn; wait 0.3; tap m_btnOk; wait 0.3; key back; wait 0.3");
    CHECK(wall.game.text("m_defMsgLabel") == lang("102332"));
    wall.game.play("tap m_fufeiBtn; wait 0.3; tap m_btnOk; wait 0.2");
    CHECK(wall.game.text("m_defMsgLabel") == lang("102341"));
    CHECK(wall.game.text("m_defbarLabel") == "4,990/6,000");
    CHECK(gold() == before - 50);
    CHECK_FALSE(hudAlarms());

    strike(wall.game, "world.user.rcd", "tap m_defBtn; wait 0.5");
    wall.game.forgetSent();
    // The second tap comes too soon after the first repair and sends no request. The bar has
    // gained 100 points in all, from 4,990 to 5,090.
    wall.game.play("tap m_defBtn; wait 1.5; tap m_defBtn; wait 0.5");
    CHECK(wall.game.sent("world.user.rcd").size() == 1);
    CHECK(wall.game.text("m_defbarLabel") == "5,090/6,000");
    wall.game.skip(1800);
    // The window is closed before the answer is in, yet the further 100 points must reach the
    // city's data.
    wall.game.play("tap m_defBtn");
    closeAllWindows();
    wall.game.wait(0.5);
    CHECK(data().cityDefValue == 5190);
}
