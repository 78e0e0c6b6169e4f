// The day of these rewards, the seven-day round of signing in, the second day's helicopter, and the welcome draw.
#include "dailyRewards.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store/vip.h"
#include "server/wire.h"

namespace server {

constexpr const char* kTakenAlready = "88160027";

Dictionary& rewardsOfAllDays(Player& lord) { return lord.section("_rewards"); }

int rewardDay(Player& lord) { return dayOf(turnTime()) + rewardsOfAllDays(lord).getInt("daysAhead"); }

Dictionary& rewardsOfToday(Player& lord) {
    Dictionary& today = lord.section("_rewardsToday");
    const int day = rewardDay(lord);
    if (today.getInt("day") == day) return today;
    const bool isPlaying = today.has("day") && rewardsOfAllDays(lord).getDouble("onlineSince") > 0;
    const bool turnedByOrder = today.getBool("ends");
    const double midnight = startOfDay(turnTime());
    today.removeAllObjects();
    today.set("day", day);
    today.setObject(number(isPlaying && !turnedByOrder ? midnight : std::floor(turnTime())), "start");
    return today;
}

void endRewardsOfToday(Player& lord) {
    for (const char* done : {"signed", "drawn"}) rewardsOfToday(lord).set(done, true);
    rewardsOfAllDays(lord).set("lastSeen", rewardDay(lord));
}

std::mt19937 drawDice(Player& lord) {
    Dictionary& all = rewardsOfAllDays(lord);
    const int seed = all.has("seed") ? all.getInt("seed") : int(std::random_device{}() & INT_MAX);
    all.set("seed", seed == INT_MAX ? 0 : seed + 1);
    return std::mt19937(unsigned(seed));
}

// --- signing in: a missed day doesn't start the week over

static std::vector<const Dictionary*> signInDays() {
    std::vector<const Dictionary*> days;
    for (auto& [id, record] : *configGroup("sign_in_day")) days.push_back(static_cast<Dictionary*>(record));
    std::ranges::sort(days, {}, [](auto* day) { return day->getInt("day"); });
    return days;
}

static int signedDays(Player& lord) {  // of this round
    const int days = rewardsOfAllDays(lord).getInt("signedDays");
    return days >= int(signInDays().size()) && !rewardsOfToday(lord).getBool("signed") ? 0 : days;
}

static Dictionary* listSignIns(Call& call) {
    Array* days = Array::create();
    for (const Dictionary* day : signInDays())
        days->addObject(wireOf({{"day", day->getInt("day")},
                                {"showDay", day->getInt("day")},
                                {"multiple", 1},
                                {"vipMultiple", 1},
                                {"reward", previewOf(parseRewards(day->getString("reward")))},
                                {"vipReward", previewOf(parseRewards(day->getString("vip_reward")))}}));
    const Dictionary& today = rewardsOfToday(call.player);
    return wireOf({{"currentDay", signedDays(call.player)},
                   {"isValid", int(today.getBool("signed"))},
                   {"isVipValid", int(today.getBool("vipSigned"))},
                   {"loginReward", days}});
}

static Dictionary* signIn(Call& call) {
    const bool asVip = call.params.getInt("vip") == 1;
    Dictionary& today = rewardsOfToday(call.player);
    if (today.getBool(asVip ? "vipSigned" : "signed")) return refusal(kTakenAlready);
    if (asVip && !isVip(call.player)) return refusal("103012");
    // The VIP's is for the same day, before or after the usual one.
    const int day = signedDays(call.player) + !today.getBool("signed");
    today.set(asVip ? "vipSigned" : "signed", true);
    if (!asVip) {
        rewardsOfAllDays(call.player).set("signedDays", day);
        happened(call.player, {Deed::signedIn});
    }
    const Dictionary& rewards = *signInDays().at(day - 1);
    return wireOf({{"day", signedDays(call.player)},
                   {"reward", give(call.player, parseRewards(rewards.getString(asVip ? "vip_reward" : "reward")))}});
}

// --- the second day

enum SecondDay { kNotYet, kWaits, kTaken };
static SecondDay secondDay(Player& lord) {
    const Dictionary& all = rewardsOfAllDays(lord);
    if (all.getBool("hasHelicopter")) return kTaken;
    return rewardDay(lord) > all.getInt("firstDay") ? kWaits : kNotYet;
}

static Dictionary* takeHelicopter(Call& call) {
    if (secondDay(call.player) == kNotYet) return refusal("100219");
    rewardsOfAllDays(call.player).set("hasHelicopter", true);
    return wireOf("receiveStat", int(kTaken));
}

// --- the welcome draw: the first three reels say how much, the last multiplies it

constexpr int kDrawLevel = 3, kSymbols = 5;
struct Reel {
    int amounts[kSymbols];
};
constexpr Reel reels[] = {{{5, 10, 20, 30, 50}}, {{100, 200, 300, 500, 1000}}, {{1, 2, 3, 4, 5}}, {{1, 2, 3, 4, 5}}};

static bool mayDraw(Player& lord) { return highestLevel(lord, kHeadquarters) >= kDrawLevel && !rewardsOfToday(lord).getBool("drawn"); }

static Dictionary* drawWelcome(Call& call) {
    if (!mayDraw(call.player)) return refusal(kTakenAlready);
    rewardsOfToday(call.player).set("drawn", true);
    std::mt19937 dice = drawDice(call.player);
    Dictionary* reply = Dictionary::create();
    int won[std::size(reels)];
    for (size_t i = 0; i < std::size(reels); ++i) {
        const int symbol = int(dice() % kSymbols);
        won[i] = reels[i].amounts[symbol];
        Array* amounts = Array::create();
        for (int amount : reels[i].amounts) amounts->addObject(Integer::create(amount));
        reply->setObject(wireOf({{"type", symbol + 1}, {"values", amounts}}), std::to_string(i + 1));
    }
    const int times = won[3];
    give(call.player, {{Reward::kGold, 0, won[0] * times}, {Reward::kSilver, 0, won[1] * times}});
    reply->getDictionary("1")->set("total", goldOf(call.player));
    reply->getDictionary("2")->set("total", call.player.section("resource").getInt("silver"));
    reply->getDictionary("3")->setObject(Array::create(), "gens");
    giveAndTell(call.player, {Reward::item(itemIds::kDrillManual, won[2] * times)});
    return reply;
}

// ---

static void fillDailyRewards(Player& lord, double, Dictionary& init) {
    constexpr int kHour = 3600;
    setAll(init, {{"dayblock", 18 * kHour}, {"nightblock", 6 * kHour}});  // from midnight
    init.set("receiveStat", int(secondDay(lord)));
    auto add = [&](const char* section, Dictionary* more) {
        init.setObject(merged(copyOf(init.getDictionary(section) ? *init.getDictionary(section) : lord.section(section)), more), section);
    };
    add("user", wireOf("signIn", int(rewardsOfToday(lord).getBool("signed"))));
    add("lord", wireOf("loginAward", mayDraw(lord)));
}

constexpr HandlerRow signInHandlers[] = {
    {"loginAward.receive", drawWelcome},
    {"receive.reward", takeHelicopter},
    {"signIn.info", listSignIns},
    {"signIn.reward", signIn},
};

static const char* beginNewDay(Order& order) {
    rewardsOfToday(order.player).set("ends", true);
    Dictionary& all = rewardsOfAllDays(order.player);
    all.set("daysAhead", all.getInt("daysAhead") + 1);
    rewardsOfToday(order.player);
    return nullptr;
}

static const char* setSecondDay(Order& order) {
    const int state = order.number(0, -1);
    if (state < kNotYet || state > kTaken) return "0: not yet, 1: it waits, 2: taken";
    Dictionary& all = rewardsOfAllDays(order.player);
    all.set("hasHelicopter", state == kTaken);
    all.set("firstDay", rewardDay(order.player) - (state == kWaits));
    return nullptr;
}

constexpr WordRow signInWords[] = {
    {"daily", ": a new day for the rewards of each day alone; clients learn of it at their next login", beginNewDay},
    {"secondday", "STATE: of the second day's reward: 0 not yet, 1 it waits, 2 taken", setSecondDay},
};

void addSignInRules(Rules& rules) {
    rules.add(signInHandlers);
    rules.add(signInWords);
    rules.add(InitRow{fillDailyRewards});
    rules.add(StartRow{[](Player& lord, double) { rewardsOfAllDays(lord).set("firstDay", rewardDay(lord)); }});
    rules.add(SampleRow{[](Player& lord, int, double) {
        Dictionary& all = rewardsOfAllDays(lord);
        all.set("signedDays", 3);
        all.set("hasHelicopter", true);
        endRewardsOfToday(lord);
    }});
}

}  // namespace server
