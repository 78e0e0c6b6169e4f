/*
 * Turns touches and calls from the program into positions and scales of one target node, and lets
 * linked nodes follow in proportion. One finger starts a drag once it leaves the dead zone, two
 * start a pinch, and lifting them may hand over to scheduled steps that let the throw run out or
 * the scale bounce back. viewTouchMode says which of these is going on, and scrollVelocity and the
 * zoom centre pass from the touch handlers to the scheduled steps. The target, the scene size and
 * the world bound have to be set first, because the limits are worked out from them.
 */
#include "HFViewport.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "engine/base/clock.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"

static constexpr int kMoveTag = 10000;
static constexpr float kDeadZone = 15;                   // points on either axis; a finger that leaves them is dragging
static constexpr float kTremble = 0.8f;                  // points: a smaller move says nothing about speed
static constexpr double kResting = 0.0795;               // seconds after which a finger that lifts throws nothing
static constexpr float kInertia = 0.978f, kSlow = 0.5f;  // share of the speed that is left after a frame; points a frame
// A zoom step starts at 1/19 of the way and loses 5% each frame. All steps together could cover
// 20/19 of the way, so the goal is reached, after 59 frames. With 20 or more here it would only be
// approached.
static constexpr float kZoomFrames = 18.999996376f, kZoomShrink = 0.95f;

static Vec2 windowMiddle() { return {window().width / 2, window().height / 2}; }

bool HFViewport::init() {
    if (!Layer::init()) return false;
    scheduleUpdate();
    return true;
}

void HFViewport::onEnter() {
    Layer::onEnter();
    scheduleUpdate();
    setTouchMode(TouchMode::allAtOnce);
    setTouchEnabled(true);
}

void HFViewport::onExit() {
    setTouchEnabled(false);
    forgetFingers();
    Layer::onExit();
}

void HFViewport::addViewPortTarget(Node* node) {
    if (viewPortTarget) linkNodes.emplace_back(node);
    else viewPortTarget = node;
}

// --- where things are

Vec2 HFViewport::inTarget(Touch* touch) const { return viewPortTarget->convertToNodeSpace(touch->getLocation()); }

Vec2 HFViewport::toParent(const Vec2& windowPoint) const {
    Node* parent = viewPortTarget->getParent();
    return parent ? parent->convertToNodeSpace(windowPoint) : windowPoint;
}

bool HFViewport::isInDeadZone(Touch* touch) const {
    Vec2 way = touch->getLocation() - touchDownPoint;
    return std::abs(way.x) < kDeadZone && std::abs(way.y) < kDeadZone;
}

// Undoes position and scale only: with the target at (-100, -50) and scale 2, the point (200, 150)
// becomes (300, 200) / 2 = (150, 100).
Vec2 HFViewport::getTargetNodeCoordinateByViewCoordinate(const Vec2& point) const {
    if (!viewPortTarget) return point;
    Vec2 way = point - viewPortTarget->getPosition();
    return {way.x / viewPortTarget->getScaleX(), way.y / viewPortTarget->getScaleY()};
}

Vec2 HFViewport::getCurrentCenterGridPoint() const { return getTargetNodeCoordinateByViewCoordinate(windowMiddle()); }

// The larger ratio wins, so that neither axis leaves a gap: a window of 1000 x 600 on a world of
// 2000 x 1000 gives 0.5 and 0.6, hence 0.6. An axis without extent counts as 1.
float HFViewport::getMinZoom() const {
    if (!viewPortTarget) return 1;
    auto fill = [](float window, float world, float content) { return world == 0 || content == 0 ? 1 : window / world; };
    Size content = viewPortTarget->getContentSize();
    return std::max(fill(window().width, worldBound.size.width, content.width),
                    fill(window().height, worldBound.size.height, content.height));
}

