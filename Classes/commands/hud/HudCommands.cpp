#include "HudCommands.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/queue/QueueController.h"
#include "controller/city/cityHooks.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"

void UserLevelCommand::onReply(const Dictionary& params) {
    GlobalData& data = *GlobalData::shared();
    QueueController::getInstance()->initQueueData(params);
    data.resourceInfo.setResourceData(params.getDictionary("resource"));
    data.playerInfo->gold = params.getInt("gold", data.playerInfo->gold);
    cityHooks().amountsChanged();
}

void AllianceAcceptInviteCommand::onReply(const Dictionary& params) {
    const Dictionary* info = params.getDictionary("allianceInfo");
    const Dictionary* alliance = info ? info->getDictionary("alliance") : nullptr;
    if (!alliance || !params.getString("resultCode").empty()) return CCCommonUtils::flyHint("", "", lang("E100070"));
    PlayerInfo& player = *GlobalData::shared()->playerInfo;
    player.allianceInfo->updateAllianceInfo(*alliance);
    player.setAllianceId(player.allianceInfo->uid);
    m_joined(params);
}

static int& leaderPoint() { return GlobalData::shared()->playerInfo->allianceInfo->leaderWorldPoint; }

void GetLeaderPointCommand::onReply(const Dictionary& params) { leaderPoint() = params.getInt("leaderWorldPoint", -1); }
void GetLeaderPointCommand::undo() { leaderPoint() = -1; }
