#pragma once
// The game runs on one thread. Workers have data of their own and hand results over through one queue, emptied once a frame.
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>

bool isMainThread();
void becomeMainThread();                           // called by the thread that runs the loop
void runOnMainThread(std::function<void()> task);  // from any thread, in order; a task posted by a task runs in the same drain
void runOnWorker(std::function<void()> task);      // one of a few threads; its autorelease pool is drained after the task
// Calls `task` with each number below `count`, on this thread and on workers that have time; comes back when all is done.
void runTogether(size_t count, std::function<void(size_t)> task);
void drainMainQueue();
bool workersAreBusy();  // tasks wait or run
void waitForWorkers();  // until all tasks given so far are done; tests and the end of the program

// Held by the main loop from input to the end of the frame, never while it sleeps. Threads of the Java part take it to see a
// steady state; it is handed over in the order of asking, and whoever holds it may take it again.
class FrameLock {
public:
    static FrameLock& getInstance();
    void lock();
    bool try_lock();
    void unlock();  // nothing on a thread that doesn't hold it

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    uint64_t m_next = 0, m_serving = 0;
};
