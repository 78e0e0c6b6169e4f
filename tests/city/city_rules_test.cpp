/*
 * Plays the server's city rules without a client: requests go straight into the server's handler,
 * and replies, pushes and the stored player are checked. Each case makes its own City, with one
 * player and a clock that stands still until the test moves it. Levels and stocks are prepared by
 * writing into the player's sections, while the actions under test go through ask, which settles
 * the player up to the present time first and compares the state around a refusal. The last cases
 * go wider: every building to its top level, thousands of random requests, and a first hour played
 * in steps of eight seconds.
 */
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "records/city/buildingTypes.h"
#include "records/items/itemIds.h"
#include "server/Realm.h"
#include "server/city/city.h"
#include "server/city/defence.h"
#include "server/stateFile.h"
#include "tests/packagedData.h"
#include "tests/test.h"
#include <random>

using server::Player;

namespace {

// One parameter of a request. The constructors are implicit, so that requests can be written as
// lists of pairs. A literal 0 picks the int constructor, as that is an exact match, and arrives as
// "0" rather than as a null pointer. The name isn't copied, so it has to outlive the field.
struct Field {
    const char* name;
    std::string value;  // numbers may come as texts
    Field(const char* name, const std::string& value) : name(name), value(value) {}
    Field(const char* name, const char* value) : name(name), value(value) {}
    Field(const char* name, int value) : name(name), value(std::to_string(value)) {}
};

// A player at the server, without any connection, and a clock of its own.
struct City {
    static constexpr double kStart = 1600000000;
    // Members are made in this order: the packaged data first, then the realm, then the player
    // that the realm creates. The player is a reference to what the realm returned, not a copy.
    PackagedData data;
    server::Realm realm{{}, kStart};
    Player& player = *realm.create("", kStart);
    // In seconds, like kStart. The times in the server's answers are in milliseconds and go
    // through seconds() before they are compared.
    double now = kStart;
    std::vector<server::Message> pushes;

    City() {
        server::switches().set("blocking_tile_switch", "0");
        // Without this, a refused request that merely looks into a section would add an empty one,
        // and the comparison in ask would take that for a change.
        for (const char* section : {"vip", "_science", "_units", "_wounded", "_treated"}) player.section(section);  // reading one makes it
        player.list("status");
    }

    // Sends a request. Whatever is refused must leave everything as it was.
    CCSafeObject<Dictionary> ask(const char* name, std::initializer_list<Field> fields = {}) {
        Dictionary* params = Dictionary::create();
        for (const Field& field : fields) params->set(field.name, field.value);
        // What has fallen due by now is booked before the snapshot. Otherwise a finished job or
        // burnt defence would look like a change made by the refused request.
        server::settle(player, now);
        const std::string before = server::writeState(*player.state);
        server::Answer answer = server::handle(player, name, *params, now);
        REQUIRE(answer.reply);
        // A refusal may neither change the written state nor send news. This runs for every
        // request made through ask, so each test checks it along the way.
        if (answer.reply->has("errorCode")) {
            INFO(name, " ", answer.reply->getString("errorCode"));
            CHECK(server::writeState(*player.state) == before);
            CHECK(answer.pushes.empty());
        }
        // Holds the news of the latest request alone. The helpers building, uuid and level ask as
        // well and replace it, so read it before calling them.
        pushes = answer.pushes;
        return answer.reply;
    }
    // An accepted request gives an empty text, so == "" means that it went through.
    std::string refused(const char* name, std::initializer_list<Field> fields = {}) { return ask(name, fields)->getString("errorCode"); }

    Dictionary* init() { return server::initData(player, now); }
    // As clients are told of it.
    Dictionary* building(int type, int number = 0) {
        // Number counts among buildings of the same type, from 0: it is lowered only when the type
        // matches, because && stops before it otherwise. With 1, the first match is passed over
        // and the second returned.
        Array* all = ask("build.info")->getArray("building");
        for (size_t i = 0; i < all->count(); ++i)
            if (all->getDictionary(i)->getInt("itemId") == type && number-- == 0) return all->getDictionary(i);
        // An empty dictionary stands for a building that isn't there, so callers test count() ==
        // 0, and level gives 0.
        return Dictionary::create();
    }
    std::string uuid(int type, int number = 0) { return building(type, number)->getString("uuid"); }
    int level(int type, int number = 0) { return building(type, number)->getInt("level"); }
    // Found by type and qid together. The builders are type 0, with qid 1 for the first and 2 for
    // the second.
    Dictionary* queue(int type, int qid = 1) {
        Array* all = init()->getArray("queue");
        for (size_t i = 0; i < all->count(); ++i)
            if (all->getDictionary(i)->getInt("type") == type && all->getDictionary(i)->getInt("qid") == qid) return all->getDictionary(i);
        return Dictionary::create();
    }
    // Read straight from the stored player, without settling: after moving the clock, ask
    // something first.
    int amount(const char* name) { return player.section("resource").getInt(name); }
    int gold() { return player.section("user").getInt("gold"); }
    int items(int id) {
        Array* all = init()->getArray("items");
        for (size_t i = 0; i < all->count(); ++i)
            if (all->getDictionary(i)->getInt("itemId") == id) return all->getDictionary(i)->getInt("count");
        return 0;
    }
    void makeRich() {
        // Close to the top of an int, which is 2,147,483,647. About 147 million can still be added
        // before an amount no longer fits.
        for (const char* name : {"wood", "stone", "iron", "food"}) player.section("resource").set(name, 2000000000);
        player.section("user").set("gold", 2000000000);
    }
    // Straight to a level, whatever it asks for.
    void raise(int type, int to) {
        // Sets every building of the type and starts no job, so neither price nor requirements
        // come into it.
        for (auto& entry : player.list("building"))
            if (auto* building = static_cast<Dictionary*>(entry.get()); building->getInt("itemId") == type) building->set("level", to);
    }
};

double seconds(const Dictionary& dictionary, const char* key) { return dictionary.getDouble(key) / 1000; }

}  // namespace