// Works out the range of the target's position, from -positionLowNeg to positionHigh, at its
// present scale. With a world 2000 wide from 0, a window of 1000, scale 1 and no diamond, x runs
// from -1000 to 0; a diamond adds half a window at both ends, -1500 to 500. The anchor term makes
// up for the corner's shift when the node is scaled about its anchor.
void HFViewport::reInitWindowSize() {
    float s = viewPortTarget->getScale();
    curZoomScale = s;
    Vec2 off = viewPortTarget->getAnchorPointInPoints() * (1 - s), whole = window();
    Vec2 margin = isDiamondBound ? whole / 2 : Vec2();
    positionLowNeg = (Vec2(worldBound.size) + margin) * s - whole + off;
    positionHigh = (worldBound.origin + margin) * s - off;
}

// Changes the position in place and returns true in every case. The limits and curZoomScale are
// taken afresh from the target, so a new scale has to be set on it before this is called.
bool HFViewport::boundPos(Vec2& position) {
    if (!viewPortTarget) return true;
    reInitWindowSize();
    auto limited = [](float value, float low, float high) { return value > high ? high : std::max(value, low); };
    position = {limited(position.x, -positionLowNeg.x, positionHigh.x), limited(position.y, -positionLowNeg.y, positionHigh.y)};
    if (!isDiamondBound) return true;
    // Two across, one up, as the tiles are cut.
    Vec2 top{positionHigh.x - worldBound.size.width / 2 * curZoomScale, positionHigh.y};
    Vec2 low{top.x, positionHigh.y - worldBound.size.height * curZoomScale};
    bool upper = position.y > (top.y + low.y) / 2;
    Vec2 corner = upper ? top : low;
    int across = std::abs(int(corner.x - position.x)), up = std::abs(int(corner.y - position.y));
    // Only y gives way, so the target slides along the slanted edge. With 300 across and 100 up,
    // 300 > 200, and y is put 150 from the corner.
    if (across > 2 * up) position.y = upper ? corner.y - float(across >> 1) : corner.y + float(across >> 1);
    return true;
}

// --- moves by the program

void HFViewport::unscheduleAll() {
    if (viewPortTarget) viewPortTarget->stopActionByTag(kMoveTag);
    unschedule(&HFViewport::intervalMove);
    unschedule(&HFViewport::intervalZoom);
    unschedule(&HFViewport::zoomInOut);
    if (viewTouchMode == kTouchMoving || viewTouchMode == kTouchSettling || !autoZoomActive) viewTouchMode = kTouchIdle;
}

// What a finger drags and what lies under a pinch are remembered as they were.
void HFViewport::carryAlong(const Vec2& shift) {
    // The drag adds its whole way to this start, so the shift has to go in here or the next step
    // would undo it. In the target's own points a shift of 100 at scale 2 is 50.
    operationStartPostition += shift;
    if (viewPortTarget) NSZoomCenter -= shift / viewPortTarget->getScale();
}

void HFViewport::updatePosition(Vec2 position, bool animated, float duration, bool bound) {
    if (!viewPortTarget) return;
    unschedule(&HFViewport::intervalMove);
    viewPortTarget->stopAllActions();
    if (bound) boundPos(position);
    if (animated) viewPortTarget->runAction(MoveTo::create(duration, position));
    else viewPortTarget->setPosition(position);
    // An animated move hasn't gone anywhere yet; update() takes the linked nodes along frame by
    // frame.
    updateLinkNode();
}

void HFViewport::clampToScene(Vec2& position) const {
    Vec2 now = viewPortTarget->getPosition(), whole = window();
    // The lower limit keeps the far edge of the scene at the window's: a scene 2000 wide at scale
    // 1 in a window of 1000 stops at -1000. This goes by the scene size, whereas boundPos goes by
    // the world bound.
    position.x = std::max(position.x > 0 ? now.x : position.x, whole.x - sceneSize.width * viewPortTarget->getScaleX());
    position.y = std::max(position.y > 0 ? now.y : position.y, whole.y - sceneSize.height * viewPortTarget->getScaleY());
}

