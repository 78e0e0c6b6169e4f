// Lonely places that marches explore, by the rules and by taps on the map.
#include "Ext/CCCommonUtils.h"
#include "controller/exploration/MazeController.h"
#include "controller/mail/MailController.h"
#include "controller/world/WorldController.h"
#include "desktop/screen_names.h"
#include "server/exploration/exploration.h"
#include "server/items/states.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "tests/marches/kingdom.h"
#include "tests/mishaps.h"
#include "tests/world/map.h"

using namespace server;

namespace {
constexpr int kX = 1105, kY = 600;

struct Lonely : Kingdom {
    Player &anna = lord(1100, 600, 12, "ash", true), &ben = lord(1110, 600, 12);
    explicit Lonely(int type) { order(anna, fmt::format("spot {} {} {}", type, kX, kY)); }
    std::string explore(Player& lord, int soldiers) {
        if (soldiers > 0) addUnits(lord, "107000", soldiers);
        const auto reply = ask(lord, "world.march", marchTo(kX, kY, soldiers, R"("type": 12)"));
        uuid = reply->getString("uuid");
        return reply->getString("errorCode");
    }
    void comeHome() {
        while (findMarch(uuid)) {
            if (findMarch(uuid)->state == kMarchStaying) ask(anna, "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", uuid));
            arrive(uuid);
        }
    }
    const Site* spot() const { return siteAt({kFirstKingdom, tileAt(kX, kY)}); }
    Id uuid;
};
}

TEST_CASE("a quiet place is explored without soldiers, left in peace, and used up") {
    Lonely kingdom(kDiscoveryTile);
    Player& anna = kingdom.anna;
    CHECK(kingdom.explore(anna, 0) == "");
    CHECK(staminaOf(anna).points == kMostStamina - 5);
    CHECK(expeditionsLeft(anna) == 9);
    const Id walk = kingdom.uuid;
    kingdom.arrive(walk);
    CHECK(kingdom.explore(kingdom.ben, 0) == "march_held_by_friend");
    CHECK(kingdom.refusal(kingdom.ben, "world.march", Kingdom::marchTo(kX, kY, 0)) == "E100085");
    kingdom.pass(601);
    kingdom.arrive(walk);
    CHECK_FALSE(findMarch(walk));
    const StoredMail& report = *mailsOf(anna.uid).back();
    CHECK(report.type == mailType::expedition);
    CHECK(report.detail->getArray("reward")->count() == 2);
    CHECK_FALSE(kingdom.spot());
}

TEST_CASE("a dangerous place wounds two in a hundred, is fought for, and the winner begins anew") {
    Lonely kingdom(kCostlyDiscoveryTile);
    Player &anna = kingdom.anna, &ben = kingdom.ben;
    CHECK(kingdom.explore(anna, 0) != "");
    CHECK(kingdom.explore(anna, 400) == "");
    const Id first = kingdom.uuid;
    kingdom.arrive(first);
    kingdom.pass(1800);
    CHECK(kingdom.explore(ben, 1000) == "");
    const Id second = kingdom.uuid;
    kingdom.arrive(second);
    REQUIRE(kingdom.spot());
    CHECK(holderOf(*kingdom.spot())->uuid == second);
    CHECK(findMarch(first)->findings.empty());
    const int standing = int(sizeOf(findMarch(second)->troops));
    kingdom.pass(3601);
    CHECK(sizeOf(findMarch(second)->troops) == standing - standing / 50);
    kingdom.arrive(second);
    CHECK(mailsOf(ben.uid).back()->type == mailType::expedition);
    for (const StoredMail* mail : mailsOf(anna.uid)) CHECK(mail->type != mailType::expedition);
}

TEST_CASE("who comes too late, or turns back, has lost nothing; the tenth expedition is the last of a day") {
    Lonely kingdom(kDiscoveryTile);
    Player& anna = kingdom.anna;
    kingdom.explore(anna, 0);
    removeSite(kingdom.spot()->place);
    kingdom.comeHome();
    CHECK(expeditionsLeft(anna) == 10);
    CHECK(staminaOf(anna).points == kMostStamina);
    for (int i = 0; i < 10; ++i) {
        kingdom.order(anna, fmt::format("spot 27 {} {}", kX, kY));
        CHECK(kingdom.explore(anna, 0) == "");
        kingdom.comeHome();
        if (kingdom.spot()) removeSite(kingdom.spot()->place);
    }
    kingdom.order(anna, fmt::format("spot 27 {} {}", kX, kY));
    CHECK(kingdom.explore(anna, 0) == "171069");
    kingdom.pass(86400);
    kingdom.order(anna, fmt::format("spot 27 {} {}", kX, kY + 1));
    CHECK(expeditionsLeft(anna) == 10);
}

