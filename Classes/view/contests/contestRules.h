#pragma once
// Figures of the contests' pages that need no window.
#include "records/events/ActivityInfo.h"
#include <array>

constexpr int kCratesOfTier = 3;

// How much of the bar shows: a third for each crate of the tier, and from the last reached one on its part of the way to the next.
float crateShare(const ActivityInfo& stage, int tier = 0);
// In the contest of States, sciences open a second and a third tier of crates for who is past the first.
int crateTier(const ActivityInfo& stage, int sciences);

// The staged contest's bar, in whole per cent: its first third ends at 30.
int stageShare(long long score, const std::array<long long, 3>& targets);

struct TugBar {
    float first, second;  // their parts of the bar
};
TugBar tugBar(long long first, long long second);