TEST_CASE("an upgrade takes its price and its time, once") {
    City city;
    const CCSafeObject<Dictionary> before = city.building(buildingTypes::kDepot);
    const int wood = city.amount("wood"), price = before->getInt("wood"), time = before->getInt("time");
    REQUIRE(price > 0);
    CHECK(city.refused("build.upgrade", {{"uuid", before->getString("uuid")}, {"gold", 0}}) == "102196");  // the headquarters lead
    city.raise(buildingTypes::kHeadquarters, 6);

    // Gold 0 means that nothing may be bought: the stock has to cover the whole price, and the job
    // takes its full time.
    auto reply = city.ask("build.upgrade", {{"uuid", before->getString("uuid")}, {"gold", 0}});
    CHECK(city.amount("wood") == wood - price);
    CHECK(seconds(*reply, "updateTime") == city.now + time);
    // The reply already describes level 2, while the city's list stays at level 1 until the time
    // is up.
    CHECK(reply->getDictionary("itemObj")->getInt("level") == 2);
    CHECK(reply->getDictionary("itemObj")->getString("para1") != before->getString("para1"));
    CHECK(city.building(buildingTypes::kDepot)->getInt("level") == 1);
    CHECK(seconds(*city.building(buildingTypes::kDepot), "updateTime") == city.now + time);
    CHECK(city.refused("build.upgrade", {{"uuid", before->getString("uuid")}, {"gold", 0}}) == "102152");

    // The file is all that a stopped server keeps.
    city.player.state = server::readState(server::writeState(*city.player.state));
    // Exactly the end, not a second later: a job counts as done from that moment on.
    city.now += time;
    CHECK(city.level(buildingTypes::kDepot) == 2);
    const std::string queue = city.queue(0)->getString("uuid");
    // By now the upgrade has been settled. Finishing it by hand is accepted both times, but must
    // not raise the depot again.
    for (int i = 0; i < 2; ++i) {
        CHECK(city.refused("queue.finish", {{"uuid", queue}}) == "");
        CHECK(city.level(buildingTypes::kDepot) == 2);
    }
    CHECK(city.building(buildingTypes::kDepot)->getString("nextLevelParas").starts_with(before->getString("para1")) == false);
}

TEST_CASE("research makes builders quicker") {
    City city;
    city.makeRich();
    city.raise(buildingTypes::kHeadquarters, 12);
    city.raise(buildingTypes::kDepot, 9);
    const int time = city.building(buildingTypes::kDepot)->getInt("time");
    // Written after the plain time was read, so that both times are for the same level. With 20
    // per cent, 100 s would become int(100 / 1.2) = 83.
    city.player.section("_science").set("710100", 10);  // 20 per cent
    CHECK(seconds(*city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kDepot)}, {"gold", 0}}), "updateTime") ==
          city.now + int(time / 1.2));
}

TEST_CASE("a cancelled job gives everything back") {
    City city;
    city.raise(buildingTypes::kHeadquarters, 25);
    city.makeRich();
    city.raise(buildingTypes::kWall, 24);
    city.player.section("resource").set("wood", 100000000);
    // Bought before the snapshot of the resources, so that cancelling is compared with the state
    // right before the jobs.
    city.ask("item.buy", {{"itemId", itemIds::kBlueprint}, {"num", 5}});
    const std::string resources = server::writeState(city.player.section("resource"));
    const int power = server::buildingPower(city.player);

    const auto begun = city.ask("build.create", {{"itemId", "423000"}, {"pos", 10}, {"gold", 0}});
    REQUIRE(begun->has("itemObj"));
    CHECK(city.building(buildingTypes::kInfantryBarracks)->getInt("pos") == 10);
    // A building under construction is listed at its site with level 0, and adds nothing to the
    // city's power yet.
    CHECK(city.level(buildingTypes::kInfantryBarracks) == 0);
    CHECK(server::buildingPower(city.player) == power);
    // Compared as written text, so each resource has to be back to the very unit, not just the
    // wood.
    auto reply = city.ask("queue.cancel", {{"uuid", begun->getString("uuid")}});
    CHECK(server::writeState(*reply->getDictionary("resource")) == resources);
    CHECK(city.building(buildingTypes::kInfantryBarracks)->count() == 0);

    const auto wall = city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kWall)}, {"gold", 0}});
    REQUIRE(wall->has("itemObj"));
    // Raising the wall from 24 takes one of the five blueprints besides the resources. Cancelling
    // has to bring the count back to five.
    CHECK(city.items(itemIds::kBlueprint) == 4);
    reply = city.ask("queue.cancel", {{"uuid", wall->getString("uuid")}});
    CHECK(reply->getArray("goods")->getDictionary(0)->getInt("count") == 5);
    CHECK(server::writeState(city.player.section("resource")) == resources);
    CHECK(city.level(buildingTypes::kWall) == 24);
    // A second cancel must be refused, or it would pay everything out again.
    CHECK(city.refused("queue.cancel", {{"uuid", wall->getString("uuid")}}) != "");
}

