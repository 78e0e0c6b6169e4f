#pragma once
// Tells that a war is about to open, 15, 10, 5 and 1 minutes before, and when it has opened.
#include "engine/base/ref.h"
#include <map>

class TimerController : public Ref {
public:
    static TimerController* getInstance();
    static void purgeData();
    void checkWarTime();               // each second
    void showSystemNotice(int state);  // of the kingdom's activity

    // --- for features to come; nobody uses these yet
    void showSystemNotice(int id, int state);  // of a little kingdom's

private:
    TimerController();
    std::map<int, int> m_left;  // seconds before the start, at the last look
};
inline TimerController& timers() { return *TimerController::getInstance(); }
