#include "allianceevents.h"

namespace server {

void addAllianceEventRules(Rules& rules) {
    addSiegeRules(rules);
    addBossRules(rules);
    addGroupPurchaseRules(rules);
    addLaunchCentreRules(rules);
}

}  // namespace server
