// A newcomer's first five chapters, each task by its Go button and the taps that it leads to. How long they take without gold:
// newcomer_test.cpp.
#include "controller/core/SceneController.h"
#include "controller/quests/QuestController.h"
#include "records/city/buildingTypes.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/FunBuildBtnsView.h"
#include "server/city/city.h"
#include "server/marches/march.h"
#include "tasks.h"

namespace {
constexpr int kHeadquarters = buildingTypes::kHeadquarters;

struct Newcomer : Game {
    Newcomer()
        : Game({.prepare =
                    [](server::Player& lord) {
                        // There is no step here that collects resources, so the 300,000 of wood
                        // and food given at the start have to cover the building costs of the five
                        // chapters.
                        lord.section("towerdefense").set("isNewState", false);
                        for (int resource : {Reward::kWood, Reward::kFood}) server::addAmount(lord, resource, 300'000);
                    },
                .neighbours = true}) {}

    // Goes round twice, because closing one window can let the next one come up, and a window left
    // open would catch the taps that follow.
    void closeWhatOpens() {  // a new level, a finished job
        for (int i = 0; i < 2; ++i) {
            wait(2);
            closeAllWindows();
        }
        wait(0.5);
    }
    void finishBuilding() {
        // Jumps one second past the end, or two seconds when nothing is left on the clock: 90
        // seconds left make a jump of 91. Five rounds at most, so a job that doesn't end leads to
        // the caller's failed REQUIRE and not to an endless loop.
        for (int i = 0; i < 5 && queue().isBusy(data().getWorldTime()); ++i) jump(std::max(1, secondsLeft()) + 1);
        closeWhatOpens();
    }
    void openChapter() {
        closeWhatOpens();
        play("tap m_bigKuang; until TaskChapterView_New 3; wait .6");
    }
    void openRing(int type) {
        const int building = buildings().getMaxLvBuildByType(type);
        DozizedoScene::shown()->getBtnsView().onHide();  // a Go button may have opened another, which covers this one
        DozizedoScene::shown()->onMoveToBuildAndPlay(building, false);
        wait(1.5);
        // Taps again until one of two buttons is there: m_btn1, which startUpgrade() needs, or
        // m_btn5, which the speed-up task needs while a job runs.
        for (int i = 0; i < 3 && !find("m_btn1") && !find("m_btn5"); ++i) play(fmt::format("tap {}; wait 1.2", building));
    }

    // The type serves just for the check at the end. What the list offers must be settled before:
    // raise() sets buildingToChoose, and fulfil() has tapped the Go button.
    void build(int type, int site) {
        play(fmt::format("tap site{}; until BuildListView 2; wait 1; tap m_upBtn; wait 1.5; tap m_upBtn; wait 1", site));
        finishBuilding();
        REQUIRE(levelOf(type) > 0);
    }
    // Leaves the job running. raise() calls finishBuilding() after it, while the speed-up task
    // needs the unfinished job.
    void startUpgrade(int type) {
        openRing(type);
        play("tap m_btn1; wait 1.5; tap m_upBtn; wait 1");
        if (find("YesNoDialog")) play("tap m_btnOk; wait 1");  // the beginner's shield ends
    }
    void prepareLevel(int type, int level) {  // what it needs
        // The record's key is the sum of type and level: 400000 and 3 give "400003". Its
        // "building" pairs go back into raise(), so the two methods call each other until a record
        // asks for nothing that is missing.
        for (auto [needed, least] : server::pairs(server::configRecord(std::to_string(type + level))->getString("building")))
            raise(needed, least);
    }
    // Goes up one level at a time and meets the needs of the next level first. Since `before` is
    // read ahead of prepareLevel(), the needs must not raise this same type. The REQUIRE also ends
    // the loop when a step had no effect.
    void raise(int type, int level) {
        while (levelOf(type) < level) {
            const int before = levelOf(type);
            INFO(type, " above ", before);
            prepareLevel(type, before + 1);
            if (before == 0) {
                quests().buildingToChoose = type;
                build(type, DozizedoScene::shown()->findCanBuildTile(0, std::to_string(type)));
            } else {
                startUpgrade(type);
                finishBuilding();
            }
            REQUIRE(levelOf(type) == before + 1);
        }
    }

    void go(const QuestInfo& task) {
        openChapter();
        tapGoButton(*this, task);
    }

    void marchAndReturn() {
        // The march window must be open already; the REQUIRE shows that the server took the march.
        // Then time goes by in minutes, an hour at most, and the tap on m_homeBG leads back to the
        // city, where the next task starts.
        play("until m_marchBtn 4; wait 1; tap m_marchBtn; wait 2");
        REQUIRE(!server::marchesOf(player().uid).empty());
        for (int i = 0; i < 60 && !server::marchesOf(player().uid).empty(); ++i) jump(60);
        play("close; wait 1; tap m_homeBG; until 400000000 12; wait 2");
    }

    void fulfil(QuestInfo& task) {
        const Dictionary& record = *server::configRecord(task.id);
        const std::string goal = record.getString("goal");
        const int of = record.getInt("of"), count = record.getInt("para2");
        // Targets are put on the map before the Go button is tapped, since the button has to lead
        // to them.
        if (goal == "hordes") play("server units 107000 300; server spawn horde 1; wait .5");
        if (goal == "gathered") play("server spawn field 1; wait .5");
        go(task);
        DozizedoScene* city = DozizedoScene::shown();
        if (task.gotype == 1 || task.gotype == 2) CHECK((city->getHand()->isVisible() || city->getBtnsView().isOpen()));
        // The last three digits of `go` are passed on for the tile: 52003 gives 3. For a level
        // task, raise() below then goes on from level 1, or does nothing if that is enough.
        if (task.gotype == 1) build(of, DozizedoScene::shown()->findCanBuildTile(task.go % 1000, std::to_string(of)));
        if (goal == "level") raise(of, count);
        if (goal == "trained") {
            openRing(task.go);
            // The hour's jump ends the training, and the tap on the building afterwards collects
            // the soldiers.
            play("tap m_btn3; until ProductionSoldiersView 2; wait .6; tap m_trainBtn; wait 1; close");
            jump(3600);
            play(fmt::format("tap {}; wait 2", buildings().getMaxLvBuildByType(task.go)));
            closeWhatOpens();
        }
        if (goal == "renamed")
            play("until ChangeNickNameView 2; wait .5; tap m_nameEdit; type Trailblazer\\n; wait 1; tap m_okBtn; wait 1; close");
        if (goal == "hordes") {
            play("until m_btn 12; wait 1; tap m_btn");
            marchAndReturn();
        }
        if (goal == "gathered") {
            play("until occupy 12; wait 1; tap occupy");
            marchAndReturn();
        }
        if (goal == "alliance")
            play("tap m_allianceKuang; until QJAlertAddAllianceView 4; wait 1; tap m_btnJoin; until YesNoDialog 4; wait 1; tap m_btnOk; "
                 "until AllianceInfoView 4; wait 1; close");
        if (goal == "science") {
            play("until SciencePopupView 6; wait .3; tap m_upBtn; wait .5; close");
            jump(60);
            closeWhatOpens();
        }
        if (goal == "speedups") {  // of the last task's job
            // The needs are met first, otherwise the upgrade couldn't start and there would be no
            // job to speed up. The closing finishBuilding() frees the builder for later tasks.
            prepareLevel(kHeadquarters, levelOf(kHeadquarters) + 1);
            closeWhatOpens();
            startUpgrade(kHeadquarters);
            openRing(kHeadquarters);
            play("tap m_btn5; until AcceleratePropsView 2; wait .6; tap m_useBtn; wait 1; close; wait 2");
            finishBuilding();
        }
    }
};
}

TEST_CASE("five chapters by their Go buttons") {
    constexpr int kChapters = 5;
    Newcomer game;
    for (int chapter = 1; chapter <= kChapters; ++chapter) {
        INFO("chapter ", chapter);
        REQUIRE(quests().chapterId == std::to_string(chapter));
        // Walks over a copy, because fulfilling a task may change the controller's own list.
        for (const auto& task : std::vector(quests().chapterTasks)) {
            INFO(task->id, " ", task->getName());
            // An earlier task may have completed this one on the way, for instance by a building
            // that prepareLevel() raised.
            if (task->state == QuestInfo::kOpen) game.fulfil(*task);
            REQUIRE(task->state == QuestInfo::kComplete);
        }
        game.openChapter();
        game.play("tap m_getBtn; until FreeBuildChapterRewardView 3; wait 1; tap 320,200");
        // After the fifth chapter this step is left out, and the window is opened by hand below to
        // see what the sixth asks for.
        if (chapter < kChapters)
            game.play(
                "until FreeBuildChapterTaskPicture 4; wait 1; tap 320,200; wait .2; tap 320,200; until TaskChapterView_New 4; wait .5; close; wait .5");
    }
    game.openChapter();
    CHECK(game.play("tree").find("Raise the Headquarters to level 7") != std::string::npos);
}
