// The horde's siege by its rules.
#include "server/alliance/alliance.h"
#include "server/mail/mail.h"
#include "server/troops/army.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

namespace {
struct Besieged : Kingdom {
    Player &anna = lord(300, 300, 15), &ben = lord(306, 300, 15), &cora = lord(300, 306, 15);
    server::Id alliance = foundWolves(anna);
    Besieged() {
        for (Player* member : {&ben, &cora}) server::joinAlliance(*member, alliance, 3);
        server::addUnits(anna, "107005", 20000);
        order(anna, "event 57003 start 10800");
    }
    std::string start(Player& lord) { return refusal(lord, "monster.siege.start", "{}"); }
    CCSafeObject<Dictionary> info(Player& lord) { return ask(lord, "monster.siege.activity.info"); }
    static long mailsTo(Player& lord, const std::string& text) {
        return std::ranges::count_if(server::mailsOf(lord.uid), [&](auto* mail) { return mail->contents.starts_with(text); });
    }
};
}

TEST_CASE("officers call the siege once; twenty waves come, nobody dies, and a city that fell twice is left alone") {
    Besieged game;
    CHECK(game.start(game.ben) == "133031");
    server::addUnits(game.ben, "107000", 50);
    const long long before = Kingdom::allSoldiers(game.ben);
    const auto started = game.ask(game.anna, "monster.siege.start");
    REQUIRE(server::siteAt({1, started->getInt("pointId")}));
    CHECK(server::siteAt({1, started->getInt("pointId")})->type == kRuinTile);
    CHECK(game.start(game.anna) == "siege_once");
    CHECK(game.heard(game.ben, "push.enemy.report").size() == 1);
    CHECK(game.ask(game.anna, "alliance.team.ls")->getArray("list")->count() == 3);

    game.pass(61);
    CHECK(game.info(game.anna)->getInt("round") == 1);
    game.pass(19 * 240 + 60);
    CHECK(game.info(game.anna)->getInt("round") == 20);
    CHECK(game.info(game.anna)->getInt("userState") == 1);
    CHECK(game.info(game.cora)->getInt("userState") == 2);  // she has nobody to hold her city
    CHECK(game.heard(game.cora, "push.enemy.report").size() < 8);
    CHECK(Kingdom::allSoldiers(game.ben) == before);
    CHECK(game.ben.section("_lost").count() == 0);
    CHECK(server::cityOf(game.cora).index != 0);

    const auto info = game.info(game.anna);
    CHECK((info->getInt("userRank") == 1 && info->getInt("allRank") == 1 && info->getInt("allKill") >= info->getInt("userKill")));
    game.pass(600);
    CHECK(Besieged::mailsTo(game.anna, "siege_goals_paid") == 1);
    CHECK(Besieged::mailsTo(game.anna, "siege_lord_paid") == 0);  // others may still outdo her
    game.pass(7200);                                              // the event ends
    CHECK(Besieged::mailsTo(game.anna, "siege_goals_paid") == 1);
    CHECK(Besieged::mailsTo(game.anna, "siege_lord_paid") == 1);
    CHECK(Besieged::mailsTo(game.cora, "siege_alliance_paid") == 1);
    const auto past = game.ask(game.anna, "ms.get.top.info")->getArray("list");
    REQUIRE(past->count() == 1);
    const Dictionary& best = *past->getDictionary(0)->getArray("roundList")->getDictionary(0);
    CHECK((best.getString("abbr") == "IRW" && best.getInt("score") == info->getInt("allKill")));
}

TEST_CASE("the hordes gather where the alliance lives, beside its leader or, while he is a guest elsewhere, beside who calls them") {
    Besieged game;
    game.order(game.ben, "alliance rank 4");
    game.order(game.anna, "place 300 300 " + game.anna.name() + " 2");
    CHECK(game.start(game.anna) == "siege_abroad");
    const auto started = game.ask(game.ben, "monster.siege.start");
    CHECK(server::siteAt({1, started->getInt("pointId")})->type == kRuinTile);
    CHECK(game.info(game.ben)->getArray("monsterInfo")->getDictionary(0)->getInt("count") == 2);
}

TEST_CASE("who reinforces an ally fights there, and the kills are his") {
    Besieged game;
    game.arrive(game.send(game.anna, 306, 300, 500, R"("type": 7)"));
    server::addUnits(game.anna, "107005", -20000);
    game.ask(game.anna, "monster.siege.start");
    game.pass(8 * 240);
    CHECK(game.info(game.anna)->getInt("userKill") > 0);
    CHECK(server::marchesOf(game.anna.uid).size() == 1);  // they stay
}

TEST_CASE("an event that ends early pays a siege that is under way; without enough time left there is none") {
    Besieged game;
    game.ask(game.anna, "monster.siege.start");
    game.pass(300);
    game.order(game.anna, "event 57003 end");
    CHECK(Besieged::mailsTo(game.anna, "siege_lord_paid") == 1);
    game.pass(3600);
    CHECK(game.info(game.anna)->getDouble("siegeST") == 0);
    game.order(game.anna, "event 57003 start 5000");
    CHECK(game.start(game.anna) == "siege_too_late");
}

TEST_CASE("who changes his alliance isn't besieged, ranked or paid a second time with the next") {
    Besieged game;
    server::addUnits(game.ben, "107005", 20000);
    Kingdom::Player& eve = game.lord(330, 300, 15);
    server::addUnits(eve, "107005", 20000);
    const server::Id owls = server::foundAlliance(eve, "Night Owls", "OWL");
    game.ask(game.anna, "monster.siege.start");
    game.pass(500);
    const int kills = game.info(game.ben)->getInt("userKill");
    REQUIRE(kills > 0);

    server::leaveAlliance(game.ben);
    server::joinAlliance(game.ben, owls);
    game.ask(eve, "monster.siege.start");
    game.arrive(game.send(game.ben, 330, 300, 500, R"("type": 7)"));
    game.pass(500);
    CHECK(game.info(game.ben)->getInt("userKill") == 0);
    CHECK(game.info(game.ben)->getInt("userRank") == 0);
    game.order(game.anna, "event 57003 end");
    CHECK(Besieged::mailsTo(game.ben, "siege_lord_paid") == 1);
    CHECK(Besieged::mailsTo(game.ben, "siege_alliance_paid") == 1);
    const auto ranks = game.ask(game.ben, "ms.get.user.top.info")->getArray("list")->getDictionary(0)->getArray("roundList");
    CHECK(std::ranges::count_if(server::rows(*ranks), [&](const Dictionary* row) { return row->getString("name") == game.ben.name(); }) ==
          1);
}

TEST_CASE("whoever was besieged alone and founds the next alliance is paid for his siege, and has no other") {
    Besieged game;
    Kingdom::Player& eve = game.lord(330, 300, 15);
    server::addUnits(eve, "107005", 20000);
    for (const char* answer : {"", "siege_once"}) {
        server::foundAlliance(eve, "Night Owls", "OWL");
        CHECK(game.start(eve) == answer);
        game.pass(500);
        REQUIRE(game.refusal(eve, "al.dismiss", "{}") == "");
    }
    game.pass(3 * 3600);
    CHECK(Besieged::mailsTo(eve, "siege_lord_paid") == 1);
    CHECK(Besieged::mailsTo(eve, "siege_alliance_paid") == 0);  // it is no more
}
