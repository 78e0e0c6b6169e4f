#pragma once
// Touches and keys. Order is drawing order, front first; children come before their parents. Listeners with a fixed priority come
// before the tree when it is below 0, after it otherwise.
// One by one: who claims a touch on its begin gets its moves and its end; who swallows hides it from the rest. All at once: served
// afterwards, without the touches that were swallowed.
#include "engine/base/geometry.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <functional>
#include <unordered_map>

class Touch : public Ref {
public:
    int getID() const { return m_id; }
    Vec2 getLocation() const { return m_point; }  // window points from the lower left corner
    Vec2 getPreviousLocation() const { return m_previous; }
    Vec2 getStartLocation() const { return m_start; }
    Vec2 getDelta() const { return m_point - m_previous; }
    bool isTap(float slack = 20) const { return m_point.distance(m_start) <= slack; }  // else the finger drags

    Touch(int id, Vec2 point) : m_id(id), m_start(point), m_previous(point), m_point(point) {}
    void moveTo(Vec2 point) {
        m_previous = m_point;
        m_point = point;
    }

private:
    int m_id;
    Vec2 m_start, m_previous, m_point;
};

enum class TouchPhase { began, moved, ended, cancelled };
enum class KeyCode { none, back, other };

class Event : public Ref {
public:
    void stopPropagation() { m_stopped = true; }
    bool isStopped() const { return m_stopped; }

private:
    bool m_stopped = false;
};

class EventListener : public Ref {
public:
    void setEnabled(bool enabled) { m_enabled = enabled; }

private:
    friend class EventDispatcher;
    Node* m_node = nullptr;  // null: fixed priority
    int m_priority = 0;
    bool m_registered = false, m_paused = false, m_enabled = true;
};

class TouchListener : public EventListener {
public:
    static TouchListener* create() { return autoreleased(new TouchListener()); }
    std::function<bool(Touch*, Event*)> onTouchBegan;
    std::function<void(Touch*, Event*)> onTouchMoved, onTouchEnded, onTouchCancelled;
    void setSwallowTouches(bool swallow) { m_swallow = swallow; }

private:
    friend class EventDispatcher;
    bool m_swallow = false;
    std::vector<CCSafeObject<Touch>> m_claimed;
};

class TouchesListener : public EventListener {
public:
    static TouchesListener* create() { return autoreleased(new TouchesListener()); }
    using Handler = std::function<void(const std::vector<Touch*>&, Event*)>;
    Handler onTouchesBegan, onTouchesMoved, onTouchesEnded, onTouchesCancelled;
};

class KeyListener : public EventListener {
public:
    static KeyListener* create() { return autoreleased(new KeyListener()); }
    std::function<void(KeyCode, Event*)> onKeyPressed, onKeyReleased;
};

class EventDispatcher {
public:
    static EventDispatcher& getInstance();
    void addEventListenerWithSceneGraphPriority(EventListener* listener, Node* node);
    void addEventListenerWithFixedPriority(EventListener* listener, int priority);
    void removeEventListener(EventListener* listener);
    void removeEventListenersForTarget(Node* node);
    void pauseEventListenersForTarget(Node* node);  // a node off the screen hears nothing
    void resumeEventListenersForTarget(Node* node);
    void setEnabled(bool enabled) { m_enabled = enabled; }  // off: touches that begin now are dropped, running ones are cancelled
    bool isEnabled() const { return m_enabled; }
    size_t listenerCount() const { return m_listeners.size(); }
    std::vector<Node*> touchNodes();  // those that are asked about a touch, in that order

    // From the view: window points. Ids are the device's; they stay the same for a finger.
    struct Finger {
        int id;
        Vec2 point;
    };
    void dispatchTouches(TouchPhase phase, const std::vector<Finger>& fingers);
    void cancelTouches();  // for all fingers on the screen
    // The node gives up a touch that it claimed: those below it get it from its start, as if the node had let it through.
    void passOn(Touch* touch, Node* node);
    void dispatchKey(KeyCode key, bool pressed);

private:
    using Listeners = std::vector<CCSafeObject<EventListener>>;
    template <class T> Listeners inOrder();  // those of a kind, first served first
    void collect(Node* node, const std::unordered_multimap<Node*, EventListener*>& byNode, Listeners& result);
    void dispatchOne(TouchPhase phase, Touch* touch, const Listeners& listeners, bool& swallowed);
    static bool hears(const EventListener* listener) { return listener->m_registered && !listener->m_paused && listener->m_enabled; }
    void add(EventListener* listener);

    Listeners m_listeners;
    std::unordered_map<int, CCSafeObject<Touch>> m_touches;
    std::unordered_map<int, bool> m_swallowed;
    uint32_t m_mark = 0;
    bool m_enabled = true;
};

// While `listener` is held, keys go to the node's onKeyPressed and onKeyReleased.
template <class T> void listenForKeys(T* node, CCSafeObject<EventListener>& listener, bool enabled) {
    if (enabled == bool(listener.get())) return;
    if (!enabled) {
        EventDispatcher::getInstance().removeEventListener(listener);
        listener = nullptr;
        return;
    }
    auto* keys = KeyListener::create();
    keys->onKeyPressed = [node](KeyCode key, Event* event) { node->onKeyPressed(key, event); };
    keys->onKeyReleased = [node](KeyCode key, Event* event) { node->onKeyReleased(key, event); };
    listener = keys;
    EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(keys, node);
}
