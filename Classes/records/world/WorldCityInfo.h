#pragma once
// One known tile of the world map: its terrain and what stands on it. What belongs to a city's owner stands apart, by his name.
// Times are milliseconds of the world clock.
#include "engine/base/geometry.h"
#include "worldClock.h"
#include "worldGrid.h"

using WorldResourceType = int;  // as resources are numbered everywhere

struct PlayerTileInfo {
    int cityIndex = 0, cityLevel = 0;
    MarchOwner relation = kOwnMarch;
    double protectEnd = 0, resourceProtectEnd = 0, fireEnd = 0, fireworksEnd = 0, rdtEnd = 0, halloweenEnd = 0;
    double airDefenceEnd = 0, stenchEnd = 0, gasEnd = 0;  // "500900" to "500902"
    std::map<std::string, double> buffs;                  // their ends, by id
    std::string allianceTag, allianceId, allianceIcon, countryFlag = "UN", officer, unOfficer, facilitiesEffect;
    int skinId = 0, decoratedType = 0, brand = 0;
    double skinTime = 0;  // world seconds

    void recognize(const std::string& name);  // by the alliance that is known of him
};

struct VirtualPlayerTileInfo {
    std::string id, name, nameKey, pic, allianceId, allianceTag, allianceName;  // "t1", "o", "no", "spic", "ai", "asn", "afn"
    int level = 0;
    double fireEnd = 0;  // only in `tileOwners()`
};

struct TileOwners {
    std::map<std::string, PlayerTileInfo> players;                // by name
    std::map<std::string, VirtualPlayerTileInfo> virtualPlayers;  // by id
};
TileOwners& tileOwners();
PlayerTileInfo* findPlayerTile(const std::string& name);  // null: none
void recognizeOwners();                                   // after the player has joined or left an alliance

class WorldCityInfo {
public:
    int index = 0;
    int mainIndex = -1;  // of the large object that covers it; -1: none
    int serverId = 1;
    Vec2 point;
    WorldCityType type = kEmptyTile;
    int iconCode = -1;
    std::string terrainName;  // a text key
    worldGrid::Terrain::Type terrainType = worldGrid::Terrain::space;
    int groundTileId = 0;
    std::string ownerName, pic, allianceTag, allianceName;
    int mcState = 0, cross = -1, srcServer = -1;
    double windowStart = 0, windowEnd = 0;  // of ruins, monsters and bosses

    struct Resource {
        std::string typeText;  // of a camp: its march, once that has been seen to arrive
        WorldResourceType type = 0;
        int level = 0, amount = 0;
        double time = 0;
        std::string alliance;      // "af_al"
        double allianceValue = 0;  // "al_pt"
    } resource;
    struct Discovery {
        std::string id;
        int level = 0, value = 0;
        double time = 0;  // "sot", as sent
    } discovery;
    struct Monster {
        std::string id;
        int maxHp = 1, hp = 0, mrn = 0;
        bool isHit = false;      // the first flag: a boss was fought
        bool hasFought = false;  // the second: its fight has been shown before the result came
    } monster;
    // Who holds the throne or a trebuchet.
    struct Hold {
        std::string allianceId, ownerUid;
        WorldActivityTimeInfo times;
    } throne, trebuchet;
    std::string thronePic = "301";
    int trebuchetDirection = 0, trebuchetAttackState = 1;
    bool trebuchetFires = false;
    struct Territory {
        std::string allianceId, name, tag, icon, nickname, direction, itemId;  // "taid", "tname", "tabbr", "ticon"...
        int id = -1, active = 0, level = -1;
        // Of a building: types 14 and 26.
        std::string uid;  // "tuid"
        int state = -1, defence = -1, maxDefence = -1, range = 0, count = 0, apst = 0;
        double startTime = 0, updateTime = 0, speed = 0;  // UTC seconds, and defence a second
        struct Occupier {
            std::string uid, name, allianceId, tag, pic;
            bool isRally = false;
        } occupier;
    } territory;
    struct TerritoryMine {
        std::string uid;
        int state = -1, defence = -1, maxDefence = -1, resource = -1;
        double startTime = 0, updateTime = 0;  // UTC seconds
        double amount = 0, speed = 0;          // what it still held at the start, and what is taken, or built, a second
    } territoryMine;
    struct VirtualAlliance {
        std::string id, name, tag, icon;
        int level = 0;
    } virtualAlliance;
    VirtualPlayerTileInfo virtualPlayer;
    int virtualPlayerStamina = 0;  // "vpus"

    void setCityIndex(int index);
    void setInfo(int index, int server);  // empty land: all but its terrain is forgotten
    // From an object of the world's data. `partial`: this is another tile of a large one; call `setCityIndex` first.
    void setInfo(const Value& tile, bool partial, int server);
    void setOriginInfo();

    int objectIndex() const { return mainIndex > 0 ? mainIndex : index; }
    worldGrid::Place place() const { return {serverId, objectIndex()}; }
    bool isFreeLand() const { return type == kEmptyTile && terrainType != worldGrid::Terrain::stop; }

    // --- for features to come; nobody uses these yet
    WorldActivityType getWorldActType() const;

private:
    void readOwner(const Value& tile);
    void readObject(const Value& tile);
    void readHold(const Value& tile, Hold& hold);
    void expire() {
        type = kEmptyTile;
        iconCode = -1;
    }
};
