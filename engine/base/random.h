#pragma once
// The one random source of game and engine, on the main thread. Tests seed it.
#include <random>

inline std::mt19937& randomSource() {
    static std::mt19937 source{std::random_device{}()};
    return source;
}
inline float random01() { return float(randomSource()() >> 8) / (1 << 24); }  // 0 <= x < 1
inline float random11() { return random01() * 2 - 1; }
inline int randomInt(int least, int most) { return most <= least ? least : least + int(randomSource()() % (uint32_t(most - least) + 1)); }
