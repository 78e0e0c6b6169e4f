// The day's chests and the ranking of the day's donors.
#include "engine/host/settings.h"
#include "records/mail/mailTypes.h"
#include "server/mail/mail.h"
#include "servicesgame.h"

static constexpr double kDay = 86400;
static void passMidnight(Game& game) {
    game.jump(kDay - std::fmod(game.now(), kDay) + 5);
    game.wait(1);
}
static bool hasNotice(const server::Player& lord) {
    return std::ranges::count(server::mailsOf(lord.uid), int(mailType::leaderNotice), &server::StoredMail::type);
}

TEST_CASE("chests: two open with 12 signed in, the leader reminds the others of the third, and midnight shuts all") {
    Game game(kLeader);
    server::Player& ann = addFellow(game, "Ann");
    server::Player& fellow = server::lord(server::allianceOf(game.player())->members[3].uid);
    game.play("open AllianceSignView; wait 1");
    CHECK(ownAlliance().signCount == 13);  // with Ann
    CHECK(ownAlliance().allianceWageNum == 2);
    const int speedUps = held(itemIds::kSpeedUp5m);
    game.play("tap m_rewardButton; wait 2");
    CHECK((held(itemIds::kSpeedUp5m) == speedUps + 2 && ownAlliance().allianceWageNum == 1));
    game.loseAnswer("al.signreward");
    game.play("tap chest:1; until RwdShowView 1; wait .5; tap m_btnOk; wait 1");
    game.reconnect();
    CHECK((!game.find("RwdShowView") && ownAlliance().allianceWageNum == 0 && !game.find("m_rewardButton")));
    CHECK((isEnabled(game, "m_noticeBtn") && !hasNotice(fellow)));
    game.play("tap m_noticeBtn; wait 1");
    CHECK((!isEnabled(game, "m_noticeBtn") && hasNotice(fellow) && hasNotice(ann)));
    game.skip(400);
    CHECK(ownAlliance().signCount > 15);  // some come when they are asked

    passMidnight(game);
    CHECK((ownAlliance().signCount == 2 && me().alSignRewardLog.empty() && ownAlliance().allianceWageNum == 0));
    CHECK(errorOf(game, game.player(), "al.signreward", R"({"condition": "3"})") == "77000030");
}

TEST_CASE("chests: 500 given in a day open the first one; a lord opens two, wherever he is") {
    Game game(kLeader);
    CHECK(ownAlliance().allianceCurrentContribution == 400);
    game.play("open AllianceSignView; wait 1; drag 480,600 160,600 .3; wait 1");
    CHECK_FALSE(game.find("m_rewardButton"));
    for (int time = 0; time < 5; ++time) game.as(game.player(), "al.science.donate", R"({"scienceId": 801000, "option": 1})");
    game.wait(1);
    CHECK((ownAlliance().allianceCurrentContribution == 500 && ownAlliance().allianceContributionRewardNum == 1));
    game.play("tap m_rewardButton; wait 2");
    CHECK((ownAlliance().greenState == 0 && ownAlliance().allianceContributionRewardNum == 0));
    CHECK(errorOf(game, game.player(), "al.contribution.accept", R"({"greenState": 0})") == "77000070");  // not twice
    game.play("tap m_ProgressBarNode; until AllianceSignDetailed 1");

    server::Player& ann = addFellow(game, "Ann");
    CHECK(errorOf(game, ann, "al.contribution.accept", R"({"greenState": 1})") == "E100085");  // not out of turn
    CHECK(errorOf(game, ann, "al.contribution.accept", R"({"greenState": 0})").empty());
    server::leaveAlliance(ann);
    server::foundAlliance(ann, "Own Way", "OWN");
    CHECK(server::describeAlliance(*server::allianceOf(ann), ann)->getInt("signcount") == 1);  // he signs in wherever he is
    server::addContribution(ann, *server::allianceOf(ann), 0, 5000);
    CHECK(errorOf(game, ann, "al.contribution.accept", R"({"greenState": 1})").empty());
    CHECK_FALSE(errorOf(game, ann, "al.contribution.accept", R"({"greenState": 2})").empty());
}

TEST_CASE("chests: those of the daily tasks open beside them") {
    Game game(loneLeader());
    const int waiting = ownAlliance().allianceActiveRewardNum;
    REQUIRE(waiting > 0);
    game.play(
        "open AllianceSignView; wait 1; drag 160,600 480,600 .3; wait 1; tap activity crate 20; until DailyActiveBoxInfoView 1; wait .5; tap m_okBtn; wait 2");
    CHECK((game.sent("daily.quest.reward").size() == 1 && ownAlliance().allianceActiveRewardNum == waiting - 1));
    game.play("tap task:2700009; until DailyActiveItemInfoView 1; wait .5; tap m_goBtn; wait 2");
    CHECK_FALSE(game.find("AllianceSignView"));
}

TEST_CASE("donors: today's list begins anew at midnight, once, and who is expelled is gone from all") {
    Game game(loneLeader());
    server::Player& ann = addFellow(game, "Ann");
    server::addContribution(ann, *server::allianceOf(ann), 10, 120);
    game.play("open AllianceDonateRankView; wait 1");
    const auto rowOf = [&](const char* value) { return game.find(value); };
    CHECK((game.find("Ann") || game.find("(IRW)Ann")));
    CHECK(rowOf("120"));
    game.play("open PlayerRankListView; wait 1");
    server::addContribution(ann, *server::allianceOf(ann), 10, 30);
    game.play("key back; wait 1");
    CHECK(rowOf("150"));
    for (const char* tab : {"m_weekBtn", "m_historyBtn"}) {
        game.play(fmt::format("tap {}; wait 1", tab));
        CHECK(rowOf("150"));
    }
    game.play("tap m_todayBtn; wait 1");
    game.forgetSent();
    passMidnight(game);
    game.skip(90);
    CHECK((game.sent("al.donate.rank.today").size() == 1 && !rowOf("150")));
    game.play("tap m_weekBtn; wait 1");
    game.play("server for Ann alliance expel");
    postNotification("msg_alliance_data_change", String::create(ann.uid));
    for (const char* tab : {"m_historyBtn", "m_todayBtn", "m_weekBtn"}) {
        game.play(fmt::format("tap {}; wait 1", tab));
        CHECK_FALSE(rowOf("150"));
    }
}
