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

// Places that members share go to whoever comes first. But a few soldiers keep nobody out: they make way for ten times as many, and where
// one house (`houseOf`) has several places, for twice as many.
bool hasPlace(const std::vector<const March*>& there, int places, long long soldiers);
const March* whoMakesWay(const std::vector<const March*>& there, int places);  // where `hasPlace`; null: one is free
void sendHome(const Id& march);                                                // from where it stays, or from its way there
const March* placeKeptFor(const Player& viewer, const March& rally);           // whose he can take, so he sees it free; null: none

long long rallyRoom(const Player& leader);  // for soldiers in his rally; 0: he has no War room

void addPartingRules(Rules& rules);
void addRallyRules(Rules& rules);
void addWarListRules(Rules& rules);
void addTerritoryRules(Rules& rules);

}  // namespace server
