// The server's rules for the troops, without a game.
#include "server/Realm.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/items/states.h"
#include "server/lord/armedSkills.h"
#include "server/queue/queues.h"
#include "server/stateFile.h"
#include "server/troops/units.h"
#include "tests/packagedData.h"
#include "tests/test.h"

using namespace server;

namespace {
constexpr double kStart = 1'600'000'000;
constexpr int kFood = 3;

// A sample lord without soldiers, wounded, research or VIP.
struct Barracks {
    explicit Barracks(int level = 12) : lord(*realm.create("", kStart, level)) {
        for (const char* where : {kAtHome, kWounded, kLost, "_science"}) lord.section(where).removeAllObjects();
        lord.section("vip").set("vipEndTime", 0);
    }
    Dictionary& ask(const std::string& request, const std::string& json = "{}") {
        answer = realm.request(lord, request, *readState(json), now);
        return *answer.reply;
    }
    std::string refusalOf(const std::string& request, const std::string& json) { return ask(request, json).getString("errorCode"); }
    void inTurn(const std::function<void()>& rule) {
        realm.turn(now, [&] {
            server::lord(lord.uid);
            rule();
            return true;
        });
    }
    std::vector<Dictionary*> heard(const std::string& name) {
        std::vector<Dictionary*> found;
        for (const Message& push : realm.heard(lord.uid))
            if (push.name == name) found.push_back(push.params);
        return found;
    }
    void giveEffect(int number, int value) {
        Dictionary* status = readState(fmt::format(R"({{"effNum": {}, "effVal": {}, "stateId": {}}})", number, value, 590000 + number));
        lord.list("status").addObject(status);
        lord.section("effectState").setObject(server::number(4e12), std::to_string(590000 + number));
    }

    PackagedData data;
    Realm realm{{}, kStart};
    Player& lord;
    double now = kStart;
    Answer answer;
};
}

TEST_CASE("what can't be trained, healed, dismissed or saved is refused, and changes nothing") {
    Barracks city;
    addUnits(city.lord, "107000", 100);
    addUnits(city.lord, "108000", 3080);
    addCount(city.lord, kWounded, "107000", 10);
    city.lord.section("vip").set("vipEndTime", 4e12);
    const std::pair<const char*, const char*> requests[] = {
        {"army.add", R"({"id": "107000", "num": 0})"},
        {"army.add", R"({"id": "107000", "num": -5})"},
        {"army.add", R"({"id": "107000", "num": 209})"},
        {"army.add", R"({"id": "108000", "num": 1})"},  // a trap
        {"army.add", R"({"id": "107004", "num": 1})"},  // of level 13
        {"army.add", R"({"id": "107019", "num": 1})"},
        {"army.add", R"({"id": "107900", "num": 1})"},  // only for hire
        {"army.cd", R"({"id": "400000", "num": 1})"},
        {"fort.build", R"({"id": "107000", "num": 1})"},
        {"fort.build", R"({"id": "108000", "num": 21})"},  // the wall has room for 20
        {"army.fire", R"({"id": "107000", "num": 101})"},
        {"army.fire", R"({"id": "108000", "num": 1})"},
        {"fort.destory", R"({"id": "108000", "num": -1})"},
        {"hospital.cure", R"({"107000": 11})"},
        {"hospital.cure", R"({"107000": -1})"},
        {"hospital.cd", R"({"107000": 5, "107001": 1})"},
        {"hospital.cd", R"({})"},
        {"hospital.fire", R"({"id": "107000", "num": 11})"},
        {"trooptran.tran", R"({"type": 0})"},
        {"trooptran.tran", R"({"type": 5})"},
        {"user.armys", R"({"type": 9})"},
        {"formation.save", R"({"index": 5, "formation": "heroid,|name,|107000,1"})"},
        {"formation.save", R"({"index": 2, "formation": "heroid,|name,a-b|107000,1"})"},
        {"formation.save", R"({"index": 2, "formation": "heroid,|name,abcde|107000,1"})"},
        {"formation.save", R"({"index": 2, "formation": "heroid,7|name,|107000,1"})"},
        {"formation.save", R"({"index": 2, "formation": "heroid,|name,|107000,101"})"},
        {"formation.save", R"({"index": 2, "formation": "heroid,|name,|108000,1"})"},
        {"formation.save", R"({"index": 2, "formation": "heroid,|name,|x"})"},
        {"world.demo.battle", R"({"point": 1, "soldiers": {"107000": 1}})"},  // no game master
    };
    CHECK(city.refusalOf("formation.save", R"({"index": 2, "formation": "heroid,|name,a b|107000,100"})") == "");
    const std::string before = writeState(*city.lord.state);
    for (auto [request, json] : requests) {
        INFO(request, " ", json);
        CHECK(city.refusalOf(request, json) != "");
        CHECK(writeState(*city.lord.state) == before);
    }
}

