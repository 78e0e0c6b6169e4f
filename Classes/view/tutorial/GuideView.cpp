/*
 * Lays a black texture over the game, cuts a hole where the player shall touch, and swallows
 * touches beside it. Darkness is the opacity of the cover's sprite, while the hole is erased in
 * the texture, so either can change without the other. Arrow and speech hang in m_plots; finger,
 * tip and burning frame hang in m_marks. m_hole is what drawing and touch tests share, and a width
 * of 0 means that there is no hole. A speech ends with notice::plotOver, which clears everything
 * and asks the guide for its next step.
 */
#include "GuideView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"
#include "engine/scene/event.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/scene.h"
#include "records/core/notices.h"
#include "records/tutorial/notices.h"
#include "storyViews.h"

constexpr int kUsualDarkness = 150;

bool GuideView::init() {
    addChild(m_plots = Node::create());
    addChild(m_marks = Node::create());
    return true;
}

void GuideView::onEnter() {
    CCVQTouchNode::onEnter();
    setTouchEnabled(true);
    setKeyboardEnabled(true);
    m_observers.on(notice::plotOver, [this] { plotOver(); });
    m_observers.on({"clearArrow", "popup_view_close"}, [this] { removeArrow(); });  // scripts tell these
    // What was drawn has gone with the surface.
    m_observers.on(notice::gameInForeground, [this] {
        // Redrawing the texture is enough: the opacity sits on the sprite. An empty m_hole gives
        // plain black again.
        if (m_cover) drawHole(m_hole);
    });
}

void GuideView::onExit() {
    m_frames.stop();
    setKeyboardEnabled(false);
    setTouchEnabled(false);
    CCVQTouchNode::onExit();
}

void GuideView::onKeyPressed(KeyCode, Event* event) {
    if (isVisible()) event->stopPropagation();
}
void GuideView::onKeyReleased(KeyCode key, Event* event) {
    if (!isVisible()) return;
    event->stopPropagation();
    // The back key ends a lesson under the same terms as a touch beside the hole; without a cover,
    // or while all is held, it is just swallowed.
    if (key == KeyCode::back && m_cover && !m_holdsAll) leaveWhatFailed();
}

// --- the cover

RenderTexture* GuideView::cover() {
    // Made on first use and kept until removeModelLayer() drops it. Depth -1 puts it below m_plots
    // and m_marks, so speech and finger aren't darkened.
    if (!m_cover) {
        const Size size = window();
        m_cover = RenderTexture::create(int(size.width), int(size.height));
        m_cover->setPosition(Vec2(size) / 2);
        m_cover->setName("guide cover");
        m_cover->clear(0, 0, 0, 1);
    }
    if (!m_cover->getParent()) addChild(m_cover, -1);
    return m_cover;
}

void GuideView::setModelLayerOpacity(int opacity) {
    cover()->clear(0, 0, 0, 1);
    // Without a hole every place counts as beside it. The touch test also reads this empty hole to
    // let a new window have its touches.
    m_hole = {};
    m_cover->getSprite()->setOpacity(uint8_t(opacity));
}

void GuideView::drawHole(const Rect& hole) {
    // The black has to be filled in first, or the previous hole would stay open beside the new
    // one.
    cover()->clear(0, 0, 0, 1);
    auto* cut = LayerColor::create({255, 255, 255, 255}, hole.size.width, hole.size.height);
    cut->setPosition(hole.origin);
    cut->setBlendFunc(kBlendCut);
    m_cover->draw(cut);
}

void GuideView::addCover(const Rect& target, bool burns) {
    const std::string darkness = guide().of("gViewOp");
    // keepClear() wins over the step's own "gViewOp"; an empty one gives 150. The number has to
    // lie within 0 to 255, as the cast keeps no more than eight bits.
    addCover(target, burns, m_isClear ? 0 : darkness.empty() ? kUsualDarkness : uint8_t(toInt(darkness)));
}

void GuideView::keepClear() {
    m_isClear = true;
    // Unseen, but still there, so touches beside the hole are stopped as before. Covers added
    // later with an explicit opacity don't heed m_isClear.
    if (m_cover) m_cover->getSprite()->setOpacity(0);
}

