#pragma once
// Runs calls on the game's one background queue, each to its end before the next, or on the main thread. From any thread.
// What a call holds (its target, its argument, what a lambda captured) is let go on the main thread: it may be a node.
#include "engine/base/safe_object.h"
#include "engine/host/message_thread.h"

class CCThreadManager : public Ref {
public:
    using Task = std::function<void()>;
    static CCThreadManager* getInstance();

    void runInNewThread(Task task) { m_worker->postMessage({kInNewThread, new Task(std::move(task))}); }
    void runInNetThread(Task task) { m_worker->postMessage({kInNetThread, new Task(std::move(task))}); }
    void runInMainThread(Task task) { CCPThread::sharedMainThread()->postMessage({kInMainThread, new Task(std::move(task))}); }

    template <class T> void runInNewThread(T* target, void (T::*method)(Ref*), Ref* argument = nullptr) {
        runInNewThread(bind(target, method, argument));
    }
    template <class T> void runInNetThread(T* target, void (T::*method)(Ref*), Ref* argument = nullptr) {
        runInNetThread(bind(target, method, argument));
    }
    template <class T> void runInMainThread(T* target, void (T::*method)(Ref*), Ref* argument = nullptr) {
        runInMainThread(bind(target, method, argument));
    }

private:
    enum Kind { kInNewThread = 200, kInNetThread = 400, kInMainThread = 800 };
    CCThreadManager();
    bool handleThreadMessage(const CCMessage& message);
    template <class T> static Task bind(T* target, void (T::*method)(Ref*), Ref* argument) {
        if (!target) return nullptr;
        return [target = CCSafeObject<T>(target), method, argument = CCSafeObject<Ref>(argument)] { (target.get()->*method)(argument); };
    }
    std::unique_ptr<CCPThread> m_worker;
};