TEST_CASE("gold buys what is missing, or the whole level at once") {
    City city;
    city.raise(buildingTypes::kHeadquarters, 6);
    city.player.section("resource").set("wood", 0);
    const std::string uuid = city.uuid(buildingTypes::kDepot);
    CHECK(city.refused("build.upgrade", {{"uuid", uuid}, {"gold", 0}}) == "102197");
    const int gold = city.gold();
    // Gold 2 buys the missing resources and leaves the building time as it is. The wood bought is
    // spent at once, so the stock stays at 0.
    auto reply = city.ask("build.upgrade", {{"uuid", uuid}, {"gold", 2}});
    CHECK(reply->has("itemObj"));
    CHECK(reply->getInt("remainGold") == city.gold());
    CHECK(city.gold() < gold);
    CHECK(city.amount("wood") == 0);

    // With all builders busy, too.
    reply = city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kRadar)}, {"gold", 1}});
    CHECK(reply->getInt("level") == 2);
    CHECK(reply->getInt("itemId") == buildingTypes::kRadar);
    city.player.section("user").set("gold", 0);
    CHECK(city.refused("build.upgrade", {{"uuid", city.uuid(buildingTypes::kRadar)}, {"gold", 1}}) == "E100001");
}

TEST_CASE("speeding up: items, gold, and the last minutes free") {
    City city;
    city.makeRich();
    city.raise(buildingTypes::kHeadquarters, 12);
    city.raise(buildingTypes::kDepot, 9);
    const auto begun = city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kDepot)}, {"gold", 0}});
    const std::string queue = begun->getString("uuid");
    const double end = seconds(*begun, "updateTime");
    // The steps below take off 900 s and then 2,400 s, so the job has to be a long one.
    REQUIRE(end > city.now + 3000);

    // Three items of 300 s each take 900 s off the end, and leave 7 of the 10 that the player had.
    auto reply = city.ask("queue.ccd", {{"qUUID", queue}, {"itemUUID", "item200200"}, {"isGold", 0}, {"count", 3}});
    CHECK(seconds(*reply, "updateTime") == end - 900);
    CHECK_FALSE(reply->getBool("finished"));
    CHECK(city.items(itemIds::kSpeedUp5m) == 7);
    CHECK(city.refused("queue.ccd", {{"qUUID", queue}, {"itemUUID", "item200200"}, {"count", 8}}) == "102198");
    CHECK(city.refused("queue.ccd", {{"qUUID", queue}, {"itemUUID", "item200300"}, {"count", 1}}) == "102198");  // fuel
    CHECK(city.refused("queue.ccd", {{"qUUID", queue}, {"itemUUID", ""}, {"isGold", 0}}) != "");                 // too early
    CHECK(city.refused("queue.ccd", {{"qUUID", queue}, {"itemUUID", ""}, {"isGold", 1}}) != "");                 // too little

    // Eight are held no more: one of them is bought.
    int gold = city.gold();
    // Eight times 300 s are 2,400 s, which makes 3,300 s together with the first 900. Seven items
    // are held, so the eighth costs 4 gold.
    reply = city.ask("queue.ccd.m", {{"qUUID", queue}, {"itemIDs", "200200;8"}});
    CHECK(seconds(*reply, "updateTime") == end - 3300);
    CHECK(city.gold() == gold - 4);
    CHECK(city.items(itemIds::kSpeedUp5m) == 0);

    // Leaves 299 s, within the last minutes that are free. The same request was refused above,
    // when far more time was left.
    city.now = end - 3300 - 299;
    gold = city.gold();
    reply = city.ask("queue.ccd", {{"qUUID", queue}, {"itemUUID", ""}, {"isGold", 0}});
    CHECK(reply->getBool("finished"));
    CHECK(city.gold() == gold);
    CHECK(city.level(buildingTypes::kDepot) == 10);

    // A speed-up that comes too late costs nothing.
    reply = city.ask("queue.ccd", {{"qUUID", queue}, {"itemUUID", ""}, {"isGold", 500}});
    CHECK(reply->getBool("finished"));
    CHECK(city.gold() == gold);

    // The same uuid serves for the next job: it belongs to the builder's queue, not to the single
    // upgrade.
    city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kDepot)}, {"gold", 0}});
    // The gold sent is the most the player will pay, not the price: 100,000 are offered, and fewer
    // than 1,000 are taken.
    reply = city.ask("queue.ccd", {{"qUUID", queue}, {"itemUUID", ""}, {"isGold", 100000}});
    CHECK(reply->getBool("finished"));
    CHECK(city.level(buildingTypes::kDepot) == 11);
    CHECK(city.gold() < gold);
    CHECK(city.gold() > gold - 1000);
}

