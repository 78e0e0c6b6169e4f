#pragma once
// Services of no single feature: the second's tick with its observers, midnight, the wait spinner, reconnects, the return from the
// background, level-ups, quitting, and the logs of login and loading.
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/WaitInterface.h"
#include "engine/base/weak.h"
#include <map>

enum TimeStampType { TIMESTAMP_EVERY_SECOND = 0, TIMESTAMP_MIDNIGHT = 1 };

class GameController : public CCVQTouchNode {
public:
    static GameController* getInstance();
    static void purgeData();

    // Told each second how many are left of the entry of this type in GlobalData::timeStampMap, and once when they are over. One
    // observer a target and type; a destroyed target is forgotten.
    void addTimeObserver(int type, Ref* target, std::function<void(int)> tick, std::function<void()> finish);
    bool timeObserverExisted(int type, Ref* target) const;
    size_t timeObserverCount() const;
    void addMidnightObserver(float);

    // Over the whole window, until the answer comes, and 15 seconds at most.
    void showWaitInterface();
    WaitInterface* showWaitInterface(Node* node, int darkness);  // over one node; the caller removes it
    void removeWaitInterface();

    void doAppForegroundUpdate();
    void recordPushData();
    void enableQueryHistoryPurchase();
    static void delayPerformFunc();  // chat and reports, a moment after the game has begun

    // The level-up window may put this node on screen: a tap then sends its energy icon flying, and closes it.
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override;

    void quitGame(Ref* = nullptr);
    void clearCacheAndQuitGame(Ref* = nullptr);
    void platformQuit();
    void platformCollectUserInfo(const std::string& uid, const std::string& name, const std::string& level);

    void updateVersion(Ref* = nullptr);
    void goTurntoUrl(const std::string& url);
    void gotoFaceBookLike();
    void sendURLRequest(const std::string& url);
    void callJWApi(const std::string& query);

    static long long millisecondNow();
    void setLoginErrorLog(const std::string& key, const std::string& value);
    const std::string& getLoginErrorLog() const { return m_loginErrorLog; }
    void setLoadingLog(const std::string& key, const std::string& value);
    const std::string& getLoadingLogString() const { return m_loadingLog; }

    // --- for features to come; nobody uses these yet
    void removeTimeObserver(int type, Ref* target);
    void reConnect(Ref*);
    void decorateLevelUp(Ref* step);  // Integer 1 to 3: a burst; else taps count again
    void trackVisit();
    void trackUserLocale();
    void setLoadingLogString(const std::string& text) { m_loadingLog = text; }
    void showFaq(Ref* = nullptr);

private:
    GameController();
    ~GameController() override;
    void onTime(float);
    void midnightUpdate();
    void beginDay(float) { addMidnightObserver(0); }
    void watchServerDay();
    void beginServerDay();
    void onTimer_remove(float) { removeWaitInterface(); }

    void onConnectError(Ref*);
    void delayConnect(float);
    void doAppForegroundEvent(Ref*);
    void resumeSession();
    bool followPush();  // true: the game is about to end
    void redoPushData(float);
    void checkPurchaseInfoList(float);
    void doDelayFunc(float);
    void doUserLevelUp(Ref*);
    void delayLevelUp(Ref*);
    void addEnergyForLevelUpFinish(float);
    void closeLevelUpLayer();
    void doFlyText(Ref* text);
    void GetFacebookFriend(Ref* requests);

    struct TimeObserver {
        WeakObject<Ref> target;
        std::function<void(int)> tick;
        std::function<void()> finish;
    };
    std::multimap<int, std::shared_ptr<TimeObserver>> m_timeObservers;  // within a type in order of registration
    CCSafeObject<WaitInterface> m_wait;
    double m_serverDayEnds = 0;  // server seconds; 0: not known yet
    bool m_purchaseQuery = false;
    int m_urlRequests = 0, m_reconnects = 0;
    std::string m_loginErrorLog, m_loadingLog;
    long long m_loadingMark = millisecondNow();
};
inline GameController& game() { return *GameController::getInstance(); }

bool IsQuitGame();
