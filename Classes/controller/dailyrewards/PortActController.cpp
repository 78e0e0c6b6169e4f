#include "PortActController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/game/FlyReward.h"
#include "Ext/GUI/levels.h"
#include "Ext/shorthands.h"
#include "Ext/utils/dailyReset.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "engine/base/weak.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

static int serverNow() { return GlobalData::shared()->getTimeStamp(); }
static std::string receive(const Dictionary& reply) { return rewarder().retReward(reply.getArray("reward"), true, false); }

void PortActController::beginDay() {
    enum SecondDay { kNotYet, kWaits };
    signTaken = vipSignTaken = false;
    if (data().receiveStat == kNotYet) data().receiveStat = kWaits;
}

// --- signing in

CommandBase* PortActController::startGetDailyRwdData() {
    CommandBase* request = Request::make("signIn.info");
    request->onReply([](const Dictionary& reply) { portActs().endGetDailyRwdData(reply); });
    return request->withHint()->askAgain();
}

void PortActController::endGetDailyRwdData(const Dictionary& reply) {
    signRewards.clear();
    signDay = reply.getInt("currentDay");
    signTaken = reply.getInt("isValid") != 0;
    vipSignTaken = reply.getInt("isVipValid") != 0;
    newDayFlag = false;
    signDataEnds = nextDailyReset();
    const Array* days = reply.getArray("loginReward");
    if (signDay == 0 && signTaken) signDay = 7;
    eachDictionary(days, [this](const Dictionary& day) {
        signRewards[day.getInt("day")] = {day.getInt("day"),
                                          day.getInt("showDay"),
                                          day.getInt("multiple"),
                                          day.getInt("vipMultiple"),
                                          rewardsOf(day.getArray("reward")),
                                          rewardsOf(day.getArray("vipReward"))};
    });
    dailyTabOpens = 0;
}

CommandBase* PortActController::startGetCheckInRwd(bool vip, int num, int newNum, int oldNum) {
    CommandBase* request = Request::make("signIn.reward");
    request->with("vip", int(vip))->with("num", num)->with("newNum", newNum)->with("oldNum", oldNum)->withHint();
    request->onReply([vip](const Dictionary& reply) { portActs().endGetCheckInRwd(reply, vip); });
    request->undo([vip] { postNotification(vip ? "port.vip.loginRd.end" : "port.loginRd.end", Integer::create(portActs().signDay)); });
    return request;
}

void PortActController::endGetCheckInRwd(const Dictionary& reply, bool vip) {
    signDay = std::min(reply.getInt("day"), int(signRewards.size()));
    (vip ? vipSignTaken : signTaken) = true;
    if (signDay == 0 && signTaken) signDay = 7;
    if (Array* rewards = reply.getArray("reward")) {
        flyReward(rewards, true);
        rewarder().retReward(rewards, false, false);
        const bool isLast = signDay == int(signRewards.size());
        if (!vip) CCCommonUtils::flyHint("", "", lang(isLast ? "111056" : "111055"), isLast);
    }
    postNotification(vip ? "port.vip.loginRd.end" : "port.loginRd.end", Integer::create(signDay));
}

bool PortActController::hasSignedToday() const { return signTaken && serverNow() < signDataEnds; }

void PortActController::noteDayOfMonth(int day) {
    if (m_dayOfMonth != 0 && m_dayOfMonth != day) newDayFlag = true;
    m_dayOfMonth = day;
}

// --- time online

void PortActController::parseTimeDiv(const Dictionary& steps) {
    timeSteps.clear();
    for (int i = 1; i <= 99 && steps.has("k" + std::to_string(i)); ++i) timeSteps.push_back(steps.getInt("k" + std::to_string(i)));
}

int PortActController::getLvByTime(long seconds) const {
    const auto missing = std::ranges::find_if(timeSteps, [&](int minutes) { return seconds < minutes * 60L; });
    return int(missing - timeSteps.begin());
}

