// The contests on the server: what scores, what it wins, who stands where.
#include "server/contests/contests.h"
#include "commands/CommandBase.h"
#include "controller/contests/ScoreEvents.h"
#include "controller/events/ActivityController.h"
#include "engine/base/convert.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "tests/alliance/alliancegame.h"
#include <cmath>

static const Game::Start kGrown{.level = 12};
static int mailsOf(const server::Player& lord, std::string_view key) {
    int count = 0;
    for (const server::StoredMail* mail : server::mailsOf(lord.uid)) count += mail->contents.starts_with(key);
    return count;
}
static std::string wireOfContest(const char* id) { return fmt::format(R"({{"activityId": "{}"}})", id); }
static const Dictionary& onlyStage(const Dictionary& reply, size_t place = 0) {
    REQUIRE(reply.getArray("eventList")->getDictionary(place));
    return *reply.getArray("eventList")->getDictionary(place);
}
static std::vector<double> targetsIn(const Dictionary& stage) {
    std::vector<double> targets;
    const std::string all = stage.getString("target");
    for (std::string_view target : splitText(all, "|")) targets.push_back(toDouble(target));
    return targets;
}
static double scoreIn(const Dictionary& stage) { return stage.getDictionary("userScore")->getDouble("score"); }

TEST_CASE("deeds score as their contest's ways say, and each target pays once") {
    Game game(kGrown);
    game.play("server event 57012 start 3600; server event 57000 start");
    using server::Deed;
    struct Case {
        Deed deed;
        int points;
    };
    double before = 0;
    for (const Case& each : {Case{{Deed::gathered, 60000, 3}, 600},
                             {{Deed::gainedPower, 50, Deed::built}, 50},
                             {{Deed::gainedPower, 40, Deed::researched}, 40},
                             {{Deed::trained, 20, 107001, 2}, 40},
                             {{Deed::beatHorde, 1, 1, 3}, 300},
                             {{Deed::scouted}, 0},
                             {{Deed::killed, 10, 107001, 2, 12}, 0}}) {  // no way of this contest
        server::happened(game.player(), each.deed);
        const double now = scoreIn(onlyStage(game.as(game.player(), "hero.event.info.get", wireOfContest("57012"))));
        CHECK(now - before == each.points);
        before = now;
    }
    const auto targets = targetsIn(onlyStage(game.as(game.player(), "hero.event.info.get", wireOfContest("57012"))));
    REQUIRE((targets.size() == 3 && targets[0] > before + 1));
    const int mails = mailsOf(game.player(), "contest_crate_mail");  // of the other contest, which the deeds have counted for as well
    const auto scoreUpTo = [&](double points) {
        game.play(fmt::format("server score 57012 {}", points - std::exchange(before, points)));
        return mailsOf(game.player(), "contest_crate_mail") - mails;
    };
    CHECK(scoreUpTo(targets[0] - 1) == 0);
    CHECK(scoreUpTo(targets[0]) == 1);
    CHECK(scoreUpTo(targets[2]) == 2);  // both others in one mail
    CHECK(scoreUpTo(targets[2] * 2) == 2);
}

TEST_CASE("of equal scores the earlier ranks higher, and at the end each place is paid") {
    Game game(kGrown);
    server::Player &anna = game.addLord("Anna", 12), &bert = game.addLord("Bert", 12), &idle = game.addLord("Idle", 12);
    game.play("server event 57012 start 3600; server score 57012 500 Bert; wait 2; server score 57012 500 Anna");
    const auto rankOf = [&](server::Player& lord) {
        return game.as(lord, "hero.event.info.get", wireOfContest("57012")).getInt("ranking");
    };
    CHECK((rankOf(bert) == 1 && rankOf(anna) == 2 && rankOf(idle) == -1));
    game.play("server event 57012 end");
    CHECK((mailsOf(bert, "contest_place_mail|1") == 1 && mailsOf(anna, "contest_place_mail|2") == 1 &&
           mailsOf(idle, "contest_place_mail") == 0));
    const Dictionary& past = game.as(idle, "hero.event.ranking.his.get", R"({"type": 1})");
    REQUIRE(past.getArray("history")->count() > 0);
    const Array& ranking = *past.getArray("history")->getDictionary(0)->getArray("userList");
    CHECK((ranking.count() == 2 && ranking.getDictionary(0)->getString("name") == "Bert"));
    CHECK(game.as(idle, "get.rd.info", fmt::format(R"({{"rewardId": {}}})", ranking.getDictionary(0)->getInt("rewardId")))
              .getArray("reward"));
}

