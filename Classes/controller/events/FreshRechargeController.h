#pragma once
// The first purchases' event: their total opens stages, and each stage pays once.
#include "records/GlobalData.h"
#include "records/core/Reward.h"

class CommandBase;

struct FreshRechargeItem {
    std::string id;
    int Node = -1;  // the total that it needs
    Rewards gifts;
};

class FreshRechargeController {
public:
    static FreshRechargeController* getInstance() { return &GlobalData::state<FreshRechargeController>(); }

    void initFreshRecharge(const Dictionary& init);
    void initFreshRechargeRewardedIds(const Dictionary& init);
    CommandBase* startReward(int index);  // the request; null: nothing was sent. Its answer posts "FRESH_RECHARGE_REWARD_END".

    bool isCanRewardAll() const { return getLeftToNextStage(true) < 0; }
    bool hasRwdedAll() const;
    bool isHasExchange(const std::string& id) const;
    bool isCanExchange(const std::string& id) const;
    int getCanExchangeCnt() const;
    int getLeftToNextStage(bool amount) const;  // what is missing, or else that stage's number; -1: all are reached

    std::vector<FreshRechargeItem> stages;  // the lowest first

private:
    void endReward(const Dictionary& reply, const std::string& id, int index);
    std::vector<std::string> m_takenIds;
};
