#include "AprilFoolActController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/Request.h"
#include "controller/events/GCMRewardController.h"
#include "controller/items/ToolController.h"
#include "records/data.h"
#include "records/fillRecord.h"

constexpr int kExchangeKind = 5;

bool AprilFoolActController::isNewListDue() const { return isOpen && refreshTime <= data().getWorldTime(); }

CommandBase* AprilFoolActController::startExchangeData() {
    Request* request = autoreleased(new Request("activity.exchange.info"));
    request->answered = [](const Dictionary& params) { getInstance()->parseData(params); };
    return request->with("type", kExchangeKind)->withHint();
}

// Tokens and level change only with the answer, so a refusal leaves both.
CommandBase* AprilFoolActController::exchangeReward() {
    Request* request = autoreleased(new Request("activity.exchange.reward"));
    request->answered = [](const Dictionary& params) {
        AprilFoolActController& exchange = *getInstance();
        exchange.level = params.getInt("level", exchange.level);
        GCMRewardController::getInstance()->retReward2(params.getArray("reward"), true);
        if (params.has("num")) ToolController::getInstance()->addTool(itemIds::kJesterToken, params.getInt("num"));
        exchange.parseData(params);
    };
    return request->with("type", kExchangeKind)->with("level", nextLevel())->withHint();
}

void AprilFoolActController::parseData(const Dictionary& params) {
    if (const Dictionary* list = params.getDictionary("activity")) {
        refreshTime = data().changeTime(list->getDouble("refreshTime") / 1000);
        level = list->getInt("level");
        levels.clear();
        eachDictionary(list->getArray("rewards"), [this](const Dictionary& entry) {
            const Rewards rewards = rewardsOf(entry.getArray("reward"));
            const int number = entry.getInt("level");
            levels[number] = {number, entry.getInt("needNum"), entry.getString("rewardId"), rewards.empty() ? Reward() : rewards[0]};
        });
    }
    postNotification("APRILFOOL_REFRESHDATA");
}

// --- the joke

void AprilFoolActController::askForJoke() {
    auto request = Request::make("foolsday.activity.rq");
    request->answered = [](const Dictionary& params) {
        const Dictionary* joke = params.getDictionary("foolsdayactivity");
        if (!joke || joke->getInt("ri") != 1) return;
        getInstance()->m_jokeReward = params.getArray("reward");
        GCMRewardController::getInstance()->retReward2(params.getArray("reward"), false);  // it flies when the battle is over
        postNotification("msg_foolactivity_open");
    };
    request->silently()->send();
}

void AprilFoolActController::showJokeReward() {
    GCMRewardController& rewards = *GCMRewardController::getInstance();
    const CCSafeObject<Array> reward = std::exchange(m_jokeReward, nullptr);
    if (!reward) return;
    Array* items = Array::create();
    eachDictionary(reward, [&](const Dictionary& entry) {
        if (Dictionary* item = entry.getDictionary("value")) items->addObject(item);
    });
    rewards.flyToolReward(items);
}
