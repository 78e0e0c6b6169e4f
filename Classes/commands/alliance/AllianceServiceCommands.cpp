#include "AllianceServiceCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/events/GCMRewardController.h"
#include "controller/items/ToolController.h"
#include "records/alliance/notices.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"

static void tellOfPurchase(const CommandBase& request, const char* key, int kind) {
    const std::string item = request.getData()->getString("goodsId");
    postNotification(request.getCommand(), Integer::create(request.getData()->getInt("goodsId")));
    CCCommonUtils::flyHintWithDefault(CCCommonUtils::getIcon(item), "", lang(key, CCCommonUtils::getNameById(item)), kind);
}

void AllianceShopShowCommand::onReply(const Dictionary& params) {
    allianceState().shopStock.clear();
    eachDictionary(params.getArray("goods"),
                   [](Dictionary& each) { allianceState().shopStock[each.getInt("goodsId")] = each.getInt("count"); });
    ownAlliance().alliancePoint = params.getInt("alliancePoint");
}

void AllianceShopLeaderBuyCommand::onReply(const Dictionary& params) {
    allianceState().shopStock[params.getInt("goodsId")] = params.getInt("num");
    ownAlliance().alliancePoint = params.getInt("alliancePoint");
    tellOfPurchase(*this, "115829", 0);
}

void AllianceShopUserBuyCommand::onReply(const Dictionary& params) {
    if (!params.getString("goodsId").empty()) allianceState().shopStock[params.getInt("goodsId")] = params.getInt("num");
    ownAlliance().accPoint = params.getInt("point");
    if (const Dictionary* goods = params.getDictionary("goods")) tools().pushAddTool(*goods);
    tellOfPurchase(*this, "104918", 1);
}

// --- research

static void takeWaiting(const Dictionary& params) {
    AllianceInfo& own = ownAlliance();
    storeValue(own.accPoint, params.objectForKey("accPoint"));
    storeValue(own.point, params.objectForKey("point"));
    storeValue(own.donateAvailable, params.objectForKey("donateAvailable"));
    if (const double end = std::trunc(params.getDouble("donateCDTime") / 1000); end > 0) own.donateCDTime = data().changeTime(end);
    takeGoldOf(params);
}

void AllScienceDonateCommand::onReply(const Dictionary& params) {
    takeWaiting(params);
    if (const Dictionary* amounts = params.getDictionary("resource")) data().resourceInfo.setResourceData(amounts);
    AllianceState& state = allianceState();
    for (auto& [id, science] : state.sciences) science.donations = {};  // all are drawn anew
    if (const auto science = state.sciences.find(params.getInt("scienceId")); science != state.sciences.end()) {
        if (const Dictionary* options = params.getDictionary("options")) science->second.SetInfoFromServer(*options, true);
        science->second.UpdatePushInfo(params);
        state.sumScienceEffects();
    }
    postNotification(notice::allianceSciencePoints);
    postNotification(notice::allianceScienceChanged, Integer::create(params.getInt("scienceId")));
}

void AllScienceDonateRefreshCommand::onReply(const Dictionary& params) {
    auto& sciences = allianceState().sciences;
    if (const auto science = sciences.find(params.getInt("scienceId")); science != sciences.end())
        science->second.SetInfoFromServer(params, true);
}

void AllScienceDonateCDCommand::onReply(const Dictionary& params) {
    ownAlliance().donateCDTime = 0;
    ownAlliance().donateAvailable = 1;
    takeWaiting(params);
}

// --- chests

static void takeChest(const Dictionary& params, int AllianceInfo::* waiting) {
    if (const Dictionary* reward = params.getDictionary("reward")) {
        gcmRewards().flyToolReward(gcmRewards().withGains(reward->getArray("goods")));
        gcmRewards().flyReward(gcmRewards().retReward(*reward, true));
    }
    ownAlliance().*waiting = std::max(0, ownAlliance().*waiting - 1);
    postNotification(notice::allianceBadges);
}

void AllianceSignReceiveRewardCommand::onReply(const Dictionary& params) {
    player().alSignRewardLog = params.getString("alsignrewardlog");
    takeChest(params, &AllianceInfo::allianceWageNum);
}

void AllianceContriReceiveRewardCommand::onReply(const Dictionary& params) {
    ownAlliance().greenState = params.getInt("greenState");
    takeChest(params, &AllianceInfo::allianceContributionRewardNum);
    toast("5000302");
}

void AllianceExchangeCommand::onReply(const Dictionary& params) { allianceExchangeInfo().parseInfo(params); }
