#pragma once
// The player as commander: level and EXP, power, VIP.
#include "server/handlers.h"

namespace server {

void gainExp(Player& player, int exp, std::vector<Message>& pushes);  // and the rewards of each level reached
void tellPower(Player& player, std::vector<Message>& pushes);

bool isVip(Player& player, double now);
Dictionary* vipRecord(Player& player);  // of the player's VIP level
double vipEffect(Player& player, int number, double now);
void addVipPoints(Player& player, int points);
void addVipTime(Player& player, int seconds, double now);
int freeTime(Player& player, int queueType, double now);  // the last seconds of a job that cost nothing

}  // namespace server
