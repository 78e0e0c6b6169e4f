#include "holidays.h"
#include "server/events/calendar.h"
#include "server/mail/mail.h"
#include "server/rewards.h"

namespace server {

// Whoever looks in while it runs gets what it shows, once.
static void treatFan(Player& lord, double now) {
    const EventRun* run = runningEvent(kFootball);
    if (!run || lord.state->getDouble("_football") == run->start) return;
    lord.state->setObject(number(run->start), "_football");
    const Dictionary& football = *configRecord(kFootball);
    sendMail(lord.uid,
             {.title = football.getString("name"),
              .contents = "football_parcel",
              .reward = mailRewardText(parseRewards(football.getString("rewards")))},
             now);
}

void addHolidayRules(Rules& rules) {
    addJesterRules(rules);
    addHolidayExchangeRules(rules);
    addSnowballRules(rules);
    addHalloweenRules(rules);
    addTimedEvent({.id = kFootball});
    rules.add(PresenceRow{.loggedIn = treatFan});
}

}  // namespace server
