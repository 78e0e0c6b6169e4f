// A newcomer's chapters and the quests behind them, played by taps.
#include "Ext/javaMethods.h"
#include "controller/city/cityHooks.h"
#include "controller/city/cityVisit.h"
#include "controller/core/SceneController.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "records/queue/QueueState.h"
#include "records/queue/queueTypes.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "server/city/city.h"
#include "tests/cityPlay.h"
#include "tests/mishaps.h"
#include "tests/wireData.h"
#include "view/hud/UIComponent.h"
#include "view/quests/quests.h"

namespace {
bool says(Game& game, const std::string& words) { return game.play("tree").find(words) != std::string::npos; }
bool isPointing() { return DozizedoScene::shown() && DozizedoScene::shown()->getHand()->isVisible(); }
long long wood(Game& game) { return server::amountOf(game.player(), 0); }

const Game::Start kAfterFirstNight{.prepare = [](server::Player& lord) { lord.section("towerdefense").set("isNewState", false); }};

// All tasks but those named are complete, and their rewards taken.
void finishChapter(Game& game, const std::string& unclaimed = "") {
    for (auto& task : std::vector(quests().chapterTasks)) {
        if (task->state == QuestInfo::kOpen) game.play("server quest " + task->id + "; wait .2");
        if (task->id == unclaimed || task->state != QuestInfo::kComplete) continue;
        quests().getReward(task->id, false);
        game.wait(0.3);
    }
}
}

TEST_CASE("a newcomer's first chapter") {
    Game game(kAfterFirstNight);
    CHECK(quests().chapterProgress == "0/4");
    game.play("tap m_bigKuang; until TaskChapterView_New 2; wait .5");
    CHECK(says(game, "The first week"));
    // The row of what is complete comes first; the next one wants a farm.
    game.play("tap m_btnGoBuy; wait 2");
    CHECK(isPointing());
    game.play("tap site34; until BuildListView 2; wait 1");
    CHECK(says(game, "Farm"));
    game.play("tap m_upBtn; until BuildUpgradeView 2; wait 1; tap m_upBtn; until 415000034 5; wait 5");
    QuestInfo& farms = *quests().find("2200401");
    REQUIRE(farms.state == QuestInfo::kComplete);

    static std::string tracked;
    JavaBridge::getInstance().provide(java::platform::trackEvent.className, java::platform::trackEvent.name, [](auto& values) {
        tracked += std::get<std::string>(values[0]);
        return JavaValue();
    });
    quests().getReward("2100101", false);  // the first night is over, and with it the tutorial
    game.wait(0.5);
    CHECK(tracked == "tutorial_over");

    const long long before = wood(game);
    quests().getReward(farms.id, false);
    game.wait(0.5);
    CHECK(wood(game) - before == toInt(farms.wood));
    CHECK(farms.state == QuestInfo::kTaken);
    checkSameStock(game);
}

TEST_CASE("what a task pays flies to its counters, and a double tap doesn't go on to the next task") {
    Game game(kAfterFirstNight);
    game.play("tap m_bigKuang; until TaskChapterView_New 2; wait .5");
    game.tapTwice("m_receiveBtn");
    game.play("until FlyCell 4");
    CHECK(game.find("TaskChapterView_New"));
}

TEST_CASE("a chapter is claimed with a task's reward still waiting, and leads to the next") {
    Game game({.level = 2});
    REQUIRE(quests().chapterId == "2");
    server::placeBuilding(game.player(), server::kHeadquarters, 0, 3, game.now());  // which opens the next one
    finishChapter(game, "2200602");
    const long long before = wood(game);
    const long long owed = toInt(quests().find("2200602")->wood) + 1000;
    game.play("tap m_bigKuang; until TaskChapterView_New 2; wait .5; tap m_getBtn; until FreeBuildChapterRewardView 3");
    CHECK(wood(game) - before == owed);
    game.play("wait 1; key back; until FreeBuildChapterTaskPicture 3; wait 1");  // as a tap
    CHECK(quests().chapterId == "3");
    game.play("tap 320,200; wait .2; key back; until TaskChapterView_New 2");  // the story at once, then on
    CHECK(says(game, "Beat a horde"));
    checkSameStock(game);

    // Nothing of a chapter that is over is paid again.
    game.logInAgain();
    CHECK(game.as(game.player(), "chapter.task", R"({"chapterid": "2"})").getString("errorCode") == "chapter_not_complete");
    CHECK(game.as(game.player(), "task.reward.get", R"({"id": "2200602"})").has("errorCode"));
    CHECK(wood(game) - before == owed);
}

