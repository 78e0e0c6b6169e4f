// How the world's rules plug in, and a word of the driver for what the map shows.
#include "engine/base/convert.h"
#include "server/handlers.h"
#include "server/marches/marchStore.h"

namespace server {
namespace {

// Half of his soldiers, or as many as may march, are there at once.
const char* stationTroops(Order& order) {
    const Place city = cityOf(order.player);
    const bool explores = order.word(0) == "ruin";
    const Place place{city.kingdom, nearestFree(city, explores ? 2 : 1, 3)};
    if (!city.index || !place.index) return "there is no room beside the city";
    if (explores) putSite(makeRuin(place));
    else if (order.word(0) == "field") putSite(makeField(place, Reward::kFood, 1));
    else if (order.word(0) != "camp") return "there is no such kind";

    Troops troops = soldiersAtHome(order.player);
    const long long all = std::max(1LL, sizeOf(troops)), wanted = std::min<long long>(all / 2, largestMarch(order.player));
    for (auto& [unit, count] : troops) count = int(count * wanted / all);
    std::erase_if(troops, [](auto& entry) { return entry.second <= 0; });
    Id uuid;
    depart(order.player, *wireOf({{"point", place.index}, {"soldiers", toWire(troops)}, {"ept", explores ? 2 : -1}}), &uuid);
    if (uuid.empty()) return "the march was refused";
    hasten(editMarch(uuid), 1e9);
    order.answer = fmt::format("{} {}", place.tile().x, place.tile().y);
    return nullptr;
}

constexpr WordRow mapWords[] = {{"station", "field|ruin|camp: troops of the player are at one beside the city", stationTroops}};

}

void addWorldRules(Rules& rules) {
    for (auto add : {addMapRequests, addThroneRules, addMoveRules, addWorldSamples}) add(rules);
    rules.add(mapWords);
}

}  // namespace server
