// Events that come with scripts of their own. The server only says when they run, and what can be traded.
#include "calendar.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

static void listScripted(const EventRun&, Player&, Dictionary& entry) { entry.set("exchange", "0"); }

static Dictionary* listTrades(Call& call) {
    const Id event = call.params.getString("ids");
    if (!runningEvent(event)) return refusal("170304");
    Array* trades = Array::create();
    for (auto& [id, entry] : *configGroup("scripted_trade")) {
        const Dictionary& record = *static_cast<Dictionary*>(entry);
        if (record.getString("event") != event) continue;
        trades->addObject(wireOf({{"id", std::string(id.view())},
                                  {"need", previewOf(parseRewards(record.getString("needs")))},
                                  {"reward", previewOf(parseRewards(record.getString("rewards")))}}));
    }
    return wireOf("exchange", trades);
}

void addScriptedEventRules(Rules& rules) {
    addTimedEvent({.id = "57100", .listed = listScripted});
    rules.add(HandlerRow{"act.exchange", listTrades});
}

}  // namespace server
