#include "dailyReset.h"
#include "records/data.h"
#include <cmath>

double nextDailyReset() {
    constexpr double kDay = 86400;
    const double known = data().tomorrowTime, now = data().getTimeStamp();
    return known > now ? known : known + (std::floor((now - known) / kDay) + 1) * kDay;
}