TEST_CASE("the places of a ranking that its contest doesn't have are refused") {
    Game game(kGrown);
    for (auto [stage, isRanked] : {std::pair{"57012.1", true}, {"57012.1a", false}, {"57013.1a", true}, {"57013.1", false}}) {
        CAPTURE(stage);
        const Dictionary& reply = game.as(game.player(), "hero.event.ranking.get", fmt::format(R"({{"actId": "{}"}})", stage));
        CHECK(reply.has("errorCode") != isRanked);
    }
}

TEST_CASE("the first player finds past contests in which his neighbours have their places") {
    Game game({.level = 12, .neighbours = true});
    const Dictionary& past = game.as(game.player(), "hero.event.ranking.his.get", R"({"type": 1})");
    const Array& history = *past.getArray("history");
    REQUIRE(history.count() > 1);
    for (size_t i = 0; i < history.count(); ++i) CHECK(history.getDictionary(i)->getArray("userList")->count() > 0);
}

TEST_CASE("an alliance's score is its members' sum, and stays when one leaves") {
    Game game({.level = 12, .prepare = foundWolves});
    server::Player& anna = game.addLord("Anna", 12);
    server::Player& idle = game.addLord("Idle", 12);
    game.play("server for Anna alliance join IRW; server for Idle alliance join IRW; server event 57013 start");
    const auto stageOf = [&](server::Player& lord) -> const Dictionary& {
        return onlyStage(game.as(lord, "hero.event.info.get", wireOfContest("57013")));
    };
    const auto crates = [](const server::Player& lord) { return mailsOf(lord, "contest_alliance_crate_mail"); };
    const double target = targetsIn(stageOf(anna))[0], half = std::ceil(target / 2);
    game.play(fmt::format("server score 57013 1 Idle; server score 57013 {}; server score 57013 {} Anna", half + 1, half));
    CHECK((scoreIn(stageOf(game.player())) == 2 * half + 2 && scoreIn(stageOf(anna)) == 2 * half + 2));
    for (const server::Player* each : {&anna, &idle, &game.player()}) CHECK(crates(*each) == 1);
    const std::string actId = onlyStage(game.as(anna, "hero.event.info.get", wireOfContest("57013"))).getString("actId");
    const Array& members = *game.as(anna, "hero.al.inside.ranking", fmt::format(R"({{"actId": "{}"}})", actId)).getArray("rankList");
    CHECK((members.getDictionary(0)->getInt("score") == half + 1 && members.getDictionary(1)->getInt("score") == half));
    game.as(anna, "al.leave");
    CHECK(scoreIn(stageOf(game.player())) == 2 * half + 2);
    CHECK(game.as(anna, "hero.event.info.get", wireOfContest("57013")).getArray("eventList")->count() == 0);

    // What she earns for another brings no crate anew, and doesn't take the better place from her.
    server::foundAlliance(anna, "Night Owls", "OWL");
    game.play(fmt::format("server score 57013 {} Anna", half));
    CHECK(scoreIn(stageOf(anna)) >= targetsIn(stageOf(anna))[0]);
    CHECK(crates(anna) == 1);
    game.play("server event 57013 end");
    CHECK(mailsOf(anna, "contest_alliance_mail|1") == 1);
}

TEST_CASE("an alliance's targets go by those who may take part, and stand from its first point") {
    Game game({.level = 12, .prepare = foundWolves});
    for (const char* name : {"Anna", "Idle"}) game.addLord(name, 12);
    game.addLord("Small", 1);
    game.play("server event 57013 start");
    const auto target = [&] { return targetsIn(onlyStage(game.as(game.player(), "hero.event.info.get", wireOfContest("57013"))))[0]; };
    const double ofOne = target();
    game.play("server for Small alliance join IRW");
    CHECK(target() == ofOne);
    game.play("server for Anna alliance join IRW; server score 57013 1 Anna");
    const double ofTwo = target();
    CHECK(ofTwo > 1.5 * ofOne);
    game.play("server for Idle alliance join IRW; server score 57013 1 Idle; server as Anna al.leave");
    CHECK(target() == ofTwo);
}

