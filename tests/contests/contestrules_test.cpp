// Figures of the contests that need no window: bars, tiers, brackets.
#include "view/contests/contestRules.h"
#include "commands/CommandBase.h"
#include "controller/contests/ScoreEvents.h"
#include "controller/events/ActivityController.h"
#include "tests/cityPlay.h"
#include "tests/wireData.h"

static ActivityInfo& stage(double score, std::vector<int> targets) {
    ActivityInfo& made = *ActivityInfo::create();
    made.userScore = score;
    made.targets = std::move(targets);
    return made;
}

TEST_CASE("a contest's bar has a third for each crate") {
    struct Case {
        double score;
        std::vector<int> targets;
        int tier;
        float share;
    };
    for (const Case& each : {Case{0, {100, 300, 500}, 0, 0},
                             {100, {100, 300, 500}, 0, .33333f},
                             {200, {100, 300, 500}, 0, .5f},
                             {500, {100, 300, 500}, 0, 1},
                             {900, {100, 300, 500}, 0, 1},
                             {60, {100}, 0, .2f},
                             {5, {}, 0, 0},
                             {50, {0, 0, 100}, 0, .83333f},
                             {5, {0, 0, 0}, 0, 1},
                             {3000, {1, 2, 3, 6000, 8000, 9000}, 1, .16667f}}) {
        INFO(each.score);
        CHECK(crateShare(stage(each.score, each.targets), each.tier) == doctest::Approx(each.share).epsilon(.001));
    }
}

TEST_CASE("sciences open further tiers of crates") {
    const std::vector<int> nine{1, 2, 3, 4, 5, 6, 7, 8, 9};
    for (auto [score, sciences, tier] :
         {std::array{3, 2, 0}, {4, 0, 0}, {4, 1, 1}, {6, 1, 1}, {9, 1, 1}, {5, 2, 1}, {6, 2, 2}, {9, 5, 2}}) {
        INFO(score << " with " << sciences);
        CHECK(crateTier(stage(score, nine), sciences) == tier);
    }
    CHECK(crateTier(stage(99, {1, 2, 3}), 2) == 0);
    CHECK(crateTier(stage(99, {1, 2, 3, 4}), 2) == 1);
}

TEST_CASE("the staged contest's bar") {
    for (auto [score, percent] : {std::pair{50, 15}, {100, 30}, {300, 82}, {500, 100}, {0, 0}})
        CHECK(stageShare(score, {100, 200, 400}) == percent);
    CHECK(stageShare(600, {1200, 3600, 12000}) == 15);
    CHECK(stageShare(2400, {1200, 3600, 12000}) == 49);
    CHECK(stageShare(5, {0, 0, 0}) == 99);
}

TEST_CASE("two States pull at one bar") {
    for (auto [first, second, share] :
         {std::tuple(0LL, 0LL, .5f), {0, 5, .1f}, {5, 0, .9f}, {7, 7, .5f}, {3000, 1000, .75f}, {3000000000LL, 1000000000LL, .75f}}) {
        CHECK(tugBar(first, second).first == doctest::Approx(share));
        CHECK(tugBar(first, second).second == doctest::Approx(1 - share));
    }
}

// A reply as the server sends it, for a contest that began ten minutes ago.
static Dictionary* reply(Game& game, const std::string& more, int type, const std::string& actId, int seconds = 3600) {
    const double start = (game.now() - 600) * 1000;
    return wireData(fmt::format(R"({{{}"type": {}, "ranking": 7, "eventList": [{{"t": {}, "actId": "{}", "eventId": "57012", "st": {:.0f},
        "et": {:.0f}, "score": "9171001", "target": "100|300", "value": "1|2", "reward": [[], []], "userScore": {{"score": 150}}}}]}})",
                                more,
                                type,
                                type,
                                actId,
                                start,
                                start + seconds * 1000.));
}

TEST_CASE("contests keep their data apart, and a new stage drops the old brackets") {
    Game game({.level = 12});
    const auto ask = [&](int type, const std::string& actId, const std::string& more = "", int seconds = 3600) {
        game.answer("hero.event.info.get", reply(game, more, type, actId, seconds));
        scores().getSingleScoreData("57012")->sendAndRelease();
        game.wait(.2);
    };
    ask(kKingdomScore, "k1");
    ask(kMergedScore, "m1");
    CHECK((scores().of(kKingdomScore).stage && scores().of(kMergedScore).stage));
    ask(kPersonalScore, "p1");
    CHECK((scores().of(kPersonalScore).rank == 7 && scores().of(kPersonalScore).stage->userScore == 150));
    CHECK_FALSE(scores().isSingleUpdate(59, kPersonalScore));
    game.jump(60);
    CHECK(scores().isSingleUpdate(59, kPersonalScore));
    CHECK_FALSE(scores().isSingleUpdate(59, kPersonalScore));

    game.answer("hero.event.ranking.get", wireData(R"({"rewardArr": "a|b|c|d", "levelArr": "1|2|5|10", "reward": [[], [], [], []]})"));
    scores().getCurRankRwd(kPersonalScore)->sendAndRelease();
    game.wait(.2);
    std::string labels;
    for (const ScoreBracket& bracket : scores().of(kPersonalScore).brackets) labels += bracket.label + " ";
    CHECK(labels == "1 2 3-5 6-10 ");
    ask(kPersonalScore, "p1");
    CHECK(scores().of(kPersonalScore).brackets.size() == 4);
    ask(kPersonalScore, "p2");
    CHECK(scores().of(kPersonalScore).brackets.empty());
    ask(kPersonalScore, "p3", "", 1);  // it is over
    CHECK_FALSE(scores().of(kPersonalScore).stage);
}
