#include "FreshRechargeController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "commands/CommandBase.h"
#include "controller/core/RewardController.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/payment/notices.h"

class FreshRcgRwdCmd : public CommandBase {
public:
    explicit FreshRcgRwdCmd(const std::string& id) : CommandBase("fresh.recharge.reward") { with("id", id)->withHint(); }
};

void FreshRechargeController::initFreshRecharge(const Dictionary& init) {
    if (init.has("freshRecharge")) readStages(init.getArray("freshRecharge"), "Gift");
}

void FreshRechargeController::initFreshRechargeRewardedIds(const Dictionary& init) {
    if (const Array* ids = init.getArray("freshRechargeReward")) readTaken(*ids);
}

CommandBase* FreshRechargeController::startReward(int index) {
    if (index < 0 || index >= int(stages.size()) || stages[index].id.empty()) return nullptr;
    CommandBase* request = new FreshRcgRwdCmd(stages[index].id);
    request->then([id = stages[index].id, index](const Dictionary& reply) { getInstance()->endReward(reply, id, index); })
        ->sendAndRelease();
    return request;
}

void FreshRechargeController::endReward(const Dictionary& reply, const std::string& id, int index) {
    takenIds.push_back(id);
    toastText(rewarder().retReward(reply.getArray("reward"), true, false));
    postNotification(notice::firstPurchasePrize, Integer::create(index));
}
