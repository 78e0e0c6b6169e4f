// Soldiers and traps are made, with time or at once, collected and dismissed. What is made waits in its queue until the player collects it.
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/lord/armedSkills.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "units.h"

namespace server {

// --- costs

UnitCost plainCost(const Dictionary& unit) {
    UnitCost cost{.seconds = unit.getDouble("time")};
    for (int i = 0; i < 4; ++i) cost.resources[i] = unit.getInt(resourceNames[i]);
    return cost;
}

UnitCost trainingCost(Player& player, const Dictionary& unit) {
    const auto effects = [&](int number) { return effect(player, number); };
    if (isTrap(unit)) return costToBuild(plainCost(unit), levelSum(player, kTrapWorks, "para2"), effects).rounded();
    return costToTrain(plainCost(unit), unit.getInt("arm"), levelSum(player, kSoldierCamp, "para2"), hasLeader(player), effects).rounded();
}

Price priceOf(const UnitBill& bill) {
    Price price;
    price.resources = bill.resources;
    return price;
}

int trapRoom(Player& player) {
    long long taken = sizeOf(trapsOf(player));
    if (const Dictionary* queue = queueAtWork(player, kTraps)) taken += queue->getDictionary("job")->getInt("num");
    return int(std::max<long long>(0, int(levelSum(player, kWall, "para1") + effect(player, effectIds::kTrapRoom)) - taken));
}

int largestBatch(Player& player, const Dictionary& unit) {
    if (isTrap(unit)) return std::min(trapRoom(player), switchOf("trap_make", "k1") + int(effect(player, effectIds::kTrapBatch)));
    const int batch =
        levelSum(player, kSoldierCamp, "para1") + switchOf("building_base", "k2") + int(effect(player, effectIds::kSoldierBatch));
    return isSpecial(unit) ? std::clamp(kMostSpecials - specialTotal(player), 0, batch) : batch;
}

static Dictionary* costTable(Call& call) {
    Player& player = call.player;
    const int type = call.params.getInt("type");
    if (type < 1 || type > costTables::kHiring) return refusal(kOddRequest);
    Dictionary* reply = Dictionary::create();
    reply->set("type", type);
    setSpecialTotals(player, *reply);
    for (const Dictionary* unit : allUnits()) {
        const Trainer* trainer = trainerOfBuilding(unit->getInt("buildId"));
        const bool trains = trainer && trainer->costTable == type;
        if (!trains && (isTrap(*unit) || (type != costTables::kHealing && type != costTables::kHiring))) continue;
        const UnitCost cost = trains                         ? trainingCost(player, *unit)
                              : type == costTables::kHealing ? healingCost(player, *unit)
                                                             : plainCost(*unit);
        Dictionary* values = Dictionary::create();
        values->set("time", type == costTables::kHealing ? cost.seconds : cost.seconds * 1000);
        for (int i = 0; i < 4; ++i) values->set(resourceNames[i], cost.resources[i]);
        values->set("silver", 0);
        if (trains) values->set("maxTrainNum", largestBatch(player, *unit));
        reply->setObject(values, unit->getString("id"));
    }
    return reply;
}

// --- making

Dictionary* unitsInWork(Player&, const Dictionary& job) {
    Dictionary* made = copyOf(job);
    made->removeObjectForKey("paid");
    return made;
}

// "open_arms" is "1;107000|4;107001": the building's levels that open types. Special soldiers wait for their science alone.
static int openingLevel(const Dictionary& unit) {
    if (isSpecial(unit)) return 1;
    for (auto [level, id] : pairs(configRecord(unit.getString("buildId"))->getString("open_arms")))
        if (id == unit.getInt("id")) return level;
    return INT_MAX;
}

static bool isOpen(const Player& player, const Dictionary& unit) {
    const std::string science = unit.getString("science");
    return (science.empty() || player.section("_science").getInt(science) > 0) &&
           highestLevel(player, unit.getInt("buildId")) >= openingLevel(unit);
}

std::string bestUnit(Player& player, int building) {
    const Dictionary* best = nullptr;
    for (const Dictionary* unit : allUnits())
        if (unit->getInt("buildId") == building && isOpen(player, *unit) && (!best || unit->getInt("level") > best->getInt("level")))
            best = unit;
    return best ? best->getString("id") : "";
}

static void tellOpenedUnits(Player& player, const Deed& deed) {
    if (deed.kind != Deed::built && deed.kind != Deed::researched) return;
    for (const Dictionary* unit : allUnits()) {
        const bool isConcerned = deed.kind == Deed::built ? unit->getInt("buildId") == deed.id && openingLevel(*unit) == deed.level
                                                          : unit->getInt("science") == deed.id;
        if (isConcerned && trainerOfBuilding(unit->getInt("buildId")) && isOpen(player, *unit))
            tell(player, isTrap(*unit) ? "fort.open" : "army.open", unitInfo(player, *unit));
    }
}

enum class Making { soldiers, traps };

// Null: no unit of that sort is made anywhere.
static const Dictionary* madeUnit(const Call& call, Making sort) {
    const Dictionary* unit = findUnit(call.params.getString("id"));
    return unit && trainerOfBuilding(unit->getInt("buildId")) && isTrap(*unit) == (sort == Making::traps) ? unit : nullptr;
}

// The first batch of each training building is made in no time when the tutorial asks for it, which leads not everybody.
static double trainingTime(Call& call, const UnitBill& bill, int building) {
    if (spendArmedSkill(call.player, kQuickBatchSkill)) return 1;
    Dictionary& tutorial = call.player.section("_tutorial");
    const std::string mark = fmt::format("hasTrained{}", building);
    if (!call.params.getBool("isGuide") || !tutorial.getInt("isLed") || tutorial.getBool(mark)) return bill.seconds();
    tutorial.set(mark, true);
    const Dictionary* setting = configGroup("new_player_guide_settings")->getDictionary("guide_training_time");
    return setting ? std::min<double>(setting->getInt("k1"), bill.seconds()) : bill.seconds();
}

static Dictionary* train(Call& call, Making sort, bool atOnce) {
    Player& player = call.player;
    const Dictionary* unit = madeUnit(call, sort);
    const int count = call.params.getInt("num");
    if (!unit || count < 1) return refusal(kOddRequest);
    if (!isOpen(player, *unit)) return refusal("102196");
    if (count > largestBatch(player, *unit)) return refusal("batch_too_large");
    Dictionary* queue = freeQueue(player, trainerOfBuilding(unit->getInt("buildId"))->queue, call.now);
    if (!queue) return refusal("102152");
    const UnitBill bill(trainingCost(player, *unit), count);
    const Price price = priceOf(bill);
    if (const char* why = charge(player, price, atOnce || call.params.getBool("gold"), atOnce ? goldForTime(bill.seconds()) : 0))
        return refusal(why);
    Dictionary* job = Dictionary::create();
    job->set("itemId", unit->getInt("id"));
    job->set("num", count);
    job->setObject(price.toRecord(), "paid");
    begin(*queue, call.now, atOnce ? 0 : trainingTime(call, bill, unit->getInt("buildId")), job);
    Dictionary* reply = amounts(player);
    reply->set("gold", goldOf(player));
    reply->setObject(queue->objectForKey("updateTime"), "finish");
    reply->setObject(queueInfo(player, *queue), "queue");
    setSpecialTotals(player, *reply);
    return reply;
}

static Dictionary* countReply(Player& player, const std::string& id) {
    Dictionary* reply = Dictionary::create();
    reply->set("free", countIn(player, kAtHome, id));
    setSpecialTotals(player, *reply);
    tellPower(player, player.pushes);
    return reply;
}

static Dictionary* collectBatch(Call& call, Making sort) {
    Player& player = call.player;
    const Dictionary* unit = madeUnit(call, sort);
    Dictionary* queue = queueOfUuid(player, call.params.getString("uuid"));
    if (!unit || !queue || queue->getInt("type") != trainerOfBuilding(unit->getInt("buildId"))->queue) return refusal(kOddRequest);
    const int id = unit->getInt("id");
    if (const Dictionary* job = queue->getDictionary("job")) {
        if (job->getInt("itemId") != id || !isOver(*queue, call.now)) return refusal(kOddRequest);
        const int count = job->getInt("num");
        addUnits(player, std::to_string(id), count);
        clear(*queue);
        happened(player, {sort == Making::traps ? Deed::builtTraps : Deed::trained, count, id, tierOf(id)});
    }
    return countReply(player, std::to_string(id));
}

static Dictionary* dismiss(Call& call, Making sort) {
    const std::string id = call.params.getString("id");
    const int count = call.params.getInt("num");
    if (!findUnit(id) || isSoldier(id) != (sort == Making::soldiers) || count < 1 || count > countIn(call.player, kAtHome, id))
        return refusal(kOddRequest);
    addUnits(call.player, id, -count);
    return countReply(call.player, id);
}

constexpr HandlerRow trainingHandlers[] = {
    {"army.add", [](Call& call) { return train(call, Making::soldiers, false); }},
    {"army.cd", [](Call& call) { return train(call, Making::soldiers, true); }},
    {"army.complete", [](Call& call) { return collectBatch(call, Making::soldiers); }},
    {"army.fire", [](Call& call) { return dismiss(call, Making::soldiers); }},
    {"fort.build", [](Call& call) { return train(call, Making::traps, false); }},
    {"fort.build.done", [](Call& call) { return collectBatch(call, Making::traps); }},
    {"fort.cd", [](Call& call) { return train(call, Making::traps, true); }},
    {"fort.destory", [](Call& call) { return dismiss(call, Making::traps); }},
    {"user.armys", costTable},
};

void addTrainingRules(Rules& rules) {
    rules.add(trainingHandlers);
    rules.add(DeedRow{tellOpenedUnits});
}

}  // namespace server
