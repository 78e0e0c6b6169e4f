// The first hour after the opening: each chapter, quest and job begins the lesson that it needs.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/QJCommonUtils.h"
#include "controller/city/buildingJobs.h"
#include "controller/quests/QuestController.h"
#include "engine/base/convert.h"
#include "newcomer.h"
#include "records/queue/QueueState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "tests/cityPlay.h"

using namespace server;

namespace {
// Does what a lesson asks, and between lessons what the chapter wants.
struct FirstHour : Newcomer {
    std::set<std::string> taken;  // steps

    // Returns false at once when no lesson runs. Otherwise it plays the lesson, for at most 40
    // tries, and returns true, which tells the caller to look at everything afresh, since the
    // lesson may have changed windows, jobs or tasks.
    bool isLed() {
        if (step().empty()) return false;
        for (int tries = 0; tries < 40 && !step().empty(); ++tries) {
            // Noted before anything is done, so a step counts as reached even if following it
            // fails.
            taken.insert(step());
            if (dynamic_cast<YesNoDialog*>(topWindow())) play("tap m_btnOk; wait .5");  // tells of a refusal
            const std::string before = step();
            play("guide follow; wait .3");
            if (step() == before) play("close; wait .5");  // a question has taken the cover away: he may also leave
        }
        return true;
    }
    // Brings the first builder's job to its end. With 900 seconds left and a free time of 300,
    // say, it jumps 600 ahead, and the next round finds 300 left and finishes the job through
    // costCD. It returns once no job or no time is left.
    void finishJob() {
        for (int tries = 0; tries < 200; ++tries) {
            const QueueInfo* job = queues().getQueueInfoById(kFirstBuilder);
            const double left = job ? job->finishTime - data().getWorldTime() : 0;
            if (left <= 0) return;
            if (isLed()) continue;  // it may be about this job
            if (left <= QJCommonUtils::getBuildingFreeTime()) {
                buildings().costCD(toInt(job->key), "", 1, 0);
                wait(1);
            } else jump(left - QJCommonUtils::getBuildingFreeTime());
        }
    }
    // Raises a building step by step, after raising whatever its next level requires, by calling
    // itself. The level is read anew on each try, so a refused or lost request just costs one of
    // the 20. With no such building yet, now is 0 and one is opened instead.
    void raise(int type, int level) {
        for (int tries = 0; tries < 20; ++tries) {
            const int id = buildings().getMaxLvBuildByType(type), now = id ? buildings().getFunbuildById(id)->level : 0;
            if (now >= level) return;
            // The record's number is the type plus the level to reach: a type numbered 1000 at
            // level 2 would read record 1003.
            for (auto [needed, least] : pairs(configRecord(std::to_string(type + now + 1))->getString("building"))) raise(needed, least);
            closeAllWindows();
            if (id && collectTraining(id, false)) wait(1);  // soldiers whose collecting was refused hold their barracks
            // As its window does.
            if (id) {
                buildings().startUpFunBuild(id);
                buildings().isProceedingQuest(buildings().getFunbuildById(id));
            } else buildings().startOpenFunBuild(type, DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type)));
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
            // The chapter's own window is left with the back key, the others by a tap near the
            // top. The loop ends when no window is left, or after 20.
            play(window->getName() == "TaskChapterView_New" ? "key back; wait 1" : "tap 320,200; wait 1");
        }
    }
    void workOn(const QuestInfo& task) {
        // Only tasks that ask for a building's level are really played; for the others the server
        // is told to complete the quest.
        if (CCCommonUtils::getPropById(task.id, "goal") != "level") return void(play("server quest " + task.id + "; wait .5"));
        raise(toInt(CCCommonUtils::getPropById(task.id, "of")), task.para2);
    }

    FirstHour() {
        // Must be set before the login below, and under the player's own uid, because the setting
        // outlasts this game.
        settings().setBoolForKey(data().playerInfo->uid + "finishedGuide", true);  // the opening is behind him
        for (int kind : {Reward::kWood, Reward::kFood}) give(player(), {{kind, 0, 60000}});
        play("server guide on; login; wait 3");
    }
    ~FirstHour() { settings().setBoolForKey(data().playerInfo->uid + "finishedGuide", false); }  // the next lord has the same id
    // Each turn does one thing and then starts over: a lesson first, then the way back to the
    // city, then the first open task, and the chapter's claim only when no task is open. It stops
    // at chapter 6 or when the turns run out, which the check on the chapter tells apart.
    void playChapters(int turns) {
        const int gold = data().playerInfo->gold;
        for (; turns > 0 && quests().chapterId != "6"; --turns) {
            wait(1);
            if (isLed()) continue;
            if (!DozizedoScene::shown()) {
                ::goToCity();
                wait(3);
            }
            closeAllWindows();
            wait(1);
            // Asked a second time because closing the windows and waiting may have let a lesson
            // begin.
            if (isLed()) continue;
            const auto open = std::ranges::find(quests().chapterTasks, int(QuestInfo::kOpen), [](auto& task) { return task->state; });
            if (open != quests().chapterTasks.end()) workOn(**open);
            else if (quests().canClaimChapter()) claimChapter();
        }
        CHECK(quests().chapterId == "6");
        // Compares the gold at the end with that at the start, so what was won on the way can make
        // up for what was spent.
        CHECK(data().playerInfo->gold >= gold);
    }
};
}

TEST_CASE("each request of the first hour is refused once and lost once, and the chapters can still be finished") {
    FirstHour game;
    // Counts how often each request was sent; a new name starts at 0. The first sending is
    // refused, the second lost, and from the third on it passes, so these two, starting at 2, are
    // never struck.
    std::map<std::string, int> struck{{"time.heartbeat.check", 2}, {"stat.tt", 2}};
    game.onRequest = [&](const std::string& request) {
        const int before = struck[request]++;
        if (before == 0) game.refuse(request);
        else if (before == 1) game.answer(request, nullptr);
    };
    // Twice the turns of the untroubled run below, since a request can fail twice before it
    // passes.
    game.playChapters(200);
    game.onRequest = nullptr;
    game.skip(40, 0.1);  // until the last one is given up
    if (!DozizedoScene::shown()) {
        goToCity();
        game.wait(3);
    }
    // Ends whatever lesson is still running, so that it can't stand in the way of the last check.
    guide().setGuide("");
    checkFreeCity(game);
}

TEST_CASE("each chapter, quest and job begins its lesson, and none costs gold") {
    FirstHour game;
    game.playChapters(100);
    for (const char* last : {"71000030",
                             "6700000",
                             "7829990",
                             "71000070",
                             "71000140",
                             "4073510",
                             "6120300",
                             "71000360",
                             "116330010",
                             "6076940",
                             "6077060",
                             "6031410",
                             "8120310",
                             "71000530",
                             "71000590",
                             "4081620",
                             "71000640"}) {
        CAPTURE(last);
        // CHECK goes on after a miss, so one run names every step in the list that no lesson
        // reached.
        CHECK(game.taken.contains(last));
    }
}