TEST_CASE("a mine fills its store and no more") {
    City city;
    const std::string mine = city.uuid(buildingTypes::kOilWell);
    const int wood = city.amount("wood");  // 700 an hour, room for 7,000
    city.now += 3600;
    CHECK(city.ask("build.collect", {{"uuid", mine}})->getInt("wood") == wood + 700);
    // Asked again in the same second, the mine has nothing new to give, and the amount stays as it
    // was.
    CHECK(city.ask("build.collect", {{"uuid", mine}})->getInt("wood") == wood + 700);
    // A day would make 16,800, but the store holds 7,000: 700 from before and a full store are
    // 7,700.
    city.now += 86400;
    CHECK(city.ask("build.collect", {{"uuid", mine}})->getInt("wood") == wood + 7700);

    // Boosted for the first half hour of two.
    const int gold = city.gold();
    CHECK(seconds(*city.ask("building.addOutPut", {{"uuid", mine}}), "effectTime") == city.now + 86400);
    CHECK(city.gold() == gold - 25);
    // One hour within the boost, which lasts a day, makes 1,400 instead of 700.
    city.now += 3600;
    CHECK(city.ask("build.collect", {{"uuid", mine}})->getInt("wood") == wood + 7700 + 1400);

    // What lies in the store of a mine that is raised isn't lost.
    city.raise(buildingTypes::kHeadquarters, 3);
    // Two boosted hours put 2,800 into the store, which the upgrade has to pay out before the mine
    // starts afresh at its new level.
    city.now += 7200;
    const int before = city.amount("wood"), price = city.building(buildingTypes::kOilWell)->getInt("wood");
    city.ask("build.upgrade", {{"uuid", mine}, {"gold", 0}});
    city.now += 60;
    city.ask("build.info");
    CHECK(city.level(buildingTypes::kOilWell) == 2);
    // The price was taken and the store credited, so the wood may not be below the difference of
    // the two.
    CHECK(city.amount("wood") >= before - price + 2800);
    CHECK(city.refused("build.collect", {{"uuid", city.uuid(buildingTypes::kDepot)}}) != "");
}

TEST_CASE("a bonus that begins or ends changes nothing of what a mine has made") {
    // Plain: two hours at 700, two at half of that, one at 700. Boosted: two hours at 1,400, two
    // at 1,050, one at 1,400, so the stench halves the base and leaves the boost whole. Both sums,
    // 2,800 and 6,300, stay below the 7,000 that the store holds.
    for (const auto& [isBoosted, made] : {std::pair(false, 1400 + 700 + 700), {true, 2800 + 2100 + 1400}}) {
        CAPTURE(isBoosted);
        City city;
        const std::string mine = city.uuid(buildingTypes::kOilWell);
        const int wood = city.ask("build.collect", {{"uuid", mine}})->getInt("wood");  // 700 an hour
        if (isBoosted) city.ask("building.addOutPut", {{"uuid", mine}});
        city.now += 7200;
        REQUIRE(city.realm.order(city.player, {"state", "500901", "7200"}, city.now).isDone);  // a missile's stench: half
        // Two hours with the stench and one after it, so that both its beginning and its end fall
        // between two collections.
        city.now += 3 * 3600;
        const int gain = city.ask("build.collect", {{"uuid", mine}})->getInt("wood") - wood;
        CHECK(gain <= made);
        CHECK(gain >= made - 3);  // a second for each change
    }

    City city;
    const std::string mine = city.uuid(buildingTypes::kOilWell);
    const int wood = city.ask("build.collect", {{"uuid", mine}})->getInt("wood");
    city.now += 7200;
    city.ask("building.addOutPut", {{"uuid", mine}});
    REQUIRE(city.pushes.size() > 0);  // by which clients reckon the same
    // The two hours at 700 are worth one hour at the doubled rate. The start is moved to an hour
    // ago, so that a client reckoning with 1,400 from there gets the same 1,400 as before the
    // boost.
    CHECK(seconds(*city.pushes[0].params->getArray("refreshBuildings")->getDictionary(0), "refreshTime") == city.now - 3600);
    CHECK(city.ask("build.collect", {{"uuid", mine}})->getInt("wood") == wood + 1400);
}

