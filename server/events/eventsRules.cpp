#include "calendar.h"
#include "spendAndGet.h"

namespace server {

void addScientistRules(Rules& rules);
void addScriptedEventRules(Rules& rules);

void addEventRules(Rules& rules) {
    addCalendarRules(rules);
    addScientistRules(rules);
    addScriptedEventRules(rules);
    addSpendAndGetRules(rules);
}

}  // namespace server
