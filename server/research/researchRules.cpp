#include "records/research/researchRules.h"
#include "engine/base/convert.h"
#include "science.h"
#include "server/city/city.h"
#include "server/city/defence.h"
#include "server/deeds.h"
#include "server/items/states.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "server/stock.h"
#include "server/wire.h"
#include <map>

namespace server {

// Levels stand in the state's "_science", by science. Condition values are a science (hundreds) or building type (thousands) plus a level.
static const Dictionary& levelRecord(int science, int level) { return *configRecord(std::to_string(science + level)); }
static bool isScience(int science) { return science > 0 && science % 100 == 0 && levelRecord(science, 1).getInt("itemId") == science; }

int scienceLevel(const Player& player, int science) { return player.section("_science").getInt(std::to_string(science)); }

template <class Take> static void eachLevel(const Player& player, Take take) {
    for (auto& [science, level] : player.section("_science")) take(toInt(science.view()), static_cast<ValueObject*>(level)->intValue());
}

static int lastLevel(int science) { return levelRecord(science, 1).getInt("max_lv"); }
static const Dictionary& fieldOf(int science) { return *configRecord(configRecord(std::to_string(science))->getString("tab")); }

static std::vector<int> numbersIn(const std::string& text, const char* separator) {
    std::vector<int> all;
    for (std::string_view part : splitText(text, separator))
        if (toInt(part) > 0) all.push_back(toInt(part));
    return all;
}

static bool isComplete(const Player& player, const Dictionary& field) {
    const std::vector<int> sciences = numbersIn(field.getString("science"), ";");
    return !sciences.empty() && std::ranges::all_of(sciences, [&](int id) { return scienceLevel(player, id) >= lastLevel(id); });
}

template <class Take> static void eachField(Take take) {
    for (auto& [id, field] : *configGroup("scienceType")) take(*static_cast<Dictionary*>(field));
}

// Every turn asks for some effects, so those of each science are read only once.
static const std::vector<int>& sciencesWith(int effect) {
    static const auto all = [] {
        std::map<int, std::vector<int>> sciences;
        for (auto& [id, record] : *configGroup("science2"))
            for (int each : numbersIn(levelRecord(toInt(id.view()), 1).getString("para1"), "|")) sciences[each].push_back(toInt(id.view()));
        return sciences;
    }();
    static const std::vector<int> none;
    const auto found = all.find(effect);
    return found == all.end() ? none : found->second;
}

double scienceEffect(const Player& player, int number) {
    if (player.section("_science").count() == 0) return 0;
    double sum = 0;
    for (int science : sciencesWith(number))
        if (const int level = scienceLevel(player, science)) sum += levelRecord(science, level).getInt("para2");
    eachField([&](const Dictionary& field) {
        for (auto [effect, amount] : pairs(field.getString("maxEffect")))
            if (effect == number && isComplete(player, field)) sum += amount;
    });
    return sum;
}

int sciencePower(const Player& player) {
    int sum = 0;
    eachLevel(player, [&](int science, int level) { sum += levelRecord(science, level).getInt("power"); });
    if (sum > 0) eachField([&](const Dictionary& field) { sum += isComplete(player, field) ? field.getInt("maxPower") : 0; });
    return sum;
}

static Dictionary* queueOfScience(Player& player, int science) {
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == kResearch && queue->has("job") && queue->getDictionary("job")->getInt("itemId") == science)
            return queue;
    return nullptr;
}

Dictionary* scienceInfo(Player& player, int science) {
    const int level = scienceLevel(player, science);
    const Dictionary &now = levelRecord(science, level), &next = levelRecord(science, level + 1);
    Dictionary* info = Dictionary::create();
    info->set("itemId", science);
    info->set("level", level);
    info->set("valid", true);
    info->set("max_lv", lastLevel(science));
    info->set("para1", levelRecord(science, 1).getString("para1"));
    info->set("para2", now.getString("para2", "0"));
    info->set("nextPara2", next.getString("para2"));
    info->set("time_research", next.getInt("time_research"));
    for (const char* key : {"research_need", "goods_need", "building_condition", "science_condition"}) info->set(key, next.getString(key));
    if (Dictionary* queue = queueOfScience(player, science)) info->setObject(queue->objectForKey("updateTime"), "cd");
    return info;
}

static Array* allSciences(Player& player) {
    Array* all = Array::create();
    for (auto& [id, record] : *configGroup("science2"))
        if (isScience(toInt(id.view()))) all->addObject(scienceInfo(player, toInt(id.view())));
    return all;
}

