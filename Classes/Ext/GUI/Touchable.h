/*
 * Adds a touch listener to a node class and forwards its events to virtual handlers. Began, moved
 * and ended pass through the onEventTouch methods first, where a subclass can filter them. The
 * listener's existence is the on/off state, while the wish to swallow touches is kept apart from
 * it and survives switching off.
 */
#pragma once
// Gives ears to a class of nodes: touches one by one, while it is switched on.
#include "engine/scene/event.h"
#include "engine/scene/node.h"

template <class Base> class Touchable : public Base {
public:
    // Returning true claims the touch; moved and ended follow just for a claimed one.
    virtual bool onTouchBegan(Touch*, Event*) { return true; }
    virtual void onTouchMoved(Touch*, Event*) {}
    virtual void onTouchEnded(Touch*, Event*) {}
    virtual void onTouchCancelled(Touch*, Event*) {}

    void setTouchEnabled(bool enabled) {
        // Enabling twice would otherwise register a second listener and lose hold of the first.
        if (enabled == getTouchEnabled()) return;
        auto& dispatcher = EventDispatcher::getInstance();
        if (!enabled) {
            dispatcher.removeEventListener(m_touchListener);
            m_touchListener = nullptr;
            return;
        }
        m_touchListener = TouchListener::create();
        m_touchListener->setSwallowTouches(m_swallow);
        // The handlers hold a plain pointer: the node owns the listener, and a counted reference
        // back would keep both alive for ever.
        m_touchListener->onTouchBegan = [this](Touch* touch, Event* event) { return onEventTouchBegan(touch, event); };
        m_touchListener->onTouchMoved = [this](Touch* touch, Event* event) { onEventTouchMoved(touch, event); };
        m_touchListener->onTouchEnded = [this](Touch* touch, Event* event) { onEventTouchEnded(touch, event); };
        // A cancelled touch skips the filter stage, so a class that keeps state there has to
        // override onTouchCancelled to clear it.
        m_touchListener->onTouchCancelled = [this](Touch* touch, Event* event) { onTouchCancelled(touch, event); };
        dispatcher.addEventListenerWithSceneGraphPriority(m_touchListener, this);
    }
    bool getTouchEnabled() const { return m_touchListener.get() != nullptr; }
    void setSwallowsTouches(bool swallow) {
        // Kept for the next listener too, as there may be none at the moment.
        m_swallow = swallow;
        if (m_touchListener) m_touchListener->setSwallowTouches(swallow);
    }

    bool isSwallowsTouches() const { return m_swallow; }

    // --- for features to come; nobody uses these yet
    EventListener* getTouchListener() const { return m_touchListener; }

protected:
    explicit Touchable(bool swallow = false) : m_swallow(swallow) {}
    // What the listener calls; a class may filter here what reaches its handlers.
    virtual bool onEventTouchBegan(Touch* touch, Event* event) { return onTouchBegan(touch, event); }
    virtual void onEventTouchMoved(Touch* touch, Event* event) { onTouchMoved(touch, event); }
    virtual void onEventTouchEnded(Touch* touch, Event* event) { onTouchEnded(touch, event); }

private:
    bool m_swallow;
    CCSafeObject<TouchListener> m_touchListener;
};
