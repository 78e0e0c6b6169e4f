// Posts, the skills that are used by hand, and the stake.
#include "Ext/CCCommonUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/troops/TroopsController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/lord/SkillCDInfo.h"
#include "server/city/city.h"
#include "server/heroes/heroes.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/troops/units.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
double bonus(Game& game, int effect) {  // the same on both sides
    const double kept = server::effect(game.player(), effect);
    CHECK(CCCommonUtils::getEffectValueByNum(effect) == doctest::Approx(kept));
    return kept;
}

int heroIn(int buildingType) { return toInt(FunBuildController::getInstance()->getHeroIDByBuildType(buildingType)); }

std::string postRequest(Game& game, int buildingType, int hero) {
    for (Dictionary* building : server::rows(game.player().list("building")))
        if (building->getInt("itemId") == buildingType)
            return fmt::format(R"({{"buildingUUID": "{}", "heroId": {}}})", building->getString("uuid"), hero);
    return "{}";
}
}

TEST_CASE("a hero's bonuses count on both sides, wherever he is, until he is a prisoner") {
    Game game({.level = 12});
    const double before = bonus(game, 69), march = marchTroops().getMaxSoilder(-1, "240036");
    game.play("server hero 240036 14 4; wait 0.5");
    CHECK(bonus(game, 69) == before + 5);
    CHECK(marchTroops().getMaxSoilder(-1, "240036") == march + 1000);
    game.play("server hero 240036 14 4 1; server hero 240036 14 2 1; server hero state 240036 2; wait 0.5");
    CHECK(bonus(game, 69) == before);
    CHECK(ownHero("240036")->getHeroState() == HERO_CAPTURED);
    game.play("server hero state 240036 0; server hero 240036 11 2 1; wait 0.5");
    CHECK(marchTroops().getMaxSoilder(-1, "240036") == march + 1100);
}

TEST_CASE("a hero's own trees count while he is in play, and the lord's come back after him") {
    constexpr int kOfFirstSkill = 801;
    Game game({.level = 12, .prepare = [](server::Player& player) { player.section("_skills").set("600001", 1); }});
    const double lords = bonus(game, kOfFirstSkill);
    CHECK(game.as(game.player(), "user.hero", R"({"type": "20", "heroId": "240035", "abilityId": "50000", "skill": {"600001": 2}})")
              .getString("errorCode")
              .empty());
    const char* asText = R"({"type": "20", "heroId": "240035", "abilityId": "50000", "skill": {"600001": "2AAAA"}})";
    game.as(game.player(), "user.hero", asText);
    CHECK(server::heroOf(game.player(), 240035)->getDictionary("_trees")->getDictionary("50000")->getString("600001") == "2");
    CHECK(bonus(game, kOfFirstSkill) == lords);
    heroes().selectHero("240035");
    game.wait(1);
    const double his = bonus(game, kOfFirstSkill);
    CHECK(his > lords);
    CHECK(!game.as(game.player(), "user.hero", R"({"type": "20", "heroId": "240035", "abilityId": "50000", "skill": {"600001": 3}})")
               .has("errorCode"));
    game.logInAgain();
    CHECK(bonus(game, kOfFirstSkill) > his);
    heroes().selectHero("240030");
    game.wait(1);
    CHECK(bonus(game, kOfFirstSkill) == lords);
}

