// Zombies: those who stroll through the city, and the horde that comes for it.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/exploration/ZombieRewards.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/world/WorldMap.h"
#include "engine/host/settings.h"
#include "engine/scene/node.h"
#include "records/data.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"
#include "tests/mishaps.h"
#include "view/exploration/exploration.h"

using namespace server;

// --- in the city

static std::string gift(Game& game, int type, int item, int count) {
    return game.as(game.player(), "zombie.event", fmt::format(R"({{"type": {}, "itemId": "{}", "num": {}}})", type, item, count))
        .getString("errorCode");
}

TEST_CASE("strolling zombies: a tap kills one, the reward is the server's, and a restart keeps walkers and kills") {
    Game game({.level = 6});
    game.skip(120);
    const std::string stored = UserDefault::getInstance().getStringForKey("Zombie_CacheKey_Data");
    CHECK(stored.find("res") != stored.npos);
    Node* walker = guideToZombie();
    REQUIRE(walker);
    game.play("guide 90000210; wait 1.5");  // the tutorial's step moves the camera to him
    game.play("tap hand; wait 2");
    CHECK(UserDefault::getInstance().getIntegerForKey("Zombie_CacheKey_Today_Kill") == 1);
    CHECK(game.sent("zombie.event").size() == 1);
    CHECK(data().resourceInfo.food == amountOf(game.player(), 3));
    CHECK(data().playerInfo->gold == goldOf(game.player()));
    game.logInAgain();
    CHECK(guideToZombie());
    CHECK(UserDefault::getInstance().getIntegerForKey("Zombie_CacheKey_Today_Kill") == 1);
}

TEST_CASE("strolling zombies: a reward that is refused or lost changes nothing, and the next one pays") {
    Game game({.level = 6});
    game.skip(240);
    constexpr const char* kKill = "guide 90000210; wait 1.5; tap hand; wait 2";
    strike(game, "zombie.event", kKill);
    REQUIRE(guideToZombie());
    game.play(kKill);
    CHECK(game.sent("zombie.event").size() == 3);
    checkSameStock(game);
}

TEST_CASE("strolling zombies: a broken store is no reason to stay away, and past the limits nothing is sent") {
    for (const char* stored : {"{", R"({"res": ["dragon", "pangman"], "path": [0, 99]})", R"({"res": 3})"}) {
        UserDefault::getInstance().setStringForKey("Zombie_CacheKey_Data", stored);
        Game game({.level = 6});
        game.skip(60);
        CHECK(guideToZombie());
        data().playerInfo->clickZombieRw = {"99", "99", "99"};
        CHECK_FALSE(zombieRewards::draw());
    }
}

TEST_CASE("strolling zombies: only what one could have dropped is paid, and no more than a day allows") {
    Game game({.level = 6});
    const std::pair<std::array<int, 3>, const char*> asked[] = {
        {{0, 7, 1000}, "E100085"},
        {{0, 7, -5}, "E100085"},
        {{1, itemIds::kPortraitCard, 1}, "E100085"},
        {{2, 3, 201}, "E100085"},
        {{2, 3, 200}, ""},
        {{0, 7, 5}, ""},
    };
    for (auto& [what, answer] : asked) {
        INFO(what[0], " ", what[1], " ", what[2]);
        CHECK(gift(game, what[0], what[1], what[2]) == answer);
    }
    for (int i = 0; i < 4; ++i) CHECK(gift(game, 0, 7, 1) == "");
    CHECK(gift(game, 0, 7, 1) == "E100085");
}

TEST_CASE("the HUD's dancing zombies lead to the city's defence, and to the supplies when they are due") {
    Game game({.level = 12});
    game.play("tap QJMusicZombieIcon2; until StartQHTDBattleView 3; wait .5; close; wait 1; open QJMusicZombieIcon; wait 1");
    const std::string before = game.text("m_timeLabel");
    game.wait(2);
    CHECK(game.text("m_timeLabel") != before);
    game.play("tap QJMusicZombieIcon; until TimeRwdShowView 3");
}

