/*
 * Draws two kinds of bubble. The plain box measures its rich text, rebuilds its children around
 * its own origin and hangs itself into the tip level beside a given point. The speech bubble comes
 * either from a layout of fixed size or is put together in code and sized by its text, and
 * m_autoAdjusted tells the two apart afterwards. Its fades run on the arrow, the ground and the
 * text, while the change of texts runs on the bubble itself, so the two timers must have rounds of
 * equal length.
 */
#include "TipBubbles.h"
#include "Ext/CCMathUtils.h"
#include "Ext/GUI/levels.h"
#include "Ext/utils/textUtils.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/text/rich_label.h"

// --- the plain box

// The box's lower left corner: above the point rather than below, to its left rather than to its right.
static Vec2 cornerBeside(Vec2 point, Size box) {
    // Takes window coordinates. With a window 640 wide, a box of 200 x 100 and a point at (400,
    // 300) with room above, the corner is (200, 300).
    const Size window = Director::getInstance()->getWinSize();
    const bool above = window.height - point.y > box.height;
    const float y = above ? point.y : point.y - box.height;
    if (above || point.y > box.height) {
        if (point.x > box.width) return {point.x - box.width, y};
        if (window.width - point.x > box.width) return {point.x, y};
    }
    // Neither side has room, so the box goes 2 units from a window edge, the right one if the
    // point is in the right half. In a window 640 wide, a box of 400 at x = 350 starts at 640 -
    // 400 - 2 = 238. A box as wide as the window or wider starts at 2.
    return {box.width < window.width && point.x > window.width / 2 ? window.width - box.width - 2 : 2, y};
}

bool CCAutoTipsNode::show(const Vec2& point, Node* node) {
    // An empty content counts as success, though nothing is built or added.
    if (m_content.empty()) return true;
    const Size text = CCImage_richlabel::measureRichString(m_content.c_str(), "Helvetica", m_fontSize, 0);
    if (text.width <= 0 || text.height <= 0) return false;
    const Size box(text.width + m_leftRight.x + m_leftRight.y, text.height + m_topBottom.x + m_topBottom.y);

    // The node can be shown again with other content, so the former ground and label go first. A
    // text without size has returned before this and leaves them in place.
    removeAllChildren();
    auto* ground = LayerColor::create(m_backColor, box.width, box.height);
    // Ground and label are both centred on the node's origin. That is why half the box is added to
    // the corner when the node is placed below.
    ground->setPosition(Vec2(box) / -2);
    addChild(ground);
    auto* label =
        CCRichLabelTTF::create(m_content, "Helvetica", m_fontSize, {}, TextHAlignment::center, TextVAlignment::center, m_fontColor);
    label->setAnchorPoint({0.5f, 0.5f});
    addChild(label);

    Node* level = levelNode(kTipLevel);
    if (!level) return true;
    setPosition(level->convertToNodeSpace(cornerBeside(node ? node->convertToWorldSpace(point) : point, box)) + Vec2(box) / 2);
    // A node that already has a parent stays there and is just moved.
    if (!getParent()) level->addChild(this);
    return true;
}

void CCAutoTipsNode::onEnter() {
    Node::onEnter();
    // The flag is read on entering, so setIsAutoHide has to come before the node is added to a
    // running scene.
    if (m_autoHide) scheduleOnce([this](float) { removeFromParent(); }, 2, "CCAutoTipsNode_autoClose");
}

// --- the speech bubble

constexpr float kFade = 0.3f, kMargin = 45;

void AllianceIntroTip::bindLayout(const Layout& layout) { BIND_MEMBERS(m_bg, m_arrow, m_tip); }

bool AllianceIntroTip::init(bool arrowTurned, const Vec2& arrowPosition, const std::string& text) {
    if (!load("AllianceIntroTip")) return false;
    m_tip->setString(text);
    // The fades run on the arrow node, and its children are to fade with it.
    m_arrow->setCascadeOpacityEnabled(true);
    m_arrow->setRotation(arrowTurned ? 90 : -90);
    m_arrow->setPosition(arrowPosition);
    return true;
}

AllianceIntroTip* AllianceIntroTip::createAutoAdjust(int direction, const std::string& text, float width, float arrowOffset) {
    auto* tip = createNode<AllianceIntroTip>();
    // The direction is the index into the four sides of autoAjustLayout, so it has to stay within
    // 0 to 3; a 7 becomes 3.
    tip->m_direction = std::clamp<int>(direction, kTipAbove, kTipRight);
    // No border: it would drown the brown letters.
    tip->m_tip = CCLabelVQ::create(text, "Arial_Bold.fnt");
    tip->initAutoAdjust(width, arrowOffset);
    return tip;
}

void AllianceIntroTip::initAutoAdjust(float width, float arrowOffset) {
    auto* ground = CCLoadSprite::createScale9Sprite("feedback_head.png");
    ground->setInsets(30, 30, 30, 30);
    addChild(m_bg = ground);
    addChild(m_arrow = CCLoadSprite::createSprite("feedback_head1.png"), -1);  // its stem lies behind the bubble
    addChild(m_tip);
    m_tip->setName("m_tip");
    m_tip->setColor({108, 58, 25});
    m_tip->setAnchorPoint({0.5f, 0.5f});

    // Below 1 the text keeps its natural width. Otherwise it wraps 30 units short of the bubble: a
    // width of 200 leaves 170 for the text. This has to be settled before the size is read, since
    // wrapping changes the height.
    if (width < 1) m_tip->setAlignment(TextHAlignment::center);
    else m_tip->setDimensions(width - 30, 0);
    const Size text = m_tip->getContentSize();
    // With a given width the height is at least 60: a text 30 high asks for 50 and gets 60.
    m_bg->setContentSize(width < 1 ? Size(text.width + kMargin, text.height + kMargin) : Size(width, std::max(text.height + 20, 60.f)));
    // The offset runs up the edge for a bubble at the left or right, and along it for one above or
    // below. autoAjustLayout leaves this coordinate alone.
    m_arrow->setPosition(m_direction >= kTipLeft ? Vec2(0, arrowOffset) : Vec2(arrowOffset, 0));
    autoAjustLayout();
    m_autoAdjusted = true;
}

