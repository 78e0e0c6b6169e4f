#include "StageScene.h"
#include "TDDozizedoScene.h"
#include "controller/core/SceneController.h"
#include "view/stages/stages.h"

StageScene::StageScene() = default;
StageScene::~StageScene() = default;

StageScene* StageScene::getInstance() { return dynamic_cast<StageScene*>(sceneSwitch().getSceneLayer()); }

bool StageScene::beginBattle(const StageConfig& stage) {
    constexpr int kOverMap = 10;
    m_battle = TDDozizedoScene::create(stage);
    if (m_battle) addChild(m_battle, kOverMap);
    return m_battle;
}

// Not behind the clouds, which nobody can leave through.
void StageScene::pauseBattle() {
    if (!m_battle || m_isCovered || m_battle->battle().isOver()) return;
    m_battle->pause(true);
    openStagePause();
}