void HFViewport::moveTarget(const Vec2& position, FiniteTimeAction* move, std::function<void()> done) {
    unscheduleAll();
    viewTouchMode = kTouchMoving;
    if (move) {
        Action* whole = Sequence::create(move, CallAction::create([done = std::move(done)] {
                                             if (done) done();
                                         }));
        whole->setTag(kMoveTag);
        viewPortTarget->runAction(whole);
    } else {
        viewPortTarget->setPosition(position);
    }
    updateLinkNode();
}

void HFViewport::scrollTo(Vec2 position, std::function<void()> done, bool animated) {
    if (!viewPortTarget) return;
    clampToScene(position);
    moveTarget(position, animated ? EaseOut::create(MoveTo::create(0.4f, position), 3) : nullptr, std::move(done));
}

void HFViewport::scrollBy(const Vec2& delta, std::function<void()> done, float duration) {
    if (!viewPortTarget) return;
    // The delta moves the view, so the target goes the other way.
    Vec2 position = viewPortTarget->getPosition() - delta;
    clampToScene(position);
    moveTarget(position, duration < 0 ? nullptr : EaseOut::create(MoveTo::create(duration, position), 3), std::move(done));
}

void HFViewport::scrollToSmooth(Vec2 position, std::function<void()> done, float duration) {
    if (!viewPortTarget) return;
    clampToScene(position);
    moveTarget(position, MoveTo::create(duration, position), std::move(done));
}

void HFViewport::centOnPoint(const Vec2& point, bool animated) {
    if (viewPortTarget) updatePosition(windowMiddle() - point * viewPortTarget->getScale(), animated, 0.3f, true);
}

void HFViewport::alignWithTargetCenter() {
    if (!viewPortTarget) return;
    viewPortTarget->setScale(curZoomScale);
    viewPortTarget->setPosition(windowMiddle() - Vec2(sceneSize) * (curZoomScale / 2));
    if (touchDelegate) touchDelegate->onSetScale(curZoomScale);
}

void HFViewport::shakeViewport(float strength, float duration) {
    if (!viewPortTarget || strength <= 0) return;
    viewPortTarget->stopAllActions();
    viewPortTarget->runAction(CCShake::create(duration, strength));
}

// Shrinks by 0.2 at most: from scale 1 with a least zoom of 0.9 it goes to 0.9, with 0.6 to 0.8. A
// scale already below the least zoom stays as it is.
void HFViewport::changeSceneZoom() {
    if (!viewPortTarget) return;
    Vec2 position = viewPortTarget->getPosition();
    // No further than the map fills the window: the clouds come later.
    float scale = viewPortTarget->getScale(), small = std::max(scale - 0.2f, std::min(scale, getMinZoom()));
    WSZoomCenter = toParent(windowMiddle());
    NSZoomCenter = viewPortTarget->convertToNodeSpace(windowMiddle());
    // The end is found by really going there: the target is moved, scaled and bounded, its
    // position is noted, and then it is put back and both changes are animated together. The
    // delegate hears the final scale during this trial, before the animation starts.
    scrollTo(position * (small / scale), nullptr, false);
    applyZoom(small);
    Vec2 end = viewPortTarget->getPosition();
    boundPos(end);
    viewPortTarget->setPosition(position);
    viewPortTarget->setScale(scale);
    viewPortTarget->runAction(Spawn::create(MoveTo::create(0.2f, end), ScaleTo::create(0.2f, small)));
}

// --- fingers

// When their ends won't be heard: else the next finger would begin a pinch with one that has long gone.
void HFViewport::forgetFingers() {
    fingerMap.clear();
    isScrollBegan = isProcessingZoom = zoomEndPending = false;
}

