// Marches as the player sees them: their rows and figures, the Radar, and missiles.
#include "controller/items/ToolController.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/marches/QJMissileController.h"
#include "controller/marches/marchActions.h"
#include "controller/queue/QueueController.h"
#include "records/heroes/HeroState.h"
#include "records/lord/GeneralState.h"
#include "scene/marches/MarchArmy.h"
#include "scene/marches/battleEffects.h"
#include "server/city/city.h"
#include "server/items/states.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/world/map.h"

static void sendInfantry(OnMap& game, int x, int y) {
    game.play("server units 107000 500; wait 0.2");
    afterMarchDeploy({.target = placeAt(tileAt(x, y)), .soldiers = server::wireOf("107000", 500)});
    game.wait(0.5);
}

static int secondsInRow(OnMap& game) {
    Node* row = game.find("BuildQueueView");
    REQUIRE(row);
    const std::string text = dynamic_cast<Label&>(*row->findByName("m_timeLabel")).getString();
    REQUIRE(text.size() == 8);
    return toInt(text.substr(0, 2)) * 3600 + toInt(text.substr(3, 2)) * 60 + toInt(text.substr(6));
}

static int soldiersWho(Soldier::State state) {
    int count = 0;
    for (const Node* figure : OnMap::map().layers().figures->getChildren())
        for (const Node* child : figure->getChildren())
            if (auto* soldier = dynamic_cast<const Soldier*>(child)) count += soldier->state() == state;
    return count;
}

TEST_CASE("a gathering row follows a boost, comes back after a pause and a new login, and recalls") {
    OnMap game({.level = 12}, "server spawn fuel 1 303 300");
    sendInfantry(game, 303, 300);
    CHECK(game.reads(lang("104903")));
    game.arrive();
    const int whole = secondsInRow(game);
    CHECK(whole == doctest::Approx(1000).epsilon(0.01));
    game.jump(400);
    game.play("server state 510080 9000; wait 1");
    CHECK(secondsInRow(game) == doctest::Approx(400).epsilon(0.02));

    game.play("background; wait 2; foreground; wait 3");
    CHECK(secondsInRow(game) == doctest::Approx(395).epsilon(0.02));
    data().paymentInProgress = true;  // then no new login brings the marches back
    game.play("background; wait 2; foreground; wait 3");
    CHECK(secondsInRow(game) == doctest::Approx(390).epsilon(0.02));
    game.logInAgain();
    game.enter();
    CHECK(game.find("BuildQueueView"));

    game.play("tap m_cdBtn; until YesNoDialog 2; wait 0.5; tap m_btnOk; wait 1");
    CHECK(game.ownMarch().state == kMarchReturning);
    game.arrive();
    game.wait(1);
    CHECK(!game.find("BuildQueueView"));
    checkSameStock(game);
}

static const std::string speedUp = "tap m_cdBtn; until UseCDToolView 2; wait 0.5; tap m_useBtn; wait 1; close; wait 1";

TEST_CASE("a row speeds its march up, and a march too many names the research") {
    OnMap game({.level = 6}, "server spawn field 1 500 300");
    sendInfantry(game, 500, 300);
    strike(game, "world.march.spd", speedUp);
    const int before = secondsInRow(game);
    game.play(speedUp);
    CHECK(secondsInRow(game) < before - 10);

    while (world().getCurrentMarchCount() < world().getMaxMarchCount()) sendInfantry(game, 500, 300);
    world().openMarchDeploy({.target = placeAt(tileAt(305, 300))});
    game.wait(0.5);
    CHECK(game.find("YesNoDialog"));
    CHECK(!game.find("m_marchBtn"));
}

static void hunt(OnMap& game, int x, int y) {
    game.tap(x, y);
    game.wait(0.5);
    game.press("m_btn");
    game.marchOut();
}

TEST_CASE("nobody fights where his horde has gone") {
    OnMap game({.level = 12}, "server spawn horde 1 304 301");
    hunt(game, 304, 301);
    game.play("server spawn nothing 1 304 301");
    game.wait(game.ownMarch().end / 1000 - game.now() - 3);
    CHECK(soldiersWho(Soldier::kAttacking) == 0);
}

