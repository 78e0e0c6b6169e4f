#pragma once
// Rewards for being there: signing in, time online, supplies, the second day, the welcome draw, and what waits for those who were away.
// Their day turns at midnight, or earlier for a single lord by the driver's word "daily". Supplies apart, rewardsOfToday does it.
#include "server/handlers.h"
#include <random>

namespace server {

int rewardDay(Player& lord);
Dictionary& rewardsOfToday(Player& lord);  // begins anew each day; its "start" is the time since when the day counts for him
Dictionary& rewardsOfAllDays(Player& lord);
void endRewardsOfToday(Player& lord);  // nothing that opens by itself waits any more
std::mt19937 drawDice(Player& lord);   // each call gives others; they follow from "seed" of `rewardsOfAllDays`
// Tells a lord who isn't there, at his next login, that his city was attacked: once for each absence, the worst that happened.
void consoleAbsent(Player& lord, bool hasHeld);

void addSignInRules(Rules& rules);
void addOnlineRewardRules(Rules& rules);
void addPushRewardRules(Rules& rules);
void addSevenDayRules(Rules& rules);

}  // namespace server
