// What comes with the time: crates for the day's time online, and supplies that are counted from claim to claim.
#include "dailyRewards.h"
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/events/calendar.h"
#include "server/payment/monthCards.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

// --- time online

static int onlineToday(Player& lord) {  // seconds
    const Dictionary& today = rewardsOfToday(lord);
    const double since = rewardsOfAllDays(lord).getDouble("onlineSince");
    return today.getInt("online") + (since > 0 ? std::max(0, int(turnTime() - std::max(since, today.getDouble("start")))) : 0);
}

static void startCounting(Player& lord, double now) {
    if (lord.isNeighbour()) return;
    rewardsOfToday(lord);
    rewardsOfAllDays(lord).setObject(number(std::floor(now)), "onlineSince");
}

static void stopCounting(Player& lord, double) {
    if (lord.isVisitor || lord.isNeighbour()) return;
    rewardsOfToday(lord).set("online", onlineToday(lord));
    rewardsOfAllDays(lord).removeObjectForKey("onlineSince");
    rewardsOfAllDays(lord).set("lastSeen", rewardDay(lord));
}

static std::vector<const Dictionary*> crates() {
    std::vector<const Dictionary*> all;
    for (auto& [id, record] : *configGroup("online_crate")) all.push_back(static_cast<Dictionary*>(record));
    std::ranges::sort(all, {}, [](auto* crate) { return crate->getInt("level"); });
    return all;
}

static int secondsFor(int crate) { return switchOf("online_reward", ("k" + std::to_string(crate)).c_str()) * 60; }
static Rewards rewardsOfCrate(Player& lord, const Dictionary& crate) {
    return parseRewards(crate.getString("rewards"), 1 + highestLevel(lord, kHeadquarters) / crate.getInt("grows"));
}

static Dictionary* onlineTimes(Player& lord) {
    const int opened = rewardsOfToday(lord).getInt("crates");
    return wireOf({{"use", opened ? secondsFor(opened) : 0}, {"online", onlineToday(lord)}});
}

static Dictionary* listCrates(Call& call) {
    Dictionary* levels = wireOf("castleLV", highestLevel(call.player, kHeadquarters));
    for (const Dictionary* crate : crates())
        levels->setObject(previewOf(rewardsOfCrate(call.player, *crate)), "rewardID" + crate->getString("level"));
    return wireOf({{"onlineReward", onlineTimes(call.player)}, {"xml", levels}});
}

static Dictionary* openCrate(Call& call) {
    Dictionary& today = rewardsOfToday(call.player);
    const int next = today.getInt("crates") + 1;
    if (next > int(crates().size()) || call.params.getInt("online") * 60 != secondsFor(next) || onlineToday(call.player) < secondsFor(next))
        return merged(refusal("105085"), onlineTimes(call.player));
    today.set("crates", next);
    return wireOf(
        {{"onlineReward", onlineTimes(call.player)}, {"reward", give(call.player, rewardsOfCrate(call.player, *crates()[next - 1]))}});
}

// --- supplies

constexpr double kRepeats = 150;  // for so long a claim may be sent again by who never heard the answer

static const Dictionary& supplyOf(int claimed) {  // today's next one; the last row goes on
    std::vector<const Dictionary*> all;
    for (auto& [id, record] : *configGroup("supply")) all.push_back(static_cast<Dictionary*>(record));
    std::ranges::sort(all, {}, [](auto* supply) { return supply->getInt("number"); });
    static const CCSafeObject<Dictionary> none = Dictionary::create();
    return all.empty() ? *none : *all[std::min<size_t>(claimed, all.size() - 1)];
}

// What has been told of them holds over midnight; only the claims are counted anew each day.
static Dictionary& suppliesOf(Player& lord) { return lord.section("_supplies"); }

static double supplyTime(Player& lord) {
    Dictionary& supplies = suppliesOf(lord);
    if (!supplies.has("since")) supplies.setObject(number(std::floor(turnTime())), "since");
    return supplies.getDouble("since") + supplyOf(supplies.getInt("claims")).getInt("minutes") * 60;
}

static Dictionary* cargoOf(Player& lord) {
    const Dictionary& supply = supplyOf(suppliesOf(lord).getInt("claims"));
    return wireOf({{"rewardTime", supplyTime(lord) * 1000},
                   {"rewardInfo", fmt::format("goods,{},{}", supply.getString("item"), supply.getString("count"))}});
}

static Dictionary* suppliesReply(Player& lord, int item, int count) {
    Array* goods = Array::create(
        {wireOf({{"itemId", item}, {"uuid", "item" + std::to_string(item)}, {"count", itemCount(lord, item)}, {"rewardAdd", count}})});
    return wireOf({{"reward", wireOf("goods", goods)}, {"cargo", cargoOf(lord)}});
}

static Dictionary* takeSupplies(Call& call) {
    Dictionary& supplies = suppliesOf(call.player);
    if (call.now < supplyTime(call.player)) {
        if (supplies.has("item") && call.now < supplies.getDouble("since") + kRepeats)
            return suppliesReply(call.player, supplies.getInt("item"), supplies.getInt("count"));
        return merged(refusal("111094"), wireOf("cargo", cargoOf(call.player)));
    }
    const Dictionary& supply = supplyOf(supplies.getInt("claims"));
    const int item = supply.getInt("item"),
              count = supply.getInt("count") * (hasCardBenefit(call.player, CardBenefit::doubleSupplies) ? 2 : 1);
    give(call.player, {Reward::item(item, count)});
    const int day = rewardDay(call.player);
    supplies.set("claims", supplies.getInt("day") == day ? supplies.getInt("claims") + 1 : 1);
    supplies.set("day", day);
    supplies.setObject(number(std::floor(call.now)), "since");
    supplies.set("item", item);
    supplies.set("count", count);
    return suppliesReply(call.player, item, count);
}

// ---

constexpr HandlerRow onlineHandlers[] = {
    {"cargo.reward", takeSupplies},
    {"online.info", listCrates},
    {"online.reward", openCrate},
};

void addOnlineRewardRules(Rules& rules) {
    rules.add(onlineHandlers);
    addTimedEvent({.id = "57031"});
    rules.add(PresenceRow{startCounting, stopCounting});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) { init.setObject(cargoOf(lord), "cargo"); }});
    rules.add(
        WordRow{"supplies", ": the next supplies are ready; clients learn of it at their next login", [](Order& order) -> const char* {
                    suppliesOf(order.player).set("since", 0);
                    return nullptr;
                }});
}

}  // namespace server
