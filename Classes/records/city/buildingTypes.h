#pragma once
// Building types that rules speak of by name, and the ids that buildings have: type x 1000 + place in the city.

namespace buildingTypes {
constexpr int kMain = 400000, kAllianceHall = 402000, kResearch = 403000, kSteelPlant = 409000, kMarket = 410000, kHospital = 411000,
              kTraps = 416000, kWall = 419000, kInfantry = 423000, kVehicles = 424000, kShooters = 425000, kChariots = 426000,
              kForge = 429000, kWorkshop = 430000, kFoodShop = 460000, kResourceStore = 464000, kMissiles = 467000, kRescue = 470000,
              kHireCamp = 471000, kWarRoom = 407000;

// Buildings that fill a store of their own until the player collects it.
struct Producer {
    int type;
    int resource;  // 0 wood, 1 stone, 2 iron, 3 food; -1: none of these
    int effect;    // percent more of it; 0: none
};
constexpr Producer producers[] = {
    {412000, 1, 51}, {413000, 0, 50}, {414000, 2, 52}, {415000, 3, 53}, {kResourceStore, -1, 0},
};
constexpr const Producer* producer(int type) {  // null: it makes nothing
    for (auto& row : producers)
        if (row.type == type) return &row;
    return nullptr;
}

// Buildings with a bubble over them: that something is ready, or that nobody works.
struct Bubble {
    int type;
    bool whileUpgrading;
    bool boost;  // shows its production boost as well, whatever it does
};
// clang-format off
constexpr Bubble bubbles[] = {
    {kMain, true, false},     {kAllianceHall, true, false}, {kResearch, true, false}, {kHospital, true, false}, {412000, false, true},
    {413000, false, true},    {414000, false, true},        {415000, false, true},    {kTraps, true, false},    {kInfantry, true, false},
    {kVehicles, true, false}, {kShooters, true, false},     {kChariots, true, false}, {428000, true, false},    {kForge, true, false},
    {kWorkshop, true, false}, {kFoodShop, true, false},     {461000, true, false},    {462000, true, false},    {kResourceStore, false, true},
    {kMissiles, true, false}, {kRescue, false, false},      {kHireCamp, true, false},
};
// clang-format on
constexpr const Bubble* bubble(int type) {
    for (auto& row : bubbles)
        if (row.type == type) return &row;
    return nullptr;
}
}

namespace buildingIds {
constexpr int kMain = 400000000, kWall = 419000001;
constexpr int kPlaces = 1000, kIsland = 100;  // places of the island begin there

constexpr int of(int type, int place) { return type * kPlaces + place; }
constexpr int typeOf(int id) { return id / kPlaces; }
constexpr int placeOf(int id) { return id % kPlaces; }
}

namespace citySites {
constexpr bool isField(int site) { return site >= 17 && site <= 51; }
constexpr bool isInner(int site) { return (site >= 6 && site <= 16) || (site >= 52 && site <= 55); }
}
