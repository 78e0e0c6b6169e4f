#include "server/chat/moderation.h"
#include "server/items/items.h"
#include "server/mail/mail.h"
#include "server/payment/monthCards.h"
#include "server/troops/units.h"
#include "services.h"

namespace server {

namespace services {

const Services& servicesOf(const Alliance& alliance) {
    static const Services none;
    const Services* found = read(kServices, alliance.uid);
    return found ? *found : none;
}
Services& changeServices(const Alliance& alliance) { return edit(kServices, alliance.uid); }

std::vector<const Player*> sampleMembers(const Alliance& alliance) {
    std::vector<const Player*> found;
    for (const Id& uid : alliance.uids())
        if (const Player* member = lookAt(uid); member->isNeighbour() && !member->state->has("_isAway")) found.push_back(member);
    return found;
}

// For another member.
template <const char* (*help)(ItemUse&, Player&)> static const char* useOnFellow(ItemUse& use) {
    const Id receiver = use.call.params.getString("prtUid");
    const Alliance* alliance = allianceOf(use.player);
    if (receiver == use.player.uid || !alliance || !alliance->member(receiver)) return "alliance_no_member";
    if (hasBlocked(*lookAt(receiver), use.player.uid)) return "friend_blocked";
    return help(use, lord(receiver));
}

static void tellFellow(const ItemUse& use, const Player& fellow, const std::string& text) {
    sendMoreOf(fellow.uid, {.title = use.item.getString("name"), .contents = text}, turnTime());
}

static const char* giveCard(ItemUse& use, Player& fellow) {
    for (int month = 0; month < use.count; ++month) addCardMonth(fellow, kSupplyCard);
    tellFellow(use, fellow, mailText("ally_gave_card", {use.player.name()}));
    return nullptr;
}

static const char* tendWounded(ItemUse& use, Player& fellow) {
    const Troops wounded = woundedOf(fellow);
    const Dictionary* healed = healAtOnce(fellow, use.amount());
    if (!healed) return "alliance_no_wounded";
    tellCounts(fellow, wounded);
    tellWounded(fellow, wounded);
    tellFellow(use, fellow, mailText("ally_sent_bandages", {use.player.name(), healed->getString("cure")}));
    return nullptr;
}

// Until so many members have.
static void signInSamples(const Alliance& alliance, int count) {
    std::vector<const Player*> missing = missingSamples(alliance);
    const int wanted = count - int(servicesOf(alliance).signedIn.size());
    missing.resize(std::clamp(wanted, 0, int(missing.size())));
    signIn(alliance, missing);
}

// --- what `--sample` gives: an alliance whose members have been at work

static void giveSampleDonations(const std::vector<Player*>&, double) {
    for (const Alliance* alliance : alliancesOf(0)) {
        Services& services = changeServices(*alliance);
        for (int place = 0; const Id& uid : alliance->uids()) {
            const int given = 4000 / ++place;
            for (auto& [span, share] : {std::pair{kThisWeek, 3}, {kEver, 1}})
                services.given[span][uid] = {given / 2 / share, given / share};
            if (place <= 4) services.given[kToday][uid] = {50, 100};
        }
    }
}

static void giveSampleServices(Player& player, int, double now) {
    const Alliance* alliance = allianceOf(player);
    if (!alliance || sampleMembers(*alliance).empty()) return;
    constexpr int kHelp = 801100, kTradeSpeed = 801200, kWayToRally = 801300;
    setScienceLevel(*alliance, kTradeSpeed, 5);
    setScienceLevel(*alliance, kWayToRally, 2);
    payScience(*alliance, kHelp);
    Services& services = changeServices(*alliance);
    services.points = 20000;
    services.contributedToday = 400;
    services.stock = {{itemIds::kSpeedUp15m, 4},
                      {itemIds::kSpeedUp1h, 3},
                      {itemIds::kSpeedUp3h, 1},
                      {200210, 6},
                      {itemIds::kResearchSpeedUp5m, 5},
                      {itemIds::kShield8h, 1},
                      {itemIds::kGatheringBoost8h, 2},
                      {itemIds::kVipPoints100, 8}};
    purseOf(player).set("accPoint", 3000);
    sign(player, *alliance);
    signInSamples(*alliance, 12);
    askAsSamples(*alliance, 5, now);
    player.pushes.clear();
}

static const char* orderHelp(Order& order) {
    askAsSamples(*allianceOf(order.player), order.number(1, 1), order.now);
    return nullptr;
}
static const char* orderSignIns(Order& order) {
    signInSamples(*allianceOf(order.player), order.number(1));
    return nullptr;
}
static const char* orderDonation(Order& order) { return donateAsSample(*allianceOf(order.player), order.number(1), order.number(2)); }
static const char* orderLevel(Order& order) { return setScienceLevel(*allianceOf(order.player), order.number(1), order.number(2)); }

constexpr AllianceWord words[] = {{"ask", orderHelp}, {"donate", orderDonation}, {"science", orderLevel}, {"signin", orderSignIns}};

static void describePoints(const Alliance& alliance, const Player& member, Dictionary& wire) {
    setAll(wire, {{"alliancepoint", pointsOf(alliance)}, {"accPoint", contributionOf(member)}});
}

}  // namespace services

void addContribution(Player& lord, const Alliance& alliance, int progress, int contribution) {
    using namespace services;
    Services& record = changeServices(alliance);
    record.points += contribution;
    record.contributedToday += contribution;
    for (auto& span : record.given) {
        span[lord.uid].progress += progress;
        span[lord.uid].contribution += contribution;
    }
    purseOf(lord).set("accPoint", contributionOf(lord) + contribution);
    tell(alliance.uids(), "al.point.push", wireOf("alliancePoint", record.points));
    tellContributions(alliance);
}
int contributionOf(const Player& lord) { return services::purseOf(lord).getInt("accPoint"); }
long long pointsOf(const Alliance& alliance) { return services::servicesOf(alliance).points; }

void addAllianceServiceRules(Rules& rules) {
    using namespace services;
    rules.add(SampleRow{giveSampleServices});
    rules.add(NeighboursRow{giveSampleDonations});
    addAllianceRow({.describe = describePoints});
    for (auto add : {addHelpRules, addScienceRules, addChestRules, addAllianceShopRules, addRankingRules, addDailyLife}) add(rules);
    addAllianceWords(words);
    addItemKind({1, ItemKind::kAny, useOnFellow<giveCard>, itemIds::kPresentForAlly, itemIds::kPresentForAlly});
    addItemKind({36, ItemKind::kAny, useOnFellow<tendWounded>});
}

}  // namespace server
