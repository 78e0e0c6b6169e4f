// The battles of the last line as their model plays them, and whether the stages suit the heroes they are made for.
#include "Ext/LocalController.h"
#include "controller/stages/TDGameController.h"
#include "records/heroes/HeroConfig.h"
#include "tests/packagedData.h"
#include "tests/test.h"

namespace {
// A straight road of 1000 points with a place in its middle.
const TowerMap kStraight{.roads = {{{0, 0}, {1000, 0}}},
                         .places = {{500, 50}, {500, -50}, {560, 50}, {560, -50}, {440, 50}, {440, -50}, {500, 90}}};
constexpr TowerSkills kSkills{{{TowerSkill::kPoint, TowerSkill::kSlow, 1, 50, 20, 10},
                               {TowerSkill::kPoint, TowerSkill::kSoldiers, 2, 80, 30, 15},
                               {TowerSkill::kAllTurrets, TowerSkill::kHurry, 3, 100, 45, 8}}};
const TurretCard kGunner{.hero = "240030", .attack = 120, .defence = 60, .health = 800, .speed = 10, .hit = 100};

StageConfig waves(std::vector<StageConfig::Wave> all, double toughness = 1) {
    StageConfig stage;
    stage.waves = std::move(all);
    stage.toughness = toughness;
    return stage;
}
void run(TowerBattle& battle, double seconds = 600) {
    for (double end = battle.time() + seconds; battle.time() < end && !battle.isOver();) battle.step();
}

// A hero of that level, of the quality that it takes.
std::vector<TurretCard> heroesOfLevel(int level) {
    std::vector<TurretCard> cards;
    const HeroConfig config(*LocalController::shared()->getObjectByKey("240030"));
    int quality = 0;
    while (config.levelCap(quality) < level) ++quality;
    const auto value = [&](int attribute) { return double(config.attribute(attribute, level, quality, 0)); };
    cards.push_back({.hero = "240030",
                     .kind = kShooter,
                     .attack = value(101),
                     .defence = value(102),
                     .health = value(103),
                     .speed = value(104),
                     .crit = value(105),
                     .dodge = value(106),
                     .hit = value(107),
                     .harder = value(108)});
    return cards;
}
TowerBattle played(const StageConfig& stage, const std::vector<TurretCard>& cards) {
    TowerBattle battle(stage, stages().mapOf(stage), 7);
    while (!battle.isOver() && battle.time() < 900) {
        battle.playByItself(cards);
        battle.step();
    }
    return battle;
}
}

TEST_CASE("what arrives takes health, and the last to fall ends the battle") {
    TowerBattle empty(waves({{{1, 3}}, {{5, 1}}}), kStraight);
    run(empty);
    CHECK(empty.isWon());
    CHECK(empty.health() == 10 - 3 - 2);
    CHECK(empty.stars() == 2);
    TowerBattle lost(waves({{{1, 12}}}), kStraight);
    run(lost);
    CHECK(lost.isLost());
    CHECK(lost.health() == 0);
    CHECK(lost.stars() == 0);
    CHECK(!lost.build(0, kGunner));
}

TEST_CASE("Charge pays for six turrets and three levels") {
    TowerBattle battle(waves({{{1, 1}}}), kStraight, 1, 2000);
    for (int place = 0; place < 6; ++place) CHECK(battle.build(place, kGunner));
    CHECK(!battle.build(6, kGunner));
    CHECK(!battle.build(0, kGunner));
    CHECK(battle.upgrade(0));
    CHECK(battle.upgrade(0));
    CHECK(!battle.upgrade(0));
    CHECK(battle.charge() == 2250 - 600 - 150 - 250);
    TowerBattle poor(waves({{{1, 1}}}), kStraight);
    CHECK(poor.build(0, kGunner));
    CHECK(poor.build(1, kGunner));
    CHECK(!poor.build(2, kGunner));
    run(poor, 10);
    CHECK(poor.charge() == 50 + 20);
}

TEST_CASE("each kind of turret does its own work") {
    const auto healthLeft = [](TurretKind kind, bool withGunner = false) {
        TowerBattle battle(waves({{{6, 1}}}), kStraight);
        TurretCard card = kGunner;
        card.kind = kind;
        REQUIRE(battle.build(0, card));
        if (withGunner) battle.build(1, kGunner);
        run(battle, 35);
        return battle.zombies().empty() ? std::pair(0., 0.) : std::pair(battle.zombies()[0].health, battle.zombies()[0].walked);
    };
    const auto [shot, walked] = healthLeft(kShooter);
    CHECK(shot < zombieKind(6).health);
    CHECK(healthLeft(kGuardPost).second < walked - 50);  // its soldiers hold the zombie
    CHECK(healthLeft(kSlower).second < walked - 20);
    CHECK(healthLeft(kHelper).first == zombieKind(6).health);
    CHECK(healthLeft(kHelper, true).first < shot);
}

TEST_CASE("every fifth blow brings what a turret's hero has learned") {
    // How far the zombie comes in a minute, and what it has left.
    const auto after = [](TurretKind kind, std::array<double, 2> skills) {
        TowerBattle battle(waves({{{6, 1}}}), kStraight);
        TurretCard card = kGunner;
        card.kind = kind;
        card.skills = skills;
        REQUIRE(battle.build(0, card));
        if (kind == kHelper) battle.build(1, kGunner);
        run(battle, 40);
        return battle.zombies()[0];
    };
    for (auto [kind, number] : {std::pair(kShooter, 0), {kShooter, 1}, {kGuardPost, 1}, {kHelper, 1}}) {
        INFO(kind << ", skill " << number + 1);
        std::array<double, 2> skills{0.1, 0};
        const double without = after(kind, skills).health;
        skills[number] = 50;
        CHECK(after(kind, skills).health < without);
    }
    CHECK(after(kSlower, {50, 0}).walked < after(kSlower, {}).walked);
}

