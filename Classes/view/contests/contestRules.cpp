#include "contestRules.h"
#include <algorithm>

float crateShare(const ActivityInfo& stage, int tier) {
    constexpr double kThird = 0.33333;
    double share = 0, last = 0;
    for (size_t place = 0; place < kCratesOfTier; ++place) {
        const size_t index = tier * kCratesOfTier + place;
        if (index >= stage.targets.size()) break;
        const double target = stage.targets[index];
        if (target > stage.userScore) {
            if (target > last && stage.userScore >= last) share += (stage.userScore - last) * kThird / (target - last);
            break;
        }
        share = place + 1 == kCratesOfTier ? 1 : (place + 1) * kThird;
        last = target;
    }
    return float(std::clamp(share, 0., 1.));
}

int crateTier(const ActivityInfo& stage, int sciences) {
    const int tiers = std::max(1, int((stage.targets.size() + kCratesOfTier - 1) / kCratesOfTier));
    const auto isPast = [&](int tier, bool reached) {  // its last crate
        const size_t last = tier * kCratesOfTier + 2;
        return last < stage.targets.size() && (reached ? stage.userScore >= stage.targets[last] : stage.userScore > stage.targets[last]);
    };
    const int tier = sciences < 1 || !isPast(0, false) ? 0 : sciences < 2 || !isPast(1, true) ? 1 : 2;
    return std::min(tier, tiers - 1);
}

int stageShare(long long score, const std::array<long long, 3>& targets) {
    constexpr float starts[] = {0, 0.33f, 0.66f}, lengths[] = {0.3f, 0.33f, 0.33f};
    const int part = score <= targets[0] ? 0 : score <= targets[1] ? 1 : 2;
    const long long from = part ? targets[part - 1] : 0, way = targets[part] - from;
    const float share = way > 0 ? float(double(score - from) / double(way)) : score > 0 ? 1.f : 0.f;
    return int(std::clamp(starts[part] + lengths[part] * share, 0.f, 1.f) * 100);
}

TugBar tugBar(long long first, long long second) {
    constexpr float kLeast = 0.1f;
    if (first == second) return {0.5f, 0.5f};
    if (first <= 0 || second <= 0) return first > second ? TugBar{1 - kLeast, kLeast} : TugBar{kLeast, 1 - kLeast};
    const float share = float(double(first) / (double(first) + double(second)));
    return {share, 1 - share};
}
