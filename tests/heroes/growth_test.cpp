// Heroes join, gain levels, are promoted and evolve.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "engine/scene/node.h"
#include "server/heroes/heroes.h"
#include "server/stock.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/heroes/heroParts.h"
#include "view/heroes/heroTabs.h"

namespace {
int held(int item) { return ToolController::getInstance()->getToolInfoById(item).getCNT(); }

void checkSameHeroes(Game& game) {
    for (Dictionary* kept : server::rows(game.player().list("userHero"))) {
        const HeroInfo* hero = ownHero(kept->getString("heroId"));
        REQUIRE(hero);
        INFO(hero->heroId);
        CHECK(std::tuple(hero->heroLevel, hero->heroCurrentExp, hero->quality, hero->star, int(hero->heroState)) ==
              std::tuple(kept->getInt("heroLevel"),
                         kept->getInt("heroCurrentExp"),
                         kept->getInt("quality"),
                         kept->getInt("star"),
                         kept->getInt("heroState")));
    }
}
}

TEST_CASE("use all takes the fewest that reach the level, and nothing that isn't needed") {
    using Items = std::vector<QJHeroController::ExpItem>;
    const struct {
        Items items;
        long long need;
        std::map<int, int> plan;
    } cases[] = {
        {{{1, 100, 2}, {2, 1000, 1}}, 500, {{2, 1}}},
        {{{1, 200, 3}, {2, 1000, 1}}, 500, {{1, 3}}},
        {{{1, 100, 9}, {2, 1000, 3}}, 2300, {{1, 3}, {2, 2}}},
        {{{1, 100, 2}}, 5000, {{1, 2}}},  // all there is
        {{{1, 100, 2}}, 0, {}},
        {{}, 10, {}},
    };
    for (auto& row : cases) CHECK(planUseAll(row.items, row.need) == row.plan);
}

TEST_CASE("a hero's figures follow his configuration, whatever that lacks") {
    Dictionary* record = Dictionary::create();
    for (auto [key, value] : {std::pair("id", "7"),
                              {"init_attr", "101;50|bad|102;3"},
                              {"lv_attr", "101;5"},
                              {"evolution2_attr", "101,3"},
                              {"quality1_attr", "102,4"},
                              {"hero_army_limit_buff", "10|20|30"},
                              {"hero_army_star_buff", "5|6|7"},
                              {"level_max", "40"},
                              {"quality_lvmax", "5;8"},
                              {"quality_lv", "5;8"},
                              {"quality_item", "1,1;2,1"}})
        record->set(key, value);
    const HeroConfig hero(*record);
    CHECK(hero.attribute(101, 10, 0, 2) == 50 + 8 * 9);
    CHECK(hero.attribute(101, 10, 0, 9) == 50 + 5 * 9);  // no hero has so many stars
    CHECK(hero.attribute(102, 10, 20, 0) == 7);
    CHECK(hero.marchRoom(2, 0) == 30);
    CHECK(hero.marchRoom(2, 4) == 30);
    CHECK(hero.marchRoom(3, 1) == 0);
    CHECK(hero.levelCap(9) == 8);
    CHECK(hero.promotion(1)->parts.empty());
    CHECK(!hero.promotion(2));
    CHECK(!hero.evolution(0));
    CHECK(HeroConfig(*Dictionary::create()).attribute(101, 5, 5, 5) == 0);
}

TEST_CASE("a double tap recruits once; the card leads to the story, and both close over the list") {
    for (const char* screen : {"640x852", "640x1494"}) {
        INFO(screen);
        Game game({.level = 12, .screen = screen});
        game.play("tap m_quest; until HeroListPopupView 2; wait 0.6; tap hero240040; tap hero240040; "
                  "until TDUnlockNewCardView 3; wait 0.5");
        CHECK(game.sent("user.hero").size() == 1);
        CHECK(held(210106) == 0);
        CHECK(ownHero("240040"));
        game.play(
            "tap m_card; until HeroMessageView 2; wait 0.5; tap plantBtn; wait 0.2; tap m_closeBtn; wait 0.5; tap hero240040; until NewHeroPopupView 2");
        checkSameHeroes(game);
    }
}

