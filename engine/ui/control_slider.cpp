#include "control_slider.h"

static constexpr float kTapSlack = 5;     // a touch that moves less is a tap
static constexpr float kThumbReach = 15;  // around the thumb

bool ControlSlider::init(Sprite* background, Sprite* progress, Sprite* thumb, Sprite* selectedThumb) {
    if (!background || !progress || !thumb || !Control::init()) return false;
    m_background = background;
    m_progress = progress;
    m_thumb = thumb;
    m_selectedThumb = selectedThumb;
    Size track = background->getContentSize();
    setContentSize({track.width, std::max(track.height, thumb->getContentSize().height)});
    float middle = getContentSize().height / 2;
    background->setPosition(track.width / 2, middle);
    progress->setAnchorPoint({0, 0.5f});
    progress->setPosition(0, middle);
    addChild(background);
    addChild(progress);
    for (Sprite* each : {thumb, selectedThumb}) {
        if (!each) continue;
        each->setPositionY(middle);
        addChild(each);
    }
    if (selectedThumb) selectedThumb->setVisible(false);
    needsLayout();
    return true;
}

void ControlSlider::setValue(float value) {
    value = std::max(std::min(value, m_maximumAllowed), m_minimumAllowed);
    m_value = std::max(std::min(value, m_maximum), m_minimum);
    needsLayout();
    if (m_telling) return;  // a target that corrects the value
    CCSafeObject<Control> self(this);
    m_telling = true;
    sendActionsForControlEvents(ControlEvent::valueChanged);
    m_telling = false;
}

void ControlSlider::setMinimumValue(float value) {
    m_minimum = m_minimumAllowed = value;
    m_maximum = std::max(m_maximum, value);
    m_maximumAllowed = std::max(m_maximumAllowed, value);
    setValue(m_value);
}

void ControlSlider::setMaximumValue(float value) {
    m_maximum = m_maximumAllowed = value;
    m_minimum = std::min(m_minimum, value);
    m_minimumAllowed = std::min(m_minimumAllowed, value);
    setValue(m_value);
}

void ControlSlider::needsLayout() {
    if (!m_thumb || !m_background || !m_progress) return;
    float track = m_background->getContentSize().width, x = percent() * (track - 2 * m_limitMove) + m_limitMove;
    m_thumb->setPositionX(x);
    if (m_selectedThumb) m_selectedThumb->setPosition(m_thumb->getPosition());
    float whole = m_progress->getContentSize().width;
    m_progress->setScaleX(whole > 0 ? x / whole : 0);
}

float ControlSlider::valueForLocation(Vec2 point) const {
    float track = m_background->getContentSize().width - 2 * m_limitMove;
    float part = track > 0 ? (point.x - m_limitMove) / track : 0;
    return std::max(std::min(m_minimum + part * (m_maximum - m_minimum), m_maximumAllowed), m_minimumAllowed);
}

bool ControlSlider::onThumb(Touch* touch) const {
    Rect thumb = m_thumb->boundingBox();
    return Rect(thumb.origin - Vec2(kThumbReach, kThumbReach), {thumb.size.width + 2 * kThumbReach, thumb.size.height + 2 * kThumbReach})
        .containsPoint(convertTouchToNodeSpace(touch));
}

bool ControlSlider::holdsTouch(Touch* touch) const { return Control::holdsTouch(touch) || onThumb(touch); }

void ControlSlider::setDragging(bool dragging) {
    m_dragging = dragging;
    if (!m_selectedThumb) return;
    m_selectedThumb->setVisible(dragging);
    m_thumb->setVisible(!dragging);
}

bool ControlSlider::onTouchBegan(Touch* touch, Event*) {
    if (!canBeTouched(touch)) return false;
    m_moved = false;
    setDragging(onThumb(touch));
    return true;
}

void ControlSlider::onTouchMoved(Touch* touch, Event*) {
    Vec2 distance = touch->getLocation() - touch->getStartLocation();
    m_moved |= std::abs(distance.x) > kTapSlack || std::abs(distance.y) > kTapSlack;
    if (m_dragging) setValue(valueForLocation(convertTouchToNodeSpace(touch)));
    else yieldToList(touch);
}

void ControlSlider::onTouchEnded(Touch* touch, Event*) {
    if (!m_moved) setValue(valueForLocation(convertToNodeSpace(touch->getStartLocation())));
    setDragging(false);
}

void ControlSlider::onTouchCancelled(Touch*, Event*) { setDragging(false); }

void ControlSlider::onExit() {
    setDragging(false);
    Control::onExit();
}
