#pragma once
// Calls that wait for a later frame, one a frame, in order. Whoever walks a list of requests fails or sends them by this, so that their
// callbacks can change the list.
#include "engine/base/values.h"
#include <deque>
#include <mutex>

class CCAsyncTask : public Ref {
public:
    static CCAsyncTask* sharedTaskManager();
    void push(CallFunc* call);  // from any thread

private:
    CCAsyncTask();
    void update();
    std::mutex m_mutex;
    std::deque<CCSafeObject<CallFunc>> m_calls;
};

inline void callLater(std::function<void()> function) { CCAsyncTask::sharedTaskManager()->push(CallFunc::create(std::move(function))); }