// --- research

static bool hasScience(Player& player, int condition) { return scienceLevel(player, condition / 100 * 100) >= condition % 100; }

// Its own conditions, and its field's "lock": "1;11|794103" asks for the institute at 11 and for a science.
static bool isReady(Player& player, const Dictionary& record, int institute) {
    for (int need : numbersIn(record.getString("science_condition"), ";"))
        if (!hasScience(player, need)) return false;
    for (int need : numbersIn(record.getString("building_condition"), "|"))
        if ((need / 1000 * 1000 == kInstitute ? institute : highestLevel(player, need / 1000 * 1000)) < need % 1000) return false;
    const std::string lock = fieldOf(record.getInt("itemId")).getString("lock");
    return std::ranges::all_of(splitText(lock, "|"), [&](std::string_view condition) {
        const std::vector<int> parts = numbersIn(std::string(condition), ";");
        return parts.size() == 1 ? hasScience(player, parts[0]) : parts.size() != 2 || parts[0] != 1 || institute >= parts[1];
    });
}

// "science.research" takes a queue and its time; "science.directly" has it at once for gold. Gold buys resources, but no items.
static Dictionary* research(Call& call, bool atOnce) {
    Player& player = call.player;
    const int science = call.params.getInt("itemId");
    if (!isScience(science)) return refusal(kOddRequest);
    const Dictionary& record = levelRecord(science, scienceLevel(player, science) + 1);
    if (record.getInt("itemId") != science || !isReady(player, record, highestLevel(player, kInstitute))) return refusal("102196");
    Dictionary* queue = atOnce ? nullptr : freeQueue(player, kResearch, call.now);
    if (queueOfScience(player, science) || (!atOnce && !queue)) return refusal("102152");

    const auto bonus = [&](int number) { return effect(player, number, call.now); };
    const int seconds = int(researchRules::seconds(record.getInt("time_research"), bonus));
    Price price;
    for (auto [resource, amount] : pairs(record.getString("research_need")))
        if (resource >= 0 && resource < 4) price.resources[resource] += researchRules::amount(resource, amount, bonus);
    for (auto [item, count] : pairs(record.getString("goods_need")))
        if (itemCount(player, item) < (price.items[item] += count)) return refusal("102198");
    const int offered = call.params.getInt("gold"), goldBefore = goldOf(player);
    if (const char* why = charge(player, price, atOnce || offered > 0, atOnce ? goldForTime(seconds) : 0)) return refusal(why);
    if (!atOnce && goldBefore - goldOf(player) > std::max(0, offered)) return refusal("science_price_changed");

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

// The wall grows by what a level adds to the city's defence.
static void setScienceLevel(Player& player, int science, int level) {
    const double before = scienceEffect(player, effectIds::kDefence);
    player.section("_science").set(std::to_string(science), level);
    strengthen(player, int(scienceEffect(player, effectIds::kDefence) - before));
}

void finishScience(Player& player, const Dictionary& job, double, std::vector<Message>& pushes) {
    const int science = job.getInt("itemId"), powerBefore = sciencePower(player);
    setScienceLevel(player, science, scienceLevel(player, science) + 1);
    tellPower(player, pushes);
    happened(player, {Deed::researched, 1, science, scienceLevel(player, science)});
    happened(player, {Deed::gainedPower, sciencePower(player) - powerBefore, Deed::researched});
    if (const Dictionary& field = fieldOf(science); isComplete(player, field)) {
        Dictionary* news = Dictionary::create();
        news->set("id", field.getString("id"));
        leaveWord(player.uid, "push.science.group.max", news);
    }
}

// The client's word that its time is up.
static Dictionary* finishResearch(Call& call) {
    const int science = call.params.getInt("itemId");
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!isScience(science) || !queue || queue->getInt("type") != kResearch) return refusal(kOddRequest);
    if (const CCSafeObject<Dictionary> job = queue->getDictionary("job"); job && job->getInt("itemId") == science) {
        if (!isOver(*queue, call.now)) return refusal(kOddRequest);
        clear(*queue);
        finishScience(call.player, *job, call.now, call.pushes);
    }
    Dictionary* reply = scienceInfo(call.player, science);
    reply->set("sciencePower", sciencePower(call.player));
    return reply;
}