TEST_CASE("the leader gives from the alliance's pool, within its limits") {
    Game game({.level = 12, .prepare = foundWolves});
    server::Player &anna = game.addLord("Anna", 12), &stranger = game.addLord("Stranger", 12);
    game.play("server for Anna alliance join IRW; server event 57014 start; server score 57014 20000");
    const auto give = [&](server::Player& who, const server::Player& to, int score) {
        const Dictionary& answer =
            game.as(who, "hero.event.sbfok.assign", fmt::format(R"({{"activityId": "57014", "uid": "{}", "score": "{}"}})", to.uid, score));
        return answer.getString("errorCode");
    };
    CHECK(give(anna, anna, 100) == server::kNoAllianceRight);
    CHECK(give(game.player(), stranger, 100) == "contest_no_member");
    for (int score : {0, -5, 2001}) CHECK(give(game.player(), anna, score) == "contest_too_much");
    const auto stateScore = [&] {
        return game.as(anna, "hero.event.info.get", wireOfContest("57014")).getArray("vsCountry")->getDictionary(0)->getDouble("score");
    };
    const double before = stateScore();
    CHECK(give(game.player(), anna, 500) == "");
    CHECK(stateScore() == before);
    CHECK(scoreIn(onlyStage(game.as(anna, "hero.event.info.get", wireOfContest("57014")))) == 500);
    const Dictionary& share =
        game.as(game.player(), "hero.event.sbfok.personal.score", fmt::format(R"({{"activityId": "57014", "uid": "{}"}})", anna.uid));
    CHECK((share.getInt("tRemain") == 1500 && share.getInt("pAlready") == 500 && share.getInt("pAssign") == 1500));

    // Another leader can't give her the whole limit once more.
    server::leaveAlliance(anna);
    server::joinAlliance(anna, server::foundAlliance(stranger, "Night Owls", "OWL"));
    game.play("server score 57014 200000 Stranger");
    CHECK(give(stranger, anna, 9501) == "contest_too_much");
    CHECK(give(stranger, anna, 9500) == "");
    game.play("server event 57014 end");
    CHECK(give(game.player(), anna, 100) == "105801");
}

TEST_CASE("the States' contest: kills of the weaker shrink, the winner's State gains, and guests go home") {
    Game game(kGrown);
    server::Player& anna = game.addLord("Anna", 12);
    const auto wins = [&] {
        const Array& states = *game.as(anna, "get.kingdom.score").getArray("arr");
        for (size_t i = 0; i < states.count(); ++i)
            if (states.getDictionary(i)->getInt("serverId") == game.player().kingdom()) return states.getDictionary(i)->getInt("winScore");
        return -1;
    };
    const int before = wins();
    game.play("server event 57014 start");
    for (auto [level, points] : {std::pair{12, 40}, {9, 32}, {1, 8}}) {  // of 20 soldiers of tier 1
        const double score = scoreIn(onlyStage(game.as(anna, "hero.event.info.get", wireOfContest("57014"))));
        server::happened(anna, {server::Deed::killed, 20, 107000, 1, level});
        CHECK(scoreIn(onlyStage(game.as(anna, "hero.event.info.get", wireOfContest("57014")))) - score == points);
    }
    const int home = anna.kingdom();
    game.play("server for Anna item 200002 1");
    game.as(anna, "cross.world.mv", R"({"point": 0, "serverId": 2, "type": 1, "itemUUid": "item200002"})");
    CHECK((anna.kingdom() == 2 && server::isGuest(anna)));
    game.play("server event 57014 end");
    CHECK((anna.kingdom() == home && wins() == before + 1));
    CHECK_FALSE(server::isGuest(anna));
}

