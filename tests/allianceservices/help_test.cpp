// Help: the bubble over a building, the window of requests, and what other members see.
#include "server/city/city.h"
#include "tests/alliance/alliancegame.h"

static constexpr int kEmbassyType = 402000, kEmbassySite = 14, kDepot = 404000007;

static std::vector<int> countsTold(Game& game, const server::Player& lord) {
    std::vector<int> counts;
    for (auto& news : game.pushedTo(lord, "push.al.help.update")) counts.push_back(news->getInt("nowCount"));
    return counts;
}

static CCSafeObject<Dictionary> firstHelp(Game& game, server::Player& lord) {
    return game.as(lord, "al.showhelp").getDictionary("params")->getArray("helps")->getDictionary(0);
}

static server::Player& addMember(Game& game, const char* name) {
    server::Player& lord = game.addLord(name, 6);
    if (const server::Alliance* other = server::allianceOf(lord); other) server::leaveAlliance(lord);
    server::joinAlliance(lord, server::allianceOf(game.player())->uid);
    game.wait(0.5);
    return lord;
}

TEST_CASE("help: eight allies shorten an upgrade by 720 seconds, and the bubble doesn't come back") {
    Game::Start start = kLeader;
    start.prepare = [](server::Player& player) { server::placeBuilding(player, kEmbassyType, kEmbassySite, 10, 0); };
    Game game(start);
    upgrade(game, kDepot);
    const double end = queue().finishTime;
    REQUIRE(secondsLeft() > 2000);
    game.play("tap 404000007; wait 1; tap m_helpBtn; wait 1");
    CHECK(game.find(lang("115095")));
    game.play("open AllianceHelpView; wait 10");
    CHECK(game.find("help:" + me().name));
    game.skip(90);
    CHECK(queue().finishTime == end - 720);
    CHECK(game.find(lang("115078") + " 8/8"));
    closeWindows();
    game.logInAgain();
    game.wait(2);
    CHECK((!game.find("m_helpBtn") && queue().finishTime == end - 720));
}
