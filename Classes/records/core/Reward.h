#pragma once
// One thing that is won, offered or asked for. The server says it in several ways; windows know only this one.
#include "engine/base/values.h"

struct Reward {
    // clang-format off
    enum Type { kWood, kStone, kIron, kFood, kSilver, kGold, kExp, kGoods, kGeneral, kPower, kHonor, kAlliancePoint, kChip, kDiamond, kEquip,
                kQueue = 17 };
    // clang-format on
    int type = kGoods;
    int id = 0;  // of an item, a general or a piece of equipment
    long long count = 0;

    static Reward item(int id, long long count = 1) { return {kGoods, id, count}; }
    // {"type", "value"} or {"t", "v", "id"}; a thing's "value" is its id, or has "id" or "itemId" and "rewardAdd", "num" or "count".
    static Reward from(const Dictionary& entry);
    bool isThing() const { return type == kGoods || type == kGeneral || type == kEquip; }
    bool operator==(const Reward&) const = default;
};
using Rewards = std::vector<Reward>;

Rewards rewardsOf(const Array* entries);  // null: none
Rewards itemRewardsOf(
    std::string_view text);  // "200101;2|8:240037;1", with the type of what is no item; an entry without id or count is left out
