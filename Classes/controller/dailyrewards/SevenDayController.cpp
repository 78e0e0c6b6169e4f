#include "SevenDayController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "commands/Request.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/scene/scheduler.h"
#include "records/alliance/nameWithTag.h"
#include "records/core/EffectState.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/payment/StoreInfo.h"

constexpr const char* kPrizes = "exchange_cycle_lottery";
constexpr int kFirstState = 503113, kLastState = 503119;

constexpr Field<SevenLotteryData> prizeFields[] = {SAME_NAMES(SevenLotteryData, color, count, description, icon, id, name)};
constexpr Field<SevenDayItem> dayFields[] = {
    {"dollar", &SevenDayItem::dollar},
    {"exchangeid", &SevenDayItem::exchangeId},
    SAME_NAMES(SevenDayItem, id, percent, price),
    {"product_id", &SevenDayItem::productId},
    {"stage", &SevenDayItem::stage},
};

static SevenLotteryData prizeOf(const Dictionary& record) {
    SevenLotteryData prize;
    fillRecord(prize, prizeFields, record);
    return prize;
}

std::vector<SevenLotteryData> SevenDayController::prizes() const {
    std::vector<SevenLotteryData> all;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey(kPrizes, kXmlExchangeCycle))
        all.push_back(prizeOf(*static_cast<Dictionary*>(record)));
    return all;
}

// --- the days

CommandBase* SevenDayController::requestInfo() {
    CommandBase* request = Request::make("sevenday.info");
    request->onReply([](const Dictionary& reply) { sevenDays().initSevenDayList(reply); });
    return request->withHint();
}

void SevenDayController::initSevenDayList(const Dictionary& reply) {
    items.clear();
    rollList = Array::create();
    payPending = lotteryRunning = false;
    canShare = 0;
    lotteryNum = reply.getInt("lotteryNum");
    if (reply.has("countdown")) endTime = data().getWorldTime() + std::max(0, reply.getInt("countdown"));
    if (reply.has("curstage")) curStage = reply.getInt("curstage") + 1;
    eachDictionary(reply.getArray("share"), [this](const Dictionary& winner) { initRollDate(winner); });
    eachDictionary(reply.getArray("datas"), [this](const Dictionary& sent) {
        SevenDayItem& day = items.emplace_back();
        fillRecord(day, dayFields, sent);
        if (sent.getInt("gold_doller") > 0) day.rewards.push_back({Reward::kGold, 0, sent.getInt("gold_doller")});
        for (const Reward& reward : itemRewardsOf(sent.getString("item"))) day.rewards.push_back(reward);
    });
    loaded = true;
    watchCountdown();
    for (const char* news : {notice::sevenDaysChanged, notice::sevenDaysBubble}) postNotification(news);
}

int SevenDayController::secondsLeft() const { return int(std::max(0., std::ceil(endTime - data().getWorldTime()))); }

void SevenDayController::watchCountdown() {
    if (secondsLeft() == 0) return;
    Scheduler::getInstance().schedule(
        this,
        "countdown",
        [this](float) {
            if (secondsLeft() > 0) return;
            Scheduler::getInstance().unschedule(this, "countdown");
            postNotification(notice::sevenDaysBubble);
        },
        1);
}

CCSafeObject<GoldExchangeItem> SevenDayController::packageNow() const {
    if (!canBuy()) return nullptr;
    const SevenDayItem& day = items[curStage - 1];
    auto package = CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem);
    package->id = day.exchangeId;
    package->product_id = day.productId;
    package->dollar = day.dollar;
    package->type = "7";
    return package;
}

// --- winners and draws

void SevenDayController::initRollDate(const Dictionary& winner) {
    const std::string name = LocalController::shared()->getProperty(winner.getString("id"), "name", kXmlExchangeCycle);
    const std::string player = nameWithTag(winner.getString("name"), winner.getString("abbr"));
    rollList->addObject(String::create(lang("79010318", player, name.empty() ? "" : lang(name)) + std::string(49, ' ')));
    postNotification(notice::sevenDaysRolled);
}

CommandBase* SevenDayController::requestDraw() {
    CommandBase* request = Request::make("sevenday.info.lottery");
    request->with("exchangeId", items.empty() ? "" : items[std::clamp(curStage, 1, int(items.size())) - 1].exchangeId);
    request->onReply([](const Dictionary& reply) { sevenDays().initRewardDate(reply); });
    return request;
}

void SevenDayController::initRewardDate(const Dictionary& reply) {
    canShare = reply.getInt("canShare");
    lastLottery = prizeOf(*LocalController::shared()->getObjectByKey(reply.getString("id"), kXmlExchangeCycle));
    lastLottery.id = reply.getString("id");
    if (reply.getInt("onceMore") == 1) return;
    lotteryNum = std::max(0, lotteryNum - 1);
    eachDictionary(reply.getArray("reward"), [](Dictionary& reward) {
        const Dictionary* value = reward.getDictionary("value");
        const bool isState = value && value->has("effectState"), isItem = value && value->has("itemId") && value->has("rewardAdd");
        if (isState) tools().applyStates(*value);
        if (isItem) {
            const int id = value->getInt("itemId");
            tools().addTool(id, tools().getToolInfoById(id).getTotal() + value->getInt("rewardAdd"), value->getString("uuid"));
        }
        if (!isState && !isItem) rewarder().retReward(Array::create({&reward}), false, false);
    });
    postNotification(notice::sevenDaysBubble);
}

int SevenDayController::isHave_Buff() {
    buffEndTime = 0;
    for (int state = kFirstState; state <= kLastState; ++state)
        if (const auto end = effectState().stateEndTimeMap.find(state);
            end != effectState().stateEndTimeMap.end() && end->second > data().getWorldTime()) {
            buffEndTime = end->second;
            return state;
        }
    return 0;
}

void SevenDayController::shareWithState(const std::string& prize) const {
    Request::make("sevenday.share.mes")->with("id", prize)->silently()->sendAndRelease();
}
