// Jesters, exchanges, snowballs and the Halloween march by their rules.
#include "server/holidays/holidays.h"
#include "server/alliance/alliance.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "server/world/worldStore.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

namespace {
struct Holiday : Kingdom {
    Player& anna = lord(300, 300, 10);
    int jester() { return server::nearestJester(anna); }
    std::string visit(int index) { return refusal(anna, "world.march", fmt::format(R"({{"type": 11, "point": {}}})", index)); }
};
}

TEST_CASE("a visit to a jester brings tokens and no fight; the 21st of a day is refused") {
    Holiday game;
    CHECK(game.jester() == 0);
    game.order(game.anna, "event 57010 start 200000");
    const int index = game.jester();
    REQUIRE(index);
    CHECK(game.refusal(game.anna, "world.march", fmt::format(R"({{"point": {}, "soldiers": {{"107000": 1}}}})", index)) != "");
    CHECK(game.refusal(game.anna, "world.christmas.march.check", fmt::format(R"({{"point": {}, "cityType": 9}})", index)) == "");
    REQUIRE(game.visit(index) == "");
    game.pass(7200);
    const int tokens = server::itemCount(game.anna, itemIds::kJesterToken);
    CHECK((tokens >= 1 && tokens <= 3));
    CHECK(std::ranges::count(server::mailsOf(game.anna.uid), mailType::expedition, &server::StoredMail::type) == 1);
    CHECK(server::marchesOf(game.anna.uid).empty());
    CHECK(server::siteAt({1, index})->stock.at(0) == 99);
    game.realm->turn(game.now, [&] {
        game.anna.section("_holidayVisits").set("count", 20);
        return true;
    });
    CHECK(game.visit(index) == "holiday_visits_done");
    game.pass(86400);
    game.realm->turn(game.now, [&] {
        server::addStamina(game.anna, 100);
        return true;
    });
    CHECK(game.visit(index) == "");

    game.realm->turn(game.now, [&] {
        server::editSite({1, index})->stock[0] = 1;
        return true;
    });
    game.pass(7200);
    CHECK((!server::siteAt({1, index}) || !server::isEventMonster(server::siteAt({1, index})->subject)));
}

TEST_CASE("a holiday's prize for the most visits goes to all who are members at its end") {
    Holiday game;
    Kingdom::Player &ben = game.lord(306, 300, 10), &cleo = game.lord(320, 300, 10), &dora = game.lord(326, 300, 10);
    const server::Id wolves = foundWolves(game.anna);
    server::foundAlliance(dora, "Night Owls", "OWL");
    server::joinAlliance(ben, wolves);
    game.pass(1);
    game.order(game.anna, "event 57010 start 200000");
    for (Kingdom::Player* visitor : {&ben, &dora})
        REQUIRE(game.refusal(*visitor, "world.march", fmt::format(R"({{"type": 11, "point": {}}})", game.jester())) == "");
    game.pass(7200);
    REQUIRE(game.refusal(ben, "al.leave", "{}") == "");
    REQUIRE(game.refusal(dora, "al.dismiss", "{}") == "");  // who is no more wins nothing
    game.realm->turn(game.now, [&] {
        server::joinAlliance(cleo, wolves);
        return true;
    });
    game.order(game.anna, "event 57010 end");
    const auto isPaid = [](Kingdom::Player& lord) {
        return std::ranges::count(server::mailsOf(lord.uid), "holiday_most_visits|1", &server::StoredMail::contents) == 1;
    };
    CHECK((isPaid(game.anna) && isPaid(cleo) && !isPaid(ben) && !isPaid(dora)));
}

TEST_CASE("who looks for a present or a jester is shown one, also while world bosses are hunted") {
    Holiday game;
    const auto shown = [&](const char* asked) {
        return game.ask(game.anna, "get.act.boss.point", fmt::format(R"({{"event": "{}"}})", asked))->getInt("id");
    };
    game.order(game.anna, "event 57004 start 500000");
    game.order(game.anna, "event 57008 start 500000");
    CHECK(shown("57008") == game.jester());
    CHECK(shown("") != game.jester());
    game.order(game.anna, "event 57008 end");
    game.order(game.anna, "event 57010 start 500000");
    CHECK(shown("") == game.jester());
}

TEST_CASE("the exchange goes in order, pays a level once, and has a new list after midnight") {
    Holiday game;
    const auto trade = [&](int level) {
        return game.refusal(game.anna, "activity.exchange.reward", fmt::format(R"({{"type": 5, "level": {}}})", level));
    };
    server::addItem(game.anna, itemIds::kJesterToken, 10);
    CHECK(trade(1) == "170304");
    game.order(game.anna, "event 57110 start 200000");
    CHECK(trade(2) == "exchange_in_order");
    CHECK(trade(1) == "");
    CHECK(trade(1) == "exchange_in_order");
    CHECK(trade(2) == "");
    CHECK(server::itemCount(game.anna, itemIds::kJesterToken) == 4);
    CHECK(trade(3) == "102198");
    game.pass(86400);
    CHECK(game.ask(game.anna, "activity.exchange.info", R"({"type": 5})")->getDictionary("activity")->getInt("level") == 0);
    CHECK(trade(3) == "exchange_in_order");  // of the old list
}

