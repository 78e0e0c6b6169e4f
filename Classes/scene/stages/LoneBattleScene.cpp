#include "LoneBattleScene.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "TDDozizedoScene.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/stages/TDGameController.h"

void LoneBattleScene::fight(int stage) {
    if (!stages().stage(stage)) return;
    buildings().warResult = {};  // a victory tells otherwise
    closeAllWindows();
    sceneSwitch().gotoScene(kStageMapScene, false, true, stage);
}

bool LoneBattleScene::init(int stage) {
    const StageConfig* config = stages().stage(stage);
    if (!config || !Layer::init()) return false;
    setContentSize(window());
    if (!beginBattle(*config)) return false;
    m_battle->prepare();
    return true;
}

void LoneBattleScene::exitFight() {
    buildings().comesFromZone = isZoneChapter(m_battle->stage().chapter);
    goToCity();
}
