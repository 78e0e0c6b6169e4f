#pragma once
// The first soldier of each class; better ones follow him. Traps come after them.

namespace soldierIds {
constexpr int kInfantry = 107000, kVehicles = 107100, kGunners = 107200, kZombies = 107300;
constexpr int kFirstOfClasses[] = {kInfantry, kVehicles, kGunners, kZombies};
constexpr const char* kRecruit = "107000";  // the first of all, as records and requests name him
}
