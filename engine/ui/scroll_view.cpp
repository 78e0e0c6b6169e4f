#include "scroll_view.h"
#include "engine/base/clock.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"

static constexpr const char* kMoving = "moving";  // the timer; so short a key needs no memory
static constexpr float kDesignHeight = 1136;
static constexpr float kDragSlack = 10;      // a finger that moves less taps
static constexpr float kYieldDistance = 20;  // after which a button gives its touch to the list
static constexpr float kGlideSeconds = 0.3f;
static constexpr double kTrailSeconds = 0.1;                          // of the finger's way that makes the speed
static constexpr double kRestSeconds = 0.08;                          // a finger that rests so long throws nothing
static constexpr float kFriction = 0.998f, kFrictionOutside = 0.98f;  // what is left of the speed after a millisecond
static constexpr float kCappedStep = 10, kLeastSpeed = 20;
static constexpr float kBlindSpeed = 150;  // a finger may hit what it hasn't aimed at

float ScrollView::screenHeightRatio() { return Director::getInstance()->getWinSize().height / kDesignHeight; }

bool ScrollView::initWithViewSize(Size viewSize, Node* container) {
    if (!Layer::init()) return false;
    setAnchorPoint({});
    m_clip = ClipNode::create();
    Layer::addChild(m_clip, 0, -1);
    setContainer(container ? container : Node::create());
    setViewSize(viewSize);
    setSwallowsTouches(false);
    setTouchEnabled(true);
    return true;
}

void ScrollView::setContainer(Node* container) {
    if (!container || container == m_container) return;
    container->removeFromParentAndCleanup(false);
    m_clip->removeAllChildren();
    m_container = container;
    container->setAnchorPoint({});
    container->setPosition(0, 0);
    m_clip->addChild(container);
}

void ScrollView::setViewSize(Size size) {
    m_viewSize = size;
    Layer::setContentSize(size);
    m_clip->setContentSize(size);
}

void ScrollView::setContentSize(const Size& size) {
    if (m_container) m_container->setContentSize(size);
    else Layer::setContentSize(size);
}

const Size& ScrollView::getContentSize() const { return m_container ? m_container->getContentSize() : Layer::getContentSize(); }
Rect ScrollView::boundingBox() const { return getNodeToParentTransform().bounds({{}, m_viewSize}); }

void ScrollView::addChild(Node* child, int z, int tag) { m_container->addChild(child, z, tag); }
void ScrollView::removeChild(Node* child, bool cleanup) { m_container->removeChild(child, cleanup); }
void ScrollView::removeAllChildrenWithCleanup(bool cleanup) { m_container->removeAllChildrenWithCleanup(cleanup); }

void ScrollView::setClippingToBounds(bool clip) {
    m_clips = clip;
    m_clip->setClippingEnabled(clip);
}

// --- offset

Vec2 ScrollView::getContentOffset() const { return m_container->getPosition(); }
Vec2 ScrollView::maxContainerOffset() { return {}; }
Vec2 ScrollView::minContainerOffset() {
    Size size = m_container->getContentSize();
    return {m_viewSize.width - size.width * m_container->getScaleX(), m_viewSize.height - size.height * m_container->getScaleY()};
}

Vec2 ScrollView::clampedOffset(Vec2 offset) {
    Vec2 least = minContainerOffset(), most = maxContainerOffset();
    return {std::min(std::max(offset.x, least.x), most.x), std::max(std::min(offset.y, most.y), least.y)};
}

void ScrollView::place(Vec2 offset) {
    if (!m_bounceable) offset = clampedOffset(offset);
    m_container->setPosition(offset);
    scrolled();
}

void ScrollView::scrolled() {
    if (m_scrollDelegate) m_scrollDelegate->scrollViewDidScroll(this);
}

void ScrollView::setContentOffset(Vec2 offset, bool animated) {
    if (animated) return setContentOffsetInDuration(offset, kGlideSeconds);
    stopMoving();
    place(offset);
}

void ScrollView::setContentOffsetInDuration(Vec2 offset, float seconds) {
    stopMoving();
    m_glide = {getContentOffset(), m_bounceable ? offset : clampedOffset(offset), seconds};
    if (seconds > 0) schedule([this](float time) { move(time); }, kMoving);
    else place(offset);
}

void ScrollView::setBounceable(bool bounceable) {
    m_bounceable = bounceable;
    if (!bounceable) stopMoving();
}

void ScrollView::stopMoving() {
    m_speed = {};
    m_glide.length = 0;
    unschedule(kMoving);
}

void ScrollView::shiftGlide(float y) {
    m_glide.from.y += y;
    m_glide.to = clampedOffset(m_glide.to + Vec2(0, y));
}

void ScrollView::settle() {
    Vec2 end = clampedOffset(getContentOffset());
    if (m_bounceable && end != getContentOffset()) setContentOffsetInDuration(end, kGlideSeconds);
}