TEST_CASE("the table of costs takes in the effects, each for its tiers") {
    Barracks city(30);
    for (auto [number, value] : {std::pair(167, 90), {206, 100}, {207, 300}, {209, 50}, {210, 75}, {213, 20}})
        city.giveEffect(number, value);
    const auto share = [&](int table, const char* id, const char* key, double plain) {
        return city.ask("user.armys", fmt::format(R"({{"type": {}}})", table)).getDictionary(id)->getDouble(key) /
               (findUnit(id)->getDouble(key) * plain);
    };
    CHECK(share(1, "107000", "wood", 1) == doctest::Approx(0.2));  // and no cheaper
    CHECK(share(8, "107000", "wood", 1) == 1);
    CHECK(share(8, "107900", "time", 1000) == 1);
    const struct {
        const char* id;
        double time, wood;
    } healings[] = {{"107006", 0.5, 0.4}, {"107007", 0.25, 0.2}, {"107009", 1, 0.8}};
    for (auto& each : healings) {
        CHECK(share(6, each.id, "time", 0.3) == doctest::Approx(each.time));  // in seconds
        CHECK(share(6, each.id, "wood", 0.3) == doctest::Approx(each.wood));
    }
    CHECK(!city.ask("user.armys", R"({"type": 2})").has("107000"));
    city.inTurn([&] { setHeroPlace(city.lord, kLordHero, kHeroCaptured); });
    CHECK(share(1, "107000", "wood", 1) == 1);
}

TEST_CASE("losses take the free beds from the highest tier down; the treated keep theirs, and traps are gone") {
    Barracks city;
    city.realm.listen(city.lord.uid);
    addCount(city.lord, kTreated, "107200", 1000);
    for (const char* id : {"107000", "107103", "108000"}) addUnits(city.lord, id, 1500);
    Losses losses;
    city.inTurn([&] { losses = takeLosses(city.lord, {{"107000", 9999}, {"107103", 1200}, {"108000", 500}}, Fell::atHome); });
    CHECK(losses.wounded == Troops{{"107000", 900}, {"107103", 1200}});
    CHECK(losses.lost == Troops{{"107000", 600}});
    CHECK(soldiersAtHome(city.lord) == Troops{{"107103", 300}});
    CHECK(trapsOf(city.lord) == Troops{{"108000", 1000}});
    for (const char* push : {"army.info", "hospital.receive", "push.rescuecenter.modify"}) CHECK(city.heard(push).size() == 1);
}

TEST_CASE("a march takes who is there, up to its size; those away count for power") {
    Barracks city;
    addUnits(city.lord, "107000", 9000);
    addUnits(city.lord, "107900", 600);
    city.giveEffect(171, 70);
    const struct {
        Troops troops;
        MarchLimit limit;
        bool fits;
    } cases[] = {
        {{{"107000", 2930}}, {}, true},
        {{{"107000", 2931}}, {}, false},
        {{{"107000", 3516}}, {.item = itemIds::kReserves20Percent}, true},
        {{{"107000", 4930}}, {.item = itemIds::kReserves2000}, true},
        {{{"107000", 3000}}, {.reinforces = true}, true},
        {{{"107000", 501}}, {.item = itemIds::kEscortContract}, false},
        {{{"107000", 3430}, {"107900", 500}}, {}, true},  // each makes room for two
        {{{"107900", 501}}, {}, false},
        {{{"107001", 1}}, {}, false},
        {{{"107000", 10}, {"107900", -1}}, {}, false},
        {{}, {}, false},
    };
    for (auto& each : cases) {
        INFO(writeState(*toWire(each.troops)));
        CHECK(!checkMarch(city.lord, each.troops, each.limit) == each.fits);
    }
    const int power = armyPower(city.lord);
    city.inTurn([&] { sendOut(city.lord, {{"107000", 2000}}); });
    CHECK(armyPower(city.lord) == power);
    CHECK(soldiersAway(city.lord) == Troops{{"107000", 2000}});
}