void HFViewport::onTouchesBegan(const std::vector<Touch*>& touches, Event*) {
    if (!viewPortTarget) return;
    size_t most = isInNewGuide() ? 1 : 2;
    bool taken = false;
    for (Touch* touch : touches) {
        if (fingerMap.size() >= most && !fingerMap.contains(touch->getID())) continue;
        fingerMap[touch->getID()] = m_fingers[touch->getID()] = touch->getLocation();
        taken = true;
    }
    // A finger too many doesn't disturb the others.
    if (!taken) return;
    unscheduleAll();
    if (fingerMap.size() == 1) {
        touchMoved = atLeftLimit = atRightLimit = edgeHandled = isScrollBegan = m_pinched = false;
        viewTouchMode = kTouchDrag;
        touchDownPoint = touches.front()->getLocation();
        if (touchDelegate && canDrag()) {
            touchDelegate->onSingleTouchBegin(inTarget(touches.front()));
            touchDelegate->onSingleTouchBegin(touches.front());
        }
    } else if (fingerMap.size() == 2) {
        viewTouchMode = kTouchPinch;
        // Holds until a new first finger comes down, so the finger that is left after a pinch
        // neither taps nor throws. The mode stays at pinch too, which keeps it from dragging.
        m_pinched = true;
        // From where they are now: the first may have dragged.
        if (zoomEnabled) beginZoom(m_fingers[fingerMap.begin()->first], m_fingers[fingerMap.rbegin()->first]);
    }
}

void HFViewport::onTouchesMoved(const std::vector<Touch*>& touches, Event*) {
    if (!viewPortTarget || moveLocked || isInTutorial()) return;
    Touch* touch = nullptr;
    for (Touch* each : touches) {
        if (!fingerMap.contains(each->getID())) continue;
        m_fingers[each->getID()] = each->getLocation();
        touch = each;
    }
    if (!touch) return;
    // The two fingers of a pinch may report one after the other.
    if (viewTouchMode == kTouchPinch && fingerMap.size() == 2)
        return stepZoom(m_fingers[fingerMap.begin()->first], m_fingers[fingerMap.rbegin()->first]);
    if (fingerMap.size() != 1 || viewTouchMode != kTouchDrag || !canDrag() || (!touchMoved && isInDeadZone(touch))) return;

    float way = touch->getDelta().x;
    // beginScroll sets the two limits, so the first move of a drag can't reach the edge handlers.
    // Once one of them accepts, the rest of the gesture is swallowed.
    if (touchDelegate && !edgeHandled)
        edgeHandled = (atLeftLimit && way > 0 && touchDelegate->onLeftEdge()) || (atRightLimit && way < 0 && touchDelegate->onRightEdge());
    if (edgeHandled) return;
    bool stepped = stepScroll(touch);
    lastMoveTime = gameClock::now();
    Vec2 point = convertToNodeSpace(touch->getLocation()), step = point - lastTouchPoint;
    if (!stepped) lastTouchPoint = {};
    // lastTouchPoint stays put on such a move, so slow ones add up: two of 0.5 in the same
    // direction count as one of 1. The first move that counts gives no speed, since the point
    // before it belongs to an earlier gesture.
    if (step.length() < kTremble) return;
    scrollVelocity = touchMoved ? step : Vec2();
    lastTouchPoint = point;
    touchMoved = true;
}

void HFViewport::onTouchesEnded(const std::vector<Touch*>& touches, Event*) {
    if (!viewPortTarget || GlobalData::shared()->viewportScrollLocked || edgeHandled) return forgetFingers();
    Touch* touch = nullptr;
    for (Touch* each : touches)
        if (fingerMap.contains(each->getID())) touch = each;
    if (!touch) return;
    autoZoomActive = false;
    if (fingerMap.size() == 2) {
        for (Touch* each : touches) fingerMap.erase(each->getID());
        isScrollBegan = false;
        // With one finger still down the zoom isn't over: a second finger may come back and go on
        // pinching. endZoom then waits for the last one to lift.
        zoomEndPending = !fingerMap.empty();
        if (fingerMap.empty()) endZoom();
        return;
    }
    fingerMap.clear();
    if (zoomEndPending) {
        zoomEndPending = false;
        endZoom();
    }
    if (m_pinched) return;  // no tap, and nothing is thrown
    isScrollBegan = false;
    if (isInDeadZone(touch)) {
        if (touchDelegate) {
            touchDelegate->onSingleTouchEnd(inTarget(touch));
            touchDelegate->onSingleTouchEnd(touch);
        }
    } else if (viewTouchMode == kTouchDrag) {
        if (gameClock::now() - lastMoveTime > kResting) scrollVelocity = {};
        if (!forceStopScroll) endScroll(touch);
    }
}

