/*
 * Passes the main thread's lock on to FrameLock and keeps the others as recursive mutexes in one
 * object. Thread-local counts say how often this thread holds each of them. By these, unlockThread
 * ignores a lock that the thread doesn't hold, and the holders can be let go and taken again in
 * full.
 */
#include "locks.h"
#include "threads.h"

namespace {
constexpr int kThreadLock = 100, kHolders = 5;

struct Mutexes {
    std::recursive_mutex numbered, holders[kHolders];
};
Mutexes& mutexes() {
    // Threads of the Java part outlive the program's end.
    static Mutexes* const all = new Mutexes;
    return *all;
}
thread_local int numberedDepth, holderDepth[kHolders];
}

void GlobalLock::lockMainThread(int) { FrameLock::getInstance().lock(); }
bool GlobalLock::trylockMainThread(int) { return FrameLock::getInstance().try_lock(); }
void GlobalLock::unlockMainThread(int) { FrameLock::getInstance().unlock(); }

void GlobalLock::lockThread(int id) {
    if (id != kThreadLock) return;
    mutexes().numbered.lock();
    ++numberedDepth;
}

bool GlobalLock::trylockThread(int id) {
    if (id != kThreadLock || !mutexes().numbered.try_lock()) return false;
    ++numberedDepth;
    return true;
}

void GlobalLock::unlockThread(int id) {
    // Unlocking a mutex that this thread doesn't own would be undefined, hence the count.
    if (id != kThreadLock || numberedDepth == 0) return;
    --numberedDepth;
    mutexes().numbered.unlock();
}

GlobalLock::AutoLock::AutoLock(int holder) : m_holder(holder) {
    assert(holder >= 0 && holder < kHolders);
    mutexes().holders[holder].lock();
    ++holderDepth[holder];
}

GlobalLock::AutoLock::~AutoLock() {
    --holderDepth[m_holder];
    mutexes().holders[m_holder].unlock();
}

// Leaves the counts as they are, for lockAllClassTypesMutex to go by: a holder held twice is
// unlocked twice and later locked twice.
void GlobalLock::unlockAllClassTypesMutex() {
    for (int holder = 0; holder < kHolders; ++holder)
        for (int i = 0; i < holderDepth[holder]; ++i) mutexes().holders[holder].unlock();
}

void GlobalLock::lockAllClassTypesMutex() {
    for (int holder = 0; holder < kHolders; ++holder)
        for (int i = 0; i < holderDepth[holder]; ++i) mutexes().holders[holder].lock();
}
