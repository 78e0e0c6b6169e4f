// The leaderboards and the way to them.
#include "engine/host/java_bridge.h"
#include "server/marches/march.h"
#include "servicesgame.h"
#include "tests/wireData.h"
#include "view/allianceservices/allianceservices.h"

TEST_CASE("rankings: the profile leads to seven boards, and their rows to lords and alliances") {
    Game game(kLeader);
    game.play("tap m_playerBG; wait 1; tap " + lang("108100") + "; until AllRankListPopUpView 1; wait 1");
    for (auto [board, request] : {std::pair{30, "get.kingdom.score"},
                                  {20, "alliance.rank"},
                                  {21, "kill.al.rank"},
                                  {1, "server.rank"},
                                  {2, "kill.rank"},
                                  {3, "building.rank"},
                                  {4, "level.rank"}}) {
        closeAllWindows();
        openRanking(board);
        game.wait(1);
        CHECK(game.sent(request).size() == 1);
        CHECK(game.find("m_text1"));
    }
    closeAllWindows();
    game.answer("get.kingdom.score", wireData(R"({"arr":[{"serverId":99,"winScore":5}]})"));
    openRanking(30);
    game.wait(1);
    CHECK(game.text("m_rankText") == lang("79000406"));
    CHECK_FALSE(game.find("m_text1"));
    closeAllWindows();
    openRanking(20);
    game.play("wait 1; tap (BAS)Last Bastion; until CheckAllianceInfoView 1; wait 1");
    CHECK(game.find("Last Bastion"));
    closeAllWindows();
    openRanking(1);
    game.play("wait 1; tap m_text1; until PlayerInfoBtnPopUpView 1");
}

TEST_CASE("rankings: a place beyond the list is the true one, and an upgrade changes it") {
    Game game(kLeader);
    const auto placeIn = [&](const char* request) { return game.as(game.player(), request).getInt("selfRanking"); };
    const Dictionary& byPower = game.as(game.player(), "server.rank");
    CHECK((byPower.getArray("serverRanking")->count() == 100 && byPower.getInt("selfRanking") > 100));
    openRanking(1);
    game.wait(1);
    CHECK(game.text("m_rankText") == lang("108104", byPower.getInt("selfRanking")));
    const int before = placeIn("building.rank");
    server::placeBuilding(game.player(), server::kHeadquarters, 0, 30, 0);
    CHECK((placeIn("building.rank") < before && placeIn("building.rank") == 1));
    const int kills = placeIn("kill.rank");
    game.player().section("_record").set("armyKill", 100000000);
    CHECK((placeIn("kill.rank") == 1 && kills > 1 && placeIn("kill.al.rank") == 1));
}

TEST_CASE("rankings: a guest in another State sees the boards of his own, and its alliances") {
    Game game(kLeader);
    game.play("server visit 2 on; server item 200002 1");
    game.as(game.player(), "cross.world.mv", R"({"type": 1, "serverId": 2, "itemUUid": "item200002"})");
    game.logInAgain();
    REQUIRE(game.player().kingdom() == server::kSecondKingdom);
    openRanking(30);
    game.wait(1);
    CHECK(game.text("m_rankText") == lang("79000403", 1));
    openRanking(20);
    game.play("wait 1; tap (BAS)Last Bastion; wait 1");
    CHECK(game.text("m_nameTxt").ends_with("Last Bastion"));
}

TEST_CASE("rankings: a merger brings two lists, and the platform signs in and out") {
    Game game(kLeader);
    game.play("server event 57023 start");
    game.logInAgain();
    openRanking(1);
    game.play("wait 1; tap m_btnHefu; wait 1");
    REQUIRE(game.sent("server.rank").size() == 2);
    CHECK((game.sent("server.rank")[0]->getInt("ismerge") == 1 && game.sent("server.rank")[1]->getInt("ismerge") == 0));
    CHECK(game.find("m_text1"));

    closeAllWindows();
    data().publishRegion = "market_global";
    openRankings();
    game.play("wait 1; tap m_gameCenterBtn; wait 1; tap m_achievementsBtn; wait .5");
    CHECK(game.find(lang("desktop_platform_screen")));
    game.play("wait 4; tap m_gameCenterBtn; wait 1");
    CHECK_FALSE(game.find("m_achievementsBtn"));
}