TEST_CASE("a double tap on Heroes opens their list alone, and two taps on its way back lead back twice") {
    Game game({.level = 12});
    const auto top = [] {
        const PopupBaseView* window = popups().getCurrentPopupView();
        return window ? window->getName() : "";
    };
    game.tapTwice("m_quest");
    CHECK(top() == "HeroListPopupView");
    game.play("wait 1; tap hero240033; until NewHeroPopupView 2; wait 1");
    game.tapTwice("m_popupReturnBtn");
    CHECK(top() == "");
}

TEST_CASE("a tap uses one item; holding it stops at the cap, with slow answers too, and wastes nothing") {
    Game game({.level = 12});
    game.play("tap m_quest; wait 1; tap hero240033; until NewHeroPopupView 2; wait 0.6; tap item210031; wait 1");
    CHECK(held(itemIds::kFieldNotes) == 19);
    CHECK(ownHero("240033")->heroCurrentExp == 100);
    const Vec2 notes = middleOf(game.find("item210031")), other = middleOf(game.find("item210032"));
    game.play("server item 210031 2; server item 210032 9; wait 0.3");
    for (const Vec2 place : {notes, notes, notes, other})  // quicker than the answers, and once more than he has
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) EventDispatcher::getInstance().dispatchTouches(phase, {{1, place}});
    game.wait(1);
    CHECK(held(itemIds::kFieldNotes) == 0);
    CHECK(held(210032) == 8);
    // Finch's cap is 5. One finger holds the item until long after he is there.
    const Vec2 item = game.find("item210032")->convertToWorldSpace({48, 48});
    game.play(fmt::format(
        "server item 210031 16; server item 210032 200; wait 0.3; drag {0},{1} {0},{1} 6; until YesNoDialog 1", item.x, item.y));
    checkSameHeroes(game);
    const HeroInfo& finch = *ownHero("240033");
    CHECK(finch.heroLevel == 5);
    CHECK(finch.heroCurrentExp < 300);
    CHECK(game.sent("item.use").size() < 6);
    game.play("tap m_btnOk; wait 0.5; until m_promoteBtn 1; close; wait 0.6; close; wait 0.6");

    game.refuse("item.use");
    game.play("tap m_quest; wait 1; tap hero240049; wait 0.6; tap item210031; wait 0.5; tap m_btnOk; wait 0.3; tap item210031; wait 0.5");
    CHECK(held(itemIds::kFieldNotes) == 15);
    checkSameHeroes(game);
    game.play("server hero 240049 50 15; wait 0.5; tap item210031; wait 0.5");  // nothing is above: no promotion is offered
    CHECK(!game.find("YesNoDialog"));
}

TEST_CASE("a promotion takes six parts, raises the cap, and tells what it has brought") {
    Game game({.level = 12});
    game.play("tap m_quest; wait 1; tap hero240030; until NewHeroPopupView 2; wait 0.6; tap m_advanceBtn; wait 0.5; "
              "tap m_promoteBtn; until HeroUpgradeView 3; wait 0.5");
    CHECK(ownHero(kLordHero)->quality == 1);
    CHECK(CCCommonUtils::getQualityLVMax(kLordHero) == 8);
    for (int part = itemIds::kWornBlade; part <= 210206; ++part) CHECK(held(part) == 0);
    checkSameHeroes(game);
    game.play("drag 200,700 200,800 0.2; wait 0.5; tap m_upSpr; wait 0.5");  // its list scrolls, and a tap anywhere closes it
    CHECK(!game.find("HeroUpgradeView"));
}

TEST_CASE("an EXP item that comes puts a red dot on Heroes at once") {
    Game game;
    CHECK(!game.find("m_qtipNode"));
    game.play("server item 210031 1; wait 0.2");
    CHECK(game.find("m_qtipNode"));
}

