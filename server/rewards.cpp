#include "rewards.h"
#include "deeds.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "server/lord/commander.h"
#include "stock.h"

namespace server {

void happened(Player& lord, const Deed& deed) {
    if (deed.amount <= 0) return;
    for (const DeedRow& row : rules().deeds) row.count(lord, deed);
}

// --- giving

Dictionary* rewardEntry(int type, Ref* value) {
    Dictionary* entry = Dictionary::create();
    entry->set("type", type);
    entry->setObject(value, "value");
    return entry;
}

static void tellAmount(Array& told, const Reward& reward, double total) {
    Dictionary* entry = rewardEntry(reward.type, number(double(reward.count)));
    entry->setObject(number(total), "total");
    told.addObject(entry);
}

// What the section "resource" holds, by type of reward.
constexpr struct {
    int type;
    const char *stored, *total;
} storedAmounts[] = {
    {Reward::kWood, "wood", "wood"},
    {Reward::kStone, "stone", "stone"},
    {Reward::kIron, "iron", "iron"},
    {Reward::kFood, "food", "food"},
    {Reward::kChip, "chip", "chip"},
    {Reward::kDiamond, "diamond", "diamond"},
    {Reward::kSilver, "silver", "money"},
};

static void giveStored(Player& lord, const Reward& reward, Array& told) {
    const char* key = std::ranges::find_if(storedAmounts, [&](auto& row) { return row.type == reward.type; })->stored;
    Dictionary& stores = lord.section("resource");
    stores.set(key, int(std::min<long long>(stores.getLong(key) + reward.count, INT_MAX)));
    tellAmount(told, reward, stores.getInt(key));
}

static void giveGold(Player& lord, const Reward& reward, Array& told) {
    addGold(lord, reward.count);
    tellAmount(told, reward, goldOf(lord));
}

static void giveExp(Player& lord, const Reward& reward, Array& told) {
    gainExp(lord, int(reward.count), lord.pushes);
    tellAmount(told, reward, lord.section("user").getInt("exp"));
}

static void givePower(Player& lord, const Reward& reward, Array& told) {
    Dictionary& user = lord.section("user");
    user.set("questpower", int(std::min<long long>(user.getLong("questpower") + reward.count, INT_MAX)));
    tellPower(lord, lord.pushes);
    tellAmount(told, reward, totalPowerOf(lord));
}

static void giveItem(Player& lord, const Reward& reward, Array& told) {
    if (!configGroup("goods")->has(std::to_string(reward.id))) return logWarn("server: no item {} to give", reward.id);
    Dictionary* item = addItem(lord, reward.id, int(reward.count));
    item->set("rewardAdd", int(reward.count));
    told.addObject(rewardEntry(reward.type, item));
}

void addRewardRules(Rules& rules) {
    for (auto& amount : storedAmounts) rules.add(GiveRow{amount.type, giveStored});
    rules.add(GiveRow{Reward::kGold, giveGold});
    rules.add(GiveRow{Reward::kExp, giveExp});
    rules.add(GiveRow{Reward::kGoods, giveItem});
    rules.add(GiveRow{Reward::kPower, givePower});
}

Rewards summed(const Rewards& rewards) {
    Rewards sums;
    for (const Reward& reward : rewards) {
        if (reward.count <= 0) continue;
        auto same = std::ranges::find_if(sums, [&](const Reward& sum) { return sum.type == reward.type && sum.id == reward.id; });
        if (same == sums.end()) same = sums.insert(same, {reward.type, reward.id, 0});
        same->count = std::min<long long>(same->count + std::min<long long>(reward.count, INT_MAX), INT_MAX);
    }
    return sums;
}

Array* give(Player& lord, const Rewards& rewards) {
    Rewards sums = summed(rewards);
    // EXP first: a new level brings items of its own, and the counts that are told must hold them.
    std::ranges::stable_partition(sums, [](const Reward& reward) { return reward.type == Reward::kExp; });
    Array* told = Array::create();
    for (const Reward& reward : sums) {
        const auto row = std::ranges::find(rules().gifts, reward.type, &GiveRow::type);
        if (row == rules().gifts.end()) logWarn("server: nobody gives rewards of type {}", reward.type);
        else row->give(lord, reward, *told);
    }
    return told;
}

void giveAndTell(Player& lord, const Rewards& rewards) {
    Dictionary* params = Dictionary::create();
    params->setObject(give(lord, rewards), "reward");
    tell(lord, "push.receive.reward", params);
}

// --- other forms of a list

Dictionary* totalsOf(const Array& given) {
    constexpr std::pair<int, const char*> lists[] = {{Reward::kGoods, "goods"}, {Reward::kGeneral, "general"}, {Reward::kEquip, "equip"}};
    Dictionary* totals = Dictionary::create();
    for (size_t i = 0; i < given.count(); ++i) {
        const Dictionary& entry = *given.getDictionary(i);
        const int type = entry.getInt("type");
        for (auto& amount : storedAmounts)
            if (amount.type == type) totals->setObject(entry.objectForKey("total"), amount.total);
        if (type == Reward::kGold) totals->setObject(entry.objectForKey("total"), "gold");
        for (auto [listed, name] : lists) {
            if (listed != type) continue;
            if (!totals->has(name)) totals->setObject(Array::create(), name);
            totals->getArray(name)->addObject(entry.objectForKey("value"));
        }
    }
    return totals;
}

Array* previewOf(const Rewards& rewards) {
    Array* shown = Array::create();
    for (const Reward& reward : summed(rewards)) {
        Ref* value = number(double(reward.count));
        if (reward.isThing()) {
            Dictionary* thing = Dictionary::create();
            thing->set("id", std::to_string(reward.id));
            thing->setObject(value, "num");
            value = thing;
        }
        shown->addObject(rewardEntry(reward.type, value));
    }
    return shown;
}

Rewards parseRewards(std::string_view text, long long times) {
    constexpr int kFirstItem = 10;
    Rewards rewards;
    for (std::string_view entry : splitText(text, "|")) {
        const auto parts = splitText(entry, ";"), what = splitText(parts[0], ":");
        if (parts.size() < 2) continue;
        const int first = toInt(what[0]);
        const long long count = (long long)toInt(parts[1]) * times;
        if (what.size() > 1) rewards.push_back({first, toInt(what[1]), count});
        else rewards.push_back(first < kFirstItem ? Reward{first, 0, count} : Reward::item(first, count));
    }
    return rewards;
}

}  // namespace server
