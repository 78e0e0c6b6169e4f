#include "FlyHint.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/lookupUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "Ext/utils/written.h"
#include "PopupViewController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "uiHooks.h"

namespace {
constexpr int kOnTop = 1000;
constexpr float kPicture = 56.4f, kOpening = 0.2f;
constexpr float kAboveButtons = 170;
constexpr float kBand = 108, kGainBand = 208;  // heights of a hint and of the one for troops

float touchHeight() { return popups().getTouchPoint().y; }
float keptOnScreen(float y, float down) { return y > window().height - 230 ? y - down : y; }

struct FrameColour {
    std::string_view prefix;
    int frame;
};  // 0 yellow, 1 red, 2 green
constexpr FrameColour frameColours[] = {{"#FF0000", 1}, {"#FFFF00", 0}, {"#00FF00", 2}};

int takeColour(std::string& text) {  // -1: none
    for (const FrameColour& row : frameColours)
        if (text.starts_with(row.prefix)) {
            text.erase(0, row.prefix.size());
            return row.frame;
        }
    return -1;
}
}

// --- all kinds

void HintBase::place(float y) {
    setPosition(window().width / 2, y);
    if (Node* level = levelNode(kHintLevel)) level->addChild(this, kOnTop);
}

void HintBase::openAndFold(FiniteTimeAction* meanwhile) {
    setScaleY(0);
    runAction(Sequence::create(
        EaseExponentialIn::create(ScaleTo::create(kOpening, 1, 1)), meanwhile, CallAction::create([this] { removeSelf(); })));
}

void HintBase::removeSelf() {
    CCLoadSprite::clearLoadResourceNode(this);
    retain();
    autorelease();  // its own observer or action may have asked
    removeFromParent();
}

Node* HintBase::makePicture(const std::string& icon, bool useDefault, int type) {
    return CCLoadSprite::createSprite(icon, useDefault, type);
}

// --- the common one

FlyHint* FlyHint::create(const std::string& icon, const std::string& title, const std::string& content, int kind, float time, float offset,
                         bool useDefault, const std::string& headUrl) {
    if (isChatShowing()) {
        uiHooks().chatHint(icon, title, content, time, offset, useDefault);
        return nullptr;
    }
    auto* hint = createNode<FlyHint>(icon, title, content, useDefault, headUrl);
    hint->m_kind = kind;
    hint->show(time, offset);
    return hint;
}

void FlyHint::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_titleText, m_contentText, m_picContainer, m_greennode, m_rednode, m_yelnode, m_flyHeadSpr);
}

bool FlyHint::init(const std::string& icon, const std::string& givenTitle, const std::string& givenContent, bool useDefault,
                   const std::string& headUrl) {
    CCLoadSprite::setLoadResourceNode(this);
    if (!load("FlyHintCCB")) return false;
    std::string title = givenTitle, content = givenContent;
    const int ofTitle = takeColour(title), ofContent = takeColour(content), frame = ofContent < 0 ? ofTitle : ofContent;
    Node* frames[] = {m_yelnode, m_rednode, m_greennode};
    for (int i = 0; i < 3; ++i) frames[i]->setVisible(i == std::max(frame, 0));
    m_titleText->setString(title);
    m_contentText->setString(content);
    m_contentText->setPositionY(title.empty() ? 0 : -14);

    m_flyHeadSpr->setVisible(!icon.empty() || !headUrl.empty());
    const float picture = m_flyHeadSpr->isVisible() ? 80 : 0;
    m_contentText->setDimensions(430 - picture, title.empty() ? 88 : 60);
    m_contentText->setPositionX(picture / 2);
    m_titleText->setPositionX(picture / 2);
    if (!icon.empty()) {
        const bool equipment = icon.find("equip") != icon.npos;
        if (icon.find("1079") != icon.npos) CCLoadSprite::autoDoResourceByCommonIndex(106, this);  // the largest troops
        if (equipment) CCLoadSprite::autoDoResourceEquipIcon(this);
        Node* picture = makePicture(icon, useDefault || equipment, equipment ? 2 : 0);
        CCCommonUtils::fitInto(picture, kPicture);
        m_picContainer->addChild(picture);
    }
    if (!headUrl.empty()) HFHeadImgNode::create()->initHeadImgUrl2(m_picContainer, headUrl, 1, 60);
    return true;
}

