// The lucky draw: what a board costs, what shots take and give, and a whole board played.
#include "view/lottery/lottery.h"
#include "commands/CommandBase.h"
#include "controller/lottery/QJLotteryController.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/wireData.h"

static int diamonds(server::Player& lord) { return lord.section("resource").getInt("diamond"); }

TEST_CASE("two multipliers and a prize: added up, for 30 diamonds, and all of it stands after a new login") {
    Game game({.level = 12});
    const int before = held(itemIds::kSpeedUp5m), diamondsBefore = data().resourceInfo.diamond;
    game.play("server lottery 200 201 200200; login; tap 9990010; until QJLotteryActView 3; wait 1; tap m_breakBtn; "
              "until QJLotteryActRewardView 3; wait 1");
    const auto shoot = [&](int target) {
        game.play(fmt::format("tap target {}; wait .5", target));
        if (game.find("YesNoDialog")) game.play("tap m_btnOk");
        game.wait(4);
    };
    const auto canEnd = [&] { return dynamic_cast<ControlButton*>(game.find("m_endTrainBtn"))->isEnabled(); };
    for (int target : {0, 4}) {
        shoot(target);
        CHECK_FALSE(canEnd());  // there is nothing yet to multiply
    }
    shoot(8);
    CHECK(canEnd());
    const long long prize = luckyDraw().shots.at(2).prize.count;
    CHECK(factorOf(luckyDraw().shots, 2) == 5);
    CHECK(held(itemIds::kSpeedUp5m) == before + 5 * prize);
    CHECK(data().resourceInfo.diamond == diamondsBefore - 30);
    CHECK(diamonds(game.player()) == diamondsBefore - 30);
    CHECK((game.find("won 2") && !game.find("target 4") && game.find("target 5")));

    game.logInAgain();
    CHECK((luckyDraw().shots.size() == 3 && held(itemIds::kSpeedUp5m) == before + 5 * prize));
    game.play("tap 9990010; until QJLotteryActRewardView 3; wait 1; tap m_endTrainBtn; wait .5; tap m_notEndBtn; until QJLotteryActView 3");
    CHECK(luckyDraw().board.empty());
    game.play("tap m_refreshBtn; wait 2");  // the day's first one is free
    CHECK((luckyDraw().board.size() == kDrawPrizes && luckyDraw().getLotteryCost1() == 20));
    for (int refusal = 0; refusal < 2; ++refusal) game.play("tap m_refreshBtn; until YesNoDialog 1; wait .5; key back; wait .5");
    const int goldBefore = gold();
    game.play("tap m_refreshBtn; wait 1; tap m_btnOk; wait 1");
    game.tapTwice("m_refreshBtn");
    game.wait(1);
    CHECK(gold() == goldBefore - 20 - 50);  // the tap that follows at once isn't meant for a third
    game.jump(86400);
    CHECK(luckyDraw().getLotteryCost1() == 0);
}

TEST_CASE("the first board is the same however often it is put away") {
    Game game({.level = 12});
    const auto board = [] {
        std::vector<int> ids;
        for (const auto& prize : luckyDraw().board) ids.push_back(prize.id);
        return ids;
    };
    const std::vector<int> first = board();
    REQUIRE(first.size() == kDrawPrizes);
    for (int i = 0; i < 3; ++i) {
        game.as(game.player(), "lottery.cancel");
        game.logInAgain();
        CHECK(board() == first);
    }
}

TEST_CASE("nine shots cost 1,550 diamonds; one that is asked for again is answered again, and odd ones are refused") {
    Game game({.level = 12});
    server::Player& ann = game.addLord("Ann", 12);
    int times = 0;
    const auto shoot = [&](int position) -> Dictionary& {
        return game.as(ann, "lottery.start", fmt::format(R"({{"type": "2", "position": "{}", "times": "{}"}})", position, times));
    };
    CHECK(shoot(0).getString("errorCode") == "lottery_target_used");  // there is no board yet
    CHECK(game.as(ann, "lottery.start", R"({"type": "1", "times": "0"})").getInt("todayCount") == 1);

    const int before = diamonds(ann);
    int won = 0;
    for (int position = 0; position < kDrawPrizes; ++position) {
        if (position == 1) {  // the first was free
            const int own = diamonds(ann);
            ann.section("resource").set("diamond", 9);
            CHECK(shoot(position).getString("errorCode") == "170101");
            ann.section("resource").set("diamond", own);
        }
        const Dictionary& reply = shoot(position);
        REQUIRE(reply.getInt("times2") == times + 1);
        const Dictionary& prize = *reply.getDictionary("rewards");
        if (prize.getInt("type", -1) == Reward::kDiamond) won += prize.getInt("value");
        if (position == 4) CHECK(shoot(5).getInt("position") == 4);  // its answer was lost
        if (position == kDrawPrizes - 1) CHECK(prize.getInt("rewardId") == 1);
        ++times;
        if (position == 4) CHECK(shoot(2).getString("errorCode") == "lottery_target_used");
    }
    CHECK(diamonds(ann) == before + won - 1550);
    CHECK(game.as(ann, "lottery.start", R"({"type": "1", "times": "1"})").getString("errorCode") == "lottery_board_open");
}