TEST_CASE("socks, presents and the calendar of Christmas answer") {
    Holiday game;
    game.order(game.anna, "event 57008 start 500000");
    server::addItem(game.anna, itemIds::kSock, 50);
    for (int level = 1; level <= 5; ++level)
        CHECK(game.refusal(game.anna, "christmas.exchange", fmt::format(R"({{"level": {}}})", level)) == "");
    CHECK(game.ask(game.anna, "christmas.exchange.init")->getString("history") == game.anna.name());
    CHECK(game.ask(game.anna, "christmas.tree")->getDouble("checkInStartTime") > 0);
    CHECK(game.ask(game.anna, "login14.checkin")->getInt("day") == 1);
    CHECK(game.refusal(game.anna, "login14.checkin", "{}") != "");
    game.pass(86400);
    CHECK(game.ask(game.anna, "login14.checkin")->getInt("day") == 2);
    game.order(game.anna, "event 57008 end");
    game.pass(86400);
    CHECK(game.refusal(game.anna, "login14.checkin", "{}") == "170304");
    game.order(game.anna, "event 57008 start 500000");
    CHECK(game.ask(game.anna, "login14.checkin")->getInt("day") == 1);
}

TEST_CASE("the joke is played and paid once an event") {
    Holiday game;
    const auto joke = [&] { return game.ask(game.anna, "foolsday.activity.rq")->getDictionary("foolsdayactivity")->getInt("ri"); };
    CHECK(joke() == 0);
    game.order(game.anna, "event 57010 start");
    CHECK(joke() == 1);
    CHECK(joke() == 0);
    CHECK(server::itemCount(game.anna, itemIds::kJesterToken) == 5);
}

TEST_CASE("a snowman of level 3 pays 900 EXP for three balls, and melts; the eleventh throw is refused") {
    Holiday game;
    game.order(game.anna, "event 57011 start");
    server::addGold(game.anna, 1000);
    game.ask(game.anna, "snowball.get");
    game.pass(3601);
    CHECK(game.ask(game.anna, "snowball.get")->getDictionary("snowBall")->getInt("curLevel") == 3);
    const auto thrown = game.ask(game.anna, "snowball.throw", R"({"gold": 1})");
    CHECK(thrown->getInt("m_exp") == 900);
    CHECK(thrown->getDictionary("snowBall")->getInt("curLevel") == 1);
    const int gold = server::goldOf(game.anna);
    game.ask(game.anna, "snowball.buy", R"({"gold": 20})");
    CHECK(server::goldOf(game.anna) == gold);  // the first of a day is free
    game.ask(game.anna, "snowball.buy", R"({"gold": 0})");
    game.pass(3601);  // it grows up by itself while she is asked for more
    CHECK(game.ask(game.anna, "snowball.buy", R"({"gold": 20})")->getDictionary("snowBall")->getInt("curLevel") == 5);
    CHECK(server::goldOf(game.anna) == gold - 20);
    server::addAmount(game.anna, Reward::kFood, 100000);
    for (int i = 0; i < 9; ++i) CHECK(game.refusal(game.anna, "snowball.throw", R"({"gold": 0})") == "");
    CHECK(game.refusal(game.anna, "snowball.throw", R"({"gold": 0})") == "snowball_no_throws");

    game.pass(86400);
    game.anna.section("user").set("level", 50);  // EXP is of no use to her
    CHECK(game.refusal(game.anna, "snowball.throw", R"({"gold": 1})") == "lord_at_top");
}

TEST_CASE("masks go from gate to gate: sweets bring one gift, a silent house is marked, and there is one march a day") {
    Holiday game;
    Kingdom::Player &ben = game.lord(306, 300), &cora = game.lord(300, 306);
    const server::Id alliance = foundWolves(game.anna);
    for (Kingdom::Player* member : {&ben, &cora}) server::joinAlliance(*member, alliance);
    game.order(game.anna, "event 57019 start 200000");
    CHECK(game.refusal(ben, "al.march.start", "{}") != "");
    CHECK(game.refusal(game.anna, "al.march.start", "{}") == "");
    CHECK(game.refusal(game.anna, "al.march.start", "{}") == "halloween_once");
    game.ask(game.anna, "world.get", R"({"x": 300, "y": 300, "serverId": 1})");
    game.pass(21);
    const auto giveSweets = [&](Kingdom::Player& lord) { return game.refusal(lord, "al.reward.send", R"({"method": 0})"); };
    CHECK(giveSweets(ben) == "halloween_gone");
    CHECK(giveSweets(game.anna) == "");  // the officer's own gate is one of them
    CHECK(giveSweets(game.anna) == "halloween_gone");
    CHECK(server::itemCount(game.anna, itemIds::kBagOfSweets) == 1);
    game.pass(81);
    CHECK(giveSweets(ben) == "");
    game.pass(81);
    CHECK(game.heard(cora, "push.alliance.march.arrive").size() == 1);
    game.pass(61);
    CHECK(game.heard(game.anna, "push.world.get.halloween").size() == 1);
    CHECK(server::describeSite(*server::siteAt(server::cityOf(cora)))->has("halloween"));  // for who looks later
    CHECK(game.heard(game.anna, "push.march.activity.end").size() == 1);
    // Another alliance's masks bring no second bag that day.
    Kingdom::Player& owl = game.lord(312, 300);
    server::leaveAlliance(ben);
    server::joinAlliance(ben, server::foundAlliance(owl, "Night Owls", "OWL"));
    CHECK(game.refusal(owl, "al.march.start", "{}") == "");
    game.pass(300);
    CHECK(game.heard(owl, "push.alliance.march.arrive").size() == 1);
    CHECK(game.heard(ben, "push.alliance.march.arrive").size() == 1);
    game.pass(86400);
    CHECK(game.refusal(owl, "al.march.start", "{}") == "");
    CHECK(game.refusal(game.anna, "al.march.start", "{}") == "");
}
