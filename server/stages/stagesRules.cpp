// How this feature plugs in, and the Energy.
#include "energy.h"
#include "server/items/items.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

void addStageBattles(Rules& rules);
void addZones(Rules& rules);
void addCityDefence(Rules& rules);

constexpr int kMostEnergy = 120;
constexpr double kEnergyInterval = 300'000;  // milliseconds a point

struct Energy {
    int points;
    double since;  // milliseconds: when the next point began to grow
};

static Energy keptEnergy(Player& lord, double now) {
    const Dictionary* kept = lord.state->getDictionary("_energy");
    const double time = inMilliseconds(now);
    if (!kept) return {kMostEnergy, time};
    const int points = kept->getInt("points");
    const double since = kept->getDouble("since"), grown = std::max(0., std::floor((time - since) / kEnergyInterval));
    if (points + grown >= kMostEnergy) return {std::max(points, kMostEnergy), time};
    return {points + int(grown), since + grown * kEnergyInterval};
}

static void keepEnergy(Player& lord, const Energy& energy) {
    setAll(lord.section("_energy"), {{"points", energy.points}, {"since", energy.since}});
}

int energyOf(Player& lord, double now) { return keptEnergy(lord, now).points; }

void useEnergy(Player& lord, int points, double now) {
    const Energy energy = keptEnergy(lord, now);
    keepEnergy(lord, {std::max(0, energy.points - points), energy.since});
}

Dictionary* energyNews(Player& lord, double now) {
    const Energy energy = keptEnergy(lord, now);
    return wireOf({{"stageStrength", energy.points}, {"lastStageStrengthTime", energy.since}});
}

static const char* useEnergyItem(ItemUse& use) {
    const Energy energy = keptEnergy(use.player, use.call.now);
    keepEnergy(use.player, {int(std::min<long long>((long long)energy.points + use.amount(), INT_MAX)), energy.since});
    merged(&use.effects, energyNews(use.player, use.call.now));
    return nullptr;
}

static void fillEnergy(Player& lord, double now, Dictionary& init) {
    init.setObject(merged(merged(Dictionary::create(), init.getDictionary("world")), energyNews(lord, now)), "world");
}

static void tellEnergyRules(Player& lord, double) {
    tell(lord, "stageStrength.limit", wireOf("strengthLimt", kMostEnergy));
    tell(lord, "plantscience.reinstateTime", wireOf("reinstateTime", kEnergyInterval));
}

static const char* orderEnergy(Order& order) {
    keepEnergy(order.player, {std::max(0, order.number(0)), inMilliseconds(order.now)});
    return nullptr;
}

void addStageRules(Rules& rules) {
    addItemKind({3, 15, useEnergyItem});
    rules.add(InitRow{fillEnergy});
    rules.add(PresenceRow{tellEnergyRules});
    rules.add(WordRow{"energy", "N: sets the Energy, which the next login tells", orderEnergy});
    addStageBattles(rules);
    addZones(rules);
    addCityDefence(rules);
}

}  // namespace server
