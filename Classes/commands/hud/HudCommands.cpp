#include "HudCommands.h"
#include "controller/city/cityHooks.h"
#include "controller/lord/GeneralManager.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "controller/social/SocialController.h"
#include "controller/troops/ArmyController.h"
#include "controller/world/WorldController.h"
#include "records/GlobalData.h"
#include "records/fillRecord.h"
#include "records/stages/StageState.h"

void UserLevelCommand::onReply(const Dictionary& params) {
    GlobalData& data = *GlobalData::shared();
    queues().initQueueData(params);
    generals().updateGenerals(params.getArray("userGenerals"));
    eachDictionary(params.getArray("army"), [](const Dictionary& entry) { armies().updateUnit(entry, true); });
    eachDictionary(params.getArray("fort"), [](const Dictionary& entry) { armies().updateUnit(entry, false); });
    data.resourceInfo.setResourceData(params.getDictionary("resource"));
    if (const Dictionary* mine = params.getDictionary("mine")) friendsMine().parse(*mine);
    if (const Array* marches = params.getArray("worldMarch")) world().doWhenBackToGame(marches, false);
    if (const Array* tasks = params.getArray("task")) quests().initQuest(tasks);
    data.playerInfo->gold = params.getInt("gold", data.playerInfo->gold);
    cityHooks().amountsChanged();
}

void QHTDRemoveNewStateCommand::onReply(const Dictionary& params) {
    stageState().towerDefenseInfo.isNewState = params.getBool("isNewState");
}
