#include "event.h"
#include "director.h"
#include "node.h"
#include "scene.h"
#include <algorithm>

// A copy runs: the handler may replace itself or drop its listener.
template <class F, class... Args> static void call(F handler, Args&&... args) {
    if (handler) handler(std::forward<Args>(args)...);
}

EventDispatcher& EventDispatcher::getInstance() {
    static EventDispatcher* dispatcher = new EventDispatcher;
    return *dispatcher;
}

void EventDispatcher::add(EventListener* listener) {
    assert(!listener->m_registered);
    listener->m_registered = true;
    m_listeners.emplace_back(listener);
}

void EventDispatcher::addEventListenerWithSceneGraphPriority(EventListener* listener, Node* node) {
    listener->m_node = node;
    listener->m_paused = !node->isRunning();
    node->m_hasListeners = true;
    add(listener);
}

void EventDispatcher::addEventListenerWithFixedPriority(EventListener* listener, int priority) {
    listener->m_node = nullptr;
    listener->m_priority = priority;
    listener->m_paused = false;
    add(listener);
}

void EventDispatcher::removeEventListener(EventListener* listener) {
    auto found = std::find(m_listeners.begin(), m_listeners.end(), listener);
    if (found == m_listeners.end()) return;
    listener->m_registered = false;
    m_listeners.erase(found);
}

void EventDispatcher::removeEventListenersForTarget(Node* node) {
    std::erase_if(m_listeners, [node](auto& listener) {
        if (listener->m_node != node) return false;
        listener->m_registered = false;
        return true;
    });
    node->m_hasListeners = false;
}

void EventDispatcher::pauseEventListenersForTarget(Node* node) {
    for (auto& listener : m_listeners)
        if (listener->m_node == node) listener->m_paused = true;
}

void EventDispatcher::resumeEventListenersForTarget(Node* node) {
    for (auto& listener : m_listeners)
        if (listener->m_node == node) listener->m_paused = false;
}

// Only branches that lead to a listener are walked; they were marked from below.
void EventDispatcher::collect(Node* node, const std::unordered_multimap<Node*, EventListener*>& byNode, Listeners& result) {
    node->sortChildren();
    auto& children = node->getChildren();
    auto child = children.rbegin();
    for (; child != children.rend() && (*child)->getLocalZOrder() >= 0; ++child)
        if ((*child)->m_touchMark == m_mark) collect(*child, byNode, result);
    auto [first, last] = byNode.equal_range(node);
    for (; first != last; ++first) result.emplace_back(first->second);
    for (; child != children.rend(); ++child)
        if ((*child)->m_touchMark == m_mark) collect(*child, byNode, result);
}

