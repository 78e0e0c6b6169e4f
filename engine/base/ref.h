#pragma once
// Shared ownership: an object is born with one reference, which `autorelease` gives to the end of the frame.
// Outside engine/, holders (CCSafeObject, containers, parents) do the counting; call retain and release by hand only where a
// reference travels in a way that no holder covers.
#include "engine/fwd.h"
#include <atomic>
#include <string>
#include <vector>

class Ref {
public:
    Ref() noexcept;
    // Records derive from Ref and live by value in tables: a copy has its own count, and destruction doesn't look at it.
    Ref(const Ref&) noexcept : Ref() {}
    Ref& operator=(const Ref&) noexcept { return *this; }
    virtual ~Ref();

    void retain() noexcept {
        m_references.fetch_add(1, std::memory_order_relaxed);
        if (auto* trace = onCounted.load(std::memory_order_relaxed)) trace(this, false);
    }
    void release();
    Ref* autorelease();  // one reference less at the end of the frame, or of the worker's task
    unsigned getReferenceCount() const noexcept { return m_references.load(std::memory_order_relaxed); }

    // For whoever keeps a plain pointer beside the object: told when one goes that it asked to watch. So a timer, an observer or a
    // script never reaches a dead object, whoever forgot to tidy up.
    enum Watcher : uint8_t { scripts, timers, observers, pointers, kWatchers };
    static void (*onDestroyed[kWatchers])(Ref*);
    void watch(Watcher watcher) noexcept { m_watchers |= 1 << watcher; }

    // Told of every retain and release, and when an object goes; for finding who holds one too long. Null as a rule.
    static std::atomic<void (*)(Ref*, bool gone)> onCounted;

private:
    std::atomic<uint32_t> m_references{1};
    uint8_t m_watchers = 0;
};

template <class T> T* autoreleased(T* object) {
    if (object) object->autorelease();
    return object;
}

// Makes an object, runs its `init` and hands it to the frame's pool; null when `init` refuses.
template <class T, class... Args> T* createNode(Args&&... args) {
    T* object = autoreleased(new T());
    return object->init(std::forward<Args>(args)...) ? object : nullptr;
}

// One for each thread, made on first use. The main loop drains its own after each frame, workers after each task.
class AutoreleasePool {
public:
    static AutoreleasePool& current();
    void add(Ref* object) { m_objects.push_back(object); }
    void drain();
    ~AutoreleasePool() { drain(); }

private:
    std::vector<Ref*> m_objects;
};

// How many counted objects live, in all and by type. Counting by type is off until a test asks for it, and sees only what is
// made from then on.
namespace liveObjects {
size_t count();
void recordTypes(bool on);
std::vector<std::pair<std::string, int>> byType();  // type name, number; sorted by name
}