void GuideView::addCover(const Rect& target, bool burns, int opacity) {
    // At least one point each way, since a width of 0 would read as "no hole": a target of 0 by 40
    // becomes 1 by 40.
    m_hole = {target.origin, {std::max(1.f, target.size.width), std::max(1.f, target.size.height)}};
    drawHole(m_hole);
    m_cover->getSprite()->setOpacity(uint8_t(opacity));
    // The old frame goes even if the new hole doesn't burn, so that no frame stays around a closed
    // hole.
    if (Node* before = m_marks->getChildByName("frame holder")) before->removeFromParent();
    m_burns = burns;
    if (!burns) return;
    Node *holder = Node::create(), *frame = Node::create();
    holder->setName("frame holder");
    frame->setName("frame");
    frame->setPosition(m_hole.origin);
    frame->setContentSize(m_hole.size);
    holder->addChild(frame);
    m_marks->addChild(holder);
    fireBorder(frame);
}

void GuideView::moveHole(const Rect& to) {
    // Finger and tip are to be set anew.
    m_marks->removeAllChildren();
    // Needs a cover to be there already, as its present opacity is carried over together with
    // m_burns. The frame went with the other marks and is built anew; the arrow, which hangs in
    // m_plots, stays where it was.
    addCover(to, m_burns, m_cover->getSprite()->getOpacity());
}

// Some nodes have no size of their own: then that of what hangs on them, in their parent's points.
static Rect sizeOf(const Node* node) {
    constexpr float kTooSmall = 8;
    Rect box = node->boundingBox();
    // Width alone decides. A node at (100, 50) without a size, whose child's box is 60 by 40 at
    // (10, 0), yields 60 by 40 at (110, 50). With no visible child its own tiny box comes back.
    if (box.size.width >= kTooSmall) return box;
    for (const Node* child : node->getChildren()) {
        if (!child->isVisible()) continue;
        const Rect part = sizeOf(child), shifted{node->getPosition() + part.origin, part.size};
        box = box.size.width < kTooSmall ? shifted : box.united(shifted);
    }
    return box;
}

Rect GuideView::boxOf(const Node* target) const {
    constexpr float kMargin = 2;
    const Rect box = sizeOf(target);
    const Node* parent = target->getParent();
    // Both corners go through world space, so a scale between the target's parent and this view is
    // counted in. The margin then takes 2 points off each side: 100 by 60 becomes 96 by 56. The
    // target must have a parent.
    const Vec2 corner = convertToNodeSpace(parent->convertToWorldSpace(box.origin)),
               far = convertToNodeSpace(parent->convertToWorldSpace(box.origin + Vec2(box.size)));
    return {corner + Vec2(kMargin, kMargin), {far.x - corner.x - 2 * kMargin, far.y - corner.y - 2 * kMargin}};
}

void GuideView::removeModelLayer() {
    if (m_cover) m_cover->removeFromParent();
    // With the cover gone, touches pass again unless hold() is on. Arrow, speech, finger and tip
    // are left alone here.
    m_cover = nullptr;
    m_hole = {};
    if (Node* frame = m_marks->getChildByName("frame holder")) frame->removeFromParent();
}

void GuideView::removeCover() {
    removeModelLayer();
    // Before the plots are emptied, so that m_arrow is null afterwards and setArrow() makes a new
    // one instead of playing one that hangs nowhere.
    removeArrow();
    m_plots->removeAllChildren();
    m_marks->removeAllChildren();
}

// --- touches

void GuideView::setClickTimes(int touches) {
    m_touches = 0;
    m_touchesToTap = touches;
}

