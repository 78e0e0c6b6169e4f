/*
 * Builds and changes pieces of the scene: hints, button looks, sprite sizes and colours, frame
 * animations, item pictures and touch areas, along with some geometry for them. Most functions
 * work directly on the nodes they are given and hang new ones under the parent that the caller
 * passes. fitInto does the scaling for the size functions, frameAnimation prepares the sprite for
 * the three effects, and eachBelow walks the tree for the colouring ones. ButtonNode passes its
 * touches to whichever callbacks its owner has set.
 */
#include "uiUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "configUtils.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/ui/control_button.h"
#include "formatUtils.h"
#include "itemUtils.h"
#include "textUtils.h"
#include "utilHooks.h"
#include <cmath>

using namespace CCCommonUtils;

// --- toasts

void CCCommonUtils::flySystemUpdateHint(double time, bool flag, const std::string& text, int type, const std::string& icon) {
    utilHooks().systemBanner(time, flag, text, type, icon);
}
// Shows a dialog and not a floating text; the colour and the number are ignored, and during the
// tutorial nothing appears.
void CCCommonUtils::flyText(const std::string& text, const Color3B&, float) {
    if (!isInTutorial()) YesNoDialog::showYesDialog(text);
}

static void floatText(const std::string& text, Node* parent, const Vec2& position, const Color3B& color, FloatingTypeEnum kind,
                      int fontSize, const std::string& background) {
    // Without a parent there is nowhere to float, so the text goes to the dialog, and position,
    // kind, size and background are lost.
    if (!parent) return flyText(text, color);
    auto* node = CCFloatingText::create(text, fontSize);
    if (!background.empty()) node->setBG(background);
    node->setFloatingType(kind);
    node->setColor(color);
    node->setPosition(position);
    // The text is fully set up and hangs in the tree before its animation starts.
    parent->addChild(node);
    node->startAnimation();
}
void CCCommonUtils::flyTextOnParent(const std::string& text, Node* parent, const Vec2& position, const Color3B& color,
                                    const std::string& background) {
    floatText(text, parent, position, color, kFloatPlain, 32, background);
}
void CCCommonUtils::flyUiResText(const std::string& text, Node* parent, const Vec2& position, const Color3B& color, FloatingTypeEnum kind,
                                 int fontSize) {
    floatText(text, parent, position, color, kind, fontSize, "");
}

// --- buttons

void CCCommonUtils::setButtonTitle(ControlButton* button, const char* title) {
    // Each state has a title of its own, so all are set, or the old text would come back when the
    // button is pressed or disabled. A null title clears them.
    for (ControlState state : kControlStates)
        if (button) button->setTitleForState(title ? title : "", state);
}
void CCCommonUtils::setButtonTitleColor(ControlButton* button, const Color3B& color) {
    for (ControlState state : kControlStates)
        if (button) button->setTitleColorForState(color, state);
}
void CCCommonUtils::setButtonSprite(ControlButton* button, const char* frameName) {
    // Each state gets a newly made sprite, as one node can't be shared between several places in
    // the tree. Without a frame name the button keeps its look.
    for (ControlState state : kControlStates)
        if (button && frameName) button->setBackgroundSpriteForState(CCLoadSprite::createScale9Sprite(frameName), state);
}

// --- sprites and trees

void CCCommonUtils::fitInto(Node* node, float side) {
    // The content size leaves out the node's scale, and the new scale replaces the old one, so
    // repeated calls give the same result. A 200 x 100 node fitted into 80 gets min(0.4, 0.8) =
    // 0.4 and shows as 80 x 40; a smaller one is enlarged. An empty size would mean dividing by
    // zero, so the scale is left alone.
    const Size size = node->getContentSize();
    if (size.width > 0 && size.height > 0) node->setScale(std::min(side / size.width, side / size.height));
}
// Without `force` this only shrinks: a sprite whose sides are within the size keeps the scale it
// has. The sprite is handed back, null included, so that the call can be wrapped around its
// creation.
Sprite* CCCommonUtils::setSpriteMaxSize(Sprite* sprite, int size, bool force) {
    if (sprite && (force || std::max(sprite->getContentSize().width, sprite->getContentSize().height) > size)) fitInto(sprite, size);
    return sprite;
}
void CCCommonUtils::setSpriteScaleSize(Sprite* sprite, int size, bool apply) {
    if (sprite && apply) fitInto(sprite, size);
}