TEST_CASE("one hero a building and one building a hero; a post survives a restart") {
    Game game({.level = 12});
    CHECK(heroIn(server::kWall) == 240034);
    CHECK(server::postedHero(game.player(), server::kWall) == 240034);
    const auto ask = [&](const std::string& request, int building, int hero) {
        return game.as(game.player(), request, postRequest(game, building, hero)).getString("errorCode");
    };
    CHECK(ask("building.appointhero", buildingTypes::kInfantryBarracks, 240034).empty());
    CHECK(ask("building.appointhero", buildingTypes::kInstitute, 240030).empty());
    CHECK(ask("building.appointhero", buildingTypes::kInfantryBarracks, 240030).empty());
    CHECK(!ask("building.appointhero", buildingTypes::kFarm, 240030).empty());
    CHECK(!ask("building.appointhero", buildingTypes::kInfantryBarracks, 240040).empty());  // not his
    game.logInAgain();
    CHECK(heroIn(buildingTypes::kInfantryBarracks) == 240030);
    CHECK((heroIn(server::kWall) == 0 && heroIn(buildingTypes::kInstitute) == 0));

    strike(game,
           "building.appointhero",
           "open StationedView; until StationedView 2; wait .6; tap hero240033; wait .3; tap m_select_btn; wait .5",
           [] { CHECK(heroIn(server::kWall) == 0); });
    game.play("server hero state 240030 0; open StationedView; until StationedView 2; wait 0.6; tap hero240033; wait 0.3");
    CHECK(game.text("m_capacityLab") == lang("200604"));
    game.play("tap m_select_btn; wait 1");
    CHECK(game.sent("building.appointhero").size() >= 1);
    CHECK(server::postedHero(game.player(), server::kWall) == 240033);
    CHECK(heroIn(server::kWall) == 240033);

    game.play("close; open StationedView; until StationedView 2; wait .6");
    const char* recall = "tap m_select_btn; wait .5";
    strike(game, "building.cancelappointhero", recall, [] { CHECK(heroIn(server::kWall) == 240033); });
    game.play(recall);
    CHECK((heroIn(server::kWall) == 0 && server::postedHero(game.player(), server::kWall) == 0));
    game.play("wait .5; tap m_select_btn; wait 1");  // the same button posts him again
    CHECK(server::postedHero(game.player(), server::kWall) == 240033);

    game.play("close; server hero state 240033 2; open StationedView; until StationedView 2; wait .6; drag 60,390 600,390 .3; wait 1");
    game.play("tap hero240031; wait .3");
    CHECK(game.text("m_num1").starts_with("+"));  // a prisoner's bonus is missing already
    game.play("drag 600,390 60,390 .3; wait 1");
    game.play("tap hero240040; wait .3; tap m_select_btn; until HeroListPopupView 2");  // his shards are complete: there he joins
}

TEST_CASE("a hero's skill raises what is shown and charged alike for half an hour, and ends by itself") {
    Game game({.level = 12});
    const double before = bonus(game, 121);
    game.play("open UseSkillPopUpView; wait 0.8; tap skill690005; wait 0.5; tap m_useBtn; wait 1");
    CHECK(bonus(game, 121) == before + 20);
    CHECK(lordSkillState("690005") == 2);
    CHECK(
        !game.as(game.player(), "user.hero", R"({"type": "16", "heroId": "240035", "skillId": "690005"})").getString("errorCode").empty());
    game.logInAgain();
    CHECK(bonus(game, 121) == before + 20);
    game.jump(1801);
    game.wait(2);
    CHECK(bonus(game, 121) == before);
    CHECK(lordSkillState("690005") == 0);
    game.jump(4 * 3600);
    game.wait(2);
    game.play("open UseSkillPopUpView; wait 0.8; tap skill690005; wait 0.5; tap m_useBtn; wait 1; server hero state 240035 2; wait 0.5");
    CHECK(bonus(game, 121) == before);
    game.play("server hero state 240035 0; close; open UseSkillPopUpView; wait 0.8; tap skill690005; wait 0.5");
    CHECK(game.text("m_tipsTxt").starts_with(lang("105459", "")));
}

TEST_CASE("a skill tells what it has brought, and only that") {
    const struct {
        const char *skill, *before, *says;
    } cases[] = {{"650007", "", "+{}"}, {"625200", "server wound 107000 400; ", "Healing complete"}};
    for (auto& each : cases) {
        Game game({.level = 12});
        game.player().section("_skills").set(each.skill, 1);
        game.play(
            fmt::format("{}login; open UseSkillPopUpView; wait .8; tap skill{}; wait .5; tap m_useBtn; wait 1", each.before, each.skill));
        const int batch = server::largestBatch(game.player(), *server::findUnit("107000"));
        CHECK(game.find(fmt::format(fmt::runtime(each.says), batch)));
        CHECK(!game.find(lang("118001")));
    }
}

