#include "text_input.h"
#include "engine/scene/node.h"

TextInputTarget::~TextInputTarget() { TextInput::getInstance().detach(this); }

TextInput& TextInput::getInstance() {
    static TextInput* input = new TextInput;
    return *input;
}

void TextInput::attach(TextInputTarget* target, TextInputKind kind) {
    if (target == m_target) return;
    auto* old = std::exchange(m_target, target);
    makeRoom();
    if (old) old->textInputLost();
    if (m_target != target) return;
    if (onChange) onChange(true, kind);
    target->textInputGained();
}

void TextInput::detach(TextInputTarget* target) {
    if (!target || target != m_target) return;
    m_target = nullptr;
    makeRoom();
    if (onChange) onChange(false, {});
    target->textInputLost();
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
    if (points == std::exchange(m_height, points) || !m_target) return;
    makeRoom();
    m_target->textInputGained();
}

void TextInput::makeRoom() {
    constexpr float kGap = 10;  // for the field's frame, and the button beside it
    if (Node* raised = m_raised.get()) raised->setPositionY(raised->getPositionY() - m_rise);
    m_raised = {};
    auto* node = dynamic_cast<Node*>(m_target);
    if (!node || m_height <= 0) return;
    m_rise = m_height + kGap - node->convertToWorldSpace({}).y;
    if (m_rise <= 0) return;
    while (node->getParent() && node->getParent()->getParent()) node = node->getParent();
    node->setPositionY(node->getPositionY() + m_rise);
    m_raised = node;
}

size_t lastCharacter(const std::string& text) {
    size_t at = text.size();
    while (at > 0 && (text[--at] & 0xC0) == 0x80) {
    }
    return at;
}
