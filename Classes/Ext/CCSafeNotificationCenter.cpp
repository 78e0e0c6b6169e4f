/*
 * Keeps one record for each pair of target and name, keyed by name, and calls the matching
 * callbacks when that name is posted. Records point to their targets without holding them, so add
 * has the target watched and the hook set with the first instance clears its records when it is
 * destroyed. A post works on its own list of calls, which lets callbacks register and remove
 * observers freely.
 */
#include "CCSafeNotificationCenter.h"

static CCSafeNotificationCenter* instance = nullptr;

CCSafeNotificationCenter* CCSafeNotificationCenter::sharedNotificationCenter() {
    if (!instance) {
        instance = new CCSafeNotificationCenter;
        Ref::onDestroyed[Ref::observers] = [](Ref* target) {
            // Reads the global afresh, so a target destroyed after purgeNotificationCenter finds
            // null and nothing is done.
            if (instance) instance->removeAllObserver(target);
        };
    }
    return instance;
}

void CCSafeNotificationCenter::purgeNotificationCenter() {
    delete instance;
    instance = nullptr;
}

void CCSafeNotificationCenter::add(Ref* target, std::function<void(Ref*)> callback, const std::string& name, Ref* sender) {
    // A second registration is dropped whole: the first callback and sender stay, even if the new
    // ones differ.
    if (observerExisted(target, name)) return;
    auto record = CCSafeObject<NotificationObserver>::adopt(new NotificationObserver);
    record->target = target;
    record->callback = std::move(callback);
    record->name = name;
    record->sender = sender;
    target->watch(Ref::observers);
    m_observers.insert({name, record});
}

void CCSafeNotificationCenter::removeObserver(Ref* target, const std::string& name) {
    auto [entry, end] = m_observers.equal_range(name);
    for (; !(entry == end); ++entry)
        if (entry->second->target == target) {
            // A post that runs now may still hold the record.
            entry->second->target = nullptr;
            // add admits no second match, so the search ends here and the iterator isn't used
            // after the erase.
            m_observers.erase(entry);
            return;
        }
}

void CCSafeNotificationCenter::removeAllObserver(Ref* target) {
    if (!target) return;
    for (auto entry = m_observers.begin(); entry != m_observers.end(); ++entry)
        if (entry->second->target == target) {
            entry->second->target = nullptr;
            m_observers.erase(entry);
        }
}

bool CCSafeNotificationCenter::observerExisted(Ref* target, const std::string& name) {
    auto [entry, end] = m_observers.equal_range(name);
    for (; !(entry == end); ++entry)
        if (entry->second->target == target) return true;
    return false;
}

void CCSafeNotificationCenter::postNotification(const std::string& name, Ref* object) {
    // All that observe now are called, also those that an earlier one removes; so their targets live until the end. One whose last
    // holder is gone already (it posts from its own destructor) is left out.
    struct Call {
        CCSafeObject<NotificationObserver> record;
        CCSafeObject<Ref> target;
    };
    // Collected before the first call, since a callback may change m_observers and upset the
    // iteration. An observer added meanwhile hears the next post, not this one.
    std::vector<Call> calls;
    auto [entry, end] = m_observers.equal_range(name);
    for (; !(entry == end); ++entry)
        if (entry->second->target->getReferenceCount() > 0) calls.push_back({entry->second, entry->second->target});
    for (Call& call : calls) {
        Ref* sender = call.record->sender;
        // A post without an object reaches everyone, and a record bound to a sender then gets that
        // sender as argument. A post with another object skips it.
        if (!sender || !object || sender == object) call.record->callback(object ? object : sender);
    }
}
