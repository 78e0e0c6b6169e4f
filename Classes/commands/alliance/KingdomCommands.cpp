#include "KingdomCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/tell.h"
#include "records/data.h"

void KingdomKingChooseCommand::onReply(const Dictionary&) {
    player().relinquishEndTime = 0;
    player().officer.clear();
}

void UnKingdomKingChooseCommand::onReply(const Dictionary&) {
    player().unRelinquishEndTime = 0;
    player().unOfficer.clear();
}

bool KingsGiftPostCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    if (params && params->getString("errorCode") == "110117") {
        silently();
        tell("110117", m_receiverName);
    }
    return AllianceCommand::handleRecieve(reply);
}

void KingsGiftPostCommand::onReply(const Dictionary&) { toast("110131"); }
