// The rules of an alliance's territory, on the server's land.
#include "server/alliancewar/territory.h"
#include "server/alliance/alliance.h"
#include "server/allianceservices/allianceservices.h"
#include "server/city/defence.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

namespace {

struct Wolves : Kingdom {
    Player &anna = lord(300, 300, 15), &ben = lord(306, 300, 15), &rex = lord(340, 300, 15);
    server::Id alliance = foundWolves(anna);
    Wolves() {
        for (const server::Site* site : server::sitesAround({server::kFirstKingdom, tileAt(300, 300)}, 30))
            if (site->type != kCityTile) server::removeSite(site->place);
        server::joinAlliance(ben, alliance);
        realm->advance(now);
    }
    std::string uid(const std::string& id) const { return alliance + "/" + id; }
    std::string place(Player& officer, const std::string& id, int x, int y) {
        return refusal(officer, "territory.create", fmt::format(R"({{"point": {}, "uid": "{}"}})", tileAt(x, y), uid(id)));
    }
    std::string give(Player& giver, const char* request, int count, const std::string& tower = "") {
        return refusal(
            giver, request, fmt::format(R"({{"itemId": "{}", "count": {}, "towerId": "{}"}})", itemIds::kBuildingStone, count, tower));
    }
    CCSafeObject<Dictionary> building(Player& asker, const std::string& id) {
        const auto reply = ask(asker, "territory.check");
        for (Dictionary* entry : server::rows(*reply->getArray("territory")))
            if (entry->getString("tItemId") == id) return entry;
        return nullptr;
    }
    int stones(Player& asker) { return ask(asker, "territory.check")->getArray("warehouseItemList")->getDictionary(0)->getInt("count"); }
    worldGrid::Tile put(const std::string& order) {
        const std::string answer = this->order(anna, "territory " + order);
        const auto words = splitText(answer, " ");
        return {toInt(words[0]), toInt(words[1])};
    }
};
}

TEST_CASE("stones go to the stock and on to a building, which is unlocked, placed, built by troops and tells all") {
    Wolves game;
    game.put("6001 3 1");
    server::addItem(game.ben, itemIds::kBuildingStone, 60);
    const int contribution = server::contributionOf(game.ben);
    CHECK(game.give(game.ben, "al.item.donate", 61) != "");
    CHECK(game.give(game.ben, "al.item.donate", -5) != "");
    CHECK(game.give(game.ben, "al.item.donate", 57) == "");
    CHECK(server::contributionOf(game.ben) == contribution + 570);
    CHECK(server::itemCount(game.ben, itemIds::kBuildingStone) == 3);
    CHECK(game.give(game.ben, "territory.tower.item.add", 50, "6002") == "115286");
    CHECK(game.give(game.anna, "territory.tower.item.add", 51, "6002") != "");
    CHECK(!game.building(game.anna, "6002"));
    CHECK(game.give(game.anna, "territory.tower.item.add", 50, "6002") == "");
    CHECK(game.stones(game.ben) == 7);
    REQUIRE(game.building(game.ben, "6002"));

    CHECK(game.place(game.anna, "6002", 280, 300) != "");  // it costs food and fuel
    for (int resource : {Reward::kFood, Reward::kWood}) server::addAmount(game.anna, resource, 20000);
    CHECK(game.place(game.ben, "6002", 280, 300) == "115286");
    CHECK(game.place(game.anna, "6002", 300, 300) != "");
    CHECK(game.place(game.anna, "6002", 280, 300) == "");
    CHECK(game.place(game.anna, "6002", 276, 296) != "");
    CHECK(game.building(game.ben, "6002")->getInt("stat") == 1);
    game.arrive(game.send(game.ben, 280, 300, 2500));
    CHECK(game.building(game.ben, "6002")->getInt("stat") == 0);
    game.pass(1000);
    CHECK(game.building(game.ben, "6002")->getInt("curDef") == doctest::Approx(2501).epsilon(0.01));
    game.pass(1001);
    CHECK(game.building(game.ben, "6002")->getInt("stat") == 2);
    CHECK(game.building(game.ben, "6002")->getInt("level") == 1);
    CHECK(server::effect(game.ben, 801) == server::effect(game.rex, 801) + 2);  // of the main building and the tower

    CHECK(game.refusal(game.anna, "territory.cancel", fmt::format(R"({{"point": {}}})", tileAt(280, 300))) == "");
    CHECK(game.stones(game.ben) == 7 + 25);
    CHECK(game.building(game.ben, "6002")->getInt("pointId") == 0);
    CHECK(game.building(game.ben, "6002")->getDouble("cdTime") == doctest::Approx(game.now + 3600).epsilon(1e-6));
    CHECK(game.place(game.anna, "6002", 280, 300) == "115448");
    game.pass(3600);
    CHECK(server::marchesOf(game.ben.uid).empty());
}

