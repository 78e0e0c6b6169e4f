#include "FlyHint.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/utils/uiUtils.h"
#include "PopupViewController.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/ui/text_input.h"
#include "uiHooks.h"

namespace {
constexpr int kOnTop = 1000;
constexpr float kPicture = 56.4f, kOpening = 0.2f;
constexpr float kAboveButtons = 170, kBand = 108;  // a hint's height

struct FrameColour {
    std::string_view prefix;
    int frame;
};  // 0 yellow, 1 red, 2 green
constexpr FrameColour frameColours[] = {
    {"#FF0000", 1},
    {"#FFFF00", 0},
    {"#00FF00", 2},
};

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

float HintBase::besideTouch(float distance, float offset) {
    const float middle = popups().getTouchPoint().y + offset, above = middle + distance;
    return above > window().height - 230 ? middle - distance : above;
}

void HintBase::openAndFold(FiniteTimeAction* meanwhile) {
    setScaleY(0);
    runAction(Sequence::create(
        EaseExponentialIn::create(ScaleTo::create(kOpening, 1, 1)), meanwhile, CallAction::create([this] { removeSelf(); })));
}

void HintBase::removeSelf() {
    CCLoadSprite::clearLoadResourceNode(this);
    retain();
    // Its own observer or action may have asked.
    autorelease();
    removeFromParent();
}

// --- with texts

void TextHint::setTexts(const std::string& title, const std::string& content) {
    m_titleText->setString(title);
    m_contentText->setString(content);
    m_contentText->setPositionY(title.empty() ? 0 : -14);
}

void TextHint::addPicture(Node* holder, const std::string& icon, bool useDefault, int type) {
    if (icon.empty()) return;
    Node* picture = CCLoadSprite::createSprite(icon, useDefault, type);
    CCCommonUtils::fitInto(picture, kPicture);
    holder->addChild(picture);
}

void TextHint::addHead(Node* holder, const std::string& url) {
    if (!url.empty()) HFHeadImgNode::create()->initHeadImgUrl2(holder, url, 1, 60);
}

void TextHint::stayFor(float seconds) {
    openAndFold(Sequence::create(DelayTime::create(seconds), EaseExponentialIn::create(ScaleTo::create(kOpening, 1, 0.1f))));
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
    setTexts(title, content);

    m_flyHeadSpr->setVisible(!icon.empty() || !headUrl.empty());
    const float picture = m_flyHeadSpr->isVisible() ? 80 : 0;
    m_contentText->setDimensions(430 - picture, title.empty() ? 88 : 60);
    m_contentText->setPositionX(picture / 2);
    m_titleText->setPositionX(picture / 2);

    const bool equipment = icon.find("equip") != icon.npos;
    if (icon.find("1079") != icon.npos) CCLoadSprite::autoDoResourceByCommonIndex(106, this);  // the largest troops
    if (equipment) CCLoadSprite::autoDoResourceEquipIcon(this);
    addPicture(m_picContainer, icon, useDefault || equipment, equipment ? 2 : 0);
    addHead(m_picContainer, headUrl);
    return true;
}

void FlyHint::show(float time, float offset) {
    if (Node* level = levelNode(kHintLevel)) {
        auto others = level->getChildren();
        for (auto& child : others)
            if (auto* other = dynamic_cast<FlyHint*>(child.get()); other && other->m_kind == m_kind) other->removeSelf();
    }
    place(besideTouch(280, offset));
    stayFor(time);
}

// --- the plainer one

FlyHintNew* FlyHintNew::create(const std::string& icon, const std::string& title, const std::string& content, float time, bool useDefault,
                               const std::string& headUrl) {
    auto* hint = createNode<FlyHintNew>(icon, title, content, useDefault, headUrl);
    hint->place(besideTouch(140));
    hint->stayFor(time);
    return hint;
}

void FlyHintNew::bindLayout(const Layout& layout) { BIND_MEMBERS(m_titleText, m_contentText, m_picNode); }

bool FlyHintNew::init(const std::string& icon, const std::string& title, const std::string& content, bool useDefault,
                      const std::string& headUrl) {
    CCLoadSprite::setLoadResourceNode(this);
    if (!load("FlyHintNew")) return false;
    setTexts(title, content);
    addPicture(m_picNode, icon, useDefault);
    addHead(m_picNode, headUrl);
    return true;
}

// --- for features

FlyHint* CCCommonUtils::flyHint(const std::string& icon, const std::string& title, const std::string& text, int kind, float seconds,
                                float offset, const std::string& headUrl) {
    FlyHint* hint = FlyHint::create(icon, title, text, kind, seconds, offset, false, headUrl);
    if (!hint || !hint->getParent()) return hint;
    // Titles of windows stand high and their buttons lowest, or above the keyboard, so over a window it goes between them.
    const bool overWindow = popups().getCurrViewCount() > 0;
    const TextInput& input = TextInput::getInstance();
    float y = overWindow ? kAboveButtons + (input.getTarget() ? input.getKeyboardHeight() : 0) : window().height * 0.8f;
    // Beside those of other kinds: one on top of another, neither could be read.
    auto inTheWay = [&](auto& other) {
        return other.get() != hint && dynamic_cast<FlyHint*>(other.get()) && std::abs(other->getPositionY() - y) < kBand - 1;
    };
    for (int tries = 0; tries < 4 && std::ranges::any_of(hint->getParent()->getChildren(), inTheWay); ++tries)
        y += overWindow ? kBand : -kBand;
    hint->setPositionY(y);
    return hint;
}

FlyHint* CCCommonUtils::flyHintWithDefault(const std::string& icon, const std::string& title, const std::string& text, int kind,
                                           float seconds, float offset) {
    return FlyHint::create(icon, title, text, kind, seconds, offset, true, "");
}

FlyHintNew* CCCommonUtils::flyHintNew(const std::string& icon, const std::string& title, const std::string& text, float seconds,
                                      float heightRatio, const std::string& headUrl) {
    FlyHintNew* hint = FlyHintNew::create(icon, title, text, seconds, false, headUrl);
    if (heightRatio > 0) hint->setPosition(window().width / 2, window().height * heightRatio);
    return hint;
}
