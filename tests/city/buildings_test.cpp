// The building controller against the game server, with the city's own tick.
#include "commands/city/CityCommands.h"
#include "controller/city/FogController.h"
#include "controller/city/FoodShopController.h"
#include "desktop/screen_names.h"
#include "engine/base/convert.h"
#include "records/city/CityState.h"
#include "records/queue/QueueState.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "server/city/city.h"
#include "tests/cityPlay.h"
#include "tests/sameLord.h"
#include "tests/wireData.h"

using namespace buildingState;

namespace {
// All that a request about a building may touch.
std::string belongings() {
    const ResourceInfo& stock = data().resourceInfo;
    std::string text = fmt::format("{} {} {} {} gold {} items {} {}\n",
                                   stock.wood,
                                   stock.food,
                                   stock.iron,
                                   stock.stone,
                                   gold(),
                                   held(itemIds::kSpeedUp5m),
                                   held(itemIds::kSpeedUp1h));
    for (auto& [id, record] : cityState().buildingMap)
        text += fmt::format("{}:{} {} {}, ", id, record.level, record.state, record.updateTime);
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.hasJob() || queue.finishTime) text += fmt::format("queue {}: {} until {}\n", qid, queue.key, queue.finishTime);
    return text;
}

// What the client has made of it is what a new login brings.
void checkAgreesWithServer(Game& game) {
    const std::string before = belongings();
    game.logInAgain();
    CHECK(before == belongings());
}
}

TEST_CASE("the sample city has each kind of building that players can build") {
    Game game({.level = 30});
    std::set<std::string> standing;
    for (auto& [id, record] : cityState().buildingMap) standing.insert(std::to_string(record.type));
    for (auto& [id, record] : *server::configGroup("position")) {
        const std::string kinds = static_cast<Dictionary*>(record)->getString("building");
        for (std::string_view kind : splitText(kinds, ";"))
            CHECK_MESSAGE((kind.empty() || standing.contains(std::string(kind))), kind, " has no site in sampleCity.cpp");
    }
}

TEST_CASE("an upgrade takes its time less the bonus, and is told to the server once") {
    const FarmTime time(1000);
    Game game(farmCity([](server::Player& player) { giveEffect(player, 68, 25); }));
    const int wood = data().resourceInfo.wood, cost = building(kFarm).wood, output = building(kFarm).para1;
    REQUIRE(buildings().startUpFunBuild(kFarm));
    CHECK(data().resourceInfo.wood == wood - cost);
    CHECK(secondsLeft() == 800);
    CHECK_FALSE(buildings().startUpFunBuild(kFarm));  // a second tap

    const double end = queue().finishTime;
    game.skip(end - data().getExactTimeStamp() - 1);
    CHECK(building(kFarm).level == 5);
    game.wait(2.6);
    CHECK(building(kFarm).level == 6);
    CHECK(building(kFarm).para1 > output);
    CHECK(building(kFarm).wood > cost);
    game.wait(3);
    CHECK(game.sent("build.upgrade").size() == 1);
    CHECK(game.sent("queue.finish").size() == 1);
    checkAgreesWithServer(game);
}

TEST_CASE("what the player can't afford isn't sent, and nothing is taken") {
    const ServerRule needs(415006, "item", "200200;1|200202;2");
    Game game(farmCity([](server::Player& player) {
        setItems(player, itemIds::kSpeedUp5m, 5);
        setItems(player, itemIds::kSpeedUp1h, 1);
    }));
    const struct {
        const char* text;
        std::function<void()> spoil;
    } cases[] = {
        {"102198", [] {}},
        {"102196", [] { building(kFarm).building = "400000;7|419000"; }},
        {"102197", [] { data().resourceInfo.wood = building(kFarm).wood - 1; }},
    };
    for (auto& each : cases) {
        INFO(each.text);
        each.spoil();
        const std::string before = belongings();
        CHECK_FALSE(buildings().startUpFunBuild(kFarm));
        game.wait(0.5);
        CHECK(game.find(lang(each.text)));
        CHECK(belongings() == before);
        closeAllWindows();
    }
    CHECK(game.sent("build.upgrade").empty());
}

