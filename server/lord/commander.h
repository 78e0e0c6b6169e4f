#pragma once
// The player as commander: level and EXP, power.
#include "server/handlers.h"

namespace server {

void gainExp(Player& player, int exp, std::vector<Message>& pushes);  // the rewards of new levels wait for him
bool isAtTop(const Player& player);                                   // EXP brings him nothing more
int claimedLevel(Player& player);                                     // the last level whose reward he has taken
Dictionary* levelOf(const Player& player);                            // {"level", "exp", "maxExp"}
Dictionary* powerInfo(Player& player);
long long totalPowerOf(const Player& player);
void tellRecord(Player& player, std::vector<Message>& pushes);  // power and deeds, which his profile shows
void tellPower(Player& player, std::vector<Message>& pushes);   // likewise, after a change of power

int freeTime(Player& player, int queueType, double now);  // the last seconds of a job that cost nothing

}  // namespace server
