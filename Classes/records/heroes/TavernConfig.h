/*
 * Holds three texts and a number, which starts at zero.
 */
#pragma once
#include <string>

struct TavernConfig {
    std::string k3, k4, k5;
    int k2 = 0;
};