// Neither a tap nor a throw. What a single finger has begun ends like a drag.
void HFViewport::onTouchesCancelled(const std::vector<Touch*>& touches, Event* event) {
    // Setting m_pinched makes onTouchesEnded return before its tap and throw. It is set only for a
    // single finger; after a pinch it is already true, and no end of a drag is reported.
    const bool wasSingle = viewPortTarget && fingerMap.size() == 1 && !std::exchange(m_pinched, true);
    onTouchesEnded(touches, event);
    isScrollBegan = false;
    if (wasSingle && fingerMap.empty() && touchDelegate) touchDelegate->onEndScroll(inTarget(touches.front()));
}

// --- drag

void HFViewport::beginScroll(Touch* touch) {
    isScrollBegan = true;
    // Counted from here and not from where the finger went down, so the target doesn't jump by the
    // width of the dead zone.
    scrollStartPoint = touch->getLocation();
    operationStartPostition = viewPortTarget->getPosition();
    reInitWindowSize();
    // Within 20 points counts as being at the end: with x running from -1000 to 0, -15 is at the
    // left and -985 at the right. If both hold, left wins.
    atLeftLimit = positionHigh.x <= operationStartPostition.x + 20;
    atRightLimit = !atLeftLimit && operationStartPostition.x <= 20 - positionLowNeg.x;
    if (touchDelegate) touchDelegate->onBeginScroll(inTarget(touch));
}

bool HFViewport::stepScroll(Touch* touch) {
    if (GlobalData::shared()->viewportScrollLocked) return false;
    if (!isScrollBegan) beginScroll(touch);
    Vec2 way = touch->getLocation() - scrollStartPoint;
    // The delegate comes before the position is worked out, so a carryAlong called from it already
    // counts in the start position below.
    if (touchDelegate) touchDelegate->onStepScroll(inTarget(touch), way / viewPortTarget->getScale());
    // The way is taken whole from the start of the drag, so a finger that has pulled past the
    // limit must come back as far before the target follows.
    Vec2 position = operationStartPostition + way;
    boundPos(position);
    viewPortTarget->setPosition(position);
    updateLinkNode();
    return true;
}

void HFViewport::endScroll(Touch* touch) {
    if (inertiaEnabled) {
        schedule(&HFViewport::intervalMove);
        viewTouchMode = kTouchMoving;
    }
    if (touchDelegate) touchDelegate->onEndScroll(inTarget(touch));
}

void HFViewport::applyPos(const Vec2& delta) {
    Vec2 position = viewPortTarget->getPosition() + delta;
    boundPos(position);
    viewPortTarget->setPosition(position);
    updateLinkNode();
    // A zoom that goes on keeps what is under its middle now.
    WSZoomCenter += delta;
    NSZoomCenter = getNodeSpaceFromParent(viewPortTarget, WSZoomCenter);
}

// Both axes have to be slow. A throw of 10 points a frame falls to 0.5 after 135 frames; an axis
// stopped at the limit isn't cut short, so autoMoveEnd still comes only then.
bool HFViewport::slowDown() {
    scrollVelocity *= kInertia;
    return std::abs(scrollVelocity.x) <= kSlow && std::abs(scrollVelocity.y) <= kSlow;
}

