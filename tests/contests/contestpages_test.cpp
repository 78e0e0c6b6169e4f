// The contests' windows, played from the city.
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/CommandBase.h"
#include "controller/contests/ScoreEvents.h"
#include "controller/events/ActivityController.h"
#include "tests/alliance/alliancegame.h"
#include "tests/payment/buyer.h"
#include "tests/wireData.h"
#include "view/contests/contests.h"

static void openFromList(Game& game, const std::string& before, const char* event, const char* window) {
    game.play(before + "; login; wait 1");
    tapEventIcon(game, "TheActivity");
    game.play(fmt::format("until ActivityListView 3; wait 1; tap event:{}; until {} 3; wait 1", event, window));
}
static std::string frameOf(Game& game, const char* sprite) {
    auto* shown = dynamic_cast<Sprite*>(game.find(sprite));
    REQUIRE(shown);
    return shown->getSpriteFrame() == CCLoadSprite::loadResource("Commond7_5_11_open.png") ? "open" : "closed";
}

TEST_CASE("the players' contest: points open a crate and fill half the bar, and ranks lead to rewards") {
    Game game(kLeader);
    openFromList(game, "server event 57012 start 5400; server event 57012 soon 90000", "57012", "ScoreTableView");
    const std::vector<int> targets = scores().of(kPersonalScore).stage->targets;
    const int points = (targets[0] + targets[1]) / 2;
    game.play(fmt::format("server score 57012 {}; wait 1", points));
    CHECK(game.text("m_scoreLabel") == CC_CMDITOA(points));
    CHECK(frameOf(game, "m_box1OpenIcon") == "open");
    CHECK(game.find("m_bar")->getScaleX() == doctest::Approx(.5).epsilon(.001));
    game.play("tap m_touch1Node; until SingleScoreRwdPopView 2; wait .5");
    CHECK(game.text("m_info3Label") == CC_CMDITOA(targets[0]));
    game.play("tap 320,20; wait 1");

    game.play(fmt::format("server score 57012 {}; wait 1", targets[1] - points));  // the open page follows
    CHECK(game.text("m_scoreLabel") == CC_CMDITOA(targets[1]));
    game.reconnect([&] { game.play("server score 57012 7"); });
    game.wait(1);
    CHECK(game.text("m_scoreLabel") == CC_CMDITOA(targets[1] + 7));
    game.play("server lord Rival 12; server score 57012 9000000 Rival");
    game.skip(60);  // the open page asks for its place each minute
    CHECK(game.text("m_cup2Label") == lang("150594", 2));
    game.play("tap m_rankNode; until SingleScoreRankView 2; wait 1; tap m_historyBtn; until SingleScoreHistoryRankView 2; wait 1");
    game.play("tap m_text1; until ChestRDView 3; key back; wait 1");
    game.jump(5400);  // the contest ends
    game.play("wait 2; key back; wait 1");
    CHECK(game.text("m_info3Label") == lang("150290"));
    game.play("key back; wait 1");  // his points stay in sight
    CHECK(game.text("m_scoreLabel") == CC_CMDITOA(targets[1] + 7));
    game.play("tap m_rankNode; until SingleScoreHistoryRankView 2; wait 1");  // and the ranks that it had
    CHECK(game.find("Rival"));
}

TEST_CASE("rank 7 is marked among 4-10, and its places come first") {
    Game game({.level = 12});
    ScoreTable& table = scores().of(kPersonalScore);
    table.rank = 7;
    for (auto [first, last] : {std::pair{1, 1}, {2, 2}, {3, 3}, {4, 10}, {11, 50}, {51, 100}})
        table.brackets.push_back({first,
                                  last,
                                  first == last ? CC_ITOA(last) : fmt::format("{}-{}", first, last),
                                  {Reward::item(itemIds::kSpeedUp1h, 2), {Reward::kGold, 0, 100}, Reward::item(itemIds::kFuel50k)}});
    openScoreRanking(kPersonalScore);
    game.wait(1);
    CHECK(game.find(lang("150311", "4-10")));
    CHECK(game.find(lang("150702")));
    CHECK_FALSE(game.find(lang("150311", "2")));
    game.play("drag 320,700 320,300 0.5; wait 1.5; tap m_historyBtn; until SingleScoreHistoryRankView 2; wait 1; key back; wait 1");
    CHECK(game.find(lang("150311", "2")));  // he reads on where he was
}

TEST_CASE("a contest that waits: a notice on the HUD leads to it, and its window closes at the start") {
    Game game({.level = 12});
    game.play("server event 57012 soon 500; login; wait 3; tap " + lang("150602") + "; until SingleScoreWaiteView 2; wait 1");
    CHECK(game.text("m_readyTime").find("00:0") != std::string::npos);
    game.jump(500);
    game.wait(2);
    CHECK_FALSE(game.find("m_readyTime"));
}

