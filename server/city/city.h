#pragma once
// The buildings of a city. A player's state holds {uuid, itemId, pos, level, refreshTime, effectTime} of each; what a level takes and
// gives is read from the tables.
#include "records/city/buildingTypes.h"
#include "server/handlers.h"

namespace server {

using enum buildingTypes::Type;

constexpr const char* kDinerServing = "20150820";  // among the player's states: {startTime, endTime, currCost: food saved an hour}

Dictionary* buildingOfUuid(Player& player, const std::string& uuid);
int highestLevel(const Player& player, int type);                 // 0: none stands
int highestPossible(int type);                                    // level of such a building
int levelSum(const Player& player, int type, const char* field);  // of what all buildings of a type give
double hiddenInDepot(const Player& player, int resource);         // so much of it is safe from raiders
long long beyondDepot(const Player& player, int resource);        // what they find
void harvest(Player& player, int seconds);                  // that much output of all mines, straight into the stock. Clients reckon alike.
long long uncollected(const Player& player, int resource);  // what lies in its mines
int buildingPower(const Player& player);
int islandPower(const Player& player);                                         // the part of it that stands there
bool hasBuildings(Player& player, const std::string& needs);                   // "400000;5|419000;4"
Dictionary* buildingInfo(Player& player, const Dictionary& building);          // what clients are told of it
void placeBuilding(Player& player, int type, int pos, int level, double now);  // in place of what stands there; no rule is asked

// A city to look at and to test with: every kind of building that has a ground, all at this level, all land open, full stores.
void growCity(Player& player, int level, double now);
void growBuildings(Player& player, int level, double now);  // its buildings and land alone

// The ends of a building job.
Dictionary* buildingAfter(Player& player, const Dictionary& job);
void finishBuilding(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes);
void cancelBuilding(Player& player, const Dictionary& job);

}  // namespace server
