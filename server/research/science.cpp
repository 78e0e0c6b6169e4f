#include "science.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "server/city/defence.h"
#include "engine/base/convert.h"
#include "server/queue/queues.h"
#include "server/deeds.h"
#include "server/stock.h"

namespace server {

// Levels stand in the state's "_science", by science. Condition values are a science (hundreds) or building type (thousands) plus a level.
static const Dictionary& levelRecord(int science, int level) { return *configRecord(std::to_string(science + level)); }
static bool isScience(int science) { return science > 0 && science % 100 == 0 && levelRecord(science, 1).getInt("itemId") == science; }

int scienceLevel(Player& player, int science) { return player.section("_science").getInt(std::to_string(science)); }

template <class Take> static void eachLevel(Player& player, Take take) {
    for (auto& [science, level] : player.section("_science")) take(toInt(science.view()), static_cast<ValueObject*>(level)->intValue());
}

double scienceEffect(Player& player, int number) {
    double sum = 0;
    eachLevel(player, [&](int science, int level) {
        const Dictionary& record = levelRecord(science, level);
        const std::string effects = record.getString("para1");
        for (std::string_view effect : splitText(effects, "|"))
            if (toInt(effect) == number) sum += record.getInt("para2");
    });
    return sum;
}

int sciencePower(Player& player) {
    int sum = 0;
    eachLevel(player, [&](int science, int level) { sum += levelRecord(science, level).getInt("power"); });
    return sum;
}

Dictionary* scienceInfo(Player& player, int science) {
    const int level = scienceLevel(player, science);
    const Dictionary &now = levelRecord(science, level), &next = levelRecord(science, level + 1);
    Dictionary* info = Dictionary::create();
    info->set("itemId", science);
    info->set("level", level);
    info->set("valid", true);
    info->set("max_lv", levelRecord(science, 1).getInt("max_lv"));
    info->set("para1", levelRecord(science, 1).getString("para1"));
    info->set("para2", now.getString("para2", "0"));
    info->set("nextPara2", next.getString("para2"));
    info->set("time_research", next.getInt("time_research"));
    for (const char* key : {"research_need", "goods_need", "building_condition", "science_condition"}) info->set(key, next.getString(key));
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == kResearch && queue->has("job") && queue->getDictionary("job")->getInt("itemId") == science)
            info->setObject(queue->objectForKey("updateTime"), "cd");
    return info;
}

static Array* allSciences(Player& player) {
    Array* all = Array::create();
    for (auto& [id, record] : *configGroup("science2"))
        if (isScience(toInt(id.view()))) all->addObject(scienceInfo(player, toInt(id.view())));
    return all;
}

// --- research

static bool isReady(Player& player, const Dictionary& record) {
    const std::string sciences = record.getString("science_condition"), buildings = record.getString("building_condition");
    for (std::string_view need : splitText(sciences, ";"))
        if (const int value = toInt(need); value > 0 && scienceLevel(player, value / 100 * 100) < value % 100) return false;
    for (std::string_view need : splitText(buildings, "|"))
        if (const int value = toInt(need); value > 0 && highestLevel(player, value / 1000 * 1000) < value % 1000) return false;
    return true;
}

static Price priceOf(Player& player, const Dictionary& record, double now) {
    constexpr int kAllCosts = 189, costEffects[] = {185, 188, 187, 186};  // by resource
    Price price;
    for (auto [resource, amount] : pairs(record.getString("research_need")))
        if (resource >= 0 && resource < 4)
            price.resources[resource] +=
                int(amount * (1 + effect(player, kAllCosts, now) / 100) * (1 + effect(player, costEffects[resource], now) / 100));
    for (auto [item, count] : pairs(record.getString("goods_need"))) price.items[item] += count;
    return price;
}

