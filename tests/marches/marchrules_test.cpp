#include "engine/host/json.h"
#include "kingdom.h"
#include "server/alliance/alliance.h"
#include "server/city/defence.h"
#include "server/deeds.h"
#include "server/events/calendar.h"
#include "server/exploration/exploration.h"
#include "server/items/items.h"
#include "server/lord/armedSkills.h"
#include "server/mail/mail.h"
#include "server/texts.h"
#include <random>
#include <unistd.h>

using namespace server;

namespace {
constexpr int kFuel = 0, kFood = 3;
std::string marchTo(int x, int y, int infantry, const std::string& more = "") { return Kingdom::marchTo(x, y, infantry, more); }

const Site* siteOn(int x, int y, int kingdom = 1) { return siteAt({kingdom, tileAt(x, y)}); }
long long atHome(Player& lord) { return sizeOf(soldiersAtHome(lord)); }
std::string ofMarch(const Id& uuid, int item = 0) { return fmt::format(R"({{"uuid": "{}", "itemUUid": "item{}"}})", uuid, item); }

Value tilesAround(Kingdom& kingdom, Player& lord, int x, int y) {
    return Value::parse(kingdom.ask(lord, "world.get", fmt::format(R"({{"x": {}, "y": {}, "timeStamp": 1}})", x, y))->getString("points"));
}

// The nearest where a city or a camp can stand.
Tile freeNear(int x, int y, int kingdom = 1) { return worldGrid::tileOf(nearestFree({kingdom, tileAt(x, y)}, 2)); }
}

TEST_CASE("land: the same for all who ask, nothing on mountains or on each other, by zones, and it renews itself") {
    Kingdom kingdom;
    Player& anna = kingdom.lord(1100, 600);
    for (const auto [x, y] : {Tile{40, 40}, {350, 600}, {600, 610}, {1200, 1200}}) {
        const Value tiles = tilesAround(kingdom, anna, x, y);
        CHECK(tiles.toJson() == tilesAround(kingdom, anna, x, y).toJson());
        CHECK(tiles.size() > 15);
        std::set<int> covered;
        for (size_t i = 0; i < tiles.size(); ++i) {
            const Tile main = worldGrid::tileOf(tiles[i]["i"].asInt());
            const auto type = WorldCityType(tiles[i]["t"].asInt());
            for (const Tile tile : worldGrid::footprint(main, worldGrid::sideOf(type))) {
                CHECK(covered.insert(worldGrid::indexOf(tile)).second);
                CHECK(worldGrid::terrainAt(tile).type != worldGrid::Terrain::stop);
            }
            if (type == kResourceTile) CHECK(tiles[i]["l"].asInt() == zoneOf(main));
            if (type == kMonsterTile) CHECK((tiles[i]["l"].asInt() + 4) / 5 == zoneOf(main));
        }
    }
    const auto inBlock = [] {
        std::set<int> found;
        for (const Site* site : sitesAround({1, tileAt(40, 40)}, 8))
            if (site->type == kResourceTile && site->place.tile().x < 48 && site->place.tile().y < 48) found.insert(site->place.index);
        return found;
    };
    kingdom.pass(siteAt({1, *inBlock().begin()})->end - kingdom.now);  // all are new, and have twelve hours
    const std::set<int> before = inBlock();
    REQUIRE(before.size() == 8);
    removeSite({1, *before.begin()});
    kingdom.pass(3599);
    CHECK(inBlock().size() == 7);
    kingdom.pass(2);
    CHECK(inBlock().size() == 8);
    kingdom.pass(13 * 3600);
    CHECK(inBlock().size() == 8);
    CHECK(inBlock() != before);
}

TEST_CASE("land: a stream of newcomers spreads along the outermost zone, and doesn't pile up") {
    Kingdom kingdom;
    int farAway = 0;
    for (int i = 0; i < 300; ++i) {
        const Place city = cityOf(*kingdom.realm->create("", kingdom.now));
        REQUIRE(city.index != 0);
        CHECK(zoneOf(city.tile()) == 1);
        farAway += std::abs(city.tile().y - 600) > 55;  // well beyond the first stretch
        if (i == 20) CHECK(farAway == 0);
    }
    CHECK(farAway > 0);
}

TEST_CASE("gathering: time, speed, a boost, and all is home once, also over a restart") {
    const std::string file = fmt::format("{}/marches-{}.db", BUILD_DIR, getpid());
    Kingdom kingdom({file});
    Player* anna = &kingdom.lord(1100, 600);
    kingdom.order(*anna, "spawn fuel 1 1120 600");
    CHECK(siteOn(1120, 600)->stock.at(kFuel) == 28800);
    const Id uuid = kingdom.send(*anna, 1120, 600, 500);
    CHECK(int((findMarch(uuid)->end - findMarch(uuid)->start) / 1000) == 127);
    CHECK(atHome(*anna) == 0);
    kingdom.order(*anna, "science 700500 10");  // more load, for the next march
    kingdom.arrive(uuid);
    const auto arrival = kingdom.heard(*anna, "push.world.march.win").at(0);
    CHECK(arrival->getInt("q") == 2000);
    CHECK(arrival->getDouble("spd") == 2);

    kingdom.pass(400);
    kingdom.order(*anna, "state 510080 9000");
    kingdom.pass(0.01);
    const auto faster = kingdom.heard(*anna, "push.world.res.spd").at(0);
    CHECK(faster->getInt("collected") == 800);
    CHECK(faster->getDouble("spd") == 3);

    kingdom.realm = nullptr;
    kingdom.realm.reset(new Realm({file}, kingdom.now));
    anna = kingdom.realm->find("1001");
    kingdom.pass(399);
    CHECK(findMarch(uuid)->state == kMarchStaying);
    kingdom.pass(2);
    CHECK(findMarch(uuid)->state == kMarchReturning);
    CHECK(amountOf(*anna, kFuel) == 0);
    kingdom.pass(5000);
    CHECK(amountOf(*anna, kFuel) == 2000);
    CHECK(atHome(*anna) == 500);
    CHECK(Kingdom::allSoldiers(*anna) == 500);
    CHECK(siteOn(1120, 600)->stock.at(kFuel) == 26800);
    CHECK(marchesOf(anna->uid).empty());
    kingdom.realm = nullptr;
    FileUtils::remove(file);
}

