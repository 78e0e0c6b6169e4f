#pragma once
// What the holidays bring: jesters and presents on the map, exchanges, snowballs, the Halloween march.
#include "server/handlers.h"

namespace server {

int nearestJester(Player& lord);                  // its tile; 0: there is none in his State
bool isEventMonster(const std::string& subject);  // it is visited, not fought

// --- between the files of this folder
void addJesterRules(Rules& rules);
void addHolidayExchangeRules(Rules& rules);
void addSnowballRules(Rules& rules);
void addHalloweenRules(Rules& rules);

constexpr const char *kChristmas = "57008", *kFoolsDay = "57010", *kFoolsExchange = "57110", *kWinterGames = "57011", *kFootball = "57015",
                     *kHalloween = "57019";

}  // namespace server
