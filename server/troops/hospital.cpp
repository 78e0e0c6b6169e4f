// The wounded wait in their beds until they are healed, all of one choice together, or dismissed.
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "units.h"

namespace server {

UnitCost healingCost(Player& player, const Dictionary& unit) {
    const HealingShares shares{unit.getInt("heal_res"), unit.getInt("heal_time"), unit.getInt("level")};
    return costToHeal(plainCost(unit), shares, [&](int number) { return effect(player, number); }).rounded();
}

int freeBeds(Player& player) {
    const int beds = hospitalBeds(levelSum(player, kHospital, "para1"), [&](int number) { return effect(player, number); });
    return int(std::max(0LL, beds - sizeOf(woundedOf(player)) - sizeOf(countsIn(player, kTreated))));
}

static Array* patients(Player& player, const Troops& types) {
    Array* all = Array::create();
    for (auto& [id, count] : types) {
        Dictionary* info = Dictionary::create();
        info->set("id", id);
        info->set("dead", countIn(player, kWounded, id));
        info->set("heal", countIn(player, kTreated, id));
        all->addObject(info);
    }
    return all;
}

static Dictionary* hospitalNews(Player& player, const Troops& types) {
    Dictionary* params = Dictionary::create();
    params->setObject(patients(player, types), "hospital");
    return params;
}

void tellWounded(Player& player, const Troops& units) { tell(player, "hospital.receive", hospitalNews(player, units)); }

// Back into the ranks: {"army", "hospital"}.
static Dictionary* discharge(Player& player, const Troops& healed) {
    Array* army = Array::create();
    for (auto& [id, count] : healed) {
        Dictionary* unit = Dictionary::create();
        unit->set("id", id);
        unit->set("free", addUnits(player, id, count));
        army->addObject(unit);
        happened(player, {Deed::healed, count, toInt(id), tierOf(toInt(id))});
    }
    tellPower(player, player.pushes);
    Dictionary* reply = hospitalNews(player, healed);
    reply->setObject(army, "army");
    return reply;
}

Dictionary* healAtOnce(Player& player, int count) {
    Troops healed;
    int left = count;
    for (auto& [id, wounded] : highestFirst(woundedOf(player)))
        if (const int taken = std::min(wounded, left); taken > 0) {
            addCount(player, kWounded, id, -taken);
            healed[id] = taken;
            left -= taken;
        }
    if (healed.empty()) return nullptr;
    Dictionary* reply = discharge(player, healed);
    reply->set("cure", count - left);
    return reply;
}

static Troops endTreatment(Player& player) {
    const Troops treated = countsIn(player, kTreated);
    player.section(kTreated).removeAllObjects();
    return treated;
}

static Dictionary* heal(Call& call, bool atOnce) {
    Player& player = call.player;
    Troops chosen = troopsOf(&call.params);
    std::erase_if(chosen, [](auto& entry) { return !findUnit(entry.first); });  // the other parameters
    if (chosen.empty()) return refusal(kOddRequest);
    UnitBill bill;
    for (auto& [id, count] : chosen) {
        if (count < 0 || count > countIn(player, kWounded, id)) return refusal(kOddRequest);
        bill.add(healingCost(player, *findUnit(id)), count);
        addCount(player, kWounded, id, -count);
    }
    Dictionary* queue = freeQueue(player, kHealing, call.now);
    if (!atOnce && !queue) return refusal("102152");
    const Price price = priceOf(bill);
    if (const char* why = charge(player, price, atOnce || call.params.getInt("isBuyRes") > 0, atOnce ? goldForTime(bill.seconds()) : 0))
        return refusal(why);
    if (atOnce) {
        Dictionary* reply = discharge(player, chosen);
        reply->set("gold", goldOf(player));
        reply->setObject(amounts(player), "resource");
        return reply;
    }
    player.state->setObject(toWire(chosen), kTreated);
    Dictionary* job = Dictionary::create();
    job->set("itemId", int(kHospital));
    job->setObject(price.toRecord(), "paid");
    begin(*queue, call.now, bill.seconds(), job);
    Dictionary* reply = amounts(player);
    reply->set("gold", goldOf(player));
    reply->setObject(queue->objectForKey("updateTime"), "finish");
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}

static Dictionary* endHealing(Call& call) {
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!queue || queue->getInt("type") != kHealing || (queue->has("job") && !isOver(*queue, call.now))) return refusal(kOddRequest);
    clear(*queue);
    return discharge(call.player, endTreatment(call.player));
}

void finishHealing(Player& player, Dictionary& queue) {
    clear(queue);
    const Troops healed = endTreatment(player);
    discharge(player, healed);
    tellCounts(player, healed);
}

void cancelHealing(Player& player, const Dictionary&) {
    for (auto& [id, count] : endTreatment(player)) addCount(player, kWounded, id, count);
}

static Dictionary* dismissWounded(Call& call) {
    const std::string id = call.params.getString("id");
    const int count = call.params.getInt("num");
    if (count < 1 || count > countIn(call.player, kWounded, id)) return refusal(kOddRequest);
    addCount(call.player, kWounded, id, -count);
    return hospitalNews(call.player, {{id, count}});
}

static void fillHospital(Player& player, double, Dictionary& init) {
    Troops types = woundedOf(player);
    types.merge(countsIn(player, kTreated));
    Array* all = patients(player, types);
    if (const Dictionary* queue = queueAtWork(player, kHealing))
        for (Dictionary* entry : rows(*all)) entry->setObject(queue->objectForKey("updateTime"), "finish");
    init.setObject(all, "hospital");
}

constexpr HandlerRow hospitalHandlers[] = {
    {"hospital.cd", [](Call& call) { return heal(call, true); }},
    {"hospital.cure", [](Call& call) { return heal(call, false); }},
    {"hospital.cure.done", endHealing},
    {"hospital.fire", dismissWounded},
};

void addHospitalRules(Rules& rules) {
    rules.add(hospitalHandlers);
    rules.add(InitRow{fillHospital});
}

}  // namespace server