TEST_CASE("leaving: bad input is refused and changes nothing") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600, 5, "A"), &ally = kingdom.lord(1104, 600, 5, "A"), &shielded = kingdom.lord(1108, 600);
    addUnits(anna, "107000", 5000);
    startState(shielded, 500000, 9000);
    for (const char* line :
         {"spawn food 1 1100 605", "spawn steel 1 1101 605", "spawn horde 2 1102 605", "spawn horde 1 1103 605", "spawn ruin 1 1106 606"})
        kingdom.order(anna, line);
    addStamina(anna, -95);
    const std::pair<std::string, const char*> cases[] = {
        {marchTo(1100, 605, -5), "E100085"},
        {R"({"point": 727706, "soldiers": {"107000": 2.5}})", "E100085"},
        {marchTo(1100, 605, 0), "105112"},
        {marchTo(1100, 605, 4000), "march_too_large"},
        {marchTo(1201, 605, 10), "E100085"},
        {marchTo(1100, 605, 10, R"("type": 99)"), "E100085"},
        {marchTo(1100, 605, 10, R"("heroId": 77)"), "march_hero_away"},
        {marchTo(1101, 605, 10), "102196"},
        {marchTo(1102, 605, 10), "march_horde_too_strong"},
        {marchTo(1103, 605, 10), "137490"},
        {marchTo(1106, 606, 10, R"("ept": 9)"), "E100085"},
        {marchTo(1100, 600, 10), "march_target_friend"},
        {marchTo(1103, 599, 10), "march_target_friend"},
        {marchTo(1108, 600, 10), "march_target_shielded"},
        {marchTo(1108, 600, 0, R"("type": 1)"), "march_target_shielded"},
        {marchTo(1108, 600, 10, R"("type": 7)"), "march_no_ally"},
        {marchTo(1104, 600, 0, R"("type": 3, "res": [{"t": 0, "v": -5}, {"t": 3, "v": 9}])"), "E100085"},
        {marchTo(1104, 600, 0, R"("type": 3, "res": [{"t": 0, "v": 5}])"), "102197"},
        {marchTo(600, 600, 10), "march_throne_closed"},
        {marchTo(1104, 600, 0, R"("serverId": 2, "type": 3, "res": [{"t": 0, "v": 5}])"), "march_abroad"},
        {marchTo(1100, 605, 10, R"("serverId": 2)"), "march_abroad"},
    };
    for (auto& [json, error] : cases) {
        INFO(json);
        CHECK(kingdom.refusal(anna, "world.march", json) == error);
    }
    addItem(anna, itemIds::kReserves2000, 1);
    const Id uuid = kingdom.send(anna, 1100, 605, 10, R"("itemId": 200423)");
    CHECK(itemCount(anna, itemIds::kReserves2000) == 1);  // there is room without it
    CHECK(kingdom.refusal(anna, "world.march", marchTo(1100, 605, 10)) == "101465");
    CHECK(kingdom.refusal(anna, "world.march", marchTo(1100, 605, 11)) == "108867");
    addItem(ally, itemIds::kRecallOrder, 1);
    addItem(ally, itemIds::kMarchSpeedUp5m, 1);
    CHECK(kingdom.refusal(ally, "world.march.retreat", ofMarch(uuid, itemIds::kRecallOrder)) == "march_unknown");
    CHECK(kingdom.refusal(ally, "world.march.spd", ofMarch(uuid, itemIds::kMarchSpeedUp5m)) == "march_unknown");
    CHECK(kingdom.refusal(ally, "world.get.march", ofMarch(uuid)) == "");
    CHECK(kingdom.refusal(shielded, "world.get.march", ofMarch(uuid)) == "march_unknown");
    Player visitor{.uid = anna.uid, .isVisitor = true};
    CHECK(handle(visitor, "world.march.retreat", *wireData(ofMarch(uuid)), kingdom.now).reply->has("errorCode"));
}

TEST_CASE("on the way: the centre is slow, a speed-up takes its time off, a recall costs its item unless the march stays") {
    Kingdom kingdom;
    Player& anna = kingdom.lord(500, 600);
    kingdom.order(anna, "spawn food 1 700 600");
    Id uuid = kingdom.send(anna, 700, 600, 100);
    const std::vector<int> pieces = findMarch(uuid)->pieces;
    REQUIRE(pieces.size() == 3);
    CHECK(pieces[1] == doctest::Approx(2 * std::pow(52, 0.9) * 60 / 7 * 1000).epsilon(0.001));

    const double end = findMarch(uuid)->end;
    addItem(anna, itemIds::kMarchSpeedUp5m, 1);
    CHECK(kingdom.refusal(anna, "world.march.spd", ofMarch(uuid, itemIds::kSpeedUp5m)) == "102198");
    CHECK(kingdom.ask(anna, "world.march.spd", ofMarch(uuid, itemIds::kMarchSpeedUp5m))->getDictionary("remain")->getInt("count") == 0);
    CHECK(findMarch(uuid)->end == end - 300'000);

    kingdom.pass((findMarch(uuid)->end / 1000 - kingdom.now) / 4);
    CHECK(kingdom.refusal(anna, "world.march.retreat", ofMarch(uuid)) == "102198");
    addItem(anna, itemIds::kRecallOrder, 1);
    CHECK(kingdom.refusal(anna, "world.march.retreat", ofMarch(uuid)) == "");
    CHECK(kingdom.heard(anna, "push.world.march.retreat").at(0)->getInt("sp") == tileAt(550, 600));
    kingdom.arrive(uuid);
    CHECK(atHome(anna) == 100);

    const Tile camp = freeNear(505, 605);
    kingdom.arrive(uuid = kingdom.send(anna, camp.x, camp.y, 100));
    kingdom.pass(20 * 3600);
    REQUIRE(siteOn(camp.x, camp.y)->type == kCampTile);
    addItem(anna, itemIds::kRecallOrder, 1);  // which a march that has just arrived doesn't take
    CHECK(kingdom.ask(anna, "world.march.retreat", ofMarch(uuid, itemIds::kRecallOrder))->getDictionary("remain")->getInt("count") == 1);
    CHECK_FALSE(siteOn(camp.x, camp.y));
}

TEST_CASE("hordes: stamina, wounds that last, the first kill, and a horde that is gone") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1110, 600);
    kingdom.order(anna, "spawn horde 1 1102 603");
    const long long whole = sizeOf(troopsAt(*siteOn(1102, 603)));
    Id uuid = kingdom.send(anna, 1102, 603, int(whole) * 2 / 3);
    CHECK(staminaOf(anna).points == 90);
    kingdom.arrive(uuid);
    const int left = kingdom.heard(anna, "push.world.march.fail").at(0)->getInt("mchp");
    CHECK((left > 0 && left < whole && left == sizeOf(troopsAt(*siteOn(1102, 603)))));
    kingdom.arrive(uuid);

    const Id late = kingdom.send(ben, 1102, 603, 500);
    kingdom.arrive(uuid = kingdom.send(anna, 1102, 603, 500));
    CHECK(kingdom.heard(anna, "push.world.march.win").at(0)->has("killReward"));
    CHECK(pveLevelOf(anna) == 1);
    kingdom.arrive(late);
    CHECK(kingdom.heard(ben, "push.stamina.rollback").at(0)->getInt("stamina") == 100);

    kingdom.pass(Kingdom::kStart + 3000 + 1 - kingdom.now);
    CHECK(staminaOf(anna).points == 90);
    addStamina(anna, -90);
    kingdom.order(anna, "vip 400000 2300");  // ten points in that time, not seven
    kingdom.pass(2300 + 3000);
    CHECK(staminaOf(anna).points == 20);
    const int next = kingdom.ask(anna, "get.near.monster.point")->getInt("point");
    CHECK(siteAt({1, next})->level == 2);
    CHECK(worldGrid::stepsBetween(worldGrid::tileOf(next), {1100, 600}) <= 20);
    for (int i = 0; i < 20; ++i)  // of twenty lots two are drawn, and only those are told
        CHECK(std::ranges::all_of(drawContents(*configRecord("drops9429"), 1), [](const Reward& reward) { return reward.count > 0; }));
}

