// What the city's zombies drop. Clients draw it, so each reward is checked against the table that they draw from.
#include "engine/base/convert.h"
#include "exploration.h"
#include "server/deeds.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {
namespace {

Dictionary& zombiesOfToday(Player& lord) { return todays(lord, "_zombies"); }  // {items, gold, resources}

const Dictionary& zombieRules() { return *configRecord("1000"); }

// The reward that is asked for; its count is 0 when nobody could draw it.
Reward drawnGold(int, int count) {
    const std::string bounds = zombieRules().getString("reward_diamond");
    return {Reward::kGold, 0, count <= toInt(splitText(bounds, ",").back()) ? count : 0};
}
Reward drawnItem(int id, int count) {
    const std::string items = zombieRules().getString("reward_item");
    return Reward::item(id, count == 1 && std::ranges::count(splitText(items, ","), std::to_string(id)) ? 1 : 0);
}
Reward drawnResource(int id, int count) {
    const std::string all = zombieRules().getString("reward_resources1");
    for (std::string_view entry : splitText(all, ","))
        if (const auto parts = splitText(entry, "|"); parts.size() == 2 && toInt(parts[0]) == id && count <= toInt(parts[1]))
            return {id, 0, count};
    return {id, 0, 0};
}

struct Sort {
    int type;           // of the request
    const char* count;  // today's, in his record
    int limit;          // its place in "reward_limit"
    Reward (*of)(int id, int count);
};
constexpr Sort sorts[] = {
    {0, "gold", 1, drawnGold},
    {1, "items", 0, drawnItem},
    {2, "resources", 2, drawnResource},
};

Dictionary* onZombie(Call& call) {
    const int type = call.params.getInt("type", -1), count = call.params.getInt("num");
    const auto sort = std::ranges::find(sorts, type, &Sort::type);
    if (sort == std::end(sorts) || count < 1) return refusal(kOddRequest);
    const Reward reward = sort->of(call.params.getInt("itemId"), count);
    Dictionary& today = zombiesOfToday(call.player);
    const std::string limits = zombieRules().getString("reward_limit");
    if (reward.count < 1 || today.getInt(sort->count) >= toInt(splitText(limits, ",")[size_t(sort->limit)])) return refusal(kOddRequest);
    today.set(sort->count, today.getInt(sort->count) + 1);
    give(call.player, {reward});
    happened(call.player, {Deed::killedZombie});
    Dictionary* reply = merged(wireOf({{"type", type}, {"gold", goldOf(call.player)}}), amounts(call.player));
    if (reward.type != Reward::kGoods) return reply;
    Dictionary* item = merged(addItem(call.player, reward.id, 0), wireOf("rewardAdd", reward.count));
    return merged(reply, wireOf("reward", wireOf("goods", Array::create({item}))));
}

void fillZombieLog(Player& lord, double, Dictionary& init) {
    const Dictionary& today = zombiesOfToday(lord);
    Dictionary* user = copyOf(*init.getDictionary("user"));
    user->set("zombieEventLog", fmt::format("{},{},{}", today.getInt("resources"), today.getInt("items"), today.getInt("gold")));
    init.setObject(user, "user");
}

}  // namespace

void addCityZombieRules(Rules& rules) {
    rules.add(HandlerRow{"zombie.event", onZombie});
    rules.add(InitRow{fillZombieLog});
}

}  // namespace server
