// The alliances' group purchase. Members buy shares for real money; the sum of their alliance's shares reaches grades, and at the end
// each share brings the package of the grade.
#include "allianceevents.h"
#include "engine/base/convert.h"
#include "server/alliance/alliance.h"
#include "server/events/calendar.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/payment/payment.h"
#include "server/rewards.h"

namespace server {
namespace {

constexpr const char* kPurchaseEvent = "57020";
// This limit is per lord for the whole event, summed over the alliances he has bought in, not per
// alliance.
constexpr int kMostShares = 10;

struct SharePack {
    const char* package;
    int shares;
};
// A package missing from this table isn't one of the event's: sharesIn gives 0 for it, and both
// whyNoShares and creditShares then leave it alone.
constexpr SharePack sharePacks[] = {{"9150", 1}, {"9151", 5}};

struct Shares {
    std::map<Id, int> bought;  // by lord, also of those who have left since
    void fields(auto& field) { field("bought", bought); }
    int total() const {
        int sum = 0;
        for (auto& [uid, count] : bought) sum += count;
        return sum;
    }
};
constexpr Kind<Shares> kShares{"groupShares"};  // by alliance; they go with the event

int sharesIn(const Dictionary& package) {
    const auto pack = std::ranges::find_if(sharePacks, [&](auto& each) { return package.getString("id") == each.package; });
    return pack == std::end(sharePacks) ? 0 : pack->shares;
}

// Adds up the lord's shares over the alliances' records, so that changing his alliance doesn't
// open a fresh limit. groupPurchaseOf passes his present alliance as the exception, to get what he
// has bought elsewhere.
int sharesOf(const Id& uid, const Id& exceptAlliance = {}) {
    int sum = 0;
    for (const Id& alliance : idsOf(kShares))
        if (const auto& bought = read(kShares, alliance)->bought; alliance != exceptAlliance && bought.contains(uid)) sum += bought.at(uid);
    return sum;
}

// Counts up from grade1 and stops at the first number without a record, so a gap in the numbering
// would hide the grades behind it.
std::vector<const Dictionary*> gradeRecords() {
    std::vector<const Dictionary*> grades;
    for (int i = 1; const Dictionary* grade = configGroup("group_grade")->getDictionary(fmt::format("grade{}", i)); ++i)
        grades.push_back(grade);
    return grades;
}

// The last grade whose "times" is reached wins, which needs the grades to ascend. With grades at
// 10 and 50 shares, say, 49 shares bring the first one's item and 50 the second's.
int packageFor(int shares) {  // the item that a share brings; 0: no grade is reached
    int item = 0;
    for (const Dictionary* grade : gradeRecords())
        if (grade->getInt("times") <= shares) item = grade->getInt("goodsId");
    return item;
}

Mail mailOfShares(const std::string& text, int item, int count) {
    return {.title = "171800", .contents = text, .reward = mailRewardText({Reward::item(item, count)})};
}

// The text is the refusal, nullptr lets the package pass. It must fit as a whole: with 5 shares a
// lord may still buy the pack of 5 (10 in all), with 6 he may not, as 11 is above the limit.
const char* whyNoShares(Player& lord, const Dictionary& package) {
    const int shares = sharesIn(package);
    if (shares == 0) return nullptr;
    if (!runningEvent(kPurchaseEvent)) return "171828";
    if (allianceIdOf(lord).empty()) return "171831";
    return sharesOf(lord.uid) + shares > kMostShares ? "171818" : nullptr;
}

// Money may arrive after the event, after its buyer has left the alliance, or as a present for somebody who has all his shares: what can't
// be counted brings the first grade's package at once.
void creditShares(Player& lord, const Dictionary& package, Dictionary&) {
    const int shares = sharesIn(package);
    if (shares == 0) return;
    const Alliance* alliance = runningEvent(kPurchaseEvent) ? allianceOf(lord) : nullptr;
    // Splits the package at the limit: with 8 shares and a pack of 5, 2 are counted and 3 are
    // mailed at once. Without a running event or an alliance nothing is counted and the whole pack
    // goes by mail.
    const int counted = alliance ? std::clamp(kMostShares - sharesOf(lord.uid), 0, shares) : 0;
    if (counted < shares) sendMoreOf(lord.uid, mailOfShares("group_purchase_late", packageFor(1), shares - counted), turnTime());
    if (counted == 0) return;
    edit(kShares, alliance->uid).bought[lord.uid] += counted;
    tell(alliance->uids(), "push.al.group.purchase", wireOf({{"uid", lord.uid}, {"name", lord.name()}, {"times", counted}}));
}

void closePurchase(const EventRun&) {
    for (const Id& alliance : idsOf(kShares)) {
        const Shares& shares = *read(kShares, alliance);
        // The alliance's total picks the item, a lord's own count how many of it he gets. Buyers
        // of 5, 3 and 2 shares reach the grade for 10 together and get 5, 3 and 2 of its item.
        // Below the first grade there is no mail.
        if (const int item = packageFor(shares.total()))
            for (auto& [uid, count] : shares.bought)
                sendMail(uid, mailOfShares(mailText("group_purchase_paid", {std::to_string(count)}), item, count), turnTime());
        // This must come after the mails, because "shares" refers into the record. Without it the
        // old shares would count towards the next run.
        erase(kShares, alliance);
    }
}

}

Dictionary* groupPurchaseOf(Player& lord) {
    const Id alliance = allianceIdOf(lord);
    // Stays null for a lord without an alliance and for an alliance in which nobody has bought
    // yet; the reply then has no buyers and 0 of his own.
    const Shares* shares = alliance.empty() ? nullptr : read(kShares, alliance);
    Array *packs = Array::create(), *grades = Array::create(), *others = Array::create();
    for (const SharePack& pack : sharePacks) packs->addObject(wireOf({{"count", pack.shares}, {"id", pack.package}}));
    int number = 0;
    for (const Dictionary* record : gradeRecords()) {
        Array* contents = Array::create();
        for (const Reward& reward : parseRewards(configRecord(record->getString("goodsId"))->getString("para")))
            if (reward.type == Reward::kGoods) contents->addObject(wireOf({{"id", std::to_string(reward.id)}, {"num", reward.count}}));
        grades->addObject(wireOf({{"key", fmt::format("k{}", ++number)},
                                  {"times", record->getInt("times")},
                                  {"goodsId", record->getString("goodsId")},
                                  {"reward", contents}}));
    }
    int own = 0;
    if (shares)
        for (auto& [uid, count] : shares->bought) {
            if (uid == lord.uid) own = count;
            else if (const Player* buyer = lookAt(uid))
                others->addObject(wireOf({{"uid", uid}, {"name", buyer->name()}, {"times", count}}));
        }
    // "times" under "self" holds his shares in this alliance and "s" those in others; both
    // together count against "max". With 3 here and 4 elsewhere he can still buy 3.
    return wireOf({{"exchange", packs},
                   {"allianceGroupPurchaseObj", grades},
                   {"m", others},
                   {"self", wireOf({{"uid", lord.uid}, {"name", lord.name()}, {"times", own}})},
                   {"max", kMostShares},
                   {"s", sharesOf(lord.uid, alliance)}});
}

void addGroupPurchaseRules(Rules& rules) {
    addPackageRow({.refuse = whyNoShares, .credited = creditShares});
    addTimedEvent({.id = kPurchaseEvent, .close = closePurchase, .listed = [](const EventRun&, Player& lord, Dictionary& entry) {
                       entry.setObject(groupPurchaseOf(lord), "activityInfo");
                   }});
    rules.add(HandlerRow{"al.group.purchase.info", [](Call& call) { return groupPurchaseOf(call.player); }});
}

}  // namespace server
