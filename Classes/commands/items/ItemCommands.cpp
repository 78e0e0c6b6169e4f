#include "ItemCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/chat/notices.h"
#include "records/core/EffectState.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/equipment/notices.h"
#include "records/fillRecord.h"
#include "records/heroes/notices.h"
#include "records/items/notices.h"
#include "records/lord/SkillCDInfo.h"

static Dictionary* aboutItem(int itemId) {
    Dictionary* check = Dictionary::create();
    check->set("itemId", std::to_string(itemId));
    return check;
}

void ToolCommand::undo() { postNotification(notice::toolRefused); }

// --- using and buying

ToolUseCommand::ToolUseCommand(const std::string& uuid, int count, const std::string& heroId, const std::string& prtUid)
    : ToolCommand("item.use") {
    putParam("uuid", uuid);
    putParam("num", count);
    if (!heroId.empty()) putParam("heroId", toInt(heroId));
    if (!prtUid.empty()) putParam("prtUid", prtUid);
    m_notification = notice::heroTips;
}
void ToolUseCommand::onReply(const Dictionary& params) { tools().retUseTool(params); }

ToolBuyAndUseCommand::ToolBuyAndUseCommand(int itemId, int count) : ToolCommand("item.buyAndUse", kOncePerParams, aboutItem(itemId)) {
    putParam("itemId", std::to_string(itemId));
    putParam("num", count);
    putParam("batch", 1);
}
void ToolBuyAndUseCommand::onReply(const Dictionary& params) {
    // Held for a moment, so that the hint counts them.
    tools().getToolInfoById(params.getInt("itemId")).CNT += getData()->getInt("num");
    tools().retUseTool(params);
}

ToolBuyCommand::ToolBuyCommand(int itemId, int count, bool silent, bool batch, Callback bought)
    : ToolCommand("item.buy", kOncePerParams, aboutItem(itemId)), m_silent(silent), m_bought(std::move(bought)) {
    putParam("itemId", std::to_string(itemId));
    putParam("num", count);
    if (batch) putParam("batch", 1);
}
void ToolBuyCommand::onReply(const Dictionary& params) { tools().retBuyTool(params, m_silent, getData()->getInt("num"), m_bought); }

ToolHotBuyCommand::ToolHotBuyCommand(int itemId, int count, int price, Callback bought)
    : ToolCommand("hot.item.buy"), m_bought(std::move(bought)) {
    putParam("itemId", std::to_string(itemId));
    putParam("num", count);
    putParam("price", price);
}
void ToolHotBuyCommand::onReply(const Dictionary& params) { tools().retBuyTool(params, false, 1, m_bought); }
void ToolHotGetCommand::onReply(const Dictionary& params) { tools().retHotItems(params); }

ToolMergeBuyCommand::ToolMergeBuyCommand(const std::string& itemId, int count, int price) : ToolCommand("merge.item.buy"), m_price(price) {
    putParam("itemid", itemId);
    putParam("itemnum", count);
}
void ToolMergeBuyCommand::onReply(const Dictionary& params) { tools().retMergeTool(params, m_price); }

// --- the merchant

void ToolMerchantGetCommand::onReply(const Dictionary& params) {
    tools().retMerchantItems(params);
    FunBuildController::setGold(params, "remainGold");
    if (params.has("remainGold")) postNotification(notice::resourcesChanged);
}

ToolMerchantBuyCommand::ToolMerchantBuyCommand(const std::string& itemId, int itemNum, int price, int priceType, int num, int row,
                                               Callback bought)
    : ToolCommand("hot.item.v2.buy"), m_row(row), m_bought(std::move(bought)) {
    putParam("itemId", itemId);
    putParam("itemNum", itemNum);
    putParam("price", price);
    putParam("priceType", priceType);
    putParam("num", num);
}
void ToolMerchantBuyCommand::onReply(const Dictionary& params) {
    FunBuildController::setGold(params, "remainGold");
    if (Dictionary* amounts = params.getDictionary("resource")) {
        CCCommonUtils::resourceChange(amounts);
        GlobalData::shared()->resourceInfo.setResourceData(amounts);
    }
    postNotification(notice::resourcesChanged);
    tools().retBuyMerchantTool(params, m_row, m_bought);
}

// --- making and fusing

void ToolCreateCommand::onReply(const Dictionary& params) { tools().retMakeTool(params); }
void ToolCreateCommand::undo() { postNotification(notice::materialMade); }

