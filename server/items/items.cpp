// Items: using and buying them. Speed-ups are used by their queues, boosts by their buildings.
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "engine/base/convert.h"
#include "server/queue/queues.h"
#include "server/stock.h"

namespace server {

constexpr const char* kNotYet = "E100008";

struct Use {
    Call& call;
    const Dictionary& item;
    int count;
    Dictionary* effects;  // for the reply
    int amount() const { return int(std::min<long long>(item.getLong("para") * count, INT_MAX)); }
};

// --- kinds of items: why one can't be used now (null: it can), and what it does

static const char* resourceLocked(const Use& use) {
    const int type = use.item.getInt("type2"), level = type == 2   ? switchOf("building_base", "k3")
                                                       : type == 1 ? switchOf("building_base", "k4")
                                                                   : 0;
    return highestLevel(use.call.player, kHeadquarters) < level ? "102196" : nullptr;
}
static void addResource(Use& use) {
    const int resource = use.item.getInt("type2");
    addAmount(use.call.player, resource, use.amount());
    Dictionary* total = Dictionary::create();
    total->set(resourceNames[resource], int(amountOf(use.call.player, resource)));
    use.call.push("push.city.refresh", total);
}

static void tellVip(Use& use) {
    Dictionary* vip = copyOf(use.call.player.section("vip"));
    for (const char* key : {"score", "vipEndTime", "nextDayScore", "loginDays"})
        if (!vip->has(key)) vip->set(key, 0);
    use.effects->setObject(vip, "vip");
}
static void addVip(Use& use) {
    if (use.item.getInt("type") == 6) addVipPoints(use.call.player, use.amount());
    else addVipTime(use.call.player, use.amount(), use.call.now);
    tellVip(use);
}

static void addExp(Use& use) { gainExp(use.call.player, use.amount(), use.call.pushes); }

// A state "id;seconds". Of one group only the strongest runs.
static std::pair<int, int> stateOf(const Dictionary& item) {
    const auto state = pairs(item.getString("para"));
    return state.empty() ? std::pair(0, 0) : state[0];
}
template <class Take> static void eachRival(Player& player, int state, double now, Take take) {
    const int group = configRecord(std::to_string(state))->getInt("group");
    const Dictionary& ends = player.section("effectState");
    for (const std::string& other : ends.allKeys())
        if (ends.getDouble(other) > now * 1000 && configRecord(other)->getInt("group") / 100 == group / 100)
            take(other, configRecord(other)->getInt("group") - group);
}
static const char* stateRefused(const Use& use) {
    bool isWeaker = false;
    const int state = stateOf(use.item).first;
    if (state <= 0) return kNotYet;
    eachRival(use.call.player, state, use.call.now, [&](const std::string&, int more) { isWeaker |= more > 0; });
    return isWeaker ? "101433" : nullptr;
}
static void startState(Use& use) {
    Player& player = use.call.player;
    const auto [state, seconds] = stateOf(use.item);
    const std::string id = std::to_string(state);
    Dictionary& ends = player.section("effectState");
    double since = inMilliseconds(use.call.now);
    eachRival(player, state, use.call.now, [&](const std::string& other, int) {
        if (other == id) since = ends.getDouble(id);
        else {
            ends.set(other, 0);
            use.effects->set("oldStatus", other);
        }
    });
    ends.setObject(number(since + double(seconds) * use.count * 1000), id);
    Dictionary* told = Dictionary::create();
    told->setObject(number(inMilliseconds(use.call.now)), "startTime");
    told->setObject(ends.objectForKey(id), id);
    use.effects->setObject(told, "effectState");

    const Dictionary& record = *configRecord(id);
    Array& status = player.list("status");
    for (Dictionary* old : rows(status))
        if (ends.getDouble(old->getString("stateId")) <= use.call.now * 1000 || old->getInt("stateId") == state) status.removeObject(old);
    if (record.getInt("effect") == 0) return;
    Dictionary* row = Dictionary::create();
    row->set("effNum", record.getInt("effect"));
    row->set("effVal", record.getInt("value"));
    row->set("stateId", state);
    status.addObject(row);
    use.effects->setObject(Array::create({row}), "status");
}

static void openBox(Use& use) {
    Array* rewards = Array::create();
    for (auto [item, count] : pairs(use.item.getString("para"))) {
        Dictionary* reward = Dictionary::create();
        reward->set("type", 7);
        reward->setObject(addItem(use.call.player, item, int(std::min<long long>((long long)count * use.count, INT_MAX))), "value");
        rewards->addObject(reward);
    }
    use.effects->setObject(rewards, "reward");
}

static Dictionary* rentedBuilder(Player& player) {
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == kBuilding && queue->getDouble("endTime") > 0) return queue;
    return nullptr;
}
static const char* noBuilder(const Use& use) { return rentedBuilder(use.call.player) ? nullptr : kNotYet; }
static void hireBuilder(Use& use) {
    Dictionary* queue = rentedBuilder(use.call.player);
    extendRent(*queue, use.amount(), use.call.now);
    for (auto& [key, value] : *queueInfo(use.call.player, *queue)) use.effects->setObject(value, key.view());
}