void HFViewport::intervalMove(float) {
    if (!viewPortTarget) return unscheduleAll();
    if (maxInertiaSpeedX > 0) scrollVelocity.x = std::clamp(scrollVelocity.x, -float(maxInertiaSpeedX), float(maxInertiaSpeedX));
    if (maxInertiaSpeedY > 0) scrollVelocity.y = std::clamp(scrollVelocity.y, -float(maxInertiaSpeedY), float(maxInertiaSpeedY));
    applyPos(scrollVelocity);
    if (!slowDown()) return;
    unschedule(&HFViewport::intervalMove);
    viewTouchMode = kTouchIdle;
    if (touchDelegate) touchDelegate->autoMoveEnd();
}

// --- pinch

void HFViewport::beginZoom(const Vec2& a, const Vec2& b) {
    // At least 1, because stepZoom divides by it.
    zoomFingersDistance = std::max(a.distance(b), 1.f);
    Vec2 middle = canDrag() ? (a + b) / 2 : windowMiddle();
    WSZoomCenter = toParent(middle);
    NSZoomCenter = viewPortTarget->convertToNodeSpace(middle);
    zoomOldScale = viewPortTarget->getScale();
    operationStartPostition = viewPortTarget->getPosition();
    if (touchDelegate) touchDelegate->onBeginZoom(a, b);
}

void HFViewport::stepZoom(const Vec2& a, const Vec2& b) {
    if (!zoomEnabled) return;
    isProcessingZoom = true;
    // The scale follows the ratio of the distances: fingers 200 apart at scale 0.5 that spread to
    // 300 give 0.75. An upper limit below the lower one gives way to it.
    applyZoom(std::min(std::max(a.distance(b) / zoomFingersDistance * zoomOldScale, zoomLimitationMin),
                       std::max(zoomLimitationMax, zoomLimitationMin)));
    if (touchDelegate) touchDelegate->onStepZoom(a, b);
}

void HFViewport::applyZoom(float scale) {
    if (!zoomEnabled || !viewPortTarget) return;
    viewPortTarget->setScale(scale);
    // Brings the zoom centre back to where it was in the parent. With anchor and position 0 and
    // the centre at 300, going from scale 1 to 2 would put it at 600, so the position becomes
    // -300. The scale must be set first, and the centres must be current, as beginZoom leaves
    // them.
    Vec2 position = viewPortTarget->getPosition() + WSZoomCenter - getParentNodeSpace(viewPortTarget, NSZoomCenter);
    boundPos(position);
    viewPortTarget->setPosition(position);
    curZoomScale = scale;
    if (touchDelegate) touchDelegate->onSetScale(scale);
    updateLinkNode();
}

void HFViewport::endZoom() {
    isProcessingZoom = false;
    float scale = viewPortTarget->getScale(), rest = scale;
    // With limits of 0.5 and 2 the scale rests between 0.6 and 1.6, so 1.8 goes back to 1.6 and
    // 0.5 up to 0.6. Without an upper limit there is no bounce.
    if (zoomBounceEnabled && zoomLimitationMax > 0) rest = scale >= highRest() ? highRest() : std::max(scale, lowRest());
    if (rest != scale) {
        bounceZoomStep = std::abs(scale - rest) / kZoomFrames;
        scrollVelocity = {};
        viewTouchMode = kTouchSettling;
        schedule(&HFViewport::intervalZoom);
    }
    if (touchDelegate) touchDelegate->onEndZoom(rest);
}

void HFViewport::intervalZoom(float) {
    if (!zoomEnabled || !viewPortTarget) return;
    applyPos(scrollVelocity);
    bool still = slowDown();
    float scale = viewPortTarget->getScale(), next = scale;
    // Comparing for equality works because the last step is cut off exactly at the resting scale.
    if ((scale == lowRest() || scale == highRest()) && still) {
        unschedule(&HFViewport::intervalZoom);
        viewTouchMode = kTouchIdle;
        return;
    }
    if (scale > highRest()) next = std::max(scale - bounceZoomStep, highRest());
    else if (scale <= lowRest()) next = std::min(scale + bounceZoomStep, lowRest());
    if (next == scale) return;
    applyZoom(next);
    bounceZoomStep *= kZoomShrink;
}

