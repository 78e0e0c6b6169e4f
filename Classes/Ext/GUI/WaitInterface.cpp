#include "WaitInterface.h"
#include "CCBLoadFile.h"

WaitInterface* WaitInterface::show(Node* parent, Vec2 centre, Size size, int darkness, float delay) {
    if (!parent) return nullptr;
    auto* spinner = createNode<WaitInterface>();
    spinner->m_centre = centre;
    spinner->m_covered = size;
    spinner->createTouchMask(darkness);
    spinner->delayAni(delay);
    parent->addChild(spinner);
    return spinner;
}

void WaitInterface::createTouchMask(int darkness) {
    if (m_mask) m_mask->removeFromParent();
    m_mask = nullptr;
    if (darkness < 0) return;
    m_darkness = std::min(darkness, 255);
    m_mask = CCModelLayerColor::create();
    m_mask->setContentSize(m_covered);
    // Over a mere point it stops all.
    m_mask->setRestraintTouchInside(m_covered.width > 0 && m_covered.height > 0);
    m_mask->setPosition(m_centre - Vec2(m_covered) / 2);
    m_mask->setColor({0, 0, 0});
    m_mask->setOpacity(uint8_t(m_darkness));
    addChild(m_mask);
}

void WaitInterface::createLoadingAni() {
    if (m_wheel) m_wheel->removeFromParent();
    m_wheel = readLayout("WaitInterface", nullptr).root();  // turns by itself
    m_wheel->setPosition(m_centre);
    addChild(m_wheel);
}

void WaitInterface::delayAni(float delay) {
    createLoadingAni();
    if (delay <= 0) return;
    m_wheel->setVisible(false);
    // It is there already, and stops touches.
    if (m_mask) m_mask->setOpacity(0);
    scheduleOnce(&WaitInterface::doShowAni, delay);
}

void WaitInterface::doShowAni(float) {
    m_wheel->setVisible(true);
    if (m_mask) m_mask->setOpacity(uint8_t(m_darkness));
}
