#include "spendAndGet.h"
#include "calendar.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"

namespace server {

constexpr const char *kSpendAndGet = "57030", *kLatest = "now";

struct SpendRound {
    std::map<Id, int> points;  // by lord
    void fields(auto& field) { field("points", points); }
};
constexpr Kind<SpendRound> kSpendRounds{"spendAndGet"};

int spendPointsOf(Player& lord) {
    const SpendRound* round = runningEvent(kSpendAndGet) ? read(kSpendRounds, kLatest) : nullptr;
    return round && round->points.contains(lord.uid) ? round->points.at(lord.uid) : 0;
}

static void countSpending(Player& lord, const Deed& deed) {
    if (deed.kind != Deed::paid || !runningEvent(kSpendAndGet)) return;
    const int before = spendPointsOf(lord), after = int(std::min<long long>(before + deed.amount, INT_MAX));
    edit(kSpendRounds, kLatest).points[lord.uid] = after;
    for (auto& [id, entry] : *configGroup("repay_tier")) {
        const Dictionary& tier = *static_cast<Dictionary*>(entry);
        if (tier.getInt("point") <= before || tier.getInt("point") > after) continue;
        sendMail(lord.uid,
                 {.title = "80170007",
                  .contents = mailText("80170018", {tier.getString("point")}),
                  .reward = mailRewardText(parseRewards(tier.getString("rewards")))},
                 turnTime());
    }
}

static void fillSpendRound(Player& lord, double, Dictionary& init) {
    const EventRun* run = runningEvent(kSpendAndGet);
    if (!run) return;
    Array* tiers = Array::create();
    for (auto& [id, entry] : *configGroup("repay_tier")) {
        const Dictionary& record = *static_cast<Dictionary*>(entry);
        Dictionary* tier = Dictionary::create();
        tier->set("point", record.getInt("point"));
        tier->set("color", record.getInt("color"));
        tier->setObject(previewOf(parseRewards(record.getString("rewards"))), "reward");
        tiers->addObject(tier);
    }
    Dictionary* info = Dictionary::create();
    info->setObject(number((run->start - 1) * 1000), "startTime");
    info->setObject(number(run->end * 1000), "endTime");
    info->set("payPoint", spendPointsOf(lord));
    info->setObject(tiers, "payRewards");
    init.setObject(info, "repayinfo");
}

void addSpendAndGetRules(Rules& rules) {
    addTimedEvent({.id = kSpendAndGet, .open = [](const EventRun&) { edit(kSpendRounds, kLatest) = {}; }});
    rules.add(DeedRow{countSpending});
    rules.add(InitRow{fillSpendRound});
}

}  // namespace server
