#pragma once
// What the sources of the world share, and those of marches know of them.
#include "server/store.h"
#include "server/world/land.h"

namespace server {

constexpr Kind<Watch> kWatches{"watch"};  // by address

inline bool isKingdom(int id) { return id >= kFirstKingdom && id <= kLaunchCentre; }

Dictionary* describeSite(const Site& site);
void describeLord(const Player& lord, Dictionary& tile);  // "o" and his alliance
Dictionary* warTimes(int kingdom);
int leaderPointOf(Player& member);  // 0: none
void describeVisits(Player& lord, Dictionary& area);
void tellCityLeft(const Player& lord, Place from);
void setThroneWar(int kingdom, bool isOpen, double seconds = 0);                 // 0: as long as usual
Player* nearestLord(Player& to, const std::function<bool(const Player&)>& can);  // of those who stay at home; null: none

void addMapRequests(Rules& rules);
void addThroneRules(Rules& rules);
void addMoveRules(Rules& rules);
void addWorldSamples(Rules& rules);

}  // namespace server
