#include "marchStore.h"

namespace server {

void addMarchRules(Rules& rules) {
    for (auto add : {addMarchSteps,
                     addMarchRequests,
                     addMapRequests,
                     addWildRules,
                     addRaidRules,
                     addThroneRules,
                     addMoveRules,
                     addMissileRules,
                     addWorldSamples,
                     addNeighbourRaids})
        add(rules);
}

}  // namespace server