// "science.research" takes a queue and its time; "science.directly" has it at once for gold.
static Dictionary* research(Call& call, bool atOnce) {
    constexpr int kResearchSpeed = 69;
    Player& player = call.player;
    const int science = call.params.getInt("itemId");
    if (!isScience(science)) return refusal("E100085");
    const Dictionary& record = levelRecord(science, scienceLevel(player, science) + 1);
    if (record.getInt("itemId") != science || !isReady(player, record)) return refusal("102196");
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == kResearch && queue->has("job") && queue->getDictionary("job")->getInt("itemId") == science)
            return refusal("102152");
    const int seconds = shortened(record.getInt("time_research"), effect(player, kResearchSpeed, call.now));
    Dictionary* queue = atOnce ? nullptr : freeQueue(player, kResearch, call.now);
    if (!atOnce && !queue) return refusal("102152");
    const Price price = priceOf(player, record, call.now);
    if (const char* why = charge(player, price, atOnce || call.params.getInt("gold") > 0, atOnce ? goldForTime(seconds) : 0))
        return refusal(why);

    Dictionary* job = Dictionary::create();
    job->set("itemId", science);
    Dictionary* reply;
    if (atOnce) {
        finishScience(player, *job, call.now, call.pushes);
        reply = scienceInfo(player, science);
        reply->set("sciencePower", sciencePower(player));
    } else {
        job->setObject(price.toRecord(), "paid");
        begin(*queue, call.now, seconds, job);
        reply = Dictionary::create();
        reply->setObject(queueInfo(player, *queue), "queue");
    }
    reply->set("gold", goldOf(player));
    reply->setObject(amounts(player), "resource");
    return reply;
}

void finishScience(Player& player, const Dictionary& job, double, std::vector<Message>& pushes) {
    constexpr int kDefence = 125;  // an effect
    const int science = job.getInt("itemId");
    const double before = scienceEffect(player, kDefence);
    const int powerBefore = sciencePower(player);
    player.section("_science").set(std::to_string(science), scienceLevel(player, science) + 1);
    strengthen(player, int(scienceEffect(player, kDefence) - before));
    tellPower(player, pushes);
    happened(player, {Deed::researched, 1, science, scienceLevel(player, science)});
    happened(player, {Deed::gainedPower, sciencePower(player) - powerBefore, Deed::researched});
}

// The client's word that its time is up.
static Dictionary* finishResearch(Call& call) {
    const int science = call.params.getInt("itemId");
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!isScience(science) || !queue || queue->getInt("type") != kResearch) return refusal("E100085");
    if (const CCSafeObject<Dictionary> job = queue->getDictionary("job"); job && job->getInt("itemId") == science) {
        if (!isOver(*queue, call.now)) return refusal("E100085");
        clear(*queue);
        finishScience(call.player, *job, call.now, call.pushes);
    }
    Dictionary* reply = scienceInfo(call.player, science);
    reply->set("sciencePower", sciencePower(call.player));
    return reply;
}

static Dictionary* tellSciences(Call& call) {
    Dictionary* reply = Dictionary::create();
    reply->setObject(allSciences(call.player), "science");
    return reply;
}

static constexpr HandlerRow handlers[] = {
    {"science.data.init", tellSciences},
    {"science.directly", [](Call& call) { return research(call, true); }},
    {"science.research", [](Call& call) { return research(call, false); }},
    {"science.upgrade", finishResearch},
};
extern const std::span<const HandlerRow> scienceHandlers = handlers;

static constexpr InitRow inits[] = {{[](Player& player, double, Dictionary& init) {
    init.setObject(allSciences(player), "science");
    Dictionary* effects = Dictionary::create();
    eachLevel(player, [&](int science, int level) {
        const Dictionary& record = levelRecord(science, level);
        const std::string numbers = record.getString("para1");
        for (std::string_view number : splitText(numbers, "|"))
            if (toInt(number) > 0) effects->set(number, effects->getInt(number) + record.getInt("para2"));
    });
    init.setObject(effects, "effect");
}}};
extern const std::span<const InitRow> scienceInit = inits;

}  // namespace server