TEST_CASE("soldiers go where their post is moved, along the road and within reach") {
    TowerBattle battle(waves({{{6, 1}}}), kStraight);
    TurretCard guards = kGunner;
    guards.kind = kGuardPost;
    REQUIRE(battle.build(0, guards));
    REQUIRE(battle.build(1, kGunner));
    CHECK(!battle.movePost(0, {800, 0}));
    CHECK(!battle.movePost(0, {450, 100}));
    CHECK(!battle.movePost(1, {450, 0}));
    CHECK(battle.movePost(0, {420, 10}));
    run(battle, 3);
    for (auto& soldier : battle.turrets()[0].soldiers) CHECK(soldier.at.distance({420, 0}) < 20);
}

TEST_CASE("equal orders end alike") {
    const StageConfig stage = waves({{{1, 8}, {2, 4}}, {{3, 6}}});
    TowerBattle one(stage, kStraight, 5), other(stage, kStraight, 5);
    for (TowerBattle* battle : {&one, &other}) {
        battle->build(0, kGunner);
        run(*battle);
    }
    CHECK(std::tuple(one.time(), one.health(), one.charge()) == std::tuple(other.time(), other.health(), other.charge()));
}

TEST_CASE("every stage can be won by the heroes it is made for, and by nobody without turrets") {
    PackagedData files;
    for (int chapter : {1, 2, 3, 4, 5, 1001, 1002, 1003, 1004, 1005, 101, 102, 103, 104, 105, 106}) {
        REQUIRE(stages().getStageSelectInfo(chapter).size() == (chapter == 101 ? 2 : isZoneChapter(chapter) ? 3 : 10));
        for (const StageConfig& stage : stages().getStageSelectInfo(chapter)) {
            INFO(stage.id << ", for level " << stage.heroLevel);
            const TowerBattle battle = played(stage, heroesOfLevel(stage.heroLevel));
            if (getenv("BALANCE"))
                fmt::print("{} level {}: health {} after {:.0f} s, wave {}/{}\n",
                           stage.id,
                           stage.heroLevel,
                           battle.health(),
                           battle.time(),
                           battle.wave(),
                           battle.waves());
            CHECK(battle.isWon());
            CHECK(played(stage, {}).isLost());
            if (stage.stage == 10 && chapter % 1000 > 1) CHECK(played(stage, heroesOfLevel(stage.heroLevel / 2)).isLost());
        }
    }
}

TEST_CASE("a city with its gate, towers and headquarters holds against the zombies of its level") {
    PackagedData files;
    for (int id = 31001; id <= 31028; id += 3) {
        const StageConfig* stage = stages().stage(id);
        REQUIRE(stage);
        INFO(id);
        const auto defend = [&](int turrets) {
            TowerMap map = stages().mapOf(*stage);
            map.places = {{2352, 2086}, {2372, 1190}, {2192, 1280}, {2552, 1100}};
            TowerBattle battle(*stage, map, 7);
            battle.defendCity({});
            TurretCard card = heroesOfLevel(stage->heroLevel)[0];
            card.range *= 3;
            for (int place = 0; place < turrets; ++place) battle.stand(place, card);
            run(battle, 900);
            int health = kCityHealth;
            for (const TowerBattle::Event& event : battle.takeEvents())
                if (event.kind == TowerBattle::Event::kArrived) health -= damageOf(stage->kindOf(event.zombie)) * kDamageInCity;
            if (getenv("BALANCE")) fmt::print("{} with {}: health {} after {:.0f} s\n", id, turrets, health, battle.time());
            CHECK(battle.isWon());  // to the last zombie: the city may be repaired meanwhile
            return health;
        };
        CHECK(defend(4) >= 60);
        CHECK(defend(0) < 60);
    }
}

TEST_CASE("skills cool down, are paid, and help for their time") {
    const auto start = [](double charge) {
        return TowerBattle(waves({{{6, 1}}, {{6, 1}}, {{6, 1}}, {{6, 1}}}), kStraight, 1, charge, 0, kSkills);
    };
    TowerBattle battle = start(500);
    CHECK(!battle.cast(0, {300, 0}, kGunner));
    run(battle, 23.1);
    const int before = battle.charge();
    CHECK(battle.cast(0, {battle.zombies()[0].at}, kGunner));
    CHECK(battle.charge() == before - 50);
    CHECK(!battle.cast(0, {300, 0}, kGunner));
    CHECK(battle.isSlowed(battle.zombies()[0]));
    run(battle, 10.1);
    CHECK(!battle.isSlowed(battle.zombies()[0]));
    CHECK(battle.cast(1, battle.zombies()[0].at + Vec2(30, 0), kGunner));
    run(battle, 2);
    CHECK(battle.zombies()[0].isHeld);
    run(battle, 14);
    CHECK(battle.called().soldiers.empty());
    CHECK(!battle.zombies()[0].isHeld);
    TowerSkills everywhere = kSkills;
    everywhere[0].area = TowerSkill::kAllZombies;
    TowerBattle slowed(waves({{{6, 3}}}), kStraight, 1, 0, 0, everywhere);
    run(slowed, 23.1);
    CHECK(slowed.cast(0, {}, kGunner));
    for (auto& zombie : slowed.zombies()) CHECK(slowed.isSlowed(zombie));
    TowerBattle poor = start(-250);
    run(poor, 24);
    CHECK(!poor.cast(0, {300, 0}, kGunner));
}
