// What the server writes about marches, without any client.
#include "server/alliance/alliance.h"
#include "server/reports/reports.h"
#include "server/stock.h"
#include "server/wire.h"
#include "tests/marches/kingdom.h"
#include <sstream>

using namespace server;

namespace {

std::vector<const StoredMail*> reportsOf(const Player& lord, int type) {
    std::vector<const StoredMail*> found;
    for (const StoredMail* mail : mailsOf(lord.uid))
        if (mail->type == type) found.push_back(mail);
    return found;
}
const Dictionary& lastReport(const Player& lord, int type) {
    const auto found = reportsOf(lord, type);
    REQUIRE(!found.empty());
    return *found.back()->detail;
}
long long lootIn(const Dictionary& report, int resource) {
    for (Dictionary* entry : rows(*report.getArray("reward")))
        if (entry->getInt("t") == resource) return entry->getLong("v");
    return 0;
}
long long sumIn(const Dictionary& report, const char* list, const char* key) {
    long long sum = 0;
    for (Dictionary* row : rows(*report.getArray(list))) sum += row->getLong(key);
    return sum;
}

}

TEST_CASE("both lords read of the same fight, each with his own loot") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(600, 500), &ben = kingdom.lord(610, 500, 10);
    addUnits(ben, "107000", 60);
    ben.section("resource").set("wood", 2'000'000'000);
    const long long owned = amountOf(ben, Reward::kWood), fuel = amountOf(anna, Reward::kWood);
    const Id march = kingdom.send(anna, 610, 500, 900);
    kingdom.arrive(march);

    const Dictionary &won = lastReport(anna, mailType::battle), &lost = lastReport(ben, mailType::battle);
    const long long loot = lootIn(won, Reward::kWood);
    CHECK(loot > 0);
    CHECK(lootIn(lost, Reward::kWood) == -loot);
    CHECK(owned - amountOf(ben, Reward::kWood) == loot);
    CHECK(won.getString("winner") == anna.uid);
    CHECK(lost.getString("reportUid") == won.getString("reportUid"));
    CHECK(reportsOf(anna, mailType::battle).back()->header->getDictionary("contents")->getInt("win") == 0);
    CHECK(reportsOf(ben, mailType::battle).back()->header->getDictionary("contents")->getInt("win") == 1);

    // Standing, wounded and dead are all who were sent; the hospital agrees.
    CHECK(sumIn(won, "atkReport", "num") + sumIn(won, "atkReport", "hurt") + sumIn(won, "atkReport", "dead") == 900);
    CHECK(sumIn(lost, "defReport", "hurt") == sizeOf(woundedOf(ben)));
    CHECK(won.getDictionary("defArmyTotal")->getLong("dead") == sumIn(won, "defReport", "dead"));

    kingdom.arrive(march);
    CHECK(amountOf(anna, Reward::kWood) - fuel == loot);
    CHECK(reportsOf(anna, mailType::battle).size() == 1);

    // Later changes don't reach it.
    kingdom.realm->turn(kingdom.now, [&] { return rename(lord(ben.uid), "Somebody else"); });
    CHECK(lastReport(anna, mailType::battle).getDictionary("defUser")->getString("name") != ben.name());
}

TEST_CASE("talents count in a fight, and its report names them") {
    const auto killed = [](int talent) {
        Kingdom kingdom;
        Player &anna = kingdom.lord(600, 500), &ben = kingdom.lord(610, 500, 10);
        addUnits(ben, "107000", 600);
        anna.section("_talents").set("5701", talent);
        const Id march = kingdom.send(anna, 610, 500, 900);
        kingdom.arrive(march);
        const Dictionary& report = lastReport(anna, mailType::battle);
        double shown = 0;
        for (Dictionary* row : rows(*report.getArray("atkWarEffect")))
            if (row->has(std::to_string(effectIds::kInfantryAttack))) shown = row->getDouble(std::to_string(effectIds::kInfantryAttack));
        CHECK(shown == effect(anna, effectIds::kInfantryAttack));
        return std::pair(shown, sumIn(report, "defReport", "hurt") + sumIn(report, "defReport", "dead"));
    };
    const auto plain = killed(0), taught = killed(3);
    CHECK(taught.first > plain.first);
    CHECK(taught.second > plain.second);
}

