#pragma once
#include "Reward.h"

Rewards namedRewardsOf(std::string_view text);  // "gold,,100|general,240037,1"; an entry of another kind, or with fewer fields, is left out
