#pragma once
// The first purchases' event: their total opens stages, and each stage pays once.
#include "controller/events/StageLadder.h"
#include "records/GlobalData.h"

class CommandBase;

class FreshRechargeController : public StageLadder {
public:
    static FreshRechargeController* getInstance() { return &GlobalData::state<FreshRechargeController>(); }
    int total() const override { return GlobalData::shared()->freshRechargeTotal; }
    bool isOpen() const { return GlobalData::shared()->freshRechargeOpen && !hasRwdedAll(); }

    void initFreshRecharge(const Dictionary& init);
    void initFreshRechargeRewardedIds(const Dictionary& init);
    CommandBase* startReward(int index);  // the request; null: nothing was sent. Its answer posts `notice::firstPurchasePrize`.

private:
    void endReward(const Dictionary& reply, const std::string& id, int index);
};
inline FreshRechargeController& firstPurchases() { return *FreshRechargeController::getInstance(); }
