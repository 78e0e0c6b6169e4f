// Now and then a neighbour scouts a player's city and attacks it some hours later, so that Radar, shield and Depot have their use.
#include "engine/base/random.h"
#include "marchStore.h"
#include "server/city/city.h"
#include "server/events/calendar.h"
#include "server/items/states.h"

namespace server {
namespace {

constexpr double kHour = 3600, kDay = 24 * kHour;
constexpr double kFirstShare = 1. / 3, kBolder = 1.5;  // of what defends the city; after each defeat
constexpr const char *kScoutEvent = "neighbour.scouts", *kAttackEvent = "neighbour.attacks";

Dictionary& raidsOn(Player& lord) { return lord.section("_raids"); }

bool isWorthARaid(const Player& lord) {
    constexpr double kForgotten = 3 * kDay;
    const bool isPlaying = isOnline(lord.uid) || turnTime() - lord.lastLogout() < kForgotten;
    return isPlaying && !lord.isNeighbour() && cityOf(lord).index && !isShielded(lord) && !isYoung(lord);
}

void planRaids(double now) {
    constexpr double kRest = 1.5 * kDay;  // they are planned at midnight
    if (!isCalendarOn()) return;
    for (const Player* each : lookAtAll()) {
        if (!isWorthARaid(*each) || now - raidsOn(lord(each->uid)).getDouble("last") < kRest) continue;
        setAll(raidsOn(lord(each->uid)), "last", now);
        at(now + randomInt(4, 14) * kHour, kScoutEvent, wireOf("uid", each->uid), "neighbour.raid." + each->uid);
    }
}

double defenceOf(Player& lord) {
    double power = powerOf(soldiersAtHome(lord)) + powerOf(trapsOf(lord));
    if (const Site* city = siteAt(cityOf(lord)))
        for (const March* march : guardsOf(*city)) power += powerOf(march->troops);
    return power;
}

Player* raiderOf(Player& victim) {
    return nearestLord(victim, [&](const Player& each) {
        return each.isNeighbour() && !areAllies(each.uid, victim.uid) && !isShielded(each) && sizeOf(soldiersAtHome(each)) > 0;
    });
}

void sendScout(const Dictionary& args, double now) {
    Player* victim = findLord(args.getString("uid"));
    Player* raider = victim && isWorthARaid(*victim) ? raiderOf(*victim) : nullptr;
    if (!raider) return;
    depart(*raider, *wireOf({{"point", cityOf(*victim).index}, {"type", kScoutMarch}}));  // or he comes without having looked
    at(now + randomInt(2, 5) * kHour, kAttackEvent, wireOf("uid", victim->uid), "neighbour.raid." + victim->uid);
}

void sendRaiders(const Dictionary& args, double) {
    constexpr double kSlowest = 0.5 * kHour;  // the Radar warns early
    Player* victim = findLord(args.getString("uid"));
    Player* raider = victim && isWorthARaid(*victim) ? raiderOf(*victim) : nullptr;
    if (!raider) return;
    const double wanted = defenceOf(*victim) * raidsOn(*victim).getDouble("share", kFirstShare);
    const Troops troops = partOfArmy(*raider, std::clamp(wanted / std::max(1., powerOf(soldiersAtHome(*raider))), 0.01, 1.));
    Id uuid;
    depart(*raider, *wireOf({{"point", cityOf(*victim).index}, {"type", kAttackMarch}, {"soldiers", toWire(troops)}}), &uuid);
    if (uuid.empty()) return;
    March& march = editMarch(uuid);
    setAll(raidsOn(*victim), "march", uuid);
    setWayTime(march, std::max(march.end - march.start, kSlowest * 1000));
}

constexpr EventRow raidEvents[] = {{kScoutEvent, sendScout}, {kAttackEvent, sendRaiders}};

}

void noteRaid(const March& march, Player& victim, bool hasWon) {
    Dictionary& raids = raidsOn(victim);
    if (raids.getString("march") == march.uuid) raids.set("share", hasWon ? kFirstShare : raids.getDouble("share", kFirstShare) * kBolder);
}

void addNeighbourRaids(Rules& rules) {
    rules.add(CalendarRow{planRaids});
    rules.add(raidEvents);
}

}  // namespace server