// --- the horde

TEST_CASE("the horde: a new city beats the first one, which is called once") {
    Kingdom kingdom;
    auto& lord = *kingdom.realm->create("", kingdom.now);
    kingdom.realm->listen(lord.uid);
    CHECK(kingdom.refusal(lord, "get.zombie", R"({"zombieId": "9432"})") == "E100085");
    CHECK(kingdom.refusal(lord, "get.zombie", "{}") == "");
    const auto warning = kingdom.heard(lord, "push.enemy.report").back();
    CHECK(warning->getInt("type") == kZombieMarch);
    CHECK(warning->getString("uid") == "9430");
    CHECK(kingdom.refusal(lord, "get.zombie", "{}") == "E100085");
    const long long food = amountOf(lord, 3);
    kingdom.pass(31);
    const Dictionary& report = *mailsOf(lord.uid).back()->detail;
    CHECK(report.getString("zombieSiegeMail") == "1");
    CHECK(report.getDictionary("def")->getInt("mchp") == 0);
    CHECK(amountOf(lord, 3) > food);
}

TEST_CASE("the horde: a strong one beats the city, burns and takes nothing, and waits nearby with its wounds") {
    Kingdom kingdom;
    auto& lord = kingdom.lord(1100, 600, 6);
    addUnits(lord, "107000", 300);
    addAmount(lord, 3, 500'000);
    const double food = amountOf(lord, 3);
    kingdom.order(lord, "zombies 9432 5");
    kingdom.pass(6);
    CHECK(amountOf(lord, 3) >= food);
    CHECK(lord.section("world").getDouble("ft") == 0);
    const Dictionary& report = *mailsOf(lord.uid).back()->detail;
    const Site* horde = siteAt({kFirstKingdom, report.getInt("xy")});
    REQUIRE(horde);
    CHECK(horde->subject == "9432");
    CHECK(sizeOf(troopsAt(*horde)) == report.getDictionary("def")->getInt("mchp"));
    CHECK(sizeOf(troopsAt(*horde)) < 40000);
}

TEST_CASE("the horde: the banner comes in the last seconds, and the result opens once") {
    Game game({.level = 8});
    game.play("server zombies 9432 14; wait 2");
    const EnemyInfo* horde = enemyInfo().firstOfType(kZombieMarch);
    REQUIRE(horde);
    CHECK(horde->name == lang(server::configRecord("9432")->getString("name")));
    CHECK(horde->zombieTotalPower > data().playerInfo->getArmyPower());
    CHECK_FALSE(game.find("ZombieAttack_new"));
    game.skip(5);
    CHECK(game.text("m_titleText") == lang("77775050"));
    SUBCASE("while the player looks on") { game.skip(12); }
    SUBCASE("while he looks at another app") { game.play("background; wait 12; foreground; wait 1.5"); }
    CHECK(game.text("m_titleText") == lang("77775051"));
    game.play("tap ZombieAttack_new; until ZombieAttackWin 2; wait .5");
    CHECK(game.find("m_posTxt"));
    game.play("tap m_okBtn; wait 1");
    CHECK(PopupViewController::getInstance()->getCurrViewCount() == 0);
    game.play("open ZombieAttackWin; wait 1; tap m_posBG; until WorldMapView 5");
}

TEST_CASE("the horde: whoever goes to see it sees its fight at his walls, and then the result") {
    Game game({.level = 8});
    game.play("server zombies 9432 14; wait 7; tap ZombieAttack_new; until WorldMapView 5");
    game.skip(5);
    CHECK(worldGrid::stepsBetween(WorldMap::shown()->middle().tile(), worldGrid::tileOf(data().cityPoint)) <= 2);
    game.play("until ZombieAttackWin 15; close; server zombies 9432 14; wait 7; find ZombieAttack_new");
    enemyInfo().clearEnemies();  // as a move of the city does
    game.wait(0.1);
    CHECK_FALSE(game.find("ZombieAttack_new"));
}
