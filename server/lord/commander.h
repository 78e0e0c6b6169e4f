#pragma once
// The player as commander: level and EXP, power.
#include "server/handlers.h"

namespace server {

void gainExp(Player& player, int exp, std::vector<Message>& pushes);  // and the rewards of each level reached
long long totalPowerOf(Player& player);
void tellPower(Player& player, std::vector<Message>& pushes);

int freeTime(Player& player, int queueType, double now);  // the last seconds of a job that cost nothing

}  // namespace server
