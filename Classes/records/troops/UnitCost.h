#pragma once
// What units cost, and where they are made. Client and server must name the same figures, so both work them out here. Where the server has
// sent its table of costs, the client shows that. What depends on the hour is applied outside.
#include "records/queue/queueTypes.h"
#include <array>
#include <functional>
#include <string_view>

enum SOILDERTYPE { kInfantryClass = 1, kGunnerClass = 2, kVehicleClass = 3, kZombieClass = 4 };

// Mind the two numberings: `arm` counts vehicles before gunners, the refit's class gunners before vehicles.
struct Trainer {
    int building, queue, costTable;
    int arm;           // "arm_1"
    int soldierClass;  // a SOILDERTYPE; 0: traps have none
    const char *nameKey, *classKey;
};
// clang-format off
constexpr Trainer trainers[] = {
    {buildingTypes::kInfantryBarracks, queueTypes::kInfantry, 1, 1, kInfantryClass, "102020", "103504"},
    {buildingTypes::kVehicleFactory,   queueTypes::kVehicles, 2, 2, kVehicleClass,  "102021", "109111"},
    {buildingTypes::kGunneryRange,     queueTypes::kGunners,  3, 3, kGunnerClass,   "102022", "109110"},
    {buildingTypes::kZombiePens,       queueTypes::kZombies,  4, 4, kZombieClass,   "102600", "109112"},
    {buildingTypes::kTrapWorks,        queueTypes::kTraps,    5, 0, 0,              "",       ""},
};
// clang-format on
const Trainer* trainerOfBuilding(int buildingType);  // null: none
const Trainer* trainerOfClass(int soldierClass);

namespace costTables {  // the types of "user.armys", beside the trainers'
constexpr int kTraps = 5, kHealing = 6, kSpecialTotals = 7, kHiring = 8;
}

struct UnitCost {                       // of one
    std::array<double, 4> resources{};  // wood, stone, iron, food
    double seconds = 0;
    UnitCost rounded() const;  // to as many digits as survive the way to a client
    bool operator==(const UnitCost&) const = default;
};

long long amountFor(int count, double each);  // whole; 2.4 times 100 is 240, not 239

struct UnitBill {
    UnitBill() = default;
    UnitBill(const UnitCost& each, int count) { add(each, count); }
    void add(const UnitCost& each, int count);
    int seconds() const;

    std::array<long long, 4> resources{};
    double time = 0;
};

using EffectOf = std::function<double(int number)>;

struct HealingShares {
    int resources, time;  // per cent, and thousandths, of what training takes
    int tier;
};
// `speed`: per cent, of the camps or the trap works. `arm`: 1 to 8, two for each kind of soldier.
// `isLed`: the hero in play is neither captured nor dead. Without him training isn't cheaper.
UnitCost costToTrain(UnitCost plain, int arm, int speed, bool isLed, const EffectOf& effect);
UnitCost withCheaperTraining(UnitCost cost, bool isLed, const EffectOf& effect);  // also for those who are hired at once
UnitCost costToBuild(UnitCost plain, int speed, const EffectOf& effect);
UnitCost costToHeal(UnitCost plain, const HealingShares& shares, const EffectOf& effect);
double healingFactor(int tier, const EffectOf& effect);  // what the effects leave of a healing's resources

int hospitalBeds(int ofBuildings, const EffectOf& effect);
int widenedMarch(double size, double percent);
