// What is counted, and what daily tasks, achievements and medals make of it.
#include "server/quests/goals.h"
#include "Ext/JsonConverters.h"
#include "Ext/LocalController.h"
#include "commands/CommandBase.h"
#include "controller/quests/AchievementController.h"
#include "controller/quests/DailyActiveController.h"
#include "controller/quests/QuestController.h"
#include "desktop/server_hook.h"
#include "records/alliance/AllianceInfo.h"
#include "server/deeds.h"
#include "server/lord/commander.h"
#include "server/net/GameServer.h"
#include "server/quests/achievements.h"
#include "server/quests/quests.h"
#include "server/rewards.h"
#include "server/wire.h"
#include "tests/cityPlay.h"
#include "tests/logged.h"
#include "tests/mishaps.h"
#include "view/hud/UIComponent.h"
#include "view/lord/lord.h"
#include "view/quests/achievements.h"

namespace {
void did(Game& game, const server::Deed& deed) {
    runningServer()->realm().turn(game.now(), [&] {
        server::happened(server::lord(game.player().uid), deed);
        return true;
    });
    game.wait(0.2);
}
QuestInfo& current(const std::string& series) {  // its step now
    const auto found = std::ranges::find_if(quests().currentQuests, [&](auto& each) { return each.first.starts_with(series); });
    REQUIRE(found != quests().currentQuests.end());
    return *found->second;
}
std::vector<int> boxStates() {
    std::vector<int> states;
    for (auto& [point, box] : dailyTasks().boxes) states.push_back(box.state);
    return states;
}
}

TEST_CASE("somebody counts each goal of the tables") {
    Game game;
    Logged warnings(LogLevel::warn);
    runningServer()->realm().turn(game.now(), [&] {
        for (const char* group : {"quest", "daily_quest", "achievement"})
            for (auto& [id, record] : *server::configGroup(group)) {
                server::goalValue(game.player(), *static_cast<Dictionary*>(record));
                for (auto& line : warnings.take()) FAIL_CHECK(fmt::format("{} {}: {}", group, id.view(), line));
            }
        return true;
    });
}

TEST_CASE("deeds move quests at once, and what was done before they came counts") {
    using server::Deed;
    Game game({.level = 12});
    const struct {
        const char* series;
        Deed deed;
        int more;
    } cases[] = {
        {"26401", {Deed::trained, 30, 107002}, 30},
        {"26402", {Deed::trained, 30, 107102}, 30},
        {"26401", {Deed::trained, 30, 107202}, 0},
        {"26407", {Deed::healed, 7, 107002}, 7},
        {"26503", {Deed::gathered, 900, 0}, 900},
        {"26503", {Deed::gathered, 900, 3}, 0},
        {"23023", {Deed::spedUp, 3600}, 1},  // shown in hours
        {"26406", {Deed::beatHorde, 1, 9404, 5}, 1},
    };
    for (auto& [id, quest] : std::map(quests().currentQuests)) {
        if (quest->state != QuestInfo::kComplete) continue;
        quests().getReward(id, false);
        game.wait(0.3);
    }
    for (auto& each : cases) {
        INFO(each.series, " ", each.more);
        const int before = current(each.series).curNum;
        did(game, each.deed);
        CHECK(current(each.series).curNum - before == each.more);
    }

    did(game, {Deed::trained, 20000, 107002});
    const QuestInfo& drill = current("26401");
    REQUIRE(drill.state == QuestInfo::kComplete);
    quests().getReward(drill.id, false);
    game.wait(0.3);
    CHECK(current("26401").id != drill.id);
    CHECK(current("26401").state == QuestInfo::kComplete);  // so many are trained already
}

TEST_CASE("the city's defences are counted apart from the last line's battles") {
    Game game({.level = 12});
    const QuestInfo& quest = *quests().find("2100801");
    did(game, {server::Deed::wonStage, 1, 10201, 3});
    CHECK(quest.state == QuestInfo::kOpen);
    did(game, {server::Deed::heldCity, 1, 31010});
    CHECK(quest.state == QuestInfo::kComplete);
}

TEST_CASE("each district that is freed counts, before its block's land is claimed") {
    Game game({.level = 8});
    game.play("server zone 10003; server units 107009 5000; login; wait 2");
    server::Player& lord = game.player();
    lord.section("_quests").getDictionary("open")->setObject(server::wireOf("state", 0), "2621201");
    game.logInAgain();
    const QuestInfo& quest = *quests().find("2621201");
    CHECK(quest.curNum == 2);
    REQUIRE_FALSE(game.as(lord, "unlock.city.zone", R"({"zoneId": 10003, "soldiers": {"107009": 500}})").has("errorCode"));
    game.wait(0.5);
    CHECK(quest.curNum == 3);
}