TEST_CASE("a refused or unanswered request leaves everything as it was") {
    const FarmTime time(3000);
    const ServerRule needs(415006, "item", "200200;2");
    const struct {
        const char* request;
        bool whileUpgrading;
        std::function<void()> send;
    } cases[] = {
        {"build.upgrade", false, [] { buildings().startUpFunBuild(kFarm); }},
        {"build.upgrade", false, [] { buildings().startUpFunBuild(kFarm, 100); }},
        {"build.create", false, [] { buildings().startOpenFunBuild(buildingTypes::kOilWell, kEmptySite); }},
        {"build.destroy", false, [] { buildings().startDestroyBuild(kFarm); }},
        {"queue.cancel", true, [] { queues().startCancelQueue(kFirstBuilder); }},
        {"queue.ccd", true, [] { buildings().costCD(kFarm, "200200", 2, 0); }},
        {"queue.ccd", true, [] { buildings().costCD(kFarm, "", 1, 500); }},
        {"queue.ccd.m",
         true,
         [] {  // to the end: one held, one bought
             useSpeedUp(kFirstBuilder, itemIds::kSpeedUp5m, false);
             useSpeedUp(kFirstBuilder, itemIds::kSpeedUp1h, true);
             buildings().NewcostCD(kFarm);
             tools().accPropMap.clear();
         }},
    };
    Game game(farmCity([](server::Player& player) {
        setItems(player, itemIds::kSpeedUp5m, 5);
        setItems(player, itemIds::kSpeedUp1h, 0);
    }));
    for (auto& each : cases)
        for (bool answered : {true, false}) {
            INFO(each.request, " ", &each - cases, answered ? " refused" : " unanswered");
            if (each.whileUpgrading && !queue().hasJob()) upgrade(game);
            game.forgetSent();
            const std::string before = belongings();
            game.answer(each.request, answered ? server::refusal("E100085") : nullptr);
            each.send();
            game.skip(answered ? 1.5 : kTimeOut);
            CHECK(game.sent(each.request).size() == 1);
            CHECK(belongings() == before);
            CHECK_FALSE(game.find("WaitInterface"));
            closeAllWindows();
        }
}

TEST_CASE("when only the answer was lost, the client finds out what the server did") {
    const FarmTime time(3000);
    const ServerRule longDemolition(415005, "time", 1000), shortOne(413007, "time", 50), construction(413001, "time", 3000);
    const auto beginWell = [](Game& game) {
        buildings().startOpenFunBuild(buildingTypes::kOilWell, kEmptySite);
        game.wait(1);
    };
    const struct {
        const char* request;
        std::function<void(Game&)> before;
        std::function<void()> send;
    } cases[] = {
        {"build.upgrade", nullptr, [] { buildings().startUpFunBuild(kFarm); }},
        {"build.upgrade", nullptr, [] { buildings().startUpFunBuild(kFarm, 100); }},
        {"build.create", nullptr, [] { buildings().startOpenFunBuild(buildingTypes::kOilWell, kEmptySite); }},
        {"build.destroy", nullptr, [] { buildings().startDestroyBuild(kFarm); }},
        {"build.destroy", nullptr, [] { buildings().startDestroyBuild(kWell); }},
        {"build.collect", [](Game& game) { game.skip(100); }, [] { buildings().startGetFunBuildProduct(kFarm); }},
        {"queue.cancel", [](Game& game) { upgrade(game); }, [] { queues().startCancelQueue(kFirstBuilder); }},
        {"queue.cancel", beginWell, [] { queues().startCancelQueue(kFirstBuilder); }},
        {"queue.ccd", beginWell, [] { buildings().costCD(413000000 + kEmptySite, "", 1, 500); }},
    };
    for (auto& each : cases) {
        INFO(each.request, " ", &each - cases);
        Game game(farmCity());
        if (each.before) each.before(game);
        loseAnswer(game, each.request, each.send);
        checkAgreesWithServer(game);
    }
}

TEST_CASE("what a failed request took comes back, though the question about it fails as well") {
    const FarmTime time(3000);
    const auto build = [] { buildings().startOpenFunBuild(buildingTypes::kOilWell, kEmptySite); };
    const auto upgrade = [] { buildings().startUpFunBuild(kFarm); };
    for (const bool isLost : {false, true})
        for (const auto& [request, send] :
             {std::pair<const char*, std::function<void()>>("build.create", build), {"build.upgrade", upgrade}}) {
            INFO(request, isLost ? " is lost" : " is refused");
            Game game(farmCity());
            const int wood = data().resourceInfo.wood;
            for (const char* failing : {request, "build.info"}) game.answer(failing, isLost ? nullptr : server::refusal("E100085"));
            send();
            CHECK(data().resourceInfo.wood < wood);
            game.skip(isLost ? 2 * kTimeOut : 8);
            CHECK(data().resourceInfo.wood == wood);
            if (!isLost) CHECK(game.sent("build.info").size() == 2);  // else the login's data have told it
        }
}

