#include "states.h"
#include "trade.h"

namespace server {

void addItemRules(Rules& rules) {
    addStateRules(rules);
    addUseRules(rules);
    addShopRules(rules);
    addMerchantRules(rules);
    addPrayerRules(rules);
    addRedPacketRules(rules);
}

}  // namespace server
