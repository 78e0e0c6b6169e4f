// Who is where: the counts, marches, losses, and what the soldiers eat.
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/heroes/heroes.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "units.h"
#include <cmath>

namespace server {

// --- the table

const Dictionary* findUnit(const std::string& id) { return configGroup("arms")->getDictionary(id); }

std::vector<const Dictionary*> allUnits() {
    std::vector<const Dictionary*> units;
    for (auto& [id, entry] : *configGroup("arms")) units.push_back(static_cast<Dictionary*>(entry));
    return units;
}

bool isTrap(const Dictionary& unit) { return unit.getInt("buildId") == kTrapWorks; }
bool isSpecial(const Dictionary& unit) { return unit.getInt("arm_type_new") == 3; }
bool isSoldier(const std::string& id) {
    const Dictionary* unit = findUnit(id);
    return unit && !isTrap(*unit);
}

// --- counts

Troops troopsOf(const Dictionary* counts) {
    Troops troops;
    if (!counts) return troops;
    for (const std::string& id : counts->allKeys())
        if (const int count = counts->getInt(id)) troops[id] = count;
    return troops;
}

Dictionary* toWire(const Troops& troops) {
    Dictionary* counts = Dictionary::create();
    for (auto& [id, count] : troops) counts->set(id, count);
    return counts;
}

long long sizeOf(const Troops& troops) {
    long long sum = 0;
    for (auto& [id, count] : troops) sum += count;
    return sum;
}

int countIn(Player& player, const char* where, const std::string& unit) {
    const Dictionary* counts = player.state->getDictionary(where);
    return counts ? counts->getInt(unit) : 0;
}

void addCount(Player& player, const char* where, const std::string& unit, long long count) {
    if (const long long sum = countIn(player, where, unit) + count; sum > 0)
        player.section(where).set(unit, int(std::min<long long>(sum, INT_MAX)));
    else player.section(where).removeObjectForKey(unit);
}

Troops countsIn(const Player& player, const char* where) { return troopsOf(player.state->getDictionary(where)); }

static Troops atHome(const Player& player, bool traps) {
    Troops troops = countsIn(player, kAtHome);
    std::erase_if(troops, [&](auto& entry) { return !findUnit(entry.first) || isSoldier(entry.first) == traps; });
    return troops;
}
Troops soldiersAtHome(const Player& player) { return atHome(player, false); }
Troops trapsOf(const Player& player) { return atHome(player, true); }
Troops soldiersAway(const Player& player) { return countsIn(player, kAway); }
Troops woundedOf(Player& player) { return countsIn(player, kWounded); }

static double sumOf(const Troops& troops, const char* field) {
    double sum = 0;
    for (auto& [id, count] : troops)
        if (const Dictionary* unit = findUnit(id)) sum += count * unit->getDouble(field);
    return sum;
}
static double armySum(const Player& player, const char* field) {
    return sumOf(soldiersAtHome(player), field) + sumOf(soldiersAway(player), field);
}
double powerOf(const Troops& troops) { return sumOf(troops, "power"); }
int armyPower(const Player& player) { return int(std::min(armySum(player, "power"), double(INT_MAX))); }
int trapPower(const Player& player) { return int(std::min(sumOf(trapsOf(player), "power"), double(INT_MAX))); }

int specialTotal(Player& player) {
    long long total = 0;
    const auto count = [&](const std::string& id, int number) {
        if (const Dictionary* unit = findUnit(id); unit && isSpecial(*unit)) total += number;
    };
    for (const char* where : {kAtHome, kAway, kWounded, kTreated, kLost, kRescued})
        for (auto& [id, number] : countsIn(player, where)) count(id, number);
    for (int type : {kInfantry, kVehicles, kGunners, kZombies})
        if (const Dictionary* queue = queueAtWork(player, type))
            count(queue->getDictionary("job")->getString("itemId"), queue->getDictionary("job")->getInt("num"));
    return int(std::min<long long>(total, INT_MAX));
}

void setSpecialTotals(Player& player, Dictionary& reply) {
    reply.set("superArmyTotal", specialTotal(player));
    reply.set("superArmyTotalLimit", kMostSpecials);
}

static Dictionary* countsOf(Player& player, const std::string& id) {
    Dictionary* entry = Dictionary::create();
    entry->set("id", id);
    entry->set("free", countIn(player, kAtHome, id));
    entry->set("march", countIn(player, kAway, id));
    return entry;
}

void tellCounts(Player& player, const Troops& units) {
    if (units.empty()) return;
    Dictionary* params = Dictionary::create();
    for (auto& [id, count] : units) {
        const char* list = isSoldier(id) ? "soldiers" : "fort";
        if (!params->has(list)) params->setObject(Array::create(), list);
        params->getArray(list)->addObject(countsOf(player, id));
    }
    tell(player, "army.info", params);
    tellPower(player, player.pushes);
}

void tellAllSoldiers(Player& player) {
    Troops all;
    for (auto& [id, record] : *configGroup("arms"))
        if (const std::string unit(id.view()); isSoldier(unit)) all[unit];
    tellCounts(player, all);
}

int addUnits(Player& player, const std::string& unit, int count) {
    addCount(player, kAtHome, unit, count);
    return countIn(player, kAtHome, unit);
}

void giveUnits(Player& player, const std::string& unit, int count) {
    addUnits(player, unit, count);
    if (!isSoldier(unit)) return tellCounts(player, {{unit, count}});
    Dictionary *entry = countsOf(player, unit), *params = Dictionary::create();
    entry->set("add", count);
    params->setObject(Array::create({entry}), "soldiers");
    tell(player, "army.info.airborne.add", params);
    tellPower(player, player.pushes);
}

// --- marches

int largestMarch(Player& player, const Troops& troops, const MarchLimit& limit) {
    constexpr int kByPercent = 16, kByNumber = 23, kBounty = 32;
    const Dictionary& item = *configRecord(std::to_string(limit.item));
    const auto paraOf = [&](int type) { return item.getInt("type") == type ? item.getInt("para") : 0; };
    if (item.getInt("type") == kBounty) return paraOf(kBounty);
    const int level = highestLevel(player, kLogisticsService);
    const int ground = level > 0 ? configRecord(std::to_string(kLogisticsService + level))->getInt("para1") : 0;
    const int size =
        widenedMarch(heroMarchRoom(player, limit.hero) + switchOf("building_base", "k1") + ground + effect(player, effectIds::kMarchSize),
                     effect(player, effectIds::kMarchSizePercent) + paraOf(kByPercent));
    return size + int(limit.reinforces ? effect(player, effectIds::kReinforcementSize) : 0) + paraOf(kByNumber) +
           int(sumOf(troops, "im_troop_amount") / 100);
}

const char* checkMarch(Player& player, const Troops& troops, const MarchLimit& limit) {
    if (troops.empty()) return "105112";
    for (auto& [id, count] : troops)
        if (!isSoldier(id) || count < 1 || count > countIn(player, kAtHome, id)) return kOddRequest;
    for (auto [id, most] : pairs(switches().getString("mercenary")))
        if (const auto hired = troops.find(std::to_string(id)); hired != troops.end() && hired->second > most) return kOddRequest;
    if (const Dictionary* hero = heroOf(player, limit.hero); limit.hero && (!hero || hero->getInt("heroState") != kHeroFree))
        return "march_hero_away";
    return sizeOf(troops) > largestMarch(player, troops, limit) ? "march_too_large" : nullptr;
}

Loads loadsOf(const Player& player, const Troops& troops, bool hasHero, bool gathers) {
    const double common = effect(player, effectIds::kLoad) + (gathers ? effect(player, effectIds::kGatheringLoad) : 0) +
                          effect(player, effectIds::kArmLoad) + (hasHero ? 20 : 0);
    Loads loads;
    for (auto& [id, count] : troops)
        if (const Dictionary* unit = findUnit(id))
            loads[id] = unit->getInt("load") * (1 + (common + effect(player, effectIds::kArmLoad + unit->getInt("arm"))) / 100);
    return loads;
}

double loadOf(const Troops& troops, const Loads& loads) {
    double load = 0;
    for (auto& [id, count] : troops)
        if (const auto each = loads.find(id); each != loads.end()) load += double(amountFor(count, each->second));
    return load;
}

double slowestSpeed(const Troops& troops) {
    double slowest = 0;
    for (auto& [id, count] : troops)
        if (const Dictionary* unit = findUnit(id); unit && count > 0 && (slowest == 0 || unit->getDouble("speed") < slowest))
            slowest = unit->getDouble("speed");
    return slowest;
}

static void moveTroops(Player& player, const Troops& troops, const char* from, const char* to) {
    for (auto& [id, count] : troops) {
        addCount(player, from, id, -count);
        addCount(player, to, id, count);
    }
    tellCounts(player, troops);
}
void sendOut(Player& player, const Troops& troops) { moveTroops(player, troops, kAtHome, kAway); }
void comeHome(Player& player, const Troops& troops) { moveTroops(player, troops, kAway, kAtHome); }

void setAway(Player& player, const Troops& marching) {
    Troops strays = soldiersAway(player);
    for (auto& [id, count] : marching) strays[id] -= count;
    for (auto& [id, count] : strays) {
        addCount(player, kAway, id, -count);
        addCount(player, kAtHome, id, std::max(0, count));
    }
}

std::vector<std::pair<std::string, int>> highestFirst(const Troops& troops) {
    std::vector<std::pair<std::string, int>> byTier(troops.begin(), troops.end());
    std::ranges::stable_sort(byTier, std::greater(), [](auto& entry) { return findUnit(entry.first)->getInt("level"); });
    return byTier;
}

Troops whoFindBeds(Player& player, const Troops& fallen) {
    Troops soldiers = fallen, lucky;
    std::erase_if(soldiers, [](auto& entry) { return !isSoldier(entry.first); });
    int beds = freeBeds(player);
    for (auto& [id, count] : highestFirst(soldiers))
        if (const int wounded = std::min(beds, count); wounded > 0) beds -= lucky[id] = wounded;
    return lucky;
}

// Puts soldiers who have left the ranks into the free beds, or among the lost.
static Losses admit(Player& player, const Troops& fallen, bool mayUseBeds) {
    Losses losses;
    int beds = mayUseBeds ? freeBeds(player) : 0;
    for (auto& [id, count] : highestFirst(fallen)) {
        const int wounded = std::min(beds, count);
        beds -= wounded;
        if (wounded > 0) addCount(player, kWounded, id, losses.wounded[id] = wounded);
        if (count > wounded) addCount(player, kLost, id, losses.lost[id] = count - wounded);
    }
    if (!losses.wounded.empty()) tellWounded(player, losses.wounded);
    if (!losses.lost.empty()) tellLost(player);
    return losses;
}

Losses takeLosses(Player& player, const Troops& fallen, Fell where, bool mayUseBeds) {
    const char* section = where == Fell::atHome ? kAtHome : kAway;
    Troops taken;
    for (auto& [id, count] : fallen)
        if (const int there = std::min(count, countIn(player, section, id)); there > 0 && findUnit(id))
            addCount(player, section, id, -(taken[id] = there));
    tellCounts(player, taken);
    std::erase_if(taken, [](auto& entry) { return !isSoldier(entry.first); });
    return admit(player, taken, mayUseBeds);
}

// --- upkeep. The state's "_upkeep" holds {since, owed, paidAt}. What is owed is taken once a minute, and told then: so a window never
// shows more food than there is.

constexpr int kMealSeconds = 60, kFoodResource = 3;

static double foodAnHour(Player& player, double now) {
    const double all = player.isNeighbour() ? 0 : armySum(player, "upkeep");  // they gather nothing, and a raid is to find something
    return all > 0 ? std::ceil(all * std::max(0., 1 - effect(player, effectIds::kFoodSaved, now) / 100) - 1e-6) : 0;
}

static double foodEaten(Player& player, double from, double to) {
    const double rate = foodAnHour(player, from);  // what ends meanwhile has a turn of its own
    const Dictionary* diner = player.section("effectState").getDictionary(kDinerServing);
    if (!diner) return rate * (to - from) / 3600;
    const double served = std::min(to, diner->getDouble("endTime") / 1000) - std::max(from, diner->getDouble("startTime") / 1000);
    return (rate * (to - from) - std::min(rate, diner->getDouble("currCost")) * std::max(0., served)) / 3600;
}

static void feedArmy(Player& player, double now, std::vector<Message>& pushes) {
    Dictionary& upkeep = player.section("_upkeep");
    const double since = upkeep.getDouble("since");
    if (now <= since) return;
    upkeep.set("since", now);
    if (since == 0) return upkeep.set("paidAt", now);
    double owed = upkeep.getDouble("owed") + foodEaten(player, since, now);
    if (now >= upkeep.getDouble("paidAt") + kMealSeconds) {
        const double whole = std::floor(owed + 1e-6), eaten = std::min(whole, double(beyondDepot(player, kFoodResource)));
        owed -= whole;
        upkeep.set("paidAt", now);
        if (eaten > 0) {
            addAmount(player, kFoodResource, -eaten);
            Dictionary* params = Dictionary::create();
            params->setObject(number(double(amountOf(player, kFoodResource))), "food");
            pushes.push_back({"army.food", params});
        }
    }
    upkeep.set("owed", owed);
}

// Who is away is fed when a turn gets hold of him. After a gap, as when the machine has slept, one meal makes up for all of it.
static double nextMeal(Player& player) {
    const double paidAt = player.section("_upkeep").getDouble("paidAt");
    return isOnline(player.uid) && paidAt > 0 ? std::ceil(std::max(paidAt + kMealSeconds, presentTime())) : 0;
}

// --- the init data, samples and words

Dictionary* unitInfo(Player& player, const Dictionary& record) {
    const std::string id = record.getString("id");
    Dictionary* unit = copyOf(record);
    for (const char* key : {"name", "description", "icon", "kind", "buildId", "featureicon", "featuredescription", "skill_type2"})
        unit->removeObjectForKey(key);  // clients have these
    unit->set("free", countIn(player, kAtHome, id));
    unit->set("march", countIn(player, kAway, id));
    unit->set("train", 0);
    unit->set("finish", 0);
    if (const Trainer* trainer = trainerOfBuilding(record.getInt("buildId")))
        if (const Dictionary* queue = queueAtWork(player, trainer->queue);
            queue && queue->getDictionary("job")->getString("itemId") == id) {
            unit->set("train", queue->getDictionary("job")->getInt("num"));
            unit->setObject(queue->objectForKey("updateTime"), "finish");
        }
    return unit;
}

static void fillUnits(Player& player, double, Dictionary& init) {
    Array *soldiers = Array::create(), *traps = Array::create();
    for (const Dictionary* unit : allUnits()) (isTrap(*unit) ? traps : soldiers)->addObject(unitInfo(player, *unit));
    init.setObject(soldiers, "army");
    init.setObject(traps, "fort");
}

static void startArmy(Player& player, double) {
    for (auto [unit, count] : startEntries("army")) addUnits(player, std::to_string(unit), count);
}

static void giveSampleArmy(Player& player, int level, double) {
    constexpr int kSpecialsFrom = 25, kFirstTrap = 108000;
    for (const Trainer& trainer : trainers)
        for (auto [opens, id] : pairs(configRecord(std::to_string(trainer.building))->getString("open_arms"))) {
            const std::string unit = std::to_string(id);
            if (isSpecial(*findUnit(unit))) {
                if (level >= kSpecialsFrom) addUnits(player, unit, 250);
            } else if (trainer.building == kTrapWorks) {
                const int room = levelSum(player, kWall, "para1") - int(sizeOf(trapsOf(player)));
                if (id % 100 == 0 && opens <= level) addUnits(player, unit, std::min(room / 3, id == kFirstTrap ? 1000 : 200));
            } else if (opens <= level && countIn(player, kAtHome, unit) == 0) addUnits(player, unit, 500);
        }
    for (auto [unit, count] : {std::pair("107000", 300), {"107100", 120}, {"107201", 60}})
        addCount(player, kWounded, unit, std::min(count, freeBeds(player) / 2));
    for (int item : {itemIds::kReserves20Percent, itemIds::kReserves2000, itemIds::kEscortContract}) addItem(player, item, 1);
}

static const char* woundByWord(Order& order) {
    const std::string id = order.word(0);
    const int count = order.number(1);
    if (!isSoldier(id) || count < 1) return "no such soldiers";
    addUnits(order.player, id, std::max(0, count - countIn(order.player, kAtHome, id)));
    takeLosses(order.player, {{id, count}}, Fell::atHome);
    return nullptr;
}

static const char* unitsByWord(Order& order) {
    if (!findUnit(order.word(0)) || order.number(1) < 1) return "no such units";
    giveUnits(order.player, order.word(0), order.number(1));
    return nullptr;
}

void addArmyRules(Rules& rules) {
    rules.add(StartRow{startArmy});
    rules.add(InitRow{fillUnits});
    rules.add(SettleRow{feedArmy, nextMeal});
    rules.add(SampleRow{giveSampleArmy});
    rules.add(WordRow{"units", "ID COUNT: gives soldiers or traps", unitsByWord});
    rules.add(WordRow{"wound", "ID COUNT: so many fall at home, whether he had them or not", woundByWord});
}

}  // namespace server