TEST_CASE("whoever settles in the other State takes none of the points along that he has earned") {
    Game game(kGrown);
    server::Player& anna = game.addLord("Anna", 3);
    const auto pointsOf = [&](int kingdom) {
        const server::contests::Contest& contest = *server::contests::contestOf("57014");
        for (auto [points, id] : server::contests::rankStates(contest, server::contests::stageOf(contest)))
            if (id == kingdom) return points;
        return -1LL;
    };
    game.play("server event 57014 start; server for Anna score 57014 50000");
    const long long first = pointsOf(1), second = pointsOf(2);
    REQUIRE(first >= 50000);
    game.play("server for Anna item 200009 1");
    game.as(anna, "cross.world.mv", R"({"point": 0, "serverId": 2, "type": 0, "itemUUid": "item200009"})");
    REQUIRE(anna.kingdom() == 2);
    game.play("server for Anna score 57014 700");
    CHECK(pointsOf(1) - first < 100);
    CHECK(pointsOf(1) >= first);
    CHECK(pointsOf(2) - second >= 700);
}

TEST_CASE("deeds count in each contest that a young Commander's list shows") {
    Game game({.level = 4, .prepare = foundWolves});
    for (const server::contests::Contest& contest : server::contests::all)
        game.play(fmt::format("server event {} start 36000", contest.event));
    game.play("login; wait 1");
    int shown = 0;
    for (const auto& event : ActivityController::getInstance()->listed())
        if (server::contests::contestOf(event->id)) {
            ++shown;
            CHECK(game.attempt(fmt::format("server score {} 10", event->id)));
        }
    CHECK(shown == 3);
}

TEST_CASE("the staged contest goes through its stages, and pays each and the whole") {
    Game game(kGrown);
    game.play("server event 57000 start 600000; server score 57000 700");
    CHECK(game.as(game.player(), "score.info").getInt("score") == 700);
    CHECK(game.as(game.player(), "score.info").getArray("reward")->count() == 3);
    game.play("server event 57000 stage");
    const Dictionary& second = game.as(game.player(), "score.info");
    CHECK((second.getInt("score") == 0 && second.getInt("rank") == 0 && second.getInt("totalRank") == 1));
    CHECK(game.as(game.player(), "score.login").getDictionary("scoreAct")->getInt("curPhase") == 1);
    CHECK(mailsOf(game.player(), "contest_stage_mail|1|6|1") == 1);
    game.jump(86400);
    CHECK(game.as(game.player(), "score.login").getDictionary("scoreAct")->getInt("curPhase") == 2);
    game.play("server event 57000 end");
    CHECK(mailsOf(game.player(), "contest_total_mail|1") == 1);
    CHECK(game.as(game.player(), "score.top.history").getArray("list")->count() > 0);
}

TEST_CASE("who begins on a Wednesday comes into the staged contest's third day") {
    Game game(kGrown);
    game.play("server calendar on");
    const auto phase = [&] { return game.as(game.player(), "score.login").getDictionary("scoreAct")->getInt("curPhase"); };
    constexpr double kDay = 86400;
    CHECK(phase() == 2);
    game.jump(kDay - std::fmod(game.now(), kDay) + 60);
    CHECK(phase() == 3);
    game.play("server score 57000 700");
    CHECK(game.as(game.player(), "score.info").getInt("totalRank") == 1);
}

TEST_CASE("who begins while a contest runs is told the same start by the list of events and by the contest") {
    Game game(kGrown);
    game.play("server calendar on; login; wait 1");
    const auto start = [] { return events().getActObj("57012")->startTime; };
    const int before = start();
    scores().getSingleScoreData("57012")->sendAndRelease();
    game.wait(.2);
    CHECK(start() == before);
}

TEST_CASE("a science that opens a tier brings the crates whose targets were reached before") {
    Game game({.level = 25});
    game.play("server event 57014 start; server science 711000 0; server science 711100 0");
    const auto targets = targetsIn(onlyStage(game.as(game.player(), "hero.event.info.get", wireOfContest("57014"))));
    REQUIRE(targets.size() == 9);
    const auto crates = [&] { return mailsOf(game.player(), "contest_crate"); };
    game.play(fmt::format("server score 57014 {}", targets[3] + 1));
    const int before = crates();
    game.play("server science 711000 1");
    server::happened(game.player(), {server::Deed::researched, 1, 711000, 1});
    CHECK(crates() == before + 1);
}
