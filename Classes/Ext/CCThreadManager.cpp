/*
 * Wraps each call in a heap-allocated Task and posts it to the worker or the main thread, where
 * one shared handler runs it and has it deleted.
 */
#include "CCThreadManager.h"
#include "engine/host/threads.h"

CCThreadManager* CCThreadManager::getInstance() {
    static CCThreadManager* const only = new CCThreadManager;
    return only;
}

CCThreadManager::CCThreadManager() : m_worker(CCPThread::create("ChildThread_1")) {
    m_worker->registerHandler(this, &CCThreadManager::handleThreadMessage);
    CCPThread::sharedMainThread()->registerHandler(this, &CCThreadManager::handleThreadMessage);
}

bool CCThreadManager::handleThreadMessage(const CCMessage& message) {
    if (message.kind != kInNewThread && message.kind != kInNetThread && message.kind != kInMainThread) return false;
    auto* task = static_cast<Task*>(message.object);
    // An empty Task, such as bind makes for a null target, isn't run but is still deleted below.
    if (task && *task) (*task)();
    if (isMainThread()) delete task;
    else runOnMainThread([task] { delete task; });
    return true;
}