void FlyHint::show(float time, float offset) {
    if (Node* level = levelNode(kHintLevel)) {
        auto others = level->getChildren();
        for (auto& child : others)
            if (auto* other = dynamic_cast<FlyHint*>(child.get()); other && other->m_kind == m_kind) other->removeSelf();
    }
    place(keptOnScreen(touchHeight() + offset + 280, 560));
    openAndFold(Sequence::create(DelayTime::create(time), EaseExponentialIn::create(ScaleTo::create(kOpening, 1, 0.1f))));
}

// --- the plainer one

FlyHintNew* FlyHintNew::create(const std::string& icon, const std::string& title, const std::string& content, float time, bool useDefault,
                               const std::string& headUrl) {
    auto* hint = createNode<FlyHintNew>(icon, title, content, useDefault, headUrl);
    hint->place(keptOnScreen(touchHeight() + 140, 280));
    hint->openAndFold(Sequence::create(DelayTime::create(time), EaseExponentialIn::create(ScaleTo::create(kOpening, 1, 0.1f))));
    return hint;
}

void FlyHintNew::bindLayout(const Layout& layout) { BIND_MEMBERS(m_titleText, m_contentText, m_picNode); }

bool FlyHintNew::init(const std::string& icon, const std::string& title, const std::string& content, bool useDefault,
                      const std::string& headUrl) {
    CCLoadSprite::setLoadResourceNode(this);
    if (!load("FlyHintNew")) return false;
    m_titleText->setString(title);
    m_contentText->setString(content);
    m_contentText->setPositionY(title.empty() ? 0 : -14);
    if (!icon.empty()) {
        Node* picture = makePicture(icon, useDefault, 0);
        CCCommonUtils::fitInto(picture, kPicture);
        m_picNode->addChild(picture);
    }
    if (!headUrl.empty()) HFHeadImgNode::create()->initHeadImgUrl2(m_picNode, headUrl, 1, 60);
    return true;
}

// --- gains

void FlyHint_new::static_FlyHint(const std::string& icon, const std::string&, const std::string&, const std::string& nameText, int count,
                                 const std::string& configId, bool centred, int, float, float offset, bool centreOnScreen,
                                 float heightRatio, bool showTip) {
    FlyHint_new* hint =
        create({.icon = icon, .nameText = nameText, .configId = configId, .count = count, .centred = centred, .offset = offset});
    if (centreOnScreen) hint->setPosition(Vec2(window()) / 2);
    else if (heightRatio > 0) hint->setPosition(window().width / 2, window().height * heightRatio);
    if (showTip) hint->showTipNode();
    else hint->hideTipNode();
}

FlyHint_new* FlyHint_new::create(const Gain& gain) {
    postNotification("removeAllHint");
    auto* hint = createNode<FlyHint_new>(gain);
    float y = keptOnScreen(touchHeight() + gain.offset + 140, 280);
    hint->place(gain.centred ? window().height / 2 : std::max(y / 2, kGainBand / 2));
    hint->openAndFold(Sequence::create(DelayTime::create(1), CallAction::create([hint] { hint->sweep(); }), DelayTime::create(0.25f)));
    return hint;
}

void FlyHint_new::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_titleText, m_contentText, m_contentText_num, m_labTip, m_tipNode, m_picContainer, m_greennode, m_rednode, m_yelnode,
                 m_bluenode, m_orangenode, m_light_red, m_light_green, m_light_blue, m_light_orange);
}

bool FlyHint_new::init(const Gain& gain) {
    CCLoadSprite::setLoadResourceNode(this);
    if (!load("FlyHintNewCCB")) return false;
    m_observers.on("removeAllHint", [this] { removeSelf(); });
    if (!gain.icon.empty()) makeFigure(gain);
    m_contentText->setString(gain.nameText);
    m_contentText->setLocalZOrder(100);
    m_contentText_num->setString("+" + written::count(gain.count));
    m_contentText_num->setLocalZOrder(101);
    return true;
}

