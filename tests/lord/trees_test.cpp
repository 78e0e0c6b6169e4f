// The commander's skills, those of the last line, and his talents.
#include "Ext/CCCommonUtils.h"
#include "controller/lord/GeneralManager.h"
#include "controller/lord/TalentController.h"
#include "controller/stages/TDGameController.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/lord/SkillCDInfo.h"
#include "server/city/city.h"
#include "server/lord/armedSkills.h"
#include "server/lord/skillTrees.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "tests/mishaps.h"
#include "tests/test.h"
#include "view/lord/linePath.h"
#include "view/lord/lord.h"

namespace {
constexpr const char* kBuildingSpeed = "610001";

bool hasFailed(const Dictionary& reply) { return !reply.getString("errorCode").empty(); }
std::string gUid(Game& game) { return server::generalUid(game.player()); }
Dictionary& save(Game& game, const char* tree, const std::string& levels) {
    return game.as(
        game.player(), "skill.save", fmt::format(R"({{"gUid": "{}", "abilityId": "{}", "skill": {{{}}}}})", gUid(game), tree, levels));
}
void learn(Game& game, const char* skill, int times) {
    game.play(fmt::format("tap skill {}; until SkillStudyView 1; wait .3", skill));
    for (int i = 0; i < times; ++i) game.play("tap m_updateBtn; wait .4");
}
}

TEST_CASE("the lines of a tree: what links share is drawn once") {
    const auto straight = linePath(4, {{4, true}});
    CHECK(straight.size() == 2);
    const auto both = linePath(4, {{2, false}, {6, true}, {2, true}});
    REQUIRE(both.size() == 4);
    CHECK(both[0].size() == 1);
    CHECK(!both[0][0].lit);  // as the first link is
    CHECK(both[1].size() == 2);
    CHECK(both[3].size() == 2);
    CHECK(linePath(4, {}).empty());
}

TEST_CASE("points become levels, levels become speed, and a reset gives all back") {
    Game game({.level = 12});
    const int usual = server::shortened(3600, server::effect(game.player(), 68));
    CHECK(GeneralManager::getInstance()->getTotalSkillPoint() == 11);
    const float before = CCCommonUtils::getEffectValueByNum(68);
    game.play(
        "tap m_playerBG; until GeneralsPopupViewNew 2; wait .5; tap door 192077; until SkillTreeView 2; wait .5; tap m_tab1; wait .3");
    CHECK(game.text("m_expNum") == "11");
    game.play("tap skill 610002; until SkillStudyView 1; wait .3");
    CHECK(game.text("m_hintText") == lang("118007"));
    CHECK(!game.find("m_updateBtn"));
    game.play("key back; wait .5");

    learn(game, kBuildingSpeed, 2);
    CHECK(game.text("m_curProTxt") == "4.0%");
    game.play("tap m_updateBtn; wait 1.5");
    CHECK(!game.find("SkillStudyView"));  // at its top it closes
    CHECK(game.text("m_expNum") == "8");
    CHECK(server::skillLevel(game.player(), kBuildingSpeed) == 3);
    CHECK(CCCommonUtils::getEffectValueByNum(68) == before + 6);
    CHECK(server::shortened(3600, server::effect(game.player(), 68)) < usual);
    game.play("tap skill 610002; until SkillStudyView 1; wait .3");
    CHECK(game.find("m_updateBtn"));
    game.play("key back; wait .5");

    game.refuse("skill.clear");
    game.play("tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1");
    CHECK(game.text("m_expNum") == "8");
    const int items = server::itemCount(game.player(), itemIds::kFreshStart), gold = server::goldOf(game.player());
    game.loseAnswer("skill.clear");
    game.play("tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 2");
    game.reconnect();
    CHECK(game.text("m_expNum") == "11");
    CHECK(server::itemCount(game.player(), itemIds::kFreshStart) == items - 1);
    CHECK(CCCommonUtils::getEffectValueByNum(68) == before);

    server::addItem(game.player(), itemIds::kFreshStart, -server::itemCount(game.player(), itemIds::kFreshStart));
    game.logInAgain();
    openSkillTree("50001");
    game.wait(0.5);
    learn(game, kBuildingSpeed, 1);
    game.play(
        "key back; wait .5; tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait .05; key back; wait 1");  // closed early
    CHECK(server::goldOf(game.player()) == gold - 300);
    CHECK(lordGeneral()->getUsePoint("50001") == 0);
    CHECK(CCCommonUtils::getEffectValueByNum(68) == before);
}

