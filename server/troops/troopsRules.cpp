#include "server/handlers.h"

namespace server {

void addArmyRules(Rules& rules);
void addDemoBattleRules(Rules& rules);
void addFormationRules(Rules& rules);
void addHireRules(Rules& rules);
void addHospitalRules(Rules& rules);
void addRefitRules(Rules& rules);
void addRescueRules(Rules& rules);
void addTrainingRules(Rules& rules);

void addTroopRules(Rules& rules) {
    addArmyRules(rules);
    addDemoBattleRules(rules);
    addFormationRules(rules);
    addHireRules(rules);
    addHospitalRules(rules);
    addRefitRules(rules);
    addRescueRules(rules);
    addTrainingRules(rules);
}

}  // namespace server
