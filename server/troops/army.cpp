#include "army.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "engine/base/convert.h"
#include "server/queue/queues.h"
#include "server/deeds.h"
#include "server/stock.h"

namespace server {

// The state's "_units" holds how many of each kind are at home, "_wounded" who lies in the hospital, "_treated" who is being healed.
enum Class { kSoldiers, kWallTraps };

struct Trainer {
    int building, queue;
};
constexpr Trainer trainers[] = {{423000, kInfantry}, {424000, kVehicles}, {425000, kGunners}, {426000, kZombies}, {kTrapWorks, kTraps}};

static int queueOf(const Dictionary& unit) {
    for (auto& trainer : trainers)
        if (trainer.building == unit.getInt("buildId")) return trainer.queue;
    return -1;
}
static bool isTrap(const Dictionary& unit) { return unit.getInt("buildId") == kTrapWorks; }
static const Dictionary& unitRecord(const std::string& id) { return *configRecord(id); }

static int countIn(Player& player, const char* where, const std::string& unit) { return player.section(where).getInt(unit); }
static void add(Player& player, const char* where, const std::string& unit, int count) {
    player.section(where).set(unit, int(std::clamp((long long)countIn(player, where, unit) + count, 0LL, (long long)INT_MAX)));
}

int addUnits(Player& player, const std::string& unit, int count) {
    add(player, "_units", unit, count);
    return countIn(player, "_units", unit);
}

template <class Take> static void eachKind(bool traps, Take take) {
    for (auto& [id, entry] : *configGroup("arms"))
        if (auto* unit = static_cast<Dictionary*>(entry); isTrap(*unit) == traps) take(std::string(id.view()), *unit);
}

static int powerOf(Player& player, bool traps) {
    double sum = 0;
    eachKind(traps, [&](const std::string& id, const Dictionary& unit) { sum += countIn(player, "_units", id) * unit.getDouble("power"); });
    return int(std::min(sum, double(INT_MAX)));
}
int armyPower(Player& player) { return powerOf(player, false); }
int trapPower(Player& player) { return powerOf(player, true); }

// --- training

Dictionary* unitsInWork(Player&, const Dictionary& job) {
    Dictionary* made = copyOf(job);
    made->removeObjectForKey("paid");
    return made;
}

// "1;107000|4;107001": the building's levels that open kinds.
static bool isOpen(Player& player, const std::string& id, const Dictionary& unit) {
    const std::string science = unit.getString("science");
    if (!science.empty() && player.section("_science").getInt(science) < 1) return false;
    for (auto [level, kind] : pairs(configRecord(unit.getString("buildId"))->getString("open_arms")))
        if (kind == toInt(id)) return highestLevel(player, unit.getInt("buildId")) >= level;
    return false;
}

static int mostAtOnce(Player& player, const Dictionary& unit, double now) {
    constexpr int kSoldierBatch = 131, kTrapBatch = 162, kTrapRoom = 88;  // effects
    if (!isTrap(unit))
        return levelSum(player, kSoldierCamp, "para1") + switchOf("building_base", "k2") + int(effect(player, kSoldierBatch, now));
    int room = int(levelSum(player, kWall, "para1") + effect(player, kTrapRoom, now));
    eachKind(true, [&](const std::string& id, const Dictionary&) { room -= countIn(player, "_units", id); });
    return std::min(room, switchOf("trap_make", "k1") + int(effect(player, kTrapBatch, now)));
}

static int trainingTime(Player& player, const Dictionary& unit, int count, double now) {
    constexpr int kTraining = 66, kCampTraining = 660, kTrapMaking = 67, classTraining[] = {113, 114, 115, 116};  // effects
    const double all = unit.getDouble("time") * count;
    if (isTrap(unit)) return shortened(all / (1 + levelSum(player, kTrapWorks, "para2") / 100.), effect(player, kTrapMaking, now));
    const int kind = std::clamp((unit.getInt("arm") + 1) / 2, 1, 4);
    const double camps =
        levelSum(player, kSoldierCamp, "para2") + effect(player, classTraining[kind - 1], now) + effect(player, kCampTraining, now);
    return shortened(all / (1 + camps / 100), effect(player, kTraining, now));
}

// Soldiers and traps, with time or at once. What is made waits in its queue until the player collects it.
static Dictionary* train(Call& call, Class kind, bool atOnce) {
    Player& player = call.player;
    const std::string id = call.params.getString("id");
    const int count = call.params.getInt("num");
    const Dictionary& unit = unitRecord(id);
    if (queueOf(unit) < 0 || isTrap(unit) != (kind == kWallTraps) || count < 1) return refusal("E100085");
    if (!isOpen(player, id, unit) || count > mostAtOnce(player, unit, call.now)) return refusal("102196");
    Dictionary* queue = freeQueue(player, queueOf(unit), call.now);
    if (!queue) return refusal("102152");
    const int seconds = trainingTime(player, unit, count, call.now);
    const Price price(unit, count);
    if (const char* why = charge(player, price, atOnce || call.params.getBool("gold"), atOnce ? goldForTime(seconds) : 0))
        return refusal(why);
    Dictionary* job = Dictionary::create();
    job->set("itemId", toInt(id));
    job->set("num", count);
    job->setObject(price.toRecord(), "paid");
    begin(*queue, call.now, atOnce ? 0 : seconds, job);
    Dictionary* reply = amounts(player);
    reply->set("gold", goldOf(player));
    reply->setObject(queue->objectForKey("updateTime"), "finish");
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}

static Dictionary* collect(Call& call) {
    Player& player = call.player;
    const std::string id = call.params.getString("id");
    Dictionary* queue = queueOfUuid(player, call.params.getString("uuid"));
    if (!queue || queue->getInt("type") != queueOf(unitRecord(id))) return refusal("E100085");
    if (const Dictionary* job = queue->getDictionary("job")) {
        if (job->getInt("itemId") != toInt(id) || !isOver(*queue, call.now)) return refusal("E100085");
        const int count = job->getInt("num");
        add(player, "_units", id, count);
        clear(*queue);
        tellPower(player, call.pushes);
        happened(player, {isTrap(unitRecord(id)) ? Deed::builtTraps : Deed::trained, count, toInt(id), tierOf(toInt(id))});
    }
    Dictionary* reply = Dictionary::create();
    reply->set("free", countIn(player, "_units", id));
    return reply;
}

static Dictionary* dismiss(Call& call, Class kind) {
    const std::string id = call.params.getString("id");
    const int count = call.params.getInt("num");
    if (queueOf(unitRecord(id)) < 0 || isTrap(unitRecord(id)) != (kind == kWallTraps) || count < 1 ||
        count > countIn(call.player, "_units", id))
        return refusal("E100085");
    add(call.player, "_units", id, -count);
    tellPower(call.player, call.pushes);
    Dictionary* reply = Dictionary::create();
    reply->set("free", countIn(call.player, "_units", id));
    return reply;
}

// --- the wounded

static Dictionary* patient(Player& player, const std::string& id) {
    Dictionary* info = Dictionary::create();
    info->set("id", id);
    info->set("dead", countIn(player, "_wounded", id));
    info->set("heal", countIn(player, "_treated", id));
    return info;
}
static Array* patients(Player& player, const Dictionary& kinds) {
    Array* all = Array::create();
    for (auto& [id, count] : kinds) all->addObject(patient(player, std::string(id.view())));
    return all;
}

// Back into the ranks: {"army", "hospital"}.
static Dictionary* discharge(Player& player, const Dictionary& healed, std::vector<Message>& pushes) {
    Array* army = Array::create();
    for (auto& [key, count] : healed) {
        const std::string id(key.view());
        add(player, "_units", id, healed.getInt(id));
        happened(player, {Deed::healed, healed.getInt(id), toInt(id), tierOf(toInt(id))});
        Dictionary* unit = Dictionary::create();
        unit->set("id", id);
        unit->set("free", countIn(player, "_units", id));
        army->addObject(unit);
    }
    tellPower(player, pushes);
    Dictionary* reply = Dictionary::create();
    reply->setObject(army, "army");
    reply->setObject(patients(player, healed), "hospital");
    return reply;
}

static Dictionary* heal(Call& call, bool atOnce) {
    constexpr int kCheaper = 108, kFaster = 121;  // effects
    Player& player = call.player;
    Dictionary* chosen = Dictionary::create();
    Price price;
    double time = 0;
    for (auto& [key, value] : player.section("_wounded")) {
        const std::string id(key.view());
        const int count = call.params.getInt(id);
        if (count == 0) continue;
        if (count < 0 || count > countIn(player, "_wounded", id)) return refusal("E100085");
        const Dictionary& unit = unitRecord(id);
        const double share = unit.getInt("heal_res") / 100. * std::max(0., 1 - effect(player, kCheaper, call.now) / 100);
        for (int i = 0; i < 4; ++i) price.resources[i] += (long long)(count * unit.getInt(resourceNames[i]) * share);
        time += count * unit.getDouble("time") * unit.getInt("heal_time") / 1000;
        chosen->set(id, count);
    }
    Dictionary* queue = freeQueue(player, kHealing, call.now);
    if (chosen->count() == 0) return refusal("E100085");
    if (!atOnce && !queue) return refusal("102152");
    const int seconds = shortened(time, effect(player, kFaster, call.now));
    if (const char* why = charge(player, price, atOnce || call.params.getInt("isBuyRes") > 0, atOnce ? goldForTime(seconds) : 0))
        return refusal(why);
    for (auto& [key, count] : *chosen) add(player, "_wounded", std::string(key.view()), -chosen->getInt(key.view()));
    if (atOnce) {
        Dictionary* reply = discharge(player, *chosen, call.pushes);
        reply->set("gold", goldOf(player));
        reply->setObject(amounts(player), "resource");
        return reply;
    }
    player.state->setObject(chosen, "_treated");
    Dictionary* job = Dictionary::create();
    job->set("itemId", int(kHospital));
    job->setObject(price.toRecord(), "paid");
    begin(*queue, call.now, seconds, job);
    Dictionary* reply = amounts(player);
    reply->set("gold", goldOf(player));
    reply->setObject(queue->objectForKey("updateTime"), "finish");
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}

static Dictionary* endHealing(Call& call) {
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!queue || queue->getInt("type") != kHealing || (queue->has("job") && !isOver(*queue, call.now))) return refusal("E100085");
    clear(*queue);
    const CCSafeObject<Dictionary> healed = copyOf(call.player.section("_treated"));
    call.player.section("_treated").removeAllObjects();
    return discharge(call.player, *healed, call.pushes);
}