int PortActController::secondsOnlineNow() const { return onlineSeconds + serverNow() - onlineStamp; }

bool PortActController::isNewDay() const {
    const int now = serverNow();
    return CCCommonUtils::timeStampToYMD(onlineStamp) != CCCommonUtils::timeStampToYMD(now) || now - onlineStamp > 86400;
}

void PortActController::takeOnlineTimes(const Dictionary* times) {
    if (!times || !times->has("use") || !times->has("online")) return;
    usedSeconds = times->getInt("use");
    onlineSeconds = times->getInt("online");
    onlineStamp = serverNow();
}

CommandBase* PortActController::startGetExchangeData() {
    CommandBase* request = Request::make("online.info");
    request->onReply([](const Dictionary& reply) { portActs().endGetExchangeData(reply); });
    return request->withHint();
}

void PortActController::endGetExchangeData(const Dictionary& reply) {
    timeExRewards.clear();
    takeOnlineTimes(reply.getDictionary("onlineReward"));
    if (const Dictionary* levels = reply.getDictionary("xml")) {
        for (int level = 1; level <= int(timeSteps.size()); ++level)
            if (const Array* rewards = levels->getArray("rewardID" + std::to_string(level))) timeExRewards[level] = rewardsOf(rewards);
        castleLevel = levels->getInt("castleLV", buildings().getMainCityLv());
    }
    postNotification(notice::suppliesChanged);
}

// A refusal brings the server's times too.
class TimeExchangeCommand : public CommandBase {
public:
    TimeExchangeCommand(int minutes, int seconds) : CommandBase("online.reward") {
        with("online", minutes)->with("time", seconds)->withHint();
    }
    bool handleRecieve(Dictionary* reply) override {
        if (const Dictionary* params = reply->getDictionary("params")) {
            portActs().takeOnlineTimes(params->has("onlineReward") ? params->getDictionary("onlineReward") : params);
            if (!params->has("errorCode")) CCCommonUtils::flyHint("", "", receive(*params), 1);
            postNotification(notice::suppliesChanged);
        }
        return CommandBase::handleRecieve(reply);
    }
};

CommandBase* PortActController::startExchange(int level) {
    if (level < 1 || level > int(timeSteps.size())) return nullptr;
    return new TimeExchangeCommand(timeSteps[level - 1], secondsOnlineNow());
}

// --- supplies

bool PortActController::isCanRwd() const { return cargoRewardTime > 0 && serverNow() >= cargoRewardTime; }

void PortActController::readCargo(const Dictionary& cargo) {
    storeValue(cargoRewardTime, cargo.objectForKey("rewardTime"), wholeSeconds);
    storeValue(cargoRewardInfo, cargo.objectForKey("rewardInfo"));
}

void PortActController::addPush() const {
    constexpr int kRewardNotices = 9;
    const int delay = cargoRewardTime - serverNow();
    if (cargoRewardTime <= 0 || delay <= 0) return;
    CCDevice::cancelNotice(kCargoNotice);
    if (CCCommonUtils::isPushNotify(kRewardNotices)) CCDevice::pushNotice(kCargoNotice, delay, lang("111090"), "0", "16");
    postNotification(notice::cargoTimeChanged);
}

// A refusal brings the true time too.
class TimeRwdCommand : public CommandBase {
public:
    TimeRwdCommand() : CommandBase("cargo.reward") { withHint(); }
    bool handleRecieve(Dictionary* reply) override {
        if (const Dictionary* params = reply->getDictionary("params")) portActs().endTimeRwd(*params);
        return CommandBase::handleRecieve(reply);
    }
};

// The server answers a claim that it has paid already with the same goods, so one without an answer is sent again.
void PortActController::startTimeRwd() {
    constexpr int kRetries = 3;
    auto* request = new TimeRwdCommand;
    request->setFailCallback(CallFunc::createWithObject([](Ref* result) {
        const auto* failure = dynamic_cast<NetResult*>(result);
        if (!failure || failure->getErrorCode() != NetResult::kNoReply) return;
        if (portActs().m_cargoRetryCount++ < kRetries) return portActs().startTimeRwd();
        portActs().m_cargoRetryCount = 0;
        postNotification(notice::suppliesTaken, Dictionary::create());
    }));
    request->sendAndRelease();
}

