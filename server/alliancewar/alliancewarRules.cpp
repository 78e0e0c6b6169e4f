#include "warStore.h"

namespace server {

void addAllianceWarRules(Rules& rules) {
    for (auto add : {addTerritoryRules, addRallyRules, addWarListRules, addPartingRules}) add(rules);
}

}  // namespace server