TEST_CASE("a second builder works while the rent lasts") {
    City city;
    city.makeRich();
    city.raise(buildingTypes::kHeadquarters, 12);
    city.raise(buildingTypes::kDepot, 9);
    city.raise(buildingTypes::kRadar, 9);
    CHECK(city.refused("build.upgrade", {{"uuid", city.uuid(buildingTypes::kDepot)}, {"gold", 0}}) == "");
    // The first builder is at work on the depot, and the second isn't rented yet. Its end stands
    // at second 1, long past.
    CHECK(city.refused("build.upgrade", {{"uuid", city.uuid(buildingTypes::kRadar)}, {"gold", 0}}) == "E100009");
    const std::string second = city.queue(0, 2)->getString("uuid");
    CHECK(seconds(*city.queue(0, 2), "endTime") == 1);

    const int gold = city.gold();
    // One second more than a unit of 172,800 s counts as two units: 500 gold, and an end four days
    // from now.
    auto reply = city.ask("queue.rent", {{"qUUID", second}, {"rentTime", 172801}});  // units are whole
    CHECK(city.gold() == gold - 500);
    CHECK(seconds(*reply->getDictionary("queue"), "endTime") == city.now + 2 * 172800);
    // The item adds one more unit to the running rent instead of starting it anew, which makes
    // three.
    reply = city.ask("item.use", {{"uuid", "item200102"}, {"num", 1}});
    CHECK(reply->getDictionary("itemEffectObj")->getInt("qid") == 2);
    const double end = seconds(*city.queue(0, 2), "endTime");
    CHECK(end == city.now + 3 * 172800);
    CHECK(city.refused("queue.rent", {{"qUUID", city.queue(0)->getString("uuid")}, {"rentTime", 172800}}) != "");

    // Ten seconds before the rent ends, both builders are free again: the first upgrade is long
    // done. The depot takes the first builder and the radar the second.
    city.now = end - 10;  // a job may outlast the rent
    city.ask("build.info");
    city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kDepot)}, {"gold", 0}});
    REQUIRE(city.ask("build.upgrade", {{"uuid", city.uuid(buildingTypes::kRadar)}, {"gold", 0}})->getInt("qid") == 2);
    city.now = end + 10;
    // The rent is over, but the radar's job still runs and comes to its end.
    CHECK(city.building(buildingTypes::kRadar)->getDouble("updateTime") > city.now * 1000);
    city.now += 86400;
    CHECK(city.level(buildingTypes::kRadar) == 10);
    CHECK(city.refused("build.upgrade", {{"uuid", city.uuid(buildingTypes::kDepot)}, {"gold", 0}}) == "");
    // With the rent gone and the depot at work on the first builder, there is nobody left for the
    // radar.
    CHECK(city.refused("build.upgrade", {{"uuid", city.uuid(buildingTypes::kRadar)}, {"gold", 0}}) == "E100009");
}

TEST_CASE("buildings change places, also at work, and go") {
    City city;
    city.makeRich();
    city.raise(buildingTypes::kHeadquarters, 3);
    const std::string well = city.uuid(buildingTypes::kOilWell);
    // Begun before the move, so that the exchange below happens with a job running on one of the
    // two buildings.
    city.ask("build.upgrade", {{"uuid", well}, {"gold", 0}});
    const int gold = city.gold();
    // Both sites are taken, so the buildings swap: the well goes from 32 to 33 and the farm from
    // 33 to 32. Without a permit this costs 150 gold.
    auto reply = city.ask("build.move", {{"pos1", 32}, {"pos2", 33}, {"gold", 150}});
    CHECK(reply->getInt("remainGold") == gold - 150);
    CHECK(city.building(buildingTypes::kOilWell)->getInt("pos") == 33);
    CHECK(city.building(buildingTypes::kFarm)->getInt("pos") == 32);
    city.now += 60;
    // The job follows its building, not its site: the well rises, and the farm that now stands on
    // 32 stays at level 1.
    CHECK(city.level(buildingTypes::kOilWell) == 2);
    CHECK(city.level(buildingTypes::kFarm) == 1);
    CHECK(city.refused("build.move", {{"pos1", 33}, {"pos2", 0}, {"gold", 150}}) == "102196");   // the headquarters' ground
    CHECK(city.refused("build.move", {{"pos1", 33}, {"pos2", 37}, {"gold", 150}}) == "102196");  // not opened yet

    CHECK(city.refused("build.destroy", {{"uuid", city.uuid(buildingTypes::kHeadquarters)}}) != "");
    reply = city.ask("build.destroy", {{"uuid", well}});
    CHECK_FALSE(reply->has("itemObj"));
    // While it is being torn down, the well stays in the list, marked with opType 2. It goes when
    // the time in the reply is reached.
    CHECK(city.building(buildingTypes::kOilWell)->getInt("opType") == 2);
    city.now = seconds(*reply, "updateTime");
    CHECK(city.building(buildingTypes::kOilWell)->count() == 0);
}

TEST_CASE("land opens") {
    City city;
    city.makeRich();
    CHECK(city.refused("tile.open", {{"pos", 9992}, {"gold", 0}}) == "102196");
    city.raise(buildingTypes::kHeadquarters, 7);
    // Site 37 lies on the tile 9992, so nothing can be built there until that is opened. The very
    // same request is accepted further down.
    CHECK(city.refused("build.create", {{"itemId", buildingTypes::kOilWell}, {"pos", 37}, {"gold", 0}}) == "102196");
    const int wood = city.amount("wood");
    // The price is read from the configuration rather than written here, so the test holds when
    // the table changes.
    CHECK(city.ask("tile.open", {{"pos", 9992}, {"gold", 0}})->getInt("wood") == wood - server::configRecord("9992")->getInt("wood"));
    CHECK(city.refused("tile.open", {{"pos", 9992}, {"gold", 0}}) == "102196");
    CHECK(city.init()->getDictionary("user")->getString("openedPos") == "9992");
    CHECK(city.refused("build.create", {{"itemId", buildingTypes::kOilWell}, {"pos", 37}, {"gold", 0}}) == "");
    CHECK(city.refused("build.create", {{"itemId", buildingTypes::kFarm}, {"pos", 37}, {"gold", 1}}) == "102196");  // taken
}

