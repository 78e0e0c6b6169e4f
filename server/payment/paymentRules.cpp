#include "payment.h"

namespace server {

void addPaymentRules(Rules& rules) {
    addPackageRules(rules);
    addBillingRules(rules);
    addMonthCardRules(rules);
    addFreshRechargeRules(rules);
}

}  // namespace server
