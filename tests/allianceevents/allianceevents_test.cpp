// World bosses, the group purchase and the launch centre by their rules.
#include "server/alliance/alliance.h"
#include "server/mail/mail.h"
#include "server/payment/payment.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

namespace {
struct Allied : Kingdom {
    Player &anna = lord(300, 300, 16), &ben = lord(306, 300, 16);
    server::Id alliance = foundWolves(anna);
    Allied() { server::joinAlliance(ben, alliance); }
    static long mailsWith(Player& lord, const std::string& text) {
        return std::ranges::count_if(server::mailsOf(lord.uid),
                                     [&](auto* mail) { return (mail->contents + mail->reward).find(text) != std::string::npos; });
    }
    std::string toLaunchCentre(Player& lord) {
        server::addItem(lord, itemIds::kLaunchCentreTicket, 1);
        server::addItem(lord, itemIds::kRelocation, 1);
        return refusal(
            lord, "cross.world.mv", R"({"point": 0, "serverId": 3, "type": 5, "ticketUUid": "item200455", "itemUUid": "item200002"})");
    }
    std::string buy(Player& lord, const char* package, int order) {
        std::string why;
        realm->turn(now, [&] {
            const Dictionary* pack = server::findPackage(lord, package);
            const char* refused = server::whyNotSold(lord, pack);
            if (refused) {
                why = refused;
                return true;
            }
            server::credit(lord, *pack, fmt::format("order{}", order));
            return true;
        });
        return why;
    }
};
}

TEST_CASE("a boss in each zone: the way leads to the nearest, and an hour after its fall another stands there") {
    Allied game;
    CHECK(game.refusal(game.anna, "get.act.boss.point", "{}") == "boss_none");
    game.order(game.anna, "event 57004 start");
    const int first = game.ask(game.anna, "get.act.boss.point")->getInt("id");
    const server::Site boss = *server::siteAt({1, first});
    REQUIRE(boss.type == kBossTile);
    const auto [x, y] = boss.place.tile();
    CHECK(game.refusal(game.anna, "world.march", Kingdom::marchTo(x, y, 500)) != "");
    server::addUnits(game.anna, "107000", 500);
    CHECK(game.refusal(game.anna, "world.march", Kingdom::marchTo(x, y, 500)) == "rally_needed");

    game.realm->turn(game.now, [&] {
        server::editSite(boss.place)->troops = {{"107000", 5}};
        return true;
    });
    game.arrive(game.send(game.anna, x, y, 500, R"("type": 4, "wtIndex": 1)"));
    game.pass(3600);
    const server::Site* grown = server::siteAt(boss.place);  // within the hour, something small may
    CHECK((!grown || grown->type != kBossTile));
    REQUIRE(Allied::mailsWith(game.anna, "report_boss_dead") == 1);  // with her share
    CHECK(server::mailsOf(game.anna.uid).back()->holdsReward());
    game.pass(3700);
    const int next = game.ask(game.anna, "get.act.boss.point")->getInt("id");
    CHECK(server::siteAt({1, next})->type == kBossTile);
    game.order(game.anna, "event 57004 end");
    CHECK(game.refusal(game.anna, "get.act.boss.point", "{}") == "boss_none");
}

TEST_CASE("who has worn a boss down has his share, also when another comes for the last blow") {
    Allied game;
    game.order(game.anna, "event 57004 start");
    const server::Place place{1, game.ask(game.anna, "get.act.boss.point")->getInt("id")};
    const auto rally = [&](Kingdom::Player& leader, int left) {
        game.realm->turn(game.now, [&] {
            server::editSite(place)->troops = {{"107000", left}};
            return true;
        });
        game.arrive(game.send(leader, place.tile().x, place.tile().y, 500, R"("type": 4, "wtIndex": 1)"));
        game.pass(3600);
    };
    rally(game.ben, 50000);
    CHECK(Allied::mailsWith(game.ben, "report_boss_dead") == 0);
    rally(game.anna, 5);
    for (Kingdom::Player* each : {&game.anna, &game.ben}) CHECK(Allied::mailsWith(*each, "report_boss_dead") == 1);
}

