// Lonely places that marches explore: a quiet one is a walk without soldiers, a dangerous one needs them, and may be fought for.
#include "engine/base/convert.h"
#include "exploration.h"
#include "server/deeds.h"
#include "server/marches/march.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"
#include <cmath>
#include <random>

namespace server {
namespace {

constexpr const char *kExpedition = "expedition", *kNoneLeft = "171069", *kSpotGone = "103730";
constexpr int kWoundedPerCent = 2;

bool needsSoldiers(const Site& spot) { return spot.type == kCostlyDiscoveryTile; }
int stayOf(const Site& spot) { return configRecord(spot.subject)->getInt("stay"); }
Dictionary& expeditionsOf(Player& lord) { return todays(lord, "_expeditions"); }  // {used}

void describeSpot(const Site& spot, Dictionary& tile) {
    const March* holder = holderOf(spot);
    setAll(tile,
           {{"t1", spot.subject}, {"l", spot.level}, {"v", stayOf(spot)}, {"sot", holder ? std::floor(holder->stay.since / 1000) : 0}});
    if (const Player* lord = holder ? lookAt(holder->owner) : nullptr) setAll(tile, "o", lord->name());
}

void detailOfSpot(const Site& spot, Player&, Dictionary& reply) { describeSpot(spot, reply); }

const char* checkExpedition(Departure& departure) {
    const Site* spot = departure.site;
    if (!spot || !isOneOf(spot->type, {kDiscoveryTile, kCostlyDiscoveryTile})) return kSpotGone;
    const March* holder = holderOf(*spot);
    if (holder && (!needsSoldiers(*spot) || areFriends(holder->owner, departure.lord.uid))) return "march_held_by_friend";
    departure.endsShield = holder;
    departure.march.stamina = configRecord(spot->subject)->getInt("cost_exp");
    departure.price.others[kExpedition] = 1;
    departure.march.more = wireOf("DId", spot->subject);
    return nullptr;
}

std::vector<int> timeOfExpedition(const March& march, Player& lord) {
    March walk = march;
    walk.method = march.troops.empty() ? kTradeMarch : kAttackMarch;
    return wayOf(walk, lord);
}

void beginExploring(March& march, Site* spot) {
    const March* holder = spot ? holderOf(*spot) : nullptr;
    if (!spot || (holder && !needsSoldiers(*spot))) return turnRound(march);
    Dictionary* news = Dictionary::create();
    const Place place = spot->place;
    if (!takeSite(march, *spot, *news)) return;
    Site& taken = *editSite(place);
    march.stay.until = marchNow() + stayOf(taken) * 1000.;
    stayAt(march, taken, news);
    planStay(march, march.stay.until);
    tellTileChanged(place);
}

// Each thing once, as many as the place is good for.
std::string drawFinds(const Site& spot) {
    const std::string all = configRecord(spot.subject)->getString("showItem");
    std::vector<std::string> items;
    for (std::string_view id : splitText(all, ";"))
        if (!id.empty()) items.emplace_back(id);
    std::minstd_rand dice(unsigned(std::hash<Id>()(spot.marches[0])) | 1);
    std::ranges::shuffle(items, dice);
    items.resize(std::min<size_t>(items.size(), needsSoldiers(spot) ? 3 : 2));
    std::string finds;
    for (const std::string& id : items) finds += fmt::format("{}{};{}", finds.empty() ? "" : "|", id, 1 + spot.level / 3);
    return finds;
}

void endExploring(March& march, Site& spot) {
    march.findings = drawFinds(spot);
    Troops hurt;
    for (auto& [unit, count] : march.troops)
        if (const int share = int((long long)count * kWoundedPerCent / 100); share > 0) count -= hurt[unit] = share;
    if (!hurt.empty()) takeLosses(lord(march.owner), hurt, Fell::away);
    march.fallen = hurt;
    happened(lord(march.owner), {Deed::endedExpedition, 1, toInt(spot.subject)});
    turnHome(march, Turn::done);
}

// One that was explored to its end is used up, and comes back elsewhere.
void leaveSpot(March& march, Site& spot) {
    const Place place = spot.place;
    if (!march.findings.empty()) removeSite(place);
    tellTileChanged(place);
}

const char* refuseAttack(Departure&) { return kOddRequest; }
void noAttack(March& march, Site&) { turnRound(march); }

constexpr TileKind spotKinds[] = {
    {kDiscoveryTile, describeSpot, refuseAttack, noAttack, detailOfSpot, endExploring, leaveSpot},
    {kCostlyDiscoveryTile, describeSpot, refuseAttack, noAttack, detailOfSpot, endExploring, leaveSpot},
};

const char* orderSpot(Order& order) {
    const int type = order.number(0);
    if (type != kDiscoveryTile && type != kCostlyDiscoveryTile) return "27 or 28";
    const Place place{order.player.kingdom(), worldGrid::indexOf({order.number(1), order.number(2)})};
    if (!isFree(place, 1)) return "something stands there";
    putSite(makeSpot(place, WorldCityType(type), 0));
    tellTileChanged(place);
    return nullptr;
}

void sampleSpots(Player& lord, int, double) {
    const Place city = cityOf(lord);
    if (!city.index) return;
    for (const WorldCityType type : {kDiscoveryTile, kCostlyDiscoveryTile})
        if (const int index = nearestFree(city, 1, 4, 12)) putSite(makeSpot({city.kingdom, index}, type, 0));
}

}  // namespace

int expeditionsLeft(Player& lord) {
    return std::max(0, configRecord("discovery_setting")->getInt("k2") - expeditionsOf(lord).getInt("used"));
}

void addExpeditionRules(Rules& rules) {
    for (const TileKind& kind : spotKinds) addTileKind(kind);
    addMarchKind({kDiscoveryMarch, true, true, checkExpedition, beginExploring, nullptr, timeOfExpedition});
    rules.add(ChargeRow{kExpedition,
                        kNoneLeft,
                        [](Player& lord) { return (long long)expeditionsLeft(lord); },
                        [](Player& lord, long long count) {
                            Dictionary& today = expeditionsOf(lord);
                            today.set("used", std::max(0, today.getInt("used") + int(count)));
                        }});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) {
        Dictionary* mixed = init.getDictionary("mixedInfo") ? copyOf(*init.getDictionary("mixedInfo")) : Dictionary::create();
        mixed->set("discoveryRemainCount", expeditionsLeft(lord));
        init.setObject(mixed, "mixedInfo");
    }});
    rules.add(SampleRow{sampleSpots});
    rules.add(WordRow{"spot", "27|28 X Y: a place to explore", orderSpot});
}

}  // namespace server