TEST_CASE("large armies build and tear down to the end, though the clock's rounding may leave less than a moment's work") {
    for (int soldiers : {14000, 15000, 17000, 21000, 27000}) {
        CAPTURE(soldiers);
        Wolves game;
        Kingdom::Player& cleo = game.lord(312, 300, 30);
        server::joinAlliance(cleo, game.alliance);
        const auto [x, y] = game.put("6001 1 0");
        game.put("6002 3 1");
        game.arrive(game.send(cleo, x, y, soldiers));
        game.arrive(game.order(game.anna, fmt::format("territory attack 6002 {}", soldiers)));
        REQUIRE(game.realm->advance(game.now += 1000, 5));  // seconds of work; else it would never end
        CHECK(game.building(cleo, "6001")->getInt("stat") == 2);
        CHECK(game.building(cleo, "6002")->getInt("pointId") == 0);
    }
}

TEST_CASE("an enemy takes a building, plunders the stock, is driven out, or tears it down") {
    Wolves game;
    const auto [x, y] = game.put("6001 3 1");
    game.order(game.anna, "territory stones 300");
    game.arrive(game.send(game.rex, x, y, 4000));
    CHECK(game.building(game.anna, "6001")->getInt("stat") == 6);
    CHECK(game.building(game.anna, "6001")->getInt("effectStatus") == 1);
    CHECK(game.ask(game.anna, "alliance.team.ls")->getArray("list")->count() == 1);
    CHECK(game.refusal(game.anna, "territory.cancel", fmt::format(R"({{"point": {}}})", tileAt(x, y))) == "territory_contested");
    game.pass(601);
    CHECK(server::itemCount(game.rex, itemIds::kBuildingStone) == 15);
    CHECK(game.stones(game.anna) == 285);

    SUBCASE("driven out") {
        game.arrive(game.send(game.ben, x, y, 5000));
        CHECK(game.building(game.anna, "6001")->getInt("stat") == 5);
        game.pass(2000);
        CHECK(game.building(game.anna, "6001")->getInt("stat") == 2);
    }
    SUBCASE("left alone") {
        game.pass(2000);
        CHECK(game.building(game.anna, "6001")->getInt("pointId") == 0);
        CHECK(game.heard(game.anna, "push.territory.status.update").size() > 0);
        for (const Kingdom::Player* member : {&game.anna, &game.ben}) {
            const auto letters = server::mailsOf(member->uid);
            CHECK(std::vector{letters.end()[-2]->title, letters.back()->title} == std::vector<std::string>{"105757", "105759"});
            CHECK(letters.back()->contents == server::mailText("115467", {"6001", game.rex.name(), std::to_string(x), std::to_string(y)}));
        }
        CHECK(server::mailsOf(game.rex.uid).back()->title == "territory_razed");
        game.pass(86400);
        CHECK(server::marchesOf(game.rex.uid).empty());
    }
}

