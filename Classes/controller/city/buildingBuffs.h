#pragma once
#include <string>

// A line of the bonuses that a building gives with its hero.
struct buildBuffDate {
    std::string name;  // text key
    float value = 0;
    bool isIncrease = false;  // shown with "+", else with "-"
    bool isPercent = false;
    int order = 0;
};
