#pragma once
// The node that all views stand on: it hears touches one by one, and keys, when told to.
#include "Touchable.h"

class CCVQTouchNode : public Touchable<Node> {
public:
    CCVQTouchNode() : Touchable(true) {}
    virtual bool getLua() const { return m_lua; }
    virtual void setLua(bool lua) { m_lua = lua; }  // events go to the node's script
    virtual bool getTouchClick() const { return m_touchClick; }
    virtual void setTouchClick(bool click) { m_touchClick = click; }  // an end more than 20 points from the start is no tap

    bool onTouchBegan(Touch* touch, Event* event) override;
    void onTouchMoved(Touch* touch, Event* event) override;
    void onTouchEnded(Touch* touch, Event* event) override;
    virtual void onRetainTouchEnded(Touch* touch, Event* event) { onTouchEnded(touch, event); }
    void onTouchCancelled(Touch* touch, Event* event) override;
    virtual void onKeyPressed(KeyCode, Event*) {}
    virtual void onKeyReleased(KeyCode key, Event* event);

    virtual bool isKeyboardEnabled() const { return m_keyListener.get() != nullptr; }
    virtual void setKeyboardEnabled(bool enabled);
    void retainRemoveFromParent();  // from its own callback: lives to the end of the frame

protected:
    bool onEventTouchBegan(Touch* touch, Event* event) override;
    void onEventTouchMoved(Touch* touch, Event* event) override;
    void onEventTouchEnded(Touch* touch, Event* event) override;

private:
    bool m_lua = false, m_touchClick = false;
    Vec2 m_touchStart;
    CCSafeObject<EventListener> m_keyListener;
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

// Notes where and when the last touch ended: dialogs grow from there. Taps that the windows don't hear reach nobody.
class TouchSprite : public Node {
public:
    static TouchSprite* create() { return createNode<TouchSprite>(); }
    bool init() override;
    Vec2 touchPoint;
    double touchTime = -1;
};