TEST_CASE("the main building rises once all is there; its land is the alliance's, and burns others' cities") {
    Wolves game;
    const auto [x, y] = game.put("6001 3 2");
    const server::Place own{server::kFirstKingdom, tileAt(x + 3, y + 3)};
    CHECK(server::isInOwnTerritory(game.ben, own));
    CHECK(!server::isInOwnTerritory(game.rex, own));
    CHECK(server::territoryGathering(game.ben, own) == 10);
    CHECK(server::effect(game.ben, 65) == server::effect(game.rex, 65));
    game.order(game.ben, fmt::format("spawn field 1 {} {}", x + 3, y + 3));
    const server::Id gatherer = game.send(game.ben, x + 3, y + 3, 100);
    game.arrive(gatherer);
    const double speed = server::findMarch(gatherer)->stay.speed;
    game.put("6001 3 3");
    game.pass(1);
    CHECK(server::findMarch(gatherer)->stay.speed > speed);
    game.order(game.rex, fmt::format("place {} {}", x + 5, y + 5));
    CHECK(server::fasterFire(game.rex) == 0);  // without an alliance there is none
    server::foundAlliance(game.rex, "Night Owls", "OWL");
    CHECK(server::fasterFire(game.rex) == 20);
    CHECK(server::fasterFire(game.ben) == 0);
}

TEST_CASE("a city that burns down sooner on an enemy's new land is gone for the scouts on their way") {
    Wolves game;
    const auto [x, y] = game.put("6001 1 0");
    server::foundAlliance(game.rex, "Night Owls", "OWL");
    game.order(game.rex, fmt::format("place {} {}", x + 5, y + 5));
    game.rex.section("world").set("cityDefValue", 60);  // six minutes, or five there
    std::vector<server::Message> pushes;
    server::injure(game.rex, 0, 1800, game.now, pushes);
    game.pass(310);
    server::addAmount(game.anna, int(Reward::kFood), 50000);
    const server::Id scouts = game.send(game.anna, x + 5, y + 5, 0, R"("type": 1)");
    game.put("6001 3 1");
    game.arrive(scouts);
    CHECK(server::cityOf(game.rex).index == 0);
    CHECK(server::mailsOf(game.anna.uid).back()->title == "114006");
}

TEST_CASE("fields in the station's range are for members only, and a mine is shared") {
    Wolves game;
    game.put("6001 3 1");
    game.order(game.anna, "territory stones 300");
    const auto add = [&](int x, int y) {
        return game.refusal(game.anna, "alliance.build.resource", fmt::format(R"({{"point": {}, "buildType": 0}})", tileAt(x, y)));
    };
    CHECK(add(280, 280) == "115481");
    const auto [x, y] = game.put("16005 3 1");
    CHECK(add(x + 12, y) != "");
    CHECK(add(x + 2, y + 2) == "");
    CHECK(add(x + 3, y + 2) == "115478");
    CHECK(game.stones(game.anna) == 280);
    server::addUnits(game.rex, "107000", 100);
    CHECK(game.refusal(game.rex, "world.march", Kingdom::marchTo(x + 2, y + 2, 100)) == "115482");
    game.send(game.ben, x + 2, y + 2, 100);
    game.pass(20000);
    server::removeSite({server::kFirstKingdom, tileAt(x + 2, y + 2)});  // gathered to the last
    CHECK(add(x + 2, y + 2) == "");
    CHECK(game.refusal(game.anna, "territory.fort.cancel", fmt::format(R"({{"point": {}}})", tileAt(x, y))) == "");
    game.send(game.rex, x + 2, y + 2, 100);  // anybody's, now that the station is gone

    const auto mine = game.put("mine 0");
    server::addUnits(game.rex, "107000", 100);
    CHECK(game.refusal(game.rex, "world.march", Kingdom::marchTo(mine.x, mine.y, 100)) == "135010");
    const server::Id one = game.send(game.anna, mine.x, mine.y, 500), two = game.send(game.ben, mine.x, mine.y, 500);
    game.pass(300);
    REQUIRE(server::findMarch(one));
    REQUIRE(server::findMarch(two));
    CHECK(server::findMarch(one)->state == kMarchStaying);
    CHECK(server::findMarch(two)->state == kMarchStaying);
    const auto own = game.ask(game.ben, "world.user.march");
    CHECK(own->getArray("m")->getDictionary(0)->getInt("territoryStat") == 6);  // else it isn't in the list of marches
    const double before = server::amountOf(game.anna, Reward::kWood);
    CHECK(game.refusal(game.anna, "territory.resource.cancel", fmt::format(R"({{"point": {}}})", tileAt(mine.x, mine.y))) == "");
    CHECK(game.ask(game.ben, "al.event")->getArray("event")->getDictionary(0)->getInt("t") == kTerritoryGivenUp);
    game.pass(3600);
    CHECK(server::amountOf(game.anna, Reward::kWood) > before);
    const auto mails = server::mailsOf(game.anna.uid);
    const auto report = std::ranges::find(mails, mailType::gathering, &server::StoredMail::type);
    REQUIRE(report != mails.end());
    CHECK((*report)->title == "-1,0");  // of a mine, not of a field

    const auto other = game.put("mine 0");
    const server::Id three = game.send(game.ben, other.x, other.y, 500);
    game.pass(300);
    REQUIRE(server::findMarch(three)->state == kMarchStaying);
    server::leaveAlliance(game.ben);
    CHECK(server::findMarch(three)->state == kMarchReturning);
}