TEST_CASE("an amount from before a purchase, heard after it, doesn't stay") {
    const FarmTime time(3000);
    Game game(farmCity());
    game.skip(600);
    buildings().startGetFunBuildProduct(kWell);  // its answer tells the wood
    REQUIRE(buildings().startUpFunBuild(kFarm));
    game.wait(1);
    checkSameStock(game);
}

TEST_CASE("of two requests under way, only the refused one is undone") {
    const FarmTime time(3000);
    Game::Start start = farmCity([](server::Player& player) { player.section("user").set("openedPos", ""); });
    start.sellsLand = true;
    Game game(start);
    rentSecondBuilder(game, 1000);
    game.refuse("build.upgrade");
    REQUIRE(buildings().startUpFunBuild(kFarm));
    REQUIRE(buildings().startUpFunBuild(kOtherFarm));
    REQUIRE(buildings().startOpenTile(9992, 0));
    game.wait(1.5);
    CHECK(building(kFarm).state == idle);
    CHECK(building(kOtherFarm).state == upgrading);
    CHECK(queues().getQueueNumByType(0) == 1);
    CHECK(buildings().tiles[37].state == 2);
    CHECK(buildings().tiles[42].state == 1);

    buildings().confirmLater(kFarm);  // its answer is older than the upgrade's
    upgrade(game);
    CHECK(building(kFarm).state == upgrading);
    checkAgreesWithServer(game);
}

TEST_CASE("cancelling gives everything back") {
    const FarmTime time(3000);
    const ServerRule needs(415006, "item", "200200;2"), construction(413001, "time", 3000);
    Game game(farmCity([](server::Player& player) { setItems(player, itemIds::kSpeedUp5m, 5); }));
    const std::function<bool()> jobs[] = {
        [] { return buildings().startUpFunBuild(kFarm); },
        [] { return buildings().startOpenFunBuild(buildingTypes::kOilWell, kEmptySite); },
        [] { return buildings().startDestroyBuild(kWell); },
    };
    const std::string before = belongings();
    for (auto& begin : jobs) {
        REQUIRE(begin());
        game.wait(1);
        CHECK(belongings() != before);
        queues().startCancelQueue(kFirstBuilder);
        game.wait(1);
        CHECK(belongings() == before);
        CHECK(cityState().nextLevelMap.empty());
    }
}

TEST_CASE("a mine fills by the clock, up to its store") {
    const ServerRule hourly(413007, "para1", 3600), store(413007, "para2", 1000);
    Game game(farmCity());
    FunBuildInfo& well = building(kWell);
    const double since = well.refreshTime, now = data().getWorldTime();
    const struct {
        int seconds, boosted, output;
        bool bubble;
    } cases[] = {
        {19, 0, 19, false},
        {20, 0, 20, true},
        {500, 0, 500, true},
        {500, 100, 600, true},
        {5000, 0, 1000, true},
        {-50, 0, 0, false},
    };
    for (auto& each : cases) {
        well.refreshTime = now - each.seconds;
        well.effectTime = each.boosted ? well.refreshTime + each.boosted : 0;
        CHECK(buildings().getOutPut(kWell) == each.output);
        CHECK(buildings().canShowOutPut(kWell) == each.bubble);
        CHECK(buildings().getFullCostTime(kWell) == 1000 - each.output);
    }
    well.refreshTime = since;
    game.skip(since + 500.3 - data().getExactTimeStamp());

    const int wood = data().resourceInfo.wood;
    game.refuse("build.collect");
    buildings().startGetFunBuildProduct(kWell);
    game.wait(0.2);
    CHECK(buildings().getOutPut(kWell) == 500);
    CHECK(data().resourceInfo.wood == wood);
    buildings().startGetFunBuildProduct(kWell);
    game.wait(0.2);
    CHECK(buildings().getOutPut(kWell) == 0);
    CHECK(std::set{500, 501}.contains(data().resourceInfo.wood - wood));  // the server's second may have turned

    building(kWell).para1 = 0;
    CHECK(buildings().getFullCostTime(kWell) == 0);
}

