#pragma once
// The course of a fight, as the rule hands it to the writer of the document.
#include "server/battle/fight.h"

namespace server::fighting {

enum Group { kInfantry, kVehicles, kGunners, kZombies, kTraps };
constexpr int kLastRound = 40;

// Who strikes: the groups, then the leader's hero, then each tower.
constexpr int kHero = kFightGroups, kFirstTower = kHero + 1;

using ByRound = std::array<long long, kLastRound + 1>;
struct Blows {                  // of one actor on one group
    int first = -1, last = -1;  // rounds; -1: it never struck
    ByRound kills{};
};

struct Course {  // of one side
    const Side* side = nullptr;
    const SideResult* result = nullptr;
    std::vector<std::array<Blows, kFightGroups>> blows;  // by actor and the enemy's group
    std::array<double, kLastRound + 1> luck{};
};

std::string writeDocument(const FightResult& result, const Course& attackers, const Course& defenders);

}  // namespace server::fighting