TEST_CASE("a quest that asks for less than before is complete at the next login") {
    Game game({.level = 12});
    game.play("server count trained.107100 100000; wait .5");
    Dictionary& open = *game.player().section("_quests").getDictionary("open");
    const std::string id = current("26402").id;
    REQUIRE(open.getDictionary(id)->getInt("state") == QuestInfo::kComplete);
    open.getDictionary(id)->set("state", QuestInfo::kOpen);
    game.logInAgain();
    CHECK(quests().find(id)->state == QuestInfo::kComplete);
}

TEST_CASE("a new level brings the quests anew, and the chapter's tasks go on") {
    Game game({.level = 2});
    const auto task = quests().chapterTasks.front();
    quests().initQuest(Array::create());
    CHECK(quests().find(task->id) == task.get());
}

TEST_CASE("what counts speed-ups is told in seconds and shown in hours") {
    Game game({.level = 4});  // who has saved an hour
    quests().getReward("2302301", false);
    game.wait(0.3);
    const QuestInfo& quest = *quests().find("2302302");
    CHECK(quest.shownNum() == 1);
    CHECK(quest.para2 == 2);
}

TEST_CASE("daily tasks open boxes in turn, and begin anew at midnight") {
    Game game({.level = 12});
    REQUIRE(dailyTasks().hasInit);
    CHECK(dailyTasks().getTotalPoint() == 100);
    CHECK(dailyTasks().activePoints == 45);
    CHECK(boxStates() == std::vector{1, 0, 0, 0, 0});
    dailyTasks().getBoxReward(20)->sendAndRelease();
    game.wait(0.5);
    CHECK(boxStates() == std::vector{2, 1, 0, 0, 0});
    checkSameStock(game);
    did(game, {server::Deed::scouted, 4});
    CHECK(dailyTasks().activePoints >= 45);

    data().playerInfo->allianceInfo->allianceActiveRewardNum = 2;
    game.play("clock 23:59; wait 70");
    CHECK(dailyTasks().activePoints == 0);
    CHECK(data().playerInfo->allianceInfo->allianceActiveRewardNum == 0);  // on the HUD
    CHECK(dailyTasks().hasInit);
    CHECK(boxStates() == std::vector{0, 0, 0, 0, 0});
    CHECK(game.as(game.player(), "daily.quest.reward").getString("errorCode") == "quest_not_complete");
}

TEST_CASE("achievements pay gold and earn medals, of which one is worn") {
    Game game({.level = 12});
    openAchievements();
    game.wait(0.5);
    REQUIRE(achievements().claimable() > 0);
    std::string series;
    for (auto& [name, step] : achievements().bySeries)
        if (step.state == AchievementInfo::kComplete) series = name;
    const AchievementInfo step = achievements().bySeries[series];
    const int before = gold();
    achievements().getReward(step.id)->sendAndRelease();
    game.wait(0.5);
    CHECK(gold() - before == step.reward[0].count);
    CHECK(achievements().bySeries[series].level == step.level + 1);
    checkSameStock(game);
    closeAllWindows();

    const std::string choose = "open MedalNewView; wait .5; tap Powerhouse; wait .2; key back; wait 1", worn = data().medal;
    strike(game, "medal.save", choose, [&] { CHECK(data().medal == worn); });
    game.play(choose);
    CHECK(server::medalWornBy(game.player()) == "9302");
    game.logInAgain();
    openProfile();
    game.wait(0.5);
    CHECK(PopupViewController::getInstance()->getCurrentPopupView()->findByName("m_medalNode")->getChildrenCount() == 1);
    CHECK(game.as(game.player(), "medal.save", R"({"medal": "9312"})").has("errorCode"));  // not earned
}

TEST_CASE("another lord's profile leads to his medals") {
    Game game({.level = 12});
    for (const auto& uid : {game.addLord("Anna", 12).uid, game.addLord("Berta").uid}) {
        openProfile(uid);
        game.play("until GeneralsPopupViewNew 2; wait 1");
    }
    CHECK(!game.find("door 200539"));  // Berta has none
    game.play("key back; wait 1; tap door 200539; until MedalNewView 2; wait 1");
    CHECK(game.find("x7"));
}

TEST_CASE("a step of a series gives way only to one that can be seen") {
    Game game({.level = 12});
    const auto tell = [](const char* id, int state) {
        Dictionary* sent = Dictionary::create();
        sent->set("id", id);
        sent->set("state", state);
        achievements().updateAchievement(sent, false);
        return achievements().bySeries["3"].id;
    };
    achievements().bySeries.erase("3");
    CHECK(tell("9220", 0) == "9220");
    CHECK(tell("9219", 0) == "9219");  // both are open: the lower one
    CHECK(tell("9220", 2) == "9219");
    CHECK(tell("9219", 2) == "9219");
    CHECK(tell("9220", 2) == "9220");  // both are taken: the higher one
    CHECK(tell("none", 1) == "9220");
}