TEST_CASE("who could have a star wears a red dot, but not as a prisoner") {
    Game game({.level = 12});
    game.play("tap m_quest; wait 1");
    const auto hasDot = [&] { return game.find("hero240031")->findByName("m_tipNode")->isVisible(); };
    CHECK(hasDot());
    game.play("server hero state 240031 2; wait 0.5");
    CHECK_FALSE(hasDot());
}

TEST_CASE("a star takes twenty shards, also by a double tap, and raises what a hero's skills give") {
    Game game({.level = 12});
    game.play(fmt::format("server item {} 500; server hero 240031 50 15; wait .5", itemIds::kShardOfLind));
    const int shards = held(itemIds::kShardOfLind);
    game.play("tap m_quest; wait 1; tap hero240031; until NewHeroPopupView 2; wait 0.6; tap m_evolutionBtn; wait 0.5");
    game.tapTwice("m_evolveBtn");
    game.wait(1.5);
    CHECK(held(itemIds::kShardOfLind) == shards - 20);
    REQUIRE(ownHero("240031")->star == 1);
    CHECK(skillText(heroConfig("240031").skills[0], 1).find("7%") != std::string::npos);
    checkSameHeroes(game);
}

TEST_CASE("a missing part is bought where it is missed; the open page turns green") {
    Game game({.level = 12});
    game.player().section("user").set("gold", 100000);
    for (int part : {itemIds::kWornBlade, itemIds::kShardOfLind}) game.play(fmt::format("server item {} 0", part));
    game.logInAgain();
    game.play(
        "tap m_quest; wait 1; tap hero240030; until NewHeroPopupView 2; wait 0.6; tap m_advanceBtn; wait 0.5; tap m_promoteBtn; wait 0.5");
    CHECK(game.sent("user.hero").empty());
    game.play(
        "tap item210201; until HeroAdvanceItemsAchieveView 2; wait 0.5; tap m_goToBtn; until EquipMaterialsPlugInRandomListView 2; wait .5; tap m_buyBtn; wait 1; key back; wait 1");
    CHECK(held(itemIds::kWornBlade) >= 1);
    CHECK(heroes().checkCanAdvance(kLordHero));
}

TEST_CASE("recruiting, promoting and evolving: refused or lost, nothing is spent and the window still works") {
    const std::pair<const char*, const char*> stories[] = {
        {"tap m_quest; wait 1; tap hero240040; wait 1", "tap hero240040; wait 0.5"},
        {"tap m_quest; wait 1; tap hero240030; wait 1; tap m_advanceBtn; wait 0.5; tap m_promoteBtn; wait 1", "tap m_promoteBtn; wait 0.5"},
        {"tap m_quest; wait 1; tap hero240031; wait 1; tap m_evolutionBtn; wait 0.5; tap m_evolveBtn; wait 1",
         "tap m_evolveBtn; wait 0.5"}};
    for (auto& [story, again] : stories)
        replayWithMishaps({.level = 12}, story, [&, again = again](Game& game, const Mishap& mishap) {
            INFO(mishap.request << " " << mishap.isLost);
            CHECK((mishap.isLost || mishap.wasTold));
            checkSameHeroes(game);
            const size_t sent = game.sent("user.hero").size();
            game.wait(1);
            game.play(again);
            CHECK(game.sent("user.hero").size() == sent + 1);
        });
}

TEST_CASE("a tap on a skill's tip only ends it, also where a button lies below; one on another skill asks about that") {
    Game game({.level = 25});
    game.play("close; wait 1; open NewHeroPopupView.evolution; wait 1; tap NewHeroSkillCell#4; wait .5");
    CHECK(game.find("ToastView"));
    game.tapTwice("m_evolveBtn");
    CHECK(!game.find("ToastView"));
    CHECK(game.sent("user.hero").empty());
    for (const char* skill : {"#4", "#2"}) game.play(std::string("tap NewHeroSkillCell") + skill + "; wait .5");
    CHECK(game.find("ToastView"));
}
