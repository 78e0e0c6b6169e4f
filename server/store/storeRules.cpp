#include "server/items/items.h"
#include "server/stock.h"
#include "vip.h"

namespace server {

// Items with "keeps" go bad, all of a kind together, that long after the last has come.
static double vanishTimeOf(const Dictionary& held) { return held.getInt("count") > 0 ? held.getDouble("vanishTime") / 1000 : 0; }

static void dropSpoiledItems(Player& lord, double now, std::vector<Message>&) {
    for (Dictionary* held : rows(lord.list("items")))
        if (const double end = vanishTimeOf(*held); end > 0 && end <= now) {
            held->set("count", 0);
            tellItem(lord, held->getInt("itemId"));
        }
}

static double nextSpoiling(Player& lord) {
    double first = 0;
    for (const Dictionary* held : rows(lord.list("items")))
        if (const double end = vanishTimeOf(*held); end > 0 && (first == 0 || end < first)) first = end;
    return first;
}

void addStoreWebRules(Rules& rules);

void addStoreRules(Rules& rules) {
    addStoreWebRules(rules);
    addVipRules(rules);
    addVipStoreRules(rules);
    rules.add(SettleRow{dropSpoiledItems, nextSpoiling});
}

}  // namespace server
