// The rules of rallies and reinforcements, on the server's land.
#include "server/alliance/alliance.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"

namespace {
constexpr const char* kRally = R"("type": 4, "wtIndex": 1)";

struct Allies : Kingdom {
    Player &anna = lord(300, 300, 15), &ben = lord(306, 300, 15), &cora = lord(300, 306, 15), &rex = lord(330, 300, 15);
    server::Id alliance = foundWolves(anna);
    Allies() {
        for (Player* member : {&ben, &cora}) server::joinAlliance(*member, alliance);
        for (Player* each : {&anna, &ben, &cora, &rex}) server::addUnits(*each, "107000", 3000);
        realm->advance(now);
    }
    server::Id rally(int x = 330, int y = 300) { return send(anna, x, y, 500, kRally); }
    server::Id join(Player& member, const server::Id& team, int soldiers = 500) {
        return send(member, 300, 300, soldiers, fmt::format(R"("type": 5, "team": "{}")", team));
    }
    std::string whyNotJoin(Player& member, const server::Id& team, int soldiers = 500) {
        return refusal(member, "world.march", marchTo(300, 300, soldiers, fmt::format(R"("type": 5, "team": "{}")", team)));
    }
    CCSafeObject<Dictionary> onlyWar(Player& viewer) {
        const auto reply = ask(viewer, "alliance.team.ls");
        REQUIRE(reply->getArray("list")->count() == 1);
        return reply->getArray("list")->getDictionary(0);
    }
};
}

TEST_CASE("a rally gathers, marches as one, shares the booty, and each goes straight home") {
    Allies game;
    server::addAmount(game.rex, Reward::kFood, 3'000'000);
    const long long before = Kingdom::allSoldiers(game.anna) + Kingdom::allSoldiers(game.ben);
    const server::Id team = game.rally(), member = game.join(game.ben, team, 1000), late = game.join(game.cora, team);
    server::hasten(server::editMarch(member), 1e9);
    server::editMarch(late).end += 1e6;
    server::planStay(server::editMarch(late), server::findMarch(late)->end);
    game.pass(200);
    const auto war = game.onlyWar(game.cora);
    CHECK(war->getString("teamId") == team);
    CHECK(war->getInt("currSoldiers") == 2000);
    CHECK(war->getArray("member")->count() == 3);
    CHECK(!game.onlyWar(game.anna)->getArray("member")->getDictionary(1)->getArray("soldiers")->count() == 0);
    const std::string shield = server::addItem(game.ben, itemIds::kShield8h, 1)->getString("uuid");
    CHECK(game.refusal(game.ben, "item.use", fmt::format(R"({{"uuid": "{}", "num": 1}})", shield)) == "101439");  // he waits to attack

    server::addUnits(game.rex, "107000", -2950);
    game.pass(100);
    CHECK(server::findMarch(late)->state == kMarchReturning);
    CHECK(server::findMarch(member)->method == kRallyMarch);
    CHECK(server::findMarch(member)->end == server::findMarch(team)->end);
    game.arrive(team);
    const auto &one = *server::findMarch(team), &two = *server::findMarch(member);
    REQUIRE(one.state == kMarchReturning);
    CHECK(one.goods.at(Reward::kFood) > 0);
    CHECK(double(two.goods.at(Reward::kFood)) / double(one.goods.at(Reward::kFood)) ==
          doctest::Approx(double(server::sizeOf(two.troops)) / double(server::sizeOf(one.troops))).epsilon(0.05));
    CHECK(two.home == server::cityOf(game.ben));
    game.pass(86400);
    CHECK(server::marchesOf(game.ben.uid).empty());
    CHECK(Kingdom::allSoldiers(game.anna) + Kingdom::allSoldiers(game.ben) == before);
    CHECK(game.ask(game.cora, "al.fight.bulletin", R"({"start": 0, "end": 20})")->getArray("result")->count() == 1);
}