TEST_CASE("who was away is told of the worst attack on his city, once for each absence") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &away = *kingdom.realm->create("", kingdom.now);
    growBuildings(away, 10, kingdom.now);
    for (const char* section : {"effectState", "_units"}) away.section(section).removeAllObjects();
    kingdom.order(away, "place 1110 600");
    addUnits(away, "107000", 5000);
    const auto attack = [&](int soldiers) {
        kingdom.arrive(kingdom.send(anna, 1110, 600, soldiers));
        REQUIRE(away.list("_pushRewards").count() == 1);
        kingdom.pass(3600);
        return away.list("_pushRewards").getDictionary(0)->getString("title");
    };
    CHECK(attack(10) == "8761041");
    away.section("_units").removeAllObjects();
    CHECK(attack(900) == "8761038");
    addUnits(away, "107000", 5000);
    CHECK(attack(10) == "8761038");
    kingdom.realm->turn(kingdom.now, [&] {  // he has been back for a moment
        away.state->set("_logout", kingdom.now);
        return true;
    });
    kingdom.arrive(kingdom.send(anna, 1110, 600, 10));
    CHECK(away.list("_pushRewards").count() == 2);
}

TEST_CASE("a neighbour scouts a grown city and attacks it hours later, but no newcomer's") {
    Kingdom kingdom({.neighbours = true});
    setCalendar(true);
    Player &anna = kingdom.lord(1110, 600), &young = kingdom.lord(1114, 606, 6);
    for (Player* lord : {&anna, &young}) addUnits(*lord, "107000", 50);
    const auto came = [&](Player& lord, MarchMethodType method) {
        int count = 0;
        for (const auto& warning : kingdom.heard(lord, "push.enemy.report"))
            count += warning->has("type") && warning->getInt("type") == method;
        return count;
    };
    for (int hour = 0; hour < 5 * 24; ++hour) kingdom.pass(3600);
    CHECK((came(anna, kScoutMarch) >= 2 && came(anna, kScoutMarch) <= 3));
    CHECK((came(anna, kAttackMarch) >= 1 && came(anna, kAttackMarch) <= 3));
    CHECK(came(young, kAttackMarch) == 0);
}

TEST_CASE("a neighbour who was beaten, or has lost his city, is there again by morning") {
    Kingdom kingdom({.neighbours = true});
    const auto neighbour = [](int number) -> Player& { return lord(std::to_string(900001 + number)); };
    Player &beaten = neighbour(1), &homeless = neighbour(2);
    const long long soldiers = sizeOf(soldiersAtHome(beaten)) + sizeOf(soldiersAway(beaten));
    const int wall = beaten.section("world").getInt("cityDefValue");
    for (const Player* each : lookAtAll()) CHECK((!each->isNeighbour() || beyondDepot(*each, 0) > 0));  // a raid pays
    kingdom.pass(30 * 86400);
    kingdom.realm->turn(kingdom.now, [&] {
        CHECK(beyondDepot(lord(beaten.uid), kFood) > 0);  // his soldiers leave something
        takeLosses(lord(beaten.uid), soldiersAtHome(beaten), Fell::atHome);
        addAmount(lord(beaten.uid), 0, -1e9);
        strikeWall(lord(beaten.uid), wall / 2);
        return true;
    });
    kingdom.order(homeless, "destroy");
    REQUIRE(!cityOf(homeless).index);
    kingdom.pass(86400);
    CHECK(sizeOf(soldiersAtHome(beaten)) + sizeOf(soldiersAway(beaten)) == soldiers);
    CHECK(beaten.section("world").getInt("cityDefValue") == wall);
    CHECK(beyondDepot(beaten, 0) > 0);
    REQUIRE(siteAt(cityOf(homeless)));
    CHECK(siteAt(cityOf(homeless))->subject == homeless.uid);
}

TEST_CASE("hordes: a full march of their level beats them with under a tenth lost, and so do as few as their popup tells") {
    Kingdom kingdom;
    for (int level = 1; level <= kHordeLevels; ++level) {
        const int size = 500 + (level >= 6 ? configRecord(std::to_string(buildingTypes::kLogisticsService + level))->getInt("para1") : 0);
        int best = 107000, withScience = 107000;
        for (auto [from, unit] : pairs(configRecord("423000")->getString("open_arms"))) {
            if (from <= level) withScience = unit;
            if (from <= level && tierOf(unit) < 7) best = unit;
        }
        const std::string id = std::to_string(kFirstHorde + level - 1);
        const Side horde{{{troopsOfRecord(id)}}};
        const FightResult result = fight({{{{{std::to_string(best), size}}}}}, horde, {true});
        INFO(level, ": ", result.attackers.fallen(), " of ", size);
        CHECK(result.winner == Winner::attacker);
        CHECK(result.attackers.fallen() * 10 < size);

        // A number of beginners, or half of a march.
        const std::string told = textIn("en", configRecord(id)->getString("description"));
        const size_t number = told.find_first_of("123456789");
        const Troops few = number == std::string::npos ? Troops{{std::to_string(withScience), size / 2}}
                                                       : Troops{{"107000", std::stoi(told.substr(number))}};
        CHECK(fight({{{few}}}, horde, {true}).winner == Winner::attacker);
    }
}

TEST_CASE("a city is scouted, warned, plundered and set on fire; a shield in time turns the attack round") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1110, 600, 5), &watcher = kingdom.lord(1120, 600);
    tilesAround(kingdom, watcher, 1120, 600);
    startState(anna, 500000, 9000);
    addAmount(anna, kFood, 500);
    addAmount(ben, kFuel, 30000);
    for (const int wantToFight : {-1, 2}) {  // 2: he was asked before
        const std::string check = fmt::format(R"({{"point": {}, "cityType": 1, "wantToFight": {}}})", tileAt(1110, 600), wantToFight);
        CHECK(kingdom.ask(anna, "world.march.check", check)->getBool("needBreakShield") == (wantToFight != 2));
    }
    Id uuid = kingdom.send(anna, 1110, 600, 0, R"("type": 1)");
    CHECK(amountOf(anna, kFood) == 0);
    CHECK_FALSE(isShielded(anna));
    kingdom.arrive(uuid);
    kingdom.arrive(uuid);

    uuid = kingdom.send(anna, 1109, 599, 1000);
    const auto warning = kingdom.heard(ben, "push.enemy.report").back();
    CHECK((warning->getString("name") == anna.name() && warning->getInt("totalTroops") == 1000 && !warning->has("soldiers")));
    kingdom.realm->turn(kingdom.now, [&] {
        placeBuilding(ben, buildingTypes::kRadar, 5, 10, kingdom.now);
        happened(ben, {Deed::built, 1, buildingTypes::kRadar, 10});
        return true;
    });
    CHECK(kingdom.heard(ben, "push.enemy.report").back()->has("soldiers"));
    CHECK(kingdom.heard(watcher, "push.world.march").back()->getInt("oType") == kForeignMarch);
    const int wall = ben.section("world").getInt("cityDefValue");
    for (int pos : {2, 3}) placeBuilding(ben, buildingTypes::kWatchtower, pos, 0, kingdom.now);  // no towers, so that all 1,000 carry
    kingdom.arrive(uuid);
    CHECK(amountOf(ben, kFuel) == 26000);
    CHECK(ben.section("world").getInt("cityDefValue") == wall - 100);
    CHECK(kingdom.heard(watcher, "push.world.march.win").back()->getDouble("ft") > kingdom.now * 1000);
    kingdom.arrive(uuid);
    CHECK(amountOf(anna, kFuel) == 4000);
    CHECK(kingdom.heard(watcher, "push.world.march.del").back()->getString("uuid") == uuid);

    uuid = kingdom.send(anna, 1110, 600, 1000);
    kingdom.order(ben, "state 500000 9000");
    kingdom.arrive(uuid);
    CHECK(kingdom.heard(watcher, "push.world.get").back()->getInt("i") == tileAt(1110, 600));
    CHECK(findMarch(uuid)->state == kMarchReturning);
    CHECK(amountOf(ben, kFuel) == 26000);
}

