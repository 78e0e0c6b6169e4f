// The first hour: from the opening on, each chapter and quest leads to the lesson that it needs.
#include "newcomer.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/QJCommonUtils.h"
#include "controller/city/cityShorthands.h"
#include "controller/quests/QuestController.h"
#include "engine/base/convert.h"
#include "records/queue/QueueState.h"
#include "server/stock.h"

namespace {
void closeWindows() { PopupViewController::getInstance()->removeAllPopupView(); }

// Does what a lesson asks, and between lessons what the chapter wants.
struct FirstHour : Newcomer {
    std::vector<std::string> steps;

    // Whether a lesson runs, or one has just been gone through.
    bool isLed() {
        if (step().empty()) return false;
        for (int tries = 0; tries < 40 && !step().empty(); ++tries) {
            if (steps.empty() || steps.back() != step()) {
                steps.push_back(step());
                fprintf(stderr, "%s %s\n", step().c_str(), guide().area().c_str());
                if (getenv("PICTURES")) play("wait 1.5; shot /work/shots/steps/hour/" + std::to_string(100 + steps.size()) + "_" + step() + ".png");
            }
            play("guide follow; wait .3");
        }
        return true;
    }

    void finishJobs() {
        for (int tries = 0; tries < 200; ++tries) {
            const QueueInfo* job = nullptr;
            for (int qid : {1101}) job = queues().getQueueInfoById(qid);
            const double left = job ? job->finishTime - data().getWorldTime() : 0;
            if (left <= 0) return;
            if (left <= QJCommonUtils::getBuildingFreeTime()) buildings().costCD(toInt(job->key), "", 1, 0);
            wait(std::min(20., std::max(1., left - QJCommonUtils::getBuildingFreeTime())));
            isLed();
        }
    }
    void raise(int type, int level) {
        for (int tries = 0; tries < 20; ++tries) {
            const int id = buildings().getMaxLvBuildByType(type);
            const int now = id ? buildings().getFunbuildById(id)->level : 0;
            if (now >= level) return;
            for (auto [needed, least] : server::pairs(server::configRecord(std::to_string(type + now + 1))->getString("building"))) raise(needed, least);
            closeWindows();
            if (id) buildings().startUpFunBuild(id);
            else for (int site = 0; site < 82 && !buildings().startOpenFunBuild(type, site); ++site) {}
            wait(1);
            isLed();
            finishJobs();
            wait(1);
            isLed();
        }
    }
};
}

TEST_CASE("lessons lead through the first chapters") {
    FirstHour game;
    game.begin();
    game.goToCity();
    game.wait(2);
    game.isLed();
    for (int tries = 0; tries < 60 && GuideController::needGuide(); ++tries) game.wait(1), game.isLed();
    const int gold = data().playerInfo->gold;
    for (int turn = 0; turn < 200 && quests().chapterId != "6"; ++turn) {
        game.wait(1);
        if (game.isLed()) continue;
        closeWindows();
        game.wait(1);
        if (game.isLed()) continue;
        if (quests().canClaimChapter()) {
            fprintf(stderr, "chapter %s is done\n", quests().chapterId.c_str());
            quests().claimChapter();
            game.wait(3);
            closeWindows();
            continue;
        }
        const auto open = std::ranges::find_if(quests().chapterTasks, [](auto& task) { return task->state == QuestInfo::kOpen; });
        if (open == quests().chapterTasks.end()) { fprintf(stderr, "waits\n"); game.wait(5); continue; }
        const std::string id = (*open)->id, goal = CCCommonUtils::getPropById(id, "goal");
        fprintf(stderr, "task %s %s\n", id.c_str(), goal.c_str());
        if (goal == "level") game.raise(toInt(CCCommonUtils::getPropById(id, "of")), (*open)->para2);
        else game.play("server quest " + id + "; wait 1");
    }
    CHECK(quests().chapterId == "6");
    CHECK(data().playerInfo->gold >= gold);
}