bool GuideView::onTouchBegan(Touch* touch, Event*) {
    if (!isVisible()) return false;
    if (m_holdsAll) return true;
    // Nothing to guard, or a window has opened over a cover that has no hole: the touch goes on to
    // whatever lies below.
    if (!m_cover || (m_hole.size.width <= 0 && guide().hasNewWindow())) return false;
    if (m_hole.size.width > 0 && m_hole.containsPoint(convertToNodeSpace(touch->getLocation()))) {
        // Whether it is a tap or a drag shows later, so the touch itself is kept and asked in
        // leaveWhatFailed().
        m_tries.emplace_back(touch);
        return false;
    }
    if (m_passes || leaveWhatFailed()) return false;
    // Compared for equality, so the view taps once: with 3 set, the third touch beside the hole
    // does it and a fourth doesn't. The other finger number keeps the made-up touch apart from the
    // one under way.
    if (m_touchesToTap > 0 && ++m_touches == m_touchesToTap) tapHole(touch->getID() + 1);
    return true;
}

// What he shall do is refused, or costs more than he has: after two tries a tap elsewhere, or the back key, ends the lesson.
bool GuideView::leaveWhatFailed() {
    constexpr int kEnough = 2;
    const auto isTap = [](auto& touch) { return touch->isTap(); };  // who drags there means the map
    if (std::ranges::count_if(m_tries, isTap) < kEnough || GuideController::needGuide()) return false;
    // Put off, so that the lesson isn't ended in the middle of handling this touch or key.
    guide().after(0, [] { guide().setGuide(""); });
    return true;
}

void GuideView::tapHole(int finger) {
    // Worked out now and captured by value, so the tap lands where the hole is at this moment,
    // even if it moves before the action runs.
    const Vec2 middle = convertToWorldSpace({m_hole.getMidX(), m_hole.getMidY()});
    runAction(CallAction::create([finger, middle] {  // not from within another touch
        auto& events = EventDispatcher::getInstance();
        events.dispatchTouches(TouchPhase::began, {{finger, middle}});
        events.dispatchTouches(TouchPhase::ended, {{finger, middle}});
    }));
}

// --- what points

void GuideView::setArrow(const Rect& target, int direction) {
    if (!m_arrow) m_plots->addChild(m_arrow = ArrowAni::create());
    m_arrow->play(target.origin, int(target.size.width), int(target.size.height), direction);
    // Direction 0 hides the arrow but keeps it for the next call.
    m_arrow->setVisible(direction != 0);
}

void GuideView::removeArrow() {
    if (m_arrow) m_arrow->removeFromParent();
    m_arrow = nullptr;
}

void GuideView::addFinger(const Rect& target, const std::string& place) {
    Sprite* hand = CCLoadSprite::createSprite("UI_hand.png");
    hand->setName("finger");
    const Vec2 corner = target.origin;
    const Size size = target.size;
    // For a target of 200 by 100 at (0, 0), "2" puts the hand at (230, 150), "3" at (-30, 85) and
    // mirrored, anything else at (170, 85). The two moves cancel out, so the hand doesn't drift.
    if (place == "2") hand->setPosition(corner + Vec2(size.width + 30, size.height + 50));
    else if (place == "3") hand->setPosition(corner + Vec2(-0.15f * size.width, 0.85f * size.height));
    else hand->setPosition(corner + Vec2(0.85f * size.width, 0.85f * size.height));
    hand->setFlippedX(place == "3");
    hand->runAction(RepeatForever::create(Sequence::create(MoveBy::create(0.5f, {30, 50}), MoveBy::create(0.5f, {-30, -50}))));
    m_marks->addChild(hand);
}

void GuideView::addHandMove(const Rect& from, const Rect& to) {
    Sprite* hand = CCLoadSprite::createSprite("UI_hand.png");
    hand->setName("finger");
    hand->setOpacity(0);
    hand->setPosition(from.origin);
    // Fades in at the start, glides for a second, fades out, and returns unseen, so that the
    // player sees one direction.
    hand->runAction(RepeatForever::create(
        Sequence::create(FadeIn::create(0.5f), MoveTo::create(1, to.origin), FadeOut::create(0.5f), MoveTo::create(0.5f, from.origin))));
    m_marks->addChild(hand);
}

