#include "monthCardOffer.h"
#include "Ext/shorthands.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/formatUtils.h"
#include "records/data.h"

bool showMonthCard() {
    constexpr const char *kDayMark = "recharge.actv.tomorrow.time.mark", *kLoads = "day_load_count";
    static bool isGranted = false;  // also when the game loads anew, on a day that is new no more
    if (!data().monthlyCardSwitch) return false;
    const bool isOdd = player().serverId & 1;
    if (isOdd && isGranted) return true;
    const std::string today = CC_ITOA(nextDailyReset());
    if (settings().getStringForKey(kDayMark) != today) {
        settings().setStringForKey(kDayMark, today);
        if (isOdd) isGranted = true;
        else settings().setIntegerForKey(kLoads, 1);
        settings().flush();
    }
    return isOdd ? isGranted : settings().getIntegerForKey(kLoads) == 2;
}
