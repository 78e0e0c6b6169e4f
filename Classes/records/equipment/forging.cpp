#include "forging.h"
#include "engine/base/find.h"
#include <algorithm>
#include <numeric>

std::array<int, forging::kQualities> forging::chances(const std::vector<int>& materialQualities, const std::vector<float>& decline) {
    std::array<int, kQualities + 1> count{};
    int lowest = kQualities, highest = 1, all = 0;
    for (int quality : materialQualities) {
        if (quality < 1 || quality > kQualities) continue;
        ++count[quality];
        ++all;
        lowest = std::min(lowest, quality);
        highest = std::max(highest, quality);
    }
    std::array<int, kQualities> result{};
    if (!all) {
        result[0] = 1000;
        return result;
    }
    const size_t steps = std::min<size_t>(decline.size(), 5);
    // What the materials below add to a quality.
    const auto lift = [&](int quality) {
        const size_t terms = steps - std::min(steps, size_t(quality - 1));
        return quality > 5 ? 0 : std::accumulate(decline.begin(), decline.begin() + terms, 0.f);
    };
    std::array<float, kQualities + 1> weight{};
    float total = 0;
    for (int quality = lowest, below = 0; quality <= highest; ++quality) {
        below += count[quality];
        weight[quality] = count[quality] + (quality == highest ? 0 : below * lift(quality));
        total += weight[quality];
    }
    int given = 0;
    for (int quality = lowest; quality < highest; ++quality) {
        const int hundredths = int(double(weight[quality]) * 10000 / total);
        result[quality - 1] = hundredths / 10 + (hundredths % 10 > 4);
        given += result[quality - 1];
    }
    result[highest - 1] = 1000 - given;
    return result;
}

int forging::seconds(int usual, int armoryPercent) { return int((long long)usual * (100 - std::clamp(armoryPercent, 0, 100)) / 100); }

float forging::setBonus(const std::map<int, float>& byQuality, int needed, const std::map<int, int>& wornByQuality) {
    int worn = 0;
    for (auto row = byQuality.rbegin(); needed > 0 && row != byQuality.rend(); ++row) {
        worn += valueIn(wornByQuality, row->first);
        if (worn >= needed) return row->second;
    }
    return 0;
}
