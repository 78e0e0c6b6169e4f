/*
 * Works out what training, building traps and healing cost. The costTo functions take the cost of
 * one unit and return it changed by bonuses, which they ask for by number through effect; amounts
 * stay fractional there. UnitBill then multiplies by the number of units and drops the fractions.
 */
#include "UnitCost.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include <algorithm>
#include <climits>
#include <cmath>

const Trainer* trainerOfBuilding(int buildingType) { return firstWith(trainers, buildingType, &Trainer::building); }

const Trainer* trainerOfClass(int soldierClass) {
    return soldierClass == 0 ? nullptr : firstWith(trainers, soldierClass, &Trainer::soldierClass);
}

UnitCost UnitCost::rounded() const {
    UnitCost cost = *this;
    for (double& amount : cost.resources) amount = std::round(amount * 1e3) / 1e3;
    cost.seconds = std::round(seconds * 1e6) / 1e6;
    return cost;
}

constexpr double kRoundingSlack = 1e-5;

// The cast cuts off fractions, and the slack saves products that fall just short of a whole
// number: 100 * 0.29 comes out as 28.999..., and this gives 29.
long long amountFor(int count, double each) { return (long long)(count * each + kRoundingSlack); }

void UnitBill::add(const UnitCost& each, int count) {
    // Each call cuts off its own fractions: 3 units at 1.5 add 4, but three calls for one unit add
    // 3. Time keeps its fractions until seconds().
    for (size_t i = 0; i < resources.size(); ++i) resources[i] += amountFor(count, each.resources[i]);
    time += count * each.seconds;
}

int UnitBill::seconds() const { return int(std::min(time + kRoundingSlack, double(INT_MAX))); }

// Used as a divisor: the floor of 0.1 keeps it above zero, so a negative bonus makes things at
// most ten times slower.
static double raisedBy(double percent) { return std::max(0.1, 1 + percent / 100); }
static double loweredBy(double percent) { return std::max(0., 1 - percent / 100); }

UnitCost withCheaperTraining(UnitCost cost, bool isLed, const EffectOf& effect) {
    if (!isLed) return cost;
    constexpr int kCheaperTraining = 167;
    const double share = std::max(0.2, loweredBy(effect(kCheaperTraining)));
    for (double& amount : cost.resources) amount *= share;
    return cost;
}

UnitCost costToTrain(UnitCost cost, int arm, int speed, bool isLed, const EffectOf& effect) {
    constexpr int kCampTraining = 660, kInfantryTraining = 113;
    // Two arms share an effect: 1 and 2 ask for 113, 3 and 4 for 114, up to 7 and 8 for 116.
    const double ofClass = arm >= 1 && arm <= 8 ? effect(kInfantryTraining + (arm - 1) / 2) : 0;
    // Bonuses within one raisedBy add up, the two factors multiply: with 100 percent in the first
    // and 20 in the second, 3600 seconds become 3600 / 2 / 1.2 = 1500.
    cost.seconds /= raisedBy(ofClass + speed + effect(kCampTraining)) * raisedBy(effect(effectIds::kTraining));
    return withCheaperTraining(cost, isLed, effect);
}

UnitCost costToBuild(UnitCost cost, int speed, const EffectOf& effect) {
    constexpr int kTrapMaking = 67;
    cost.seconds /= raisedBy(speed) * raisedBy(effect(kTrapMaking));
    return cost;
}

// Some effects come in pairs: one for the tiers up to 7, the next number for 8 and 9.
static double effectOfTier(int first, int tier, const EffectOf& effect) {
    return tier <= 7 ? effect(first) : tier <= 9 ? effect(first + 1) : 0;
}

double healingFactor(int tier, const EffectOf& effect) {
    constexpr int kCheaperTier = 209;
    double factor = loweredBy(effectOfTier(kCheaperTier, tier, effect));
    // Reductions multiply rather than add: two of 50 percent leave a quarter.
    for (int cheaper : {int(effectIds::kCheaperHealing), 212, 213, 214, 215}) factor *= loweredBy(effect(cheaper));
    return factor;
}

UnitCost costToHeal(UnitCost cost, const HealingShares& shares, const EffectOf& effect) {
    constexpr int kFasterHealing = 121, kFasterTier = 206;
    cost.seconds *= shares.time / 1000. / raisedBy(effect(kFasterHealing) + effectOfTier(kFasterTier, shares.tier, effect));
    const double share = shares.resources / 100. * healingFactor(shares.tier, effect);
    for (double& amount : cost.resources) amount *= share;
    return cost;
}

int hospitalBeds(int ofBuildings, const EffectOf& effect) {
    constexpr int kBeds = 73, kBedsPercent = 57, kMoreBedsPercent = 29;
    // Fractions are cut after each step: 100 beds plus 20, at 10 percent more, make 132, and a
    // further 5 percent make 138, not 138.6.
    const int beds = int(amountFor(int(ofBuildings + effect(kBeds)), 1 + effect(kBedsPercent) / 100));
    return int(amountFor(beds, 1 + effect(kMoreBedsPercent) / 100));
}

int widenedMarch(double size, double percent) { return int(size * (1 + percent / 100) + 1e-3); }
