#pragma once
// What the sources of this folder share.
#include "alliancewar.h"
#include "server/alliance/alliance.h"
#include "server/marches/marchStore.h"

namespace server {

constexpr const char* kRallyOver = "rally_over";

// Whose alliances are on the two sides.
std::set<Id> alliancesAt(const Site& site);
bool isWarlike(const March& march);
Array* warsOf(const Alliance& alliance, Player& viewer);

long long rallyRoom(const Player& leader);  // for soldiers in his rally; 0: he has no War room

void addPartingRules(Rules& rules);
void addRallyRules(Rules& rules);
void addWarListRules(Rules& rules);
void addTerritoryRules(Rules& rules);

}  // namespace server
