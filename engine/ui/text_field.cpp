#include "text_field.h"
#include "engine/base/utf8.h"

bool TextFieldTTF::attachWithIME() {
    if (m_delegate && m_delegate->onTextFieldAttachWithIME(this)) return false;
    TextInput::getInstance().attach(this, m_kind);
    return true;
}

bool TextFieldTTF::detachWithIME() {
    if (!isAttached() || (m_delegate && m_delegate->onTextFieldDetachWithIME(this))) return false;
    TextInput::getInstance().detach(this);
    return true;
}

void TextFieldTTF::textInputLost() {
    if (m_delegate) m_delegate->onTextFieldDetachWithIME(this);
}

void TextFieldTTF::textInserted(const std::string& text) {
    CCSafeObject<Node> self(this);
    if (m_delegate && m_delegate->onTextFieldInsertText(this, text.data(), text.size())) return;
    if (text == "\n" && !m_kind.multiLine) {
        detachWithIME();
        return;
    }
    m_text += text;
}

void TextFieldTTF::textDeletedBackward() {
    if (m_text.empty()) return;
    std::string deleted = m_text.substr(lastCharacter(m_text));
    if (m_delegate && m_delegate->onTextFieldDeleteBackward(this, deleted.data(), deleted.size())) return;
    m_text.resize(m_text.size() - std::min(deleted.size(), m_text.size()));
}

void TextFieldTTF::onExit() {
    TextInput::getInstance().detach(this);
    Node::onExit();
}