void CCCommonUtils::setSpriteGray(Sprite* sprite, bool gray) {
    if (sprite) sprite->setGray(gray);
}
template <class Visit> static void eachBelow(Node* node, const Visit& visit) {
    if (!node) return;
    // The node itself isn't visited, only what hangs below it, each child before its own children.
    for (auto& child : node->getChildren()) {
        visit(child.get());
        eachBelow(child, visit);
    }
}
void CCCommonUtils::setAllSpriteGray(Node* node, bool gray) {
    // The cast gives null for nodes that aren't sprites, and setSpriteGray passes over null.
    eachBelow(node, [&](Node* child) { setSpriteGray(dynamic_cast<Sprite*>(child), gray); });
}
void CCCommonUtils::setAllColor(Node* node, const Color3B& color) {
    eachBelow(node, [&](Node* child) {
        if (dynamic_cast<Sprite*>(child) || dynamic_cast<Label*>(child)) child->setColor(color);
    });
}
void CCCommonUtils::getRGBAProtocols(Node* node, std::vector<Node*>& children) {
    // Takes direct children only and appends them to what the list already holds.
    for (auto& child : node->getChildren()) children.push_back(child);
}
bool CCCommonUtils::isTotalVisible(Node* node) { return !node->getParent() || node->getParent()->hasVisibleParents(); }

Size CCCommonUtils::getTextDimension(const char* text, int width) {
    auto* label = CCLabelVQ::create(text ? text : "", 20);
    // Height 0 sets no limit, so the text wraps at the width and the label grows to the height it
    // needs, at font size 20.
    label->setDimensions(float(width), 0);
    return label->getContentSize();
}

void CCCommonUtils::makeBg(Node* parent, const Size& size, const Vec2& position, int) {
    Node* wall = Node::create();
    // Tiles are stacked upwards until the height is covered, and the last may stick out: tiles 100
    // high stand at 0, 100 and 200 for a height of 250.
    for (float y = 0, step = 1; y < size.height; y += step) {
        Sprite* tile = CCLoadSprite::createSprite("technology_09.png");
        // At least 1, or a picture without height would keep the loop from ending.
        step = std::max(1.f, tile->getContentSize().height);
        tile->setAnchorPoint({0, 0});
        tile->setPosition(0, y);
        wall->addChild(tile);
        // Sideways the tile isn't repeated; the whole wall is stretched to the width.
        wall->setScaleX(size.width / std::max(1.f, tile->getContentSize().width));
    }
    wall->setPosition(position);
    parent->addChild(wall);
}

// --- effects

static Animate* frameAnimation(Sprite* sprite, const std::string& pattern, int count, float frameDelay, int first) {
    Animation* animation = Animation::create();
    animation->setDelayPerUnit(frameDelay);
    for (int i = 1; i <= count; ++i) {
        // The pictures are numbered from 1, while `first` below counts from 0, so 0 stands for
        // picture 1.
        SpriteFrame* frame = CCLoadSprite::loadResource(format(pattern.c_str(), i));
        frame->getTexture()->setAntiAlias(true);
        animation->addSpriteFrame(frame);
    }
    sprite->setAnchorPoint({0, 0});
    sprite->setScale(1);
    // This ends whatever the sprite is running, so the callers may start their new action only
    // after this function has returned.
    sprite->stopAllActions();
    // With `first` out of range, -1 for example, the sprite keeps its present picture until the
    // animation runs.
    if (first >= 0 && first < count) sprite->setSpriteFrame(animation->frames[first]);
    return Animate::create(animation);
}
void CCCommonUtils::makeEffectSpr(Sprite* sprite, const std::string& pattern, int count, float frameDelay, int first) {
    sprite->runAction(RepeatForever::create(frameAnimation(sprite, pattern, count, frameDelay, first)));
}
void CCCommonUtils::makeInternalEffectSpr(Sprite* sprite, const std::string& pattern, int count, float frameDelay, int first, float pause) {
    Animate* frames = frameAnimation(sprite, pattern, count, frameDelay, first);
    // The pause is part of the repeated sequence, so it comes before every round, the first
    // included.
    sprite->runAction(RepeatForever::create(Sequence::create(DelayTime::create(pause), frames)));
}
void CCCommonUtils::makeOnceEffectSpr(Sprite* sprite, const std::string& pattern, int count, float startDelay, float frameDelay,
                                      bool removeAfter) {
    // The first picture is put on at once, so it already shows during the start delay.
    std::vector<FiniteTimeAction*> steps{DelayTime::create(startDelay), frameAnimation(sprite, pattern, count, frameDelay, 0)};
    if (removeAfter) steps.push_back(RemoveSelf::create());
    sprite->runAction(Sequence::create(steps));
}