TEST_CASE("a draw that wins something at once leaves the board as it is") {
    Game game({.level = 12});
    const std::vector<DrawPrize> board = luckyDraw().board;
    REQUIRE(board.size() == kDrawPrizes);
    for (const char* won :
         {R"({"rewardId": 0, "type": 7, "value": {"itemId": 200202, "count": 41, "rewardAdd": 1, "uuid": "u"}})",
          R"({"rewardId": 7, "items": [{"type": 7, "value": {"itemId": 200202, "count": 42, "rewardAdd": 1, "uuid": "u"}}]})"}) {
        game.answer("lottery.start", wireData(fmt::format(R"({{"rewards": {}}})", won)));
        luckyDraw().startLottery()->sendAndRelease();
        game.wait(.3);
    }
    CHECK(held(itemIds::kSpeedUp1h) == 42);
    CHECK(luckyDraw().board == board);
}

TEST_CASE("a shot's answer without a position, or with none of the nine, is about the target that was chosen") {
    Game game({.level = 12});
    game.play("tap 9990010; until QJLotteryActView 3; wait 1; tap m_breakBtn; until QJLotteryActRewardView 3; wait 1");
    size_t target = 0;
    for (const char* odd : {"", R"("position": 99,)", R"("position": -1,)", R"("position": 2147483648,)"}) {
        game.answer("lottery.start", wireData(fmt::format(R"({{{} "rewards": {{"rewardId": 200}}}})", odd)));
        game.play(fmt::format("tap target {}; wait .5", target));
        if (game.find("YesNoDialog")) game.play("tap m_btnOk");
        game.wait(3);
        REQUIRE(luckyDraw().shots.size() == target + 1);
        CHECK(luckyDraw().shots[target].position == int(target));
        CHECK_FALSE(game.find(fmt::format("target {}", target)));
        ++target;
    }
}

TEST_CASE("a shared board is shown, unless it is odd") {
    Game game;
    const std::string good =
        "200201,2,0,0;200200,5,1,1;200205,1,2,0;200005,1,3,3;200,1,4,2;200201,1,5,0;200200,2,6,0;200010,1,7,0;200204,1,8,0;";
    CHECK(openSharedDraw(good));
    closeAllWindows();
    for (const char* odd : {"",
                            ";;;;;;;;;",
                            "200201,2,0,0;200200,5,1,1;",
                            "1,1,9,0;1,1,1,0;1,1,2,0;1,1,3,0;1,1,4,0;1,1,5,0;1,1,6,0;1,1,7,0;1,1,8,0;",
                            "99999999,1,0,0;1,1,1,0;1,1,2,0;1,1,3,0;1,1,4,0;1,1,5,0;1,1,6,0;1,1,7,0;1,1,8,0;"})
        CHECK_MESSAGE(!openSharedDraw(odd), odd);
}

TEST_CASE("a refused or lost board, shot or end leaves the draw usable") {
    replayWithMishaps({.level = 12},
                      "server lottery 200200; tap 9990010; until QJLotteryActView 3; wait 1; tap m_breakBtn; "
                      "until QJLotteryActRewardView 3; wait 1; tap target 0; wait 4; tap m_endTrainBtn; wait .5; tap m_notEndBtn; "
                      "until QJLotteryActView 3; tap m_refreshBtn; wait 2",
                      [](Game&, const Mishap& mishap) {
                          CHECK_FALSE(luckyDraw().isBusy());
                          CHECK((mishap.wasTold || mishap.isLost || !mishap.request.starts_with("lottery.")));
                      });
}

TEST_CASE("diamonds of the draw are points of the shooting contest, whose stages pay once") {
    Game game({.level = 12});
    game.play("server event 57009 start 7200; login");
    server::Player& ann = game.addLord("Ann", 12);
    game.as(ann, "lottery.start", R"({"type": "1", "times": "0"})");
    for (int shot = 0; shot < 6; ++shot)
        game.as(ann, "lottery.start", fmt::format(R"({{"type": "2", "position": "{0}", "times": "{0}"}})", shot));
    const Dictionary& contest = game.as(ann, "shooting.activity.start");
    CHECK(contest.getInt("shootingTotal") == 300);
    CHECK(contest.getArray("shootingReward")->count() == 5);
    CHECK(game.as(ann, "shooting.activity.reward", R"({"id": "87202"})").getArray("reward")->count() == 2);
    for (const char* id : {"87202", "87203", "nothing"})
        CHECK(game.as(ann, "shooting.activity.reward", fmt::format(R"({{"id": "{}"}})", id)).has("errorCode"));
}
