/*
 * Spreads one seed over a table of 55 numbers and makes each further number by subtracting the one
 * that lies 21 places ahead. Fractions, ranges and chances are all derived from nextInt(), so each
 * draw moves the sequence on by one step.
 */
#include "BARandom.h"
#include "engine/base/clock.h"
#include <climits>
#include <cstdlib>

// Knuth's subtractive method; differences wrap around in 32 bits.
static int32_t minus(int32_t a, int32_t b) {
    int32_t difference = int32_t(uint32_t(a) - uint32_t(b));
    return difference < 0 ? int32_t(uint32_t(difference) + INT_MAX) : difference;
}

BARandom::BARandom() { init(long(gameClock::wall())); }

void BARandom::init(long seed) {
    int32_t last = int32_t(161803398u - uint32_t(std::labs(seed))), next = 1;
    m_seeds[55] = last;
    for (int i = 1; i < 55; ++i) {
        // 21 and 55 share no divisor, so i from 1 to 54 reaches each place once.
        int place = 21 * i % 55;
        m_seeds[place] = next;
        next = minus(last, next);
        last = m_seeds[place];
    }
    for (int round = 0; round < 4; ++round)
        for (int i = 1; i < 56; ++i) m_seeds[i] = minus(m_seeds[i], m_seeds[1 + (i + 30) % 55]);
    m_next = 0;
    m_lagged = 21;
}

int BARandom::nextInt() {
    if (++m_next > 55) m_next = 1;
    if (++m_lagged > 55) m_lagged = 1;
    return m_seeds[m_next] = minus(m_seeds[m_next], m_seeds[m_lagged]);
}

double BARandom::nextDouble() { return nextInt() * (1.0 / INT_MAX); }
int BARandom::nextInt(int max) { return int(nextDouble() * std::abs(double(max))); }

int BARandom::nextInt(int min, int max) {
    if (min > max) return nextInt(max, min);
    // The span is taken as double because it may not fit an int: -2000000000 to 2000000000 spans
    // 4000000000.
    return int(min + static_cast<long long>(nextDouble() * (double(max) - min)));
}

bool BARandom::getProbability(int chance, int range) { return chance >= nextInt(0, range); }
