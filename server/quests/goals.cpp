#include "goals.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "server/research/science.h"
#include "server/stages/stages.h"
#include "server/stock.h"

namespace server {

constexpr char kCounters[] = "_deeds";

// --- counters: "trained" and, by part, "trained.107000"

enum class Part { none, id, level, unitClass };
struct CounterRow {
    Deed::Kind deed;
    const char* name;
    Part part = Part::none;
    bool countsOnce = false;  // however large the amount
};
constexpr CounterRow counters[] = {
    {Deed::trained, "trained", Part::unitClass},
    {Deed::builtTraps, "traps"},
    {Deed::healed, "healed"},
    {Deed::built, "built"},
    {Deed::researched, "researched"},
    {Deed::collected, "collected", Part::id},
    {Deed::gathered, "gathered", Part::id},
    {Deed::plundered, "plundered", Part::id},
    {Deed::beatHorde, "hordes", Part::level},
    {Deed::scouted, "scouted"},
    {Deed::wonAttack, "won"},
    {Deed::wonDefence, "won"},
    {Deed::killed, "killed"},
    {Deed::helped, "helped"},
    {Deed::donated, "donated"},
    {Deed::bought, "bought"},
    {Deed::boughtFromAlliance, "bought"},
    {Deed::usedItem, "items"},
    {Deed::spedUp, "spedUp"},
    {Deed::spedUp, "speedups", Part::none, true},
    {Deed::prayed, "prayed"},
    {Deed::paid, "paid", Part::none, true},
    {Deed::forged, "forged"},
    {Deed::recruitedHero, "heroes"},
    {Deed::endedMission, "missions"},
    {Deed::wonStage, "waves"},
    {Deed::heldCity, "defences"},
    {Deed::renamed, "renamed"},
    {Deed::signedIn, "signedIn"},
};

static int partOf(const CounterRow& row, const Deed& deed) {
    switch (row.part) {
        case Part::id: return deed.id;
        case Part::level: return deed.level;
        case Part::unitClass: return deed.id / 100 * 100;
        case Part::none: break;
    }
    return -1;
}

static void add(Dictionary& counted, const std::string& name, long long amount) {
    counted.setObject(number(double(counted.getLong(name) + amount)), name);
}

void countDeed(Player& lord, const Deed& deed) {
    Dictionary& counted = lord.section(kCounters);
    for (const CounterRow& row : counters) {
        if (row.deed != deed.kind) continue;
        const long long amount = row.countsOnce ? 1 : deed.amount;
        add(counted, row.name, amount);
        if (row.part != Part::none) add(counted, fmt::format("{}.{}", row.name, partOf(row, deed)), amount);
    }
}

static const CounterRow* counterNamed(std::string_view name) { return firstWith(counters, name, &CounterRow::name); }

static long long counterValue(const Player& lord, const CounterRow& row, const Dictionary& record) {
    const Dictionary& counted = lord.section(kCounters);
    const int of = record.getInt("of");
    if (row.part == Part::none || !record.has("of") || (of == 0 && row.part != Part::id)) return counted.getLong(row.name);
    if (row.part != Part::level) return counted.getLong(fmt::format("{}.{}", row.name, of));
    constexpr int kHighest = 60;
    long long sum = 0;
    for (int level = of; level <= kHighest; ++level) sum += counted.getLong(fmt::format("{}.{}", row.name, level));
    return sum;
}

bool setCounter(Player& lord, const std::string& name, long long value) {
    if (!counterNamed(name.substr(0, name.find('.')))) return false;
    Dictionary& counted = lord.section(kCounters);
    if (const size_t dot = name.find('.'); dot != name.npos) add(counted, name.substr(0, dot), value - counted.getLong(name));
    counted.setObject(number(double(value)), name);
    return true;
}

// --- read from the state

static long long buildingsOf(const Player& lord, int type) {
    return std::ranges::count_if(rows(lord.list("building")),
                                 [type](const Dictionary* each) { return each->getInt("itemId") == type && each->getInt("level") > 0; });
}

constexpr unsigned long long deeds(std::initializer_list<Deed::Kind> kinds) {
    unsigned long long mask = 0;
    for (Deed::Kind kind : kinds) mask |= 1ull << kind;
    return mask;
}

struct StateRow {
    const char* name;
    long long (*value)(const Player& lord, int of);
    unsigned long long deeds;  // those that may change it
};
constexpr StateRow states[] = {
    {"level", [](const Player& lord, int of) -> long long { return highestLevel(lord, of); }, deeds({Deed::built, Deed::toreDown})},
    {"buildings", buildingsOf, deeds({Deed::built, Deed::toreDown})},
    {"science", [](const Player& lord, int of) -> long long { return scienceLevel(lord, of); }, deeds({Deed::researched})},
    {"commander", [](const Player& lord, int) -> long long { return lord.section("user").getInt("level"); }, deeds({Deed::roseInLevel})},
    {"power", [](const Player& lord, int) { return totalPowerOf(lord); }, deeds({Deed::changedPower})},
    {"alliance", [](const Player& lord, int) -> long long { return allianceOf(lord) != nullptr; }, deeds({Deed::joinedAlliance})},
    {"districts", [](const Player& lord, int) -> long long { return freedDistricts(lord); }, deeds({Deed::wonStage, Deed::openedLand})},
    {"night",
     [](const Player& lord, int) -> long long {
         return !lord.section("towerdefense").getBool("isNewState") || highestLevel(lord, kHeadquarters) > 1;
     },
     deeds({Deed::wonStage, Deed::built})},
    {"rated", [](const Player& lord, int) -> long long { return lord.section("_praised").getInt("1"); }, 0},
    {"liked", [](const Player& lord, int) -> long long { return lord.section("_praised").getInt("2"); }, 0},
};

static const StateRow* stateNamed(std::string_view name) { return firstWith(states, name, &StateRow::name); }

bool mayMove(const Dictionary& record, const Deed& deed) {
    const std::string goal = record.getString("goal");
    if (const StateRow* row = stateNamed(goal)) return row->deeds >> deed.kind & 1;
    return std::ranges::any_of(counters, [&](auto& row) { return row.deed == deed.kind && goal == row.name; });
}

long long goalValue(const Player& lord, const Dictionary& record) {
    const std::string goal = record.getString("goal");
    if (const StateRow* row = stateNamed(goal)) return row->value(lord, record.getInt("of"));
    if (const CounterRow* row = counterNamed(goal)) return counterValue(lord, *row, record);
    logWarn("server: nobody counts {}", goal);
    return 0;
}

}  // namespace server
