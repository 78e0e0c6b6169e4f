#pragma once
// What an alliance keeps of its buildings on the map, and how the sources about them change it.
#include "records/alliancewar/territoryRules.h"
#include "warStore.h"

namespace server::territories {

using namespace territoryRules;

struct Territory {
    struct Building {
        bool isUnlocked = false;
        Place place;              // index 0: not on the map
        double placed = 0;        // UTC seconds: where ranges overlap, the older one has the land
        int level = 0, goal = 0;  // the one that stands, and the one that is being built
        int stage = kHalted;
        double points = 0, speed = 0, since = 0;  // of its defence: speed a second, from that moment on
        double rests = 0;                         // UTC seconds: it can't be placed before
        std::map<int, int> given;                 // for the next level, by item
        int spent = 0;                            // stones, for all its levels
        std::string name;
        void fields(auto& field) {
            field("unlocked", isUnlocked);
            field("place", place);
            field("placed", placed);
            field("level", level);
            field("goal", goal);
            field("stage", stage);
            field("points", points);
            field("speed", speed);
            field("since", since);
            field("rests", rests);
            field("given", given);
            field("spent", spent);
            field("name", name);
        }
    };
    std::map<std::string, Building> buildings;  // by the configuration's ids
    int stones = 0;                             // in the alliance's stock
    std::vector<Place> tiles;                   // fields that it has made
    void fields(auto& field) {
        field("buildings", buildings);
        field("stones", stones);
        field("tiles", tiles);
    }
};
using Building = Territory::Building;
constexpr Kind<Territory> kTerritories{"territory"};  // by the alliance's uid

constexpr const char* kNoBuilding = "territory_gone";
constexpr int kMostStones = 5000;
constexpr double kPlunderSeconds = 600;
constexpr int kPlunderers = 3000;

// One building: "ALLIANCE/ID", as clients and tiles name it.
struct Key {
    Id alliance;
    std::string id;
    explicit Key(const std::string& subject) : alliance(subject.substr(0, subject.find('/'))), id(subject.substr(subject.find('/') + 1)) {}
    Key(Id alliance, std::string id) : alliance(std::move(alliance)), id(std::move(id)) {}
    std::string text() const { return alliance + "/" + id; }
};

const Dictionary& recordOf(const std::string& id);  // of the configuration
const Territory& territoryOf(const Id& alliance);
const Building* buildingOf(const Id& alliance, const std::string& id);  // null: nothing was ever given for it
Building& change(const Key& key);
int mostOf(const Building& building, const std::string& id);  // defence, when it is whole
bool covers(const Building& building, const std::string& id, Place place);
const char* whyNoOfficer(Player& lord, const std::string& id);  // null: he may order about that building
Array* stockOf(const Id& alliance);
bool isOpenGround(Place place, int side);  // free, and nobody's land
void putBuilding(const Key& key, Place place);
void followChange(const Site& site);  // of its troops, its level or its goal
void tellEffects(const Id& alliance);
bool isOwnField(const Site* site, const Id& alliance);

std::vector<std::string> buildingIds();
bool isBuilding(const Site& site);
Defence defenceOf(const Building& building, const std::string& id);
bool areOwners(const Site& site, const Id& uid);
bool isHeldByEnemies(const Site& site);
long long soldiersAt(const Site& site);
bool isPlundered(const Site& site);
long long garrisonOf(const Site& site);  // the most soldiers that it takes
long long roomAt(const Site& site);      // for one more march
void clearAway(const Site& fallen);
void forgetStage(March& march);   // of the building or mine that it has left
void review(const Id& alliance);  // unlocks and raises what has all that it needs
int rangeOf(const std::string& id);
double territoryEffect(const Player& lord, int number);

// --- what is told (territoryNews.cpp)
double stageEnd(const Building& building, const std::string& id);
Dictionary* describeState(const Site& site);
void tellBuilding(const Site& site);
void tellNeighbours(const Building& building, const std::string& id);
void describeBuilding(const Site& site, Dictionary& tile);
void detailForPopup(const Site& site, Player&, Dictionary& reply);
void describeTerritory(const Alliance& alliance, const Player&, Dictionary& wire);
void describeTerritoryPlaces(const Alliance& alliance, Dictionary& reply);

void addTerritoryRequests(Rules& rules);
void addFieldRules(Rules& rules);
void addTerritorySamples(Rules& rules);

}  // namespace server::territories
