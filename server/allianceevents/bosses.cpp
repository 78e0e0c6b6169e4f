// World bosses: one in each zone of a State, as long as the event runs. How a rally fights them is with the rallies.
#include "allianceevents.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "server/events/calendar.h"
#include "server/holidays/holidays.h"
#include "server/marches/marchStore.h"
#include <cmath>
#include <random>

namespace server {
namespace {

constexpr const char *kBossEvent = "57004", *kNextBoss = "boss.next";
constexpr int kZones = 6, kFirstBoss = 9440;
constexpr double kBossRests = 3600;

struct BossPlaces {
    std::map<int, int> places;                    // by the number of its zone among those of all States; 0: none at present
    std::map<std::string, std::set<Id>> hunters;  // of one that lives, by its place
    void fields(auto& field) {
        field("places", places);
        field("hunters", hunters);
    }
};
constexpr Kind<BossPlaces> kBosses{"bosses"};
constexpr const char* kAllBosses = "all";

std::string keyOf(const Site& boss) { return fmt::format("{}/{}", boss.place.kingdom, boss.place.index); }

int zoneNumber(int kingdom, int zone) { return kingdom * 10 + zone; }

Place placeInZone(int kingdom, int zone) {
    constexpr int kTries = 2000;
    std::minstd_rand dice(std::random_device{}());
    const int side = worldGrid::sideOf(kBossTile);
    for (int i = 0; i < kTries; ++i) {
        const Place place{kingdom, 1 + int(dice() % worldGrid::kTileCount)};
        if (zoneOf(place.tile()) == zone && !worldGrid::isInCentre(place.tile()) && isFree(place, side)) return place;
    }
    return {};
}

void raiseBoss(int kingdom, int zone) {
    const EventRun* event = runningEvent(kBossEvent);
    const Place place = placeInZone(kingdom, zone);
    if (!event || !place.index) return;
    const std::string subject = std::to_string(kFirstBoss + zone - 1);
    Site boss{place, kBossTile, subject, configRecord(subject)->getInt("level")};
    boss.start = std::floor(turnTime()) - 1;
    boss.end = event->end;
    boss.troops = troopsOfRecord(subject);
    boss.stock[0] = sizeOf(boss.troops);
    putSite(boss);
    edit(kBosses, kAllBosses).places[zoneNumber(kingdom, zone)] = place.index;
    tellTileChanged(place);
}

template <class Take> void eachBossZone(Take take) {
    for (const int kingdom : {kFirstKingdom, kSecondKingdom})
        for (int zone = 1; zone <= kZones; ++zone) take(kingdom, zone);
}

void openHunt(const EventRun&) { eachBossZone(raiseBoss); }

void closeHunt(const EventRun&) {
    const std::map<int, int> places = edit(kBosses, kAllBosses).places;
    eachBossZone([&](int kingdom, int zone) {
        cancel(fmt::format("boss.{}", zoneNumber(kingdom, zone)));
        const Place place{kingdom, valueIn(places, zoneNumber(kingdom, zone))};
        if (const Site* boss = siteAt(place); boss && boss->type == kBossTile) {
            removeSite(place);
            tellTileChanged(place);
        }
    });
    erase(kBosses, kAllBosses);
}

int nearestBoss(Player& lord) {  // 0: none
    const BossPlaces* bosses = read(kBosses, kAllBosses);
    const Place city = cityOf(lord);
    int nearest = 0;
    const auto away = [&](int index) { return worldGrid::stepsBetween(worldGrid::tileOf(index), city.tile()); };
    for (int zone = 1; bosses && zone <= kZones; ++zone) {
        const int index = valueIn(bosses->places, zoneNumber(city.kingdom, zone));
        const Site* boss = index ? siteAt({city.kingdom, index}) : nullptr;
        if (boss && boss->type == kBossTile && (!nearest || away(index) < away(nearest))) nearest = index;
    }
    return nearest;
}

Dictionary* showPrey(Call& call) {
    // The World boss and fools' day don't say whom they ask for. That day's jesters come first: bosses are back in a week.
    const bool wantsJester = call.params.getString("event") == kChristmas || runningEvent(kFoolsDay);
    int prey = wantsJester ? 0 : nearestBoss(call.player);
    if (!prey) prey = nearestJester(call.player);
    return prey ? wireOf("id", prey) : refusal("boss_none");
}

}

void noteHunter(const Site& boss, const Id& uid) { edit(kBosses, kAllBosses).hunters[keyOf(boss)].insert(uid); }

std::set<Id> huntersOf(const Site& boss) {
    const BossPlaces* bosses = read(kBosses, kAllBosses);
    return bosses ? valueIn(bosses->hunters, keyOf(boss)) : std::set<Id>();
}

void replaceBoss(const Site& fallen) {
    BossPlaces& bosses = edit(kBosses, kAllBosses);
    bosses.hunters.erase(keyOf(fallen));
    for (int zone = 1; zone <= kZones; ++zone) {
        const int number = zoneNumber(fallen.place.kingdom, zone);
        if (!bosses.places.contains(number) || bosses.places.at(number) != fallen.place.index) continue;
        bosses.places[number] = 0;
        at(turnTime() + kBossRests, kNextBoss, wireOf({{"kingdom", fallen.place.kingdom}, {"zone", zone}}), fmt::format("boss.{}", number));
        return;
    }
}

void addBossRules(Rules& rules) {
    addTimedEvent({.id = kBossEvent, .open = openHunt, .close = closeHunt});
    rules.add(EventRow{kNextBoss, [](const Dictionary& args, double) { raiseBoss(args.getInt("kingdom"), args.getInt("zone")); }});
    rules.add(HandlerRow{"get.act.boss.point", showPrey});
}

}  // namespace server