TEST_CASE("the last chapter begins with the next level, and the telephone ends it") {
    Game game({.level = 6});
    game.play("tap m_bigKuang; until TaskChapterView_New 2; wait .5");
    CHECK(says(game, "Raise the Headquarters to level 7"));
    game.play("key back; wait .5");
    server::placeBuilding(game.player(), server::kHeadquarters, 0, 7, game.now());
    game.play(
        "server chapter 6; until FreeBuildChapterTaskPicture 3; wait 1; tap 320,200; wait .2; tap 320,200; until TaskChapterView_New 2");
    CHECK(quests().chapterTasks.size() == 4);
    game.play("key back; wait .5");

    finishChapter(game);
    game.play(
        "tap m_questReceiveBg; until TaskChapterView_New 2; wait .5; tap m_getBtn; until FreeBuildChapterRewardView 3; wait 1; tap 320,200");
    game.play("wait 1");
    CHECK(!game.find("TaskAnimation"));  // the rewards still fly
    game.play("until TaskAnimation 3; wait 1");
    for (const char* line : {"107530", "107531", "107532"}) {
        game.play("tap m_btnOK; wait .3");
        CHECK(game.text("m_labDes") == lang(line));
    }
    game.play("key back; wait 4");  // goes on as the button does
    CHECK(!game.find("TaskAnimation"));
    CHECK(!quests().inChapter);
    REQUIRE(quests().recommended());
    CHECK(says(game, quests().recommended()->getName()));

    playPhoneCall({});
    game.play("until TaskAnimation 3; login");
    CHECK(!game.find("TaskAnimation"));
}

TEST_CASE("quests: groups fold, a line tells its rewards, and a job that ends turns Go into Claim") {
    Game game({.level = 12});
    game.play("tap m_mailBGNew; until QuestNewPopUpView 2; wait .5");
    REQUIRE(game.find("m_FinishBtn"));
    CHECK(says(game, "Construction"));
    game.play("tap Construction; wait .3; key back; wait .5; tap m_mailBGNew; until QuestNewPopUpView 2; wait .5");
    CHECK(!says(game, "Raise a Steel mill"));
    game.play("tap Construction; wait .3; tap Have 6 Oil wells; until QuestRewardPopView 2; wait .3; key back; wait .5");

    const char* lastLine = "Collect 200,000 Fuel";
    game.play("drag 320,200 320,1000 .3; wait 1; drag 320,200 320,1000 .3; wait 1; tap Growth; wait .5");
    CHECK(!says(game, lastLine));
    game.play("tap Growth; wait .5");
    CHECK(says(game, lastLine));  // the list makes room for what was opened at its end
    game.play("key back; wait .5; tap m_mailBGNew; until QuestNewPopUpView 2; wait .5");

    auto title = [&] { return static_cast<ControlButton*>(game.find("m_btnReward"))->getTitleForState(ControlState::normal); };
    const std::string next = quests().recommended()->id;
    CHECK(title() == "Go");
    game.play("server quest " + next + "; wait .3");
    CHECK(title() == "Claim");
    game.play("tap m_btnReward; until ChestUseView 3; wait .5; key back; wait .5");
    CHECK(quests().recommended()->id != next);
    checkSameStock(game);
}

TEST_CASE("quests: without groups three are listed, the claimable first, and one shows its rewards") {
    Game game({.level = 12});
    data().serverSwitchMap["new_mission_switch"] = "0";
    game.play("tap m_mailBGNew; until AchievementNewPopUpView 2; wait .5");
    const std::string rows = game.play("tree");
    CHECK(rows.find("AchievementNewTaskCell") != std::string::npos);
    const size_t listed = quests().currentQuests.size();
    game.play("tap Recommended; wait .3; tap m_item0; wait .3");
    CHECK(game.find("AchievementDetailPopUpView"));
    game.play("key back; wait .5; tap m_mailBGNew; until AchievementNewPopUpView 2; wait .5");  // the next one begins folded
    CHECK(!game.find("AchievementDetailPopUpView"));
    CHECK(listed == quests().currentQuests.size());

    goToQuestTarget(quests().find("2900101"));
    game.wait(0.5);
    CHECK(quests().find("2900101")->state == QuestInfo::kComplete);
}