void GuideView::addTip(const Rect& target, const std::string& tipId) {
    if (CCCommonUtils::getPropById(tipId, "description").empty()) return logWarn("no tip {}", tipId);
    const std::string place = CCCommonUtils::getPropById(tipId, "location");
    auto* label = CCLabelVQ::create(lang(CCCommonUtils::getPropById(tipId, "description")), "", 22);
    constexpr float kWidth = 520;
    label->setDimensions(kWidth - 20, 0);
    label->setAlignment(TextHAlignment::center);
    const float least = CCCommonUtils::getPropById(tipId, "size") == "big" ? 120 : 49;
    const float height = std::max(least, label->getContentSize().height + 10);
    Node* tip = Node::create();
    tip->setName("guide tip");
    auto* plate = CCLoadSprite::createScale9Sprite("xmiaosu_bg.png");
    plate->setPreferredSize({kWidth, height});
    tip->addChild(plate);
    tip->addChild(label);
    float y = target.getMinY();
    if (place == "supertop") y = target.getMaxY() + height + 50;
    else if (place == "top") y = target.getMaxY() + height / 2;
    else if (place == "bottom") y = target.getMinY() - height / 2 - 10;
    // Centred in the window, whatever the target's x. The clamp keeps the plate on screen: at a
    // height of 60 in a window 1000 high, y stays within 30 to 970. The plate mustn't be higher
    // than the window.
    tip->setPosition(window().width / 2, std::clamp(y, height / 2, window().height - height / 2));
    m_marks->addChild(tip);
}

// --- a spotlight, which closes in on a point or opens

void GuideView::setFilmFocus(Vec2 point, float from, float to, Focus focus) {
    // Callers give the wide value first for both directions. With 3 and 1, "closes" runs from 3 to
    // 1, "opens" from 1 to 3, and "still" stays at 1.
    m_focus = {point, focus == Focus::closes ? from : to, focus == Focus::opens ? from : to, focus, gameClock::now()};
    m_frames.every(0.05f, [this] { drawFocus(); });
    drawFocus();
}

void GuideView::drawFocus() {
    const float progress = float(gameClock::now() - m_focus.start);
    if (progress > 1) {
        m_frames.stop();
        // An opened spotlight leaves an unseen cover that still stops touches. The other two leave
        // their last picture standing.
        if (m_focus.kind == Focus::opens) setModelLayerOpacity(0);
        return tellGuide("move_to_zombie");
    }
    // Black is filled in anew for each picture; otherwise the earlier, wider cuts would remain and
    // a closing light would not shrink.
    setModelLayerOpacity(255);
    Sprite* light = CCLoadSprite::createSprite("guide_spot.png");
    light->setPosition(m_focus.point);
    // Dividing by the picture's width makes factor 1 exactly 280 points wide. Halfway from 3 to 1
    // the factor is 2, so 560 points.
    light->setScale(280 / light->getContentSize().width * (m_focus.from + (m_focus.to - m_focus.from) * progress));
    light->setBlendFunc(kBlendCut);
    m_cover->draw(light);
}

// --- who speaks

void GuideView::doPlot(const std::string& plotId) {
    if (plotId.empty()) return;
    if (CCCommonUtils::getPropById(plotId, "content").empty()) {
        logWarn("nobody speaks in the plot {}", plotId);
        // No speech means no plotOver either, so the lesson is pushed on from here.
        return guide().nextAfter(0.1f);
    }
    Node* speech = makePlotView(plotId);
    if (!speech) return;
    speech->setPositionX((window().width - speech->getContentSize().width) / 2);
    m_plots->addChild(speech);
}

void GuideView::doPlot1(const std::string& textKey) {
    if (textKey.empty()) return;
    Node* caption = makeCaptionView(textKey);
    if (!caption) return;
    m_plots->addChild(caption);
    if (textKey == kFirstNight) setModelLayerOpacity(0);
    if (textKey == "3110113") caption->setPositionY(caption->getPositionY() + 350);
    if (textKey == "3110114") caption->setPositionY(caption->getPositionY() + 210);
}

Node* GuideView::getGuideNode() const { return m_plots->getChildrenCount() ? plotGuideNode(m_plots->getChildren().front()) : nullptr; }

void GuideView::plotOver() {
    // Clearing comes before next(), or it would take away what the next step has just put up.
    removeCover();
    popups().restUnderFinger();
    guide().next();
}
