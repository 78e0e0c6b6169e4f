#pragma once
// What a level of a science costs and takes, for the client and the server alike. `effect` answers the player's value of an effect.
#include <algorithm>

namespace researchRules {
constexpr int kSpeed = 69, kAllCosts = 189;
constexpr int kCosts[] = {185, 188, 187, 186};  // by resource; they lower a price when they are negative

template <class Effect> int amount(int resource, int plain, Effect effect) {
    const float general = float(plain) * (1 + float(effect(kAllCosts)) / 100);
    const double own = resource >= 0 && resource < 4 ? effect(kCosts[resource]) : 0;
    return int(std::clamp(general * (1 + own / 100), 0., 2e9));
}

template <class Effect> double seconds(int plain, Effect effect) { return plain / std::max(0.01, 1 + double(effect(kSpeed)) / 100); }
}
