// The first purchases' event: the base gold of all that a lord has bought opens stages, and each pays once.
#include "server/deeds.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server {

static void countPurchase(Player& lord, const Deed& deed) {
    if (deed.kind != Deed::paid) return;
    const int total = int(std::min<long long>(lord.section("lord").getLong("freshRechargeTotal") + deed.amount, INT_MAX));
    lord.section("lord").set("freshRechargeTotal", total);
    Dictionary* push = Dictionary::create();
    push->set("freshRechargeTotal", total);
    tell(lord, "push.fresh.recharge", push);
}

static Dictionary* claimRechargeStage(Call& call) {
    const std::string id = call.params.getString("id");
    const Dictionary* stage = configGroup("fresh_recharge")->getDictionary(id);
    Dictionary& taken = call.player.section("_rechargeStages");
    if (!stage || taken.has(id) || call.player.section("lord").getInt("freshRechargeTotal") < stage->getInt("Node"))
        return refusal("88160027");
    taken.set(id, 1);
    Dictionary* reply = Dictionary::create();
    reply->setObject(give(call.player, parseRewards(stage->getString("contents"))), "reward");
    return reply;
}

static void fillRechargeStages(Player& lord, double, Dictionary& init) {
    Array *stages = Array::create(), *taken = Array::create();
    for (auto& [id, entry] : *configGroup("fresh_recharge")) {
        const Dictionary& record = *static_cast<Dictionary*>(entry);
        Dictionary* stage = Dictionary::create();
        stage->set("id", record.getString("id"));
        stage->set("Node", record.getInt("Node"));
        stage->setObject(previewOf(parseRewards(record.getString("contents"))), "Gift");
        stages->addObject(stage);
    }
    for (const std::string& id : lord.section("_rechargeStages").allKeys()) taken->addObject(String::create(id));
    init.setObject(stages, "freshRecharge");
    init.setObject(taken, "freshRechargeReward");
}

void addFreshRechargeRules(Rules& rules) {
    rules.add(DeedRow{countPurchase});
    rules.add(HandlerRow{"fresh.recharge.reward", claimRechargeStage});
    rules.add(InitRow{fillRechargeStages});
}

}  // namespace server