TEST_CASE("soldiers eat by the hour, less while the diner serves, and never what the Depot hides") {
    Barracks city;
    addUnits(city.lord, "107000", 6000);
    addCount(city.lord, kAway, "107000", 4000);
    city.ask("get.power.info");
    const auto eatenIn = [&](double seconds, int steps) {
        const long long before = amountOf(city.lord, kFood);
        for (int i = 0; i < steps; ++i) {
            city.now += seconds / steps;
            city.ask("get.power.info");
        }
        return before - amountOf(city.lord, kFood);
    };
    CHECK(eatenIn(3600, 1) == 2500);
    CHECK(eatenIn(3600, 360) == 2500);  // fractions are kept
    constexpr int kRations = 510060;
    city.inTurn([&] { startState(city.lord, kRations, 1800); });
    CHECK(eatenIn(3600, 1) == 2187);  // they end while he is away

    for (Dictionary* building : rows(city.lord.list("building")))
        if (building->getInt("itemId") == kDiner)
            city.ask("build.consume.food.upgrade", R"({"uuid": ")" + building->getString("uuid") + "\"}");
    CHECK(eatenIn(3600, 1) == 950);
    city.inTurn([&] { begin(*freeQueue(city.lord, kResearch, city.now), city.now, 3600, readState(R"({"itemId": 700600})")); });
    CHECK(eatenIn(3600, 1) == 950);  // what it saves is saved from its end on

    city.realm.listen(city.lord.uid);
    city.ask("get.power.info");
    for (int i = 0; i < 10; ++i) city.realm.advance(city.now += 60);
    CHECK(city.heard("army.food").size() == 10);
    city.realm.advance(city.now += 3600);  // the machine slept: one more makes up for it
    CHECK(city.heard("army.food").size() == 12);

    city.lord.section("resource").set("food", levelSum(city.lord, buildingTypes::kDepot, "para4") + 700);
    CHECK(eatenIn(2 * 86400, 1) <= 700);
    CHECK(amountOf(city.lord, kFood) == levelSum(city.lord, buildingTypes::kDepot, "para4"));
    CHECK(sizeOf(soldiersAtHome(city.lord)) == 6000);
}

TEST_CASE("a meal that falls due with a request doesn't give back what the request has cost") {
    Barracks city;
    addUnits(city.lord, "107000", 6000);
    city.ask("get.power.info");
    city.now += 3600;
    const long long before = amountOf(city.lord, kFood);
    const Dictionary& reply = city.ask("army.add", R"({"id": "107000", "num": 20})");
    REQUIRE(!reply.has("errorCode"));
    CHECK(amountOf(city.lord, kFood) < before - 1500);
    const auto meal = std::ranges::find(city.answer.pushes, "army.food", &Message::name);
    REQUIRE(meal != city.answer.pushes.end());
    CHECK(meal->params->getDouble("food") > amountOf(city.lord, kFood));
    CHECK(meal->isAhead);
}

TEST_CASE("special soldiers wait for their science alone, and count wherever they are") {
    Barracks city;
    city.realm.listen(city.lord.uid);
    city.lord.section("_science").set("730800", 1);
    city.inTurn([&] {
        happened(city.lord, {Deed::researched, 1, 730800, 1});
        happened(city.lord, {Deed::built, 1, buildingTypes::kTrapWorks, 10});
    });
    REQUIRE(city.heard("army.open").size() == 1);
    CHECK(city.heard("army.open")[0]->getString("id") == "107019");
    CHECK(city.heard("fort.open").size() == 2);

    addCount(city.lord, kAway, "107119", 2000);
    addCount(city.lord, kWounded, "107219", 1990);
    addCount(city.lord, kLost, "107019", 1000);
    CHECK(city.refusalOf("army.add", R"({"id": "107019", "num": 11})") != "");
    CHECK(city.ask("army.add", R"({"id": "107019", "num": 10})").getInt("superArmyTotal") == 5000);
}

