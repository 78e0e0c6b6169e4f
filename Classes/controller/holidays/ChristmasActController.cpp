/*
 * Turns the winter events' replies into state that windows can read, and posts a notice when that
 * state has changed. Requests are made through holidayRequest, and their handlers find the state
 * again through christmas(). Calendar, socks and login presents send their requests themselves,
 * while the snowman's are returned for the caller to chain on and send. The snowman's three
 * requests share one reader, so each answer refreshes the snowman and the player's resources
 * alike.
 */
#include "ChristmasActController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "commands/Request.h"
#include "controller/core/RewardController.h"
#include "records/core/Reward.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/holidays/notices.h"

static void takePresents(const Dictionary& params) {
    if (Array* reward = params.getArray("reward")) toastText(rewarder().retReward(reward, true, false));
}

// The handler is a plain function pointer, so the lambdas given here cannot capture anything;
// whatever they need must come from the reply or from christmas().
static CommandBase* holidayRequest(const char* name, void (*answered)(const Dictionary& params)) {
    CommandBase* request = Request::make(name);
    request->onReply(answered);
    request->withHint();
    return request;
}

// --- the calendar

void ChristmasActController::startGetActTime() {
    // Every key that ends in "Time" is stored under its own name, in seconds instead of the
    // server's milliseconds. That name is what timeOf must be asked for.
    holidayRequest("christmas.tree", [](const Dictionary& params) {
        for (const std::string& name : params.allKeys())
            if (name.ends_with("Time")) christmas().m_times[name] = data().changeTime(params.getDouble(name) / 1000);
    })->sendAndRelease();
}

// The result is the place, counted from 1, of the first time that is still ahead, so the list must
// stay in the order of the calendar. With the first two past and the third ahead it is 3; with all
// six past it is 7. A time that has not come reads as 0 and counts as past, so before the
// calendar's answer the result is 7 too.
int ChristmasActController::checkActState() const {
    constexpr const char* ends[] = {"entireStartPreviewTime",
                                    "checkInStartTime",
                                    "snowBallStartPreviewTime",
                                    "snowBallStartTime",
                                    "entireEndPreviewTime",
                                    "checkInEndTime"};
    const int now = data().getWorldTime();
    return int(std::ranges::find_if(ends, [&](const char* end) { return now < timeOf(end); }) - ends) + 1;
}

// --- socks

void ChristmasActController::readSocks(const Dictionary& params) {
    // A reply without "sock" leaves the list, its level and its end as they were, but the history
    // is taken from every reply.
    if (const Dictionary* sock = params.getDictionary("sock")) {
        sockRewards.clear();
        sockRefreshTime = data().changeTime(sock->getDouble("refreshTime") / 1000);
        sockLevel = sock->getInt("level");
        eachDictionary(sock->getArray("rewards"), [this](const Dictionary& entry) {
            const int level = entry.getInt("level");
            sockRewards[level] = {level, entry.getInt("needNum"), entry.getString("rewardId"), entry.getArray("reward")};
        });
    }
    sockHistory = params.getString("history");
    postNotification("christmas.scoks.exchange");
}

void ChristmasActController::startGetExchangeData() {
    holidayRequest("christmas.exchange.init", [](const Dictionary& params) { christmas().readSocks(params); })->sendAndRelease();
}

void ChristmasActController::startExchange(int level) {
    holidayRequest("christmas.exchange",
                   [](const Dictionary& params) {
                       // Set before readSocks, so that a "sock" section in the same answer has the
                       // last word on the level.
                       christmas().sockLevel = params.getInt("level");
                       takePresents(params);
                       christmas().readSocks(params);
                   })
        ->with("level", level)
        ->sendAndRelease();
}

void ChristmasActController::pushSocksMsg(const Dictionary& params) {
    if (params.has("msg")) sockHistory += "|" + params.getString("msg");
}

// --- presents

void ChristmasActController::startGetLogin14Day() {
    holidayRequest("login14.info", [](const Dictionary& params) {
        christmas().loginDay = params.getInt("currentDay");
        christmas().loginTaken = params.getBool("isValid");
        christmas().loginRewards.clear();
        eachDictionary(params.getArray("loginReward"),
                       [](const Dictionary& day) { christmas().loginRewards[day.getInt("day")] = day.getArray("reward"); });
        postNotification("christmas.data.init", Integer::create(1));
    })->sendAndRelease();
}

void ChristmasActController::startGetLogin14RD() {
    holidayRequest("login14.checkin", [](const Dictionary& params) {
        constexpr int kDays = 14;
        takePresents(params);
        // The day is held to the fourteen that exist: an answer of 15 is kept as 14.
        christmas().loginDay = std::min(params.getInt("day"), kDays);
        christmas().loginTaken = true;
        postNotification("christmas.loginRd.end", Integer::create(christmas().loginDay));
    })->sendAndRelease();
}

// --- the snowman

static CommandBase* snowRequest(const char* name) {
    return holidayRequest(name, [](const Dictionary& params) { christmas().endGetSnowActData(params); });
}

CommandBase* ChristmasActController::startGetSnowActData() { return snowRequest("snowball.get"); }
CommandBase* ChristmasActController::throwSnowball(bool forGold) { return snowRequest("snowball.throw")->with("gold", int(forGold)); }
// The price sent is the one from the last answer, and 0 before any came, so startGetSnowActData
// has to be answered first.
CommandBase* ChristmasActController::buySnowLevel() { return snowRequest("snowball.buy")->with("gold", snowman.goldCostRecover); }

void ChristmasActController::endGetSnowActData(const Dictionary& params) {
    using S = Snowman;
    static constexpr Field<S> fields[] = {
        {"free", &S::isFree, isOne},
        SAME_NAMES(S, goldCostRecover, goldCostThrow, goldThrowMultiply, maxThrowCount, refreshTime, resourceNum, resourceType),
    };
    // These two lie in the nested "snowBall" section, so they are filled apart from the fields at
    // the top of the reply.
    static constexpr Field<S> stateFields[] = {SAME_NAMES(S, curLevel, todayThrowCount)};
    fillRecord(snowman, fields, params);
    if (const Dictionary* state = params.getDictionary("snowBall")) fillRecord(snowman, stateFields, *state);
    // The level must stay within the five places of expLevels, counted from 1: a 0 becomes 1 and a
    // 7 becomes 5.
    snowman.curLevel = std::clamp(snowman.curLevel, 1, int(snowman.expLevels.size()));
    // The list is turned round, so entry 0 goes to place 4 and entry 4 to place 0, which belongs
    // to level 1. A list of any other length is ignored, since it would not fit the array.
    if (const Array* exp = params.getArray("expArr"); exp && exp->count() == snowman.expLevels.size())  // the highest level first
        for (size_t i = 0; i < exp->count(); ++i) snowman.expLevels[exp->count() - 1 - i] = exp->getInt(i);
    const Dictionary* amounts = params.getDictionary("resource");
    // The amounts are new totals, not gains, and a kind that the reply leaves out keeps its old
    // one.
    for (auto [kind, type] :
         {std::pair("wood", Reward::kWood), {"stone", Reward::kStone}, {"iron", Reward::kIron}, {"food", Reward::kFood}})
        if (amounts && amounts->has(kind)) rewarder().setTotal(type, amounts->getInt(kind));
    if (params.has("remainGold")) rewarder().setTotal(Reward::kGold, params.getInt("remainGold"));
    // Both notices wait until the snowman and the totals are filled, so listeners see them
    // together.
    postNotification(notice::resourcesChanged);
    postNotification(notice::snowballThrown);
}
