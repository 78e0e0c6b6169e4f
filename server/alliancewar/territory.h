#pragma once
// An alliance's buildings on the map, as other rules see them.
#include "server/world/land.h"

namespace server {

struct Alliance;
struct March;

void describeContest(const Site& building, Dictionary& war);                             // for the war list
void listFallingBuildings(const Alliance& alliance, const Player& viewer, Array& list);  // those that enemies tear down
void addBorders(Place centre, Array& tiles);                                             // for "world.get"
bool isOfficerOfGarrison(const Site& building, const Player& lord);                      // of the alliance whose troops are there
bool isBuildingOf(const Site& site, const Id& uid);                                      // his alliance's
Dictionary* emptyBuilding(const Site& site);        // as a scout sees it; null: somebody is there, or it is none
Id allianceOfBuilding(const std::string& subject);  // of its site or of a march to it
Id ownerOfLand(Place place);                        // the alliance; "": nobody's
bool isInOwnTerritory(Player& lord, Place place);
double territoryGathering(Player& lord, Place field);         // per cent, within the own territory
double fasterFire(const Player& lord);                        // per cent, for a city in the range of another alliance's main building
Dictionary* territoryNews(const Player& lord);                // what the buildings do for him, as clients read it
const char* whyNotHisField(const Site& field, Player& lord);  // one that an alliance has made for its members

}  // namespace server