void PortActController::endTimeRwd(const Dictionary& reply) {
    m_cargoRetryCount = 0;
    if (const Dictionary* cargo = reply.getDictionary("cargo")) {
        readCargo(*cargo);
        if (cargo->has("rewardTime")) addPush();
    }
    const Dictionary* reward = reply.has("errorCode") ? nullptr : reply.getDictionary("reward");
    const Array* goods = reward ? reward->getArray("goods") : nullptr;
    Array* gains = Array::create();
    eachDictionary(goods, [&](const Dictionary& item) {
        Dictionary *entry = Dictionary::create(), *value = Dictionary::create();
        value->set("itemId", item.getString("itemId"));
        value->set("countString", item.getString("count"));
        entry->setObject(value, "value");
        gains->addObject(entry);
    });
    flyToolReward(gains, true);
    eachDictionary(goods,
                   [](const Dictionary& item) { tools().addTool(item.getInt("itemId"), item.getInt("count"), item.getString("uuid")); });
    postNotification(notice::suppliesTaken, autoreleased(new Dictionary(reply)));
}

// --- flights

void PortActController::flyReward(const Array* rewards, bool withParticles) {
    Array* items = Array::create();
    eachDictionary(rewards, [&](Dictionary& reward) {
        if (reward.getInt("type") == Reward::kGoods) items->addObject(&reward);
    });
    flyToolReward(items, withParticles);
}

void PortActController::flyToolReward(const Array* entries, bool withParticles) {
    std::vector<std::pair<std::string, int>> gains;
    eachDictionary(entries, [&](const Dictionary& entry) {
        const Dictionary* item = entry.getDictionary("value");
        if (item && amountGained(*item) > 0) gains.emplace_back(item->getString("itemId"), amountGained(*item));
    });
    Node* level = levelNode(kDialogLevel);
    if (!level || gains.empty()) return;

    // One node for all, so that a touch ends this flight and no other.
    const Size screen = Director::getInstance()->getWinSize();
    Node* flight = Node::create();
    auto* dark = CCModelLayerColor::create();
    dark->setColor({0, 0, 0});
    dark->setOpacity(125);
    dark->setContentSize(screen);
    dark->setTouchFunction([flight = WeakObject<Node>(flight)](Touch*) {
        if (flight.get()) flight.get()->removeFromParent();
    });
    flight->addChild(dark);
    level->addChild(flight, 1000);

    const Vec2 middle = Vec2(screen) / 2;
    const int count = int(gains.size());
    const float gap = (screen.width - count * 100) / (count + 1), step = count < 3 ? 300 : gap + 100;
    for (int i = 0; i < count; ++i) {
        const Vec2 place(middle.x + step * (i - (count - 1) / 2.f), middle.y + (withParticles ? 90 : -90));
        if (withParticles) ParticleController::burst(flight, "MallBagUse_", 3, place + Vec2(0, 65));
        const auto arrived = [flight = WeakObject<Node>(flight)] {
            if (flight.get()) flight.get()->runAction(Sequence::create(DelayTime::create(0), RemoveSelf::create()));
        };
        constexpr float kRest = 1.25f;
        flyItemToHead(flight, gains[i].first, gains[i].second, {place.x, middle.y}, place, arrived, kRest);
    }
}

// --- the second day

CommandBase* requestSecondDayReward() {
    CommandBase* request = Request::make("receive.reward");
    request->onReply([](const Dictionary& reply) {
        const int before = data().receiveStat;
        storeValue(data().receiveStat, reply.objectForKey("receiveStat"));
        if (data().receiveStat != before) postNotification(notice::secondDayTaken);
    });
    return request->withHint();
}