TEST_CASE("without an alliance its contest leads to the lobby; one founded meanwhile has its place with its first points") {
    Game game({.level = 12});
    openFromList(game, "server event 57013 start; server event 57024 start; server score 57024 4000", "57013", "JoinAllianceView");
    game.as(game.player(), "al.create", R"({"name": "Loud ones"})");
    openFromList(game, "close", "57024", "ScoreTableView");
    game.play("server score 57024 5; wait 1; tap where; until SingleScoreRankView 2; wait 1");
    CHECK(game.text("m_info3Label") == "1");
}

TEST_CASE("the States' contest: a science opens a tier once, and the leader gives 500 points") {
    Game game({.level = 12, .prepare = foundWolves});
    game.addLord("Anna", 12);
    openFromList(game,
                 "server for Anna alliance join IRW; server science 711000 1; server event 57014 start; server score 57014 20000",
                 "57014",
                 "CountrySingleFlyHint");
    CHECK(game.find(lang("79000046", 1)));
    game.play("wait 12; key back; until ActivityListView 2; wait 1; tap event:57014; until ScoreTableView 3; wait 4");
    CHECK_FALSE(game.find("m_shuoming"));
    CHECK((game.text("m_scoreLabelC") == "2.0K" && game.find("m_Level1S")));

    game.play(
        "drag 320,300 320,700 .3; wait 1; tap m_allotBtn; until AllianceInviteView 3; wait 1; tap Anna; until DistributionScoreView 3; wait 1");
    CHECK_FALSE(isEnabled(game, "m_allotBtn"));
    game.play("tap m_editNode; type 500\\n; wait .6");
    constexpr const char* kGive = "tap m_allotBtn; wait 1; tap m_btnOk; wait 1";
    strike(game, "hero.event.sbfok.assign", kGive, [] { CHECK(scores().remainScore == 2000); });
    game.play(kGive);
    CHECK(game.sent("hero.event.sbfok.assign").back()->getInt("score") == 500);
    CHECK(game.text("m_popUpTips") == lang("79000224", "1,500"));
    CHECK(scores().remainScore == 1500);
}

TEST_CASE("an alliance's page shows its members' sum and what each brought in, and follows them") {
    Game game({.level = 12, .prepare = foundWolves});
    server::Player& anna = game.addLord("Anna", 12);
    openFromList(game,
                 "server for Anna alliance join IRW; server event 57013 start; server score 57013 6000; server score 57013 5000 Anna",
                 "57013",
                 "ScoreTableView");
    CHECK(game.text("m_scoreLabel") == "11,000");
    game.play("server score 57013 2000 Anna; wait 1");
    CHECK(game.text("m_scoreLabel") == "13,000");
    const Dictionary& seen = game.as(anna, "hero.event.info.get", R"({"activityId": "57013"})");
    CHECK(seen.getArray("eventList")->getDictionary(0)->getDictionary("userScore")->getInt("score") == 13000);
    game.play("tap m_rankNode; until SingleScoreRankView 2; wait 1; tap m_conRankBtn; until SingleScoreHistoryRankView 2; wait 1");
    CHECK((game.find("+7,000") && game.find("+6,000")));
}

TEST_CASE("the merger: both phases, the leading State, its contest, and a shop that sells its last row") {
    Game game(kLeader);
    openFromList(game, "server event 57023 start 604800; server event 57024 soon 259200", "57023", "MergePopupView");
    CHECK(game.text("m_cdText") == lang("79001015"));
    game.jump(3 * 86400 + 5);
    game.play("server score 57024 4000; wait 2");
    CHECK(game.text("m_cdText") == lang("79001025"));
    game.play("tap m_storeBtn; wait 1; drag 320,300 320,720 .3; wait 1");
    constexpr const char* kBuy = "tap offer:9160108; until StoreBuyConfirmDialog 2; wait 1; tap m_btnOk; wait 4";
    strike(game, "merge.item.buy", kBuy, [&] {
        if (game.find("StoreBuyConfirmDialog")) game.play("key back; wait 1");
        CHECK(game.text("m_itemLab") == "500");
    });
    game.play(kBuy);
    CHECK(game.text("m_itemLab") == "320");

    game.play("tap m_StrongerBtn; wait 1.5");
    CHECK_FALSE(game.text("m_stateLabel").empty());
    game.play("tap " + lang("79001057") + "; until ScoreTableView 3; wait 1");
    CHECK(game.find("4,000"));  // his own, below the alliance's

    game.play("key back; wait 1; tap event:57023; wait 1; tap m_StrongerBtn; wait 1");
    game.jump(4 * 86400);  // it ends, and who has won still stands there
    game.play("wait 2; tap " + lang("79001057") + "; until ScoreTableView 3");
}

