#include "HudCommands.h"
#include "controller/queue/QueueController.h"
#include "controller/city/cityHooks.h"
#include "records/GlobalData.h"

void UserLevelCommand::onReply(const Dictionary& params) {
    GlobalData& data = *GlobalData::shared();
    QueueController::getInstance()->initQueueData(params);
    data.resourceInfo.setResourceData(params.getDictionary("resource"));
    data.playerInfo->gold = params.getInt("gold", data.playerInfo->gold);
    cityHooks().amountsChanged();
}
