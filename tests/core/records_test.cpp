/*
 * Checks the records kept for the player: VIP effects from points, the reading of server replies,
 * the state made per feature, and the mapping between the screen and a tilted node. Replies go as
 * JSON through wireData into PlayerInfo, and the VIP effects are read back from effectState.
 * Shared data outlives a test, so the VIP test purges it before and after.
 */
#include "Ext/GUI/touch3d.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "tests/ownData.h"
#include "tests/stage.h"
#include "tests/test.h"
#include "tests/wireData.h"

static GlobalData& data() { return *GlobalData::shared(); }

TEST_CASE("VIP levels follow the points of the own player only") {
    GlobalData::purgeData();
    OwnConfig levels("vip",
                     "<Item id='7000' point='0' effect='50;5'/><Item id='7001' point='200' effect='50;8|53;8|broken'/>"
                     "<Item id='7002' point='600' effect='50;10'/>");
    data().playerInfo->uid = "1";
    // 599 points reach the level at 200 but not the one at 600, and the part "broken" adds nothing
    // to the map.
    data().playerInfo->updateInfo(*wireData(R"({"score": 599})"));
    CHECK(effectState().vipEffectMap == std::map<int, int>{{50, 8}, {53, 8}});
    PlayerInfo other;
    // Were these 600 points counted, effect 50 would rise to 10.
    other.updateInfo(*wireData(R"({"uid": "2", "score": 600})"));
    CHECK(effectState().vipEffectMap[50] == 8);
    GlobalData::purgeData();
}

TEST_CASE("player data from any reply") {
    PlayerInfo player;
    player.updateInfo(
        *wireData(R"({"name": "a", "playerName": "b", "pic": "0", "armyPower": 10, "level": "99999999999", "rank": {"k": 1}})"));
    CHECK(player.name == "b");
    CHECK(player.getPic() == "g044.png");
    // The text 99999999999 doesn't fit an int and is clamped, while a rank that is an object reads
    // as 0.
    CHECK(player.level == INT_MAX);
    CHECK(player.rank == 0);
    player.updateInfo(*wireData(R"({"buildingPower": 5, "pic": "g063"})"));
    CHECK(player.previousTotalPower == 10);
    // This reply has no armyPower, so the earlier 10 stays and 5 is added.
    CHECK(player.totalPower == 15);
    CHECK(player.getBodyPic() == "g026_middle.png");
    CHECK(player.getAttributeByKey("win_rate") == 0);
    for (auto [paid, level] : {std::pair(0., 0), {99.99, 1}, {100., 2}, {29999., 5}, {30000., 6}}) {
        player.payDollarTotal = paid;
        CHECK(player.getPayLevel() == level);
    }
}

TEST_CASE("a finger finds the point of a turned node that is seen under it") {
    Stage stage;
    Node* board = Node::create();
    board->setContentSize({400, 400});
    board->setPosition({320, 300});
    stage.scene->addChild(board);
    for (float angle : {0.f, 40.f}) {
        board->setRotation3D({angle, 0, 0});
        Vec2 seen = get2DGLLocationFrom3DSpace(board, {120, 250});
        // Flat, the point lies at 320 + 120 and 300 + 250. Tilted, it must be seen elsewhere, or
        // the way back would prove nothing.
        CHECK((angle == 0) == (seen.distance({440, 550}) < 0.01f));
        CHECK(get3DLocalPostionFrom2DUISpace(board, seen).distance({120, 250}) < 0.1f);
    }
}

TEST_CASE("a feature's state is made at first use, may use another one while it is made, and ends with the logout") {
    struct Inner {
        std::shared_ptr<int> held = std::make_shared<int>(1);
    };
    struct Outer {
        // Makes Inner's state while Outer's is still being made.
        int seen = *GlobalData::state<Inner>().held;
    };
    CHECK(GlobalData::state<Outer>().seen == 1);
    // Held weakly, so that the test itself doesn't keep the old state alive.
    const std::weak_ptr<int> old = GlobalData::state<Inner>().held;
    GlobalData::state<Outer>().seen = 5;
    CHECK(GlobalData::state<Outer>().seen == 5);
    GlobalData::restart();
    CHECK(old.expired());
    CHECK(GlobalData::state<Outer>().seen == 1);
}
