#include "Reward.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "records/fillRecord.h"

static long long firstNumberOf(const Dictionary& dict, std::initializer_list<const char*> keys, long long absent) {
    for (const char* key : keys)
        if (dict.has(key)) return dict.getLong(key);
    return absent;
}

Reward Reward::from(const Dictionary& entry) {
    Reward reward{int(firstNumberOf(entry, {"type", "t"}, kGoods))};
    const Dictionary* thing = entry.getDictionary(entry.has("value") ? "value" : "v");
    if (thing) {
        reward.id = int(firstNumberOf(*thing, {"itemId", "id"}, 0));
        reward.count = firstNumberOf(*thing, {"rewardAdd", "num", "count"}, 1);
        return reward;
    }
    reward.count = firstNumberOf(entry, {"value", "v", "num", "count"}, 1);
    if (!reward.isThing()) return reward;
    reward.id = int(firstNumberOf(entry, {"itemId", "id"}, 0));
    if (reward.id == 0) {
        reward.id = int(reward.count);
        reward.count = 1;
    }
    return reward;
}

Rewards rewardsOf(const Array* entries) {
    Rewards rewards;
    eachDictionary(entries, [&](const Dictionary& entry) { rewards.push_back(Reward::from(entry)); });
    return rewards;
}

Rewards itemRewardsOf(std::string_view text) {
    Rewards rewards;
    for (std::string_view entry : splitText(text, "|")) {
        const auto parts = splitText(entry, ";"), what = splitText(parts[0], ":");
        if (parts.size() >= 2 && what.size() == 2) rewards.push_back({toInt(what[0]), toInt(what[1]), toLong(parts[1])});
        else if (parts.size() >= 2 && toInt(parts[0]) > 0 && toLong(parts[1]) > 0)
            rewards.push_back(Reward::item(toInt(parts[0]), toLong(parts[1])));
        else if (!entry.empty()) logWarn("items: \"{}\" is no id with a count", entry);
    }
    return rewards;
}
