// Rewards that wait for those who come back: after three days away, or after an attack on their city. Each is paid once.
#include "dailyRewards.h"
#include "records/core/namedRewards.h"
#include "server/rewards.h"
#include "server/wire.h"

namespace server {

constexpr int kAway = 3;  // days

static Array& waitingRewards(Player& lord) { return lord.list("_pushRewards"); }

// The next of that kind; an attack is told before all else. The texts are keys, which clients look up in their own language.
static void addPushReward(Player& lord, const std::string& occasion = "back") {
    Dictionary& all = rewardsOfAllDays(lord);
    all.set("pushRewards", all.getInt("pushRewards") + 1);
    std::vector<const Dictionary*> records;
    for (auto& [id, record] : *configGroup("push_reward"))
        if (const auto* row = static_cast<Dictionary*>(record); row->getString("for") == occasion) records.push_back(row);
    if (records.empty()) return;
    std::ranges::sort(records, {}, [](auto* record) { return record->getInt("id"); });
    const Dictionary& record = *records[(all.getInt("pushRewards") - 1) % records.size()];
    Dictionary* reward = wireOf({{"actId", fmt::format("{}{}", occasion, all.getInt("pushRewards"))},
                                 {"title", record.getString("title")},
                                 {"contents", record.getString("contents")},
                                 {"reward", record.getString("reward")}});
    waitingRewards(lord).insertObject(reward, occasion == "back" ? waitingRewards(lord).count() : 0);
}

void consoleAbsent(Player& lord, bool hasHeld) {
    if (isOnline(lord.uid) || lord.isNeighbour()) return;
    Dictionary& all = rewardsOfAllDays(lord);
    const bool isFirst = !all.has("raidedSince") || all.getDouble("raidedSince") != lord.lastLogout();
    if (!isFirst && (hasHeld || all.getBool("wasLost"))) return;
    if (!isFirst) waitingRewards(lord).removeObjectAtIndex(0);
    setAll(all, {{"raidedSince", lord.lastLogout()}, {"wasLost", !hasHeld}});
    addPushReward(lord, hasHeld ? "held" : "lost");
}

static void fillPushRewards(Player& lord, double, Dictionary& init) {
    Dictionary& all = rewardsOfAllDays(lord);
    const int today = rewardDay(lord);
    if (all.has("lastSeen") && today - all.getInt("lastSeen") >= kAway) addPushReward(lord);
    all.set("lastSeen", today);
    init.setObject(&waitingRewards(lord), "pushActivity");
}

static Dictionary* takePushReward(Call& call) {
    Array& waiting = waitingRewards(call.player);
    for (size_t i = 0; i < waiting.count(); ++i) {
        const CCSafeObject<Dictionary> reward = waiting.getDictionary(i);
        if (reward->getString("actId") != call.params.getString("actId")) continue;
        waiting.removeObjectAtIndex(i);
        return wireOf("reward", give(call.player, namedRewardsOf(reward->getString("reward"))));
    }
    return refusal("88160027");
}

void addPushRewardRules(Rules& rules) {
    rules.add(HandlerRow{"activity.accept.reward", takePushReward});
    rules.add(InitRow{fillPushRewards});
    rules.add(WordRow{
        "pushreward", ": one more reward waits for the lord; clients learn of it at their next login", [](Order& order) -> const char* {
            addPushReward(order.player);
            return nullptr;
        }});
}

}  // namespace server