TEST_CASE("research, soldiers, the wounded") {
    City city;
    city.makeRich();
    CHECK(city.refused("science.research", {{"itemId", 700100}, {"gold", 0}}) == "102196");
    city.raise(buildingTypes::kHeadquarters, 12);
    city.raise(buildingTypes::kDepot, 12);
    // Gold 1 puts the institute up at once, so the research can follow without moving the clock.
    REQUIRE(city.ask("build.create", {{"itemId", buildingTypes::kInstitute}, {"pos", 6}, {"gold", 1}})->getInt("level") == 1);
    auto reply = city.ask("science.research", {{"itemId", 700100}, {"gold", 0}});
    const CCSafeObject<Dictionary> queue = reply->getDictionary("queue");
    REQUIRE(queue);
    CHECK(queue->getDictionary("itemObj")->getInt("itemId") == 700100);
    // An institute can't be raised while research runs in it.
    CHECK(city.refused("build.upgrade", {{"uuid", city.uuid(buildingTypes::kInstitute)}, {"gold", 0}}) == "102152");
    city.now = seconds(*queue, "updateTime");
    // Research doesn't come into effect by time alone in this flow: the client asks for it with
    // the queue's uuid, and the new level and its bonus are checked after that.
    reply = city.ask("science.upgrade", {{"itemId", 700100}, {"uuid", queue->getString("uuid")}});
    CHECK(reply->getInt("level") == 1);
    CHECK(reply->getInt("para2") == 2);
    CHECK(city.init()->getDictionary("effect")->getInt("53") == 2);

    REQUIRE(city.ask("build.create", {{"itemId", buildingTypes::kInfantryBarracks}, {"pos", 10}, {"gold", 1}})->getInt("level") == 1);
    // At level 1 the barracks train 20 at a time, so 21 is one too many.
    CHECK(city.refused("army.add", {{"id", "107000"}, {"num", 21}}) == "batch_too_large");
    CHECK(city.refused("army.add", {{"id", "107001"}, {"num", 1}}) == "102196");
    reply = city.ask("army.add", {{"id", "107000"}, {"num", 20}});
    REQUIRE(reply->has("queue"));
    const std::string training = reply->getDictionary("queue")->getString("uuid");
    // 20 soldiers at 8 s each are 160 s.
    CHECK(seconds(*reply, "finish") == city.now + 160);
    CHECK(city.refused("army.complete", {{"id", "107000"}, {"uuid", training}}) != "");
    city.now += 86400;  // they wait
    // The 50 there were and the 20 trained make 70. Completing the same training again gives the
    // same 70 and adds nobody.
    CHECK(city.ask("army.complete", {{"id", "107000"}, {"uuid", training}})->getInt("free") == 70);
    CHECK(city.ask("army.complete", {{"id", "107000"}, {"uuid", training}})->getInt("free") == 70);

    city.player.section("_wounded").set("107000", 10);
    // One more than there are wounded is refused. Of the ten, eight are then healed, which makes
    // 78 soldiers, and the remaining two are what "dead" counts.
    CHECK(city.refused("hospital.cure", {{"107000", 11}}) != "");
    reply = city.ask("hospital.cure", {{"107000", 8}, {"isBuyRes", 0}});
    REQUIRE(reply->has("queue"));
    city.now = seconds(*reply, "finish");
    reply = city.ask("hospital.cure.done", {{"uuid", reply->getDictionary("queue")->getString("uuid")}});
    CHECK(reply->getArray("army")->getDictionary(0)->getInt("free") == 78);
    CHECK(reply->getArray("hospital")->getDictionary(0)->getInt("dead") == 2);
}

TEST_CASE("a burning city loses defence, and keeps what is left") {
    City city;
    city.player.section("world").set("cityDefValue", 5000);
    city.player.section("world").set("gridType", 2);  // 600 an hour
    std::vector<server::Message> pushes;
    server::injure(city.player, 0, 1800, city.now, pushes);
    REQUIRE(pushes.size() == 1);
    const auto defence = [&] { return city.init()->getDictionary("world")->getInt("cityDefValue"); };
    // 18 readings, 100.4 s apart, cover the 1,800 s of the fire. Each step is worth about 16.7
    // points: if the fraction were dropped at every reading, 288 would be lost instead of 300.
    for (int i = 0; i < 18; ++i) {
        city.now += 100.4;
        defence();
    }
    CHECK(defence() == 4700);
    // An hour after the fire nothing more is lost, and what was lost doesn't come back by itself.
    city.now += 3600;
    CHECK(defence() == 4700);
    // There is no fire left to put out, so there is nothing to sell.
    CHECK(city.refused("buy.citydef") != "");
    CHECK(city.refused("world.user.rcd") != "");  // above what the wall holds

    // Below the 1,000 that this wall holds, a repair adds 100. A second one right away is refused,
    // and the one after 1,801 s stops at 1,000 instead of 1,050.
    city.player.section("world").set("cityDefValue", 850);
    CHECK(city.ask("world.user.rcd")->getInt("cityDefValue") == 950);
    CHECK(city.refused("world.user.rcd") != "");
    city.now += 1801;
    CHECK(city.ask("world.user.rcd")->getInt("cityDefValue") == 1000);
}

