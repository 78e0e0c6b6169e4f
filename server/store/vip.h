#pragma once
// VIP: points set the level, and its benefits count while the time runs. Each point beyond the top level is also one for the VIP store.
#include "server/handlers.h"

namespace server {

struct VipStanding {
    int points, level;
    double end;  // milliseconds; 0: it never ran
};
VipStanding vipOf(const Player& lord);  // for chat, mail and profiles
bool isVip(const Player& lord, double now = turnTime());
Dictionary* vipRecord(const Player& lord);  // of his level
void addVipPoints(Player& lord, int points);
void addVipTime(Player& lord, int seconds, double now = turnTime());

constexpr int kTopVipLevel = 10;
void addVipRules(Rules& rules);
void addVipStoreRules(Rules& rules);

}  // namespace server
