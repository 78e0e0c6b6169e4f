#include "monthCardOffer.h"
#include "Ext/shorthands.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/formatUtils.h"
#include "records/data.h"

bool showMonthCard() {
    constexpr const char *kDayMark = "recharge.actv.tomorrow.time.mark", *kLoads = "day_load_count";
    static bool isGranted = false;  // also when the game loads anew, on a day that is new no more
    if (!data().monthlyCardSwitch) return false;
    const std::string today = CC_ITOA(nextDailyReset());
    const bool isNewDay = settings().getStringForKey(kDayMark) != today, isOdd = player().serverId & 1;
    if (isNewDay) {
        settings().setStringForKey(kDayMark, today);
        if (!isOdd) settings().setIntegerForKey(kLoads, 1);
        settings().flush();
    }
    return isOdd ? isGranted |= isNewDay : settings().getIntegerForKey(kLoads) == 2;
}
