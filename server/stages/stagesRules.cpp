// Energy, which the stages cost: it comes back by itself up to its limit, and items may take it beyond.
#include "server/items/items.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr int kMostEnergy = 120;
constexpr double kEnergyInterval = 300'000;  // milliseconds a point

struct Energy {
    int points;
    double since;  // milliseconds: when the next point began to grow
};

static Energy energyOf(Player& lord, double now) {
    const Dictionary* kept = lord.state->getDictionary("_energy");
    const double time = inMilliseconds(now);
    if (!kept) return {kMostEnergy, time};
    const int points = kept->getInt("points");
    const double since = kept->getDouble("since"), grown = std::max(0., std::floor((time - since) / kEnergyInterval));
    if (points + grown >= kMostEnergy) return {std::max(points, kMostEnergy), time};
    return {points + int(grown), since + grown * kEnergyInterval};
}

static void keepEnergy(Player& lord, const Energy& energy) {
    setAll(lord.section("_energy"), "points", energy.points, "since", energy.since);
}

static Dictionary* energyNews(Player& lord, double now) {
    const Energy energy = energyOf(lord, now);
    return wireOf("stageStrength", energy.points, "lastStageStrengthTime", energy.since);
}

static const char* useEnergyItem(ItemUse& use) {
    const Energy energy = energyOf(use.player, use.call.now);
    keepEnergy(use.player, {int(std::min<long long>((long long)energy.points + use.amount(), INT_MAX)), energy.since});
    merged(&use.effects, energyNews(use.player, use.call.now));
    return nullptr;
}

static void fillEnergy(Player& lord, double now, Dictionary& init) {
    init.setObject(merged(merged(Dictionary::create(), init.getDictionary("world")), energyNews(lord, now)), "world");
}

static const char* orderEnergy(Order& order) {
    keepEnergy(order.player, {std::max(0, order.number(0)), inMilliseconds(order.now)});
    return nullptr;
}

void addStageRules(Rules& rules) {
    addItemKind({3, 15, useEnergyItem});
    rules.add(InitRow{fillEnergy});
    rules.add(WordRow{"energy", "N: sets the Energy, which the next login tells", orderEnergy});
}

}  // namespace server