TEST_CASE("quests lead to their places, from the city and from the map") {
    const struct {
        int gotype, go;
        const char *para1, *arrives;
    } targets[] = {
        {1, 413000029, "", "hand"},
        {2, buildingTypes::kWall, "2", "ring"},
        {2, buildingTypes::kSoldierCamp, "", "hand"},  // none stands yet
        {4, 3, "", "world"},
        {5, 0, "", "ChangeNickNameView"},
        {6, 710100, "", "hand"},
        {7, 0, "", "hand"},
        {8, 0, "", "hand"},
        {9, 0, "", "world"},
        {14, 0, "", "button"},
        {10, 0, "", "JoinAllianceView"},
        {12, 0, "", "button"},
        {15, 0, "", "hand"},
    };
    for (const bool fromMap : {false, true}) {
        Game game;
        for (auto& target : targets) {
            INFO(target.gotype, fromMap ? " from the map" : "");
            if (SceneController::getInstance()->currentSceneId != (fromMap ? kWorldScene : kCityScene)) {
                SceneController::getInstance()->gotoScene(fromMap ? kWorldScene : kCityScene);
                game.wait(4);
            }
            auto quest = CCSafeObject<QuestInfo>::adopt(new QuestInfo);
            quest->id = "7";
            quest->gotype = target.gotype;
            quest->go = target.go;
            quest->para1 = target.para1;
            quests().allQuests["7"] = quest;
            goToQuestTarget(quest);
            const std::string wanted = target.arrives;
            const auto pointsAtButton = [] { return UIComponent::getInstance()->findByName("m_gudieHand")->getChildrenCount() == 1; };
            for (int i = 0; i < 9 && (wanted != "button" || !pointsAtButton()); ++i) game.wait(0.5);
            if (wanted == "button") CHECK(pointsAtButton());
            else if (wanted == "world") CHECK(WorldMap::shown());
            else if (wanted == "hand") CHECK(isPointing());
            else if (wanted == "ring") CHECK((!isPointing() && DozizedoScene::shown()->getBtnsView().isOpen()));
            else CHECK(game.find(wanted));
            closeAllWindows();
            game.wait(1);
        }
        CHECK(!cityVisit().lead);
    }
}

TEST_CASE("a building shows its ring to who is led there, from the city, the island and the map") {
    Game game({.level = 20});
    for (const int from : {kCityScene, kIslandScene, kWorldScene})
        for (const int building : {buildingIds::kHeadquarters, 464000101}) {
            INFO(from, " to ", building);
            SceneController::getInstance()->gotoScene(from);
            game.wait(4);
            showBuilding(building);
            game.wait(6);
            REQUIRE(DozizedoBaseScene::shown());
            const FunBuildBtnsView& ring = DozizedoBaseScene::shown()->getBtnsView();
            CHECK((ring.isOpen() && ring.getBuildId() == building));
        }
}

TEST_CASE("who shall use a speed-up is led to the work that it shortens") {
    for (const int type : {queueTypes::kInfantry, queueTypes::kHealing, queueTypes::kResearch, queueTypes::kMaterials}) {
        INFO(type);
        Game game({.level = 12});
        QueueInfo& job = queueState().queueMap[QueueController::getQID(type) + 1];
        job.type = type;
        job.key = "10700001";
        job.finishTime = data().getWorldTime() + 1000;
        auto quest = CCSafeObject<QuestInfo>::adopt(new QuestInfo);
        quest->gotype = 14;
        CHECK(goToQuestTarget(quest));
        game.wait(1);
        const FunBuildBtnsView& ring = DozizedoScene::shown()->getBtnsView();
        CHECK((ring.isOpen() && ring.getButtons().find('5') != std::string::npos));
    }
}

TEST_CASE("a reward that waits is offered while troops march, though a goal leads to no building") {
    Game game({.level = 5});
    game.play("server chapter 4; login");
    REQUIRE(quests().recommended()->state == QuestInfo::kComplete);
    QueueInfo& march = queueState().queueMap[QueueController::getQID(queueTypes::kMarch) + 1];
    march.type = queueTypes::kMarch;
    march.key = "1";
    march.finishTime = (data().getWorldTime() + 1000) * 1000.;
    CHECK(quests().recommended()->state == QuestInfo::kComplete);
}

