#pragma once
// The types of buildings, in the words that players read, and the ids that buildings have: type x 1000 + place in the city.
#include "records/core/effectIds.h"
#include "records/items/itemIds.h"

namespace buildingTypes {
enum Type {
    kHeadquarters = 400000,
    kMarket = 401000,
    kEmbassy = 402000,
    kInstitute = 403000,
    kDepot = 404000,
    kHeroHall = 405000,
    kWarRoom = 407000,
    kNoArt = 408000,  // an empty actor that takes no touch
    kSilverMine = 409000,
    kSoldierCamp = 410000,
    kHospital = 411000,
    kAlloyMine = 412000,
    kOilWell = 413000,
    kSteelMill = 414000,
    kFarm = 415000,
    kTrapWorks = 416000,
    kRadar = 417000,
    kWatchtower = 418000,
    kWall = 419000,
    kChapel = 421000,
    kInfantryBarracks = 423000,
    kVehicleFactory = 424000,
    kGunneryRange = 425000,
    kZombiePens = 426000,
    kLogisticsService = 427000,
    kAssistanceCentre = 428000,
    kArmory = 429000,
    kWorkshop = 430000,
    kDiner = 460000,
    kPrison = 461000,
    kCloneLab = 462000,
    kChipWorks = 464000,
    kMissileSilo = 467000,
    kAirDefence = 468000,
    kRescueStation = 470000,
    kHireCamp = 471000,
};

// Buildings that fill a store of their own until the player collects it.
struct Producer {
    int type;
    int resource;  // 0 wood, 1 stone, 2 iron, 3 food; -1: none of these
    int effect;    // percent more of it; 0: none
};
constexpr Producer producers[] = {
    {kAlloyMine, 1, effectIds::kAlloyOutput},
    {kOilWell, 0, effectIds::kFuelOutput},
    {kSteelMill, 2, effectIds::kSteelOutput},
    {kFarm, 3, effectIds::kFoodOutput},
    {kChipWorks, -1, 0},
};
constexpr const Producer* producer(int type) {  // null: it makes nothing
    for (auto& row : producers)
        if (row.type == type) return &row;
    return nullptr;
}

// Buildings that work faster for a day, for an item or for gold.
struct Booster {
    int type;
    int item;
    int pricePara;  // the parameter of the building's record that holds the price in gold
};
constexpr Booster boosters[] = {
    {kAlloyMine, itemIds::kAlloyMineBoost, 3},
    {kOilWell, itemIds::kOilWellBoost, 3},
    {kSteelMill, itemIds::kSteelMillBoost, 3},
    {kFarm, itemIds::kFarmBoost, 3},
    {kChipWorks, itemIds::kChipWorksBoost, 3},
    {kRescueStation, itemIds::kRescueStationBoost, 5},
};
constexpr const Booster* booster(int type) {  // null: none
    for (auto& row : boosters)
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
    {kHeadquarters,     true,  false},
    {kEmbassy,          true,  false},
    {kInstitute,        true,  false},
    {kHospital,         true,  false},
    {kAlloyMine,        false, true},
    {kOilWell,          false, true},
    {kSteelMill,        false, true},
    {kFarm,             false, true},
    {kTrapWorks,        true,  false},
    {kInfantryBarracks, true,  false},
    {kVehicleFactory,   true,  false},
    {kGunneryRange,     true,  false},
    {kZombiePens,       true,  false},
    {kAssistanceCentre, true,  false},
    {kArmory,           true,  false},
    {kWorkshop,         true,  false},
    {kDiner,            true,  false},
    {kPrison,           true,  false},
    {kCloneLab,         true,  false},
    {kChipWorks,        false, true},
    {kMissileSilo,      true,  false},
    {kRescueStation,    false, false},
    {kHireCamp,         true,  false},
};
// clang-format on
constexpr const Bubble* bubble(int type) {
    for (auto& row : bubbles)
        if (row.type == type) return &row;
    return nullptr;
}
}

namespace buildingIds {
constexpr int kHeadquarters = 400000000, kWall = 419000001;
constexpr int kPlaces = 1000, kIsland = 100;  // places of the island begin there

constexpr int of(int type, int place) { return type * kPlaces + place; }
constexpr int typeOf(int id) { return id / kPlaces; }
constexpr int placeOf(int id) { return id % kPlaces; }
}

// What stands in a city without being built.
namespace specialIds {
constexpr int kZoneLocks = 9900, kZoneClouds = 9920;  // plus the place of the block
constexpr int kFlag = 9990001, kTalents = 9990002, kMine = 9990003, kHelpDesk = 9990004, kTavern = 9990005, kTree = 9990006,
              kClosedSite = 9990007, kMerchant = 9990008, kShip = 9990009, kLottery = 9990010, kCargo = 9990011, kHelicopter = 9990012,
              kHeroHall = 9990013, kMonthCard = 9990014, kSignToIsland = 9990015, kSignToCity = 9990016, kLastLine = 9990017,
              kSignToFriends = 9990018;
constexpr bool isLand(int id) { return id >= 9992 && id <= 9996; }
}

namespace citySites {
constexpr bool isField(int site) { return site >= 17 && site <= 51; }
constexpr bool isInner(int site) { return (site >= 6 && site <= 16) || (site >= 52 && site <= 55); }
}
