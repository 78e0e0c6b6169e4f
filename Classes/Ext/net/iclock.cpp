/*
 * Reads the time since boot and scales it to milliseconds. The 32-bit form wraps after about 49.7
 * days, so compare its times by difference.
 */
#include "iclock.h"

#include <ctime>

void itimeofday(long* seconds, long* microseconds) {
    timespec now;
    clock_gettime(CLOCK_BOOTTIME, &now);
    if (seconds) *seconds = now.tv_sec;
    if (microseconds) *microseconds = now.tv_nsec / 1000;
}

int64_t iclock64() {
    long seconds, microseconds;
    itimeofday(&seconds, &microseconds);
    return int64_t(seconds) * 1000 + microseconds / 1000;
}

uint32_t iclock() { return uint32_t(iclock64()); }