TEST_CASE("a missile's stench takes nothing that lies in a mine already") {
    Game game(farmCity());
    game.jump(2 * 3600);
    game.wait(1);
    const int made = buildings().getOutPut(kWell);
    REQUIRE(made > 1000);
    game.play("server state 500901 7200; wait 1");
    CHECK(CCCommonUtils::getEffectValueByNum(effectIds::kFuelOutput) == -50);
    CHECK(buildings().getOutPut(kWell) == doctest::Approx(made).epsilon(0.001));
}

TEST_CASE("a boost runs for a day; a refused one is taken back with its item") {
    Game game(farmCity([](server::Player& player) { setItems(player, itemIds::kFarmBoost, 1); }));
    auto boost = [&] {
        building(kFarm).effectTime = data().getWorldTime() + 86399;
        tools().takeLocally(itemIds::kFarmBoost, 1);
        (new BuildingAddOutPutCommand(building(kFarm).uuid, kFarm, tools().getToolInfoById(itemIds::kFarmBoost).uuid))->sendAndRelease();
        game.wait(1);
    };
    game.refuse("building.addOutPut");
    boost();
    CHECK(building(kFarm).effectTime == 0);
    CHECK(held(itemIds::kFarmBoost) == 1);
    boost();
    CHECK(building(kFarm).effectTime - data().getWorldTime() == doctest::Approx(86400).epsilon(0.0001));
    CHECK(held(itemIds::kFarmBoost) == 0);
}

TEST_CASE("work goes on while the player is away") {
    const FarmTime time(300);
    const ServerRule demolition(413007, "time", 2000);
    Game game(farmCity());
    rentSecondBuilder(game, 1000);
    upgrade(game);
    REQUIRE(buildings().startDestroyBuild(kWell));
    game.wait(1);
    const double end = building(kFarm).updateTime;
    game.logInAgain();
    CHECK(building(kFarm).updateTime == end);
    CHECK(building(kFarm).state == upgrading);
    CHECK(building(kWell).state == demolishing);

    SUBCASE("and ends before the player's eyes") { game.skip(310); }
    SUBCASE("and has ended on the return") {
        game.play("background");
        game.skip(900);
        game.play("foreground");
        game.skip(10);
    }
    CHECK(building(kFarm).level == 6);
    CHECK_FALSE(buildings().getFunbuildById(kWell));
    checkAgreesWithServer(game);
}

TEST_CASE("a building that is moved while it grows ends on its new site") {
    const FarmTime time(30);
    const struct {
        int site, then;
    } cases[] = {{23, 415000023}, {28, kOtherFarm}, {kEmptySite, 415000029}};  // a well, a farm, nothing
    for (auto& each : cases) {
        INFO(each.site);
        Game game(farmCity());
        upgrade(game);
        const std::string uuid = building(kFarm).uuid;
        buildings().OpenMoveBuild();
        buildings().SetMoveBuildPos(27);
        buildings().SetMoveBuildPos(each.site);
        game.play("until MoveBuildView; tap m_okBtn");
        game.skip(32);
        CHECK_FALSE(buildings().isMoveMode());
        CHECK(building(each.then).uuid == uuid);
        CHECK(building(each.then).level == 6);
        CHECK(building(each.then).wood == server::configRecord("415007")->getInt("wood"));
        CHECK(game.sent("build.info").empty());
        checkAgreesWithServer(game);
    }
}

TEST_CASE("odd buildings and replies change nothing") {
    Game game(farmCity([](server::Player& player) {
        server::placeBuilding(player, 499000, 30, 1, 0);
        server::placeBuilding(player, buildingTypes::kFarm, -1, 1, 0);
        server::placeBuilding(player, buildingTypes::kFarm, 1000, 1, 0);
    }));
    CHECK(buildings().getBuildNumByType(buildingTypes::kFarm) == 8);
    CHECK(buildings().getBuildIdByPos(30) == 0);
    const std::string before = belongings();
    buildings().EndMoveBuild(*wireData(R"({"pos1": 27, "pos2": 1500})"));
    buildings().refreshResTime(*wireData(R"({"refreshBuildings": [{"itemId": 2000000000, "pos": 3, "refreshTime": 5000}, 7]})"));
    queues().endCCDQueue(*wireData(R"({"qid": 9, "type": 0, "finished": true, "remainGold": 1})"));
    queues().endCancelQueue(*wireData(R"({"queue": {"qid": 9, "type": 0}, "resource": {"wood": 1}})"));
    CHECK_FALSE(buildings().startUpFunBuild(415000030));
    CHECK_FALSE(buildings().startOpenFunBuild(499000, 30));
    CHECK_FALSE(buildings().startDestroyBuild(buildingIds::kWall));
    CHECK(belongings() == before);
}

