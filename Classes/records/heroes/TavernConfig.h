#pragma once
#include <string>

struct TavernConfig {
    int k4Price = 0, k5Price = 0;  // gold prices of the items k4 and k5
    std::string k3, k4, k5;
    int k2 = 0;
};
