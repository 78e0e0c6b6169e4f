#include "spendAndGet.h"
#include "Ext/utils/written.h"
#include "calendar.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"

namespace server {

constexpr const char *kSpendAndGet = "57030", *kLatest = "now";

struct SpendRound {
    std::map<Id, int> points;  // by lord
    double start = 0, end = 0;
    void fields(auto& field) {
        field("points", points);
        field("start", start);
        field("end", end);
    }
};
constexpr Kind<SpendRound> kSpendRounds{"spendAndGet"};

static int latestPointsOf(Player& lord) {
    const SpendRound* round = read(kSpendRounds, kLatest);
    return round && round->points.contains(lord.uid) ? round->points.at(lord.uid) : 0;
}

int spendPointsOf(Player& lord) { return runningEvent(kSpendAndGet) ? latestPointsOf(lord) : 0; }

void countSpending(Player& lord, int baseGold, double orderedAt) {
    const SpendRound* round = read(kSpendRounds, kLatest);
    const bool wasOrderedInTime = round && orderedAt >= round->start && orderedAt < round->end;
    if (!runningEvent(kSpendAndGet) && !wasOrderedInTime) return;
    const int before = latestPointsOf(lord), after = int(std::min<long long>((long long)before + baseGold, INT_MAX));
    edit(kSpendRounds, kLatest).points[lord.uid] = after;
    for (auto& [id, entry] : *configGroup("repay_tier")) {
        const Dictionary& tier = *static_cast<Dictionary*>(entry);
        if (tier.getInt("point") <= before || tier.getInt("point") > after) continue;
        sendMail(lord.uid,
                 {.title = "80170007",
                  .contents = mailText("80170018", {written::count(tier.getInt("point"))}),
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
    addTimedEvent({.id = kSpendAndGet,
                   .open = [](const EventRun& run) { edit(kSpendRounds, kLatest) = {.start = run.start, .end = run.end}; },
                   .close = [](const EventRun&) { edit(kSpendRounds, kLatest).end = turnTime(); }});
    rules.add(InitRow{fillSpendRound});
}

}  // namespace server
