#pragma once
// Shared ownership: an object is born with one reference, which `autorelease` gives to the end of the frame.
// Outside engine/, holders (CCSafeObject, containers, parents) do the counting; call retain and release by hand only where a
// reference travels in a way that no holder covers.
#include "engine/fwd.h"
#include <atomic>
#include <string>
#include <utility>
#include <vector>

class Ref {
public:
    Ref() noexcept {
        if (counting.load(std::memory_order_relaxed)) enterCount();
    }
    // Records derive from Ref and live by value in tables: a copy has its own count, and destruction doesn't look at it.
    Ref(const Ref&) noexcept : Ref() {}
    Ref& operator=(const Ref&) noexcept { return *this; }
    virtual ~Ref() {
        if (m_watchers || onCounted.load(std::memory_order_relaxed)) tellWatchers();
    }

    void retain() noexcept {
        if (getReferenceCount() != kForEver) m_references.fetch_add(1, std::memory_order_relaxed);
        if (auto* trace = onCounted.load(std::memory_order_relaxed)) trace(this, false);
    }
    void release();
    Ref* autorelease();  // one reference less at the end of the frame, or of the worker's task
    unsigned getReferenceCount() const noexcept { return m_references.load(std::memory_order_relaxed); }

    // For whoever keeps a plain pointer beside the object: told when one goes that it asked to watch. So a timer, an observer or a
    // script never reaches a dead object, whoever forgot to tidy up.
    enum Watcher : uint8_t { scripts, timers, observers, pointers, census, kWatchers };
    static void (*onDestroyed[kWatchers])(Ref*);
    void watch(Watcher watcher) noexcept { m_watchers |= 1 << watcher; }

    // Told of every retain and release, and when an object goes; for finding who holds one too long. Null as a rule.
    static std::atomic<void (*)(Ref*, bool gone)> onCounted;
    static std::atomic<bool> counting;  // see liveObjects

protected:
    void keepForEver();  // nobody counts from now on; before anybody else knows the object

private:
    static constexpr uint32_t kForEver = UINT32_MAX;
    void enterCount();
    void tellWatchers();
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

    // What this thread hands over while it lives ends with it, and nothing else: for long work within a frame.
    class Inner {
    public:
        Inner() : m_outer(std::exchange(current().m_objects, {})) {}
        Inner(const Inner&) = delete;
        ~Inner() {
            current().drain();
            current().m_objects = std::move(m_outer);
        }

    private:
        std::vector<Ref*> m_outer;
    };

private:
    std::vector<Ref*> m_objects;
};

// How many counted objects live, in all and by type. Either costs time, so it is off until somebody asks for it, and sees only what is
// made from then on.
namespace liveObjects {
void startCounting();
size_t count();  // starts it as well
void recordTypes(bool on);
std::vector<std::pair<std::string, int>> byType();  // type name, number; sorted by name
}
