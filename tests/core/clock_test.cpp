/*
 * Shifts the device's wall clock under the running game and checks that the game's time stamp
 * stays with the time it was set to.
 */
#include "records/GlobalData.h"
#include "tests/test.h"
#include <cmath>
#include <ctime>
#include <sys/syscall.h>
#include <unistd.h>

static std::time_t setForward = 0;

// The device's clock, which its owner may set.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    // Goes straight to the kernel, since calling the library's function by name would come back
    // here.
    const long result = syscall(SYS_clock_gettime, clock, time);
    if (clock == CLOCK_REALTIME) time->tv_sec += setForward;
    return int(result);
}

TEST_CASE("a device's clock that is put right in the midst of play moves no countdown") {
    constexpr int kNow = 1600000000;
    GlobalData& data = *GlobalData::shared();
    data.setWorldTime(kNow, 8);
    for (const std::time_t seconds : {3600, -86400}) {
        setForward = seconds;
        CHECK(std::abs(data.getTimeStamp() - kNow) <= 2);
    }
}
