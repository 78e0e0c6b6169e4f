// How this feature plugs in: its sections of the init reply, its windows, and the building that leads to them.
#include "controller/Features.h"
#include "controller/events/ActivityController.h"
#include "controller/lottery/QJLotteryController.h"
#include "controller/lottery/ShootingRewardController.h"
#include "lottery.h"
#include "records/items/itemIds.h"
#include "view/kit/rewardViews.h"

static void readRules(Ref* config, Dictionary*) {
    if (auto* rules = dynamic_cast<Dictionary*>(config)) luckyDraw().parseLotteryData2(*rules);
}
static void readBoard(Ref* lottery, Dictionary*) {
    if (auto* board = dynamic_cast<Dictionary*>(lottery); board && luckyDraw().open) luckyDraw().parseLotteryData(*board);
}
constexpr InitRow lotteryInitRows[] = {{20, "dataConfig", readRules}, {20, "lottery", readBoard}};

PopupBaseView* openShareQuestion();
PopupBaseView* openShootingRewards();

static PopupBaseView* openSampleShooting() {
    ActivityEventObj* event = events().getActObj("57009");
    return event ? openShooting(*event) : nullptr;
}
static PopupBaseView* openSampleRewards() {
    shootingPrizes().shootingTotal = 420;
    shootingPrizes().stages = {
        {"1", 100, {Reward::item(itemIds::kSpeedUp5m, 5), Reward::item(itemIds::kFuel50k)}},
        {"2", 300, {Reward::item(itemIds::kSpeedUp15m, 3), {Reward::kGold, 0, 50}}},
        {"3", 700, {Reward::item(itemIds::kSpeedUp1h, 3), Reward::item(itemIds::kFood50k, 3), {Reward::kGold, 0, 100}}},
        {"4", 1500, {Reward::item(itemIds::kSpeedUp3h, 3)}},
        {"5", 3000, {Reward::item(itemIds::kSpeedUp8h, 3), Reward::item(200403)}}};
    return openShootingRewards();
}

constexpr const char
    *kShots = "server lottery 200 201 200200; login",
    *kSharedBoard = "200201,2,0,0;200200,5,1,1;200205,1,2,0;200005,1,3,3;200,1,4,2;200201,1,5,0;200200,2,6,0;200010,1,7,0;200204,1,8,0;";
constexpr WindowRow lotteryWindows[] = {
    {"QJLotteryActRewardView", openDrawRange, kShots},
    {"QJLotteryActShowView", openDrawPrizes, kShots},
    {"QJLotteryActShowView.shared", [] { return openSharedDraw(kSharedBoard); }},
    {"QJLotteryActView", openDrawBoard, kShots},
    {"QJLotteryShareConfirmView", openShareQuestion, kShots},
    {"ShoottingActivityView", openSampleShooting, "server event 57009 start; login"},
    {"ShoottingRewardView", openSampleRewards},
};

void registerLottery() {
    features::add(lotteryInitRows);
    features::add(lotteryWindows);
}