void CCCommonUtils::buildingBubbleAni(Node* node, int tag, int pause) {
    node->stopAllActions();
    // The turns below are relative, so a swing that was cut off halfway would otherwise leave the
    // node tilted for good.
    node->setRotation(0);
    std::vector<FiniteTimeAction*> steps;
    // The turns add up to 0: the node passes 15, -15, 7 and -7 degrees and ends upright, so
    // repeating doesn't make it drift. If you change one, keep the sum.
    for (float degrees : {15, -30, 22, -14, 7}) steps.push_back(RotateBy::create(0.1f, degrees));
    steps.push_back(DelayTime::create(float(pause)));
    Action* swing = node->runAction(RepeatForever::create(Sequence::create(steps)));
    // With a tag the caller can find this swing among the node's actions later; 0 or less leaves
    // it without one.
    if (tag > 0) swing->setTag(tag);
}

ControlButton* CCCommonUtils::addEffectPop(Node* parent, const std::string& picture) {
    if (!parent) return nullptr;
    auto* button = ControlButton::create(CCLoadSprite::createScale9Sprite("make_army.png"));
    button->setPreferredSize({108, 126});
    button->setAnchorPoint({0.5f, 0});
    button->setTag(1988);
    parent->addChild(button);
    Sprite* icon = setSpriteMaxSize(CCLoadSprite::createSprite(picture), 80, true);
    icon->setAnchorPoint(kAnchorMiddle);
    // The picture is the button's sibling, not its child, so it is placed from the button's
    // position; added later, it is drawn on top. The button stands on its lower edge and is 126
    // high, which puts 70 a little above its middle.
    icon->setPosition(button->getPosition() + Vec2(0, 70));
    parent->addChild(icon);
    // The parent swings, and so button and picture move as one.
    buildingBubbleAni(parent, 0, 5);
    parent->setVisible(true);
    return button;
}

void CCCommonUtils::showLignt(Node* node, bool show, std::vector<int>&) { fireBorder(node, show); }

FilterSprite* CCCommonUtils::addFilterSprite(const std::string& frameName, const Color3B& color, float brightness, float contrast,
                                             float saturation) {
    auto* sprite = FilterSprite::createWithSpriteFrameName(frameName);
    if (sprite) sprite->setParam(color, brightness, contrast, saturation);
    return sprite;
}

Color3B CCCommonUtils::covertHSBToRGB(int hue, float saturation, float brightness) {
    if (hue < 0) return {0, 0, 0};
    // f tells how far the hue lies within its sector of 60 degrees. Hue 90 with saturation and
    // brightness 1 gives f = 0.5, p = 0 and q = 0.5; sector 1 is {q, b, p}, which makes (127, 255,
    // 0).
    float f = hue % 60 / 60.f, b = brightness;
    float p = b * (1 - saturation), q = b * (1 - f * saturation), t = b * (1 - (1 - f) * saturation);
    const float sectors[6][3] = {{b, t, p}, {q, b, p}, {p, b, t}, {p, q, b}, {t, p, b}, {b, p, q}};
    // Hues from 360 on wrap around. Saturation and brightness must lie between 0 and 1, or the
    // product doesn't fit into a byte.
    auto channel = [&](int i) { return uint8_t(int(std::floor(sectors[hue / 60 % 6][i] * 255))); };
    return {channel(0), channel(1), channel(2)};
}