TEST_CASE("who is out on his way to the alliance's building turns round; who holds one as an enemy guards it once he is in") {
    Wolves game;
    const auto [x, y] = game.put("6001 3 1");
    const auto state = [&] { return game.building(game.anna, "6001")->getInt("stat"); };
    game.arrive(game.send(game.anna, x, y, 600));
    const server::Id late = game.send(game.ben, x, y, 900);
    server::leaveAlliance(game.ben);
    game.pass(3600);
    CHECK(!server::findMarch(late));
    CHECK(state() == 2);
    CHECK(Kingdom::allSoldiers(game.anna) == server::sizeOf(server::soldiersAtHome(game.anna)) + 600);

    game.arrive(game.send(game.ben, x, y, 5000));
    REQUIRE(state() == 6);
    game.pass(60);  // the beaten are home
    const server::Id raid = game.send(game.anna, 306, 300, 400);
    game.pass(10);
    server::joinAlliance(game.ben, game.alliance);
    CHECK(state() != 6);
    const auto soldiers = [&] { return Kingdom::allSoldiers(game.anna) + Kingdom::allSoldiers(game.ben); };
    const long long before = soldiers();
    game.arrive(raid);
    CHECK(server::findMarch(raid)->state == kMarchReturning);
    CHECK(soldiers() == before);
    game.pass(86400);
    CHECK(state() == 2);

    server::leaveAlliance(game.ben);
    game.pass(3600);
    server::joinAlliance(game.ben, game.alliance);
    game.order(game.ben, "science 731000 1");
    for (const int soldiers : {300, 400}) game.arrive(game.send(game.ben, x, y, soldiers));
    for (const server::March* march : server::marchesOf(game.ben.uid)) REQUIRE(march->state == kMarchStaying);
    const server::Id last = server::mailsOf(game.anna.uid).back()->uid;
    server::leaveAlliance(game.ben);
    CHECK(server::mailsOf(game.anna.uid).back()->uid == last);  // nobody has attacked
}

TEST_CASE("who comes first, also with one soldier, keeps his place in a tower, and sends others home from the hall; they don't") {
    Wolves game;
    Kingdom::Player& guest = game.lord(312, 306);
    server::joinAlliance(guest, game.alliance);
    const auto hall = game.put("6001 3 1"), tower = game.put("6002 3 1");
    game.arrive(game.send(game.ben, tower.x, tower.y, 1));
    CHECK(game.refusal(game.anna, "world.march", Kingdom::marchTo(tower.x, tower.y, 500)) == "115403");
    game.arrive(game.send(guest, hall.x, hall.y, 1));
    const server::Id guards = game.send(game.anna, hall.x, hall.y, 500);
    game.arrive(guards);
    const std::string away = fmt::format(R"({{"uuid": "{}"}})", guards);
    CHECK(game.refusal(game.ben, "occupied.march.kick", away) == "march_no_right");
    CHECK(game.refusal(guest, "occupied.march.kick", away) == "");
    CHECK(server::findMarch(guards)->state == kMarchReturning);
}