TEST_CASE("by taps: the panel counts down, lists what lies there, and closes with a recall") {
    OnMap game({.level = 12}, "server spot 27 303 300");
    strike(game, "world.march", "tap tile:303,300; wait .8; tap explore; wait .8", [] {
        CHECK(world().marches.empty());
        CHECK(world().stamina.points == kMostStamina);
    });
    game.tap(303, 300);
    CHECK(game.offers("explore"));
    game.press("explore");
    game.arrive();
    game.tap(303, 300);
    game.press("info");
    CHECK(game.find("QJDiscoverLayer"));
    game.play("tap ItemCell; wait .2");
    CHECK(textOf(game.find("QJDiscoverLayer")->findByName("m_desLb")) == CCCommonUtils::getNameById("200200"));
    const std::string before = game.text("m_timeLabel");
    game.skip(3);
    CHECK(game.text("m_timeLabel") != before);
    game.as(game.player(), "world.march.retreat", fmt::format(R"({{"uuid": "{}"}})", game.ownMarch().uuid));
    game.skip(2);
    CHECK_FALSE(game.find("QJDiscoverLayer"));
    game.arrive();
    game.tap(303, 300);
    game.press("explore");
    game.skip(660);
    CHECK(game.typeAt(303, 300) == kEmptyTile);
    CHECK(world().marches.empty());
    checkSameStock(game);
    mails().openMailReadPop(mailsOf(game.player().uid).back()->uid);
    game.wait(1);
    CHECK(game.find("Explored for 00:10:00"));
    CHECK(game.text("m_posText") == "X:303 Y:300");
}

TEST_CASE("by taps: who holds a dangerous place is scouted and driven off, and the winner's wounded stand in his report") {
    const auto ally = [](Player& lord) {
        lord.section("user").set("allianceId", "ash");
        lord.section("alliance").set("uid", "ash");
    };
    for (const bool areAllies : {true, false}) {
        OnMap game({.level = 12,
                    .prepare =
                        [&](Player& lord) {
                            endShield(lord);
                            if (areAllies) ally(lord);
                        }},
                   "server spot 28 303 300; server units 107000 3000");
        Player& bea = game.neighbour("Bea", 307, 300);
        if (areAllies) ally(bea);
        addUnits(bea, "107000", 200);
        const Id uuid = game.as(bea, "world.march", Kingdom::marchTo(303, 300, 200, R"("type": 12)")).getString("uuid");
        REQUIRE(findMarch(uuid));
        game.skip(findMarch(uuid)->end / 1000 - game.now() + 1);
        game.refresh();
        game.tap(303, 300);
        CHECK(game.buttons() == (areAllies ? "info profile" : "attack info profile scout"));
        if (areAllies) continue;

        game.press("scout");
        game.press("m_btnScout");
        for (int ways = 0; ways < 2; ++ways) game.arrive();
        CHECK(mailsOf(game.player().uid).back()->type == mailType::scouting);
        game.tap(303, 300);
        game.press("attack");
        game.marchOut();
        game.arrive();
        int wounded = 0;
        for (auto& [unit, count] : game.ownMarch().troops) wounded += count * 2 / 100;
        game.skip(15);  // until Bea's troops are out of the way
        game.tap(303, 300);
        game.press("info");
        CHECK(game.find("TroopArmyCell"));
        game.play("close; wait .5");
        game.jump(3601);
        game.arrive();
        const StoredMail& report = *mailsOf(game.player().uid).back();
        REQUIRE(report.type == mailType::expedition);
        CHECK(wounded > 0);
        CHECK(sizeOf(troopsOf(report.detail->getDictionary("trap"))) == wounded);
    }
}

TEST_CASE("a ruin's plan is closed all round, has five flags, and is new after the fifth finding") {
    MazeController& maze = *MazeController::getInstance();
    constexpr int kRightTop = 1, kLeftTop = 2, kRightBottom = 4, kLeftBottom = 8, kColumns = 100;
    const auto cornersOf = [&](int index) {
        constexpr int straight[] = {3, 5, 10, 12};
        const auto found = maze.pieceMap.find(index);
        return found == maze.pieceMap.end() ? 0 : found->second > 15 ? straight[found->second - 16] : found->second;
    };
    for (int plan = 1; plan <= 20; ++plan) {
        maze.generateNewMaze(plan * 5);
        const auto pieces = maze.pieceMap;
        CHECK(maze.flagMap.size() == 5);
        for (auto& [index, piece] : pieces) {  // what a piece shows at an edge goes on beyond it
            const int own = cornersOf(index), right = cornersOf(index + 1), below = cornersOf(index + kColumns);
            const int left = cornersOf(index - 1), above = cornersOf(index - kColumns);
            CHECK((own & kRightTop ? 1 : 0) == (right & kLeftTop ? 1 : 0));
            CHECK((own & kRightBottom ? 1 : 0) == (right & kLeftBottom ? 1 : 0));
            CHECK((own & kLeftTop ? 1 : 0) == (left & kRightTop ? 1 : 0));
            CHECK((own & kLeftBottom ? 1 : 0) == (below & kLeftTop ? 1 : 0));
            CHECK((own & kRightTop ? 1 : 0) == (above & kRightBottom ? 1 : 0));
        }
        maze.generateNewMaze(plan * 5 + 4);
        CHECK(maze.openIdx == 5);
        CHECK(maze.pieceMap == pieces);
        maze.generateNewMaze(plan * 5 + 5);
        CHECK(maze.pieceMap != pieces);
    }
}
