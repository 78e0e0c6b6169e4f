#include "dailyRewards.h"

namespace server {

void addDailyRewardRules(Rules& rules) {
    addSignInRules(rules);
    addOnlineRewardRules(rules);
    addPushRewardRules(rules);
    addSevenDayRules(rules);
}

}  // namespace server
