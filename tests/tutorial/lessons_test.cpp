// What comes after the opening: each chapter, quest and building begins the lesson that it needs, and each lesson ends with what it
// teaches.
#include "newcomer.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/QJCommonUtils.h"
#include "controller/city/cityShorthands.h"
#include "controller/quests/QuestController.h"
#include "controller/research/ScienceController.h"
#include "engine/base/convert.h"
#include "records/queue/QueueState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/city/city.h"
#include "server/marches/land.h"
#include "server/marches/march.h"
#include "server/queue/queues.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/troops/units.h"
#include "Ext/GUI/PopupViewController.h"

using namespace server;

namespace {
long long soldiers(Game& game) { return sizeOf(countsIn(game.player(), kAtHome)); }
long long building(Game& game) {  // work on it, or its end
    return (queueAtWork(game.player(), kBuilding) ? 1 : 0) + highestLevel(game.player(), kHeadquarters);
}
long long marches(Game& game) { return (long long)marchesOf(game.player().uid).size(); }
template <int item> long long items(Game& game) { return itemCount(game.player(), item); }
long long beatenHordes(Game& game) { return game.player().section("lord").getInt("pveLevel"); }
long long science(Game&) { return ScienceController::getInstance()->getScienceLevel(700200); }
template <const char* name> long long isOpen(Game& game) { return game.find(name) ? 1 : 0; }

void closeWindows() { PopupViewController::getInstance()->removeAllPopupView(); }
void follow(Game& game) {
    for (int steps = 0; steps < 14 && !step().empty(); ++steps) game.play("guide follow; wait .5");
    game.wait(2);
}

void setLevel(Player& lord, int level) {
    placeBuilding(lord, kHeadquarters, 0, level, 0);
    lord.section("lord").set("pveLevel", 0);
}
constexpr char kForge[] = "EquipmentManufactureView", kHero[] = "HeroAdvanceView", kBattle[] = "towerBase";
}

TEST_CASE("a lesson ends with what it teaches") {
    struct Lesson {
        const char* first;
        int level;  // of a grown city; below 0: of a newcomer's headquarters
        long long (*measure)(Game& game);
        const char* before = "";
    };
    constexpr Lesson lessons[] = {
        {"71000000", -1, building},
        {"71000200", -3, beatenHordes},
        {"4073300", 4, soldiers},
        {"6077010", 4, science},
        {"71000400", 4, marches},
        {"71000500", 4, items<200301>, "server item 200590 1; login"},
        {"71000550", 4, [](Game& game) { return -items<200200>(game); },
         "server item 200200 9; login; guide 71000010; wait 1; guide follow; wait 1; guide follow; wait 1; guide follow; wait 1"},
        {"4081600", 5, [](Game& game) { return (long long)game.sent("army.add").size(); }},
        {"1429300", 12, isOpen<kForge>,
         "server item 220010 9; server item 220020 9; server item 220030 9; server item 220040 9; server item 200050 9999; login"},
        {"71001000", 12, isOpen<kHero>},
        {"71001100", 12, [](Game& game) { return (long long)game.sent("plantscience.study").size(); }},
        {"71000750", 12, isOpen<kBattle>},
    };
    std::unique_ptr<Game> game;
    int level = 0;
    for (const Lesson& lesson : lessons) {
        CAPTURE(std::string(lesson.first));
        if (std::exchange(level, lesson.level) != lesson.level) {
            game.reset();
            game = lesson.level > 0 ? std::make_unique<Game>(Game::Start{.level = lesson.level})
                                    : std::make_unique<Game>(Game::Start{.prepare = [&](Player& lord) { setLevel(lord, -lesson.level); }});
            game->logInAgain();
        }
        closeWindows();
        game->play(std::string("wait .5; ") + lesson.before);
        const long long before = lesson.measure(*game);
        game->play(std::string("wait .5; guide ") + lesson.first);
        follow(*game);
        CHECK(step() == "");
        CHECK(lesson.measure(*game) > before);
    }
}

