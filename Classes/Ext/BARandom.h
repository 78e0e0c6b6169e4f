#pragma once
// Random numbers that follow from their seed, the same on every device.
#include <cstdint>

class BARandom final {
public:
    BARandom();  // seeded with the clock
    explicit BARandom(long seed) { init(seed); }
    int nextInt();                  // 0 to 2147483646
    int nextInt(int max);           // below |max|
    int nextInt(int min, int max);  // in either order; the greater one never comes
    double nextDouble();            // 0 <= x < 1
    void init(long seed);

    // --- for features to come; nobody uses these yet
    bool getProbability(int chance, int range);

private:
    int m_next = 0, m_lagged = 0;
    int32_t m_seeds[56] = {};  // 1 to 55 are used
};
