#include "warStore.h"

namespace server {

void addAllianceWarRules(Rules& rules) {
    for (auto add : {addTerritoryRules, addRallyRules, addWarListRules}) add(rules);
}

}  // namespace server
