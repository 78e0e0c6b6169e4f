// The city's defence. Clients play the battle and tell of each zombie that falls or arrives; each number counts once, and the prize waits
// until all are told.
#include "energy.h"
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/quests/quests.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/wire.h"
#include "stages.h"

namespace server {

constexpr int kDefences = 31000, kLevelsOfDefence = 3, kDefenceEnergy = 20, kRestSeconds = 30 * 60;
constexpr const char *kRuns = "191004", *kFallen = "191005", *kWhole = "191000";

// "towerdefense" goes to clients as it is. What they needn't know stands in "_defence": when the last battle began, and the prize.
static Dictionary& stateOf(Player& lord) { return lord.section("towerdefense"); }

// A fallen city wins a point back every five minutes.
static int healthOf(Player& lord, double now) {
    Dictionary& state = stateOf(lord);
    if (!state.has("healthValue")) return kCityHealth;
    int health = state.getInt("healthValue");
    if (state.getInt("healthValueState") != 1) return health;
    const double last = state.getDouble("lastHealthTime"), points = std::floor((now - last) / kRepairSeconds);
    if (points < 1) return health;
    health = int(std::min<double>(kCityHealth, health + points));
    setAll(state,
           {{"healthValue", health}, {"lastHealthTime", last + points * kRepairSeconds}, {"healthValueState", int(health < kCityHealth)}});
    return health;
}

static Dictionary* healthNews(Player& lord, double now) {
    const int health = healthOf(lord, now);
    const Dictionary& state = stateOf(lord);
    return wireOf({{"healthValue", health},
                   {"healthValueState", state.getInt("healthValueState")},
                   {"lastHealthTime", state.getDouble("lastHealthTime")},
                   {"restoreTime", state.getDouble("restoreTime")},
                   {"plantZombiesId", state.getInt("plantZombiesId")},
                   {"isNewState", state.getBool("isNewState")}});
}

// --- a battle begins

static void beginDefence(Player& lord, int battle, double now) {
    setAll(stateOf(lord), {{"plantZombiesId", battle}, {"startTime", inMilliseconds(now)}, {"gone", ""}});
    if (battle != kFirstDefence) setAll(lord.section("_defence"), "since", now);  // the tutorial soon calls for another
    tell(lord, "towerdefense.refresh.monster", wireOf({{"plantZombiesId", battle}, {"startTime", inMilliseconds(now)}}));
}

static Dictionary* beginFirst(Call& call) {
    if (!stateOf(call.player).getBool("isNewState") || call.params.getInt("plantZombiesId") != kFirstDefence) return refusal(kOddRequest);
    if (stateOf(call.player).getInt("plantZombiesId")) return refusal(kRuns);
    beginDefence(call.player, kFirstDefence, call.now);
    return Dictionary::create();
}

static Dictionary* beginNext(Call& call) {
    Player& lord = call.player;
    if (stateOf(lord).getInt("plantZombiesId")) return refusal(kRuns);
    healthOf(lord, call.now);
    if (stateOf(lord).getInt("healthValueState") == 1) return refusal(kFallen);
    if (call.now < lord.section("_defence").getDouble("since") + kRestSeconds) return wireOf("timeNotStart", 1);
    if (energyOf(lord, call.now) < kDefenceEnergy) return refusal("stage_no_energy");
    useEnergy(lord, kDefenceEnergy, call.now);
    const int level = std::max(1, highestLevel(lord, kHeadquarters));
    beginDefence(lord, kDefences + (level - 1) / kLevelsOfDefence * kLevelsOfDefence + 1, call.now);
    return wireOf("stageStrengthObj", energyNews(lord, call.now));
}

// --- a zombie falls or arrives

// The tutorial may begin the first battle anew. That one pays nothing.
static bool isFoughtAgain(Player& lord) {
    return stateOf(lord).getInt("plantZombiesId") == kFirstDefence && lord.section("_defence").getBool("hasWonFirst");
}

// Its kind; 0: there is none such, or it has been told before. The last one ends the battle.
static int takeZombie(Call& call) {
    Dictionary& state = stateOf(call.player);
    const StageConfig battle = stageOf(state.getInt("plantZombiesId"));
    const int zombie = call.params.getInt("zombie"), kind = battle.kindOf(zombie);
    const std::string gone = state.getString("gone"), number = std::to_string(zombie);
    if (kind == 0 || (";" + gone + ";").find(";" + number + ";") != std::string::npos) return 0;
    state.set("gone", gone.empty() ? number : gone + ";" + number);
    if (1 + std::ranges::count(state.getString("gone"), ';') < battle.zombies()) return kind;
    Dictionary& own = call.player.section("_defence");
    if (!isFoughtAgain(call.player)) own.set("prize", state.getString("plantZombiesId"));
    if (state.getInt("plantZombiesId") == kFirstDefence) own.set("hasWonFirst", true);
    setAll(state, {{"plantZombiesId", 0}, {"gone", ""}});
    return kind;
}

// In the streets he fights although he marches.
static bool isPosted(Player& lord, int id) {
    const Dictionary* hero = heroOf(lord, id);
    return hero && hero->getInt("heroState") <= kHeroMarches &&
           std::ranges::any_of(rows(lord.list("building")), [&](Dictionary* building) { return building->getInt("heroId") == id; });
}

// Each pays, so none falls before its wave can have come.
static bool mayHaveCome(Call& call) {
    const double lasted = call.now - call.player.section("_defence").getDouble("since");
    const StageConfig battle = stageOf(stateOf(call.player).getInt("plantZombiesId"));
    return lasted >= battle.comesAt(call.params.getInt("zombie")) / StageConfig::kTopSpeed;
}

static Dictionary* killZombie(Call& call) {
    if (!mayHaveCome(call)) return refusal(kOddRequest);
    const bool pays = !isFoughtAgain(call.player);
    const int kind = takeZombie(call), hero = call.params.getInt("heroId");
    if (kind == 0) return refusal(kOddRequest);
    if (!pays) return healthNews(call.player, call.now);
    constexpr int kFood = 3, kFuel = 0, kExpOfHero = 101;
    const int loot = 100 * damageOf(kind), exp = 10 * damageOf(kind);
    Array* shown = Array::create();
    for (int type : {kFood, kFuel}) shown->addObject(wireOf({{"type", type}, {"value", loot}}));
    if (isPosted(call.player, hero)) {
        gainHeroExp(call.player, hero, exp);
        shown->addObject(wireOf({{"type", kExpOfHero}, {"value", exp}}));
    }
    return merged(healthNews(call.player, call.now),
                  wireOf({{"gains", give(call.player, {{kFood, 0, loot}, {kFuel, 0, loot}})},
                          {"extensionReward", shown},
                          {"heroId", std::to_string(hero)},
                          {"deadPoint", call.params.getString("deadPoint")}}));
}

static Dictionary* damageCity(Call& call) {
    const bool isFirst = stateOf(call.player).getInt("plantZombiesId") == kFirstDefence;
    const int kind = takeZombie(call);
    if (kind == 0) return refusal(kOddRequest);
    Dictionary& state = stateOf(call.player);
    const int health = std::max(int(isFirst), healthOf(call.player, call.now) - damageOf(kind) * kDamageInCity);
    state.set("healthValue", std::to_string(health));
    if (health == 0) {
        setAll(state, {{"healthValueState", 1}, {"lastHealthTime", call.now}, {"plantZombiesId", 0}, {"gone", ""}});
        call.player.section("_defence").removeObjectForKey("prize");
    }
    return healthNews(call.player, call.now);
}

// --- the prize, and repairs

static bool isLed(Player& lord) { return lord.section("_tutorial").getInt("isLed"); }

static Dictionary* enterPage(Call& call) {
    Player& lord = call.player;
    Dictionary& own = lord.section("_defence");
    const int battle = own.getInt("prize");
    own.removeObjectForKey("prize");
    Dictionary* reply = Dictionary::create();
    if (battle) {
        const bool isFirst = battle == kFirstDefence;
        const int more = isFirst ? 0 : (battle - kDefences) / 10;
        // To who is led, the tutorial tells when it is over.
        if (isFirst && !isLed(lord)) stateOf(lord).set("isNewState", false);
        happened(lord, {Deed::wonStage, 1, battle, 3});
        if (!isFirst) happened(lord, {Deed::heldCity, 1, battle});
        const Array* prize = give(lord,
                                  {Reward::item(itemIds::kFieldNotes, 3 + more),
                                   Reward::item(itemIds::kDrillManual, 1 + more),
                                   Reward::item(itemIds::kWarDiary, 1 + more / 2)});
        reply->setObject(wireOf("rewardArray", totalsOf(*prize)->getArray("goods")), "towerdefense");
    }
    return merged(reply, healthNews(lord, call.now));
}

static Dictionary* leavePage(Call&) { return Dictionary::create(); }

// Until then the client keeps what a newcomer harvests to itself.
static Dictionary* endNewState(Call& call) {
    constexpr int kFirstHarvest = 1000;
    const bool wasNew = stateOf(call.player).getBool("isNewState");
    if (wasNew && isLed(call.player)) giveAndTell(call.player, {{Reward::kFood, 0, kFirstHarvest}});
    stateOf(call.player).set("isNewState", false);
    if (wasNew) checkQuests(call.player);  // the first one waits for it
    // His client has counted those whom the opening shows.
    tellAllSoldiers(call.player);
    return wireOf("isNewState", false);
}

static Dictionary* repairCity(Call& call, bool free) {
    Player& lord = call.player;
    const int health = healthOf(lord, call.now);
    Dictionary& state = stateOf(lord);
    if (health >= kCityHealth) return refusal(kWhole);
    if (free && call.now <= state.getDouble("restoreTime") + kRepairSeconds) return refusal(kOddRequest);
    if (!free)
        if (const char* why = chargeGold(lord, priceOfRepair(health))) return refusal(why);
    setAll(state, {{"healthValue", free ? std::min(kCityHealth, health + kFreeRepair) : kCityHealth}, {"healthValueState", 0}});
    if (free) setAll(state, "restoreTime", call.now);
    return merged(healthNews(lord, call.now), wireOf("gold", goldOf(lord)));
}
static Dictionary* repairFree(Call& call) { return repairCity(call, true); }
static Dictionary* repairForGold(Call& call) { return repairCity(call, false); }

// --- what clients know from the start

static void startDefence(Player& lord, double) { setAll(stateOf(lord), {{"isNewState", true}, {"healthValue", kCityHealth}}); }
static void sampleDefence(Player& lord, int, double) { stateOf(lord).set("isNewState", false); }

static void fillDefence(Player& lord, double now, Dictionary& init) {
    const Dictionary& state = stateOf(lord);
    init.setObject(merged(healthNews(lord, now), wireOf({{"startTime", state.getDouble("startTime")}, {"gone", state.getString("gone")}})),
                   "towerdefense");
}

static const char* orderHealth(Order& order) {
    const int health = std::clamp(order.number(0), 0, kCityHealth);
    setAll(stateOf(order.player), {{"healthValue", health}, {"healthValueState", int(health == 0)}, {"lastHealthTime", order.now}});
    return nullptr;
}

constexpr HandlerRow defenceHandlers[] = {
    {"towerdefense.damage", damageCity},
    {"towerdefense.free.healthValue", repairFree},
    {"towerdefense.inPage", enterPage},
    {"towerdefense.kill", killZombie},
    {"towerdefense.oldPlayer.refreshMonster", beginNext},
    {"towerdefense.outPage", leavePage},
    {"towerdefense.remove.newState", endNewState},
    {"towerdefense.request.refreshMonster", beginFirst},
    {"towerdefense.restore.healthValue", repairForGold},
};

void addCityDefence(Rules& rules) {
    rules.add(defenceHandlers);
    rules.add(StartRow{startDefence});
    rules.add(InitRow{fillDefence});
    rules.add(SampleRow{sampleDefence});
    rules.add(WordRow{"health", "N: the city's, 0 to 100; a login shows it", orderHealth});
}

}  // namespace server