void FlyHint_new::makeFigure(const Gain& gain) {
    const int id = toInt(gain.configId);
    const bool trap = id >= 108000 && id <= 108999;
    if (const std::string figure = CCCommonUtils::getPropById(gain.configId, "icon"); !trap && !figure.empty())
        m_figure = CCCommonUtils::getIcoSoldierSpine(figure);
    Size room(300, 184);
    if (!m_figure || m_figure->boundingBox().size.height <= 0) {  // a picture stands in for a figure that is missing
        CCLoadSprite::autoDoResourceByCommonIndex(106, this);
        CCLoadSprite::autoDoResourceItemIcon(this);  // the traps
        m_figure = makePicture(gain.icon, gain.useDefault, 0);
        room = {150, 150};
    }
    // Men are high and tanks are long: each is shown whole, as large as the band allows.
    const Rect box = m_figure->boundingBox();
    const float scale = std::min(room.width / std::max(1.f, box.size.width), room.height / std::max(1.f, box.size.height));
    m_figure->setScale(m_figure->getScale() * scale);
    m_figure->setPosition((m_figure->getPosition() - box.origin - Vec2(box.size) / 2) * scale);
    m_picContainer->addChild(m_figure);

    const std::pair<Node*, Sprite*> arms[] = {
        {m_rednode, m_light_red}, {m_bluenode, m_light_blue}, {m_greennode, m_light_green}, {m_orangenode, m_light_orange}};
    const int arm = toInt(CCCommonUtils::getPropById(gain.configId, "icon_type"));
    if (arm < 1 || arm > int(std::size(arms))) return;
    m_yelnode->setVisible(false);
    arms[arm - 1].first->setVisible(true);
    m_light = arms[arm - 1].second;
}

void FlyHint_new::sweep() {
    if (m_light) {
        m_light->setVisible(true);
        m_light->runAction(MoveTo::create(0.1f, Vec2(window().width, 0)));
    }
    if (m_figure) m_figure->runAction(FadeOut::create(0.2f));
    for (Node* node : std::initializer_list<Node*>{m_contentText, m_contentText_num, m_greennode}) node->setVisible(false);
}

void FlyHint_new::showTipNode() {
    m_tipNode->setVisible(true);
    setPositionY(std::max(getPositionY(), 30 - m_tipNode->getPositionY()));  // it hangs below the band
    m_labTip->setString(lang("170675"));
}

// --- for features

FlyHint* flyHint(const std::string& icon, const std::string& title, const std::string& content, int kind, float time, float offset,
                 const std::string& headUrl) {
    FlyHint* hint = FlyHint::create(icon, title, content, kind, time, offset, false, headUrl);
    if (!hint || !hint->getParent()) return hint;
    // Titles of windows stand high and their buttons lowest, so over a window it goes between them.
    const bool overWindow = popups().getCurrViewCount() > 0;
    float y = overWindow ? kAboveButtons : window().height * 0.8f;
    // Beside those of other kinds: one on top of another, neither could be read.
    auto inTheWay = [&](auto& other) {
        return other.get() != hint && dynamic_cast<FlyHint*>(other.get()) && std::abs(other->getPositionY() - y) < kBand - 1;
    };
    for (int tries = 0; tries < 4 && std::ranges::any_of(hint->getParent()->getChildren(), inTheWay); ++tries)
        y += overWindow ? kBand : -kBand;
    hint->setPositionY(y);
    return hint;
}

FlyHint* flyHintWithDefault(const std::string& icon, const std::string& title, const std::string& content, int kind, float time,
                            float offset) {
    return FlyHint::create(icon, title, content, kind, time, offset, true, "");
}

FlyHintNew* flyHintNew(const std::string& icon, const std::string& title, const std::string& content, float time, float heightRatio,
                       const std::string& headUrl) {
    FlyHintNew* hint = FlyHintNew::create(icon, title, content, time, false, headUrl);
    if (heightRatio > 0) hint->setPosition(window().width * 0.5f, window().height * heightRatio);
    return hint;
}