void AllianceIntroTip::autoAjustLayout() {
    const Size ground = m_bg->getContentSize(), arrow = m_arrow->getContentSize();
    // The distance from the node's origin to the middle of the bubble. An arrow 40 high and a
    // ground 100 high give 14 + 50 = 64, so the two overlap a little.
    const float over = arrow.height * 0.35f + ground.height / 2;
    const struct {
        float turn;
        Vec2 mirror, middle;
    } sides[] = {
        {0, {1, 1}, {0, over}},
        {180, {-1, 1}, {0, -over}},
        {90, {-1, -1}, {-(arrow.width * 0.3f + ground.width / 2), 0}},
        {-90, {1, -1}, {arrow.width * 0.3f + ground.width / 2, 0}},
    };
    // The rows stand in the order of AllianceIntroTip_Direction; a new direction needs its row at
    // the same place.
    const auto& side = sides[m_direction];
    m_arrow->setRotation(side.turn);
    m_arrow->setScaleX(side.mirror.x);
    m_arrow->setScaleY(side.mirror.y);
    m_bg->setPosition(side.middle);
    m_tip->setPosition(side.middle);
    if (m_direction >= kTipLeft) return setContentSize({arrow.width + ground.width, ground.height});
    m_arrow->setPositionY(m_direction == kTipAbove ? 6 : -6);
    setContentSize({ground.width, ground.height + arrow.height});
}

void AllianceIntroTip::setText(const std::string& text) {
    m_tip->setString(text);
    // A bubble from the layout keeps its ground. One that was sized by code gets a new ground
    // first, because autoAjustLayout reads that size.
    if (!m_autoAdjusted) return;
    m_bg->setContentSize({m_tip->getContentSize().width + kMargin, m_tip->getContentSize().height + kMargin});
    autoAjustLayout();
}

// In place of what they did before.
void AllianceIntroTip::runOnParts(const std::function<Action*()>& action) {
    // The function makes a new action for each part, since one action can't drive several nodes.
    // An empty function just stops the parts. The opacity is reset because the stopped action may
    // have left a part half faded.
    for (Node* part : std::initializer_list<Node*>{m_arrow, m_bg, m_tip}) {
        part->stopAllActions();
        if (!action) continue;
        part->setOpacity(255);
        part->runAction(action());
    }
}

void AllianceIntroTip::setAnimationAndPlay(int hiddenSeconds, int shownSeconds) {
    m_hiddenSeconds = hiddenSeconds;
    m_shownSeconds = shownSeconds;
    playAnimation();
}

void AllianceIntroTip::playAnimation() {
    runOnParts([this] {
        // One round for 3 seconds shown and 2 hidden lasts 3 + 0.3 + 2 + 0.3 = 5.6 seconds.
        return RepeatForever::create(Sequence::create(
            DelayTime::create(m_shownSeconds), FadeOut::create(kFade), DelayTime::create(m_hiddenSeconds), FadeIn::create(kFade)));
    });
}

void AllianceIntroTip::playAnimationOnetime(float seconds) {
    runOnParts([seconds] { return Sequence::create(DelayTime::create(seconds), FadeOut::create(kFade)); });
}

void AllianceIntroTip::setAutoChangeText(const std::vector<std::string>& keys, int hiddenSeconds, int shownSeconds) {
    constexpr int kChanging = 1;
    m_keys = keys;
    // The first text is set at once; the cycle below brings the later ones.
    changeText();
    setAnimationAndPlay(hiddenSeconds, shownSeconds);
    // The text changes this long after it has faded.
    const float unseen = std::min(1, hiddenSeconds);
    // The two delays add up to one round of playAnimation, which keeps the change in the unseen
    // time. With 3 shown and 2 hidden, the text changes after 4.3 seconds and 1.3 more end the
    // round at 5.6. With 0 hidden it changes just as the fade ends.
    Action* cycle = RepeatForever::create(Sequence::create(DelayTime::create(shownSeconds + kFade + unseen),
                                                           CallAction::create([this] { changeText(); }),
                                                           DelayTime::create(hiddenSeconds + kFade - unseen)));
    cycle->setTag(kChanging);
    // The new cycle isn't running yet, so this ends the one from an earlier call. Without it two
    // cycles would change the text.
    stopActionByTag(kChanging);
    runAction(cycle);
}

void AllianceIntroTip::changeText() {
    // The drawn number is divided down to an index: for three keys the range ends at 2999, which
    // gives 2, the last. The same key may come twice running.
    if (!m_keys.empty()) setText(lang(m_keys[CCMathUtils::getRandomInt(0, int(m_keys.size()) * 1000 - 1) / 1000]));
}

void AllianceIntroTip::onExit() {
    // Without keys changeText does nothing, so a bubble that enters again needs a new
    // setAutoChangeText to get changing texts.
    m_keys.clear();
    runOnParts(nullptr);
    Node::onExit();
}
