#pragma once
// How long a march takes, what it carries and how stamina comes back: client and server work them out with the same functions.
#include "records/world/worldGrid.h"
#include <array>
#include <functional>

namespace marchRules {

using Effects = std::function<double(int number)>;  // of the lord who marches

struct Pace {
    std::array<double, 6> factors{};  // "world_marchtime"
    float speed = 0;                  // of the slowest soldier
    Effects effect;
};
// Milliseconds; 0 without a speed.
double pieceTime(const Pace& pace, double distance, WorldCityType target, MarchMethodType method, float factor = 1);
// From a city to an object of side `toSide`. The line is broken where it enters and leaves the centre, whose ground is slow.
std::vector<double> pieceTimes(const Pace& pace, int from, int to, int toSide, WorldCityType target, MarchMethodType method);

int mostMarches(const Effects& effect);
bool takesMarchSlot(MarchMethodType method);

struct Stamina {
    int points = -1;   // -1: not known yet
    double time = -1;  // milliseconds: when the running interval began
};
struct StaminaRule {
    int most = 0, step = 0, seconds = 0;  // "maxstamina", "monster_interval"
    double faster = 0;                    // effect 106
    int interval() const;                 // seconds; 0: nothing comes back
};
// One step for each whole interval. While it is full no interval runs.
Stamina refilled(Stamina stamina, const StaminaRule& rule, double now);

}  // namespace marchRules