// --- items

bool CCCommonUtils::addItemImage(int itemId, int size, Node* parent) {
    if (itemId < 1 || !parent) return false;
    std::string id = std::to_string(itemId);
    std::pair<Sprite*, int> pictures[] = {{CCLoadSprite::createSprite(getToolBgByColor(toInt(getPropById(id, "color")))), 10},
                                          {CCLoadSprite::createSprite(getIcon(id), true), 20}};
    for (auto& [picture, z] : pictures) {
        // A size of 0 or less leaves both pictures at their own size.
        if (size > 0) setSpriteMaxSize(picture, size, true);
        parent->addChild(picture, z);
    }
    return true;
}

// "10K" on a plate, over the picture of what holds an amount.
static void addAmountBadge(Node* parent, const Size& size, const ItemFacts& item, Vec2 place) {
    auto* plate = CCLoadSprite::createScale9Sprite("BG_quatnity.png");
    plate->setColor(getItemColor(item.color));
    plate->setOpacity(200);
    plate->setPreferredSize({size.width, size.height * 0.3f});
    plate->setAnchorPoint(kAnchorMiddle);
    plate->setPosition(place);
    // 101 and 102 put plate and label above the pictures of createGoodsIcon, which go up to 100.
    parent->addChild(plate, 101);
    Label* label = Label::createWithBMFont("pve_fnt_boss.fnt", CC_ITOA_K(toLong(item.para)));
    Size text = label->getContentSize();
    // The text fills the plate without leaving it: on a size of 100 x 100 the plate is 30 high,
    // and a text of 150 x 40 gets min(0.75, 0.67) = 0.67.
    if (text.width > 0 && text.height > 0) label->setScale(std::min(size.height * 0.3f / text.height, size.width / text.width));
    label->setAnchorPoint(kAnchorMiddle);
    label->setPosition(place);
    parent->addChild(label, 102);
}

void CCCommonUtils::createGoodsIcon(int itemId, Node* parent, const Size& size, CCLabelVQ* name, CCLabelVQ* description, CCLabelVQ* count) {
    std::optional<ItemFacts> item = utilHooks().item(itemId);
    // The labels are set even when the item is unknown, so that they don't go on showing an
    // earlier one.
    if (name) name->setString(item ? item->name : "");
    if (description) description->setString(item ? lang(item->descriptionKey) : "");
    if (count) count->setString(item ? CC_CMDITOA(item->count) : "");
    Sprite* icon = item && parent ? CCLoadSprite::createSprite(getIcon(std::to_string(itemId)), true) : nullptr;
    if (!icon) return;

    int side = int(size.width) - 5;
    bool isPart = item->type == 7 || item->type == 9;  // their colours count from 1
    Sprite* back = CCLoadSprite::createSprite(getToolBgByColor(item->color - isPart));
    // In a parent without a size there is no middle to aim at, so the pictures stay at its origin.
    bool hasRoom = parent->getContentSize().width > 0 && parent->getContentSize().height > 0;
    // For a width of 100 the side is 95, the back is centred on 50 and the icon on 47.5. The width
    // alone decides both directions, so the size should be square.
    for (auto& [picture, z, middle] : {std::tuple(back, 99, size.width / 2), std::tuple(icon, 100, side / 2.f)}) {
        setSpriteMaxSize(picture, side, true);
        picture->setAnchorPoint(kAnchorMiddle);
        if (hasRoom) picture->setPosition(middle, middle);
        parent->addChild(picture, z);
    }
    bool holdsAmount = (item->type == 3 || item->type == 6) && !item->para.empty();
    // The badge sits above the middle: a size of 100 x 100 gives 20, hence (50, 70), or (0, 20) in
    // a parent without a size.
    float badge = size.height * 0.15f + 5;
    if (holdsAmount) addAmountBadge(parent, size, *item, hasRoom ? Vec2(size.width / 2, size.width / 2 + badge) : Vec2(0, badge));
}

// --- geometry

