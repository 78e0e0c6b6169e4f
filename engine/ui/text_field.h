#pragma once
// A text that the keyboard changes. The game draws its own texts mostly: then the field is hidden and its delegate takes what is typed.
#include "engine/text/label.h"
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

class TextFieldTTF : public Label, public TextInputTarget {
public:
    static TextFieldTTF* create(const std::string& placeholder, const std::string& face, float fontSize);
    void setDelegate(TextFieldDelegate* delegate) { m_delegate = delegate; }
    void setInputKind(TextInputKind kind) { m_kind = kind; }
    bool attachWithIME();  // opens the keyboard
    bool detachWithIME();
    bool isAttached() const { return m_attached; }

    void setString(const std::string& text) override;
    const std::string& getInput() const { return m_input; }  // what was typed; the label shows the placeholder when it is empty
    size_t getCharCount() const;
    void setPlaceHolder(const std::string& text);

    void textInserted(const std::string& text) override;
    void textDeletedBackward() override;
    void textInputLost() override;
    void onExit() override;

private:
    TextFieldDelegate* m_delegate = nullptr;
    TextInputKind m_kind;
    std::string m_input, m_placeholder;
    bool m_attached = false;
};
