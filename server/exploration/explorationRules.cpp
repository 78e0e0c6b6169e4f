#include "exploration.h"
#include "prison.h"

namespace server {

void addExplorationRules(Rules& rules) {
    addMissionRules(rules);
    addPrisonRules(rules);
    addExpeditionRules(rules);
    addCityZombieRules(rules);
    addHordeAttackRules(rules);
}

}  // namespace server
