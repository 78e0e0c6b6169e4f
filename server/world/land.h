#pragma once
// What stands on the kingdoms' tiles. The land is made from a seed, in blocks of 16 by 16 tiles, and only a block that was changed is
// kept. Fields, hordes, ruins and virtual players come and go by themselves; all else stays until a rule removes it.
#include "records/world/worldGrid.h"
#include "server/troops/army.h"

namespace server {

using worldGrid::Place, worldGrid::Tile;

struct Site {
    Place place;  // of its main tile
    WorldCityType type = kEmptyTile;
    std::string subject;  // a city's lord, a field's resource, the record of a horde or a virtual player
    int level = 0;
    double start = 0, end = 0;       // UTC seconds; end 0: it doesn't go by itself
    bool growsAgain = false;         // elsewhere in its block, once it is gone
    std::map<int, long long> stock;  // by resource
    Troops troops;                   // of a horde or a virtual player; empty: all that its record names
    double fireEnd = 0;
    std::vector<Id> marches;        // that stay here; the first holds it
    CCSafeObject<Dictionary> more;  // further keys for clients, and whatever another feature's kind of tile needs

    void fields(auto& field) {
        field("place", place);
        field("type", type);
        field("subject", subject);
        field("level", level);
        field("start", start);
        field("end", end);
        field("growsAgain", growsAgain);
        field("stock", stock);
        field("troops", troops);
        field("fireEnd", fireEnd);
        field("marches", marches);
        field("more", more);
    }
};

// Any tile of a large site finds it. Pointers hold to the end of the turn, or until that site is removed.
const Site* siteAt(Place place);  // null: free land
Site* editSite(Place place);
Site& putSite(const Site& site);  // in place of whatever came there by itself and isn't held; see `isFree`
void removeSite(Place place);
std::vector<Place> changedSites();                              // in all blocks that are kept
std::vector<const Site*> sitesAround(Place centre, int reach);  // all with a tile that near

// Of all its tiles: on the map, no mountain, nothing there but the site at `except`.
bool isFree(Place place, int side, int except = 0);
int nearestFree(Place around, int side, int least = 0, int most = 200);  // 0: none
int zoneOf(Tile tile);                                                   // 1 outermost, to 6

constexpr int kGoldField = 5, kFirstHorde = 9400, kHordeLevels = 30;
constexpr double kSiteSeconds = 12 * 3600;
Site makeField(Place place, int resource, int level);
Site makeHorde(Place place, int level);
Site makeRuin(Place place);
Site makeVirtualPlayer(Place place, int level);
Site makeSpot(Place place, WorldCityType type, unsigned which);  // to be explored; there are several of each type
double fieldSpeed(const Site& field);                            // a second, without bonuses
double weightOf(int resource);
Troops troopsAt(const Site& site);
Troops troopsOfRecord(const std::string& id);

// --- cities

Place cityOf(const Player& lord);         // index 0: it has fallen
void putCity(Player& lord, Place place);  // and takes it from where it stood; tells nobody
void liftCity(Player& lord);
Place placeForNewcomer(int kingdom, unsigned seed);

// --- who looks at the map

constexpr int kSightReach = 20;
struct Watch {
    Place centre;
    std::set<Id> marches;  // that he was told of
    void fields(auto& field) {
        field("centre", centre);
        field("marches", marches);
    }
};
std::vector<Id> watchersOf(Place place);
void tellTileChanged(Place place);  // they ask for the map anew

}  // namespace server