TEST_CASE("each victory over a city takes a hundred points of its Wall, and sets it on fire for half an hour") {
    Kingdom kingdom;
    Player& ben = kingdom.lord(1110, 600, 5);
    for (int pos : {2, 3}) placeBuilding(ben, buildingTypes::kWatchtower, pos, 0, kingdom.now);
    const auto wall = [&] { return ben.section("world").getInt("cityDefValue"); };
    const int whole = wall();
    const Id marches[] = {kingdom.send(kingdom.lord(1100, 610, 5), 1110, 600, 1), kingdom.send(kingdom.lord(1120, 610, 5), 1110, 600, 1)};
    for (const Id& march : marches) kingdom.arrive(march);
    CHECK((whole - wall() >= 200 && whole - wall() < 210));  // the fire takes some as well
    CHECK(ben.section("world").getDouble("ft") == doctest::Approx((kingdom.now + 1800) * 1000));
}

TEST_CASE("two race for a field: the first gathers, the second fights, and the beaten keeps nothing") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1120, 600);
    kingdom.order(anna, "spawn fuel 1 1103 600");
    const Id first = kingdom.send(anna, 1103, 600, 200), second = kingdom.send(ben, 1103, 600, 2000);
    CHECK(kingdom.heard(anna, "push.world.march.compete").size() == 1);
    kingdom.arrive(first);
    CHECK(kingdom.heard(anna, "push.enemy.report").at(0)->getString("uuid") == second);
    kingdom.arrive(second);
    CHECK(holderOf(*siteOn(1103, 600))->uuid == second);
    CHECK(siteOn(1103, 600)->stock.at(kFuel) == 28800);
    kingdom.pass(20000);
    CHECK(amountOf(anna, kFuel) == 0);
    CHECK(amountOf(ben, kFuel) > 7000);
    CHECK(Kingdom::allSoldiers(anna) == 200);
    CHECK(Kingdom::allSoldiers(ben) == 2000);
    CHECK(soldiersAway(anna).empty());
}

TEST_CASE("whose troops find an enemy where nobody was keeps his shield, and they come home unhurt") {
    constexpr double kHours = 8 * 3600;
    const struct {
        const char *what, *order, *more;
        int harvests;  // that are reported: an empty one
    } cases[] = {
        {"a field", "spawn field 3 1103 600", "", 1},
        {"free land", "spawn nothing 1 1103 600", "", 0},
        {"a dangerous place", "spot 28 1103 600", R"("type": 12)", 0},
    };
    for (auto& each : cases)
        for (const bool isRaisedOnTheWay : {false, true}) {
            CAPTURE(each.what);
            CAPTURE(isRaisedOnTheWay);
            Kingdom kingdom;
            Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1120, 600);
            kingdom.order(anna, each.order);
            if (!isRaisedOnTheWay) startState(ben, 500001, kHours);
            const Id first = kingdom.send(anna, 1103, 600, 200, each.more), second = kingdom.send(ben, 1103, 600, 2000, each.more);
            if (isRaisedOnTheWay) startState(ben, 500001, kHours);
            kingdom.arrive(first);
            kingdom.arrive(second);
            CHECK(isShielded(ben));
            CHECK(findMarch(second)->state == kMarchReturning);
            CHECK(holderOf(*siteOn(1103, 600))->uuid == first);
            kingdom.arrive(second);
            CHECK(soldiersAtHome(ben)["107000"] == 2000);
            CHECK(staminaOf(ben).points == kMostStamina);
            CHECK(expeditionsLeft(ben) == 10);
            CHECK(std::ranges::count(mailsOf(ben.uid), mailType::gathering, &StoredMail::type) == each.harvests);
        }
}

TEST_CASE("a march in vain brings back all that it cost, once; one that its lord recalls doesn't") {
    const struct {
        const char* what;
        int x, soldiers;
        const char* more;
    } cases[] = {
        {"scouts", 1110, 0, R"("type": 1)"},
        {"a plunder", 1110, 200, ""},
        {"gatherers", 1104, 200, ""},
        {"an escort", 1120, 200, R"("type": 15, "itemId": 200432)"},
        {"goods", 1120, 0, R"("type": 3, "res": [{"t": 3, "v": 700}])"},
    };
    for (auto& each : cases)
        for (const bool isRecalled : {false, true}) {
            CAPTURE(each.what);
            CAPTURE(isRecalled);
            Kingdom kingdom;
            Player &anna = kingdom.lord(1100, 600, 10, "A"), &enemy = kingdom.lord(1110, 600), &ally = kingdom.lord(1120, 600, 10, "A");
            kingdom.order(anna, "spawn fuel 1 1104 600");
            addAmount(anna, kFood, 5000);
            addItem(anna, itemIds::kEscortContract, 1);
            for (const char* skill : {kPlunderSkill, kGatheringSkill}) {
                anna.section("_skills").set(skill, 1);
                armSkill(anna, skill);
            }
            const auto owned = [&] {
                return std::tuple(amountOf(anna, kFood),
                                  itemCount(anna, itemIds::kEscortContract),
                                  isSkillArmed(anna, kPlunderSkill),
                                  isSkillArmed(anna, kGatheringSkill));
            };
            const auto before = owned();
            const Id uuid = kingdom.send(anna, each.x, 600, each.soldiers, each.more);
            const auto paid = owned();
            CHECK(paid != before);
            if (isRecalled) {
                addItem(anna, itemIds::kRecallOrder, 1);
                CHECK(kingdom.refusal(anna, "world.march.retreat", ofMarch(uuid, itemIds::kRecallOrder)) == "");
            } else {
                startState(enemy, 500000, 90000);
                kingdom.join(ally, "B", true);
                removeSite({1, tileAt(1104, 600)});
                kingdom.arrive(uuid);
            }
            kingdom.arrive(uuid);
            CHECK_FALSE(findMarch(uuid));
            CHECK(owned() == (isRecalled && std::string_view(each.what) != "goods" ? paid : before));
        }
}

TEST_CASE("a hunt that its city's fall cuts short gives its stamina back, unless it had arrived") {
    for (const bool hasArrived : {false, true}) {
        Kingdom kingdom;
        Player& anna = kingdom.lord(1100, 600);
        kingdom.order(anna, "spawn horde 1 1104 600");
        const Id hunt = kingdom.send(anna, 1104, 600, 500, R"("type": 6)");
        const int left = staminaOf(anna).points;
        if (hasArrived) kingdom.arrive(hunt);
        kingdom.order(anna, "destroy");
        CHECK(marchesOf(anna.uid).empty());
        CHECK(staminaOf(anna).points == (hasArrived ? left : kMostStamina));
    }
}

TEST_CASE("a march that arrives as its own city falls has ended") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &enemy = kingdom.lord(1110, 600);
    const Id attack = kingdom.send(anna, 1110, 600, 50);
    startState(enemy, 500000, 90000);
    kingdom.realm->turn(kingdom.now, [&] {
        strikeWall(lord(anna.uid), anna.section("world").getInt("cityDefValue") - 1);
        planStay(editMarch(attack), wallFallsAt(anna) * 1000);
        return true;
    });
    kingdom.pass(60);
    CHECK(cityOf(anna).index == 0);
    CHECK(movingMarches(1).empty());
    CHECK(atHome(anna) == 50);
}

