#include "PanArea.h"
#include "Ext/GUI/touchTests.h"

constexpr float kFlightSeconds = 0.4f, kCloseUp = 6;

PanArea* PanArea::in(Node* area, Size picture, std::function<void(Vec2)> tapped) {
    PanArea* pan = createNode<PanArea>();
    pan->setContentSize(area->getContentSize());
    pan->m_tapped = std::move(tapped);
    pan->addChild(pan->m_picture = Node::create());
    pan->m_picture->setContentSize(picture);
    pan->m_picture->setScale(std::max(1.f, pan->fillingScale()));
    pan->setTouchEnabled(true);
    area->addChild(pan);
    return pan;
}

Vec2 PanArea::bounded(Vec2 position) const {
    const Vec2 least = Vec2(getContentSize()) - Vec2(m_picture->getContentSize()) * m_picture->getScale();
    return {std::min(0.f, std::max(position.x, least.x)), std::min(0.f, std::max(position.y, least.y))};
}

void PanArea::centreOn(Vec2 point) { m_picture->setPosition(positionFor(point)); }

float PanArea::fillingScale() const {
    const Size room = getContentSize(), picture = m_picture->getContentSize();
    return std::max(room.width / picture.width, room.height / picture.height);
}

void PanArea::fly(FiniteTimeAction* way, std::function<void()> then) {
    m_glides = true;
    m_picture->stopAllActions();
    m_picture->runAction(Sequence::create(way, CallAction::create([this, then] {
                                              m_glides = false;
                                              if (then) then();
                                          })));
}

void PanArea::glideTo(Vec2 point, std::function<void()> then) {
    fly(EaseSineOut::create(MoveTo::create(kFlightSeconds, positionFor(point))), std::move(then));
}

void PanArea::glideOver(Vec2 point, std::function<void()> then) {
    fly(EaseSineOut::create(MoveTo::create(0.5f, Vec2(getContentSize()) / 2 - point * m_picture->getScale())), std::move(then));
}

void PanArea::takeUpAt(Vec2 point) {
    m_picture->setPosition(Vec2(getContentSize()) / 2 - point * m_picture->getScale());
    glideTo(point);
}

Vec2 PanArea::closeUpPosition() const {
    const Vec2 middle = Vec2(getContentSize()) / 2;
    return middle + (m_picture->getPosition() - middle) * kCloseUp;
}

static FiniteTimeAction* flightTo(Vec2 position, float scale) {
    return Spawn::create(MoveTo::create(kFlightSeconds, position), ScaleTo::create(kFlightSeconds, scale));
}

void PanArea::zoomOut(std::function<void()> then) {
    FiniteTimeAction* back = flightTo(m_picture->getPosition(), m_picture->getScale());
    m_picture->setPosition(closeUpPosition());
    m_picture->setScale(m_picture->getScale() * kCloseUp);
    fly(back, std::move(then));
}

void PanArea::zoomIn(std::function<void()> then) { fly(flightTo(closeUpPosition(), m_picture->getScale() * kCloseUp), std::move(then)); }

// --- fingers

bool PanArea::onTouchBegan(Touch* touch, Event*) {
    if (m_glides || m_fingers.size() == 2 || !isTouchInside(this, touch)) return false;
    m_drags = !m_fingers.empty();  // two fingers are no tap
    m_fingers[touch->getID()] = touch->getLocation();
    return true;
}

void PanArea::onTouchMoved(Touch* touch, Event*) {
    constexpr float kSlop = 15;
    const Vec2 to = touch->getLocation();
    if (!(m_drags |= to.distance(touch->getStartLocation()) > kSlop) || m_glides) return;
    const Vec2 from = std::exchange(m_fingers[touch->getID()], to);
    if (m_fingers.size() == 1) return m_picture->setPosition(bounded(m_picture->getPosition() + to - from));
    for (auto [id, resting] : m_fingers)
        if (id != touch->getID() && m_mostZoom > 0) pinch(resting, from, to);
}

// What lies between the fingers stays between them.
void PanArea::pinch(Vec2 resting, Vec2 from, Vec2 to) {
    const Vec2 held = m_picture->convertToNodeSpace((resting + from) / 2);
    const float wanted = m_picture->getScale() * to.distance(resting) / std::max(1.f, from.distance(resting));
    m_picture->setScale(std::max(fillingScale(), std::clamp(wanted, m_leastZoom, m_mostZoom)));
    m_picture->setPosition(bounded(convertToNodeSpace((resting + to) / 2) - held * m_picture->getScale()));
}

void PanArea::onTouchEnded(Touch* touch, Event*) {
    m_fingers.erase(touch->getID());
    if (!m_drags) m_tapped(m_picture->convertTouchToNodeSpace(touch));
}
