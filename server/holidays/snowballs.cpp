// The winter games: a snowman grows through five levels, half an hour each, and a hit pays by its level and melts it.
#include "holidays.h"
#include "server/events/calendar.h"
#include "server/lord/commander.h"
#include "server/marches/marchStore.h"

namespace server {
namespace {

constexpr int kMostThrows = 10, kMostLevel = 5, kGoldThrow = 30, kGoldBalls = 3, kFoodThrow = 1000, kGrowingPrice = 20, kExpOfBall = 100;
constexpr double kGrowing = 1800;
constexpr int multipliers[] = {1, 2, 3, 5, 10};
constexpr const char *kOver = "170304", *kNoUseForExp = "lord_at_top";

struct Snowman {
    int level = 1;
    double since = 0;  // UTC seconds, when it came to this level
    int day = 0, throws = 0;
    bool hasGrown = false;  // for nothing, today
    void fields(auto& field) {
        field("level", level);
        field("since", since);
        field("day", day);
        field("throws", throws);
        field("hasGrown", hasGrown);
    }
};
constexpr Kind<Snowman> kSnowmen{"snowman"};  // by lord

Snowman& snowmanOf(Player& lord) {
    Snowman& snowman = edit(kSnowmen, lord.uid);
    const double now = turnTime();
    if (snowman.since == 0) snowman.since = now;
    if (snowman.day != dayOf(now)) {
        snowman.day = dayOf(now);
        snowman.throws = 0;
        snowman.hasGrown = false;
    }
    for (; snowman.level < kMostLevel && snowman.since + kGrowing <= now; snowman.since += kGrowing) ++snowman.level;
    return snowman;
}

Dictionary* describeSnowman(const Snowman& snowman) {
    Array* exp = Array::create();
    for (int i = kMostLevel; i-- > 0;) exp->addObject(Integer::create(kExpOfBall * multipliers[i]));
    return wireOf({{"goldCostRecover", kGrowingPrice},
                   {"maxThrowCount", kMostThrows},
                   {"snowBall", wireOf({{"todayThrowCount", snowman.throws}, {"curLevel", snowman.level}})},
                   {"refreshTime", inMilliseconds(snowman.since + kGrowing)},
                   {"goldThrowMultiply", kGoldBalls},
                   {"goldCostThrow", kGoldThrow},
                   {"resourceType", int(Reward::kFood)},
                   {"resourceNum", kFoodThrow},
                   {"free", int(!snowman.hasGrown)},
                   {"expArr", exp}});
}

Dictionary* tellSnowman(Call& call) { return runningEvent(kWinterGames) ? describeSnowman(snowmanOf(call.player)) : refusal(kOver); }

Dictionary* throwBalls(Call& call) {
    const bool forGold = call.params.getInt("gold") == 1;
    if (!runningEvent(kWinterGames)) return refusal(kOver);
    Snowman& snowman = snowmanOf(call.player);
    if (snowman.throws >= kMostThrows) return refusal("snowball_no_throws");
    if (isAtTop(call.player)) return refusal(kNoUseForExp);
    Price price;
    price.resources[Reward::kFood] = forGold ? 0 : kFoodThrow;
    if (const char* why = forGold ? chargeGold(call.player, kGoldThrow) : charge(call.player, price)) return refusal(why);
    const int exp = kExpOfBall * multipliers[snowman.level - 1] * (forGold ? kGoldBalls : 1);
    ++snowman.throws;
    snowman.level = 1;
    snowman.since = call.now;
    gainExp(call.player, exp, call.pushes);
    return merged(describeSnowman(snowman),
                  wireOf({{"m_exp", exp}, {"resource", amounts(call.player)}, {"remainGold", goldOf(call.player)}}));
}

Dictionary* growSnowman(Call& call) {
    if (!runningEvent(kWinterGames)) return refusal(kOver);
    Snowman& snowman = snowmanOf(call.player);
    if (snowman.throws >= kMostThrows) return refusal(kOddRequest);
    if (snowman.level >= kMostLevel) return describeSnowman(snowman);  // it grew up while he was asked for the gold
    if (isAtTop(call.player)) return refusal(kNoUseForExp);
    if (const char* why = snowman.hasGrown ? chargeGold(call.player, kGrowingPrice) : nullptr) return refusal(why);
    snowman.hasGrown = true;
    ++snowman.level;
    snowman.since = call.now;
    return merged(describeSnowman(snowman), wireOf("remainGold", goldOf(call.player)));
}

constexpr HandlerRow snowballRequests[] = {
    {"snowball.buy", growSnowman},
    {"snowball.get", tellSnowman},
    {"snowball.throw", throwBalls},
};

}

void addSnowballRules(Rules& rules) {
    addTimedEvent({.id = kWinterGames});
    rules.add(snowballRequests);
}

}  // namespace server
