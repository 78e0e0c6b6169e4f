#include "server/handlers.h"

namespace server {

void addFreshRechargeRules(Rules& rules);

void addEventRules(Rules& rules) { addFreshRechargeRules(rules); }

}  // namespace server