TEST_CASE("what follows a claimed step comes with the headquarters' level that shows it") {
    Game game({.level = 4});
    REQUIRE(achievements().bySeries["7"].state == AchievementInfo::kTaken);
    REQUIRE(buildings().startUpFunBuild(buildingIds::kHeadquarters));
    game.wait(0.5);
    REQUIRE(buildings().costCD(buildingIds::kHeadquarters, "", 1, 10000));
    game.wait(2);
    CHECK(achievements().bySeries["7"].state == AchievementInfo::kOpen);
}

TEST_CASE("boxes and achievements that are refused or lost can be claimed again") {
    replayWithMishaps(
        {.level = 12},
        [](Game& game) {
            dailyTasks().getBoxReward(20)->sendAndRelease();
            game.play("wait .5");
        },
        [](Game&, const Mishap& mishap) {
            if (mishap.request == "daily.quest.reward") CHECK(dailyTasks().boxes.at(20).state == DailyActiveBoxInfo::kReady);
        });
}

TEST_CASE("what a claim has paid is known although its answer was lost") {
    Game game({.level = 12});
    auto loseClaim = [&](const std::string& request, const std::string& params, auto claim) {
        INFO(request);
        game.answer(request, nullptr);
        claim();
        game.wait(0.2);
        REQUIRE(!game.as(game.player(), request, params).has("errorCode"));
        game.skip(kTimeOut);
        checkSameStock(game);
    };
    loseClaim("daily.quest.reward", "{}", [] { dailyTasks().getBoxReward(20)->sendAndRelease(); });
    CHECK(boxStates() == std::vector{2, 1, 0, 0, 0});
    const auto step =
        std::ranges::find(achievements().bySeries, int(AchievementInfo::kComplete), [](auto& each) { return each.second.state; });
    REQUIRE(step != achievements().bySeries.end());
    const std::string id = step->second.id;
    loseClaim("achieve.reward", R"({"id": ")" + id + "\"}", [&] { achievements().getReward(id)->sendAndRelease(); });
    CHECK(achievements().rewarded.contains(id));
}

TEST_CASE("power that is given counts on both sides") {
    Game game({.level = 8});
    const double before = GlobalData::shared()->playerInfo->getTotalPower();
    server::giveAndTell(game.player(), {{Reward::kPower, 0, 500}});
    game.wait(0.5);
    CHECK(GlobalData::shared()->playerInfo->getTotalPower() == before + 500);
    CHECK(server::totalPowerOf(game.player()) == before + 500);
}

TEST_CASE("quest and achievement of power follow it, up and down") {
    Game game({.level = 25});
    for (const char* change : {R"(server as me user.equip {"method": 20, "suitId": 2999001, "heroId": 1})", "server wound 107000 400"}) {
        INFO(change);
        const long long before = server::totalPowerOf(game.player());
        game.play(std::string(change) + "; wait .5");
        const long long power = server::totalPowerOf(game.player());
        CHECK(power != before);
        CHECK(current("26506").curNum == power);
        CHECK(achievements().bySeries.at("2").num == power);
    }
}

TEST_CASE("a quest for wells follows one that is torn down") {
    Game game({.level = 12});
    const int before = current("26205").curNum;
    REQUIRE(buildings().startDestroyBuild(413000023));
    game.wait(0.5);
    REQUIRE(buildings().costCD(413000023, "", 1, 10000));
    game.wait(2);
    CHECK(current("26205").curNum == before - 1);
}

TEST_CASE("a list of rewards is told by its number") {
    constexpr int kList = 9172001, kNone = 78;
    Game game;
    for (int id : {kNone, kList}) {  // a refusal doesn't hold up the next
        quests().startGetRewardById(id);
        game.wait(0.5);
    }
    CHECK_FALSE(quests().rewardInfoCache.contains(kNone));
    REQUIRE(quests().rewardInfoCache[kList].size() == 3);
    CHECK(quests().rewardInfoCache[kList][0].count == 2);
}

TEST_CASE("what an errand brought flies over the city") {
    constexpr const char* kBrought = R"({"reward": [{"type": 0, "value": 1500}, {"type": 6, "value": 77},
                                                    {"type": 7, "value": {"itemId": "200200", "count": 9, "rewardAdd": 2}}]})";
    Game game;
    game.push("push.hero.resource", CCJSONConverter::sharedConverter()->dictionaryFrom(kBrought));
    UIComponent::getInstance()->flyPrisonReward();
    const std::string seen = game.play("wait .4; tree");
    CHECK(seen.find("+1,500") != seen.npos);
    CHECK(seen.find("+2") != seen.npos);
    CHECK(seen.find("+77") == seen.npos);
}

TEST_CASE("time that speed-ups saved is told in seconds and shown in hours") {
    Game game({.level = 12});
    AchievementInfo step;
    step.initData("9265");
    step.updateData(*server::wireOf({{"id", "9265"}, {"num", 43200}, {"state", 0}}));
    CHECK(step.getDesc() == "Hours saved with speed-ups: 24.");
    CHECK(step.progress() == 0.5f);
    CHECK(lang(LocalController::shared()->getObjectByKey("2302302")->getString("name"), 2) == "Save 2 hours with speed-ups");
}
