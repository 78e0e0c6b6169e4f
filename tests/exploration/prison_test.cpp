// Heroes who are captured, lashed, named anew, let go, executed, bought free and cloned.
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/CloneController.h"
#include "controller/exploration/PrisonController.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "server/alliance/alliance.h"
#include "server/heroes/heroes.h"
#include "server/mail/mail.h"
#include "server/stock.h"
#include "server/wire.h"
#include "tests/game.h"
#include "tests/marches/kingdom.h"
#include "tests/mishaps.h"
#include "tests/world/map.h"
#include "view/exploration/exploration.h"
#include "view/lord/lord.h"

using namespace server;

namespace {
const std::string kToLab = "tap 462000060; until FunBuildBtnsView 3; wait .6; tap Status; until CloneView 3; wait 1";
constexpr int kPrisonPlace = 55, kLord = 240030;

std::string about(const Player& owner, int type, int hero = kLord, const std::string& more = "") {
    return fmt::format(R"({{"targetUid": "{}", "heroId": "{}", "type": "{}"{}}})", owner.uid, hero, type, more);
}
int stateOf(Player& lord, int hero = kLord) { return heroOf(lord, hero)->getInt("heroState"); }

// Anna has beaten Ben's city, and his hero sits in her Prison of that level.
struct Captured : Kingdom {
    Player &anna = lord(1100, 600, 16), &ben = lord(1110, 600, 16);
    Id raid;
    explicit Captured(int prison = 15) {
        placeBuilding(anna, buildingTypes::kPrison, kPrisonPlace, prison, now);
        for (Player* lord : {&anna, &ben}) server::settle(*lord, now);
        for (Dictionary* building : rows(ben.list("building")))
            if (building->getInt("itemId") == buildingTypes::kWall) building->set("heroId", kLord);
        for (int pos : {2, 3}) placeBuilding(ben, buildingTypes::kWatchtower, pos, 0, now);
        addGold(anna, 100'000);
        addGold(ben, 100'000);
        raid = send(anna, 1110, 600, 1000);
        arrive(raid);
    }
    std::string ask(Player& lord, const std::string& what) { return refusal(lord, "user.hero", what); }
};
}

TEST_CASE("the hero on a beaten wall is captured, and both reports name him") {
    Captured kingdom;
    Player &anna = kingdom.anna, &ben = kingdom.ben;
    CHECK(stateOf(ben) == kHeroCaptured);
    CHECK(heroOf(ben, kLord)->getString("ownerName") == anna.name());
    CHECK(kingdom.heard(anna, "push.leader.capture").size() == 1);
    for (Player* lord : {&anna, &ben}) CHECK(mailsOf(lord->uid).back()->detail->getInt("captureHeroId") == kLord);
    const Array* listed = initData(anna, kingdom.now)->getArray("userHero");
    const Dictionary& convict = *listed->getDictionary(listed->count() - 1);
    CHECK(convict.getString("name") == ben.name());
    CHECK_FALSE(convict.has("heroSkills"));

    // The beaten one takes nobody, and whoever fights without a hero loses none.
    const Id uuid = kingdom.send(ben, 1100, 600, 10);
    kingdom.arrive(uuid);
    CHECK(stateOf(anna) != kHeroCaptured);

    // He is to be found where his captor lives now.
    kingdom.pass(3600);
    kingdom.order(anna, "place 1140 590");
    for (const Dictionary* hero : rows(*initData(ben, kingdom.now)->getArray("userHero")))
        if (hero->getInt("heroId") == kLord) CHECK(hero->getInt("ownerPoint") == tileAt(1140, 590));
}

TEST_CASE("he goes free by release, in time, and as soon as nobody could win him back, and walks home over the map") {
    const std::pair<const char*, std::function<void(Captured&)>> ways[] = {
        {"release", [](Captured& k) { CHECK(k.ask(k.anna, about(k.ben, 0)) == ""); }},
        {"shield", [](Captured& k) { k.order(k.anna, "state 500000 9000"); }},
        {"time", [](Captured& k) { k.pass(18 * 3600 + 1); }},
        {"beaten",
         [](Captured& k) {
             for (int pos : {2, 3}) placeBuilding(k.anna, buildingTypes::kWatchtower, pos, 0, k.now);
             k.arrive(k.send(k.ben, 1100, 600, 2000));
         }},
        {"fallen", [](Captured& k) { k.order(k.anna, "destroy"); }},
        {"the captor becomes an ally", [](Captured& k) { joinAlliance(k.anna, foundAlliance(k.ben, "Night Wolves", "NWO")); }},
        {"the owner becomes an ally", [](Captured& k) { joinAlliance(k.ben, foundAlliance(k.anna, "Night Wolves", "NWO")); }},
    };
    for (auto& [name, way] : ways) {
        INFO(name);
        Captured kingdom;
        Player& ben = kingdom.ben;
        way(kingdom);
        kingdom.pass(0);
        CHECK(stateOf(ben) == kHeroMarches);
        const auto marches = marchesOf(ben.uid);
        const auto walk = std::ranges::find(marches, kGiftMarch, &March::method);
        REQUIRE(walk != marches.end());
        CHECK(kingdom.heard(ben, "push.leader.free").size() == 1);
        kingdom.pass(3600);
        CHECK(stateOf(ben) == kHeroFree);
        CHECK(kingdom.ask(kingdom.anna, about(ben, 0)) == "E100085");
    }
}

TEST_CASE("nobody is taken into a shielded city") {
    for (const bool isShielded : {false, true}) {
        Captured kingdom;
        Player &anna = kingdom.anna, &ben = kingdom.ben;
        CHECK(kingdom.ask(anna, about(ben, 0)) == "");
        kingdom.pass(3600);
        kingdom.order(anna, "spawn field 1 1104 604");
        const Id gatherers = kingdom.send(anna, 1104, 604, 1000);
        kingdom.arrive(gatherers);
        if (isShielded) kingdom.order(anna, "state 500000 90000");
        kingdom.arrive(kingdom.send(ben, 1104, 604, 10, fmt::format(R"("heroId": "{}")", kLord)));
        CHECK((stateOf(ben) == kHeroCaptured) == !isShielded);
    }
}

TEST_CASE("whose hero walks home may relocate, and has him at once") {
    Captured kingdom;
    Player& ben = kingdom.ben;
    CHECK(kingdom.ask(kingdom.anna, about(ben, 0)) == "");
    REQUIRE(stateOf(ben) == kHeroMarches);
    CHECK(kingdom.refusal(ben, "world.mv.gold", fmt::format(R"({{"point": {}}})", nearestFree({1, tileAt(1150, 590)}, 2))) == "");
    CHECK(stateOf(ben) == kHeroFree);
    CHECK(marchesOf(ben.uid).empty());
}

TEST_CASE("whoever moves to another State has his captured hero back") {
    Captured kingdom;
    Player& ben = kingdom.ben;
    kingdom.order(ben, "visit 2 on");
    kingdom.order(ben, "item 200002 1");
    CHECK(kingdom.refusal(ben, "cross.world.mv", R"({"point": 0, "serverId": 2, "type": 1, "itemUUid": "item200002"})") == "");
    CHECK(stateOf(ben) == kHeroFree);
    CHECK(kingdom.ask(kingdom.anna, about(ben, 0)) == "E100085");
}

TEST_CASE("a guest whom peace sends home gets his captured hero back") {
    Captured kingdom;
    Player& ben = kingdom.ben;
    setAll(ben.section("_guest"), {{"kingdom", kSecondKingdom}, {"point", tileAt(700, 700)}});
    kingdom.order(kingdom.anna, "visit 1 off");
    REQUIRE(ben.kingdom() == kSecondKingdom);
    CHECK(stateOf(ben) == kHeroFree);
    CHECK(kingdom.ask(kingdom.anna, about(ben, 0)) == "E100085");
}

TEST_CASE("lashes pay and need their time; the owner reads of the first and each fifth") {
    Captured kingdom;
    Player &anna = kingdom.anna, &ben = kingdom.ben;
    const size_t mails = mailsOf(ben.uid).size();
    for (int lash = 1; lash <= 5; ++lash) {
        const long long food = amountOf(anna, 3);
        CHECK(kingdom.ask(anna, about(ben, 6)) == "");
        CHECK(amountOf(anna, 3) - food == 1500);
        CHECK(kingdom.ask(anna, about(ben, 6)) == "prison_lash_early");
        kingdom.pass(600);
    }
    CHECK(mailsOf(ben.uid).size() == mails + 2);
}

TEST_CASE("a captured lord gets another name; nobody touches the prisoners of others") {
    Captured kingdom;
    Player &anna = kingdom.anna, &ben = kingdom.ben;
    const auto name = [&](const char* wanted) {
        return kingdom.ask(anna, about(ben, 7, kLord, fmt::format(R"(, "newName": "{}")", wanted)));
    };
    CHECK(name("(X)") == "name_bad");
    CHECK(name("Loser") == "");
    CHECK(ben.name() == "Loser");
    CHECK(kingdom.heard(ben, "push.leader.tatto").back()->getString("ownerName") == anna.name());
    Player& cleo = kingdom.lord(1120, 600, 16);
    for (int type : {0, 3, 6, 7}) CHECK(kingdom.ask(cleo, about(ben, type)) == "E100085");
}

TEST_CASE("an execution waits for the last stretch, strengthens the soldiers for a day, and the body keeps for three") {
    Captured kingdom;
    Player &anna = kingdom.anna, &ben = kingdom.ben;
    const double before = effect(anna, 800, kingdom.now);
    CHECK(kingdom.ask(anna, about(ben, 3)) == "prison_too_early");
    kingdom.pass(9 * 3600 + 1);
    CHECK(kingdom.ask(anna, about(ben, 3)) == "");
    CHECK(stateOf(ben) == kHeroDead);
    CHECK(effect(anna, 800, kingdom.now) == before + 12);
    CHECK(initData(anna, kingdom.now)->getArray("effectArr")->count() == 1);
    kingdom.pass(86401);
    CHECK(effect(anna, 800, kingdom.now) == before);
    kingdom.pass(2 * 86400);
    CHECK(stateOf(ben) == kHeroFree);
}

TEST_CASE("a hero is bought free, cloned with gold for what is missing, finished, and revived at once") {
    Captured kingdom;
    Player &anna = kingdom.anna, &ben = kingdom.ben;
    Array& buildings = ben.list("building");
    const auto all = rows(buildings);
    buildings.removeObject(
        *std::ranges::find(all, buildingTypes::kCloneLab, [](Dictionary* building) { return building->getInt("itemId"); }));
    CHECK(kingdom.ask(ben, about(ben, 9)) == "E100085");  // without a lab
    placeBuilding(ben, buildingTypes::kCloneLab, 60, 1, kingdom.now);
    int gold = goldOf(ben);
    CHECK(kingdom.ask(ben, about(ben, 9)) == "");
    CHECK(gold - goldOf(ben) == 1000);
    CHECK(stateOf(ben) == kHeroFree);
    CHECK(kingdom.heard(anna, "push.leader.clone").size() == 1);
    CHECK(kingdom.ask(ben, about(ben, 4)) == "E100085");  // he lives

    kingdom.order(ben, "hero state 240030 3");
    gold = goldOf(ben);
    CHECK(kingdom.ask(ben, about(ben, 4)) == "");
    CHECK(goldOf(ben) < gold);
    CHECK(stateOf(ben) == kHeroCloned);
    kingdom.order(ben, "hero 240031");
    kingdom.order(ben, "hero state 240031 3");
    CHECK(kingdom.ask(ben, about(ben, 4, 240031)) == "clone_tank_full");
    gold = goldOf(ben);
    CHECK(kingdom.ask(ben, about(ben, 9)) == "");
    CHECK(gold - goldOf(ben) == goldForTime(86400));
    CHECK(kingdom.ask(ben, about(ben, 5, 240031)) == "");
    CHECK(stateOf(ben, 240031) == kHeroFree);
    kingdom.order(ben, "hero state 240030 3");
    CHECK(kingdom.ask(ben, about(ben, 4)) == "");
    kingdom.pass(86401);
    CHECK(stateOf(ben) == kHeroFree);
}

// --- the windows

TEST_CASE("the Prison opens whatever level the server tells") {
    Game game({.level = 16, .neighbours = true});
    for (int level : {-1, INT_MAX}) {
        buildings().getFunbuildById(461000055)->level = level;
        CHECK(openPrison(461000055));
        game.play("wait .5; close");
    }
}

TEST_CASE("in the Prison a lash pays and cools down, and the right one is let go although others have gone meanwhile") {
    Game game({.level = 16, .neighbours = true});
    CHECK(PrisonController::convicts().size() == 3);
    game.play("tap 461000055; until FunBuildBtnsView 3; wait .6; tap Prisoners; until PrisonView 3; wait 1");
    const long long food = amountOf(game.player(), 3);
    game.play("tap m_convictInfo; until GeneralsPopupViewNew 3; wait 1; key back; wait 1");  // whose hero he is
    game.play("tap m_btnShifang; until YesNoDialog 2; wait .5");
    game.tapTwice("m_btnCancel", 4);  // whoever taps on lashes nobody
    CHECK(game.find("m_btnBianda"));
    game.play("tap m_btnBianda; wait 1.5");
    CHECK(amountOf(game.player(), 3) >= food + 1500);
    CHECK(game.text("m_lashesNum") == "1");
    CHECK_FALSE(game.find("m_btnBianda"));
    checkSameStock(game);

    const std::vector<std::string> before = PrisonController::convicts();
    game.play("tap m_btnShifang; until YesNoDialog 2; wait .5");
    const std::string first = before[0];
    game.as(game.player(),
            "user.hero",
            fmt::format(R"({{"targetUid": "{}", "heroId": "{}", "type": 0}})", first.substr(0, 6), first.substr(6)));
    game.push("push.leader.autofree",
              wireOf({{"userUids", Array::create({String::create(first.substr(0, 6))})},
                      {"heroIds", Array::create({String::create(first.substr(6))})}}));
    game.play("wait .5; tap m_btnOk; wait 5");
    CHECK(PrisonController::convicts() == std::vector{before[2]});
}

TEST_CASE("a captured lord is renamed for what the window asks, an execution counts for a day, and a shield empties the cells") {
    Game game({.level = 16, .neighbours = true});
    game.play("open PrisonView; wait 1");
    const auto choose = [&](int hero) {
        const std::vector<std::string> all = PrisonController::convicts();
        const auto place = std::ranges::find_if(all, [hero](auto& key) { return key.ends_with(std::to_string(hero)); });
        REQUIRE(place != all.end());
        game.play(fmt::format("tap PrisonCatchCell#{}; wait .6", place - all.begin() + 1));
        return *place;
    };
    const std::string figure = portraitFigure(heroState().heroMap.at(choose(kLord)).pic);
    CHECK(static_cast<Sprite*>(game.find("bust"))->getSpriteFrame() == CCLoadSprite::getSF(figure));
    const int gold = goldOf(game.player()), cards = itemCount(game.player(), itemIds::kNameCard);
    game.play("tap m_nameTouch; until ChangeNickNameView 2; wait .5; tap m_nameEdit; type PoorTom; wait 1; tap m_okBtn; "
              "until YesNoDialog 2; wait .5");
    const int price = toInt(game.text("m_goldNum"));
    game.play("tap m_btnOk; wait 1.5");
    CHECK(game.text("m_leaderName") == "PoorTom");
    CHECK(gold - goldOf(game.player()) == price);
    CHECK(itemCount(game.player(), itemIds::kNameCard) == cards);
    checkSameStock(game);
    game.loseAnswer("user.hero");
    game.play("tap m_nameTouch; until ChangeNickNameView 2; wait .5; tap m_nameEdit; type MadTom; wait 1; tap m_okBtn; "
              "until YesNoDialog 2; wait .5; tap m_btnOk; wait .5");
    game.reconnect();
    game.wait(1);
    CHECK_FALSE(game.find("ChangeNickNameView"));
    CHECK(game.text("m_leaderName") == "MadTom");

    choose(240031);
    game.play("tap m_btnChusi; until YesNoDialog 2; wait .5; tap m_btnOk; wait 5");
    CHECK(PrisonController::convicts().size() == 2);
    CHECK(PrisonController::getInstance()->getCountDownTime() == doctest::Approx(86400).epsilon(0.01));
    game.logInAgain();
    CHECK(PrisonController::getInstance()->getCountDownTime() == doctest::Approx(86400).epsilon(0.01));
    game.play("open PrisonView; wait 1");
    choose(kLord);
    game.play("tap m_nameTouch; until ChangeNickNameView 2; wait .5; server state 500000 9000; wait 1");
    CHECK(PrisonController::convicts().empty());
    CHECK_FALSE(game.find("ChangeNickNameView"));
    CHECK(game.find("m_explain"));
}

TEST_CASE("by taps: the hero on the wall of a beaten city comes to the Prison") {
    OnMap game({.level = 16, .prepare = [](Player& lord) { endShield(lord); }}, "server units 107000 3000");
    Player& ben = game.neighbour("Ben", 304, 300, 16);
    endShield(ben);
    ben.section("_units").removeAllObjects();
    for (Dictionary* building : rows(ben.list("building")))
        if (building->getInt("itemId") == buildingTypes::kWall) building->set("heroId", kLord);
        else if (building->getInt("itemId") == buildingTypes::kWatchtower) building->set("level", 0);
    game.refresh();
    game.tap(304, 300);
    game.press("attack");
    game.marchOut();
    game.arrive();
    CHECK(PrisonController::convicts() == std::vector{ben.uid + std::to_string(kLord)});
    CHECK(mailsOf(game.player().uid).back()->detail->getInt("captureHeroId") == kLord);
}

TEST_CASE("a dead hero grows in the tank, whose bar outlives a restart, and costs what the button says") {
    constexpr int kSite = 60, kLab = buildingIds::of(buildingTypes::kCloneLab, kSite);
    Game game({.level = 16,
               .prepare = [](server::Player& lord) { server::placeBuilding(lord, buildingTypes::kCloneLab, kSite, 15, 0); },
               .neighbours = true});
    REQUIRE(buildings().startUpFunBuild(kLab, 100));  // the new level has its own price
    game.play("wait 3; close");
    game.play(kToLab + "; server execute 240031; wait .5");  // it happens while he looks on
    const std::string before = game.text("m_fastGold");
    const int wood = std::exchange(data().resourceInfo.wood, 0);  // plundered meanwhile
    postNotification(notice::resourcesChanged);
    CHECK(game.text("m_fastGold") != before);
    data().resourceInfo.wood = wood;
    game.play("tap m_btnClone; wait 1.5");
    CHECK_FALSE(game.find("CloneView"));
    checkSameStock(game);
    CHECK(wood - data().resourceInfo.wood == buildings().getFunbuildById(kLab)->rebirthCostWood);
    CHECK(clones::getCountDownTime() > 3600);
    game.logInAgain();
    CHECK(clones::getCountDownTime() > 3600);
    const int gold = goldOf(game.player());
    game.play(kToLab + "; tap m_btnCloneFast; until YesNoDialog 2; wait .5");
    const int price = toInt(game.text("m_goldNum"));
    game.play("tap m_btnOk; wait 1.5");
    CHECK(gold - goldOf(game.player()) == price);
    CHECK(price > 0);
    CHECK(clones::getCountDownTime() == 0);
    CHECK(data().playerInfo->gold == goldOf(game.player()));
}

TEST_CASE("requests about prisoners and clones can be refused or lost") {
    replayWithMishaps({.level = 16, .neighbours = true}, [](Game& game) {
        game.play("server execute 240031; wait .5; " + kToLab + "; tap m_btnClone; wait 1.5");
        game.play(
            "open PrisonView; wait 1; tap m_btnBianda; wait 1.5; tap m_btnShifang; until YesNoDialog 2; wait .5; tap m_btnOk; wait 3");
    });
}
