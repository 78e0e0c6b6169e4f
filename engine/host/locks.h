#pragma once
// Locks of the whole process; the app's Java part takes some of them too. All but CCLock may be taken again by whoever holds them, and
// giving back one that the thread doesn't hold does nothing.
#include <mutex>

class GlobalLock {
public:
    // Held for the whole of each frame.
    static void lockMainThread(int = 0);
    static bool trylockMainThread(int = 0);
    static void unlockMainThread(int = 0);

    // Number 100 is the only one that is a lock.
    static void lockThread(int id);
    static bool trylockThread(int id);
    static void unlockThread(int id);

    // One of five holders, 0 to 4, for a scope.
    class AutoLock {
    public:
        explicit AutoLock(int holder);
        AutoLock(const AutoLock&) = delete;
        ~AutoLock();

    private:
        int m_holder;
    };
    // Around a wait for another thread that needs holders: lets go of all that this thread has, and takes them again.
    static void unlockAllClassTypesMutex();
    static void lockAllClassTypesMutex();
};

class CCLock {
public:
    virtual ~CCLock() { std::lock_guard waitForHolder(m_mutex); }
    void lock() { m_mutex.lock(); }
    void unlock() { m_mutex.unlock(); }

private:
    std::mutex m_mutex;
};
