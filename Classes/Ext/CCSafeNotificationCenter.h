#pragma once
// The bus of named notifications; it belongs to the main thread. One target hears a name once, whatever it registers.
// Targets aren't retained; one that is destroyed is forgotten.
#include "engine/base/contiguous_hash.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <functional>

class NotificationObserver : public Ref {
public:
    Ref* target = nullptr;
    std::function<void(Ref*)> callback;
    std::string name;
    Ref* sender = nullptr;  // hears only this one; null: all
};

class CCSafeNotificationCenter {
public:
    static CCSafeNotificationCenter* sharedNotificationCenter();
    static CCSafeNotificationCenter* getInstance() { return sharedNotificationCenter(); }
    static void purgeNotificationCenter();

    template <class T> void addObserver(T* target, void (T::*callback)(Ref*), const std::string& name, Ref* sender = nullptr) {
        add(target, [target, callback](Ref* object) { (target->*callback)(object); }, name, sender);
    }
    void add(Ref* target, std::function<void(Ref*)> callback, const std::string& name, Ref* sender = nullptr);
    void removeObserver(Ref* target, const std::string& name);
    void removeAllObserver(Ref* target);
    bool observerExisted(Ref* target, const std::string& name);
    void postNotification(const std::string& name, Ref* object = nullptr);
    size_t observerCount() const { return m_observers.size(); }

private:
    using Observers = contiguous_hash<chash_map_config_t<std::string, CCSafeObject<NotificationObserver>, false>>;
    Observers m_observers;
};

inline void postNotification(const std::string& name, Ref* object = nullptr) {
    CCSafeNotificationCenter::sharedNotificationCenter()->postNotification(name, object);
}
