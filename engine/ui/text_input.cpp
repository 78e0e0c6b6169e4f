#include "text_input.h"
#include "engine/scene/director.h"
#include <algorithm>

static constexpr float kKeyboardSeconds = 0.25f;

KeyboardDelegate::~KeyboardDelegate() { TextInput::getInstance().removeKeyboardDelegate(this); }
TextInputTarget::~TextInputTarget() { TextInput::getInstance().detach(this); }

TextInput& TextInput::getInstance() {
    static TextInput* input = new TextInput;
    return *input;
}

void TextInput::attach(TextInputTarget* target, TextInputKind kind) {
    if (target == m_target) return;
    auto* old = std::exchange(m_target, target);
    if (old) old->textInputLost();
    if (m_target != target) return;
    if (onChange) onChange(true, kind);
    if (!old) tellDelegates(true);
}

void TextInput::detach(TextInputTarget* target) {
    if (!target || target != m_target) return;
    m_target = nullptr;
    if (onChange) onChange(false, {});
    tellDelegates(false);
}

void TextInput::close() {
    auto* old = m_target;
    detach(old);
    if (old) old->textInputLost();
}

void TextInput::insertText(const std::string& text) {
    if (m_target && !text.empty()) m_target->textInserted(text);
}

void TextInput::deleteBackward() {
    if (m_target) m_target->textDeletedBackward();
}

void TextInput::deleteForward() {
    if (m_target && m_target->caretMoved(CaretMove::right)) m_target->textDeletedBackward();
}

void TextInput::moveCaret(CaretMove move) {
    if (m_target) m_target->caretMoved(move);
}

// A phone knows the height only once its keyboard is up.
void TextInput::setKeyboardHeight(float points) {
    const bool isHigher = points > std::exchange(m_height, points);
    if (isHigher && m_target) tellDelegates(true);
}

void TextInput::addKeyboardDelegate(KeyboardDelegate* delegate) {
    if (std::find(m_delegates.begin(), m_delegates.end(), delegate) == m_delegates.end()) m_delegates.push_back(delegate);
}

void TextInput::removeKeyboardDelegate(KeyboardDelegate* delegate) { std::erase(m_delegates, delegate); }

void TextInput::tellDelegates(bool show) {
    float width = Director::getInstance()->getWinSize().width;
    KeyboardInfo info{{0, -m_height, width, m_height}, {0, 0, width, m_height}, kKeyboardSeconds};
    if (!show) std::swap(info.begin, info.end);
    auto tell = [&](void (KeyboardDelegate::*notice)(KeyboardInfo&)) {
        auto delegates = m_delegates;
        for (auto* delegate : delegates)
            if (std::find(m_delegates.begin(), m_delegates.end(), delegate) != m_delegates.end()) (delegate->*notice)(info);
    };
    tell(show ? &KeyboardDelegate::keyboardWillShow : &KeyboardDelegate::keyboardWillHide);
    tell(show ? &KeyboardDelegate::keyboardDidShow : &KeyboardDelegate::keyboardDidHide);
}

size_t lastCharacter(const std::string& text) {
    size_t at = text.size();
    while (at > 0 && (text[--at] & 0xC0) == 0x80) {
    }
    return at;
}
