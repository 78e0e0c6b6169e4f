#pragma once
// Opens the keyboard and keeps what is typed. It draws nothing: the game shows the text itself, told by the delegate.
#include "engine/scene/node.h"
#include "engine/ui/text_input.h"

class TextFieldDelegate {
public:
    virtual ~TextFieldDelegate() = default;
    // True: the delegate did it, or forbids it; the field does nothing.
    virtual bool onTextFieldAttachWithIME(TextFieldTTF*) { return false; }
    virtual bool onTextFieldDetachWithIME(TextFieldTTF*) { return false; }
    virtual bool onTextFieldInsertText(TextFieldTTF*, const char* /*text*/, size_t /*bytes*/) { return false; }
    virtual bool onTextFieldDeleteBackward(TextFieldTTF*, const char* /*deleted*/, size_t /*bytes*/) { return false; }
};

class TextFieldTTF : public Node, public TextInputTarget {
public:
    static TextFieldTTF* create() { return createNode<TextFieldTTF>(); }
    void setDelegate(TextFieldDelegate* delegate) { m_delegate = delegate; }
    void setInputKind(TextInputKind kind) { m_kind = kind; }  // a line break closes the keyboard unless it is multi-line
    bool attachWithIME();                                     // false: the delegate forbids it
    bool detachWithIME();
    bool isAttached() const { return TextInput::getInstance().getTarget() == this; }

    void setString(const std::string& text) { m_text = text; }
    const std::string& getString() const { return m_text; }

    void textInserted(const std::string& text) override;
    void textDeletedBackward() override;
    void textInputLost() override;
    void onExit() override;

private:
    TextFieldDelegate* m_delegate = nullptr;
    TextInputKind m_kind;
    std::string m_text;
};