TEST_CASE("a refused level goes back") {
    Game game({.level = 12});
    openSkillTree("50001");
    game.wait(0.5);
    game.refuse("skill.save");
    learn(game, kBuildingSpeed, 1);
    CHECK(lordGeneral()->getSkill("50001", kBuildingSpeed)->level == 0);
    CHECK(server::skillLevel(game.player(), kBuildingSpeed) == 0);
    game.play("tap m_updateBtn; wait .5");
    CHECK(server::skillLevel(game.player(), kBuildingSpeed) == 1);

    // One whose answer is lost is known as soon as the line is back.
    game.loseAnswer("skill.save");
    game.play("tap m_updateBtn; wait .5");
    game.skip(40);
    CHECK(server::skillLevel(game.player(), kBuildingSpeed) == 2);
    CHECK(lordGeneral()->getSkill("50001", kBuildingSpeed)->level == 2);
}

TEST_CASE("who taps on after a skill's last level learns no other") {
    Game game({.level = 12});
    openSkillTree("50000");
    game.play("wait .5; tap skill 600001; until SkillStudyView 1; wait .5");
    const Vec2 button = middleOf(game.find("m_updateBtn"));  // another skill lies below it
    for (int taps = 0; taps < 7; ++taps) {
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended})
            EventDispatcher::getInstance().dispatchTouches(phase, {{1, button}});
        game.wait(0.15);
    }
    CHECK(lordGeneral()->getUsePoint("50000") == 3);
}

TEST_CASE("a hero's tree is saved once, and a refusal takes all of it back") {
    Game game({.level = 12});
    openHeroTree(kLordHero, "50001");
    game.wait(0.5);
    const std::string free = game.text("m_expNum");
    game.refuse("user.hero");
    learn(game, kBuildingSpeed, 2);
    CHECK(game.sent("user.hero").empty());
    CHECK(game.text("m_expNum") != free);
    game.play("key back; wait 1");
    REQUIRE(game.sent("user.hero").size() == 1);
    CHECK(game.sent("user.hero")[0]->getDictionary("skill")->getInt(kBuildingSpeed) == 2);
    CHECK(game.text("m_expNum") == free);

    game.refuse("user.hero");
    learn(game, kBuildingSpeed, 3);  // at its top it is saved at once
    CHECK(game.sent("user.hero").size() == 2);
    CHECK(game.text("m_expNum") == free);
    game.loseAnswer("user.hero");
    game.play("tap m_updateBtn; wait .4; key back; wait 1");  // what is learned after a refusal is saved too
    CHECK(game.sent("user.hero").size() == 3);
    game.reconnect();  // and known once the line is back, so that he can go on
    learn(game, kBuildingSpeed, 1);
    game.reconnect();  // what isn't saved yet stays
    CHECK(game.text("m_lvText").ends_with("2/3"));
    game.play("background; wait 1");  // the phone might end the game there
    CHECK(game.sent("user.hero").size() == 4);
    game.play("foreground; wait 1");
    CHECK(ownHero(kLordHero)->getSkill("50001", kBuildingSpeed)->level == 2);
}

