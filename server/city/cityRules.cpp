#include "server/city/city.h"
#include "server/handlers.h"

namespace server {

void addBuildingRules(Rules& rules);
void addDefenceRules(Rules& rules);

void addCityRules(Rules& rules) {
    addBuildingRules(rules);
    addDefenceRules(rules);
    rules.add(SampleRow{growCity});
}

}  // namespace server
