/*
 * Keeps the client's copy of the token exchange and holds the joke's reward until it is shown.
 * Exchange requests are only built here, and their answers all end in parseData, which refreshes
 * the list and posts the change. The joke's request sends itself; its answer stores the reward for
 * a later showJokeReward.
 */
#include "AprilFoolActController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/Request.h"
#include "controller/events/GCMRewardController.h"
#include "controller/items/ToolController.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/holidays/notices.h"

constexpr int kExchangeKind = 5;

// Before the first answer refreshTime is 0, so a list is due at once; later it is due from the
// very second of its end.
bool AprilFoolActController::isNewListDue() const { return refreshTime <= data().getWorldTime(); }

CommandBase* AprilFoolActController::startExchangeData() {
    CommandBase* request = Request::make("activity.exchange.info");
    request->onReply([](const Dictionary& params) { getInstance()->parseData(params); });
    return request->with("type", kExchangeKind)->withHint();
}

// Tokens and level change only with the answer, so a refusal leaves both.
CommandBase* AprilFoolActController::exchangeReward() {
    CommandBase* request = Request::make("activity.exchange.reward");
    request->onReply([](const Dictionary& params) {
        AprilFoolActController& exchange = *getInstance();
        // An answer without a level keeps the present one. If it also carries "activity",
        // parseData then sets the level from there.
        exchange.level = params.getInt("level", exchange.level);
        gcmRewards().retReward2(params.getArray("reward"), true);
        if (params.has("num")) tools().addTool(itemIds::kJesterToken, params.getInt("num"));
        exchange.parseData(params);
    });
    return request->with("type", kExchangeKind)->with("level", nextLevel())->withHint();
}

void AprilFoolActController::parseData(const Dictionary& params) {
    if (const Dictionary* list = params.getDictionary("activity")) {
        refreshTime = data().changeTime(list->getDouble("refreshTime") / 1000);
        level = list->getInt("level");
        // Levels are replaced only when a list has come; without one they stay, and the notice is
        // posted all the same.
        levels.clear();
        eachDictionary(list->getArray("rewards"), [this](const Dictionary& entry) {
            const Rewards rewards = rewardsOf(entry.getArray("reward"));
            const int number = entry.getInt("level");
            // Only the first reward of a level is kept, and an empty list gives a default Reward.
            levels[number] = {number, entry.getInt("needNum"), entry.getString("rewardId"), rewards.empty() ? Reward() : rewards[0]};
        });
    }
    postNotification(notice::aprilFoolChanged);
}

// --- the joke

void AprilFoolActController::askForJoke() {
    CommandBase* request = Request::make("foolsday.activity.rq");
    request->onReply([](const Dictionary& params) {
        const Dictionary* joke = params.getDictionary("foolsdayactivity");
        if (!joke || joke->getInt("ri") != 1) return;
        getInstance()->m_jokeReward = params.getArray("reward");
        // It flies when the battle is over.
        gcmRewards().retReward2(params.getArray("reward"), false);
        postNotification(notice::aprilFoolOpened);
    });
    request->silently()->sendAndRelease();
}

void AprilFoolActController::showJokeReward() {
    // Taking the reward out of the member makes a second call do nothing, and the local reference
    // holds the array while it is read.
    const CCSafeObject<Array> reward = std::exchange(m_jokeReward, nullptr);
    if (!reward) return;
    Array* items = Array::create();
    eachDictionary(reward, [&](const Dictionary& entry) {
        if (Dictionary* item = entry.getDictionary("value")) items->addObject(item);
    });
    gcmRewards().flyToolReward(items);
}
