#pragma once
// The shooting contest: points reach stages, and each stage pays once.
#include "controller/events/StageLadder.h"
#include "records/GlobalData.h"

class CommandBase;

class ShootingRewardController : public StageLadder {
public:
    static ShootingRewardController* getInstance() { return &GlobalData::state<ShootingRewardController>(); }
    int total() const override { return shootingTotal; }

    void askForStages();                  // `notice::shootingStarted` follows
    CommandBase* startReward(int index);  // null: there is no such stage. `notice::shootingPaid` follows

    int shootingTotal = 0;
};
inline ShootingRewardController& shootingPrizes() { return *ShootingRewardController::getInstance(); }