TEST_CASE("the fight for a camp is seen") {
    OnMap game({.level = 12, .prepare = [](server::Player& lord) { server::endShield(lord); }});
    server::Player& bea = game.neighbour("Bea", 310, 300);
    int x = 302;
    while (!world().tileOrLand(tileAt(x, 299)).isFreeLand()) ++x;
    server::addUnits(bea, "107000", 10);
    const std::string order = fmt::format(R"({{"point": {}, "soldiers": {{"107000": 10}}}})", tileAt(x, 299));
    server::hasten(server::editMarch(game.as(bea, "world.march", order).getString("uuid")), 1e9);
    game.wait(2);
    REQUIRE(game.typeAt(x, 299) == kCampTile);
    game.play("server units 107000 500; wait .2");
    game.tap(x, 299);
    game.wait(1);
    game.press("attack");
    game.marchOut();
    server::hasten(server::editMarch(game.ownMarch().uuid), 1e9);
    game.wait(1.5);
    CHECK(soldiersWho(Soldier::kAttacking) > 0);
}

TEST_CASE("who was sped up to his horde comes home from there") {
    OnMap game({.level = 12}, "server spawn horde 1 304 301");
    hunt(game, 304, 301);
    game.play(speedUp);
    const MarchInfo& march = *world().getMarchInfo(game.ownMarch().uuid);
    REQUIRE(march.state == kMarchReturning);
    const Vec2 horde = game.map().getViewPointByTilePoint({304, 301});
    CHECK(horde.distance(*game.map().marches().getMarchPoint(march)) < 200);  // a few steps away
}

TEST_CASE("an army walks, spreads and shoots; the first kill opens its window, and stamina comes back with time") {
    OnMap game({.level = 12, .prepare = [](server::Player& lord) { lord.section("lord").set("pveLevel", 0); }},
               "server spawn horde 1 302 301");
    const int stamina = world().stamina.points;
    hunt(game, 302, 301);
    CHECK(world().stamina.points == stamina - 10);
    CHECK(soldiersWho(Soldier::kWalking) >= 15);

    game.wait(game.ownMarch().end / 1000 - game.now() - 1);
    CHECK(world().getMarchInfo(game.ownMarch().uuid)->state == kMarchGoing);  // a speed-up still shortens the way there
    CHECK(soldiersWho(Soldier::kWalking) == 0);
    CHECK(soldiersWho(Soldier::kAttacking) >= 12);
    postNotification("msg.dynamic.download.finish");  // a skin has come
    game.wait(0.2);
    CHECK(soldiersWho(Soldier::kAttacking) >= 12);
    game.play("until arrow 2; until FirstKillView 6");
    CHECK(game.text("m_nextLabel") == lang("first_kill_next", 2));
    game.press("m_claimBtn");
    CHECK(world().pveLevel == 1);
    CHECK(generalState().plantSciencePointLimit == 5);  // told at once, for the trees of the Last line
    game.wait(5);
    CHECK(!game.wears(302, 301, WarFireTag));

    game.jump(50 * 60);
    game.wait(1);
    CHECK(world().stamina.points == stamina);
    checkSameStock(game);
}

TEST_CASE("a hero leads his army with the flag, and is free again when it is refused") {
    constexpr int kHero = 240030;
    OnMap game({.level = 12}, "server units 107000 500; wait 0.2");
    const HeroInfo* hero = ownHero(std::to_string(kHero));
    REQUIRE(hero);
    const auto leave = [&] {
        afterMarchDeploy({.target = placeAt(tileAt(304, 303)), .soldiers = server::wireOf("107000", 500), .heroId = kHero});
        game.wait(1);
    };
    game.refuse("world.march");
    leave();
    CHECK(hero->getHeroState() == HERO_FREE);
    game.play("close; wait 0.5");
    leave();
    CHECK(game.find("leader"));
    CHECK(hero->getHeroState() == HERO_MARCH);
}

TEST_CASE("the tutorial's armies come home without a word to the server") {
    OnMap game;
    world().isInScriptedLesson = true;
    game.forgetSent();
    world().addGuideData();
    game.wait(2);
    CHECK(soldiersWho(Soldier::kWalking) >= 9);
    game.wait(5);
    CHECK(world().marches.empty());
    CHECK(game.sent("common.res.syn").empty());
}

TEST_CASE("no troops come home to a city that has fallen") {
    OnMap game({.level = 12}, "server spawn horde 1 304 301");
    hunt(game, 304, 301);
    game.play("server destroy; until cityCrash 3; wait .5");
    CHECK(!game.reads(lang("136002")));
}

