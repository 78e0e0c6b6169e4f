#include "vip.h"

namespace server {

void addStoreRules(Rules& rules) {
    addVipRules(rules);
    addVipStoreRules(rules);
}

}  // namespace server