TEST_CASE("whoever attacks a city in vain reads why") {
    for (const std::string why : {"raid_gone", "raid_ally", "raid_shielded"}) {
        CAPTURE(why);
        Kingdom kingdom;
        Player &anna = kingdom.lord(1100, 600, 10, "A"), &ben = kingdom.lord(1120, 600);
        const Id march = kingdom.send(anna, 1120, 600, 200);
        if (why == "raid_gone") kingdom.order(ben, "place 1150 600");
        if (why == "raid_ally") kingdom.join(ben, "A", false);
        if (why == "raid_shielded") startState(ben, 500000, 90000);
        kingdom.arrive(march);
        CHECK(mailsOf(anna.uid).back()->contents.starts_with(why + "|"));
    }
}

TEST_CASE("who moves away and back before an attack arrives is warned of it again") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1120, 600);
    kingdom.send(anna, 1120, 600, 200);
    for (const int x : {1150, 1120}) {
        kingdom.order(ben, fmt::format("place {} 600", x));
        CHECK(kingdom.ask(ben, "world.user.march")->getArray("enemy")->count() == (x == 1120));
    }
}

TEST_CASE("who chose a free place while an enemy came keeps his shield, and may go there once he knows") {
    for (auto& [order, method] : {std::pair{"spot 28 1103 600", R"("type": 12)"}, {"spawn nothing 1 1103 600", R"("type": 0)"}}) {
        CAPTURE(order);
        Kingdom kingdom;
        Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1120, 600);
        kingdom.order(anna, order);
        kingdom.arrive(kingdom.send(anna, 1103, 600, 200, method));
        addUnits(ben, "107000", 2000);
        startState(ben, 500001, 9000);
        CHECK(kingdom.refusal(ben, "world.march", marchTo(1103, 600, 2000, fmt::format(R"({}, "ownerFlag": 0)", method))) == "108896");
        CHECK(isShielded(ben));
        kingdom.send(ben, 1103, 600, 2000, fmt::format(R"({}, "ownerFlag": 1)", method));
        CHECK_FALSE(isShielded(ben));
    }
}

TEST_CASE("gatherers who beat off an attack bring home what the survivors can carry") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1120, 600);
    kingdom.order(anna, "spawn field 3 1103 600");
    const Id gatherer = kingdom.send(anna, 1103, 600, 2000);
    kingdom.arrive(gatherer);
    const long long load = findMarch(gatherer)->stay.load;
    kingdom.arrive(kingdom.send(ben, 1103, 600, 1500));
    const long long left = sizeOf(findMarch(gatherer)->troops);
    REQUIRE((left > 0 && left < 2000));
    kingdom.pass(86400);
    CHECK(amountOf(anna, Reward::kFood) == load * left / 2000);
}

TEST_CASE("a field that has outlived its time under a gatherer can be taken from him") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1120, 600);
    kingdom.order(anna, "spawn fuel 1 1103 600");
    kingdom.pass(server::kSiteSeconds - 100);
    kingdom.arrive(kingdom.send(anna, 1103, 600, 500));
    kingdom.pass(100);
    const Id second = kingdom.send(ben, 1103, 600, 2000);
    kingdom.arrive(second);
    REQUIRE(siteOn(1103, 600));
    CHECK(holderOf(*siteOn(1103, 600))->uuid == second);
    kingdom.pass(20000);
    CHECK(amountOf(ben, kFuel) > 7000);
    CHECK((soldiersAway(anna).empty() && soldiersAway(ben).empty()));
}

TEST_CASE("who leaves an alliance leaves the throne to those who hold it with him") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(640, 600), &ben = kingdom.lord(650, 600);
    server::foundAlliance(anna, "Ashen", "ASH");
    kingdom.order(ben, "alliance join ASH");
    kingdom.order(anna, "throne open");
    const Id holder = kingdom.send(anna, 600, 600, 100);
    kingdom.arrive(holder);
    const Id helper = kingdom.send(ben, 600, 600, 100);
    kingdom.arrive(helper);
    REQUIRE(siteOn(600, 600)->marches.size() == 2);
    CHECK(kingdom.refusal(ben, "al.leave", "{}") == "");
    CHECK(siteOn(600, 600)->marches == std::vector{holder});
    kingdom.arrive(helper);
    CHECK(soldiersAtHome(ben)["107000"] == 100);
}

TEST_CASE("who holds the throne or a cannon alone keeps it when he leaves his alliance, and is warned of whom that had sent there") {
    for (const int x : {600, 610}) {
        Kingdom kingdom;
        Player &anna = kingdom.lord(640, 600), &ben = kingdom.lord(620, 600);
        server::foundAlliance(anna, "Ashen", "ASH");
        kingdom.order(ben, "alliance join ASH");
        kingdom.order(anna, "throne open");
        kingdom.order(ben, "science 731000 1");
        for (const int soldiers : {300, 400}) kingdom.arrive(kingdom.send(ben, x, 600, soldiers));
        const Id late = kingdom.send(anna, x, 600, 200);
        CHECK(kingdom.refusal(ben, "al.leave", "{}") == "");
        REQUIRE(siteOn(x, 600)->marches.size() == 2);
        CHECK(kingdom.refusal(ben, "world.march.retreat", ofMarch(siteOn(x, 600)->marches[1])) == "");  // the others are still there
        CHECK(kingdom.ask(ben, "world.user.march")->getArray("enemy")->count() == 1);
        kingdom.arrive(late);
        CHECK(!findMarch(late)->fallen.empty());
    }
}

TEST_CASE("a hunt does not go to a city") {
    Kingdom kingdom;
    Player& anna = kingdom.lord(1100, 600);
    kingdom.lord(1120, 600);
    addUnits(anna, "107000", 100);
    CHECK(kingdom.refusal(anna, "world.march", marchTo(1120, 600, 100, R"("type": 6)")) != "");
    kingdom.send(anna, 1120, 600, 100);
}

TEST_CASE("allies defend up to the Embassy's room, and trade with the Market's tax") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600, 10, "A"), &ben = kingdom.lord(1110, 600, 1, "A"), &enemy = kingdom.lord(1120, 600);
    addAmount(anna, kFuel, 10000);
    Id uuid = kingdom.send(anna, 1110, 600, 0, R"("type": 3, "res": [{"t": 0, "v": 10000}, {"t": 1, "v": 0}])");
    kingdom.arrive(uuid);
    kingdom.arrive(uuid);
    CHECK((amountOf(anna, kFuel) == 0 && amountOf(ben, kFuel) == 7600));

    addUnits(anna, "107000", 1500);
    const auto refusal = kingdom.ask(anna, "world.march", marchTo(1110, 600, 1001, R"("type": 7)"));
    CHECK((refusal->getString("errorCode") == "115166" && refusal->getInt("max") == 1000));
    kingdom.arrive(uuid = kingdom.send(anna, 1110, 600, 1000, R"("type": 7)"));
    kingdom.arrive(kingdom.send(enemy, 1110, 600, 300));
    CHECK(kingdom.heard(enemy, "push.world.march.fail").size() == 1);
    CHECK(amountOf(ben, kFuel) == 7600);
    CHECK(kingdom.ask(ben, "al.ref.list")->getInt("forces") == sizeOf(findMarch(uuid)->troops));
    CHECK(Kingdom::allSoldiers(anna) == 1500);
}