TEST_CASE("the server refuses trees that nobody could have") {
    Game game({.level = 12});
    const struct {
        const char *tree, *levels;
        bool isFine;
    } cases[] = {
        {"50001", R"("610001": 3, "610002": 3)", true},
        {"50001", R"("610001": 3, "610002": 3)", true},  // again
        {"50001", R"("610001": 2, "610002": 3)", false},
        {"50001", R"("610001": 3, "610002": -1)", false},
        {"50001", R"("610001": 4, "610002": 3)", false},
        {"50001", R"("610001": 3, "610002": 3, "615400": 1)", false},
        {"50001", R"("600001": 1)", false},
        {"50003", R"("3000000": 1)", false},
        {"77", R"("610001": 1)", false},
        {"50000", R"("600001": 3, "600002": 3)", false},  // 12 points of 11
        {"50000", R"("600001": 3, "600002": 2)", true},
    };
    for (auto& each : cases) {
        INFO(each.tree << " " << each.levels);
        CHECK(hasFailed(save(game, each.tree, each.levels)) != each.isFine);
    }
    CHECK(hasFailed(game.as(game.player(), "skill.save", R"({"gUid": "general999", "abilityId": "50000", "skill": {}})")));
}

TEST_CASE("each active skill does what it says, once in its time") {
    Game game({.level = 12});
    server::Player& player = game.player();
    using Check = std::function<bool()>;
    const auto unitsOf = [&](const server::Troops& troops) { return server::sizeOf(troops); };
    const auto wound = [&] { game.play("server wound 107000 400"); };
    long long soldiers = 0, traps = 0, food = 0, lost = 0;
    const auto lostSoldiers = [&] {
        long long sum = 0;
        for (const std::string& id : game.player().section("_lost").allKeys()) sum += game.player().section("_lost").getInt(id);
        return sum;
    };
    const struct {
        const char* skill;
        std::function<void()> prepare;
        Check worked;
    } cases[] = {
        {"602700", {}, [&] { return server::isSkillArmed(game.player(), "602700"); }},
        {"615200", {}, [&] { return server::isSkillArmed(game.player(), "615200"); }},
        {"615300", {}, [&] { return server::isSkillArmed(game.player(), "615300"); }},
        {"612000", {}, [&] { return game.player().section("effectState").getDouble("501051") > game.now() * 1000; }},
        {"625100", [&] { server::addStamina(game.player(), -80); }, [&] { return server::staminaOf(game.player()).points >= 70; }},
        {"615400", [&] { food = server::amountOf(game.player(), 3); }, [&] { return server::amountOf(game.player(), 3) > food + 1000; }},
        {"612100",
         [&] { traps = unitsOf(server::trapsOf(game.player())); },
         [&] { return unitsOf(server::trapsOf(game.player())) == traps + 50; }},
        {"650007",
         [&] { soldiers = unitsOf(server::soldiersAtHome(game.player())); },
         [&] { return unitsOf(server::soldiersAtHome(game.player())) > soldiers; }},
        {"625200", wound, [&] { return unitsOf(server::woundedOf(game.player())) == 0; }},
        {"602800", [&] { lost = lostSoldiers(); }, [&] { return lostSoldiers() == lost - 500; }},
    };
    for (auto& each : cases) {
        INFO(each.skill);
        const std::string params = fmt::format(R"({{"skillId": "{}", "gUid": "{}"}})", each.skill, gUid(game));
        CHECK(hasFailed(game.as(player, "skill.use", params)));  // not learned
        player.section("_skills").set(each.skill, 1);
        if (each.prepare) each.prepare();
        const Dictionary& reply = game.as(player, "skill.use", params);
        CHECK(reply.getString("errorCode") == "");
        CHECK(each.worked());
        CHECK(hasFailed(game.as(player, "skill.use", params)));
        const bool isArmed = server::isSkillArmed(player, each.skill);
        CHECK(reply.getInt("stat") == int(isArmed));
        if (isArmed) {
            game.logInAgain();
            CHECK(lordSkillState(each.skill) == 1);
            CHECK(server::spendArmedSkill(game.player(), each.skill));
            CHECK(!server::spendArmedSkill(game.player(), each.skill));
            CHECK(hasFailed(game.as(player, "skill.use", params)));
        }
    }
}

