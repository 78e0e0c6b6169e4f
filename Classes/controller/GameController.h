#pragma once
// Services of no single feature: the second's tick with its observers, midnight, the wait spinner, the return from the background.
#include "Ext/GUI/CCVQTouchNode.h"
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
    void removeTimeObserver(int type, Ref* target);
    bool timeObserverExisted(int type, Ref* target) const;
    size_t timeObserverCount() const;

    void addMidnightObserver(float);

private:
    GameController();
    ~GameController() override;
    void onTime(float);
    void midnightUpdate();

    struct TimeObserver {
        WeakObject<Ref> target;
        std::function<void(int)> tick;
        std::function<void()> finish;
    };
    std::multimap<int, std::shared_ptr<TimeObserver>> m_timeObservers;  // within a type in order of registration
};