TEST_CASE("research lowers the Market's tax, and adds to its load and to the Embassy's room") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600, 10, "A"), &ben = kingdom.lord(1110, 600, 1, "A");
    for (const char* order : {"science 701500 10", "science 710800 1"}) kingdom.order(anna, order);
    kingdom.order(ben, "science 721000 1");
    const int load = levelSum(anna, buildingTypes::kMarket, "para1") + 20000;
    const auto trade = [](int fuel) { return fmt::format(R"("type": 3, "res": [{{"t": 0, "v": {}}}])", fuel); };
    addAmount(anna, kFuel, load + 1);
    CHECK(kingdom.refusal(anna, "world.march", marchTo(1110, 600, 0, trade(load + 1))) == "march_trade_too_heavy");
    const Id goods = kingdom.send(anna, 1110, 600, 0, trade(load));
    kingdom.order(anna, "science 701500 0");  // what he was shown counts
    kingdom.arrive(goods);
    kingdom.arrive(goods);
    CHECK(amountOf(ben, kFuel) == load * 86 / 100);

    CHECK(kingdom.ask(ben, "al.ref.list")->getInt("maxForces") == 5000);
    const Id aid = kingdom.send(anna, 1110, 600, 1200, R"("type": 7)");
    kingdom.arrive(aid);
    CHECK(kingdom.ask(anna, "al.ref.cnt", fmt::format(R"({{"point": {}}})", tileAt(1110, 600)))->getInt("max") == 5000);
    CHECK(findMarch(aid)->state == kMarchStaying);
}

TEST_CASE("a ruin gives five findings in fifteen minutes, which come home") {
    Kingdom kingdom;
    Player& anna = kingdom.lord(1100, 600);
    kingdom.order(anna, "spawn ruin 1 1105 605");
    const Id uuid = kingdom.send(anna, 1104, 604, 500, R"("ept": 1)");
    kingdom.arrive(uuid);
    kingdom.pass(899);
    CHECK(kingdom.ask(anna, "world.get.detail", fmt::format(R"({{"point": {}}})", tileAt(1105, 605)))->getArray("erp")->count() == 4);
    kingdom.pass(2);
    CHECK(kingdom.heard(anna, "push.world.explore").size() == 5);
    kingdom.arrive(uuid);
    CHECK(kingdom.heard(anna, "push.receive.reward").size() == 1);
    CHECK(Kingdom::allSoldiers(anna) == 500);
}

TEST_CASE("a ruin is shut to nobody: several search it side by side, and none alarms another or sends him away") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600), &ben = kingdom.lord(1110, 610);
    kingdom.order(anna, "spawn ruin 1 1105 605");
    const Id first = kingdom.send(anna, 1104, 604, 1, R"("ept": 1)");
    kingdom.arrive(first);
    kingdom.pass(400);
    const Id second = kingdom.send(ben, 1105, 605, 500, R"("ept": 1)");
    kingdom.arrive(second);
    CHECK(kingdom.heard(anna, "push.enemy.report").empty());
    CHECK(kingdom.refusal(anna, "occupied.march.kick", ofMarch(second)) != "");
    kingdom.pass(901);
    for (Player* lord : {&anna, &ben}) CHECK(kingdom.heard(*lord, "push.world.explore").size() == 5);
}

TEST_CASE("moves: by item, for gold and to the leader; a city that burns down is rebuilt") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(1100, 600, 10, "A"), &young = kingdom.lord(1120, 600, 3);
    kingdom.lord(1000, 600, 10, "A", true);
    const auto move = [&](Player& lord, Tile tile, int item) {
        return kingdom.refusal(lord,
                               item ? "world.mv" : "world.mv.gold",
                               fmt::format(R"({{"point": {}, "itemUUid": "item{}"}})", worldGrid::indexOf(tile), item));
    };
    addItem(anna, itemIds::kRelocation, 1);
    addItem(anna, itemIds::kAllianceRelocation, 3);
    addGold(anna, 1000 - goldOf(anna));
    addItem(young, itemIds::kRelocation, 1);
    Tile mountain{900, 300};
    while (worldGrid::terrainAt(mountain).type != worldGrid::Terrain::stop) ++mountain.x;
    for (const Tile taken : {mountain, {1100, 600}, {1121, 601}, {0, 5}, {2000, 5}})
        CHECK(move(anna, taken, itemIds::kRelocation) == "march_place_taken");
    CHECK(move(young, freeNear(660, 600), itemIds::kRelocation) == "108878");
    CHECK(move(anna, freeNear(1050, 600), itemIds::kAllianceRelocation) == "march_far_from_leader");
    CHECK(move(anna, freeNear(1050, 600), itemIds::kRelocation) == "");
    CHECK_FALSE(siteOn(1100, 600));
    CHECK(move(anna, freeNear(1060, 600), 0) == "");
    CHECK(goldOf(anna) == 0);
    CHECK(move(anna, freeNear(1004, 600), itemIds::kAllianceRelocation) == "");
    CHECK(move(anna, freeNear(996, 600), itemIds::kAllianceRelocation) == "march_move_cools_down");

    const Tile camp = freeNear(1010, 610);
    kingdom.arrive(kingdom.send(anna, camp.x, camp.y, 50));
    CHECK(move(anna, freeNear(990, 590), itemIds::kAllianceRelocation) == "108744");
    CHECK(kingdom.refusal(anna, "world.user.rcr", "{}") != "");
    const auto [x, y] = cityOf(anna).tile();
    const Id attack = kingdom.send(kingdom.lord(700, 600), x, y, 50);
    kingdom.realm->turn(kingdom.now, [&] {
        strikeWall(lord(anna.uid), anna.section("world").getInt("cityDefValue") - 10);
        return true;
    });
    kingdom.pass(59);
    CHECK(cityOf(anna).index != 0);
    kingdom.pass(2);
    CHECK(kingdom.heard(anna, "push.world.user.crash").size() == 1);
    CHECK(atHome(anna) == 50);
    const auto rebuilt = kingdom.ask(anna, "world.user.rcr");
    CHECK(findMarch(attack)->warned.empty());
    CHECK(siteAt({1, rebuilt->getInt("point")})->subject == anna.uid);
    CHECK(rebuilt->getInt("cityDefValue") == 5000);
}