TEST_CASE("a record reads powers, parameters and the texts of its levels") {
    Game game;
    FunBuildInfo record(wireData(R"({"id": 417000, "power": "10;25;20", "information": "1,0;102121|2,0;102272,5|3,0;102170,5,6;102121"})"));
    record.SetInfoFromServer(wireData(R"({"para1": 1, "para2": 2, "para4": 4, "updateTime": 0})"));
    CHECK(record.powerByLevel == std::map<int, int>{{1, 10}, {2, 15}, {3, 0}});
    CHECK(record.paraTexts.size() == 2);
    CHECK(record.getInfomationByLv(2) == "Lv. 5");
    CHECK(record.getInfomationByLv(3) == "5/6Demolish");
    CHECK(record.getInfomationByLv(4) == "");
    CHECK(buildings().orderBuild("412000;415000;414000") == "415000;412000;414000");
}

TEST_CASE("the next zone follows from the stages that are won") {
    Game game;
    CityZoneBlock& block = buildings().zoneBlocks[7] = {.id = 7, .cities = {71, 72, 73}};
    for (int id : block.cities) buildings().zones[id] = {.id = id, .order = id * 10, .stageId = id, .chapter = 1};
    const struct {
        int won, order;
        bool complete;
    } cases[] = {{0, 710, false}, {2, 730, false}, {3, 730, true}};
    for (auto& each : cases) {
        for (int stage = 0; stage < each.won; ++stage) stageState().stageSelectMap[1][stage].stageId = 71 + stage;
        game.answer("unlock.city.zone", wireData(R"({"isWin": true, "armyLost": {"107000": 4, "107100": 0},
                                                     "currentField": {"blockingId": 7, "remainArmy": "1;5|3|2;7"}})"));
        (new UnlockCityZoneCommand(71, nullptr, 0))->sendAndRelease();
        game.wait(0.2);
        CHECK(buildings().currentZoneOrder == each.order);
        CHECK(buildings().blockComplete == each.complete);
    }
    CHECK(buildings().isCityZoneUnlock(72));
    CHECK(buildings().remainArmy == std::map<int, std::pair<int, int>>{{0, {1, 5}}, {2, {2, 7}}});
    CHECK(buildings().warResult.armyLost.size() == 1);
}

TEST_CASE("the diner serves for its price, also across a login, until its time is over") {
    const ServerRule hours(460008, "para2", 120);
    Game game({.level = 8});
    FoodShopController& diner = *FoodShopController::getInstance();
    const int food = data().resourceInfo.food, price = building(460000011).para3;
    DozizedoBaseScene::shown()->onMoveToBuildAndOpen(460000011, kMoveKeepScale, 0.25f, true);
    game.wait(1);
    game.tapTwice("m_icon");
    game.wait(1);
    CHECK(game.sent("build.consume.food.upgrade").size() == 1);
    CHECK(!popups().getCurrentPopupView());
    CHECK(data().resourceInfo.food == food - price);
    CHECK(diner.getFoodReduce() == building(460000011).para1);
    game.logInAgain();
    CHECK(diner.isInState());
    CHECK_FALSE(diner.getUpdateTouchNode()->hasVisibleParents());
    game.skip(120);
    CHECK(diner.getFoodReduce() == 0);
    CHECK(diner.getUpdateTouchNode()->hasVisibleParents());
}

TEST_CASE("opened fog is remembered once, by its whole name") {
    Game game;
    for (const char* area : {"north", "", "north", "east"}) FogController::saveFogOpenArea("fog", area);
    CHECK(FogController::getFogOpenArea("fog") == "north,east");
    CHECK(FogController::isFogOpen("fog", "east"));
    CHECK_FALSE(FogController::isFogOpen("fog", "nor"));
    CHECK_FALSE(FogController::isFogOpen("other fog", "east"));
}
