#include "KingdomCommands.h"
#include "Ext/CCCommonUtils.h"
#include "records/data.h"

void KingdomKingChooseCommand::onReply(const Dictionary&) {
    data().playerInfo->relinquishEndTime = 0;
    data().playerInfo->officer.clear();
}

void UnKingdomKingChooseCommand::onReply(const Dictionary&) {
    data().playerInfo->unRelinquishEndTime = 0;
    data().playerInfo->unOfficer.clear();
}

bool KingsGiftPostCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    if (params && params->getString("errorCode") == "110117") silently(), CCCommonUtils::flyText(lang("110117", m_receiverName));
    return AllianceCommand::handleRecieve(reply);
}

void KingsGiftPostCommand::onReply(const Dictionary&) { CCCommonUtils::flyHint("", "", lang("110131")); }