TEST_CASE("kingdoms: a young city moves for good; a guest comes while the event runs, and goes home") {
    Kingdom kingdom;
    Player &young = kingdom.lord(1100, 600, 3), &late = kingdom.lord(1110, 600, 6), &old = kingdom.lord(1120, 600, 16);
    const auto move = [&](Player& lord, int to, int type, int item = itemIds::kRelocation) {
        return kingdom.ask(
            lord,
            "cross.world.mv",
            fmt::format(R"({{"point": 0, "serverId": {}, "type": {}, "ticketUUid": "item200455", "itemUUid": "item{}"}})", to, type, item));
    };
    CHECK(move(old, 2, 0)->getString("errorCode") == "march_too_old_to_move");
    kingdom.order(young, "office 216001");
    const CCSafeObject<Dictionary> moved = move(young, 2, 0, itemIds::kStateRelocation);
    REQUIRE(moved->getString("errorCode") == "");
    CHECK(moved->getDictionary("serverInfo")->getString("zone") == "MUV2");
    CHECK((young.kingdom() == 2 && itemCount(young, itemIds::kStateRelocation) == 0 && !siteOn(1100, 600)));
    CHECK(young.section("user").getString("officer").empty());

    kingdom.pass(80 * 3600);  // the newcomer's item has had its time
    addItem(late, itemIds::kRelocation, 1);
    CHECK(move(late, 2, 0, itemIds::kStateRelocation)->getString("errorCode") == "march_too_old_to_move");
    CHECK(move(late, 2, 0)->getString("errorCode") == "");

    // A Governor has no say where he is a guest, and is Governor at home all the while.
    kingdom.order(old, "office 216000");
    kingdom.order(late, "office 216000");
    kingdom.order(old, "visit 2 on");
    addItem(old, itemIds::kRelocation, 1);
    REQUIRE(move(old, 2, 1)->getString("errorCode") == "");
    CHECK(kingdom.ask(young, "kingdom.offices")->getArray("offices")->getDictionary(0)->getString("uid") == late.uid);
    CHECK(kingdom.refusal(old, "kingdom.king.choose", fmt::format(R"({{"uid": "{}"}})", young.uid)) == "alliance_no_lord");
    // He hears what becomes of offices at home, not where he is a guest: he would think that his own has gone to another.
    kingdom.order(young, "office 216000");
    CHECK(kingdom.heard(old, "push.kingdom.king").size() == 1);  // when he got it
    kingdom.order(old, "office 216001");
    CHECK(kingdom.heard(old, "push.kingdom.officer.add").back()->getString("uid") == old.uid);
    kingdom.order(old, "visit 2 off");
    REQUIRE(old.kingdom() == 1);

    CHECK(move(old, 3, 5)->getString("errorCode") == "march_no_visits");
    kingdom.order(old, "visit 3 on");
    CHECK(move(old, 3, 5)->getString("errorCode") == "171777");
    addItem(old, itemIds::kLaunchCentreTicket, 1);
    addItem(old, itemIds::kRelocation, -itemCount(old, itemIds::kRelocation));
    CHECK(move(old, 3, 5)->getString("errorCode") == "102198");
    addItem(old, itemIds::kRelocation, 1);
    CHECK(move(old, 3, 5)->getString("errorCode") == "");
    CHECK(worldGrid::fromMiddle(cityOf(old).tile()) <= 100);
    CHECK(kingdom.refusal(old, "form.unkindowm.kick.src", "{}") != "");  // for that he needs an item, while his city stands
    kingdom.order(old, "destroy");
    CHECK(kingdom.refusal(old, "form.unkindowm.kick.src", "{}") == "");
    CHECK(old.kingdom() == 1);

    addItem(old, itemIds::kLaunchCentreTicket, 1);
    addItem(old, itemIds::kRelocation, 1);
    CHECK(move(old, 3, 5)->getString("errorCode") == "");
    kingdom.order(young, "visit 3 off");
    CHECK(old.kingdom() == 1);
    CHECK(worldGrid::stepsBetween(cityOf(old).tile(), {1120, 600}) < 5);
}

TEST_CASE("the throne: taken, reinforced, a member kicked, shelled, and its last holder is king") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(590, 590, 10, "A"), &member = kingdom.lord(594, 590, 10, "A"), &enemy = kingdom.lord(610, 610);
    const double start = kingdom.ask(anna, "act.ls")->getArray("act")->getDictionary(0)->getDouble("st");
    kingdom.pass(start + 1 - kingdom.now);
    const Id holding = kingdom.send(anna, 601, 601, 1000);
    kingdom.arrive(holding);
    const Id helping = kingdom.send(member, 600, 600, 500, R"("type": 7)");
    kingdom.arrive(helping);
    CHECK(kingdom.ask(member, "world.get.occupied.troops", fmt::format(R"({{"pointId": {}}})", tileAt(600, 600)))
              ->getArray("members")
              ->count() == 2);
    CHECK(kingdom.refusal(member, "occupied.march.kick", ofMarch(holding)) == "march_no_right");
    CHECK(kingdom.refusal(anna, "occupied.march.kick", ofMarch(helping)) == "");

    tilesAround(kingdom, anna, 600, 600);
    kingdom.arrive(kingdom.send(enemy, 610, 600, 100));
    kingdom.pass(300);
    CHECK(kingdom.heard(anna, "push.kingdom.trebuchet.att").size() == 1);
    CHECK(sizeOf(findMarch(holding)->troops) == 980);
    Player& rival = kingdom.lord(590, 610);
    for (int attack = 0; attack < 31; ++attack) {
        kingdom.arrive(kingdom.send(rival, 600, 600, 1));
        kingdom.pass(600);
    }
    const auto reply = kingdom.ask(anna, "kingdom.fight.bulletin", fmt::format(R"({{"pointId": {}}})", tileAt(600, 600)));
    const Array& fights = *reply->getArray("list");
    REQUIRE(fights.count() == 30);
    CHECK(fights.getDictionary(0)->getDouble("time") > fights.getDictionary(29)->getDouble("time"));
    kingdom.order(anna, "throne close");
    CHECK(kingdom.ask(enemy, "cross.server.ls")->getArray("list")->getDictionary(0)->getString("kingName") == anna.name());
    kingdom.pass(3600);
    CHECK((marchesOf(anna.uid).empty() && marchesOf(enemy.uid).empty() && Kingdom::allSoldiers(anna) == 1000));
}

TEST_CASE("whose garrison the siege guns wipe out, whoever is sent home from the throne, and whoever comes after the war reads so") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(590, 590, 10, "A"), &member = kingdom.lord(594, 590, 10, "A"), &enemy = kingdom.lord(610, 610);
    const auto read = [](Player& lord) { return mailsOf(lord.uid).back()->contents; };
    kingdom.order(anna, "throne open");
    kingdom.arrive(kingdom.send(anna, 600, 600, 2));
    const Id help = kingdom.send(member, 600, 600, 2);
    kingdom.arrive(help);
    CHECK(kingdom.refusal(anna, "occupied.march.kick", ofMarch(help)) == "");
    CHECK(read(member) == mailText("aid_sent_home", {anna.name()}));
    kingdom.arrive(kingdom.send(enemy, 610, 600, 100));
    kingdom.pass(900);
    CHECK(read(anna) == "throne_shelled|600|600");
    const Id late = kingdom.send(anna, 600, 600, 10);
    kingdom.order(anna, "throne close");
    kingdom.arrive(late);
    CHECK(read(anna) == "raid_war_over|600|600");
}

TEST_CASE("who reaches the throne first holds it, however many his allies bring; when he goes, who came next does") {
    for (const bool stays : {true, false}) {
        INFO("the first stays: ", stays);
        Kingdom kingdom;
        Player &first = kingdom.lord(590, 590, 10, "A"), &anna = kingdom.lord(594, 590, 10, "A"), &ben = kingdom.lord(590, 594, 10, "A");
        kingdom.order(anna, "throne open");
        const Id firsts = kingdom.send(first, 600, 600, 250);
        kingdom.arrive(firsts);
        kingdom.arrive(kingdom.send(anna, 600, 600, 500));
        kingdom.arrive(kingdom.send(ben, 600, 600, 600));
        if (!stays) CHECK(kingdom.refusal(first, "world.march.retreat", ofMarch(firsts)) == "");
        kingdom.order(anna, "throne close");
        CHECK(kingOf(anna.kingdom()) == (stays ? first : anna).uid);
    }
}

