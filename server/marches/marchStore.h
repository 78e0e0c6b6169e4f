#pragma once
// What the sources of this folder share.
#include "server/alliance/alliance.h"
#include "server/lord/armedSkills.h"
#include "server/marches/march.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

constexpr Kind<Watch> kWatches{"watch"};  // by address
constexpr Kind<March> kMarches{"march"};

constexpr const char *kTargetGone = "103730", *kTargetMoved = "108896", *kNoSuchMarch = "march_unknown", *kOddRequest = "E100085";
constexpr int kAirDefenceState = 500900;

inline bool isKingdom(int id) { return id >= kFirstKingdom && id <= kLaunchCentre; }

Dictionary* describeSite(const Site& site);
void describeLord(const Player& lord, Dictionary& tile);  // "o" and his alliance
Array* soldierList(const Troops& troops);                 // {"armyId", "count"} each
Array* marchesAround(Place centre, const std::vector<const Site*>& sites, const Id& address, std::set<Id>& told);
void warn(March& march, const Id& uid);  // that it comes for him
void withdrawWarnings(const March& march);
Array* warningsOf(Player& lord);
const char* checkTarget(Departure& departure);
Dictionary* warTimes(int kingdom);
int leaderPointOf(Player& member);  // 0: none
void describeVisits(Player& lord, Dictionary& area);
void setThroneWar(int kingdom, bool isOpen, double seconds = 0);  // 0: as long as usual
void addMissiles(Player& lord, const std::string& id, int count);
Player* nearestLord(Player& to, const std::function<bool(const Player&)>& can);  // of those who stay at home; null: none

void addMarchSteps(Rules& rules);
void addMarchRequests(Rules& rules);
void addMapRequests(Rules& rules);
void addWildRules(Rules& rules);
void addRaidRules(Rules& rules);
void addThroneRules(Rules& rules);
void addMoveRules(Rules& rules);
void addMissileRules(Rules& rules);
void addWorldSamples(Rules& rules);
void addNeighbourRaids(Rules& rules);
void noteRaid(const March& march, Player& victim, bool hasWon);  // of a neighbour: he takes more along after a defeat

}  // namespace server
