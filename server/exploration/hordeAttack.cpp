// The horde that comes for one lord's city: the tutorial calls it, or the driver sends it. The city is neither plundered nor set on fire.
#include "exploration.h"
#include "server/items/items.h"
#include "server/marches/marchStore.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include <cmath>

namespace server {
namespace {

constexpr const char* kFirstCalled = "9430";
constexpr double kWay = 30;

const char* sendFromNearby(Player& lord, const std::string& horde, double seconds) {
    const Place city = cityOf(lord);
    const int from = city.index ? nearestFree(city, worldGrid::sideOf(kMonsterTile), 4) : 0;
    if (!from || troopsOfRecord(horde).empty()) return kOddRequest;
    sendHorde(lord, {city.kingdom, from}, horde, int(seconds * 1000), wireOf("attXy", from));
    return nullptr;
}

Dictionary* callHorde(Call& call) {
    const std::string horde = call.params.getString("zombieId", kFirstCalled);
    Dictionary& called = call.player.section("_hordesCalled");
    if (configRecord("drops" + horde)->getInt("calls") == 0 || called.has(horde)) return refusal(kOddRequest);
    if (const char* why = sendFromNearby(call.player, horde, kWay)) return refusal(why);
    called.set(horde, 1);
    return Dictionary::create();
}

const char* orderHorde(Order& order) {
    return sendFromNearby(order.player, order.word(0), order.number(1, int(kWay))) ? "no horde, or no city" : nullptr;
}

// With its wounds, where it came from, unless something has come there since.
Place settleNear(const March& march) {
    const int index = nearestFree(march.home, worldGrid::sideOf(kMonsterTile));
    if (!index) return march.home;
    Site horde = makeHorde({march.home.kingdom, index}, march.more->getInt("monsterLevel"));
    horde.subject = hordeOf(march);
    horde.troops = march.troops;
    putSite(horde);
    tellTileChanged(horde.place);
    return horde.place;
}

}  // namespace

void sendHorde(const Player& lord, Place from, const std::string& horde, int milliseconds, const Dictionary* more) {
    March march{.method = kZombieMarch, .home = from, .target = cityOf(lord), .targetType = kCityTile, .subject = lord.uid};
    march.troops = troopsOfRecord(horde);
    march.way = {milliseconds};
    double power = 0;
    for (auto& [unit, count] : march.troops) power += count * configRecord(unit)->getDouble("power");
    const Dictionary& record = *configRecord(horde);
    march.more = merged(wireOf({{"ouid", horde},
                                {"uid", horde},
                                {"monsterId", horde},
                                {"monsterLevel", record.getInt("level")},
                                {"monsterCount", 1},
                                {"name", record.getString("name")},
                                {"pic", record.getString("icon_body")},
                                {"zombieTotalPower", std::round(power)},
                                {"allianceId", std::round(power)}}),
                        more);
    launch(march);
}

void attackAsHorde(March& march, Site* city) {
    if (!city) return endMarch(march);  // it has moved
    const std::string horde = hordeOf(march);
    Player& victim = lord(march.subject);
    const BattleOutcome outcome = fightFor(march, *city, {.city = victim.uid});
    Hunt report{.place = march.home,
                .horde = horde,
                .left = outcome.winner == Winner::defender ? 0 : sizeOf(march.troops),
                .most = sizeOf(troopsOfRecord(horde)),
                .cameToCity = true};
    const bool hasHeld = report.left == 0;
    if (hasHeld) report.rewards = drawContents(*configRecord("drops" + horde), 1);
    else report.place = settleNear(march);
    if (hasHeld) giveAndTell(victim, report.rewards);
    reportHunt(outcome, report);
    turnHome(march, hasHeld ? Turn::lost : Turn::won, wireOf("fight", 1));
}

void addHordeAttackRules(Rules& rules) {
    rules.add(HandlerRow{"get.zombie", callHorde});
    rules.add(WordRow{"zombies", "ID [SECONDS]: that horde comes for his city", orderHorde});
}

}  // namespace server
