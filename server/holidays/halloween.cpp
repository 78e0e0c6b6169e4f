// The Halloween march: once a day an officer sends masks from gate to gate. Who gives sweets gets a gift; a house that keeps shut is
// marked for all who see it.
#include "engine/base/convert.h"
#include "holidays.h"
#include "server/alliance/alliance.h"
#include "server/events/calendar.h"
#include "server/marches/marchStore.h"
#include "server/rewards.h"
#include "server/stock.h"
#include <cmath>

namespace server {
namespace {

constexpr int kMostGates = 10, kLeastMaskRank = 4;
constexpr double kAtGate = 60, kBetweenGates = 20;
constexpr const char* kMaskStep = "halloween.step";

struct MaskMarch {
    double start = 0, end = 0;  // UTC seconds; end 0: it is under way
    std::vector<Id> gates;      // still to come, the next one first
    Id host;                    // at whose gate it stands; "": on its way
    double leaves = 0;
    Place from;
    void fields(auto& field) {
        field("start", start);
        field("end", end);
        field("gates", gates);
        field("host", host);
        field("leaves", leaves);
        field("from", from);
    }
};
constexpr Kind<MaskMarch> kMaskMarches{"maskMarch"};  // by alliance: the latest

// Who has given sweets and got his bag sees no more masks that day, whatever alliance sends them.
constexpr const char *kMasksSeen = "_masks", *kGaveSweets = "gaveSweets";
bool gaveSweets(const Player& lord) { return todays(lord, kMasksSeen).getBool(kGaveSweets); }

std::string stepOfMasks(const Id& alliance) { return "halloween." + alliance; }
void planStep(const Id& alliance, double time) { at(time, kMaskStep, wireOf("alliance", alliance), stepOfMasks(alliance)); }

// The time until which they wait is told only to the lord at whose gate they stand.
Dictionary* describeMasks(const Id& alliance, const Id& lord = "") {
    const EventRun* running = runningEvent(kHalloween);
    const EventRun run = running ? *running : nextRun(kHalloween);
    const MaskMarch* masks = alliance.empty() ? nullptr : read(kMaskMarches, alliance);
    const bool isCurrent = masks && masks->start >= run.start;
    // When another may set out; 0: none before the end.
    double next = 0;
    if (isCurrent && masks->end > 0) next = dayOf(masks->start) == dayOf(turnTime()) ? nextDay(masks->start) : turnTime() - 1;
    if (next >= run.end) next = 0;
    return wireOf({{"startTime", inMilliseconds(run.start)},
                   {"endTime", inMilliseconds(run.end)},
                   {"allianceMarchST", isCurrent ? masks->start : 0},
                   {"allianceMarchED", isCurrent ? masks->end : 0},
                   {"nextOpenTime", next},
                   {"marchLeaveTime", isCurrent && !lord.empty() && masks->host == lord ? masks->leaves : 0}});
}

void endMasks(const Id& alliance) {
    MaskMarch& masks = edit(kMaskMarches, alliance);
    masks.end = std::floor(turnTime());
    masks.leaves = 0;
    const Alliance* members = findAlliance(alliance);
    if (!members) return;
    tell(members->uids(), "push.march.activity.end", describeMasks(alliance));
    const EventRun* run = runningEvent(kHalloween);
    if (run && nextDay(masks.start) < run->end)
        tell(members->uids(), "push.next.activity.time", wireOf("nextActivityTime", nextDay(masks.start)));
}

void goToNextGate(const Id& alliance) {
    MaskMarch& masks = edit(kMaskMarches, alliance);
    const Player* host = nullptr;
    while (!masks.gates.empty() && !host) {
        host = lookAt(masks.gates.front());
        masks.gates.erase(masks.gates.begin());
        if (host &&
            (allianceIdOf(*host) != alliance || !cityOf(*host).index || cityOf(*host).kingdom != masks.from.kingdom || gaveSweets(*host)))
            host = nullptr;
    }
    if (!host) return endMasks(alliance);
    March march{.method = kAllianceEventMarch, .home = masks.from, .target = cityOf(*host), .targetType = kCityTile, .subject = host->uid};
    march.way = {int(kBetweenGates * 1000)};
    march.more = wireOf("halloween", alliance);
    masks.from = march.target;
    launch(march);
}

void knock(March& march, Site* gate) {
    const Id alliance = march.more->getString("halloween"), host = march.subject;
    endMarch(march);
    if (!read(kMaskMarches, alliance)) return;
    if (!gate) return goToNextGate(alliance);  // the city has moved
    MaskMarch& masks = edit(kMaskMarches, alliance);
    masks.host = host;
    masks.leaves = std::floor(turnTime() + kAtGate);
    planStep(alliance, masks.leaves);
    tell(host, "push.alliance.march.arrive", describeMasks(alliance, host));
}

void markHouse(const Id& uid) {
    constexpr int kPaintLasts = 12 * 3600;  // as clients reckon it
    const Place place = cityOf(*lookAt(uid));
    if (Site* city = editSite(place)) {
        if (!city->more) city->more = Dictionary::create();
        setAll(*city->more, "halloween", std::floor(turnTime()) + kPaintLasts);
    }
    tell(watchersOf(place), "push.world.get.halloween", wireOf({{"i", place.index}, {"serverId", place.kingdom}}));
}

void leaveGate(const Dictionary& args, double) {
    const Id alliance = args.getString("alliance");
    if (!read(kMaskMarches, alliance)) return;
    if (const Id host = std::exchange(edit(kMaskMarches, alliance).host, ""); !host.empty()) markHouse(host);
    goToNextGate(alliance);
}

Dictionary* answerMasks(Call& call) {
    enum { kSweets, kNothing };
    const Id alliance = allianceIdOf(call.player);
    if (alliance.empty() || !read(kMaskMarches, alliance) || read(kMaskMarches, alliance)->host != call.player.uid ||
        gaveSweets(call.player))
        return refusal("halloween_gone");
    edit(kMaskMarches, alliance).host = "";
    if (call.params.getInt("method") != kSweets) {
        markHouse(call.player.uid);
        return Dictionary::create();
    }
    todays(call.player, kMasksSeen).set(kGaveSweets, true);
    giveAndTell(call.player, {Reward::item(itemIds::kBagOfSweets)});
    call.push("push.alliance.member.reward", wireOf({{"reward", std::to_string(itemIds::kBagOfSweets)}, {"num", "1"}}));
    return Dictionary::create();
}

Dictionary* sendMasks(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!runningEvent(kHalloween)) return refusal("170304");
    if (!alliance) return refusal(kNoAlliance);
    if (allianceRankOf(call.player) < kLeastMaskRank) return refusal(kNoAllianceRight);
    if (const MaskMarch* masks = read(kMaskMarches, alliance->uid); masks && dayOf(masks->start) == dayOf(call.now))
        return refusal("halloween_once");
    std::vector<Id> gates = alliance->uids();
    std::erase_if(gates, [&](const Id& uid) { return !cityOf(*lookAt(uid)).index || gaveSweets(*lookAt(uid)); });
    if (gates.empty() || !cityOf(call.player).index) return refusal("halloween_nobody");
    std::ranges::stable_partition(gates, isOnline);
    gates.resize(std::min<size_t>(gates.size(), kMostGates));
    edit(kMaskMarches, alliance->uid) = {std::floor(call.now), 0, gates, "", 0, cityOf(call.player)};
    tell(alliance->uids(), "push.march.activity.start", describeMasks(alliance->uid));
    goToNextGate(alliance->uid);
    return Dictionary::create();
}

const char* sendMasksToPlayer(Order& order) {
    const Id alliance = allianceIdOf(order.player);
    if (alliance.empty()) return "he is in no alliance";
    cancel(stepOfMasks(alliance));
    todays(order.player, kMasksSeen).removeObjectForKey(kGaveSweets);
    edit(kMaskMarches, alliance) = {std::floor(order.now), 0, {order.player.uid}, "", 0, cityOf(order.player)};
    goToNextGate(alliance);
    return nullptr;
}

constexpr HandlerRow halloweenRequests[] = {
    {"al.march.activity.info", [](Call& call) { return describeMasks(allianceIdOf(call.player), call.player.uid); }},
    {"al.march.start", sendMasks},
    {"al.reward.send", answerMasks},
};

}

void addHalloweenRules(Rules& rules) {
    addTimedEvent({.id = kHalloween, .listed = [](const EventRun&, Player& lord, Dictionary& entry) {
                       merged(&entry, describeMasks(allianceIdOf(lord), lord.uid));
                   }});
    addMarchKind({kAllianceEventMarch, false, false, [](Departure&) { return kOddRequest; }, knock});
    rules.add(halloweenRequests);
    rules.add(InitRow{[](Player&, double, Dictionary& init) {
        init.getDictionary("dataConfig")->set("halloween_decoration_switch", int(runningEvent(kHalloween) != nullptr));
    }});
    rules.add(EventRow{kMaskStep, leaveGate});
    rules.add(WordRow{"halloween", ": the alliance's masks come to the player's gate", sendMasksToPlayer});
}

}  // namespace server