TEST_CASE("a skill that was spent in vain comes back only to those who still know it") {
    Game game({.level = 12});
    server::Player& player = game.player();
    for (const bool isKnown : {true, false}) {
        player.section("_skills").set("605200", 1);
        server::armSkill(player, "605200");
        REQUIRE(server::spendArmedSkill(player, "605200"));
        if (!isKnown) game.as(player, "skill.clear", fmt::format(R"({{"gUid": "{}"}})", gUid(game)));
        server::giveBackArmedSkill(player, "605200");
        CHECK(server::isSkillArmed(player, "605200") == isKnown);
        player.section("_armedSkills").removeAllObjects();
    }
}

TEST_CASE("a reset disarms a skill, also when the line is down") {
    Game game({.level = 12});
    const auto reset = [&] { game.as(game.player(), "skill.clear", fmt::format(R"({{"gUid": "{}"}})", gUid(game))); };
    for (const bool dropsLine : {false, true}) {
        game.player().section("_skills").set("602700", 1);
        server::armSkill(game.player(), "602700");
        game.logInAgain();
        REQUIRE(lordSkillState("602700") == 1);
        if (dropsLine) game.reconnect(reset);
        else reset();
        game.wait(.5);
        CHECK(lordSkillState("602700") == 0);
    }
}

TEST_CASE("nothing to act on starts no cool-down") {
    Game game({.level = 12});
    game.player().section("_wounded").removeAllObjects();
    for (const std::string skill : {"601000", "605300", "625200", "625100"}) {
        INFO(skill);
        game.player().section("_skills").set(skill, 1);
        const std::string params = fmt::format(R"({{"skillId": "{}", "gUid": "{}", "trapId": "7"}})", skill, gUid(game));
        CHECK(hasFailed(game.as(game.player(), "skill.use", params)));
        CHECK(!server::coolsDown(game.player(), skill));
    }
}

TEST_CASE("traps that are being built keep their room on the wall") {
    Game game({.level = 12});
    game.player().section("_skills").set("612100", 1);
    const auto room = [&] {
        return server::levelSum(game.player(), buildingTypes::kWall, "para1") - int(server::sizeOf(server::trapsOf(game.player())));
    };
    game.play(fmt::format("server units 108000 {}", room() - 60));
    REQUIRE(!hasFailed(game.as(game.player(), "fort.build", R"({"id": "108000", "num": 50})")));
    game.as(game.player(), "skill.use", fmt::format(R"({{"skillId": "612100", "gUid": "{}"}})", gUid(game)));
    CHECK(room() == 50);
}

TEST_CASE("a gathering march fills up at once, and all marches come home with what they have") {
    Game game({.level = 12});
    for (const char* skill : {"605300", "601000", "605200"}) game.player().section("_skills").set(skill, 1);
    const auto use = [&](const char* skill, const std::string& march) -> Dictionary& {
        return game.as(
            game.player(), "skill.use", fmt::format(R"({{"skillId": "{}", "gUid": "{}", "trapId": "{}"}})", skill, gUid(game), march));
    };
    game.play("server place 500 300; server spawn field 1 503 302");
    const Dictionary& left = game.as(
        game.player(), "world.march", fmt::format(R"({{"point": {}, "soldiers": {{"107000": 100}}}})", worldGrid::indexOf({503, 302})));
    REQUIRE(left.getString("errorCode") == "");
    const std::string uuid = left.getString("uuid");
    for (int i = 0; i < 100 && server::findMarch(uuid) && server::findMarch(uuid)->state == kMarchGoing; ++i) game.skip(5);
    REQUIRE(server::findMarch(uuid));
    REQUIRE(int(server::findMarch(uuid)->state) == int(kMarchStaying));
    CHECK(!hasFailed(use("605300", uuid)));
    game.wait(1);
    REQUIRE(server::findMarch(uuid));
    REQUIRE(int(server::findMarch(uuid)->state) == int(kMarchReturning));
    const auto goods = server::findMarch(uuid)->goods;
    REQUIRE(!goods.empty());
    const auto [resource, amount] = *goods.begin();
    CHECK(amount > 0);
    const long long before = server::amountOf(game.player(), resource);
    CHECK(!hasFailed(use("601000", "")));
    game.wait(1);
    CHECK(server::marchesOf(game.player().uid).empty());
    CHECK(server::amountOf(game.player(), resource) == before + amount);
}

