/*
 * Counts references, releases pooled objects and keeps the optional tally of live ones. Once
 * counting is on, a new object marks itself for the census, and its destructor leaves the tally
 * through the onDestroyed hook. An object made earlier has no mark, so its end doesn't lower a
 * count that it didn't raise. An autoreleased object waits in its thread's pool until drain
 * releases it.
 */
#include "ref.h"
#include <cassert>
#include <cxxabi.h>
#include <map>
#include <mutex>
#include <unordered_set>

namespace {
std::atomic<size_t> liveCount{0};
std::atomic<bool> recording{false};

struct Recorded {
    std::mutex mutex;
    std::unordered_set<Ref*> objects;
};
Recorded& recorded() {
    // Never freed: objects may die after static destruction has begun.
    static Recorded* all = new Recorded;
    return *all;
}

std::string readableName(const std::type_info& type) {
    int status = 0;
    char* name = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
    std::string result = status == 0 ? name : type.name();
    // Null after a failed demangling, which free accepts.
    std::free(name);
    return result;
}
}

void (*Ref::onDestroyed[kWatchers])(Ref*) = {};
std::atomic<bool> Ref::counting{false};
std::atomic<void (*)(Ref*, bool)> Ref::onCounted{nullptr};

void Ref::enterCount() {
    watch(census);
    liveCount.fetch_add(1, std::memory_order_relaxed);
    if (recording.load(std::memory_order_relaxed)) {
        std::lock_guard lock(recorded().mutex);
        recorded().objects.insert(this);
    }
}

static void leaveCount(Ref* object) {
    liveCount.fetch_sub(1, std::memory_order_relaxed);
    if (recording.load(std::memory_order_relaxed)) {
        std::lock_guard lock(recorded().mutex);
        recorded().objects.erase(object);
    }
}

void Ref::tellWatchers() {
    if (auto* trace = onCounted.load(std::memory_order_relaxed)) trace(this, true);
    // Ends once no higher bit is set: timers (2) and census (16) make 18, so hooks 1 and 4 are
    // called, and 18 >> 5 is 0.
    for (int watcher = 0; m_watchers >> watcher; ++watcher)
        if ((m_watchers >> watcher & 1) && onDestroyed[watcher]) onDestroyed[watcher](this);
}

void Ref::release() {
    // Before the count drops: afterwards another thread may delete the object.
    if (auto* trace = onCounted.load(std::memory_order_relaxed)) trace(this, false);
    // The only holder has nobody to agree with.
    uint32_t before = m_references.load(std::memory_order_acquire);
    if (before == kForEver) return;
    if (before == 1) m_references.store(0, std::memory_order_relaxed);
    else before = m_references.fetch_sub(1, std::memory_order_acq_rel);
    assert(before > 0);
    if (before == 1) delete this;
}

void Ref::keepForEver() {
    m_references = kForEver;
    // Otherwise an object that stays for good would remain in the live count.
    if (m_watchers & 1 << census) leaveCount(this);
}

Ref* Ref::autorelease() {
    AutoreleasePool::current().add(this);
    return this;
}

AutoreleasePool& AutoreleasePool::current() {
    thread_local AutoreleasePool pool;
    return pool;
}

void AutoreleasePool::drain() {
    // Releasing can hand over more objects; they go in the same drain.
    while (!m_objects.empty()) {
        // Taken out first, as a release may add to m_objects and move its elements under the loop.
        std::vector<Ref*> objects;
        objects.swap(m_objects);
        for (Ref* object : objects) object->release();
        if (m_objects.empty()) {
            objects.clear();
            // Keeps the room for the next frame.
            m_objects.swap(objects);
            return;
        }
    }
}

void liveObjects::startCounting() {
    if (Ref::counting) return;
    // Before the flag, or an object counted in between could die without being taken off.
    Ref::onDestroyed[Ref::census] = leaveCount;
    Ref::counting = true;
}

size_t liveObjects::count() {
    startCounting();
    return liveCount.load();
}

void liveObjects::recordTypes(bool on) {
    startCounting();
    std::lock_guard lock(recorded().mutex);
    // While recording is off, dying objects aren't erased, so pointers left here would dangle when
    // byType reads them.
    recorded().objects.clear();
    recording = on;
}

std::vector<std::pair<std::string, int>> liveObjects::byType() {
    std::lock_guard lock(recorded().mutex);
    std::map<std::string, int> counts;
    for (Ref* object : recorded().objects) ++counts[readableName(typeid(*object))];
    return {counts.begin(), counts.end()};
}