TEST_CASE("shares: ten at most, both members see the grade, and each share brings its package") {
    Allied game;
    CHECK(game.buy(game.anna, "9151", 1) == "171828");
    game.order(game.anna, "event 57020 start");
    CHECK(game.buy(game.anna, "9151", 2) == "");
    CHECK(game.buy(game.ben, "9151", 3) == "");
    CHECK(game.heard(game.ben, "push.al.group.purchase").size() == 2);
    CHECK(game.buy(game.anna, "9151", 4) == "");
    CHECK(game.buy(game.anna, "9150", 5) == "171818");
    const auto info = game.ask(game.ben, "al.group.purchase.info");
    CHECK(info->getDictionary("self")->getInt("times") == 5);
    CHECK(info->getArray("m")->getDictionary(0)->getInt("times") == 10);

    game.realm->turn(game.now, [&] {  // a present was paid for, so it isn't refused
        for (const char* order : {"present", "another"})
            server::credit(game.ben, *server::findPackage(game.ben, "9151"), order, &game.anna);
        return true;
    });
    CHECK(game.ask(game.anna, "al.group.purchase.info")->getDictionary("self")->getInt("times") == 10);
    CHECK(Allied::mailsWith(game.anna, "group_purchase_late") == 1);

    server::leaveAlliance(game.ben);
    CHECK(game.ask(game.ben, "al.group.purchase.info")->getInt("s") == 5);
    CHECK(game.buy(game.ben, "9150", 6) == "171831");
    game.order(game.anna, "event 57020 end");
    CHECK(Allied::mailsWith(game.anna, "goods,208102,10") == 1);
    CHECK(Allied::mailsWith(game.ben, "goods,208102,5") == 1);
}

TEST_CASE("the launch centre: a guest holds its throne, wins at 300 points and is sent home") {
    Allied game;
    Kingdom::Player& weak = game.lord(320, 300, 5);
    game.order(game.ben, "office 216000");
    game.order(game.anna, "event 57026 start 259200");
    CHECK(game.toLaunchCentre(game.anna) == "march_no_visits");
    game.pass(86401);
    CHECK(game.toLaunchCentre(weak) == "launch_centre_too_weak");
    CHECK(game.toLaunchCentre(game.anna) == "");
    CHECK(game.ask(game.anna, "act.ls")->getArray("act")->getDictionary(0)->getDouble("st") == Kingdom::kStart + 2 * 86400);
    CHECK(game.ask(game.ben, "launch.center.info")->getArray("users")->count() == 1);
    game.pass(86400);
    game.arrive(game.send(game.anna, 600, 600, 200));
    game.pass(10 * 60);
    CHECK(game.ask(game.ben, "launch.center.info")->getArray("scoreInfo")->getDictionary(0)->getInt("score") == 10);
    game.pass(290 * 60);
    CHECK(game.anna.kingdom() == 1);
    CHECK(Allied::mailsWith(game.ben, "launch_centre_won") == 1);
    const auto offices = [&](Kingdom::Player& lord) {
        return std::pair(lord.section("user").getString("officer"), lord.section("user").getString("un_officer"));
    };
    CHECK(offices(game.anna) == std::pair<std::string, std::string>("", "222000"));
    CHECK(offices(game.ben) == std::pair<std::string, std::string>("216000", ""));
    CHECK(server::kingOf(server::kLaunchCentre) == game.anna.uid);
    CHECK(server::effect(game.anna, 820) == server::effect(game.ben, 820) + 5);
    game.pass(86400);
    CHECK(Allied::mailsWith(game.ben, "launch_centre_won") == 1);
}

TEST_CASE("the launch centre: when the alliance with the most points is dissolved, the next one wins") {
    Allied game;
    Kingdom::Player& zoe = game.lord(320, 300, 16);
    server::foundAlliance(zoe, "Lone Foxes", "LFX");
    game.order(game.anna, "event 57026 start 259200");
    game.pass(86401);
    for (Kingdom::Player* guest : {&zoe, &game.anna}) REQUIRE(game.toLaunchCentre(*guest) == "");
    game.pass(86400);
    game.arrive(game.send(zoe, 600, 600, 200));
    game.pass(20 * 60);
    REQUIRE(game.refusal(zoe, "al.dismiss", "{}") == "");
    game.arrive(game.send(game.anna, 600, 600, 2000));
    game.pass(5 * 60);
    game.order(game.anna, "event 57026 end");
    CHECK(Allied::mailsWith(game.ben, "launch_centre_won") == 1);
}