void cancelHealing(Player& player, const Dictionary&) {
    Dictionary& treated = player.section("_treated");
    for (auto& [id, count] : treated) add(player, "_wounded", std::string(id.view()), treated.getInt(id.view()));
    treated.removeAllObjects();
}

static Dictionary* dismissWounded(Call& call) {
    const std::string id = call.params.getString("id");
    const int count = call.params.getInt("num");
    if (count < 1 || count > countIn(call.player, "_wounded", id)) return refusal("E100085");
    add(call.player, "_wounded", id, -count);
    Dictionary* reply = Dictionary::create();
    reply->setObject(Array::create({patient(call.player, id)}), "hospital");
    return reply;
}

static constexpr HandlerRow handlers[] = {
    {"army.add", [](Call& call) { return train(call, kSoldiers, false); }},
    {"army.cd", [](Call& call) { return train(call, kSoldiers, true); }},
    {"army.complete", collect},
    {"army.fire", [](Call& call) { return dismiss(call, kSoldiers); }},
    {"fort.build", [](Call& call) { return train(call, kWallTraps, false); }},
    {"fort.build.done", collect},
    {"fort.cd", [](Call& call) { return train(call, kWallTraps, true); }},
    {"fort.destory", [](Call& call) { return dismiss(call, kWallTraps); }},
    {"hospital.cd", [](Call& call) { return heal(call, true); }},
    {"hospital.cure", [](Call& call) { return heal(call, false); }},
    {"hospital.cure.done", endHealing},
    {"hospital.fire", dismissWounded},
    {"user.armys", [](Call&) { return Dictionary::create(); }},  // costs and times that differ from the client's own rules: none
};
extern const std::span<const HandlerRow> armyHandlers = handlers;