TEST_CASE("against ten times as many nobody comes back to tell") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(600, 500), &ben = kingdom.lord(610, 500, 10);
    addUnits(ben, "107003", 5000);
    kingdom.arrive(kingdom.send(anna, 610, 500, 10));
    CHECK_FALSE(lastReport(anna, mailType::battle).has("defGen"));
    CHECK(lastReport(ben, mailType::battle).has("defGen"));
}

TEST_CASE("a scout sees as much as his lord's Radar makes of it") {
    struct Sight {
        int radar;
        std::vector<std::string> parts;
        int total, soldiers;  // -1: not told
    };
    const Sight sights[] = {
        {1, {"user", "resource"}, -1, -1},
        {4, {"user", "resource", "defence"}, 12000, -1},
        {7, {"user", "resource", "defence", "rein_about", "fort"}, 12000, -1},
        {10, {"user", "resource", "defence", "rein_about", "fort"}, 12000, 12000},
        {22, {"user", "resource", "defence", "rein_about", "fort", "tower", "science"}, 12000, 12000},
        {30, {"user", "resource", "defence", "rein_about", "fort", "tower", "science"}, 12345, 12345},
    };
    for (const Sight& sight : sights) {
        CAPTURE(sight.radar);
        Kingdom kingdom;
        Player &anna = kingdom.lord(600, 500, sight.radar), &ben = kingdom.lord(610, 500, 10);
        addUnits(ben, "107000", 12345);
        addAmount(ben, Reward::kFood, 900000);
        kingdom.realm->logOut(ben, kingdom.now);
        kingdom.pass(36000);
        ben.section("_science").set("700100", 3);
        anna.section("resource").set("food", 100000);
        kingdom.arrive(kingdom.send(anna, 610, 500, 0, R"("type": 1)"));
        const Dictionary& seen = lastReport(anna, mailType::scouting);
        for (const char* part : {"user", "resource", "defence", "rein_about", "fort", "tower", "science"}) {
            CAPTURE(part);
            CHECK(seen.has(part) == (std::ranges::count(sight.parts, part) > 0));
        }
        const Dictionary* defence = seen.getDictionary("defence");
        CHECK((defence ? defence->getInt("total") : -1) == sight.total);
        const Array* arms = defence ? defence->getArray("arms") : nullptr;
        CHECK((arms && arms->count() ? arms->getDictionary(0)->getInt("num") : -1) == sight.soldiers);
        CHECK(reportsOf(ben, mailType::scouted).size() == 1);
        settle(ben, kingdom.now);  // his soldiers have eaten meanwhile
        CHECK(seen.getDictionary("resource")->getInt("food") == beyondDepot(ben, Reward::kFood));
    }
}

TEST_CASE("an alliance's building is scouted also when nobody guards it, but not by its own members") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(600, 500, 20), &rex = kingdom.lord(640, 500, 20);
    foundAlliance(rex, "Night Owls", "OWL");
    for (Player* lord : {&anna, &rex}) addAmount(*lord, Reward::kFood, 5000);
    std::istringstream answer(kingdom.order(rex, "territory 6002 3 1"));
    worldGrid::Tile place;
    answer >> place.x >> place.y;
    const std::string scout = Kingdom::marchTo(place.x, place.y, 0, R"("type": 1)");
    CHECK(kingdom.refusal(rex, "world.march", scout) == "march_target_friend");
    kingdom.arrive(kingdom.send(anna, place.x, place.y, 0, R"("type": 1)"));
    const Dictionary& seen = lastReport(anna, mailType::scouting);
    CHECK(seen.getDictionary("user")->getString("tItemId") == "6002");
    CHECK(!seen.has("defence"));
}

TEST_CASE("the report of the tutorial's hunt tells of the player's own soldiers, and of the horde's place") {
    Kingdom kingdom;
    Player& anna = kingdom.lord(600, 500, 3);
    addUnits(anna, "107000", 70);
    kingdom.ask(anna, "tutorial.battle", fmt::format(R"({{"index": {}, "army": 310}})", tileAt(603, 502)));
    const Dictionary& report = lastReport(anna, mailType::hunt);
    CHECK(report.getDictionary("att")->getInt("total") == 70);
    CHECK(report.getInt("xy") == tileAt(603, 502));
    CHECK(sizeOf(soldiersAtHome(anna)) == 70);
}