TEST_CASE("a messenger tells each lord of a rally that has fallen, in the same time") {
    Allies game;
    const server::Id team = game.rally(), member = game.join(game.ben, team);
    server::hasten(server::editMarch(member), 1e9);
    server::addUnits(game.rex, "107000", 100'000);
    game.pass(300);
    game.arrive(team);
    for (const server::Id& march : {team, member}) CHECK(server::findMarch(march)->end - server::findMarch(march)->start == 10'000);
}

TEST_CASE("a rally takes the throne for its leader, also when a member has brought more; who stays there when he leaves holds it") {
    for (const bool leaves : {false, true}) {
        INFO("the leader leaves: ", leaves);
        Allies game;
        game.order(game.anna, "throne open");
        const server::Id team = game.rally(600, 600), member = game.join(game.ben, team, 2000);
        server::hasten(server::editMarch(member), 1e9);
        game.pass(301);
        game.arrive(team);
        game.pass(5);
        const size_t letters = server::mailsOf(game.ben.uid).size();
        if (leaves) server::leaveAlliance(game.anna);
        CHECK(server::mailsOf(game.ben.uid).size() == letters);  // nobody has called his troops back
        game.order(game.anna, "throne close");
        CHECK(server::kingOf(game.anna.kingdom()) == (leaves ? game.ben : game.anna).uid);
    }
}

TEST_CASE("who may start and join a rally") {
    Allies game;
    CHECK(game.refusal(game.rex, "world.march", Kingdom::marchTo(300, 300, 500, kRally)) == "115218");
    CHECK(game.refusal(game.anna, "world.march", Kingdom::marchTo(306, 300, 500, kRally)) == "march_target_friend");
    CHECK(game.refusal(game.anna, "world.march", Kingdom::marchTo(330, 300, 500, R"("type": 4, "wtIndex": 5)")) != "");
    const server::Id team = game.rally();
    CHECK(game.whyNotJoin(game.rex, team) == "rally_over");
    CHECK(game.whyNotJoin(game.anna, team) == "115212");
    CHECK(game.whyNotJoin(game.ben, "march999") == "rally_over");
    game.join(game.ben, team);
    CHECK(game.whyNotJoin(game.ben, team) == "115213");
    game.pass(400);
    CHECK(game.whyNotJoin(game.cora, team) == "rally_over");
}

TEST_CASE("the leader speeds a member up, sends him home and calls all off; on the way whoever marches in it recalls it, with its item") {
    Allies game;
    server::foundAlliance(game.rex, "Night Owls", "OWL");
    const server::Id team = game.rally(), member = game.join(game.ben, team), other = game.join(game.cora, team);
    const auto back = [&](Kingdom::Player& asker, const server::Id& march) {
        return game.refusal(asker, "al.ref.return", fmt::format(R"({{"uuid": "{}", "teamId": "{}"}})", march, team));
    };
    CHECK(back(game.rex, member) != "");
    CHECK(back(game.cora, member) != "");
    CHECK(back(game.anna, member) == "");
    CHECK(server::findMarch(member)->state == kMarchReturning);

    server::addItem(game.anna, itemIds::kMarchSpeedUp30m, 1);
    const std::string speedUp = server::addItem(game.anna, itemIds::kMarchSpeedUp30m, 0)->getString("uuid");
    const double end = server::findMarch(other)->end;
    const size_t told = game.heard(game.rex, "push.alliance.num").size();
    CHECK(game.refusal(game.anna, "world.march.spd", fmt::format(R"({{"uuid": "{}", "itemUUid": "{}"}})", other, speedUp)) == "");
    CHECK(server::findMarch(other)->end < end);
    CHECK(game.heard(game.anna, "push.alliance.march.spd").size() == 1);
    CHECK(game.heard(game.rex, "push.alliance.num").size() > told);  // his allies' war list follows

    CHECK(game.refusal(game.ben, "alliance.team.cancel", fmt::format(R"({{"teamUid": "{}"}})", team)) == "rally_over");
    CHECK(game.refusal(game.anna, "alliance.team.cancel", fmt::format(R"({{"teamUid": "{}"}})", team)) == "");
    game.pass(3600);
    CHECK(server::marchesOf(game.anna.uid).empty());
    CHECK(server::marchesOf(game.cora.uid).empty());

    const server::Id second = game.rally(), companion = game.join(game.cora, second);
    server::hasten(server::editMarch(companion), 1e9);
    game.pass(301);
    const std::string recall = fmt::format(R"({{"uuid": "{}"}})", second);
    CHECK(game.refusal(game.anna, "world.march.retreat", recall) != "");
    for (Kingdom::Player* lord : {&game.ben, &game.cora}) {
        server::addItem(*lord, itemIds::kRallyRecall, 1);
        server::addItem(*lord, itemIds::kMarchSpeedUp5m, 1);
    }
    server::hasten(server::editMarch(second), -3'600'000);  // a long way
    const std::string faster = server::addItem(game.cora, itemIds::kMarchSpeedUp5m, 0)->getString("uuid");
    const double arrival = server::findMarch(second)->end;
    CHECK(game.refusal(game.cora, "world.march.spd", fmt::format(R"({{"uuid": "{}", "itemUUid": "{}"}})", second, faster)) == "");
    CHECK(server::findMarch(second)->end < arrival);
    CHECK(game.refusal(game.ben, "world.march.retreat", recall) != "");  // he has no part in it
    server::addStamina(game.anna, -(server::editMarch(second).stamina = 30));
    const int stamina = server::staminaOf(game.anna).points;
    CHECK(game.refusal(game.cora, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", companion)) == "");
    CHECK(server::staminaOf(game.anna).points == stamina + 30);
    const auto isTold = [&](Kingdom::Player& lord) {
        return server::mailsOf(lord.uid).back()->contents == server::mailText("rally_recalled", {game.cora.name()});
    };
    CHECK((isTold(game.anna) && !isTold(game.cora)));
    for (const server::Id& march : {second, companion}) CHECK(server::findMarch(march)->state == kMarchReturning);
    game.pass(3600);
    CHECK(server::marchesOf(game.cora.uid).empty());
}

TEST_CASE("an attack on the way spares who is an ally as it arrives, not who was one for a moment") {
    for (const std::string target : {"city", "field", "rally"})
        for (const bool stays : {false, true}) {
            INFO(target, ", stays: ", stays);
            Allies game;
            game.order(game.anna, "spawn fuel 1 320 306");
            if (target == "field") game.arrive(game.send(game.rex, 320, 306, 500));
            const server::Id march = target == "rally"  ? game.rally()
                                     : target == "city" ? game.send(game.anna, 330, 300, 500)
                                                        : game.send(game.anna, 320, 306, 500);
            game.pass(10);
            server::joinAlliance(game.rex, game.alliance);
            if (!stays) server::leaveAlliance(game.rex);
            if (!stays) CHECK(game.ask(game.rex, "world.user.march")->getArray("enemy")->count() == 1);
            if (target == "rally") game.pass(300);
            REQUIRE(server::findMarch(march));
            game.arrive(march);
            REQUIRE(server::findMarch(march));
            CHECK(server::findMarch(march)->fallen.empty() == stays);
        }
}

TEST_CASE("six lords at most rally against a boss, whoever comes first; who leaves the alliance takes his troops along") {
    Allies game;
    const std::string place = game.order(game.anna, "boss 800");
    const auto words = splitText(place, " ");
    const server::Id team = game.rally(toInt(words[0]), toInt(words[1]));
    std::vector<Kingdom::Player*> more;
    for (int i = 0; i < 4; ++i) {
        more.push_back(&game.lord(280 + 4 * i, 320, 15));
        server::joinAlliance(*more.back(), game.alliance);
    }
    game.join(game.ben, team);
    game.join(game.cora, team);
    for (int i = 0; i < 3; ++i) game.join(*more[i], team, 1);
    server::addUnits(*more[3], "107000", 600);
    CHECK(game.whyNotJoin(*more[3], team) == "137464");
    server::leaveAlliance(game.ben);
    CHECK(server::marchesOf(game.ben.uid)[0]->state == kMarchReturning);
    CHECK(game.whyNotJoin(*more[3], team) == "");
}

TEST_CASE("sample lords join each rally of a player who would else be alone, and take nobody's place where friends may come") {
    for (const bool hasFriend : {false, true}) {
        INFO("has a friend: ", hasFriend);
        Kingdom game({.neighbours = true});
        Kingdom::Player& anna = game.lord(300, 300, 15);
        game.lord(330, 300, 15);
        const server::Id alliance = foundWolves(anna);
        if (hasFriend) server::joinAlliance(game.lord(306, 300, 15), alliance);
        int left = 4;
        for (const server::Player* each : server::lookAtAll(anna.kingdom()))
            if (each->isNeighbour() && server::marchesOf(each->uid).empty() && left-- > 0) {
                server::leaveAlliance(server::lord(each->uid));
                server::joinAlliance(server::lord(each->uid), alliance);
            }
        game.order(anna, "science 731000 1");
        const server::Id first = game.send(anna, 330, 300, 500, kRally);
        game.pass(2);
        const server::Id rallies[] = {first, game.send(anna, 330, 300, 500, kRally)};  // an equal army, for the same city
        game.pass(31);
        for (const server::Id& rally : rallies) CHECK(server::lordsWith(*server::findMarch(rally)).size() == (hasFriend ? 1 : 3));
    }
}

TEST_CASE("when a boss has gone before a rally leaves, all who gathered are told, and have their stamina back") {
    Allies game;
    const std::string place = game.order(game.anna, "boss 800");
    const auto words = splitText(place, " ");
    const int x = toInt(words[0]), y = toInt(words[1]), before = server::staminaOf(game.anna).points;
    const server::Id team = game.rally(x, y);
    game.join(game.ben, team);
    game.pass(200);
    game.join(game.cora, team);  // still on her way to them
    server::removeSite({server::kFirstKingdom, tileAt(x, y)});
    game.pass(600);
    for (const Kingdom::Player* hunter : {&game.anna, &game.ben, &game.cora}) {
        const auto mails = server::mailsOf(hunter->uid);
        CHECK(std::ranges::count(mails, mailType::hunt, [](auto* mail) { return mail->type; }) == 1);
        CHECK(server::marchesOf(hunter->uid).empty());
    }
    CHECK(server::staminaOf(game.anna).points >= before);
}

TEST_CASE("a rally ends as soon as the city that it gathers against has moved, and all who came read why") {
    Allies game;
    const server::Id team = game.rally();
    game.join(game.ben, team);
    game.order(game.rex, "place 400 300");
    CHECK(server::findMarch(team)->state == kMarchReturning);
    CHECK(game.whyNotJoin(game.cora, team) != "");
    for (const Kingdom::Player* each : {&game.anna, &game.ben})
        CHECK(server::mailsOf(each->uid).back()->contents.starts_with("raid_gone|"));
}

TEST_CASE("who becomes an ally on his way is no enemy any more: the Radar falls silent at once") {
    Allies game;
    const auto warnings = [&](Kingdom::Player& lord) { return game.ask(lord, "world.user.march")->getArray("enemy")->count(); };
    game.order(game.anna, "spawn fuel 1 312 306");
    game.arrive(game.send(game.anna, 312, 306, 100));
    Kingdom::Player& tom = game.lord(330, 306, 15);
    server::addAmount(game.cora, Reward::kFood, 5000);
    const server::Id atField = game.send(tom, 312, 306, 500), atCity = game.send(game.rex, 306, 300, 500);
    const server::Id scouts = game.send(game.cora, 330, 300, 0, R"("type": 1)"), atTom = game.send(game.ben, 330, 306, 500);
    game.pass(5);
    for (Kingdom::Player* lord : {&game.anna, &game.ben, &game.rex, &tom}) CHECK(warnings(*lord) == 1);
    for (Kingdom::Player* lord : {&game.rex, &tom}) server::joinAlliance(*lord, game.alliance);
    CHECK(server::findMarch(atCity)->state == kMarchReturning);
    for (const server::Id& march : {atField, atTom, scouts}) CHECK(server::findMarch(march)->state == kMarchGoing);
    for (Kingdom::Player* lord : {&game.anna, &game.ben, &game.rex, &tom}) {
        CHECK(warnings(*lord) == 0);
        CHECK(game.heard(*lord, "push.enemy.report").back()->has("et"));
    }
    game.arrive(scouts);
    CHECK(server::mailsOf(game.cora.uid).back()->contents.starts_with("raid_ally|" + game.rex.name()));
}

TEST_CASE("whose help or scouts come in vain reads why") {
    constexpr const char *kGoods = R"("type": 3, "res": [{"t": 0, "v": 500}])", *kTroops = R"("type": 7)", *kScouts = R"("type": 1)";
    enum What { kLeaves, kMoves, kSendsHome, kLosesEmbassy };
    const struct {
        What what;
        const char *march, *title, *why;
        bool hasArrived = false;
    } cases[] = {
        {kLeaves, kGoods, "105750", "aid_no_ally"},
        {kLeaves, kTroops, "114012", "aid_no_ally"},
        {kMoves, kGoods, "105750", "raid_gone"},
        {kMoves, kTroops, "114012", "raid_gone", true},
        {kSendsHome, kTroops, "114012", "aid_sent_home", true},
        {kLosesEmbassy, kTroops, "114012", "aid_full"},
        {kMoves, kScouts, "114006", "raid_gone"},
    };
    for (const auto& each : cases) {
        CAPTURE(each.why);
        CAPTURE(each.title);
        Allies game;
        Kingdom::Player& host = each.march == kScouts ? game.rex : game.ben;
        for (const int resource : {0, int(Reward::kFood)}) server::addAmount(game.anna, resource, 5000);
        const server::Id march = game.send(game.anna, each.march == kScouts ? 330 : 306, 300, each.march == kTroops ? 300 : 0, each.march);
        if (each.hasArrived) game.arrive(march);
        if (each.what == kLeaves) server::leaveAlliance(host);
        if (each.what == kMoves) game.order(host, "place 400 300");
        if (each.what == kSendsHome) CHECK(game.refusal(host, "al.ref.return", fmt::format(R"({{"uuid": "{}"}})", march)) == "");
        if (each.what == kLosesEmbassy)
            for (Dictionary* building : server::rows(host.list("building")))
                if (building->getInt("itemId") == buildingTypes::kEmbassy) building->set("itemId", buildingTypes::kHospital);
        if (server::findMarch(march)->state == kMarchGoing) game.arrive(march);
        CHECK(server::findMarch(march)->state == kMarchReturning);
        const server::StoredMail& letter = *server::mailsOf(game.anna.uid).back();
        CHECK(letter.title == each.title);
        CHECK(letter.contents.starts_with(each.why + ("|" + host.name())));
    }
}

TEST_CASE("whoever joined a rally and waits in vain gets back what it has cost him, and reads why it was others' doing") {
    const std::tuple<const char*, const char*, std::function<void(Allies&, const server::Id&, const server::Id&)>> ends[] = {
        {"called off",
         "rally_recalled",
         [](Allies& game, const server::Id& team, const server::Id&) {
             CHECK(game.refusal(game.anna, "alliance.team.cancel", fmt::format(R"({{"teamUid": "{}"}})", team)) == "");
         }},
        {"sent back",
         "aid_sent_home",
         [](Allies& game, const server::Id& team, const server::Id& march) {
             const std::string request = fmt::format(R"({{"uuid": "{}", "teamId": "{}"}})", march, team);
             CHECK(game.refusal(game.anna, "al.ref.return", request) == "");
         }},
        {"leaves the alliance", "", [](Allies& game, const server::Id&, const server::Id&) { server::leaveAlliance(game.ben); }},
        {"his city falls", "", [](Allies& game, const server::Id&, const server::Id&) { game.order(game.ben, "destroy"); }},
        {"its leader's city falls",
         "rally_without_city",
         [](Allies& game, const server::Id&, const server::Id&) { game.order(game.anna, "destroy"); }},
        {"its leader leaves the alliance",
         "rally_recalled",
         [](Allies& game, const server::Id&, const server::Id&) { server::leaveAlliance(game.anna); }},
    };
    for (const auto& [what, why, end] : ends)
        for (const bool hasArrived : {false, true}) {
            CAPTURE(what);
            CAPTURE(hasArrived);
            Allies game;
            const server::Id team = game.rally();
            server::addItem(game.ben, itemIds::kReserves2000, 1);
            const int many = int(server::largestMarch(game.ben)) + 100;
            const server::Id march =
                game.send(game.ben, 300, 300, many, fmt::format(R"("type": 5, "team": "{}", "itemId": {})", team, itemIds::kReserves2000));
            if (hasArrived) {
                server::hasten(server::editMarch(march), 1e9);
                game.pass(1);
                REQUIRE(server::findMarch(march)->state == kMarchStaying);
            }
            CHECK(server::itemCount(game.ben, itemIds::kReserves2000) == 0);
            const size_t letters = server::mailsOf(game.ben.uid).size();
            end(game, team, march);
            CHECK(server::itemCount(game.ben, itemIds::kReserves2000) == 1);
            const auto mails = server::mailsOf(game.ben.uid);
            if (!*why) CHECK(mails.size() == letters);
            else CHECK(mails.back()->contents == server::mailText(why, {game.anna.name()}));
        }
}

TEST_CASE("the Radar counts all who wait for a rally; they don't fight for its leader's city meanwhile") {
    Allies game;
    const auto seen = [&] { return game.heard(game.rex, "push.enemy.report").back()->getInt("totalTroops"); };
    const server::Id team = game.rally(), ben = game.join(game.ben, team, 700), cora = game.join(game.cora, team, 900);
    CHECK(seen() == 500);
    for (const server::Id& member : {ben, cora}) server::hasten(server::editMarch(member), 1e9);
    game.pass(1);
    CHECK(seen() == 2100);
    game.arrive(game.send(game.rex, 300, 300, 2500));
    CHECK(server::sizeOf(server::findMarch(ben)->troops) == 700);
    CHECK(server::findMarch(ben)->state == kMarchStaying);
    CHECK(game.refusal(game.cora, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", cora)) == "");
    CHECK(seen() == 1200);
    game.pass(server::findMarch(team)->start / 1000 + 1 - game.now);
    CHECK(game.ask(game.rex, "world.user.march")->getArray("enemy")->getDictionary(0)->getInt("totalTroops") == 1200);
}

TEST_CASE("the Radar falls silent when a rally ends with its leader's city") {
    Allies game;
    const server::Id ben = game.join(game.ben, game.rally(), 700);
    server::hasten(server::editMarch(ben), 1e9);
    game.pass(1);
    server::endMarchesOf(game.anna);
    game.pass(1);
    CHECK(game.heard(game.rex, "push.enemy.report").back()->has("et"));
}
