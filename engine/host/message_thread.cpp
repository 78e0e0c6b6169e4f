/*
 * Queues messages under m_messageMutex and runs their handlers under m_handlerMutex. postMessage
 * either puts one task for each message on the main queue or starts serve on a worker, and
 * m_serving keeps it to one worker at a time. serve calls processMessage until the queue is empty,
 * and the destructor waits for that.
 */
#include "message_thread.h"
#include "threads.h"

CCPThread::CCPThread(const char* name, bool onMain) : m_name(name && std::strlen(name) <= 32 ? name : "NoneNameThread"), m_onMain(onMain) {}

CCPThread* CCPThread::sharedMainThread() {
    static CCPThread* const only = new CCPThread("MainUIThread", true);
    return only;
}

CCPThread::~CCPThread() {
    std::unique_lock lock(m_messageMutex);
    m_messages.clear();
    m_idle.wait(lock, [this] { return !m_serving; });
}

void CCPThread::add(const Invoker& invoker) {
    std::lock_guard lock(m_handlerMutex);
    if (invoker.target && invoker.handler && std::ranges::count(m_handlers, invoker) == 0) m_handlers.push_back(invoker);
}

void CCPThread::remove(const Invoker& invoker) {
    std::lock_guard lock(m_handlerMutex);
    std::erase(m_handlers, invoker);
}

void CCPThread::postMessage(const CCMessage& message) {
    std::lock_guard lock(m_messageMutex);
    m_messages.push_back(message);
    // One each: they keep their order with the main queue's other tasks.
    if (m_onMain) runOnMainThread([this] { processMessage(); });
    else if (!std::exchange(m_serving, true)) runOnWorker([this] { serve(); });
}

int CCPThread::dropMessage() {
    std::lock_guard lock(m_messageMutex);
    return int(std::exchange(m_messages, {}).size());
}

void CCPThread::processMessage() {
    std::unique_lock messages(m_messageMutex);
    // On the main thread the tasks of dropped messages still run, and find nothing here.
    if (m_messages.empty()) return;
    const CCMessage message = m_messages.front();
    m_messages.pop_front();
    messages.unlock();

    std::lock_guard handlers(m_handlerMutex);
    // Walks a copy, since a handler may register or unregister others; the count skips those
    // removed meanwhile.
    for (const Invoker& invoker : std::vector(m_handlers))
        if (std::ranges::count(m_handlers, invoker) && (invoker.target->*invoker.handler)(message)) return;
}

void CCPThread::serve() {
    for (;;) {
        processMessage();
        AutoreleasePool::current().drain();
        std::lock_guard lock(m_messageMutex);
        if (!m_messages.empty()) continue;
        m_serving = false;
        // Told under the lock, so that the destructor can't go on and destroy m_idle during the
        // call.
        m_idle.notify_all();
        return;
    }
}
