#pragma once
// The shooting contest: points reach stages, and each stage pays once.
#include "controller/events/StageLadder.h"
#include "records/GlobalData.h"

class CommandBase;

class ShootingRewardController : public StageLadder {
public:
    static ShootingRewardController* getInstance() { return &GlobalData::state<ShootingRewardController>(); }
    int total() const override { return shootingTotal; }

    void askForStages();                  // "SHOOTING_ACT_START_RET" follows
    CommandBase* startReward(int index);  // null: there is no such stage. "SHOOTING_ACT_REWARD_END" follows

    int shootingTotal = 0;
};
inline ShootingRewardController& shootingPrizes() { return *ShootingRewardController::getInstance(); }
