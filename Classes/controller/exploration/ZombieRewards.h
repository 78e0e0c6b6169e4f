#pragma once
// What the city's zombies drop. Each sort has a limit a day: items, gold, resources.
#include "commands/CommandBase.h"
#include "records/core/Reward.h"
#include <optional>

namespace zombieRewards {
bool isAnyLeft();              // today
std::optional<Reward> draw();  // none: nothing is left
}

class ZombieClickRewardCommand : public CommandBase {
public:
    explicit ZombieClickRewardCommand(const Reward& reward);
    void onReply(const Dictionary& params) override;
};
