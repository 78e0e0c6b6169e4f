/*
 * Computes gold prices from curves that the caller supplies; absent curve values lead to the
 * highest price rather than to a free one.
 */
#include "prices.h"
#include <algorithm>
#include <cmath>
#include <cstdint>

// A missing value must not make a thing free.
static int whole(double gold) { return std::isfinite(gold) && gold < INT32_MAX ? std::max(1, int(gold)) : INT32_MAX; }

int prices::ofTime(const Curves& curves, int seconds) {
    if (seconds <= 0) return 0;
    return whole(seconds / (curves("cd_gold", 1) * std::pow(seconds / 3600., curves("cd_gold", 2) / 100.)));
}

int prices::ofResource(const Curves& curves, int type, int amount) {
    constexpr int factors[] = {2, 4, 3, 1};  // their places, by resource type
    if (amount <= 0 || type < 0 || type > 3) return 0;
    int step = 0;
    while (step < 4 && amount > curves("resource_cost", step + 1)) ++step;
    // Each tier has three values: step 2 reads entries 7 to 9 of resource_num1. Step 4, beyond all
    // limits, reads 1 to 3 of resource_num2.
    const auto part = [&](int number) { return double(curves(step < 4 ? "resource_num1" : "resource_num2", step % 4 * 3 + number)); };
    const double factor = curves("resource_num3", factors[type]);
    return whole(part(1) * std::pow(amount * factor, part(2)) + part(3));
}
