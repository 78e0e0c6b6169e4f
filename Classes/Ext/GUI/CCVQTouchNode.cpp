#include "CCVQTouchNode.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/scene/director.h"
#include "uiHooks.h"

constexpr float kClickSlop = 20;

bool CCVQTouchNode::onTouchBegan(Touch* touch, Event* event) {
    if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::began), touch, event);
    else logWarn("Layer#onTouchBegan override me {}", typeid(*this).name());
    return true;
}
void CCVQTouchNode::onTouchMoved(Touch* touch, Event* event) {
    if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::moved), touch, event);
}
void CCVQTouchNode::onTouchEnded(Touch* touch, Event* event) {
    if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::ended), touch, event);
}
void CCVQTouchNode::onTouchCancelled(Touch* touch, Event* event) {
    if (m_lua) uiHooks().scriptTouch(this, int(TouchPhase::cancelled), touch, event);
}
void CCVQTouchNode::onKeyReleased(KeyCode key, Event*) {
    if (m_lua) uiHooks().scriptKey(this, int(key));
}

bool CCVQTouchNode::onEventTouchBegan(Touch* touch, Event* event) {
    if (!onTouchBegan(touch, event)) return false;
    m_touchStart = touch->getLocation();
    return true;
}

void CCVQTouchNode::onEventTouchMoved(Touch* touch, Event* event) {
    if (!isInTutorial()) onTouchMoved(touch, event);
}

void CCVQTouchNode::onEventTouchEnded(Touch* touch, Event* event) {
    Vec2 way = touch->getLocation() - m_touchStart;
    if (m_touchClick && (std::abs(way.x) > kClickSlop || std::abs(way.y) > kClickSlop)) return;
    onTouchEnded(touch, event);
}

void CCVQTouchNode::setKeyboardEnabled(bool enabled) { listenForKeys(this, m_keyListener, enabled); }

void CCVQTouchNode::retainRemoveFromParent() {
    retain();
    autorelease();
    removeFromParent();
}

bool TouchSprite::init() {
    setContentSize(Director::getInstance()->getWinSize());
    auto* listener = TouchListener::create();
    listener->onTouchBegan = [](Touch*, Event*) { return true; };
    listener->onTouchEnded = [this](Touch* touch, Event*) {
        touchPoint = touch->getLocation();
        touchTime = gameClock::now();
        if (touch->isTap() && !popups().hearsTap())
            EventDispatcher::getInstance().dispatchTouches(TouchPhase::cancelled, {{touch->getID(), touchPoint}});
    };
    EventDispatcher::getInstance().addEventListenerWithFixedPriority(listener, -2);
    addEndCallback([listener] { EventDispatcher::getInstance().removeEventListener(listener); });
    return true;
}