TEST_CASE("a stake leaves the stock once, and comes back once with the rate that was shown") {
    Game game({.level = 25});
    game.player().section("_skills").set("650005", 1);
    game.logInAgain();
    const int fuel = data().resourceInfo.wood;
    const std::string lord = game.player().uid;
    const auto ask = [&](const std::string& what) -> Dictionary& {
        return game.as(game.player(), "user.bank", fmt::format(R"({{"gUid": "general{}", {}}})", lord, what));
    };
    for (const char* odd : {R"("method": 1, "resourceType": 0, "investVal": 0)",
                            R"("method": 1, "resourceType": 0, "investVal": -5)",
                            R"("method": 1, "resourceType": 0, "investVal": 50001)",
                            R"("method": 1, "resourceType": 4, "investVal": 10)",
                            R"("method": 2)",
                            R"("method": 7)"})
        CHECK(!ask(odd).getString("errorCode").empty());
    game.play("open UseSkillPopUpView; wait 0.8; tap skill650005; wait 0.5; tap m_useBtn; until InvestmentPopUpView 2; wait 0.5");
    const Dictionary& stake = ask(R"("method": 1, "resourceType": 0, "investVal": 10000)");
    const int rate = stake.getInt("rate");
    CHECK((rate == 2 || rate == 3 || rate == 5 || rate == 10));
    CHECK(!ask(R"("method": 1, "resourceType": 3, "investVal": 10)").getString("errorCode").empty());  // one at a time
    CHECK(!ask(R"("method": 2)").getString("errorCode").empty());                                      // not yet
    game.reconnect();
    game.wait(0.5);
    CHECK(game.find(lang("131954")));  // the open window had heard nothing of it
    game.logInAgain();
    const int left = data().resourceInfo.wood;
    CHECK(left <= fuel - 10000);
    game.jump(24 * 3600 + 5);
    const long long before = server::amountOf(game.player(), 0);
    game.play("close; open UseSkillPopUpView; wait 0.8; tap skill650005; wait 0.5; tap m_useBtn; until InvestmentPopUpView 2; wait 0.5");
    strike(game, "user.bank", "tap m_useBtn; wait 0.5");
    game.play("tap m_useBtn; wait 1");
    CHECK(server::amountOf(game.player(), 0) == before + 10000 * rate);
    CHECK(data().resourceInfo.wood == server::amountOf(game.player(), 0));
    CHECK(!ask(R"("method": 2)").getString("errorCode").empty());
}

TEST_CASE("what was staked comes by mail when it is due, once, if its skill is forgotten by then") {
    Game game({.level = 25});
    game.player().section("_skills").set("650005", 1);
    const std::string general = fmt::format(R"("gUid": "general{}")", game.player().uid);
    const int gain = game.as(game.player(), "user.bank", fmt::format(R"({{{}, "method": 1, "resourceType": 5, "investVal": 50}})", general))
                         .getInt("gainsVal");
    REQUIRE(gain >= 100);
    CHECK(game.as(game.player(), "skill.clear", fmt::format("{{{}}}", general)).getString("errorCode").empty());
    const auto paid = [&] {
        std::vector<std::string> rewards;
        for (const server::StoredMail* mail : server::mailsOf(game.player().uid))
            if (mail->title == "130902") rewards.push_back(mail->reward);
        return rewards;
    };
    game.jump(23 * 3600);
    CHECK(paid().empty());
    game.jump(2 * 3600);
    game.wait(2);
    game.logInAgain();
    CHECK(paid() == std::vector{fmt::format("gold,0,{}", gain)});
}

TEST_CASE("Ram raid waits for its hero's next attack on a city, with Vehicles only, and is spent by it") {
    Game game({.level = 12, .prepare = [](server::Player& player) { server::addUnits(player, "107100", 200); }});
    server::Player& anna = game.addLord("Anna", 12);
    anna.section("effectState").removeAllObjects();  // her shield
    game.play("server hero 240040 8 2; wait 0.5; close; open UseSkillPopUpView; wait 0.8; tap skill690008; wait 0.5; tap m_useBtn; wait 1");
    CHECK(lordSkillState("690008") == 2);
    const auto attack = [&](const char* unit) {
        return game
            .as(game.player(),
                "world.march",
                fmt::format(R"({{"point": {}, "type": 0, "heroId": 240040, "hasLeader": 1, "soldiers": {{"{}": 50}}}})",
                            server::cityOf(anna).index,
                            unit))
            .getString("errorCode");
    };
    CHECK(attack("107003") == "E100085");
    CHECK(attack("107100") == "");
    REQUIRE(server::marchesOf(game.player().uid).size() == 1);
    CHECK(server::marchesOf(game.player().uid)[0]->hero.vehicleAttack == 20);
    CHECK(!server::hasHeroAttackSkill(game.player(), 240040));
    game.wait(1);
    CHECK(lordSkillState("690008") == 0);
}