struct Kind {
    int type, type2;            // -1: any
    std::pair<int, int> items;  // from, to
    const char* (*refuse)(const Use& use);
    void (*apply)(Use& use);
};
constexpr std::pair<int, int> kAll{0, INT_MAX};
constexpr Kind kinds[] = {
    {1, -1, {200101, 200102}, noBuilder, hireBuilder},
    {3, 0, kAll, resourceLocked, addResource},
    {3, 1, kAll, resourceLocked, addResource},
    {3, 2, kAll, resourceLocked, addResource},
    {3, 3, kAll, resourceLocked, addResource},
    {3, 12, kAll, nullptr, addVip},
    {3, 16, kAll, nullptr, addExp},
    {4, -1, kAll, stateRefused, startState},
    {5, -1, kAll, nullptr, openBox},
    {6, 11, kAll, nullptr, addVip},
};

static const Kind* kindOf(const Dictionary& item) {
    const int id = item.getInt("id");
    for (auto& kind : kinds)
        if (kind.type == item.getInt("type") && (kind.type2 < 0 || kind.type2 == item.getInt("type2")) && id >= kind.items.first &&
            id <= kind.items.second)
            return &kind;
    return nullptr;
}

// --- requests

static const char* whyUnused(const Use& use) {
    const Kind* kind = kindOf(use.item);
    if (!kind) return kNotYet;
    return kind->refuse ? kind->refuse(use) : nullptr;
}
static Dictionary* apply(Use& use) {
    const int id = use.item.getInt("id");
    addItem(use.call.player, id, -use.count);
    kindOf(use.item)->apply(use);
    Dictionary* reply = Dictionary::create();
    reply->set("itemId", id);
    reply->set("count", itemCount(use.call.player, id));
    use.effects->set("remainGold", goldOf(use.call.player));
    reply->setObject(use.effects, "itemEffectObj");
    return reply;
}

static Dictionary* useItem(Call& call) {
    const int item = itemOfUuid(call.player, call.params.getString("uuid")), count = call.params.getInt("num", 1);
    if (count < 1 || count > itemCount(call.player, item)) return refusal("102198");
    Use use{call, *configRecord(std::to_string(item)), count, Dictionary::create()};
    if (const char* why = whyUnused(use)) return refusal(why);
    return apply(use);
}

// Null when paid.
static const char* buy(Call& call, const Dictionary& item, int count) {
    if (count < 1 || count > 100000 || !item.getBool("onsale") || item.getInt("price") <= 0) return kNotYet;
    if (highestLevel(call.player, kHeadquarters) < item.getInt("lv")) return "102196";
    const long long price = (long long)item.getInt("price") * count;
    if (price > goldOf(call.player)) return "E100001";
    addGold(call.player, -price);
    return nullptr;
}

static Dictionary* buyItem(Call& call) {
    const Dictionary& item = *configRecord(call.params.getString("itemId"));
    const int count = call.params.getInt("num", 1);
    if (const char* why = buy(call, item, count)) return refusal(why);
    Dictionary* reply = Dictionary::create();
    reply->setObject(addItem(call.player, item.getInt("id"), count), "item");
    reply->set("remainGold", goldOf(call.player));
    return reply;
}

static Dictionary* buyAndUse(Call& call) {
    Use use{call, *configRecord(call.params.getString("itemId")), call.params.getInt("num", 1), Dictionary::create()};
    if (const char* why = whyUnused(use)) return refusal(why);
    if (const char* why = buy(call, use.item, use.count)) return refusal(why);
    addItem(call.player, use.item.getInt("id"), use.count);
    return apply(use);
}

static constexpr HandlerRow handlers[] = {
    {"item.buy", buyItem},
    {"item.buyAndUse", buyAndUse},
    {"item.use", useItem},
};
extern const std::span<const HandlerRow> itemHandlers = handlers;

static void startItems(Player& player, double now) {
    for (auto [item, count] : startEntries("item")) addItem(player, item, count);
    for (auto [state, seconds] : startEntries("state"))
        player.section("effectState").setObject(number(inMilliseconds(now) + seconds * 1000.), std::to_string(state));
}
static constexpr StartRow starts[] = {{startItems}};
extern const std::span<const StartRow> itemStart = starts;

}  // namespace server