TEST_CASE("states hide a city from scouts, or double its soldiers") {
    constexpr int kHidden = 510040, kDecoys = 510070;
    Kingdom kingdom;
    Player &anna = kingdom.lord(600, 500, 30), &ben = kingdom.lord(610, 500, 10);
    addUnits(ben, "107000", 100);
    anna.section("resource").set("food", 100000);
    const auto scout = [&] {
        const Id march = kingdom.send(anna, 610, 500, 0, R"("type": 1)");
        for (int way = 0; way < 2; ++way) kingdom.arrive(march);
    };
    kingdom.realm->turn(kingdom.now, [&] {
        startState(lord(ben.uid), kDecoys, 86400);
        return true;
    });
    scout();
    CHECK(lastReport(anna, mailType::scouting).getDictionary("defence")->getInt("total") == 200);
    kingdom.realm->turn(kingdom.now, [&] {
        startState(lord(ben.uid), kHidden, 86400);
        return true;
    });
    scout();
    const StoredMail& blind = *reportsOf(anna, mailType::scouting).back();
    CHECK(blind.contents == "114005");
    CHECK_FALSE(blind.detail);
    CHECK(reportsOf(ben, mailType::scouted).size() == 2);
}

TEST_CASE("a harvest tells what came home, why some stayed behind, and that nothing was left") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(600, 500), &ben = kingdom.lord(606, 500, 10);
    kingdom.order(anna, "spawn fuel 2 603 500");
    const Id first = kingdom.send(anna, 603, 500, 100);
    kingdom.arrive(first);
    kingdom.pass(5);
    kingdom.ask(anna, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", first));
    CHECK(reportsOf(anna, mailType::gathering).empty());
    const long long fuel = amountOf(anna, Reward::kWood);
    kingdom.arrive(first);
    const Dictionary& harvest = lastReport(anna, mailType::gathering);
    CHECK(harvest.getInt("level") == 2);
    CHECK(lootIn(harvest, Reward::kWood) == amountOf(anna, Reward::kWood) - fuel);

    const Id second = kingdom.send(anna, 603, 500, 20);
    kingdom.arrive(second);
    kingdom.arrive(kingdom.send(ben, 603, 500, 900));
    if (findMarch(second)) kingdom.arrive(second);
    CHECK(lastReport(anna, mailType::gathering).getInt("rewardResult") == 3);

    kingdom.order(anna, "spawn fuel 1 600 504");
    const Id third = kingdom.send(anna, 600, 504, 20);
    kingdom.order(anna, "spawn nothing 1 600 504");
    kingdom.arrive(third);
    kingdom.arrive(third);
    CHECK_FALSE(lastReport(anna, mailType::gathering).has("reward"));
}

TEST_CASE("a report is shared by its owner alone, and the State's ear costs gold") {
    Kingdom kingdom;
    Player &anna = kingdom.lord(600, 500, 10, "IW"), &ben = kingdom.lord(610, 500);
    kingdom.arrive(kingdom.send(anna, 610, 500, 100));
    const Id mail = reportsOf(anna, mailType::battle).back()->uid;
    const auto share = [&](Player& sender, SharedWith readers) {
        std::string why;
        kingdom.realm->turn(kingdom.now, [&] {
            const char* refused = shareReport(lord(sender.uid), mail, readers, *Dictionary::create());
            why = refused ? refused : "";
            return !refused;
        });
        return why;
    };
    const auto canRead = [&](Player& reader) {
        return kingdom.ask(reader, "mail.read", fmt::format(R"({{"uid": "{}|", "type": "4|"}})", mail))->getArray("result")->count() > 0;
    };
    CHECK(share(ben, SharedWith::kingdom) == "115282");
    CHECK_FALSE(canRead(ben));
    CHECK(share(anna, SharedWith::alliance) == "");
    CHECK_FALSE(canRead(ben));

    kingdom.realm->turn(kingdom.now, [&] {
        lord(anna.uid).section("user").set("gold", 150);
        return true;
    });
    CHECK(share(anna, SharedWith::kingdom) == "");
    CHECK(goldOf(anna) == 50);
    CHECK(canRead(ben));
    CHECK(share(anna, SharedWith::kingdom) != "");
    CHECK(goldOf(anna) == 50);
}
