#include "CCVQTouchNode.h"
#include "engine/base/log.h"
#include "engine/scene/director.h"
#include "uiHooks.h"

constexpr float kClickSlop = 20;

bool CCVQTouchNode::onTouchBegan(Touch* touch, Event* event) {
    if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::began), touch, event);
    else logWarn("{} claims touches but doesn't handle them", typeid(*this).name());
    return true;
}
void CCVQTouchNode::onTouchMoved(Touch* touch, Event* event) { if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::moved), touch, event); }
void CCVQTouchNode::onTouchEnded(Touch* touch, Event* event) { if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::ended), touch, event); }
void CCVQTouchNode::onTouchCancelled(Touch* touch, Event* event) { if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::cancelled), touch, event); }
void CCVQTouchNode::onKeyReleased(KeyCode key, Event*) { if (m_lua) uiHooks().scriptKey(this, int(key)); }

void CCVQTouchNode::setTouchEnabled(bool enabled) {
    if (enabled == getTouchEnabled()) return;
    if (!enabled) {
        EventDispatcher::getInstance().removeEventListener(m_touchListener);
        m_touchListener = nullptr;
        return;
    }
    auto* listener = TouchListener::create();
    listener->setSwallowTouches(m_swallow);
    listener->onTouchBegan = [this](Touch* touch, Event* event) {
        if (!onTouchBegan(touch, event)) return false;
        m_touchStart = touch->getLocation();
        return true;
    };
    listener->onTouchMoved = [this](Touch* touch, Event* event) {
        if (!uiHooks().isInTutorial()) onTouchMoved(touch, event);
    };
    listener->onTouchEnded = [this](Touch* touch, Event* event) {
        Vec2 way = touch->getLocation() - m_touchStart;
        if (m_touchClick && (std::abs(way.x) > kClickSlop || std::abs(way.y) > kClickSlop)) return;
        onTouchEnded(touch, event);
    };
    listener->onTouchCancelled = [this](Touch* touch, Event* event) { onTouchCancelled(touch, event); };
    m_touchListener = listener;
    EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(listener, this);
}

void CCVQTouchNode::setSwallowsTouches(bool swallow) {
    if (m_swallow == swallow) return;
    m_swallow = swallow;
    if (m_touchListener) {
        setTouchEnabled(false);
        setTouchEnabled(true);
    }
}

void CCVQTouchNode::setKeyboardEnabled(bool enabled) {
    if (enabled == isKeyboardEnabled()) return;
    if (!enabled) {
        EventDispatcher::getInstance().removeEventListener(m_keyListener);
        m_keyListener = nullptr;
        return;
    }
    auto* listener = KeyListener::create();
    listener->onKeyPressed = [this](KeyCode key, Event* event) { onKeyPressed(key, event); };
    listener->onKeyReleased = [this](KeyCode key, Event* event) { onKeyReleased(key, event); };
    m_keyListener = listener;
    EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(listener, this);
}

void CCVQTouchNode::retainRemoveFromParent() {
    retain();
    autorelease();
    removeFromParent();
}

bool TouchSprite::init() {
    setContentSize(Director::getInstance()->getWinSize());
    auto* listener = TouchListener::create();
    listener->onTouchBegan = [](Touch*, Event*) { return true; };
    listener->onTouchEnded = [this](Touch* touch, Event*) { touchPoint = touch->getLocation(); };
    EventDispatcher::getInstance().addEventListenerWithFixedPriority(listener, -2);
    return true;
}