ItemComposeCommand::ItemComposeCommand(int itemId, int pernum, int allneed, const std::string& targetId, int recipe)
    : ToolCommand("item.compose"), m_recipe(recipe) {
    putParam("itemId", std::to_string(itemId));
    putParam("pernum", pernum);
    putParam("allneed", allneed);
    if (!targetId.empty()) putParam("targetId", targetId);
}
void ItemComposeCommand::onReply(const Dictionary& params) {
    tools().retFuse(params, getData()->getInt("itemId"), getData()->getInt("pernum"), m_recipe);
}

// --- states

void ShowStatusItemCommand::onReply(const Dictionary& params) { tools().retStatusItems(params); }

void CancelStatusItemCommand::onReply(const Dictionary&) {
    const int state = getData()->getInt("statusId");
    effectState().stateEndTimeMap.erase(state);
    std::erase_if(tools().stateMap, [state](auto& entry) { return entry.second.stateId == state; });
    tools().resetMaincityCustom();
}
void CancelStatusItemCommand::undo() { tools().checkMaincityCustom(); }

// --- red packets

RedPacketsSendCommand::RedPacketsSendCommand(int range, int total, int num, const std::string& uuid, const std::string& message,
                                             bool useGold)
    : CommandBase("send.red.pack") {
    putParam("range", range);
    putParam("total", total);
    putParam("num", num);
    putParam("uuid", uuid);
    putParam("msg", message);
    putParam("useGold", useGold);
}
void RedPacketsSendCommand::onReply(const Dictionary& params) { tools().endSendRedPacket(params); }

RedPacketsGetCommand::RedPacketsGetCommand(const std::string& uuid, const std::string& serverId, bool infoOnly)
    : CommandBase("get.red.pack"), m_key(uuid + "_" + serverId) {
    putParam("uuid", uuid);
    putParam("serverId", toInt(serverId));
    if (infoOnly) putParam("info", 1);
    m_spinner = true;
    m_errors = Errors::hint;
}
void RedPacketsGetCommand::onReply(const Dictionary& params) { tools().endGetRedPacket(params, m_key); }
void RedPacketsGetCommand::undo() { postNotification(notice::redPacketOpened); }

void RedPacketUidsGetCommand::onReply(const Dictionary& params) {
    std::string known;
    eachDictionary(params.getArray("records"), [&](const Dictionary& packet) {
        known += fmt::format(
            "{}{}_{}|{}", known.empty() ? "" : ",", packet.getString("uid"), packet.getString("server"), packet.getString("status"));
    });
    ChatServiceNative::postRedPackageGotUids(known);
}

GetRedPacketStatusCommand::GetRedPacketStatusCommand(const std::string& uid, int serverId) : CommandBase("redPackets.status") {
    putParam("uid", uid);
    putParam("serverId", serverId);
}
void GetRedPacketStatusCommand::onReply(const Dictionary& params) {
    if (!params.has("status")) return;
    ChatServiceNative::postRedPackageStatus(getData()->getString("uid") + "_" + getData()->getString("serverId"), params.getInt("status"));
}

// --- the bank and the chat's helper

UserBankCommand::UserBankCommand(int method, const std::string& gUid, int resourceType, int investVal) : CommandBase("user.bank") {
    putParam("method", method);
    putParam("gUid", gUid);
    putParam("resourceType", resourceType);
    putParam("investVal", investVal);
}
// The stake goes, the gains come; a server that tells new totals is believed.
void UserBankCommand::onReply(const Dictionary& params) {
    constexpr const char* kInvestment = "650005";  // its reply needn't name the skill
    GlobalData::state<SkillCDState>().skillCDMap[kInvestment].parse(params);
    const bool stakes = getData()->getInt("method") == 1;
    const int type = params.getInt("resourceType");
    int* held = rewarder().amount(type);
    constexpr const char* totals[] = {"wood", "stone", "iron", "food", "silver", "gold"};
    if (held && type >= 0 && type < int(std::size(totals)) && !params.has(totals[type]))
        *held = std::max(0, stakes ? *held - params.getInt("investVal") : *held + params.getInt("gainsVal"));
    data().resourceInfo.setResourceData(&params);
    FunBuildController::setGold(params, "gold");
    postNotification(notice::resourcesChanged);
}

// Its errors are texts, not keys.
bool MycardTestCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    if (params && !params->getString("errorCode").empty()) tellText(params->getString("errorCode"));
    return params != nullptr;
}