static void startArmy(Player& player, double) {
    for (auto [unit, count] : startEntries("army")) add(player, "_units", std::to_string(unit), count);
}
static constexpr StartRow starts[] = {{startArmy}};
extern const std::span<const StartRow> armyStart = starts;

static Array* allUnits(Player& player, bool traps) {
    Array* all = Array::create();
    eachKind(traps, [&](const std::string& id, const Dictionary& record) {
        Dictionary* unit = copyOf(record);
        for (const char* key : {"name", "description", "icon", "kind", "buildId"}) unit->removeObjectForKey(key);  // clients have these
        unit->set("free", countIn(player, "_units", id));
        if (const Dictionary* queue = queueAtWork(player, queueOf(record));
            queue && queue->getDictionary("job")->getInt("itemId") == toInt(id)) {
            unit->set("train", queue->getDictionary("job")->getInt("num"));
            unit->setObject(queue->objectForKey("updateTime"), "finish");
        }
        all->addObject(unit);
    });
    return all;
}
static constexpr InitRow inits[] = {{[](Player& player, double, Dictionary& init) {
    init.setObject(allUnits(player, false), "army");
    init.setObject(allUnits(player, true), "fort");
    Array* wounded = patients(player, player.section("_wounded"));
    if (const Dictionary* queue = queueAtWork(player, kHealing))
        for (Dictionary* entry : rows(*wounded)) entry->setObject(queue->objectForKey("updateTime"), "finish");
    init.setObject(wounded, "hospital");
}}};
extern const std::span<const InitRow> armyInit = inits;

}  // namespace server
