// The windows that players open most: each must come, and be rebuilt, within a frame. The first frame that draws them counts too.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "controller/Features.h"
#include "engine/host/files.h"
#include "engine/pch.h"
#include "measure.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/queue/QueueState.h"
#include "tests/stage.h"
#include "view/upgrade/BuildListView.h"
#include "view/upgrade/BuildUpgradeView.h"

// Times the building windows on a stage with a hand-made city and prints, for each job, the first
// round and the median of 21 as shares of a frame. A round is the work plus the frame that draws
// it. Where a job opens a window, the function given as after closes it, so the next round starts
// from the same state. The city, its queue and the records have to be filled in before the first
// window is made.
static void measure(const char* what, Stage& stage, const std::function<void()>& work, const std::function<void()>& after = [] {}) {
    const Rounds times = timeRounds(
        21,
        [&] {
            work();
            stage.run(Stage::kFrame);
        },
        after);
    std::printf("%-24s %11.1f%% %11.1f%%\n", what, times.first / kFrame * 100, times.median / kFrame * 100);
}

int main() {
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", "/tmp/");
    registerFeatures();
    Stage stage({640, 1136});
    CCLoadSprite::loadCommonResource();
    for (int sheet : {14, 22, 28}) CCLoadSprite::doResourceByDozizedoIndex(sheet, true);  // the city has them
    GlobalData& data = *GlobalData::shared();
    data.cityArtSet = 2;
    queueState().queueMap[1101].qid = 1101;
    queueState().queueMap[1101].type = 0;
    // Overwrites the record's list with exactly 15 types, the number that the first row of the
    // output speaks of.
    LocalController::shared()->getObjectByKey("98029")->set(
        "building", "401000;402000;403000;404000;407000;410000;411000;412000;413000;414000;415000;416000;423000;425000;426000");
    FunBuildInfo& main = cityState().buildingMap[400000000] = FunBuildInfo(LocalController::shared()->getObjectByKey("400000"));
    main.level = 20;
    // Four resources, the one item and the seven buildings below make the 12 rows of the window.
    main.wood = main.stone = main.iron = main.food = 1500000;
    main.item = "200048;2";
    // Pairs of a building and its level, separated by bars: the first asks for 419000 at level 20.
    main.building = "419000;20|423000;19|404000;20|403000;19|402000;18|407000;18|427000;19";

    std::printf("%-24s %12s %12s\n", "share of a frame", "first time", "later");
    measure("menu of 15 types opens", stage, [] { openPanel(BuildListView::create(29)); }, closeAllWindows);
    measure("window of 12 rows opens", stage, [] { openPanel(BuildUpgradeView::create(400000000)); }, closeAllWindows);
    // One window stays open for all the rounds, so only updateInfo and the drawing are timed,
    // without making or opening it.
    auto* window = BuildUpgradeView::create(400000000);
    openPanel(window);
    measure("its rows are rebuilt", stage, [window] { window->updateInfo(); });
    closeAllWindows();
}
