#include "server/city/city.h"
#include "server/deeds.h"
#include "server/items/items.h"
#include "server/stock.h"
#include "wardrobe.h"

namespace server {

// What the window of a new headquarters level shows with a count is given when that level is finished.
static void giveLevelThings(Player& lord, const Deed& deed) {
    if (deed.kind != Deed::built || deed.id != kHeadquarters) return;
    for (auto& [id, entry] : *configGroup("unlock")) {
        const auto& record = *static_cast<Dictionary*>(entry);
        if (record.getInt("level") != deed.level || record.getInt("num") <= 0) continue;
        addItem(lord, record.getInt("itemid"), record.getInt("num"));
        tellItem(lord, record.getInt("itemid"));
    }
}

void addCityViewRules(Rules& rules) {
    rules.add(DeedRow{giveLevelThings});
    addWardrobeRules(rules);
}

}  // namespace server