template <class T> EventDispatcher::Listeners EventDispatcher::inOrder() {
    Listeners before, tree, after;
    std::unordered_multimap<Node*, EventListener*> byNode;
    ++m_mark;
    for (auto& listener : m_listeners) {
        if (!dynamic_cast<T*>(listener.get()) || !hears(listener)) continue;
        if (!listener->m_node) {
            (listener->m_priority < 0 ? before : after).push_back(listener);
            continue;
        }
        byNode.emplace(listener->m_node, listener);
        for (Node* node = listener->m_node; node && node->m_touchMark != m_mark; node = node->getParent()) node->m_touchMark = m_mark;
    }
    auto byPriority = [](auto& a, auto& b) { return a->m_priority < b->m_priority; };
    std::stable_sort(before.begin(), before.end(), byPriority);
    std::stable_sort(after.begin(), after.end(), byPriority);
    for (Node* root : Director::getInstance()->roots())
        if (root->m_touchMark == m_mark) collect(root, byNode, tree);
    before.insert(before.end(), tree.begin(), tree.end());
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

std::vector<Node*> EventDispatcher::touchNodes() {
    std::vector<Node*> nodes;
    for (auto& listener : inOrder<TouchListener>())
        if (listener->m_node) nodes.push_back(listener->m_node);
    return nodes;
}

static bool isInGlidingList(const Node* node) {
    for (const Node* list = node ? node->getParent() : nullptr; list; list = list->getParent())
        if (list->isGliding()) return true;
    return false;
}

void EventDispatcher::dispatchOne(TouchPhase phase, Touch* touch, const Listeners& listeners, bool& swallowed) {
    CCSafeObject<Event> event = CCSafeObject<Event>::adopt(new Event);
    for (auto& entry : listeners) {
        auto* listener = static_cast<TouchListener*>(entry.get());
        auto& claimed = listener->m_claimed;
        // kept: it may remove itself in its handler.
        CCSafeObject<Node> node = listener->m_registered ? listener->m_node : nullptr;
        if (phase == TouchPhase::began) {
            if (!hears(listener) || !listener->onTouchBegan || isInGlidingList(node) || !listener->onTouchBegan(touch, event)) continue;
            claimed.emplace_back(touch);
            if (listener->m_swallow) {
                swallowed = true;
                return;
            }
        } else {
            auto mine = std::find(claimed.begin(), claimed.end(), touch);
            if (mine == claimed.end()) continue;
            if (phase != TouchPhase::moved) claimed.erase(mine);
            if (!hears(listener)) continue;
            auto& handler = phase == TouchPhase::moved   ? listener->onTouchMoved
                            : phase == TouchPhase::ended ? listener->onTouchEnded
                                                         : listener->onTouchCancelled;
            call(handler, touch, event);
        }
        if (event->isStopped()) return;
    }
}

void EventDispatcher::passOn(Touch* touch, Node* node) {
    Listeners listeners = inOrder<TouchListener>();
    auto giver = std::find_if(listeners.begin(), listeners.end(), [node](auto& listener) { return listener->m_node == node; });
    if (giver == listeners.end()) return;
    std::erase(static_cast<TouchListener*>(giver->get())->m_claimed, touch);
    listeners.erase(listeners.begin(), giver + 1);
    Vec2 point = touch->getLocation(), previous = touch->getPreviousLocation();
    touch->moveTo(touch->getStartLocation());
    touch->moveTo(touch->getStartLocation());
    // Stays hidden from those that hear all touches at once: they missed its begin.
    bool swallowed;
    dispatchOne(TouchPhase::began, touch, listeners, swallowed);
    touch->moveTo(previous);
    touch->moveTo(point);
}

void EventDispatcher::dispatchTouches(TouchPhase phase, const std::vector<Finger>& fingers) {
    std::vector<Touch*> open;  // not swallowed
    std::vector<CCSafeObject<Touch>> kept;
    Listeners listeners = inOrder<TouchListener>();
    for (auto& finger : fingers) {
        CCSafeObject<Touch> touch;
        if (phase == TouchPhase::began) {
            if (!m_enabled || m_touches.count(finger.id)) continue;
            touch = CCSafeObject<Touch>::adopt(new Touch(finger.id, finger.point));
            m_touches[finger.id] = touch;
            m_swallowed[finger.id] = false;
        } else {
            auto known = m_touches.find(finger.id);
            if (known == m_touches.end()) continue;
            touch = known->second;
            touch->moveTo(finger.point);
        }
        dispatchOne(m_enabled ? phase : TouchPhase::cancelled, touch, listeners, m_swallowed[finger.id]);
        if (!m_touches.count(finger.id)) continue;  // a listener has cancelled it
        if (!m_swallowed[finger.id]) open.push_back(touch);
        kept.push_back(touch);
        if (phase == TouchPhase::ended || phase == TouchPhase::cancelled || !m_enabled) {
            m_touches.erase(finger.id);
            m_swallowed.erase(finger.id);
        }
    }
    if (open.empty()) return;
    if (!m_enabled) phase = TouchPhase::cancelled;

    CCSafeObject<Event> event = CCSafeObject<Event>::adopt(new Event);
    for (auto& entry : inOrder<TouchesListener>()) {
        auto* listener = static_cast<TouchesListener*>(entry.get());
        if (!hears(listener)) continue;
        auto& handler = phase == TouchPhase::began   ? listener->onTouchesBegan
                        : phase == TouchPhase::moved ? listener->onTouchesMoved
                        : phase == TouchPhase::ended ? listener->onTouchesEnded
                                                     : listener->onTouchesCancelled;
        call(handler, open, event);
        if (event->isStopped()) return;
    }
}

void EventDispatcher::cancelTouches() {
    std::vector<Finger> fingers;
    for (auto& [id, touch] : m_touches) fingers.push_back({id, touch->getLocation()});
    if (!fingers.empty()) dispatchTouches(TouchPhase::cancelled, fingers);
}

void EventDispatcher::dispatchKey(KeyCode key, bool pressed) {
    if (!m_enabled) return;
    CCSafeObject<Event> event = CCSafeObject<Event>::adopt(new Event);
    for (auto& entry : inOrder<KeyListener>()) {
        auto* listener = static_cast<KeyListener*>(entry.get());
        if (!hears(listener)) continue;
        call(pressed ? listener->onKeyPressed : listener->onKeyReleased, key, event);
        if (event->isStopped()) return;
    }
}
