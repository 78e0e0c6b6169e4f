#include "AllianceServiceCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/items/ToolController.h"
#include "records/events/AllianceExchangeInfo.h"
#include "records/fillRecord.h"

static void tellOfPurchase(const CommandBase& request, const char* key, int kind) {
    const std::string item = request.getData()->getString("goodsId");
    postNotification(request.getCommand(), Integer::create(request.getData()->getInt("goodsId")));
    CCCommonUtils::flyHintWithDefault(CCCommonUtils::getIcon(item), "", lang(key, CCCommonUtils::getNameById(item)), kind);
}

void AllianceShopShowCommand::onReply(const Dictionary& params) {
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
    if (const Dictionary* goods = params.getDictionary("goods"))
        ToolController::getInstance()->getToolInfoById(goods->getInt("itemId")).SetInfoFromServer(*goods);
    tellOfPurchase(*this, "104918", 1);
}

void DonationRankingCommand::onReply(const Dictionary& params) {
    AllianceState& state = allianceState();
    auto& ranking = getCommand().ends_with("all")    ? state.donationsAll
                    : getCommand().ends_with("week") ? state.donationsWeek
                                                     : state.donationsToday;
    ranking.clear();
    eachDictionary(params.getArray("donateRank"), [&](Dictionary& each) {
        ranking.emplace_back(AllianceDonateInfo::create())->update(each, params.getDouble("refreshTime") / 1000);
    });
}

void AllianceExchangeCommand::onReply(const Dictionary& params) { allianceExchangeInfo().parseInfo(params); }
