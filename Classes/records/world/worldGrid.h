#pragma once
// A kingdom's tiles and the numbers that name what stands and walks on them. Client and server share this.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

// clang-format off
enum WorldCityType : int {
    kEmptyTile = 0, kCityTile = 1, kCampTile = 2, kResourceTile = 3, kRuinTile = 6, kMonsterEdgeTile = 7, kMonsterTile = 9,
    kThroneTile = 10, kTrebuchetTile = 12, kTerritoryTile = 14, kBossTile = 15, kTerritoryMineTile = 18, kFirstFacilityTile = 21,
    kLastFacilityTile = 24, kAllianceResourceTile = 26, kDiscoveryTile = 27, kCostlyDiscoveryTile = 28, kVirtualAllianceTile = 29,
    kVirtualPlayerTile = 31,
};
enum MarchMethodType : int {
    kAttackMarch = 0,  // also to gather, camp and explore: the target tells
    kScoutMarch = 1, kTradeMarch = 3, kRallyMarch = 4, kJoinRallyMarch = 5,
    kHuntMarch = 6,    // an attack that costs stamina
    kReinforceMarch = 7, kKnightMarch = 8, kZombieMarch = 9, kGiftMarch = 10, kFestiveMarch = 11, kDiscoveryMarch = 12, kMissileMarch = 13,
    kEventMarch = 14, kBountyMarch = 15, kAllianceEventMarch = 16, kAllianceEventReply = 17,
};
// clang-format on
enum MarchState : int { kMarchGoing = 0, kMarchStaying = 1, kMarchReturning = 2 };
enum MarchOwner : int { kOwnMarch = 0, kAlliedMarch = 1, kForeignMarch = 2 };

// Of whatever kind: `isOneOf(march.method, {kScoutMarch, kTradeMarch})`.
inline bool isOneOf(int value, std::initializer_list<int> values) { return std::ranges::count(values, value) > 0; }
// Who marches there harms no lord, and may raise a shield meanwhile.
inline bool isPeacefulTarget(int type) { return isOneOf(type, {kCampTile, kResourceTile, kRuinTile, kMonsterTile, kBossTile}); }
// Tiles that have no picture of their own: they show only the edge of a territory.
inline bool isFacilityTile(int type) { return type >= kFirstFacilityTile && type <= kLastFacilityTile; }
inline bool isEdgeTile(int type) { return isOneOf(type, {kMonsterEdgeTile, 8, 16, 17, 19, 30, 32}); }

namespace worldGrid {

constexpr int kSide = 1201, kTileCount = kSide * kSide, kMiddle = 600;
constexpr int kCentreReach = 26;  // of the slow ground around the throne

struct Tile {
    int x = 0, y = 0;
    bool operator==(const Tile&) const = default;
};
constexpr bool isIndex(int index) { return index >= 1 && index <= kTileCount; }
constexpr bool isInside(Tile tile) { return tile.x >= 0 && tile.y >= 0 && tile.x < kSide && tile.y < kSide; }
constexpr int indexOf(Tile tile) { return isInside(tile) ? tile.x + tile.y * kSide + 1 : 0; }
constexpr Tile tileOf(int index) { return isIndex(index) ? Tile{(index - 1) % kSide, (index - 1) / kSide} : Tile{1, 1}; }
constexpr int kThroneIndex = indexOf({kMiddle, kMiddle});

// A tile and its State: the same number means another tile in each.
struct Place {
    int kingdom = 0, index = 0;
    constexpr Tile tile() const { return tileOf(index); }
    bool operator==(const Place&) const = default;
    void fields(auto& field) {
        field("kingdom", kingdom);
        field("index", index);
    }
};

inline int stepsBetween(Tile a, Tile b) { return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)); }
inline int fromMiddle(Tile tile) { return stepsBetween(tile, {kMiddle, kMiddle}); }
inline bool isInCentre(Tile tile) { return fromMiddle(tile) <= kCentreReach; }

// An object of side 2 covers its main tile and those before it, one of side 3 all around it. Tiles beyond the map are among them.
int sideOf(WorldCityType type);
std::vector<Tile> footprint(Tile main, int side);
double distance(Tile from, int fromSide, Tile to, int toSide);  // between the nearest tiles of two objects
bool isBarredToNewcomers(Tile city, int ringWidth);             // the centre, and two rings of that width around the throne

// What WorldMap.tmx has on a tile.
struct Terrain {
    enum Type { space, stop, neutrally } type = space;  // nothing can stand on "stop"; "neutrally" is the centre
    const char* name = "";                              // a text key
    int tileId = 0;
};
Terrain terrainAt(Tile tile);  // beyond the map: stop

}  // namespace worldGrid
