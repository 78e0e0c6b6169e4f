#include "text_field.h"
#include "engine/base/utf8.h"

void TextFieldTTF::textInputGained() {
    if (m_delegate) m_delegate->onTextFieldAttachWithIME(this);
}

void TextFieldTTF::textInputLost() {
    m_behindCaret = 0;
    if (m_delegate) m_delegate->onTextFieldDetachWithIME(this);
}

void TextFieldTTF::textInserted(const std::string& text) {
    CCSafeObject<Node> self(this);
    if (m_delegate && m_delegate->onTextFieldInsertText(this, text.data(), text.size())) return;
    if (text == "\n" && !m_kind.multiLine) return detachWithIME();
    m_text.insert(caret(), text);
}

void TextFieldTTF::textDeletedBackward() {
    const size_t end = caret(), begin = lastCharacter(m_text.substr(0, end));
    if (begin == end) return;
    const std::string deleted = m_text.substr(begin, end - begin);
    if (m_delegate && m_delegate->onTextFieldDeleteBackward(this, deleted.data(), deleted.size())) return;
    m_text.erase(begin, deleted.size());
}

bool TextFieldTTF::caretMoved(CaretMove move) {
    const size_t old = caret();
    size_t place = old;
    if (move == CaretMove::toStart) place = 0;
    else if (move == CaretMove::toEnd) place = m_text.size();
    else if (move == CaretMove::left) place = lastCharacter(m_text.substr(0, old));
    else if (old < m_text.size()) place += size_t(decodeUtf8(m_text, old).length);
    m_behindCaret = m_text.size() - place;
    if (place == old) return false;
    if (m_delegate) m_delegate->onTextFieldCaretMoved(this);
    return true;
}

void TextFieldTTF::onExit() {
    detachWithIME();
    Node::onExit();
}
