// How this feature plugs in: its scene and windows, and what others ask of it.
#include "Ext/utils/utilHooks.h"
#include "controller/Features.h"
#include "scene/stages/TDDozizedoScene.h"
#include "scene/stages/TDStageSelectScene.h"
#include "stageWindows.h"
#include "stages.h"

// The key leads from a battle to its pause, and from the map to the city.
static void goBack() {
    TDStageSelectScene* map = TDStageSelectScene::getInstance();
    if (!map || !map->battle()) return TDStageSelectScene::closeSelf();
    map->battle()->pause(true);
    openStagePause();
}

constexpr SceneRow stageScenes[] = {
    {kStageMapScene, [](const SceneRequest&) -> Node* { return TDStageSelectScene::create(); }, false, true, goBack}};

static PopupBaseView* openSampleSweep() {
    stages().lastRewards = {Reward::item(210031, 8), Reward::item(210104, 8)};
    return openSweepResult(101);
}

constexpr WindowRow stageWindows[] = {
    {"TDStageBoxGiftView", [] { return openStageBox(103); }},
    {"TDStageDetailView", [] { return openStageDetail(101); }},
    {"TDStagePauseView", openStagePause},
    {"TDStageResultView", openSampleSweep},
};

void registerStages() {
    features::add(stageScenes);
    features::add(stageWindows);
    utilHooks().towerChapter = [](int chapter) { return stages().getChapterInfo(chapter); };
}
