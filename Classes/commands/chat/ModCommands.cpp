#include "ModCommands.h"
#include "Ext/CCCommonUtils.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/chat/ModController.h"

void MODRewardInfoCommand::onReply(const Dictionary& params) {
    moderators().goldAmount = int(params.getDouble("modGoldAmount"));
    moderators().rewardTime = params.getDouble("lastModGoldGetTime") + params.getDouble("modGoldGetTimeInterval");
}
void MODRewardCommand::onReply(const Dictionary& params) {
    CCCommonUtils::flyHint("", "", lang("132007", moderators().goldAmount), 1);
    takeGoldOf(params);
}
void MODSetCommand::onReply(const Dictionary& params) { CCCommonUtils::flyHint("", "", lang("132018", params.getInt("remain")), 1); }
