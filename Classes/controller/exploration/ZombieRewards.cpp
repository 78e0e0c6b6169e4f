/*
 * Draws what a zombie drops, reports it to the server and books the reply. draw rolls over the
 * sorts whose limit isn't used up, ZombieClickRewardCommand sends the result, and onReply raises
 * the count that later draws go by. The order of Sort is shared by the limits, the counts, the
 * rates and kWireTypes, so it can't be changed in one place alone.
 */
#include "ZombieRewards.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "controller/city/FunBuildController.h"
#include "controller/dailyrewards/PortActController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "records/core/notices.h"
#include "records/data.h"

enum Sort { kItems, kGold, kResources, kSorts };  // as the limits and counts are listed
constexpr int kWireTypes[kSorts] = {1, 0, 2};

static std::vector<std::string_view> partsOf(const std::string& text) { return splitText(text, ","); }
static const Dictionary& rules() { return *LocalController::shared()->getObjectByKey("1000", kXmlZombieEvent); }

static int leftOf(Sort sort) {
    // The text needs a variable of its own, because the parts are views into it.
    const std::string limits = rules().getString("reward_limit");
    const auto all = partsOf(limits);
    const auto& counts = player().clickZombieRw;
    // With limits 10,5,3 and counts 4,5,0 there are 6, 0 and 3 left. A sort that either list lacks
    // has nothing left.
    return sort < int(all.size()) && sort < int(counts.size()) ? std::max(0, toInt(all[sort]) - toInt(counts[sort])) : 0;
}

bool zombieRewards::isAnyLeft() { return leftOf(kItems) + leftOf(kGold) + leftOf(kResources) > 0; }

// One roll over the sorts that are still allowed.
std::optional<Reward> zombieRewards::draw() {
    const std::string rates = rules().getString("reward_rate"), items = rules().getString("reward_item"),
                      gold = rules().getString("reward_diamond"), resources = rules().getString("reward_resources1");
    const auto weights = partsOf(rates);
    // Running totals: a sort that is used up repeats the total before it and can't be hit. Rates
    // 50,30,20 without gold give 50, 50 and 70, so a roll from 50 to 69 means resources.
    int sums[kSorts] = {}, sum = 0;
    for (int sort = 0; sort < kSorts; ++sort)
        sums[sort] = sum += leftOf(Sort(sort)) > 0 && sort < int(weights.size()) ? std::max(0, toInt(weights[sort])) : 0;
    if (sum == 0) return std::nullopt;
    const int roll = randomInt(0, sum - 1);
    // The fraction is cut off, so a small roll would give 0; it is raised to 1.
    const auto amount = [](int most) { return std::max(1, int(random01() * float(most))); };
    const auto any = [](const auto& list) { return list[size_t(randomInt(0, int(list.size()) - 1))]; };
    if (roll < sums[kItems]) return Reward::item(toInt(any(partsOf(items))));
    // Only the last number of the gold list is used, as the bound for the amount.
    if (roll < sums[kGold]) return Reward{Reward::kGold, 0, amount(toInt(partsOf(gold).back()))};
    const auto resource = splitText(any(partsOf(resources)), "|");
    // An entry holds the resource's type and the bound for its amount, with a bar between them;
    // without the second part there is no reward.
    return resource.size() < 2 ? std::nullopt : std::optional(Reward{toInt(resource[0]), 0, amount(toInt(resource[1]))});
}

ZombieClickRewardCommand::ZombieClickRewardCommand(const Reward& reward) : CommandBase("zombie.event") {
    const Sort sort = reward.type == Reward::kGoods ? kItems : reward.type == Reward::kGold ? kGold : kResources;
    putParam("type", kWireTypes[sort]);
    putParam("itemId", std::to_string(sort == kItems ? reward.id : sort == kGold ? 7 : reward.type));
    putParam("num", int(reward.count));
    m_errors = Errors::hint;
}

void ZombieClickRewardCommand::onReply(const Dictionary& params) {
    auto& counts = player().clickZombieRw;
    // The place in kWireTypes is the sort: type 0 stands at place 1, which is gold. An unknown or
    // absent type ends at kSorts and is dropped by the next line.
    const auto sort = size_t(std::ranges::find(kWireTypes, params.getInt("type", -1)) - std::begin(kWireTypes));
    if (sort >= counts.size() || sort >= kSorts) return;
    counts[sort] = std::to_string(toInt(counts[sort]) + 1);
    if (sort == kGold) FunBuildController::setGold(params, "gold");
    else if (sort == kItems) portActs().endTimeRwd(params);
    else data().resourceInfo.setResourceData(&params);
    postNotification(notice::resourcesChanged);
}
