#include "FreshRechargeController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/CommandBase.h"
#include "controller/core/RewardController.h"
#include "records/data.h"
#include "records/fillRecord.h"

class FreshRcgRwdCmd : public CommandBase {
public:
    explicit FreshRcgRwdCmd(const std::string& id) : CommandBase("fresh.recharge.reward") { with("id", id)->withHint(); }
};

void FreshRechargeController::initFreshRecharge(const Dictionary& init) {
    if (!init.has("freshRecharge")) return;
    stages.clear();
    eachDictionary(init.getArray("freshRecharge"), [this](const Dictionary& stage) {
        stages.push_back({stage.getString("id"), stage.getInt("Node", -1), rewardsOf(stage.getArray("gift"))});
    });
    std::ranges::stable_sort(stages, {}, &FreshRechargeItem::Node);
}

void FreshRechargeController::initFreshRechargeRewardedIds(const Dictionary& init) {
    const Array* ids = init.getArray("freshRechargeReward");
    if (!ids) return;
    m_takenIds.clear();
    for (size_t i = 0; i < ids->count(); ++i) m_takenIds.push_back(ids->getString(i));
}

CommandBase* FreshRechargeController::startReward(int index) {
    if (index < 0 || index >= int(stages.size()) || stages[index].id.empty()) return nullptr;
    CommandBase* request = autoreleased(new FreshRcgRwdCmd(stages[index].id));
    request->then([id = stages[index].id, index](const Dictionary& reply) { getInstance()->endReward(reply, id, index); })->send();
    return request;
}

void FreshRechargeController::endReward(const Dictionary& reply, const std::string& id, int index) {
    m_takenIds.push_back(id);
    CCCommonUtils::flyHint("", "", RewardController::getInstance()->retReward(reply.getArray("reward"), true, false));
    postNotification("FRESH_RECHARGE_REWARD_END", Integer::create(index));
}

bool FreshRechargeController::hasRwdedAll() const {
    return std::ranges::all_of(stages, [this](const FreshRechargeItem& stage) { return isHasExchange(stage.id); });
}

bool FreshRechargeController::isHasExchange(const std::string& id) const { return id.empty() || std::ranges::count(m_takenIds, id); }

bool FreshRechargeController::isCanExchange(const std::string& id) const {
    const auto stage = std::ranges::find(stages, id, &FreshRechargeItem::id);
    return !isHasExchange(id) && stage != stages.end() && data().freshRechargeTotal >= stage->Node;
}

int FreshRechargeController::getCanExchangeCnt() const {
    return int(std::ranges::count_if(stages, [this](const FreshRechargeItem& stage) { return isCanExchange(stage.id); }));
}

int FreshRechargeController::getLeftToNextStage(bool amount) const {
    for (size_t i = 0; i < stages.size(); ++i)
        if (data().freshRechargeTotal < stages[i].Node) return amount ? stages[i].Node - data().freshRechargeTotal : int(i) + 1;
    return -1;
}
