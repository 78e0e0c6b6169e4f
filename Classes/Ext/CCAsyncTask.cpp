/*
 * Queues calls under a lock and runs the oldest from the scheduler's update, so a pushed call
 * never runs inside push().
 */
#include "CCAsyncTask.h"
#include "DebugHelper.h"
#include "engine/scene/scheduler.h"

CCAsyncTask* CCAsyncTask::sharedTaskManager() {
    static CCAsyncTask* manager = new CCAsyncTask;
    return manager;
}

CCAsyncTask::CCAsyncTask() {
    Scheduler::getInstance().scheduleUpdate(this, 0, [this](float) { update(); });
}

void CCAsyncTask::push(CallFunc* call) {
    if (!call) return printBackTraceTolog("The object should not be nullptr");
    std::lock_guard lock(m_mutex);
    m_calls.emplace_back(call);
}

void CCAsyncTask::update() {
    CCSafeObject<CallFunc> call;
    {
        // The lock ends before execute(), since the call may push another one and a std::mutex
        // can't be locked twice by its thread.
        std::lock_guard lock(m_mutex);
        if (m_calls.empty()) return;
        call = std::move(m_calls.front());
        m_calls.pop_front();
    }
    call->execute();
}
