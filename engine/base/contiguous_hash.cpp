#include "contiguous_hash.h"
#include <algorithm>
#include <iterator>

static constexpr uint32_t prime_array[] = {
    7,       11,      17,      23,      29,      37,      47,      59,      71,      89,      107,     131,    163,    197,    239,
    293,     353,     431,     521,     631,     761,     919,     1103,    1327,    1597,    1931,    2333,   2801,   3371,   4049,
    4861,    5839,    7013,    8419,    10103,   12143,   14591,   17519,   21023,   25229,   30293,   36353,  43627,  52361,  62851,
    75431,   90523,   108631,  130363,  156437,  187751,  225307,  270371,  324449,  389357,  467237,  560689, 672827, 807403, 968897,
    1162687, 1395263, 1674319, 2009191, 2411033, 2893249, 3471899, 4166287, 4999559, 5999471, 7199369,
};

static bool isPrime(uint32_t odd) {
    for (uint32_t divisor = 3; uint64_t(divisor) * divisor <= odd; divisor += 2)
        if (odd % divisor == 0) return false;
    return true;
}

uint32_t get_prime_(uint32_t n) {
    if (n <= prime_array[0]) return prime_array[0];  // most maps are that small
    const uint32_t* entry = std::lower_bound(std::begin(prime_array), std::end(prime_array), n);
    if (entry != std::end(prime_array)) return *entry;
    for (uint32_t candidate = n | 1; candidate != 0xFFFFFFFF; candidate += 2)
        if (isPrime(candidate) && (candidate - 1) % 101 != 0) return candidate;
    return n;
}
