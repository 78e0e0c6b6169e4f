// Records, pushes and requests of services, on data written by hand.
#include "alliancegame.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "records/alliance/AllianceTeamInfo.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "tests/wireData.h"

TEST_CASE("alliance records: entries of the log, also odd ones") {
    Game game;
    const struct {
        const char* json;
        std::string text;
        worldGrid::Place place = {};
    } cases[] = {
        {R"({"t": 1, "p": ["7", "Ann", "12", "30", "OWL", "Bo"]})",
         lang("115226", "Ann", "12,30", "(OWL)Bo"),
         placeAt(worldGrid::indexOf({12, 30}))},
        {R"({"t": 1, "p": ["7", "Ann", "12", "30", "OWL", "Bo", "2"]})",
         lang("115226", "Ann", "12,30 #2", "(OWL)Bo"),
         placeAt(worldGrid::indexOf({12, 30}), 2)},
        {R"({"t": 0, "p": ["7", "Ann", "3", "14", "30", "", "Bo"]})",
         lang("115225", "Ann", CCCommonUtils::getResourceProductByType(3), "14,30", "Bo"),
         placeAt(worldGrid::indexOf({14, 30}))},
        {R"({"t": 0, "p": ["7", "Ann", "3", "14", "30", "OWL"]})", lang("115225", "", "", "", "")},
        {R"({"t": 9, "p": ["Ann", "18", "3"]})", lang("115402", "Ann", lang("115376"))},
        {R"({"t": 10, "p": ["Ann", "99", "3"]})", lang("115401", "Ann", "")},
        {R"({"t": 3, "p": "Ann"})", lang("115228", "")},
        {R"({"t": 77})", ""},
    };
    for (const auto& each : cases) {
        CAPTURE(each.json);
        AllianceEventInfo event;
        event.parse(*wireData(each.json));
        CHECK(event.getContent() == each.text);
        CHECK(event.place == each.place);
    }
}

TEST_CASE("alliance records: war lists, bulletins and group purchases") {
    Game game;
    AllianceTeamInfo team;
    for (auto [json, type] : {std::pair{R"({"teamId": "4", "mySide": 1})", 2},
                              {R"({"mySide": 1})", 0},
                              {R"({"mySide": 0})", 1},
                              {R"({"teamId": "4", "monsterCount": 1})", 1},
                              {R"({"mySide": 1, "monsterCount": 5})", 3}}) {
        team.parseInfo(*wireData(json));
        CHECK(team.battleType == type);
    }
    team.parseInfo(*wireData(R"({"attackUid": "2", "maxSoldiers": 90, "currSoldiers": 30, "member": [{"uid": "1"}, 5, {"uid": "2"}],
                                "territoryFight": "1", "territory": {"name": "Keep", "tItemId": "6002", "updateTime": 1500}})"));
    REQUIRE(team.member.size() == 2);
    CHECK((!team.member[0]->isLeader && team.member[1]->isLeader && team.member[0]->teamSoldier == 60));
    CHECK((team.territoryName == "Keep" && team.territoryCrashTime == 1.5 && team.territoryStat == -1));
    CHECK(team.territoryId == "6002");  // whose picture its row shows

    AllianceFightInfo fight;
    fight.parseInfo(R"({"time": 1600000001000, "att": {"res": [{"t": 3, "v": 20}, {"t": 0, "v": 0}]}})");
    CHECK((fight.time == 1600000001000 && fight.reward == CCCommonUtils::getResourceNameByType(3) + ":20,"));
    fight.parseInfo("{}");
    CHECK(fight.reward == "0");

    AllianceExchangeInfo& purchase = allianceExchangeInfo();
    purchase.parseInfo(*wireData(R"({"allianceGroupPurchaseObj": [{"key": "k10"}, {"key": "k2"}, {"key": "x"}], "self": {"times": 2},
                                    "m": [{"uid": "9", "times": 3}]})"));
    game.push("push.al.group.purchase", wireData(R"({"uid": "9", "times": 1})"));
    game.wait(1);
    CHECK((purchase.groupPurchases[0].order == 0 && purchase.groupPurchases[2].order == 10));
    CHECK(std::vector{purchase.getTotalGetCount(), purchase.getPlayerBuyCount(), purchase.getBuyCountWithUID("9")} == std::vector{6, 2, 4});
}

TEST_CASE("alliance records: help that is refused is still to be asked for, or given") {
    Game game(loneLeader());
    ownAlliance().helpCount = 3;
    queue().canHelp = true;
    game.refuse("al.helpall");
    game.refuse("al.callhelp");
    alliances().sendHelpAllToServer();
    alliances().callHelp(kFirstBuilder);
    CHECK((ownAlliance().helpCount == 0 && !queue().canHelp));
    game.wait(1);
    CHECK((ownAlliance().helpCount == 3 && queue().canHelp && !game.find(lang("115215"))));

    for (auto [answers, left] : {std::pair{3, 3}, {5, 2}}) {
        game.push("push.al.help.update", wireData(fmt::format(R"({{"senderId": "9", "nowCount": {}, "maxCount": 5}})", answers)));
        game.wait(1);
        CHECK(ownAlliance().helpCount == left);
    }
    const long long end = (data().getTimeStamp() + 500) * 1000LL;
    game.push("push.al.help.update",
              wireData(fmt::format(
                  R"({{"senderId": "{}", "queueId": "{}", "updateTime": {}, "reduceSec": 61999}})", me().uid, queue().uuid, end)));
    game.wait(0.2);
    CHECK((queue().finishTime == data().changeTime(double(end / 1000)) && queue().helpReduceTime == 61));
}

TEST_CASE("alliance records: a science's push counts once, also when nothing was known of it") {
    Game game;
    allianceState().sciences.emplace(7, *Dictionary::create());
    for (int time = 0; time < 2; ++time) game.push("push.al.science", wireData(R"({"scienceId": 7, "para1": "50;51", "para2": "3.5"})"));
    game.wait(1);
    CHECK(allianceState().scienceEffects == std::map<int, float>{{50, 3.5f}, {51, 3.5f}});
}