void HFViewport::doAutoZoom(const Vec2& point) {
    if (!viewPortTarget) return;
    autoZoomActive = true;
    viewTouchMode = kTouchSettling;
    // Two made-up fingers, so that the point becomes the zoom centre, or the window's middle if
    // dragging is off.
    beginZoom(point - Vec2(50, 0), point + Vec2(50, 0));
    autoZoomStep = std::abs(viewPortTarget->getScale() - 1) / kZoomFrames;
    // From -1000 the first step is about 24.4 points. As each step keeps 0.978 of the one before,
    // all together could cover about 1.11 times the way; boundPos holds the target at its limit.
    autoZoomVelocity = canDrag() ? viewPortTarget->getPosition() / -40.909061f : Vec2();
    schedule(&HFViewport::zoomInOut);
}

void HFViewport::zoomInOut(float) {
    if (!viewPortTarget) return unscheduleAll();
    float scale = viewPortTarget->getScale();
    if (scale != 1) {
        applyZoom(scale < 1 ? std::min(scale + autoZoomStep, 1.f) : std::max(scale - autoZoomStep, 1.f));
        autoZoomStep *= kZoomShrink;
    }
    // Zoom and drag end separately; the mode goes back to idle only when both are done.
    if (std::abs(autoZoomVelocity.x) > kSlow || std::abs(autoZoomVelocity.y) > kSlow) {
        applyPos(autoZoomVelocity);
        autoZoomVelocity *= kInertia;
    } else if (viewPortTarget->getScale() == 1) {
        unschedule(&HFViewport::zoomInOut);
        viewTouchMode = kTouchIdle;
        autoZoomActive = false;
    }
}

// --- layers that follow

// From a node's position to its lower left corner.
static Vec2 cornerOffset(Node* node) {
    // With the anchor ignored, the position is the corner at scale 1 and scaling about the anchor
    // moves it: an anchor at 100 and scale 0.5 give +50. Otherwise the position is the anchor
    // itself, and the corner lies at -50.
    return node->getAnchorPointInPoints() * (node->isIgnoreAnchorPointForPosition() ? 1 - node->getScale() : -node->getScale());
}

void HFViewport::updateLinkNode() {
    if (!viewPortTarget || (viewPortTarget->getScale() == cachedScale && viewPortTarget->getPosition() == cachedPosition)) return;
    cachedScale = viewPortTarget->getScale();
    cachedPosition = viewPortTarget->getPosition();
    Vec2 corner = cachedPosition + cornerOffset(viewPortTarget), whole = window();
    Vec2 room = Vec2(sceneSize) * cachedScale - whole;
    // The share of its range that the target has covered: a scene 2000 wide in a window of 1000
    // with its corner at -500 gives 0.5. A layer 1500 wide then has its corner at -250, so both
    // reach their ends together. An axis without room gets 0 instead of a division by zero.
    Vec2 ratio{room.x == 0 ? 0 : -corner.x / room.x, room.y == 0 ? 0 : -corner.y / room.y};
    for (auto& node : linkNodes) {
        node->setScale(cachedScale);
        Vec2 far = Vec2(node->getContentSize()) * cachedScale - whole;
        node->setPosition(Vec2(-far.x * ratio.x, -far.y * ratio.y) - cornerOffset(node));
        linkWindowRects[node] = {-node->getPosition(), window()};
    }
}

Rect HFViewport::getWindowRect(Node* node) const {
    // A node that isn't linked, or hasn't been placed yet, gets an empty rectangle.
    auto found = linkWindowRects.find(node);
    return found == linkWindowRects.end() ? Rect() : found->second;
}
