/*
 * Keeps a fire of particles burning and lets taps feed it or put it out. onTouchBegan refuses taps
 * that follow too quickly; onTouchEnded checks the place, and takes the children of m_fireNode as
 * the sign that it burns.
 */
#include "ParticleFireAni.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/touchTests.h"
#include "engine/base/clock.h"
#include "engine/base/random.h"

static constexpr double kTapRest = 0.201;  // seconds between two taps

bool ParticleFireAni::init() {
    auto* area = CCLoadSprite::createScale9Sprite("8999.png");
    // Almost transparent: it serves as the box that taps are tested against.
    area->setOpacity(2);
    area->setContentSize({120, 120});
    addChild(area, -100);
    m_touchArea = area;
    m_fireNode = Node::create();
    addChild(m_fireNode);
    m_effectNode = Node::create();
    addChild(m_effectNode);
    ParticleController::burst(m_fireNode, "UiFire_", 4);
    return true;
}

void ParticleFireAni::onEnter() {
    CCVQTouchNode::onEnter();
    setTouchEnabled(true);
    setSwallowsTouches(false);
}

void ParticleFireAni::onExit() {
    setTouchEnabled(false);
    CCVQTouchNode::onExit();
}

bool ParticleFireAni::onTouchBegan(Touch*, Event*) {
    double now = gameClock::now();
    // A refused tap leaves m_lastTouch alone, so the rest counts from the last accepted one. The
    // initial -1 lets the first tap through.
    if (m_lastTouch >= 0 && now - m_lastTouch < kTapRest) return false;
    m_lastTouch = now;
    return true;
}

void ParticleFireAni::onTouchEnded(Touch* touch, Event*) {
    if (!isTouchInside(m_touchArea, touch)) return;
    bool burning = m_fireNode->getChildrenCount() > 0;
    // An even draw puts the fire out, one time in two, but not while m_firstTouch still holds.
    bool goesOut = randomInt(0, 9999999) % 2 == 0 && !m_firstTouch && burning;
    if (goesOut) {
        m_fireNode->removeAllChildren();
    } else if (!burning) {
        ParticleController::burst(m_fireNode, "UiFire_", 4);
        if (m_firstTouch)
            for (auto& fire : m_fireNode->getChildren()) fire->setScale(1.5f);
    }
    if (!goesOut) m_firstTouch = false;
    ParticleController::burst(m_effectNode, goesOut ? "FireFlicker_" : "FireGrow_", 4);
}
