#include "edit_box.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "engine/scene/actions.h"
#include "engine/scene/clip.h"
#include "engine/text/label.h"

static constexpr float kMargin = 8;

bool EditBox::init(Size size, Scale9Sprite* background) {
    if (!Control::init()) return false;
    m_background = background;
    if (background) {
        background->removeFromParentAndCleanup(false);
        background->setAnchorPoint({});
        background->setPosition(0, 0);
        addChild(background, -1);
    }
    addChild(m_window = ClipNode::create());
    m_window->addChild(m_label = Label::createWithSystemFont("", "", 24));
    m_label->setAnchorPoint({0, 0.5f});
    m_window->addChild(m_cursor = LayerColor::create(m_color, 2, 24));
    m_cursor->setVisible(false);
    setContentSize(size);
    return true;
}

EditBox::~EditBox() { stopListening(); }

void EditBox::setContentSize(const Size& size) {
    Control::setContentSize(size);
    if (m_background) m_background->setPreferredSize(size);
    if (!m_window) return;
    m_window->setPosition(kMargin, 0);
    m_window->setContentSize({std::max(0.f, size.width - 2 * kMargin), size.height});
    needsLayout();
}

static std::string firstCharacters(const std::string& text, int count) {
    size_t at = 0;
    while (count-- > 0 && at < text.size()) at += decodeUtf8(text, at).length;
    return text.substr(0, at);
}

void EditBox::setText(const std::string& text) {
    m_text = m_maxLength > 0 ? firstCharacters(text, m_maxLength) : text;
    needsLayout();
}

std::string EditBox::getText() const { return m_kind.password ? m_text : std::string(trimmed(m_text)); }

void EditBox::setPlaceHolder(const std::string& text) {
    m_placeholder = text;
    needsLayout();
}

void EditBox::setPlaceholderFontColor(Color3B color) {
    m_placeholderColor = color;
    needsLayout();
}

void EditBox::setFontColor(Color3B color) {
    m_color = color;
    needsLayout();
}

void EditBox::setFontSize(float points) {
    m_label->setFontSize(points);
    needsLayout();
}

void EditBox::setPassword(bool password) {
    m_kind.password = password;
    needsLayout();
}

void EditBox::needsLayout() {
    if (!m_label) return;
    bool hint = m_text.empty() && !m_editing;
    std::string shown = hint ? m_placeholder : m_text;
    if (m_kind.password && !hint) {
        shown.clear();
        for (size_t i = countUtf8(m_text); i > 0; --i) shown += "•";
    }
    m_label->setString(shown);
    m_label->setColor(hint ? m_placeholderColor : m_color);
    // The end stays in sight while one types.
    float middle = m_window->getContentSize().height / 2, room = m_window->getContentSize().width - m_cursor->getContentSize().width;
    float width = shown.empty() ? 0 : m_label->getContentSize().width, left = m_editing ? std::min(0.f, room - width) : 0;
    m_label->setPosition(left, middle);
    m_cursor->setContentSize({m_cursor->getContentSize().width, m_label->getFontSize()});
    m_cursor->setColor(m_color);
    m_cursor->setPosition(left + width, middle - m_label->getFontSize() / 2);
}

// --- typing

void EditBox::openKeyboard() {
    if (m_editing || !isEnabled()) return;
    m_editing = true;
    TextInput::getInstance().attach(this, m_kind);
    m_cursor->setVisible(true);
    m_cursor->runAction(RepeatForever::create(Blink::create(1, 1)));
    needsLayout();
    // A finger beside the field ends the typing before it does anything else; when all moves back down under it, it does nothing else.
    m_outside = TouchListener::create();
    m_outside->setSwallowTouches(true);
    m_outside->onTouchBegan = [this](Touch* touch, Event*) {
        if (holdsTouch(touch)) return false;
        const bool wasRaised = TextInput::getInstance().isScreenRaised();
        closeKeyboard();
        return wasRaised;
    };
    EventDispatcher::getInstance().addEventListenerWithFixedPriority(m_outside, -1);
    setKeyboardEnabled(true);
    if (m_delegate) m_delegate->editBoxEditingDidBegin(this);
}

void EditBox::textInputLost() {
    CCSafeObject<Control> self(this);
    m_editing = false;
    stopListening();
    m_cursor->stopAllActions();
    m_cursor->setVisible(false);
    needsLayout();
    if (m_delegate) m_delegate->editBoxEditingDidEnd(this);
    if (m_delegate) m_delegate->editBoxReturn(this);
}

void EditBox::onKeyReleased(KeyCode, Event* event) {  // Back puts the keyboard away, and leaves the window open
    event->stopPropagation();
    closeKeyboard();
}

void EditBox::stopListening() {
    setKeyboardEnabled(false);
    if (m_outside) EventDispatcher::getInstance().removeEventListener(m_outside);
    m_outside = nullptr;
}

void EditBox::textInserted(const std::string& text) {
    if (text == "\n") return closeKeyboard();
    std::string accepted;
    for (char c : text)  // a numeric keyboard has no other keys, but a computer's has
        if (m_kind.mode != InputMode::numeric ? uint8_t(c) >= ' ' : (c >= '0' && c <= '9') || c == '-' || c == '.' || c == ',')
            accepted += c;
    if (!accepted.empty()) changeTo(m_text + accepted);
}

void EditBox::textDeletedBackward() {
    if (!m_text.empty()) changeTo(m_text.substr(0, lastCharacter(m_text)));
}

void EditBox::changeTo(const std::string& text) {
    std::string before = m_text;
    setText(text);
    if (m_text != before && m_delegate) m_delegate->editBoxTextChanged(this, m_text);
}

// --- touches

bool EditBox::onTouchBegan(Touch* touch, Event*) { return canBeTouched(touch); }
void EditBox::onTouchMoved(Touch* touch, Event*) { yieldToList(touch); }
void EditBox::onTouchEnded(Touch* touch, Event*) {
    if (canBeTouched(touch) && touch->isTap()) openKeyboard();
}

void EditBox::onExit() {
    closeKeyboard();
    Control::onExit();
}
