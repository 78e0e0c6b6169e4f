// The horde that comes for one lord's city: the tutorial calls it, or the driver sends it. The city is neither plundered nor set on fire.
#include "engine/base/convert.h"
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

const char* sendHorde(Player& lord, const std::string& horde, double seconds) {
    const Place city = cityOf(lord);
    const Troops troops = troopsOfRecord(horde);
    const int from = city.index ? nearestFree(city, worldGrid::sideOf(kMonsterTile), 4) : 0;
    if (!from || troops.empty()) return kOddOrder;
    double power = 0;
    for (auto& [unit, count] : troops) power += count * configRecord(unit)->getDouble("power");
    const Dictionary& record = *configRecord(horde);
    March march{.method = kZombieMarch, .home = {city.kingdom, from}, .target = city, .targetType = kCityTile, .subject = lord.uid};
    march.troops = troops;
    march.way = {int(seconds * 1000)};
    march.more = wireOf("ouid", horde, "uid", horde, "monsterId", horde, "monsterLevel", record.getInt("level"), "monsterCount", 1, "name",
                        record.getString("name"), "allianceId", std::round(power), "attXy", from);
    launch(march);
    return nullptr;
}

Dictionary* callHorde(Call& call) {
    const std::string horde = call.params.getString("zombieId", kFirstCalled);
    Dictionary& called = call.player.section("_hordesCalled");
    if (configRecord("drops" + horde)->getInt("calls") == 0 || called.has(horde)) return refusal(kOddOrder);
    if (const char* why = sendHorde(call.player, horde, kWay)) return refusal(why);
    called.set(horde, 1);
    return Dictionary::create();
}

const char* orderHorde(Order& order) {
    return sendHorde(order.player, order.word(0), order.number(1, int(kWay))) ? "no horde, or no city" : nullptr;
}

// With its wounds, where it came from, unless something has come there since.
Place settleNear(const March& march) {
    const int index = nearestFree(march.home, worldGrid::sideOf(kMonsterTile));
    if (!index) return march.home;
    Site horde = makeHorde({march.home.kingdom, index}, march.more->getInt("monsterLevel"));
    horde.subject = hordeOf(march), horde.troops = march.troops;
    putSite(horde);
    tellTileChanged(horde.place);
    return horde.place;
}

}  // namespace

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