namespace {
// Does what a lesson asks, and between lessons what the chapter wants.
struct FirstHour : Newcomer {
    std::set<std::string> taken;  // steps

    bool isLed() {
        if (step().empty()) return false;
        for (int tries = 0; tries < 40 && !step().empty(); ++tries) {
            taken.insert(step());
            play("guide follow; wait .3");
        }
        return true;
    }
    void finishJob() {
        constexpr int kBuilder = 1101;
        for (int tries = 0; tries < 200; ++tries) {
            const QueueInfo* job = queues().getQueueInfoById(kBuilder);
            const double left = job ? job->finishTime - data().getWorldTime() : 0;
            if (left <= 0) return;
            if (isLed()) continue;  // it may be about this job
            if (left <= QJCommonUtils::getBuildingFreeTime()) buildings().costCD(toInt(job->key), "", 1, 0), wait(1);
            else jump(left - QJCommonUtils::getBuildingFreeTime());
        }
    }
    void raise(int type, int level) {
        for (int tries = 0; tries < 20; ++tries) {
            const int id = buildings().getMaxLvBuildByType(type), now = id ? buildings().getFunbuildById(id)->level : 0;
            if (now >= level) return;
            for (auto [needed, least] : pairs(configRecord(std::to_string(type + now + 1))->getString("building"))) raise(needed, least);
            closeWindows();
            if (id) buildings().startUpFunBuild(id), buildings().isProceedingQuest(buildings().getFunbuildById(id));  // as its window does
            else buildings().startOpenFunBuild(type, DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type)));
            wait(1);
            finishJob();
            wait(1);
        }
    }
    // One window leads to the next: what it brought, a new level, the next one's picture and its tasks.
    void claimChapter() {
        quests().claimChapter();
        wait(1);
        for (int windows = 0; windows < 20; ++windows) {
            const PopupBaseView* window = PopupViewController::getInstance()->getCurrentPopupView();
            if (!window) return;
            play(window->getName() == "TaskChapterView_New" ? "key back; wait 1" : "tap 320,200; wait 1");
        }
    }
    void workOn(const QuestInfo& task) {
        if (CCCommonUtils::getPropById(task.id, "goal") != "level") return void(play("server quest " + task.id + "; wait .5"));
        raise(toInt(CCCommonUtils::getPropById(task.id, "of")), task.para2);
    }
};
}

TEST_CASE("each chapter, quest and job begins its lesson, and none costs gold") {
    FirstHour game;
    settings().setBoolForKey(data().playerInfo->uid + "finishedGuide", true);  // the opening is behind him
    for (int kind : {Reward::kWood, Reward::kFood}) give(game.player(), {{kind, 0, 60000}});
    game.play("server guide on; login; wait 3");
    const int gold = data().playerInfo->gold;
    for (int turn = 0; turn < 100 && quests().chapterId != "6"; ++turn) {
        game.wait(0.5);
        if (game.isLed()) continue;
        if (!DozizedoScene::shown()) SceneController::getInstance()->gotoScene(1), game.wait(3);
        closeWindows();
        game.wait(0.5);
        if (game.isLed()) continue;
        const auto open = std::ranges::find(quests().chapterTasks, int(QuestInfo::kOpen), [](auto& task) { return task->state; });
        if (open != quests().chapterTasks.end()) game.workOn(**open);
        else if (quests().canClaimChapter()) game.claimChapter();
    }
    CHECK(quests().chapterId == "6");
    CHECK(data().playerInfo->gold >= gold);
    for (const char* last : {"71000030", "6700000", "7829990", "71000070", "71000140", "4073510", "6120300", "71000360", "116330010",
                             "6076940", "6077060", "6031410", "8120310", "71000530", "71000590", "4081620", "71000640"}) {
        CAPTURE(std::string(last));
        CHECK(game.taken.contains(last));
    }
}
