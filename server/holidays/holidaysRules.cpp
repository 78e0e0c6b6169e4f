#include "holidays.h"
#include "server/events/calendar.h"

namespace server {

void addHolidayRules(Rules& rules) {
    addJesterRules(rules);
    addHolidayExchangeRules(rules);
    addSnowballRules(rules);
    addHalloweenRules(rules);
    addTimedEvent({.id = kFootball});  // it only tells what it brings
}

}  // namespace server
