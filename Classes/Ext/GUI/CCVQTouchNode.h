#pragma once
// The node that all views stand on: it hears touches one by one, and keys, when told to.
#include "engine/scene/event.h"
#include "engine/scene/node.h"

class CCVQTouchNode : public Node {
public:
    virtual bool getLua() const { return m_lua; }
    virtual void setLua(bool lua) { m_lua = lua; }            // events go to the node's script
    virtual bool getTouchClick() const { return m_touchClick; }
    virtual void setTouchClick(bool click) { m_touchClick = click; }  // an end more than 20 points from the start is no tap

    virtual bool onTouchBegan(Touch* touch, Event* event);
    virtual void onTouchMoved(Touch* touch, Event* event);
    virtual void onTouchEnded(Touch* touch, Event* event);
    virtual void onRetainTouchEnded(Touch* touch, Event* event) { onTouchEnded(touch, event); }
    virtual void onTouchCancelled(Touch* touch, Event* event);
    virtual void onKeyPressed(KeyCode, Event*) {}
    virtual void onKeyReleased(KeyCode key, Event* event);

    virtual bool isKeyboardEnabled() const { return m_keyListener.get() != nullptr; }
    virtual void setKeyboardEnabled(bool enabled);
    void setTouchEnabled(bool enabled);
    bool getTouchEnabled() const { return m_touchListener.get() != nullptr; }
    void setSwallowsTouches(bool swallow);
    EventListener* getTouchListener() const { return m_touchListener; }
    void retainRemoveFromParent();  // from its own callback: lives to the end of the frame

private:
    bool m_lua = false, m_touchClick = false, m_swallow = true;
    Vec2 m_touchStart;
    CCSafeObject<EventListener> m_touchListener, m_keyListener;
};

// Remembers the timelines of the layout that it was loaded from.
class CCAniNode : public CCVQTouchNode {
public:
    static CCAniNode* create() { return createNode<CCAniNode>(); }
    AnimationManager* getAnimationManager() const { return m_animationManager; }
    void setAnimationManager(AnimationManager* manager) { m_animationManager = manager; }  // lives as long as the layout's root

private:
    AnimationManager* m_animationManager = nullptr;
};

// Notes where the last touch ended, and takes it from nobody: dialogs grow from there.
class TouchSprite : public Node {
public:
    static TouchSprite* create() { return createNode<TouchSprite>(); }
    bool init() override;
    Vec2 touchPoint;
};
