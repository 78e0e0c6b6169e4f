#pragma once
// The kinds of work queues, a row each: what the queue table, lists, notices, collection, speed-ups and cancelled jobs need to know.
#include "records/city/buildingTypes.h"
#include <array>

enum class QueueEnd {  // what the second's tick does with a job that is over
    forgets,           // the queue is idle again
    waits,             // until the player collects it
    building,          // the building controller ends it
    healing,
    research,
    forging,  // waits, but is collected at once while the equipment list is open
    hiring,
    quiet,  // idle again, and nobody is told
};

struct QueueType {
    int type = -1;
    int rank = 0;  // place in lists; a part of the queue ids
    const char* icon = "";
    int building = 0;    // type of the building that does the work
    bool keyed = false;  // the queue's key names the thing that is made: item id x 100 + type
    QueueEnd end = QueueEnd::forgets;
    const char* noticeText = "";  // of the device's notice that the job is done; its argument is the name of the thing
    const char* noticeKind = "";
    const char* harvestSound = "harvest_soldier";
    const char* harvestScreen = "";  // reported when the player collects
    const char* cancelText = "";
};

namespace queueTypes {
using enum QueueEnd;
using enum buildingTypes::Type;
enum Type {
    kBuilding = 0,
    kInfantry = 1,
    kTraps = 2,
    kHealing = 3,
    kAffairs = 4,
    kMarch = 5,
    kResearch = 6,
    kVehicles = 8,
    kGunners = 9,
    kZombies = 10,
    kForging = 11,
    kFlying = 13,
    kGathering = 14,  // from here to 23: marches at their target
    kExploring = 15,
    kCamping = 16,
    kRallying = 17,
    kReinforcing = 18,
    kTerritoryBuilding = 19,
    kTerritoryRepair = 20,
    kTerritoryGuard = 21,
    kTerritoryDemolition = 22,
    kTerritoryGathering = 23,
    kHiring = 26,
    kMaterials = 27,
    kRescuing = 28,
    kMissiles = 29,
};

// clang-format off
constexpr auto rows = std::to_array<QueueType>({
    // type,   rank, icon,            building,      keyed, end,      notice, kind, sound,                screen,         cancelled
    {kBuilding,  1,  "building_icon.png", 0,                 true, building, "102116", "5"},
    {kInfantry,  4,  "force_icon.png",    kInfantryBarracks, true, waits,    "102117", "6", "harvest_infantry",   "Pop_ClctInf",  "135001"},
    {kTraps,     8,  "fort_icon.png",     kTrapWorks,        true, waits,    "102116", "7", "harvest_soldier",    "",             "135002"},
    {kHealing,   5,  "hospital_icon.png", kHospital,         true, healing,  "",       "",  "harvest_soldier",    "",             "135004"},
    {kAffairs,   6,  "affairs_icon.png",  0,                 true},
    {kMarch,     2,  "march_icon.png"},
    {kResearch,  3,  "science_icon.png",  kInstitute,        true, research, "105660", "8", "harvest_soldier",    "",             "135003"},
    {7,          9,  "affairs_icon.png",  0,                 true},
    {kVehicles,  10, "force_icon.png",    kVehicleFactory,   true, waits,    "102117", "6", "harvest_cavalryman", "Pop_ClctVeh",  "135001"},
    {kGunners,   11, "force_icon.png",    kGunneryRange,     true, waits,    "102117", "6", "harvest_bowman",     "Pop_ClctShtr", "135001"},
    {kZombies,   12, "force_icon.png",    kZombiePens,       true, waits,    "102117", "6", "harvest_chariot",    "",             "135001"},
    {kForging,   13, "science_icon.png",  kArmory,           true, forging},
    {12,         0,  "science_icon.png",  kWorkshop},
    {kFlying,    15, "",                  0,                 true},
    {kGathering,           0, "march_icon.png"},
    {kExploring,           0, "march_icon.png"},
    {kCamping,             0, "march_icon.png"},
    {kRallying,            0, "jijie.png"},
    {kReinforcing,         0, "march_icon.png"},
    {kTerritoryBuilding,   0, "tile_pop_icon23.png"},
    {kTerritoryRepair,     0, "tile_pop_icon25.png"},
    {kTerritoryGuard,      0, "tile_pop_icon24.png"},
    {kTerritoryDemolition, 0, "territory_destroy.png"},
    {kTerritoryGathering,  0, "tile_pop_icon27.png"},
    {24,         0,  ""},
    {25,         0,  "tile_pop_icon29.png"},
    {kHiring,    0,  "",                  kHireCamp,         true, hiring},
    {kMaterials, 14, "",                  kWorkshop,         true, waits},
    {kRescuing,  0,  "",                  kRescueStation,    true, quiet},
    {kMissiles,  0,  "",                  kMissileSilo,      true, waits,    "",       "",  "daodanfashe"},
});
// clang-format on

constexpr QueueType generic{};  // a type that isn't listed is a queue like any other

constexpr const QueueType& of(int type) {
    for (auto& row : rows)
        if (row.type == type) return row;
    return generic;
}
constexpr int ofBuilding(int buildingType) {  // -1: it has no queue
    for (auto& row : rows)
        if (row.building && row.building == buildingType) return row.type;
    return -1;
}
constexpr int idBase(int type) { return of(type).rank * 1000 + (type + 1) * 100; }
constexpr bool trains(int type) { return type == kInfantry || (type >= kVehicles && type <= kZombies); }  // soldiers, not traps
constexpr bool isMarch(int type) { return type == kMarch || (type >= kGathering && type <= kTerritoryGathering); }
}
