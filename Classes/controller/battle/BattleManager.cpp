#include "BattleManager.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "commands/battle/BattleCommands.h"
#include "commands/mail/MailCommands.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "records/battle/BattleObjectManager.h"
#include "records/core/notices.h"
#include "records/data.h"

BattleManager* BattleManager::shared() { return &GlobalData::state<BattleManager>(); }

bool BattleManager::parseBattleReport(const Dictionary* params) {
    std::string report = params ? params->getString("report") : m_report;
    auto battle = BattleObjectManager::read(report);
    if (!battle) return false;
    m_report = std::move(report);
    *BattleObjectManager::shared() = std::move(*battle);
    postNotification(notice::resourcesChanged);
    return true;
}

bool BattleManager::accepts(const Dictionary& reply) {
    if (parseBattleReport(&reply)) return true;
    toast("115282");
    return false;
}

void BattleManager::requestBattleInfo(int, int, int energyCost) {
    if (parseBattleReport(nullptr)) begin(energyCost);
    else requestTestBattle(0, energyCost);
}

void BattleManager::requestTestBattle(int id, int energyCost) {
    (new BattleReportCommand(id))
        ->withSpinner()
        ->then([energyCost](const Dictionary& reply) {
            if (shared()->accepts(reply)) shared()->begin(energyCost);
        })
        ->sendAndRelease();
}

void BattleManager::mailFightReport(const std::string& reportUid) {
    if (!player().isGameMaster()) return;
    (new MailFightReportCommand(reportUid))
        ->withHint()
        ->then([](const Dictionary& reply) {
            if (shared()->accepts(reply)) goToBattle();
        })
        ->sendAndRelease();
}

void BattleManager::begin(int energyCost) {
    data().energy -= energyCost;
    if (const int scene = sceneSwitch().currentSceneId; scene != kReplayScene) m_returnScene = scene;
    goToBattle();
}

void BattleManager::goToBattle() {
    game().removeWaitInterface();
    sceneSwitch().gotoScene(kReplayScene, false, true, 1);
    postNotification(notice::transitionOver);
}
