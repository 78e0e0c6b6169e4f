#include "GameController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/days.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/exploration/ExploreQuestController.h"
#include "controller/init/InitParse.h"
#include "controller/stages/TDGameController.h"
#include "controller/world/WorldController.h"
#include "engine/base/clock.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/social/notices.h"

static GameController* s_instance = nullptr;

GameController* GameController::getInstance() {
    if (!s_instance) s_instance = new GameController();
    return s_instance;
}

void GameController::purgeData() {
    if (GameController* old = std::exchange(s_instance, nullptr)) {
        Scheduler::getInstance().unscheduleAllForTarget(old);
        CCSafeNotificationCenter::getInstance()->removeAllObserver(old);
        old->removeWaitInterface();
        old->release();
    }
}

GameController::GameController() {
    Scheduler::getInstance().schedule(this, &GameController::onTime, 1);
    auto* bus = CCSafeNotificationCenter::getInstance();
    for (const char* news : {notice::playerLevelUp, notice::initDone})  // he may have risen while the player was away
        bus->addObserver(this, &GameController::doUserLevelUp, news);
    bus->addObserver(this, &GameController::doFlyText, notice::flyingText);
    bus->addObserver(this, &GameController::doAppForegroundEvent, notice::gameInForeground);
    bus->addObserver(this, &GameController::onConnectError, notice::connectError);
    bus->addObserver(this, &GameController::GetFacebookFriend, notice::networkFriendsToAsk);
}
GameController::~GameController() = default;

void GameController::addTimeObserver(int type, Ref* target, std::function<void(int)> tick, std::function<void()> finish) {
    if (!target || timeObserverExisted(type, target)) return;
    m_timeObservers.emplace(type, std::make_shared<TimeObserver>(TimeObserver{{target}, std::move(tick), std::move(finish)}));
}

void GameController::removeTimeObserver(int type, Ref* target) {
    auto [first, last] = m_timeObservers.equal_range(type);
    auto found = std::find_if(first, last, [&](auto& entry) { return entry.second->target.get() == target; });
    if (found != last) m_timeObservers.erase(found);
}

bool GameController::timeObserverExisted(int type, Ref* target) const {
    auto [first, last] = m_timeObservers.equal_range(type);
    return std::any_of(first, last, [&](auto& entry) { return entry.second->target.get() == target; });
}

size_t GameController::timeObserverCount() const {
    return std::count_if(m_timeObservers.begin(), m_timeObservers.end(), [](auto& entry) { return bool(entry.second->target); });
}

// Callbacks may add and remove entries and observers, so the walk goes over copies and asks again before each call.
void GameController::onTime(float) {
    watchServerDay();
    std::erase_if(m_timeObservers, [](auto& entry) { return !entry.second->target; });
    int now = GlobalData::shared()->getWorldTime();
    auto stamps = GlobalData::shared()->timeStampMap;
    for (auto& [key, stamp] : stamps) {
        auto& live = GlobalData::shared()->timeStampMap;
        auto entry = live.find(key);
        if (entry == live.end() || entry->second.finishTime != stamp.finishTime) continue;
        long long left = (long long)stamp.finishTime - now;
        bool over = stamp.finishTime <= 0 || left < 0;
        // First: the finish callback may set the next one.
        if (over) live.erase(entry);
        if (stamp.finishTime <= 0) continue;

        auto [first, last] = m_timeObservers.equal_range(stamp.type);
        std::vector<std::shared_ptr<TimeObserver>> observers;
        for (; first != last; ++first) observers.push_back(first->second);
        for (auto& observer : observers) {
            auto [begin, end] = m_timeObservers.equal_range(stamp.type);
            auto still = std::find_if(begin, end, [&](auto& one) { return one.second == observer; });
            if (still == end || !observer->target) continue;
            if (!over && observer->tick) observer->tick(int(std::min<long long>(left, INT_MAX)));
            if (over && observer->finish) {
                m_timeObservers.erase(still);
                observer->finish();
            }
        }
    }
}

void GameController::addMidnightObserver(float) {
    const double end = nextDay(GlobalData::shared()->getWorldTime());
    GlobalData::shared()->timeStampMap[TIMESTAMP_MIDNIGHT] = {TIMESTAMP_MIDNIGHT, int(end) - 1};
    addTimeObserver(TIMESTAMP_MIDNIGHT, this, nullptr, [this] { midnightUpdate(); });
}

void GameController::midnightUpdate() {
    GlobalData& data = *GlobalData::shared();
    data.generalConfig.singleRndGenFreeNum = data.generalConfig.flushHeroK3;
    data.feedCount = 0;
    Scheduler::getInstance().schedule(this, &GameController::beginDay, 3, 0);
}

// --- the server's day, which is that of UTC and not of the world

// Our clock may be ahead of the server's by less than a second, so the turn is told a second late. While there is no line it waits: what
// features ask for then would be lost.
void GameController::watchServerDay() {
    const GlobalData& data = *GlobalData::shared();
    if (!data.loggedIn || data.initParseBusy || data.tomorrowTime <= 0) return;
    const bool hasTurned = m_serverDayEnds > 0 && data.getTimeStamp() > m_serverDayEnds;
    if (m_serverDayEnds == 0 || hasTurned) m_serverDayEnds = nextDailyReset();
    if (hasTurned) beginServerDay();
}

void GameController::beginServerDay() {
    const Dictionary* expeditions =
        LocalController::shared()->getGroupByKey("new_player_guide_settings")->getDictionary("discovery_setting");
    if (expeditions) player().discoveryRemainCount = expeditions->getInt("k2");
    for (std::string& rewards : player().clickZombieRw) rewards = "0";
    world().activityMarchesToday = 0;
    stages().startDay();
    portActs().beginDay();
    if (exploreQuests().taskLimit > 0) ExploreQuestController::requestInitRescueInfor();
    postNotification(notice::dayTurned);
}

// --- wait spinner

void GameController::showWaitInterface() {
    if (m_wait) return;
    Director& director = *Director::getInstance();
    if (!director.getNotificationNode()) director.setNotificationNode(Node::create());  // above the popups
    Size window = director.getWinSize();
    m_wait = WaitInterface::show(director.getNotificationNode(), {window.width / 2, window.height / 2}, window, 64, 0);
    Scheduler::getInstance().schedule(this, &GameController::onTimer_remove, 15);
}

WaitInterface* GameController::showWaitInterface(Node* node, int darkness) {
    return node ? WaitInterface::show(node->getParent(), node->getPosition(), node->getContentSize(), darkness, 0) : nullptr;
}

void GameController::removeWaitInterface() {
    Scheduler::getInstance().unschedule(this, &GameController::onTimer_remove);
    if (CCSafeObject<WaitInterface> wait = std::exchange(m_wait, nullptr)) wait->remove();
}

// --- logs

long long GameController::millisecondNow() { return (long long)(gameClock::wall() * 1000); }

void GameController::setLoginErrorLog(const std::string& key, const std::string& value) { m_loginErrorLog += key + ":" + value + "; "; }

void GameController::setLoadingLog(const std::string& key, const std::string& value) {
    long long now = millisecondNow();
    m_loadingLog += fmt::format("{}:{}={}; ", key, value, now - std::exchange(m_loadingMark, now));
}
