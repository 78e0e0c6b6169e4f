#pragma once
// How long things take, for all benches.
//
//     fmt::print("the list opens in {:.2f} frames\n", framesOf([&] { openMailbox(), game.wait(kFrame); }));
#include "engine/base/clock.h"
#include <algorithm>
#include <array>
#include <functional>
#include <vector>

constexpr double kFrame = 0.025;  // seconds

// One of so many runs; the work may ask for its number.
template <class Work> double secondsOf(int times, Work work) {
    const double start = gameClock::processorTime();
    for (int i = 0; i < times; ++i) {
        if constexpr (std::is_invocable_v<Work, int>) work(i);
        else work();
    }
    return (gameClock::processorTime() - start) / times;
}
template <class Work> double secondsOf(Work work) { return secondsOf(1, work); }
template <class Work> double millisecondsOf(int times, Work work) { return secondsOf(times, work) * 1000; }
template <class Work> double millisecondsOf(Work work) { return secondsOf(work) * 1000; }
template <class Work> double framesOf(int times, Work work) { return secondsOf(times, work) / kFrame; }
template <class Work> double framesOf(Work work) { return secondsOf(work) / kFrame; }

struct Rounds {                  // seconds
    double first, median, slow;  // slow: one in ten takes longer
};
template <class Work> Rounds timeRounds(int count, Work work, const std::function<void()>& between = [] {}) {
    std::vector<double> times;
    for (int round = 0; round < count; ++round) {
        times.push_back(secondsOf(work));
        between();
    }
    const double first = times[0];
    std::ranges::sort(times);
    return {first, times[times.size() / 2], times[times.size() * 9 / 10]};
}

// The median milliseconds of each. They take turns, so that a busy minute of the machine hits all alike.
template <class... Works> std::array<double, sizeof...(Works)> compare(Works... works) {
    const std::function<void()> all[] = {works...};
    std::vector<double> times[sizeof...(works)];
    for (int turn = 0; turn < 7; ++turn)
        for (size_t i = 0; i < std::size(all); ++i)
            for (int run = 0; run < 9; ++run) times[i].push_back(millisecondsOf(all[i]));
    std::array<double, sizeof...(works)> medians;
    for (size_t i = 0; i < std::size(all); ++i) {
        std::ranges::sort(times[i]);
        medians[i] = times[i][times[i].size() / 2];
    }
    return medians;
}
