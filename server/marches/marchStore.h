#pragma once
// What the sources of this folder share.
#include "server/alliance/alliance.h"
#include "server/lord/armedSkills.h"
#include "server/marches/march.h"
#include "server/store.h"
#include "server/wire.h"
#include "server/world/worldStore.h"

namespace server {

constexpr Kind<March> kMarches{"march"};

constexpr const char *kTargetGone = "103730", *kTooLate = "108896", *kNoSuchMarch = "march_unknown";

Array* soldierList(const Troops& troops);  // {"armyId", "count"} each
Array* marchesAround(Place centre, const std::vector<const Site*>& sites, const Id& address, std::set<Id>& told);
void withdrawWarnings(const March& march);
void withdrawWarning(const March& march, const Id& uid);  // he is no longer concerned
Array* warningsOf(Player& lord);
void endMarchesOf(Player& lord);                       // his city leaves its State, or falls; only missiles fly on
void forgetMarchesTo(Place city, const Player& lord);  // who has left it: they come for him no more, and none gathers for it
void warnOfMarchesTo(Place city, const Player& lord);  // who has settled where they still aim at him
bool isHelp(const March& march);                       // for an ally's city
void tellInVain(const March& march);                   // why its target has no use for it: a letter to all who are in it
void giveBackCost(March& march, Player& lord);
void clearCity(Player& lord);  // off the map, and its guests go home; tells no map
const char* checkTarget(Departure& departure);
std::string loadSkillOf(const March& march);  // the lord's, by which it carries more
void lightenGatherer(March& march);           // its survivors stay for as much as they can carry
void addMissiles(Player& lord, const std::string& id, int count);

void addMarchSteps(Rules& rules);
void addMarchRequests(Rules& rules);
void addWildRules(Rules& rules);
void addRaidRules(Rules& rules);
void addMissileRules(Rules& rules);
void addNeighbourRaids(Rules& rules);
void noteRaid(const March& march, Player& victim, bool hasWon);  // of a neighbour: he takes more along after a defeat

}  // namespace server