TEST_CASE("the tutorial's horde falls in two waves") {
    OnMap game;
    world().isInScriptedLesson = true;
    world().addZombieData();
    game.wait(7);
    CHECK(soldiersWho(Soldier::kWalking) == 12);
    game.wait(3.2);
    const int first = soldiersWho(Soldier::kDead);
    game.wait(1.5);
    CHECK(first >= 4);
    CHECK(soldiersWho(Soldier::kDead) >= first + 4);
    CHECK(soldiersWho(Soldier::kAttacking) >= 1);
    game.wait(4);
    CHECK(game.map().marches().drawnCount() == 0);
}

TEST_CASE("as many figures fall as the losses say, and at least one") {
    const struct {
        int figures, dead, total, fallen;
    } cases[] = {{6, 0, 10, 0}, {6, 3, 10, 2}, {6, 1, 100000, 1}, {3, 10, 10, 3}, {6, 5, 0, 0}, {10, 900'000'000, 1'000'000'000, 9}};
    for (auto [figures, dead, total, fallen] : cases) CHECK(MarchArmy::fallenOf(figures, dead, total) == fallen);
}

TEST_CASE("the Radar shows who comes; he can be ignored; his army sets the city on fire") {
    OnMap game;
    game.neighbour("Rex", 306, 300, 20);
    game.play("server attack Rex 20; wait 1.5; tap m_watchNode; until WatchtowerView 2; wait 0.5");
    CHECK(game.text("m_nameLabel") == "Rex");
    CHECK(game.text("m_kindLabel") == lang("radar_attack"));
    CHECK(game.text("m_troopLabel").find(" x") != std::string::npos);
    CHECK(enemyInfo().warningLevel == kAttackMarch);
    game.tapTwice("m_ignoreBtn");  // the second tap heeds nobody
    game.wait(0.5);
    CHECK(enemyInfo().warningLevel != kAttackMarch);
    game.press("m_ignoreBtn");
    enemyInfo().enemies.insert(enemyInfo().enemies.begin(), 100, EnemyInfo(*Dictionary::create()));  // called off, so over at once
    game.wait(1.1);
    CHECK((enemyInfo().enemies.size() == 1 && enemyInfo().warningLevel == kAttackMarch));

    game.play("tap m_goBtn; wait 1");
    CHECK(!game.map().taps().followedMarch().empty());
    game.play("until cityFire 25; wait 12");
    CHECK(!game.find("cityFire"));
    CHECK(game.wears(300, 300, CityFireTag));
    CHECK(enemyInfo().enemies.empty());
}

TEST_CASE("a missile is made, collected and launched; the cloud shows, and air defence refuses the next") {
    OnMap game({.level = 22});
    server::endShield(game.neighbour("Rex", 303, 300, 22));
    const int held = QJMissileController::getNum("53302");
    game.play("open QJMissileListLayer; wait 0.5; tap m_actBtn#2; wait 1");
    REQUIRE(QJMissileController::working());
    checkSameStock(game);
    game.jump(3 * 3600);
    const std::string collect = "tap " + lang("missile_collect") + "; wait 1";
    game.wait(2);
    strike(game, "missile.collect", collect, [&] { CHECK(QJMissileController::getNum("53302") == held); });
    loseAnswer(game, "missile.collect", [&] { game.play(collect); });
    CHECK(QJMissileController::getNum("53302") == held + 1);
    CHECK(!QJMissileController::working());

    game.play("tap m_actBtn#2; wait 1");
    game.jump(3 * 3600);
    game.wait(2);
    game.tapTwice(lang("missile_collect"));
    CHECK(QJMissileController::getNum("53302") == held + 2);
    CHECK(!QJMissileController::working());  // the second tap orders no other

    game.play("close; wait 0.5; server state 500900 3600; server state 500000 3600; wait 0.5");
    game.refresh();
    game.tap(303, 300);
    game.press("missile");
    for (const char* loss : {"109551", "101438"}) {
        CHECK(game.reads(lang(loss)));
        game.press("m_btnOk");
    }
    game.play("until QJMissileAttackLayer 2; wait 0.5; tap m_actBtn#2; wait 1");
    CHECK(QJMissileController::getNum("53302") == held + 1);
    CHECK(!game.find("m_cdBtn"));
    const auto missile = std::ranges::find_if(world().marches, [](auto& entry) { return entry.second.method == kMissileMarch; });
    REQUIRE(missile != world().marches.end());
    CHECK(queues().getQueueInfoById(queues().getQueueQidByUuid(missile->first))->key == "#1 " + lang("105521", 303, 300));
    game.arrive();
    game.wait(3);
    CHECK(game.wears(303, 300, StinkBombTag));

    game.tap(303, 300);
    game.press("missile");
    CHECK(game.reads(lang("109511")));
    CHECK(!game.find("QJMissileAttackLayer"));
}

TEST_CASE("the rings around a missile's target go with it when a shield stops it") {
    OnMap game({.level = 22});
    server::Player& rex = game.neighbour("Rex", 303, 300, 22);
    server::endShield(rex);
    game.refresh();
    game.player().section("_missiles").set("53301", 1);
    game.as(
        game.player(), "world.march", fmt::format(R"({{"point": {}, "type": 13, "missileId": "53301"}})", worldGrid::indexOf({303, 300})));
    game.wait(1);
    CHECK(game.wears(303, 300, FocusTag));
    server::startState(rex, 500000, 3600);
    game.skip(60);
    CHECK(!game.wears(303, 300, FocusTag));
}

TEST_CASE("an open march window follows gas that slows the troops, and its end") {
    OnMap game({.level = 12, .prepare = [](server::Player& lord) { server::endShield(lord); }});
    server::endShield(game.neighbour("Rex", 310, 300, 12));
    game.refresh();
    game.tap(310, 300);
    game.press("attack");
    game.play("until m_marchBtn 3; wait 0.8");
    const std::string usual = game.text("m_timeLabel");
    game.play("server state 500902 5; wait 2");
    CHECK(game.text("m_timeLabel") > usual);
    game.play("wait 5");
    CHECK(game.text("m_timeLabel") == usual);
}

TEST_CASE("who can't fire missiles yet is told why, and may do something else to that city") {
    OnMap game({.level = 12});
    server::endShield(game.neighbour("Rex", 303, 300, 22));
    game.refresh();
    game.tap(303, 300);
    game.press("missile");
    CHECK(game.reads(lang("102118", 20)));
    CHECK(game.offers("attack"));
}

TEST_CASE("a missile that is refused or lost costs nothing") {
    replayWithMishaps({.level = 22}, "open QJMissileListLayer; wait 0.5; tap m_actBtn; wait 1", [](Game&, const Mishap&) {
        CHECK(!QJMissileController::working());
    });
}

TEST_CASE("news of an unknown march leave no record") {
    Game game({.level = 12});
    for (const char* push : {"push.world.march.win", "push.world.march.fail", "push.world.march.spd", "push.world.march.retreat"}) {
        CAPTURE(push);
        game.push(push, server::wireOf({{"uuid", "nobody"}, {"et", 1e12}}));
        game.wait(0.2);
        CHECK(world().marches.empty());
    }
}

TEST_CASE("a march whose arrival was never told is asked for, and gathers") {
    OnMap game({.level = 12}, "server spawn fuel 1 303 300");
    sendInfantry(game, 303, 300);
    const MarchInfo onTheWay = world().marches.begin()->second;
    game.arrive();
    world().marches.at(onTheWay.uuid) = onTheWay;
    game.forgetSent();
    game.play("close; key back; wait 15");
    CHECK(game.sent("world.user.march").size() == 1);
    REQUIRE(world().bHaveThisMarch(onTheWay.uuid));
    CHECK(world().getMarchInfo(onTheWay.uuid)->state == kMarchStaying);
}

TEST_CASE("a hunt that is refused or lost gives its stamina back") {
    const auto hunt = [](Game& game) {
        game.play("server place 300 300; server spawn horde 1 302 300; wait 0.5");
        afterMarchDeploy({.target = placeAt(tileAt(302, 300)), .targetType = kBossTile, .soldiers = server::wireOf("107000", 1)});
        game.play("wait 1");
    };
    replayWithMishaps({.level = 12}, hunt, [](Game&, const Mishap&) {
        CHECK(world().stamina.points == 100);
        CHECK(world().marches.empty());
    });
}

TEST_CASE("an order to march that nobody answers is lost with a word") {
    OnMap game({.level = 12}, "server spawn fuel 1 303 300");
    game.answer("world.march", nullptr);
    sendInfantry(game, 303, 300);
    game.skip(28);
    game.play("until FlyHint 10");
    CHECK(game.reads(lang("E100048")));
}