std::vector<Vec2> CCCommonUtils::getCrossPoints(const std::vector<Vec2>& segments, const Vec2& p, const Vec2& q) {
    std::vector<Vec2> points;
    // Points are read in pairs, each a segment of its own and not a connected line; an odd one at
    // the end is ignored.
    for (size_t i = 0; i + 1 < segments.size(); i += 2) {
        Vec2 a = segments[i], b = segments[i + 1];
        // l and m tell on which side of the line a-b the points p and q lie, and t does the same
        // for a against p-q; t + l - m is that value for b.
        float l = (a - p).cross(b - p), m = (a - q).cross(b - q), t = (p - a).cross(q - a);
        // Opposite signs in both tests mean a crossing. For a (0, 0), b (4, 0), p (1, -1), q (1,
        // 1): l = -4, m = 4, t = 2, so the point lies 2 / 8 of the way, at (1, 0). Parallel lines
        // have l = m and fail the first test, so m - l is never 0 here.
        if (l * m < 0 && t * (t + l - m) < 0) points.push_back(a + (b - a) * (t / (m - l)));  // touching doesn't count
    }
    return points;
}
Vec2 CCCommonUtils::getCrossPoint(const std::vector<Vec2>& segments, const Vec2& p, const Vec2& q) {
    std::vector<Vec2> points = getCrossPoints(segments, p, q);
    // The first in the order of the segments, not the nearest to p; (-1, -1) stands for no
    // crossing.
    return points.empty() ? Vec2(-1, -1) : points.front();
}

std::string CCCommonUtils::getDirectionStr(float angle, bool& flip) {
    // Adding 360 brings angles down to -360 into range: -90 becomes 270. Anything lower stays
    // negative, gives "" and leaves `flip` as it was.
    float a = std::fmod(angle + 360, 360.f);
    if (a < 0) return "";
    // Two names and the flip cover four quarters: 30 is "SW", 100 is "SW" flipped, 200 is "NW"
    // flipped, 300 is "NW".
    flip = a >= 90 && a < 270;
    return a < 180 ? "SW" : "NW";
}

// --- an area that acts on touches

ButtonNode* ButtonNode::create(const Size& size) {
    auto* node = createNode<ButtonNode>();
    node->touchSize = size;
    return node;
}

bool ButtonNode::isTouchInNode(Touch* touch) const {
    if (!getParent()) return false;
    // Measured in the parent's space, with the area centred on the node's position: 100 x 60 at
    // (200, 100) reaches from 150 to 250 across, the edges themselves not included.
    Vec2 away = getParent()->convertTouchToNodeSpace(touch) - getPosition();
    return std::abs(away.x) < touchSize.width / 2 && std::abs(away.y) < touchSize.height / 2;
}
void ButtonNode::onEnter() {
    CCVQTouchNode::onEnter();
    setTouchEnabled(true);
}
void ButtonNode::onExit() {
    // The reverse of onEnter: touches are turned off before the base class leaves the scene.
    setTouchEnabled(false);
    CCVQTouchNode::onExit();
}
bool ButtonNode::onTouchBegan(Touch* touch, Event* event) {
    // A touchBegan handler decides alone whether the touch is taken, even one outside the area.
    // Without it only touches inside are taken, and a touch that isn't taken brings no later
    // calls.
    if (touchBegan) return touchBegan(this, touch, event);
    if (!isTouchInNode(touch)) return false;
    if (touchDoBegin) touchDoBegin(true);
    return true;
}
// The full handler goes first, and `inside` is called only when there is none. It learns whether
// the finger is still within the area, so touchDoEnd(false) means that it was lifted outside.
void ButtonNode::tell(Handler handler, Inside inside, Touch* touch, Event* event) {
    if (handler) handler(this, touch, event);
    else if (inside) inside(isTouchInNode(touch));
}
void ButtonNode::onTouchMoved(Touch* touch, Event* event) { tell(touchMoved, touchDoMove, touch, event); }
void ButtonNode::onTouchEnded(Touch* touch, Event* event) { tell(touchEnded, touchDoEnd, touch, event); }
void ButtonNode::onTouchCancelled(Touch* touch, Event* event) { tell(touchCancelled, touchDoCancel, touch, event); }
