#pragma once
// Opens the keyboard and keeps what is typed. It draws nothing: the game shows the text itself, told by the delegate. It stands where
// the keyboard must not reach.
#include "engine/scene/node.h"
#include "engine/ui/text_input.h"
#include <algorithm>

class TextFieldDelegate {
public:
    virtual ~TextFieldDelegate() = default;
    virtual void onTextFieldAttachWithIME(TextFieldTTF*) {}  // also when the keyboard has changed its height
    virtual void onTextFieldDetachWithIME(TextFieldTTF*) {}
    // True: the delegate did it, or forbids it; the field does nothing.
    virtual bool onTextFieldInsertText(TextFieldTTF*, const char* /*text*/, size_t /*bytes*/) { return false; }
    virtual bool onTextFieldDeleteBackward(TextFieldTTF*, const char* /*deleted*/, size_t /*bytes*/) { return false; }
    virtual void onTextFieldCaretMoved(TextFieldTTF*) {}
};

class TextFieldTTF : public Node, public TextInputTarget {
public:
    static TextFieldTTF* create() { return createNode<TextFieldTTF>(); }
    void setDelegate(TextFieldDelegate* delegate) { m_delegate = delegate; }
    void setInputKind(TextInputKind kind) { m_kind = kind; }  // a line break closes the keyboard unless it is multi-line
    void attachWithIME() { TextInput::getInstance().attach(this, m_kind); }
    void detachWithIME() { TextInput::getInstance().detach(this); }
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
    void textInputGained() override;
    void textInputLost() override;
    void onExit() override;

private:
    TextFieldDelegate* m_delegate = nullptr;
    TextInputKind m_kind;
    std::string m_text;
    size_t m_behindCaret = 0;  // bytes, which stay as many when letters come or go before them
};