static void fillSciences(Player& player, double, Dictionary& init) {
    init.setObject(allSciences(player), "science");
    Dictionary* effects = Dictionary::create();
    const auto add = [&](int effect, int amount) {
        effects->set(std::to_string(effect), effects->getInt(std::to_string(effect)) + amount);
    };
    eachLevel(player, [&](int science, int level) {
        const Dictionary& record = levelRecord(science, level);
        for (int effect : numbersIn(record.getString("para1"), "|")) add(effect, record.getInt("para2"));
    });
    eachField([&](const Dictionary& field) {
        if (!isComplete(player, field)) return;
        for (auto [effect, amount] : pairs(field.getString("maxEffect"))) add(effect, amount);
    });
    init.setObject(effects, "effect");
}

std::string signScience(Player& player) { return player.state->getString("_signScience", switches().getString("sign_science")); }

// --- the mad scientist

constexpr int kScientistState = 503269;

Dictionary* scientistVisit(Player& player, bool needShow) {
    const Dictionary& state = *configRecord(std::to_string(kScientistState));
    Dictionary *visit = copyOf(player.section("_scientist")), *bonuses = Dictionary::create();
    bonuses->set(state.getString("effect"), state.getInt("value"));
    visit->setObject(Array::create({bonuses}), "activityEffects");
    visit->set("madType", 0);
    visit->set("needShow", int(needShow));
    return visit;
}

void startScientistVisit(Player& player, double end) {
    // A visit doesn't add to the one before.
    endState(player, kScientistState);
    tell(player, "status.push", startState(player, kScientistState, end - turnTime()));
    player.section("_scientist").setObject(number(inMilliseconds(turnTime())), "buffStartTime");
    player.section("_scientist").setObject(number(stateEnd(player, kScientistState)), "buffEndTime");
    leaveWord(player.uid, "push.MadScientist.buff", scientistVisit(player, true));
}

static Dictionary* renewedVisit(Player& player) {
    return hasState(player, kScientistState, turnTime()) ? scientistVisit(player, true) : nullptr;
}

// --- samples and the driver

// Smaller cities have researched nothing, so their figures are the plain ones.
static void sampleSciences(Player& player, int level, double) {
    constexpr int kFrom = 20, kBehind = 5;
    bool grew = level >= kFrom;
    while (grew) {
        grew = false;
        for (auto& [id, row] : *configGroup("science2")) {
            const int science = toInt(id.view());
            int reached = scienceLevel(player, science);
            while (reached < lastLevel(science) && isReady(player, levelRecord(science, reached + 1), level - kBehind)) ++reached;
            if (reached == scienceLevel(player, science)) continue;
            setScienceLevel(player, science, reached);
            grew = true;
        }
    }
}

static const char* orderScience(Order& order) {
    const int id = order.number(0), level = order.number(1, -1);
    if (isScience(id)) {
        if (level < 0 || level > lastLevel(id)) return "no such level";
        setScienceLevel(order.player, id, level);
        return nullptr;
    }
    if (!configGroup("scienceType")->has(order.word(0))) return "no such science or field";
    const std::vector<int> sciences = numbersIn(configRecord(order.word(0))->getString("science"), ";");
    for (int science : sciences) setScienceLevel(order.player, science, lastLevel(science) - (science == sciences.back()));
    return nullptr;
}

constexpr WordRow scienceWords[] = {
    {"science", "ID LEVEL | FIELD: sets a level, or all of a field but its very last; seen after `login`", orderScience},
    {"scientist",
     "SECONDS: the mad scientist comes for so long",
     [](Order& order) -> const char* {
         if (order.number(0) <= 0) return "for how many seconds?";
         startScientistVisit(order.player, order.now + order.number(0));
         return nullptr;
     }},
    {"sign_science",
     "IDS: checking in needs these sciences, parted by commas; seen after `login`",
     [](Order& order) -> const char* {
         std::string ids = order.word(0);
         std::ranges::replace(ids, ',', ';');
         order.player.state->set("_signScience", ids);
         return nullptr;
     }},
};

constexpr HandlerRow scienceHandlers[] = {
    {"science.data.init", [](Call& call) { return wireOf("science", allSciences(call.player)); }},
    {"science.directly", [](Call& call) { return research(call, true); }},
    {"science.research", [](Call& call) { return research(call, false); }},
    {"science.upgrade", finishResearch},
};

void addResearchRules(Rules& rules) {
    rules.add(scienceHandlers);
    rules.add(scienceWords);
    rules.add(InitRow{fillSciences});
    rules.add(SampleRow{sampleSciences});
    rules.add(LateWordRow{"push.MadScientist.buff", renewedVisit});
    rules.add(EffectRow{[](const Player& player, int number, double) { return scienceEffect(player, number); }});
}

}  // namespace server