// The tables and the rules together: with enough of everything, each building can be built and raised to the end.
TEST_CASE("every building reaches its highest level") {
    City city;
    std::map<int, std::vector<int>> grounds;
    for (auto& [id, entry] : *server::configGroup("position")) {
        // Kept in a variable of its own, because the pieces that splitText hands out are views
        // into it.
        const std::string types = static_cast<Dictionary*>(entry)->getString("building");
        for (std::string_view type : splitText(types, ";"))
            if (toInt(type)) grounds[toInt(type)].push_back(static_cast<Dictionary*>(entry)->getInt("position"));
    }
    // An empty table would let the loops below pass without building anything.
    REQUIRE(grounds.size() > 20);
    // Goes round until a whole pass builds and raises nothing. Requirements between buildings need
    // no order here: what is refused in one pass is tried again in the next. Levels are limited,
    // so it comes to an end.
    for (bool moved = true; moved;) {
        moved = false;
        city.makeRich();
        // Refusals are ignored on purpose: a tile opens in the first pass in which the
        // headquarters are high enough.
        for (const char* tile : {"9995", "9992", "9996", "9993", "9994"}) city.ask("tile.open", {{"pos", tile}, {"gold", 0}});
        for (auto& [type, positions] : grounds) {
            if (city.building(type)->count() == 0) {
                for (int pos : positions)
                    if (city.refused("build.create", {{"itemId", type}, {"pos", pos}, {"gold", 1}}).empty()) {
                        moved = true;
                        break;
                    }
            } else {
                // Gold 1 finishes each level at once, so the clock stands still throughout. Of a
                // type with several buildings, the first in the list is raised.
                moved |= city.refused("build.upgrade", {{"uuid", city.uuid(type)}, {"gold", 1}}).empty();
            }
        }
    }
    for (auto& [type, positions] : grounds) {
        INFO(type);
        CHECK(city.level(type) == (type == buildingTypes::kMissileSilo ? 10 : 30));
    }
    CHECK(city.player.section("user").getInt("level") > 20);
    CHECK(city.init()->getDictionary("playerInfo")->getInt("buildingPower") > 1000000);
}

// Somebody who sends anything, in any order: nothing is given away, nothing falls below zero.
TEST_CASE("odd requests") {
    City city;
    // A fixed seed, so the generator hands out the same numbers at every run and a failure can be
    // looked into.
    std::mt19937 random(7);
    const auto pick = [&](auto& list) { return list[random() % std::size(list)]; };
    const char* const names[] = {"build.create",       "build.upgrade",    "build.destroy",   "build.move",     "build.collect",
                                 "building.addOutPut", "tile.open",        "queue.ccd",       "queue.ccd.m",    "queue.finish",
                                 "queue.cancel",       "queue.rent",       "item.use",        "item.buy",       "item.buyAndUse",
                                 "science.research",   "science.directly", "science.upgrade", "army.add",       "army.cd",
                                 "army.complete",      "army.fire",        "fort.build",      "hospital.cure",  "hospital.cd",
                                 "hospital.cure.done", "hospital.fire",    "buy.citydef",     "world.user.rcd", "user.lv",
                                 "login.init"};
    const char* const numbers[] = {
        "0", "1", "2", "3", "5", "17", "32", "33", "100", "-1", "-2147483648", "2147483647", "99999999999999", "", "x", "1e300", "nan"};
    const char* const things[] = {"400000", "403000", "413000", "415000", "423000", "700100", "710100", "107000", "108000", "200200",
                                  "200300", "200032", "200048", "200101", "200102", "200374", "200401", "200402", "200501", "9995"};
    // Some are nonsense, some name items, and the queues' own are added below, so that a share of
    // the requests hits something real.
    std::vector<std::string> uuids = {"", "x", "item200200", "item200300", "item200102", "item200374", "item200401", "building1"};
    Array* queues = city.init()->getArray("queue");
    for (size_t i = 0; i < queues->count(); ++i) uuids.push_back(queues->getDictionary(i)->getString("uuid"));
    city.player.section("_wounded").set("107000", 30);
    int accepted = 0;
    for (int i = 0; i < 20000; ++i) {
        if (i % 4000 == 0) city.makeRich();
        // Half of each 4,000 rounds is played with plenty of gold and half with little, so that
        // both paying and falling short come up.
        if (i % 4000 == 2000) city.player.section("user").set("gold", 300);
        // Forty more uuids every 500 rounds, as buildings come and go and old uuids lose their
        // buildings. The headquarters can't be torn down, so the list isn't empty and the
        // remainder is defined.
        for (int k = 0; k < 40 && i % 500 == 0; ++k) {
            Array* buildings = city.ask("build.info")->getArray("building");
            uuids.push_back(buildings->getDictionary(random() % buildings->count())->getString("uuid"));
        }
        const int gold = city.gold();
        const std::string item = pick(things), list = item + ";" + pick(numbers) + "|" + pick(things) + ";" + pick(numbers);
        const std::string uuid = pick(uuids), other = pick(uuids);
        const std::string error = city.refused(pick(names),
                                               {{"uuid", uuid},
                                                {"qUUID", uuid},
                                                {"itemUUID", other},
                                                {"goods", other},
                                                {"itemId", item},
                                                {"id", item},
                                                {"itemIDs", list},
                                                {"pos", pick(numbers)},
                                                {"pos1", pick(numbers)},
                                                {"pos2", pick(numbers)},
                                                {"gold", pick(numbers)},
                                                {"isGold", pick(numbers)},
                                                {"num", pick(numbers)},
                                                {"count", pick(numbers)},
                                                {"rentTime", pick(numbers)},
                                                {"107000", pick(numbers)}});
        // Refused requests have already been checked in ask. The lines below are for the accepted
        // ones: no request may bring gold, and nothing may fall below zero.
        accepted += error.empty();
        REQUIRE(city.gold() <= gold);
        REQUIRE(city.gold() >= 0);
        for (const char* name : {"wood", "stone", "iron", "food"}) REQUIRE(city.amount(name) >= 0);
        for (auto& row : city.player.list("items")) REQUIRE(static_cast<Dictionary*>(row.get())->getInt("count") >= 0);
        // Up to 99 s a round, so jobs, boosts and rents run out between the requests.
        city.now += random() % 100;
        // Frees the dictionaries of this round, which would otherwise pile up over 20,000 rounds.
        // Nothing taken from the server may be kept across this line, which is why the uuids are
        // copied as strings.
        AutoreleasePool::current().drain();
    }
    // Shows that the rounds weren't refused nearly all, which would prove little.
    CHECK(accepted > 1000);
}