TEST_CASE("the staged contest: targets, places, past rounds, and the next stage on the open page") {
    Game game(kLeader);
    openFromList(game, "server event 57000 start 600000", "57000", "ActivityBeginView");
    const Array& targets = *game.as(game.player(), "score.info").getArray("reward");
    const int first = targets.getDictionary(0)->getInt("score"), second = targets.getDictionary(1)->getInt("score");
    game.play(fmt::format("server score 57000 {}; wait 1", first / 2));
    CHECK((game.text("m_sorceNum") == CC_CMDITOA(first / 2) && game.text("m_targetTxt1") == CC_CMDITOA(first)));
    CHECK(game.find("m_progressBar")->getScaleX() == doctest::Approx(.15));
    game.play(fmt::format("server score 57000 {}; wait 1", second / 2));
    CHECK(game.find("m_progressBar")->getScaleX() == doctest::Approx(.49));
    CHECK(game.text("m_trTxt1") == lang("115216"));
    game.play("tap m_tab3; wait .5; server lord Rival 12; server score 57000 9000000 Rival");
    game.skip(60);
    CHECK(game.text("m_rankNum") == "2");
    CHECK_FALSE(game.find("m_tab3_grey"));  // where he reads, the page stays
    game.answer("score.info", nullptr);     // on a slow line
    game.skip(60);
    CHECK_FALSE(game.find("WaitInterface"));
    game.play("tap m_tab2; wait .5; tap " + lang("105823") +
              "; until ActivityRewardView 2; wait 1; tap m_rankBG; wait .5; key back; until ActivityBeginView 2; wait 1");
    const size_t asked = game.sent("score.info").size();
    postNotification("msg_activity_event_change");  // as a script may
    game.wait(0.5);
    CHECK(game.sent("score.info").size() == asked + 1);
    game.play("server event 57000 stage; wait 1.5");
    CHECK((game.text("m_sorceNum") == "~" && game.text("m_trTxt1") == lang("105817")));
    openPastRankings(kPastRounds);
    game.wait(1);
    CHECK(game.find(lang("105826", 1)));
    game.play("tap m_btnHistory; wait 1");
    CHECK(game.sent("score.top.history").size() == 1);

    game.play("close; wait .5");
    game.answer("score.info", nullptr);
    openStagedContest();
    game.wait(0.5);
    CHECK(game.find("WaitInterface"));  // there is nothing to read yet
}

TEST_CASE("what was reached in the staged contest stays in sight until the next one begins") {
    Game game(kLeader);
    openFromList(game, "server event 57000 start 60; server event 57000 soon 300", "57000", "ActivityBeginView");
    game.play("server score 57000 3000; wait 1");
    game.skip(120);
    CHECK(game.text("m_sorceNum") == "3,000");
    game.skip(240);
    CHECK(game.text("m_sorceNum") == "~");
}

TEST_CASE("refused or lost, a contest's requests leave its page usable") {
    replayWithMishaps(
        kLeader,
        "server event 57012 start 5400; server score 57012 2400; login; open SingleScoreActiveView; wait 1; tap m_rankNode; wait 1; "
        "tap m_historyBtn; wait 1; tap m_text1; wait 1",
        [](Game& game, const Mishap&) {
            closeAllWindows();
            game.play("open SingleScoreActiveView; wait 1.5; tap m_rankNode; until SingleScoreRankView 3");
        });
}

TEST_CASE("the HUD's icon shows both States and sells a gift") {
    Buyer game;
    game.play("server event 57014 start; login; wait 1");
    tapEventIcon(game, "StatesContest");
    game.play("until CountryActiveView 3; wait 1.5");
    CHECK((game.find("Ferrowmark") && game.find("Saltmarsh") && game.find(lang("79000187"))));
    game.answer("hero.event.info.get",
                wireData(R"({"vsCountry": [{"banner": "State1", "score": 3000}, {"banner": "State2", "score": 1000}]})"));
    scores().getSingleScoreData("57014")->sendAndRelease();
    game.wait(.5);
    CHECK(game.find("m_blueBar")->getScaleX() == doctest::Approx(.75));
    game.play("tap m_buyBtn; wait 1");
    CHECK(game.gained() == 2100);
}

TEST_CASE("odd replies leave an open page as it is") {
    Game game({.level = 12});
    game.play("server event 57012 start 5400; server score 57012 2400; login; open SingleScoreActiveView; wait 1.5");
    for (const char* odd :
         {"{}",
          R"({"type": 99, "eventList": [{}]})",
          R"({"type": "x", "vsCountry": [3]})",
          R"({"type": 3, "vsCountry": [{"score": "many"}, {}], "eventList": [5, {"t": 3, "et": "99999999999999", "target": "1|2"}]})"}) {
        INFO(odd);
        game.answer("hero.event.info.get", wireData(odd));
        scores().getSingleScoreData("57012")->sendAndRelease();
        game.wait(.3);
        CHECK(game.text("m_scoreLabel") == "2,400");
    }
    game.push("push.act.score.obtain", wireData(R"({"type": 77, "score": 5})"));
    game.push("push.act.score.obtain", wireData(R"({"type": 1, "score": 5, "actId": "of another"})"));
    game.wait(.3);
    CHECK(game.text("m_scoreLabel") == "2,400");
    game.play("open CountryScoreActiveView; wait 1.5");
}
