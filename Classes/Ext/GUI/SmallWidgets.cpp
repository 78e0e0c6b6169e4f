#include "SmallWidgets.h"
#include "CCBLoadFile.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/notices.h"
#include "engine/scene/actions.h"
#include "touchTests.h"

// --- tick box

CheckBox* CheckBox::create(bool selected, const std::string& frame) {
    auto* box = createNode<CheckBox>();
    box->m_selected = selected;
    box->m_button = ControlButton::create(CCLoadSprite::createScale9Sprite(frame));
    box->m_button->setAdjustBackgroundImage(false);
    box->m_button->addTargetWithActionForControlEvents(box, &CheckBox::onBtnClick, ControlEvent::touchUpInside);
    box->m_tick = CCLoadSprite::createSprite("green_yes.png");
    box->m_tick->setVisible(selected);
    box->addChild(box->m_button);
    box->addChild(box->m_tick);
    return box;
}

void CheckBox::setSelect(bool selected) {
    m_selected = selected;
    m_tick->setVisible(selected);
    postNotification(selected ? "checkBoxSelect" : "checkBoxUnselect", this);
}

void CheckBox::onBtnClick(Ref*, ControlEvent) {
    if (m_canSelect || m_selected) setSelect(!m_selected);
}

// --- light

ButtonLightEffect* ButtonLightEffect::create(Size buttonSize, Color3B color, bool autoPlay, float interval, int style) {
    auto* effect = createNode<ButtonLightEffect>();
    Size size{buttonSize.width - 16, buttonSize.height + 15};
    effect->m_size = size;
    effect->m_interval = interval;
    effect->m_duration = size.width / 400;  // 400 points a second
    Sprite* light = CCLoadSprite::createSprite(style == 1 ? "ButtonLight_7.png" : "ButtonLight_6.png");
    light->setAnchorPoint({0, 0.5f});
    if (style != 1 && light->getContentSize().height > 0) light->setScale(size.height / light->getContentSize().height);
    light->setOpacity(200);
    light->setColor(color);
    light->setPosition(-size.width, size.height / 2);
    effect->m_light = light;
    auto* window = ClipNode::create({std::floor(size.width), std::floor(size.height)});
    window->setPosition(-size.width / 2, -size.height / 2);
    window->addChild(light);
    effect->addChild(window);
    if (autoPlay) effect->playEffect();
    else if (interval > 0) light->runAction(callAfter(interval, [effect] { effect->loopEffect(); }));
    return effect;
}

void ButtonLightEffect::playEffect() {
    m_light->runAction(Sequence::create(MoveTo::create(m_duration, {m_size.width, m_size.height / 2}),
                                        DelayTime::create(m_interval),
                                        CallAction::create([this] { loopEffect(); })));
}

void ButtonLightEffect::stopEffect() { m_light->stopAllActions(); }

void ButtonLightEffect::loopEffect(Ref*) {
    stopEffect();
    m_light->setPosition(-m_size.width, m_size.height / 2);
    playEffect();
}

// --- paper

MailPaperList* MailPaperList::create(float height, bool secondStyle) {
    auto* paper = createNode<MailPaperList>();
    if (secondStyle) paper->setData_2(height);
    else paper->setData(height);
    return paper;
}

void MailPaperList::setData(float height) {
    removeAllChildren();
    auto* sheet = CCLoadSprite::createScale9Sprite("mail_blackground.png");
    sheet->setCapInsets({0, 87, 640, 1});
    sheet->setAnchorPoint({0.5f, 1});
    sheet->setPosition(0, 0);
    sheet->setPreferredSize({640, height});
    addChild(sheet);
    setContentSize({640, height});
}

void MailPaperList::setData_2(float height) {
    removeAllChildren();
    if (height < 20) return;
    auto* ground = LayerColor::create({97, 115, 138, 51}, 620, height);
    ground->setPosition(-310, -height - 34);
    addChild(ground);
    setContentSize({620, height});
}

// --- heading

bool QJTotalTmpInfoCell::init(bool loadLayout) {
    if (!loadLayout) return true;
    Layout layout = readLayout("QJTotalTmpInfoCell", nullptr);
    bindLayout(layout);
    addChild(layout.root());
    setContentSize(layout.root()->getContentSize());
    return true;
}

void QJTotalTmpInfoCell::bindLayout(const Layout& layout) { BIND_MEMBERS(m_arrow, m_titleBG, m_titleText); }

void QJTotalTmpInfoCell::updateTitelText(const std::string& text) {
    if (m_titleText) m_titleText->setString(text);
}

void QJTotalTmpInfoCell::onEnter() {
    CCTableViewTouchVQCell::onEnter();
    setTouchEnabled(true);
}

void QJTotalTmpInfoCell::onExit() {
    setTouchEnabled(false);
    CCTableViewTouchVQCell::onExit();
}

bool QJTotalTmpInfoCell::onTouchBegan(Touch* touch, Event*) { return isTouchInside(m_titleBG, touch); }

void QJTotalTmpInfoCell::onTouchEnded(Touch* touch, Event*) {
    Vec2 way = touch->getLocation() - touch->getStartLocation();
    if (std::abs(way.x) <= 20 && std::abs(way.y) <= 20) postNotification(notice::headingTapped, this);
}

// --- circle

bool Circle::intersectsRect(const Rect& rect) const {
    int left = int(rect.getMinX()), low = int(rect.getMinY()), right = left + int(rect.size.width), high = low + int(rect.size.height);
    long dx = int(x) - std::clamp(int(x), left, std::max(left, right)), dy = int(y) - std::clamp(int(y), low, std::max(low, high));
    return dx * dx + dy * dy <= long(radius) * radius;
}