TEST_CASE("who leaves takes his help back, and his allies theirs: on the way, in cities, at the throne and in their own fields") {
    Wolves game;
    game.put("6001 3 1");
    const auto [x, y] = game.put("16005 3 1");
    game.order(game.anna, "territory stones 300");
    REQUIRE(game.refusal(game.anna, "alliance.build.resource", fmt::format(R"({{"point": {}, "buildType": 0}})", tileAt(x + 2, y + 2))) ==
            "");
    game.order(game.anna, "throne open");
    constexpr const char* kAid = R"("type": 7)";
    const int middle = worldGrid::kMiddle;
    for (const char* who : {"field", "his aid", "his aid arrived", "aid for him", "throne"}) {
        INFO(who);
        const bool isForHim = std::string_view(who) == "aid for him", isThrone = std::string_view(who) == "throne";
        server::Id holder;
        if (isThrone) game.arrive(holder = game.send(game.anna, middle, middle, 400));
        const server::Id march = std::string_view(who) == "field" ? game.send(game.ben, x + 2, y + 2, 300)
                                 : isThrone                       ? game.send(game.ben, middle, middle, 500)
                                 : isForHim                       ? game.send(game.anna, 306, 300, 300, kAid)
                                                                  : game.send(game.ben, 300, 300, 300, kAid);
        if (std::string_view(who).ends_with("arrived") || std::string_view(who) == "field") game.arrive(march);
        server::leaveAlliance(game.ben);
        CHECK(server::findMarch(march)->state == kMarchReturning);
        if (isThrone) CHECK(server::findMarch(holder)->state == kMarchStaying);
        server::joinAlliance(game.ben, game.alliance);
        game.pass(1800);
    }
}

TEST_CASE("an officer names the alliance's buildings; one foreign among them, and none is renamed") {
    Wolves game;
    game.put("6001 3 1");
    const auto name = [&](Kingdom::Player& officer, const std::string& more = "") {
        return game.refusal(
            officer, "al.territoryname.set", fmt::format(R"({{"nameOne": "Den", "uidOne": "{}" {}}})", game.uid("6001"), more));
    };
    CHECK(name(game.ben) == "115286");
    CHECK(name(game.anna, R"(, "nameTwo": "Ours", "uidTwo": "others/6001")") != "");
    CHECK(!game.building(game.anna, "6001")->has("name"));
    CHECK(name(game.anna, fmt::format(R"(, "nameTwo": "Tower", "uidTwo": "{}/6002")", game.alliance)) == "");
    CHECK(game.building(game.anna, "6001")->getString("name") == "Den");
    game.put("6002 3 1");
    CHECK(game.building(game.anna, "6002")->getString("name") == "Tower");  // it was locked then
}

TEST_CASE("an empty tower falls to an army that is larger than its own garrison may be") {
    Wolves game;
    game.put("6002 3 1");
    game.arrive(game.order(game.anna, "territory attack 6002 60000"));
    CHECK(game.building(game.anna, "6002")->getInt("stat") == 6);
}

TEST_CASE("whoever holds another alliance's building raises no shield; its own guards do") {
    for (const char* id : {"6001", "16005"}) {
        CAPTURE(id);
        Wolves game;
        game.put("6001 3 1");
        const auto [x, y] = std::string_view(id) == "6001" ? game.put("6002 3 1") : game.put("16005 3 1");
        const auto whyNoShield = [&](Kingdom::Player& lord) {
            const std::string shield = server::addItem(lord, itemIds::kShield8h, 1)->getString("uuid");
            return game.refusal(lord, "item.use", fmt::format(R"({{"uuid": "{}", "num": 1}})", shield));
        };
        game.arrive(game.send(game.ben, x, y, 100));
        CHECK(whyNoShield(game.ben) == "");
        game.arrive(game.send(game.rex, x, y, 500));
        CHECK(whyNoShield(game.rex) == "101439");
    }
}

TEST_CASE("an attack that finds the building given up is told so") {
    Wolves game;
    const auto [x, y] = game.put("6002 3 1");
    const server::Id attack = game.send(game.rex, x, y, 500);
    REQUIRE(game.refusal(game.anna, "territory.cancel", fmt::format(R"({{"point": {}}})", tileAt(x, y))) == "");
    game.arrive(attack);
    CHECK(server::mailsOf(game.rex.uid).back()->contents == server::mailText("raid_building_gone", {std::to_string(x), std::to_string(y)}));
}