TEST_CASE("missiles: made, collected and launched, here and abroad; air defence refuses the next") {
    for (const int abroad : {1, 2}) {
        Kingdom kingdom;
        Player &anna = kingdom.lord(1100, 600, 22), &ben = kingdom.lord(1120, 600, 22);
        kingdom.order(ben, fmt::format("place 1130 600 {} {}", ben.uid, abroad));
        for (int resource = 0; resource < 4; ++resource) addAmount(anna, resource, 2e6);
        addItem(anna, itemIds::kChip, 60);
        for (int i = 0; i < 2; ++i) {
            const std::string queue = fmt::format(
                R"({{"uuid": "{}"}})", kingdom.ask(anna, "missile.make", R"({"id": 53302})")->getDictionary("queue")->getString("uuid"));
            CHECK(kingdom.refusal(anna, "missile.collect", queue) != "");
            kingdom.pass(10800);
            CHECK(kingdom.ask(anna, "missile.collect", queue)->getInt("count") == i + 1);
        }
        const std::string launch = fmt::format(R"("type": 13, "missileId": "53302", "serverId": {})", abroad);
        kingdom.send(anna, 1130, 600, 0, launch);
        CHECK(kingdom.heard(ben, "push.enemy.report").at(0)->getString("missileId") == "53302");
        kingdom.pass(200);
        CHECK(effect(ben, 50) == -50);
        CHECK(marchesOf(anna.uid).empty());
        CHECK(kingdom.refusal(anna, "world.march", marchTo(1130, 600, 0, launch)) == "missile_air_defence");
    }
}

TEST_CASE("a guest who goes home leaves no camp on the map, but his missile hits, and both sides get their report") {
    for (const bool isSentHome : {true, false}) {
        CAPTURE(isSentHome);
        Kingdom kingdom;
        Player &anna = kingdom.lord(1100, 600, 22), &ben = kingdom.lord(1120, 600, 22);
        kingdom.order(ben, fmt::format("place 700 700 {} 2", ben.uid));
        kingdom.order(anna, "visit 2 on");
        addItem(anna, itemIds::kRelocation, 2);
        const auto move = [&](int kind, int state) {
            return kingdom.refusal(
                anna, "cross.world.mv", fmt::format(R"({{"type": {}, "serverId": {}, "itemUUid": "item200002"}})", kind, state));
        };
        REQUIRE(move(1, 2) == "");
        const auto [x, y] = freeNear(cityOf(anna).tile().x + 4, cityOf(anna).tile().y, 2);
        if (isSentHome) kingdom.arrive(kingdom.send(anna, x, y, 10));
        tilesAround(kingdom, ben, x, y);
        anna.section("_missiles").set("53301", 1);
        kingdom.send(anna, 700, 700, 0, R"("type": 13, "missileId": "53301", "serverId": 2)");
        if (isSentHome) kingdom.order(anna, "visit 2 off");
        else REQUIRE(move(6, 1) == "");
        REQUIRE(anna.kingdom() == 1);
        CHECK(kingdom.heard(ben, "world.refresh").size() == isSentHome);
        kingdom.pass(600);
        for (const Player* side : {&anna, &ben}) CHECK(mailsOf(side->uid).back()->type == mailType::missile);
    }
}

TEST_CASE("whatever four lords do to each other for days, their soldiers add up and all come home") {
    constexpr int kSoldiers = 200'000;
    Kingdom kingdom;
    const std::array lords{
        &kingdom.lord(630, 600, 10, "A"), &kingdom.lord(634, 600, 10, "A"), &kingdom.lord(630, 604), &kingdom.lord(634, 604)};
    for (Player* lord : lords) {
        addUnits(*lord, "107000", kSoldiers);
        kingdom.order(*lord, "item 200004 1000");
    }
    std::minstd_rand dice(1);
    int sent = 0;
    for (int step = 0; step < 500; ++step) {
        Player& lord = *lords[dice() % lords.size()];
        if (step % 300 == 0) kingdom.order(lord, "throne open");
        if (!siteOn(637, 602)) kingdom.order(lord, "spawn fuel 1 637 602");
        if (!siteOn(638, 602)) kingdom.order(lord, "spawn horde 1 638 602");
        if (!cityOf(lord).index) kingdom.ask(lord, "world.user.rcr");
        const Tile targets[] = {{637, 602}, {637, 602}, {638, 602}, {639, 602}, {600, 600}, {610, 600}, cityOf(*lords[dice() % 4]).tile()};
        const Tile to = targets[dice() % std::size(targets)];
        const auto out = marchesOf(lord.uid);
        if (out.empty()) {
            const int count = 1 + int(dice() % 1000), type = dice() % 5 ? kAttackMarch : kReinforceMarch;
            sent += kingdom.refusal(lord, "world.march", marchTo(to.x, to.y, count, fmt::format(R"("type": {})", type))).empty();
        } else if (dice() % 4 == 0) {
            kingdom.ask(lord, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", out[0]->uuid));
        }
        kingdom.pass(dice() % 300);
        long long marching = 0;
        for (const March* march : marchesOf(lord.uid)) marching += sizeOf(march->troops);
        REQUIRE(sizeOf(soldiersAway(lord)) == marching);
        REQUIRE(Kingdom::allSoldiers(lord) == kSoldiers);
    }
    CHECK(sent > 60);
    kingdom.pass(86400);
    for (Player* lord : lords)
        for (const March* march : marchesOf(lord->uid))
            kingdom.ask(*lord, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", march->uuid));
    kingdom.pass(86400);
    for (Player* lord : lords) CHECK((soldiersAway(*lord).empty() && Kingdom::allSoldiers(*lord) == kSoldiers));
}

TEST_CASE("neighbours stand on the map; a third are shielded and thirty gather") {
    Kingdom kingdom({.sampleLevel = 12, .neighbours = true});
    kingdom.pass(1);
    int shielded = 0, gathering = 0;
    for (const Player* each : lookAtAll()) {
        CHECK(siteAt(cityOf(*each))->subject == each->uid);
        shielded += isShielded(*each);
        for (const March* march : marchesOf(each->uid)) gathering += march->state == kMarchStaying;
    }
    CHECK((shielded == 67 && gathering == 30));
    std::set<int> near;
    for (const Site* site : sitesAround(cityOf(*kingdom.realm->create("", kingdom.now)), 20))
        if (site->subject != "1001") near.insert(site->type);
    CHECK(near ==
          std::set<int>{kCityTile, kResourceTile, kRuinTile, kMonsterTile, kVirtualPlayerTile, kDiscoveryTile, kCostlyDiscoveryTile});
}

TEST_CASE("a missile that finds its target gone, or an ally there, is reported by letter") {
    for (const bool hasMoved : {true, false}) {
        INFO("moved: ", hasMoved);
        Kingdom kingdom;
        Player &anna = kingdom.lord(1100, 600, 16), &ben = kingdom.lord(1110, 600, 16);
        kingdom.order(anna, "missile " + ben.name() + " 40");
        if (hasMoved) kingdom.order(anna, "place 1100 620");
        else joinAlliance(ben, foundAlliance(anna, "Iron Wolves", "IRW"));
        kingdom.pass(60);
        CHECK(mailsOf(ben.uid).back()->contents == "missile_wasted");
        CHECK(marchesOf(ben.uid).empty());
    }
}
