#pragma once
// What the next level of a science takes, and what of it the player lacks. Nothing here changes the game; the popup draws it.
#include "view/upgrade/UpgradeNeeds.h"

struct ScienceItemInfo;

struct ScienceNeeds {
    std::vector<Need> rows;        // from the lowest up
    std::array<int, 4> missing{};  // wood, stone, iron, food
    int seconds = 0, missingGold = 0, instantGold = 0;
    float scientistShare = 0;  // per cent of the time that the mad scientist saves
    bool isAllowed = true;     // nothing is lacking that gold can't buy; queues don't count
};

ScienceNeeds needsOf(const ScienceItemInfo& science);
