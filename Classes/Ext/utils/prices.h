#pragma once
// Gold for time and for resources. The curves stand in the login switches, and client and server must name the same price.
#include <functional>

namespace prices {

using Curves = std::function<float(const char* curve, int step)>;  // "cd_gold", 2: its "k2"; 0 when absent

int ofTime(const Curves& curves, int seconds);
int ofResource(const Curves& curves, int type, int amount);  // 0 wood, 1 stone, 2 iron, 3 food

}