TEST_CASE("turret points: a study that costs all of them, and a reset of that tree alone") {
    Game game({.level = 12});
    game.play("server learn 3000000 2; server points hero 5; server points turret 2; server learn 3002200 5; login");
    GeneralManager& manager = *GeneralManager::getInstance();
    const int free = manager.getTotalFreeEnergyPoint(*lordGeneral(), "50004");
    game.play(fmt::format("background; server points turret {}; foreground; wait 2", 2 + 2 - free));  // a march wins some there
    CHECK(manager.getTotalFreeEnergyPoint(*lordGeneral(), "50004") == 2);
    CHECK(manager.canLearnNewItem(*lordGeneral(), "50004"));
    openTowerTalents();
    game.wait(0.5);
    learn(game, "3002300", 1);
    CHECK(server::skillLevel(game.player(), "3002300") == 1);
    CHECK(lordGeneral()->getSkill("50004", "3002300")->level == 1);
    CHECK(stages().treesGive(102) == 3);
    CHECK(!lordGeneral()->getSkill("50004", "3002500")->isLocked(false, nullptr));  // its first level opens what follows
    CHECK(!manager.canLearnNewItem(*lordGeneral(), "50004"));
    game.play("key back; wait 1; tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 2");
    CHECK(lordGeneral()->getUsePoint("50004") == 0);
    CHECK(lordGeneral()->getUsePoint("50003") == 2);
    CHECK(game.as(game.player(), "plantscience.study", fmt::format(R"({{"gUid": "{}", "id": "3003300", "type": 0}})", gUid(game)))
              .getString("errorCode") != "1");
}

TEST_CASE("hero points are to be had on the last line's map") {
    Game game({.level = 12});
    game.play("server stages 1 6; login");
    openTowerTalents();
    game.play("wait .5; tap m_tab0; wait .3; tap m_addPointBtn; until TDStageSelectScene 5");
}

TEST_CASE("talents are saved when their tree closes, and help in fights") {
    Game game({.level = 12});
    data().levelUpReward = 1;  // the levels count, though their rewards still wait
    game.player().section("lord").set("levelUp", 1);
    openTalents();
    game.play(
        "wait .5; tap talent 5701; until TalentUpdatePopUpView 1; wait .3; tap m_updateBtn; wait .2; tap m_updateBtn; wait .2; tap m_updateBtn; wait .2");
    CHECK(game.sent("talent.save").empty());
    game.play(
        "key back; wait .5; tap talent 5705; until TalentUpdatePopUpView 1; wait .3; tap m_updateBtn; wait .2; key back; wait .5; key back; wait 1");
    REQUIRE(game.sent("talent.save").size() == 1);
    CHECK(game.sent("talent.save")[0]->getString("talentData") == "5701;3|5705;1");
    CHECK(server::effect(game.player(), 801) >= 6);
    CHECK(hasFailed(game.as(game.player(), "talent.save", R"({"talentData": "5701;2|5705;1"})")));
    CHECK(hasFailed(game.as(game.player(), "talent.save", R"({"talentData": "5701;3|5705;1|5709;1"})")));

    const int items = server::itemCount(game.player(), itemIds::kFreshStart);
    openTalents();
    game.wait(.5);
    const char* reset = "tap m_resetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 1";
    strike(game, "talent.clear", reset, [] { CHECK(TalentController::getInstance()->freePoints == 7); });
    game.play(reset);
    CHECK(server::itemCount(game.player(), itemIds::kFreshStart) == items - 1);
    CHECK(TalentController::getInstance()->freePoints == 11);
    game.play("tap talent 5701; until TalentUpdatePopUpView 1; wait .3; tap m_updateBtn; wait .2");
    game.reconnect();  // what isn't saved yet stays
    CHECK(TalentController::getInstance()->freePoints == 10);
    game.play("background; wait 1");  // the phone may end the game there
    CHECK(game.player().section("_talents").getInt("5701") == 1);
}
