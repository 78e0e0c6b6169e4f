#pragma once
// What client and server work out alike about donations and trade.
#include <algorithm>
#include <cmath>

namespace scienceRules {

constexpr int kUsualSecondsOfGold = 60;

// To donate again at once. `secondsOfGold`: what one gold clears.
inline int priceOfWaiting(int seconds, int secondsOfGold) {
    return std::max(1, seconds / (secondsOfGold > 0 ? secondsOfGold : kUsualSecondsOfGold));
}

}  // namespace scienceRules
