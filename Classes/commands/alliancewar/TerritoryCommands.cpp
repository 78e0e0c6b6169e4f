#include "TerritoryCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/alliancewar/QJTerritoryController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliancewar/notices.h"
#include "records/fillRecord.h"

static void postReply(const char* name, const Dictionary& params) { postNotification(name, const_cast<Dictionary*>(&params)); }

void AllianceTerritoryShowCommand::onReply(const Dictionary& params) {
    territories().takeReply(params);
    postReply(notice::territoryUpdated, params);
}

void AllianceTerritoryDetailCommand::onReply(const Dictionary& params) {
    auto* reply = autoreleased(new Dictionary(params));
    reply->set("point", getData()->getInt("point"));  // for the window that has asked
    postReply(notice::territoryDetail, *reply);
}

AllianceTerritoryContriCommand::AllianceTerritoryContriCommand(const std::string& towerId, int itemId, int count)
    : CommandBase(towerId.empty() ? "al.item.donate" : "territory.tower.item.add") {
    if (!towerId.empty()) putParam("towerId", towerId);
    with("itemId", std::to_string(itemId))->with("count", count)->withHint();
}

void AllianceTerritoryContriCommand::onReply(const Dictionary& params) {
    if (params.has("itemLeftCnt")) {
        tools().addTool(getData()->getInt("itemId"), params.getInt("itemLeftCnt"));
        storeValue(ownAlliance().point, params.objectForKey("point"));
        storeValue(ownAlliance().accPoint, params.objectForKey("accPoint"));
        storeValue(ownAlliance().alliancePoint, params.objectForKey("alliancepoint"));
    }
    territories().takeReply(params);
    postReply(notice::territoryContributed, params);
}

void OccupiedMarchKickCommand::onReply(const Dictionary&) {
    postNotification(notice::territoryKicked, String::create(getData()->getString("uuid")));
}

void ResLayerCmd::onReply(const Dictionary& params) {
    territories().initAddresInfo(params);
    territories().takeReply(params);
    postReply(notice::territoryContributed, params);
    postNotification(notice::territoryTilesTold);
}
