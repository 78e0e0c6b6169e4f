#include "marchStore.h"

namespace server {

void addMarchRules(Rules& rules) {
    for (auto add : {addMarchSteps, addMarchRequests, addWildRules, addRaidRules, addMissileRules, addNeighbourRaids}) add(rules);
}

}  // namespace server
