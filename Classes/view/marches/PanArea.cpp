/*
 * Shows a picture through a smaller area, to be dragged, glided or tapped. A touch that strays
 * more than 15 points becomes a drag, held within limits by bounded(); one that does not is
 * reported as a tap, in the picture's own coordinates. While a glide runs, new touches are
 * refused.
 */
#include "PanArea.h"
#include "Ext/GUI/touchTests.h"

PanArea* PanArea::in(Node* area, Size picture, std::function<void(Vec2)> tapped) {
    PanArea* pan = createNode<PanArea>();
    const Size room = area->getContentSize();
    pan->setContentSize(room);
    pan->m_tapped = std::move(tapped);
    pan->addChild(pan->m_picture = Node::create());
    pan->m_picture->setContentSize(picture);
    pan->m_picture->setScale(std::max({1.f, room.width / picture.width, room.height / picture.height}));
    pan->setTouchEnabled(true);
    area->addChild(pan);
    return pan;
}

// Keeps the area covered: a picture 2100 wide at scale 1 in an area of 640 may stand from -1460 to
// 0. The scale set in in() keeps least from rising above 0.
Vec2 PanArea::bounded(Vec2 position) const {
    const Vec2 least = Vec2(getContentSize()) - Vec2(m_picture->getContentSize()) * m_picture->getScale();
    return {std::min(0.f, std::max(position.x, least.x)), std::min(0.f, std::max(position.y, least.y))};
}

void PanArea::centreOn(Vec2 point) { m_picture->setPosition(positionFor(point)); }

void PanArea::glideTo(Vec2 point, std::function<void()> then) {
    m_glides = true;
    m_picture->stopAllActions();
    m_picture->runAction(Sequence::create(EaseSineOut::create(MoveTo::create(0.4f, positionFor(point))), CallAction::create([this, then] {
                                              // Cleared before then(), which may start the next
                                              // glide.
                                              m_glides = false;
                                              if (then) then();
                                          })));
}

bool PanArea::onTouchBegan(Touch* touch, Event*) {
    m_start = m_picture->getPosition();
    m_drags = false;
    return !m_glides && isTouchInside(this, touch);
}

void PanArea::onTouchMoved(Touch* touch, Event*) {
    const Vec2 way = touch->getLocation() - touch->getStartLocation();
    if ((m_drags |= way.length() > 15)) m_picture->setPosition(bounded(m_start + way));
}

void PanArea::onTouchEnded(Touch* touch, Event*) {
    if (!m_drags) m_tapped(m_picture->convertTouchToNodeSpace(touch));
}