TEST_CASE("the armed skill makes one timed batch take a second") {
    Barracks city;
    armSkill(city.lord, "615300");
    const auto secondsOf = [&](const char* request, const char* id) {
        return city.ask(request, fmt::format(R"({{"id": "{}", "num": 100}})", id)).getDouble("finish") / 1000 - city.now;
    };
    CHECK(secondsOf("army.cd", "107200") == 0);
    CHECK(secondsOf("army.add", "107100") == 1);
    CHECK(secondsOf("army.add", "107000") == 754);
}

TEST_CASE("a boost of the rescue station hastens the rescue that runs, and brings nobody twice") {
    Barracks city(25);
    city.lord.section(kLost).set("107000", 1000);
    const Dictionary* station = nullptr;
    for (const Dictionary* building : rows(city.lord.list("building")))
        if (building->getInt("itemId") == buildingTypes::kRescueStation) station = building;
    REQUIRE(station);
    const auto ask = [&](const char* type) -> Dictionary& {
        return city.ask("rescue.center.handler", fmt::format(R"({{"type": "{}", "armys": ["107000"]}})", type));
    };
    const auto left = [&] { return queueAtWork(city.lord, kRescuing)->getDouble("updateTime") / 1000 - city.now; };
    ask("rescueArmys");
    city.now += left() / 2;
    const double half = left();
    city.ask("building.addOutPut", fmt::format(R"({{"uuid": "{}"}})", station->getString("uuid")));
    CHECK(left() < half * 0.8);
    CHECK(left() > half * 0.3);
    CHECK(countIn(city.lord, kRescued, "107000") == 500);
    city.now += left() / 2;
    ask("collectRescueResult");
    CHECK(countIn(city.lord, kAtHome, "107000") == doctest::Approx(750).epsilon(0.01));
    city.now += left() + 1;
    ask("collectRescueResult");
    CHECK(countIn(city.lord, kAtHome, "107000") == 1000);
    CHECK(countIn(city.lord, kLost, "107000") == 0);
}

TEST_CASE("the tutorial's first batch in each building is trained in no time, and nobody else's") {
    Barracks city;
    const auto secondsOf = [&](const char* id) {
        const Dictionary& reply = city.ask("army.add", fmt::format(R"({{"id": "{}", "num": 100, "isGuide": true}})", id));
        const double seconds = reply.getDouble("finish") / 1000 - city.now;
        city.ask("queue.cancel", fmt::format(R"({{"uuid": "{}"}})", reply.getDictionary("queue")->getString("uuid")));
        return seconds;
    };
    CHECK(secondsOf("107000") == 754);
    city.lord.section("_tutorial").set("isLed", 1);
    CHECK(secondsOf("107100") == 3);
    CHECK(secondsOf("107000") == 3);
    CHECK(secondsOf("107000") == 754);
}

TEST_CASE("eighty levels of refit raise every point to its top, each in its time") {
    Barracks city;
    addItem(city.lord, itemIds::kRefitParts, 100000);
    int gifts = 0;
    const double vehicles = effect(city.lord, 802), gunners = effect(city.lord, 803);  // what heroes give
    while (!city.ask("trooptran.tran", R"({"type": 3})").has("errorCode")) {
        const Dictionary &reply = *city.answer.reply, &refit = *reply.getDictionary("troopTran");
        const int point = reply.getInt("randomResultPointType"), level = refit.getInt("level");
        gifts += reply.has("giftItem");
        if (reply.getBool("isUpgrade") != (refit.getInt("exp") == 0) || (point > 4 && level < 10) || (point > 10 && level < 30))
            FAIL("point ", point, " at level ", level);
    }
    CHECK(city.answer.reply->getString("errorCode") == "refit_at_top");
    CHECK(gifts == 1);
    CHECK(refitPower(city.lord) == 8000);
    CHECK(effect(city.lord, 802) == vehicles + 10 + 10 + 20);  // class 3 is the vehicles
    CHECK(effect(city.lord, 803) == gunners);
    CHECK(effect(city.lord, 1303) == 20);
}