void ScrollView::move(float seconds) {
    if (m_glide.length <= 0) return coast(seconds);
    m_glide.time += seconds;
    float left = 1 - std::min(1.f, m_glide.time / m_glide.length);
    Vec2 offset = left > 0 ? m_glide.from.lerp(m_glide.to, 1 - left * left * left) : m_glide.to;
    if (left <= 0) stopMoving();
    place(offset);
}

void ScrollView::coast(float seconds) {
    Vec2 offset = getContentOffset(), end = clampedOffset(offset), step = m_speed * seconds;
    auto slow = [&](float& speed, float& step, bool outside) {
        if (outside && m_momentumCapped) step = std::clamp(step, -kCappedStep, kCappedStep);
        speed *= std::pow(outside ? kFrictionOutside : kFriction, seconds * 1000);
    };
    slow(m_speed.x, step.x, offset.x != end.x);
    slow(m_speed.y, step.y, offset.y != end.y);
    place(offset + step);
    bool stuck = !m_bounceable && getContentOffset() == offset;
    if (m_speed.length() > kLeastSpeed && !stuck) return;
    stopMoving();
    settle();
}

// --- touches

bool ScrollView::holdsTouch(Touch* touch) const { return Rect({}, m_viewSize).containsPoint(convertTouchToNodeSpace(touch)); }

Vec2 ScrollView::alongDirection(Vec2 distance) const {
    return {m_direction == vertical ? 0 : distance.x, m_direction == horizontal ? 0 : distance.y};
}

bool ScrollView::wantsDrag(Vec2 distance) const {
    return isTouchEnabled() && hasVisibleParents() && alongDirection(distance).length() > kYieldDistance;
}

bool ScrollView::isGliding() const { return m_speed.length() > kBlindSpeed; }

bool ScrollView::onTouchBegan(Touch* touch, Event*) {
    if (m_touches.size() > 2 || m_touchMoved || !holdsTouch(touch) || !hasVisibleParents()) return false;
    m_touches.emplace_back(touch);
    m_touchPoint = convertTouchToNodeSpace(touch);
    m_dragging = m_touches.size() == 1;
    if (m_touches.size() == 2) {
        m_touchPoint = convertTouchToNodeSpace(m_touches[0]).lerp(m_touchPoint, 0.5f);
    }
    m_caught = isGliding();
    stopMoving();
    m_trail = {{gameClock::now(), m_touchPoint}};
    return true;
}

void ScrollView::onTouchMoved(Touch* touch, Event*) {
    if (m_touches.size() != 1 || m_touches[0] != touch || !m_dragging) return;
    Vec2 point = convertTouchToNodeSpace(touch), distance = alongDirection(point - m_touchPoint);
    if (!m_touchMoved) {
        float length = distance.length();
        if (length < kDragSlack) return;
        m_touchMoved = true;
        // Begins where the finger is, without a jump.
        distance *= 1 - kDragSlack / length;
    }
    m_touchPoint = point;
    double now = gameClock::now();
    m_trail.push_back({now, point});
    while (m_trail.size() > 2 && m_trail[1].time <= now - kTrailSeconds) m_trail.erase(m_trail.begin());

    // Past an end the content follows at half the way.
    Vec2 offset = getContentOffset(), end = clampedOffset(offset + distance);
    if (offset.x + distance.x != end.x) distance.x /= 2;
    if (offset.y + distance.y != end.y) distance.y /= 2;
    place(offset + distance);
}

void ScrollView::onTouchEnded(Touch* touch, Event*) {
    if (std::erase(m_touches, touch) == 0) return;
    if (m_dragging) {
        double now = gameClock::now();
        if (m_touchMoved && now - m_trail.back().time < kRestSeconds) {
            double time = std::max(now - m_trail.front().time, 0.025);
            m_speed = alongDirection(m_trail.back().point - m_trail.front().point) / float(time);
        }
        Vec2 offset = getContentOffset();
        if (clampedOffset(offset) != offset || m_speed.length() <= kLeastSpeed) {
            m_speed = {};
            settle();
        } else {
            schedule([this](float time) { move(time); }, kMoving);
        }
    }
    m_dragging = false;
    if (m_touches.empty()) m_touchMoved = false;
}

void ScrollView::onTouchCancelled(Touch* touch, Event*) {
    std::erase(m_touches, touch);
    m_dragging = false;
    if (!m_touches.empty()) return;
    m_touchMoved = false;
    settle();
}

void ScrollView::onExit() {
    m_touches.clear();
    m_dragging = m_touchMoved = false;
    Layer::onExit();
}

bool yieldToList(Node* node, Touch* touch, bool isSwallowed) {
    const Vec2 distance = touch->getLocation() - touch->getStartLocation();
    for (Node* around = node->getParent(); around; around = around->getParent()) {
        auto* list = dynamic_cast<ScrollView*>(around);
        if (!list || !list->wantsDrag(distance)) continue;
        if (isSwallowed) EventDispatcher::getInstance().passOn(touch, node);
        return true;
    }
    return false;
}
