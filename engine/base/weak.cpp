/*
 * Keeps one shared flag for each object asked about: lifeOf hands it out, and ended turns it false
 * when the object is destroyed.
 */
#include "weak.h"
#include <mutex>
#include <unordered_map>

namespace {
struct Lives {
    std::mutex mutex;
    std::unordered_map<Ref*, std::shared_ptr<std::atomic<bool>>> byObject;
};
Lives& lives() {
    // Never freed: objects may die after static destruction has begun.
    static Lives* all = new Lives;
    return *all;
}

void ended(Ref* object) {
    std::lock_guard lock(lives().mutex);
    auto found = lives().byObject.find(object);
    if (found == lives().byObject.end()) return;
    *found->second = false;
    // Erased, so that a later object at the same address gets a flag of its own.
    lives().byObject.erase(found);
}
}

std::shared_ptr<const std::atomic<bool>> lifeOf(Ref* object) {
    std::lock_guard lock(lives().mutex);
    Ref::onDestroyed[Ref::pointers] = ended;
    auto& life = lives().byObject[object];
    if (!life) {
        life = std::make_shared<std::atomic<bool>>(true);
        object->watch(Ref::pointers);
    }
    return life;
}
