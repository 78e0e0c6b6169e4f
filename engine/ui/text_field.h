#pragma once
// Opens the keyboard and keeps what is typed. It draws nothing: the game shows the text itself, told by the delegate.
#include "engine/scene/node.h"
#include "engine/ui/text_input.h"
#include <algorithm>

class TextFieldDelegate {
public:
    virtual ~TextFieldDelegate() = default;
    // True: the delegate did it, or forbids it; the field does nothing.
    virtual bool onTextFieldAttachWithIME(TextFieldTTF*) { return false; }
    virtual bool onTextFieldDetachWithIME(TextFieldTTF*) { return false; }
    virtual bool onTextFieldInsertText(TextFieldTTF*, const char* /*text*/, size_t /*bytes*/) { return false; }
    virtual bool onTextFieldDeleteBackward(TextFieldTTF*, const char* /*deleted*/, size_t /*bytes*/) { return false; }
    virtual void onTextFieldCaretMoved(TextFieldTTF*) {}
};

class TextFieldTTF : public Node, public TextInputTarget {
public:
    static TextFieldTTF* create() { return createNode<TextFieldTTF>(); }
    void setDelegate(TextFieldDelegate* delegate) { m_delegate = delegate; }
    void setInputKind(TextInputKind kind) { m_kind = kind; }  // a line break closes the keyboard unless it is multi-line
    bool attachWithIME();                                     // false: the delegate forbids it
    bool detachWithIME();
    bool isAttached() const { return TextInput::getInstance().getTarget() == this; }

    void setString(const std::string& text) {
        m_text = text;
        m_behindCaret = std::min(m_behindCaret, text.size());
    }
    const std::string& getString() const { return m_text; }
    size_t caret() const { return m_text.size() - m_behindCaret; }  // where the next letter comes

    void textInserted(const std::string& text) override;
    void textDeletedBackward() override;
    bool caretMoved(CaretMove move) override;
    void textInputLost() override;
    void onExit() override;

private:
    TextFieldDelegate* m_delegate = nullptr;
    TextInputKind m_kind;
    std::string m_text;
    size_t m_behindCaret = 0;  // bytes, which stay as many when letters come or go before them
};
