#include "OnOff.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/touchTests.h"
#include "engine/scene/clip.h"
#include "engine/scene/sprite.h"
#include "parts.h"

constexpr Size kSwitchSize{100, 48};

OnOff* OnOff::in(Node* holder, bool isOn, std::function<void(bool)> flipped, float slop) {
    auto* made = createNode<OnOff>(std::move(flipped), slop);
    made->show(isOn);
    putInMiddle(holder, made, "switch");
    return made;
}

bool OnOff::init(std::function<void(bool)> flipped, float slop) {
    m_flipped = std::move(flipped);
    m_slop = slop;
    setContentSize(kSwitchSize);
    setAnchorPoint({0.5f, 0.5f});
    m_plate = CCLoadSprite::createSprite("switch_on.png");
    m_knob = CCLoadSprite::createSprite("switch_yuan.png");
    for (Sprite* part : {m_plate.get(), m_knob.get()}) {
        part->setPosition({kSwitchSize.width / 2, kSwitchSize.height / 2});
        addChild(part);
    }
    setTouchEnabled(true);
    return true;
}

void OnOff::show(bool on) {
    m_isOn = on;
    m_plate->setSpriteFrame(CCLoadSprite::loadResource(on ? "switch_on.png" : "switch_off.png"));
    m_knob->setSpriteFrame(CCLoadSprite::loadResource(on ? "switch_yuan.png" : "switch_yuan1.png"));
    m_knob->setPositionX(on ? kSwitchSize.width - kSwitchSize.height / 2 : kSwitchSize.height / 2);
}

bool OnOff::onTouchBegan(Touch* touch, Event*) {
    return isNodeVisible(this) && isTouchInside(this, touch) && !isClippedAway(this, touch->getLocation()) && !isClosing(this);
}

void OnOff::onTouchEnded(Touch* touch, Event*) {
    const Vec2 way = touch->getLocation() - touch->getStartLocation();
    if (m_slop > 0 && (std::abs(way.x) > m_slop || std::abs(way.y) > m_slop)) return;
    // What follows may fill its row anew.
    CCSafeObject<Ref> kept = this;
    show(!m_isOn);
    m_flipped(m_isOn);
}
