#pragma once
// What client and server work out alike about goods for an ally.
#include <algorithm>
#include <cmath>

namespace tradeRules {

// The market's level says "para1", the load, and "para2", the tax.
inline int taxPercent(double ofMarket, double less) { return std::clamp(int(ofMarket - less), 0, 100); }
inline int loadLimit(double ofMarket, double more) { return int(ofMarket + more); }
inline long long received(long long amount, int taxPercent) { return std::llround(double(amount) * (100 - taxPercent) / 100); }

}  // namespace tradeRules
