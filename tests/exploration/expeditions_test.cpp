// Lonely places that marches explore, by the rules and by taps on the map.
#include "controller/marches/WorldController.h"
#include "server/exploration/exploration.h"
#include "server/mail/mail.h"
#include "tests/marches/kingdom.h"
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
    game.tap(303, 300);
    CHECK(game.offers("explore"));
    game.press("explore");
    game.arrive();
    game.tap(303, 300);
    game.press("info");
    CHECK(game.find("QJDiscoverLayer"));
    const std::string before = game.text("m_timeLabel");
    game.skip(3);
    CHECK(game.text("m_timeLabel") != before);
    game.play("close; wait 0.5");
    game.skip(660);
    CHECK(game.typeAt(303, 300) == kEmptyTile);
    CHECK(world().marches.empty());
}