TEST_CASE("a quest for a building that finds no free site asks, and leads to the next district") {
    Game game({.level = 12});
    game.play("server zone 10003; login");
    auto quest = CCSafeObject<QuestInfo>::adopt(new QuestInfo);
    quest->gotype = 1;
    quest->go = 403000006;  // the Institute stands there
    CHECK(!goToQuestTarget(quest));
    game.play("until YesNoDialog 2; wait .5");
    CHECK(says(game, lang("3040003", lang("room_by_land"))));
    game.play("tap m_btnOk; wait 2");
    CHECK(isPointing());
}

TEST_CASE("who finds no free plot is told what helps") {
    Game game({.level = 12});
    const int all = FunBuildController::kAllZonesDone;
    for (auto [building, next, way] : {std::tuple(buildingTypes::kFarm, 10003, "room_by_either"),
                                       {buildingTypes::kFarm, all, "room_by_demolition"},
                                       {buildingTypes::kEmbassy, 10003, "room_by_land"}}) {
        INFO(building, " ", next);
        buildings().currentZoneOrder = next;
        CHECK(wayToRoom(building) == lang(way));
    }
}

TEST_CASE("a quest for a building of the island leads to its place there") {
    Game game({.level = 20});
    goToQuestTarget(quests().find("2506401"));
    game.wait(5);
    REQUIRE(dynamic_cast<DozizedoSceneEx*>(DozizedoBaseScene::shown()));
    CHECK(game.find("site100"));
}

TEST_CASE("a quest whose building is being raised gives way to the next, also after a login") {
    Game game({.level = 12});
    const auto building = [](const QuestInfo& quest) { return buildings().getMaxLvBuildByType(quest.go); };
    QuestInfo* wanted = quests().getRecommendQuest(false, true, false, true);
    REQUIRE((wanted && building(*wanted)));
    const std::string id = wanted->id;
    buildings().startUpFunBuild(building(*wanted));
    game.wait(1);
    CHECK(quests().recommended()->id != id);
    game.logInAgain();
    CHECK(quests().recommended()->id != id);
}

TEST_CASE("an idle builder has somewhere to go in a grown city too") {
    Game game({.level = 25});
    CHECK(quests().getRecommendQuest(false, true, false, true));
}

TEST_CASE("a quest's lesson starts once") {
    Game game({.level = 12});
    std::vector<std::string> lessons;
    const auto usual = std::exchange(cityHooks().startGuide, [&](const std::string& step) { lessons.push_back(step); });
    QuestInfo& next = *quests().recommended();
    next.guide = "71000400";
    for (int i = 0; i < 2; ++i)
        game.push("push.task.complete",
                  wireData(fmt::format(R"({{"task": [{{"id": "{}", "state": 1, "num": {}}}]}})", next.id, next.para2)));
    CHECK(lessons == std::vector<std::string>{"71000400"});
    cityHooks().startGuide = usual;
}

TEST_CASE("quests: each claim that is refused or lost can be made again, and pays once") {
    const Game::Start start{.level = 4};
    replayWithMishaps(
        start, "tap m_bigKuang; until TaskChapterView_New 2; wait .3; tap m_receiveBtn; wait .5", [](Game& game, const Mishap& mishap) {
            if (mishap.request != "task.reward.get") return;
            CHECK(mishap.wasTold == !mishap.isLost);
            CHECK(!quests().gettingReward);
            game.play("tap m_receiveBtn; wait 2");
            CHECK(quests().find("2402501")->state == QuestInfo::kTaken);
        });
}

TEST_CASE("quests: a claim whose answer was lost is refused the next time, and the truth follows") {
    Game game({.level = 12});
    const auto finished =
        std::ranges::find_if(quests().currentQuests, [](auto& each) { return each.second->state == QuestInfo::kComplete; });
    REQUIRE(finished != quests().currentQuests.end());
    const std::string id = finished->first;
    game.as(game.player(), "task.reward.get", R"({"id": ")" + id + "\"}");
    quests().getReward(id, false);
    game.wait(0.5);
    CHECK(quests().currentQuests.count(id) == 0);
    CHECK(quests().currentQuests.count(std::to_string(toInt(id) + 1)) == 1);  // the next step of its series
    checkSameStock(game);
}

TEST_CASE("quests: a chapter whose answer was lost is over the next time, and all that it paid is there") {
    Game game({.level = 2});
    finishChapter(game);
    game.as(game.player(), "chapter.task", R"({"chapterid": "2"})");
    quests().claimChapter();
    game.wait(0.5);
    CHECK(quests().chapterId == "3");
    checkSameStock(game);
}
