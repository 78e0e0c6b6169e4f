#include "spendAndGet.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"

namespace server {

struct SpendRound {
    double start = 0, end = 0;
    std::map<Id, int> points;  // by lord
    void fields(auto& field) { field("start", start), field("end", end), field("points", points); }
};
constexpr Kind<SpendRound> kSpendRounds{"spendAndGet"};
constexpr const char* kOnlyRound = "now";

static const SpendRound* runningSpendRound() {
    const SpendRound* round = read(kSpendRounds, kOnlyRound);
    return round && turnTime() < round->end ? round : nullptr;
}

// Clients count it as running only after its first second.
void startSpendAndGet(double seconds) {
    edit(kSpendRounds, kOnlyRound) = {std::floor(turnTime()) - 1, std::floor(turnTime()) + seconds, {}};
}

int spendPointsOf(Player& lord) {
    const SpendRound* round = runningSpendRound();
    return round && round->points.contains(lord.uid) ? round->points.at(lord.uid) : 0;
}

static void countSpending(Player& lord, const Deed& deed) {
    if (deed.kind != Deed::paid || !runningSpendRound()) return;
    const int before = spendPointsOf(lord), after = int(std::min<long long>(before + deed.amount, INT_MAX));
    edit(kSpendRounds, kOnlyRound).points[lord.uid] = after;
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
    const SpendRound* round = runningSpendRound();
    if (!round) return;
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
    info->setObject(number(round->start * 1000), "startTime");
    info->setObject(number(round->end * 1000), "endTime");
    info->set("payPoint", spendPointsOf(lord));
    info->setObject(tiers, "payRewards");
    init.setObject(info, "repayinfo");
}

void addSpendAndGetRules(Rules& rules) {
    rules.add(DeedRow{countSpending});
    rules.add(InitRow{fillSpendRound});
    rules.add(WordRow{"repay", "SECONDS: starts the spend-and-get event; clients learn of it at their next login",
                      [](Order& order) -> const char* {
                          startSpendAndGet(order.number(0, 86400));
                          return nullptr;
                      }});
}

}  // namespace server
