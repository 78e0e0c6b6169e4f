#include "dailyReset.h"
#include "days.h"
#include "records/data.h"

double nextDailyReset() { return nextDailyReset(data().getTimeStamp()); }
double nextDailyReset(double after) {
    const double known = data().tomorrowTime;
    return known > after ? known : known + nextDay(after - known);
}
