#include "server/handlers.h"
#include "spendAndGet.h"

namespace server {

void addFreshRechargeRules(Rules& rules);

void addEventRules(Rules& rules) {
    addFreshRechargeRules(rules);
    addSpendAndGetRules(rules);
}

}  // namespace server
