#include "vip.h"
#include "server/items/items.h"
#include "server/stock.h"

namespace server {

constexpr int kFirstVipRecord = 7000;
constexpr int kLeastLoginPoints = 20, kLoginPointsStep = 10, kMostLoginPoints = 100;

static int pointsOfVipLevel(int level) { return configRecord(std::to_string(kFirstVipRecord + level - 1))->getInt("point"); }

VipStanding vipOf(const Player& lord) {
    const Dictionary& vip = lord.section("vip");
    VipStanding standing{vip.getInt("score"), 1, vip.getDouble("vipEndTime")};
    while (standing.level < kTopVipLevel && pointsOfVipLevel(standing.level + 1) <= standing.points) ++standing.level;
    return standing;
}

bool isVip(const Player& lord, double now) { return lord.section("vip").getDouble("vipEndTime") > now * 1000; }
Dictionary* vipRecord(const Player& lord) { return configRecord(std::to_string(kFirstVipRecord + vipOf(lord).level - 1)); }

static double vipEffect(const Player& lord, int number, double now) {
    if (!isVip(lord, now)) return 0;
    for (auto [effect, value] : pairs(vipRecord(lord)->getString("effect")))
        if (effect == number) return value;
    return 0;
}

// Answers the store points among them.
static int countVipPoints(Player& lord, int points) {
    Dictionary &vip = lord.section("vip"), &store = lord.section("_vipStore");
    const int before = vip.getInt("score"), after = int(std::min<long long>((long long)before + points, INT_MAX));
    const int forStore = std::max(0, after - std::max(before, pointsOfVipLevel(kTopVipLevel)));
    vip.set("score", after);
    store.set("points", store.getInt("points") + forStore);
    return forStore;
}

static void tellStorePoints(Player& lord) {
    Dictionary* told = Dictionary::create();
    told->set("activepoint", lord.section("_vipStore").getInt("points"));
    tellAhead(lord, "push.vipstore.active.point", told);
}

void addVipPoints(Player& lord, int points) {
    if (countVipPoints(lord, points) > 0) tellStorePoints(lord);
}

void addVipTime(Player& lord, int seconds, double now) {
    Dictionary& vip = lord.section("vip");
    vip.setObject(number(std::max(vip.getDouble("vipEndTime"), inMilliseconds(now)) + seconds * 1000.), "vipEndTime");
}

static const char* useVipItem(ItemUse& use) {
    if (use.item.getInt("seconds") > 0) addVipTime(use.player, use.amount("seconds"));
    else addVipPoints(use.player, use.amount());
    use.effects.setObject(copyOf(use.player.section("vip")), "vip");
    return nullptr;
}

// The first login of each day but his very first brings points, more for each day in a row. Who is there at midnight has logged in.
static void countLoginDay(Player& lord, double now) {
    Dictionary &vip = lord.section("vip"), &visits = lord.section("_vipLogin");
    const int today = dayOf(now), last = visits.getInt("day");
    if (last >= today) return;
    const bool isInRow = last == today - 1;
    const int gain = last == 0 ? 0 : isInRow ? vip.getInt("nextDayScore") : kLeastLoginPoints;
    countVipPoints(lord, gain);
    vip.set("loginDays", isInRow ? vip.getInt("loginDays") + 1 : 1);
    vip.set("nextDayScore", std::clamp(gain + kLoginPointsStep, kLeastLoginPoints, kMostLoginPoints));
    visits.set("day", today);
}

static void fillVip(Player& lord, double now, Dictionary& init) {
    countLoginDay(lord, now);
    Dictionary& vip = lord.section("vip");
    if (!vip.has("vipEndTime")) vip.set("vipEndTime", 0);
    init.setObject(copyOf(vip), "vip");
}

static void tellVip(Player& lord) {
    tellStorePoints(lord);
    tell(lord, "push.vip.info", copyOf(lord.section("vip")));
}

static void beginDay(double now) {
    if (dayOf(presentTime()) > dayOf(now)) return;  // made up for: nobody was there
    for (const Id& uid : wholeKingdom(0).addresses) {
        countLoginDay(lord(uid), now);
        tellVip(lord(uid));
    }
}

static void setVip(Player& lord, int points, int seconds, double now) {
    lord.section("vip").set("score", 0);
    lord.section("vip").set("vipEndTime", 0);
    lord.section("_vipStore").set("points", 0);
    countVipPoints(lord, points);
    if (seconds > 0) addVipTime(lord, seconds, now);
}

static void giveSampleVip(Player& lord, int level, double now) {
    constexpr int kStoreLevel = 28, kStorePoints = 6500, kMonth = 30 * 86400;
    setVip(lord, level < kStoreLevel ? pointsOfVipLevel(4) : pointsOfVipLevel(kTopVipLevel) + kStorePoints, kMonth, now);
}

static const char* orderVip(Order& order) {
    setVip(order.player, std::max(0, order.number(0)), order.number(1), order.now);
    tellVip(order.player);
    return nullptr;
}

void addVipRules(Rules& rules) {
    addItemKind({3, 12, useVipItem});
    addItemKind({6, 11, useVipItem});
    rules.add(EffectRow{vipEffect});
    rules.add(InitRow{fillVip});
    rules.add(CalendarRow{beginDay});
    rules.add(SampleRow{giveSampleVip});
    rules.add(WordRow{"vip", "POINTS SECONDS: sets the VIP points, and how long it runs", orderVip});
}

}  // namespace server
