#include "states.h"
#include "engine/base/convert.h"
#include "server/deeds.h"
#include "server/marches/march.h"
#include "server/stock.h"
#include "server/store/vip.h"

namespace server {

static const Dictionary& stateRecord(int state) { return *configRecord(std::to_string(state)); }

double stateEnd(const Player& lord, int state) { return lord.section("effectState").getDouble(std::to_string(state)); }

bool hasState(const Player& lord, int state, double now) {
    const double end = stateEnd(lord, state);
    return end < 0 || end > now * 1000;
}

static std::vector<int> runningStates(const Player& lord, double now) {
    std::vector<int> states;
    for (auto& [key, end] : lord.section("effectState"))
        if (const auto* value = dynamic_cast<ValueObject*>(end); value && (value->doubleValue() < 0 || value->doubleValue() > now * 1000))
            states.push_back(toInt(key.view()));
    return states;
}

int stateOfKind(const Player& lord, int kind, double now) {
    for (int state : runningStates(lord, now))
        if (stateRecord(state).getInt("type2") == kind) return state;
    return 0;
}

static double nextEffectEnd(Player& lord) {
    double next = 0;
    const auto take = [&](double end) {
        if (end / 1000 > turnTime() && (next == 0 || end / 1000 < next)) next = end / 1000;
    };
    take(vipOf(lord).end);
    const Dictionary& ends = lord.section("effectState");
    for (const std::string& state : ends.allKeys()) take(ends.getDouble(state));
    return next;
}

// {effect, value}; one value serves all of its effects.
static std::vector<std::pair<int, int>> effectsOfState(int state) {
    const std::string effects = stateRecord(state).getString("effect"), valueText = stateRecord(state).getString("value");
    const auto values = splitText(valueText, "|");
    std::vector<std::pair<int, int>> all;
    for (std::string_view effect : splitText(effects, "|"))
        if (toInt(effect) > 0) all.emplace_back(toInt(effect), toInt(values[std::min(all.size(), values.size() - 1)]));
    return all;
}

static double stateEffect(const Player& lord, int number, double now) {
    double sum = 0;
    for (const Dictionary* row : rows(lord.list("status")))
        if (row->getInt("effNum") == number && hasState(lord, row->getInt("stateId"), now)) sum += row->getInt("effVal");
    return sum;
}

static void addStatusRows(Array& status, int state) {
    for (auto [effect, value] : effectsOfState(state)) {
        Dictionary* row = Dictionary::create();
        row->set("effNum", effect);
        row->set("effVal", value);
        row->set("stateId", state);
        status.addObject(row);
    }
}

// --- beginning and ending

// The states of a group exclude each other, and the higher number is the stronger one.
static std::vector<int> rivalsOf(Player& lord, int state) {
    const int group = stateRecord(state).getInt("group") / 100;
    if (group == 0) return {};
    std::vector<int> rivals = runningStates(lord, turnTime());
    std::erase_if(rivals, [&](int other) { return other == state || stateRecord(other).getInt("group") / 100 != group; });
    return rivals;
}

const char* whyNotState(Player& lord, int state) {
    const Dictionary& record = stateRecord(state);
    if (!configGroup("status")->has(std::to_string(state)) || stateEnd(lord, state) < 0) return "E100008";
    for (int rival : rivalsOf(lord, state))
        if (stateRecord(rival).getInt("group") > record.getInt("group")) return "101433";
    return nullptr;
}

static void forgetEffects(Player& lord, int state) {
    for (Dictionary* row : rows(lord.list("status")))
        if (row->getInt("stateId") == state) lord.list("status").removeObject(row);
}

static void forgetState(Player& lord, int state) {
    forgetEffects(lord, state);
    lord.section("effectState").removeObjectForKey(std::to_string(state));
    lord.section("_stateStarts").removeObjectForKey(std::to_string(state));
}

Dictionary* startState(Player& lord, int state, double seconds, bool anew) {
    if (anew) forgetState(lord, state);
    const std::string id = std::to_string(state);
    const double now = inMilliseconds(turnTime());
    Dictionary *told = Dictionary::create(), *ends = Dictionary::create();
    for (int rival : rivalsOf(lord, state)) {
        forgetState(lord, rival);
        if (told->has("oldStatus")) ends->set(std::to_string(rival), 0);  // that key names only one
        else told->set("oldStatus", std::to_string(rival));
    }
    const bool isEndless = seconds < 0 || stateEnd(lord, state) < 0;
    Ref* end = number(isEndless ? kForGood : std::max(now, stateEnd(lord, state)) + seconds * 1000);
    lord.section("effectState").setObject(end, id);
    lord.section("_stateStarts").setObject(number(now), id);
    ends->setObject(number(now), "startTime");
    ends->setObject(end, id);
    told->setObject(ends, "effectState");
    Array* status = Array::create();
    addStatusRows(*status, state);
    forgetEffects(lord, state);
    addStatusRows(lord.list("status"), state);
    if (status->count()) told->setObject(status, "status");
    if (stateRecord(state).getInt("type2") == kShieldKind) happened(lord, {Deed::shielded, 1, state});
    return told;
}

void dropState(Player& lord, int state) { forgetState(lord, state); }

void endState(Player& lord, int state) {
    if (!hasState(lord, state)) return;
    forgetState(lord, state);
    Dictionary* told = Dictionary::create();
    told->set("oldStatus", std::to_string(state));
    tell(lord, "status.push", told);
}

// --- requests

static Dictionary* showStates(Call& call) {
    Array* all = Array::create();
    for (int state : runningStates(call.player, call.now)) {
        const double start = call.player.section("_stateStarts").getDouble(std::to_string(state));
        Dictionary* entry = Dictionary::create();
        entry->set("stateId", std::to_string(state));
        entry->set("type2", stateRecord(state).getInt("type2"));
        entry->setObject(number(start > 0 ? start : call.player.section("user").getDouble("regTime")), "startTime");
        entry->setObject(number(stateEnd(call.player, state)), "endTime");
        all->addObject(entry);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(all, "statusItems");
    return reply;
}

// Only a skin may be taken off: nobody sheds a missile's fallout so.
static Dictionary* removeState(Call& call) {
    const int state = call.params.getInt("statusId");
    if (stateRecord(state).getInt("type2") != kSkinKind || !hasState(call.player, state)) return refusal(kOddRequest);
    forgetState(call.player, state);
    tellCityMarks(call.player);
    return Dictionary::create();
}

static void fillStates(Player& lord, double now, Dictionary& init) {
    Dictionary* ends = copyOf(lord.section("effectState"));
    for (auto& [key, end] : lord.section("effectState"))
        if (dynamic_cast<ValueObject*>(end) && !hasState(lord, toInt(key.view()), now)) ends->removeObjectForKey(key.view());
    Array* status = Array::create();
    for (Dictionary* row : rows(lord.list("status")))
        if (hasState(lord, row->getInt("stateId"), now)) status->addObject(row);
    init.setObject(ends, "effectState");
    init.setObject(status, "status");
}

static const char* orderState(Order& order) {
    const int state = order.number(0), seconds = order.number(1, 3600);
    if (!configGroup("status")->has(order.word(0))) return "no such state";
    endState(order.player, state);
    if (seconds != 0) tell(order.player, "status.push", startState(order.player, state, seconds));
    return nullptr;
}

void addStateRules(Rules& rules) {
    rules.add(HandlerRow{"show.status.item", showStates});
    rules.add(HandlerRow{"status.remove", removeState});
    rules.add(EffectRow{stateEffect});
    rules.add(SettleRow{[](Player&, double, std::vector<Message>&) {}, nextEffectEnd});  // for what follows from it
    rules.add(InitRow{fillStates});
    rules.add(StartRow{[](Player& lord, double now) {
        for (auto [state, seconds] : startEntries("state"))
            lord.section("effectState").setObject(number(inMilliseconds(now) + seconds * 1000.), std::to_string(state));
    }});
    rules.add(WordRow{"state", "ID SECONDS: starts a state; 0 ends it, -1 is for good", orderState});
}

}  // namespace server
