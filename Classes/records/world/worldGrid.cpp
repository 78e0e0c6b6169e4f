#include "worldGrid.h"
#include "engine/fx/tmx.h"
#include <cmath>

namespace worldGrid {

int sideOf(WorldCityType type) {
    if (type == kThroneTile) return 3;
    const bool isOfAlliance = isOneOf(type, {kTrebuchetTile, kTerritoryTile, kTerritoryMineTile, kAllianceResourceTile});
    const bool isOther = isOneOf(type, {kCityTile, kRuinTile, kBossTile, kVirtualAllianceTile, kVirtualPlayerTile});
    return isFacilityTile(type) || isOfAlliance || isOther ? 2 : 1;
}

std::vector<Tile> footprint(Tile main, int side) {
    std::vector<Tile> tiles{main};
    const int first = side > 1 ? -1 : 0, last = side > 2 ? 1 : 0;
    for (int y = first; y <= last; ++y)
        for (int x = first; x <= last; ++x)
            if (x || y) tiles.push_back({main.x + x, main.y + y});
    return tiles;
}

double distance(Tile from, int fromSide, Tile to, int toSide) {
    const auto gap = [&](int a, int b) {
        return std::max({0, (a - (fromSide > 1)) - (b + (toSide > 2)), (b - (toSide > 1)) - (a + (fromSide > 2))});
    };
    return std::hypot(gap(from.x, to.x), gap(from.y, to.y));
}

bool isBarredToNewcomers(Tile city, int ringWidth) {
    return std::ranges::any_of(footprint(city, 2), [&](Tile tile) { return isInCentre(tile) || fromMiddle(tile) <= 2 * ringWidth; });
}

// By the numbers that data/maps/make-maps gives: land below 100, what stands on it above.
// clang-format off
constexpr struct { int first, last; Terrain::Type type; const char* name; } terrainKinds[] = {
    {5,   23,  Terrain::space,     "519001"},  // moor
    {82,  84,  Terrain::space,     "519001"},
    {24,  42,  Terrain::space,     "519002"},  // dry land
    {85,  87,  Terrain::space,     "519002"},
    {43,  61,  Terrain::space,     "519003"},  // wasteland
    {88,  90,  Terrain::space,     "519003"},
    {101, 105, Terrain::space,     "519005"},  // forest
    {119, 119, Terrain::space,     "519005"},
    {106, 107, Terrain::stop,      "519006"},  // rocks
    {108, 109, Terrain::stop,      "519007"},  // mountain
    {120, 120, Terrain::stop,      "519007"},
    {110, 111, Terrain::space,     "519008"},  // hill
    {117, 117, Terrain::stop,      "519009"},  // pond
};
// clang-format on
constexpr const char *kGrassName = "519000", *kCentreName = "519004";

// The topmost number of each tile, and the land's below it.
static const std::vector<uint8_t>& layerNumbers(bool isLand) {
    static const auto layers = [] {
        std::array<std::vector<uint8_t>, 2> read;
        if (const CCSafeObject<TMXMapInfo> map = TMXMapInfo::load("WorldMap.tmx"))
            for (const TMXMapInfo::Layer& layer : map->layers) read[layer.name == "tile"].assign(layer.tiles.begin(), layer.tiles.end());
        for (auto& numbers : read) numbers.resize(kTileCount);
        return read;
    }();
    return layers[isLand];
}

Terrain terrainAt(Tile tile) {
    if (!isInside(tile)) return {Terrain::stop, kGrassName};
    const int thing = layerNumbers(false)[indexOf(tile) - 1], land = layerNumbers(true)[indexOf(tile) - 1];
    // Its ash frays out; its rules don't.
    if (isInCentre(tile)) return {Terrain::neutrally, kCentreName, thing ? thing : land};
    for (int number : {thing, land})
        for (auto& kind : terrainKinds)
            if (number >= kind.first && number <= kind.last) return {kind.type, kind.name, number};
    return {Terrain::space, kGrassName, land};
}

}  // namespace worldGrid