// The first hour as design.md wants it, played by somebody who looks at the city every eight seconds and knows no more than a client.
TEST_CASE("the first hour keeps its pace") {
    City city;
    // From a level of the headquarters to the seconds after the start at which it was first seen.
    std::map<int, double> reached;
    // Tries one step towards the next level of a type, and tells whether a request was accepted.
    // The lambda gets itself as self, because it has no name of its own to call.
    const auto raise = [&](int type, auto& self) -> bool {  // or what it waits for
        if (city.building(type)->count() == 0) {
            // Not built yet: tries each site whose list names the type, until the server accepts
            // one.
            for (auto& [id, entry] : *server::configGroup("position"))
                if (auto* ground = static_cast<Dictionary*>(entry);
                    ground->getString("building").find(std::to_string(type)) != std::string::npos)
                    if (city.refused("build.create", {{"itemId", type}, {"pos", ground->getInt("position")}, {"gold", 0}}).empty())
                        return true;
            return false;
        }
        const CCSafeObject<Dictionary> building = city.building(type);
        // Already at work, so there is nothing to do but wait.
        if (building->getDouble("updateTime") > 0) return false;
        const std::string needs = building->getString("building");
        // Needs are written as type;level, split by "|". The first one that isn't met is worked on
        // instead, which may lead to needs of its own: headquarters that wait for a depot raise
        // the depot in this step.
        for (std::string_view need : splitText(needs, "|"))
            if (const auto parts = splitText(need, ";"); parts.size() == 2 && city.level(toInt(parts[0])) < toInt(parts[1]))
                return self(toInt(parts[0]), self);
        // No gold is offered, so this fails while resources or builders are short, and a later
        // round tries again.
        return city.refused("build.upgrade", {{"uuid", building->getString("uuid")}, {"gold", 0}}).empty();
    };
    city.ask("item.use", {{"uuid", "item200102"}, {"num", 1}});  // the second builder, a gift
    for (; city.now < City::kStart + 3600; city.now += 8) {
        // Keeps the first time for each level, as try_emplace leaves an existing entry alone.
        reached.try_emplace(city.level(buildingTypes::kHeadquarters), city.now - City::kStart);
        // Takes the free finish for both builders as soon as it is offered. Before that the
        // request is refused, which costs nothing.
        for (int qid : {1, 2}) city.ask("queue.ccd", {{"qUUID", "queue0-" + std::to_string(qid)}, {"itemUUID", ""}, {"isGold", 0}});
        for (int type : {buildingTypes::kOilWell, buildingTypes::kFarm}) city.ask("build.collect", {{"uuid", city.uuid(type)}});
        // The headquarters go first and so have first call on builders and resources. The two
        // mines get what is left.
        raise(buildingTypes::kHeadquarters, raise);
        for (int type : {buildingTypes::kOilWell, buildingTypes::kFarm}) raise(type, raise);
        AutoreleasePool::current().drain();
    }
    CHECK(reached[2] < 60);
    // Asked before reading, because [] would add a missing level with 0 seconds.
    REQUIRE(reached.contains(5));
    CHECK(reached[5] > 360);
    CHECK(reached[5] < 1200);
    // The map is sorted by level, so its last entry is the highest one reached within the hour.
    CHECK(reached.rbegin()->first <= 7);
}
