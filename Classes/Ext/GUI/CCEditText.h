#pragma once
// A text field that opens the keyboard when it is tapped; a bar above the keyboard can show the text again. A second tap closes it.
// For features to come; nobody uses it yet.
#include "engine/layout/layout.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/scene.h"
#include "engine/ui/control_button.h"
#include "engine/ui/text_field.h"

class CCEditText : public Layer, public TextFieldDelegate, public LayoutOwner {
public:
    static CCEditText* create(const Size& size, const std::string& backgroundPicture, bool multiLine, bool showBar) {
        return createNode<CCEditText>(size, backgroundPicture.c_str(), multiLine, showBar);
    }
    using Layer::init;
    virtual bool init(const Size& size, const char* backgroundPicture, bool multiLine, bool showBar);

    virtual void setString(const char* text);  // cut to the maximum length; null and broken UTF-8 leave the old text
    virtual const char* getString() const { return m_text.c_str(); }
    void setText(const char* text) { setString(text); }
    std::string getText() const { return m_text; }                   // all of it, also when less is shown
    void setMaxLength(int characters) { m_maxLength = characters; }  // 0 or less: any
    void setSingleLine(bool single);
    enum InputFlag { password, sensitive, capitalWords, capitalSentences, capitals };
    void setInputFlag(int flag);  // a password shows as stars; the others are the keyboard's own affair
    void setInputMode(InputMode mode) {
        m_kind.mode = mode;
        m_field->setInputKind(m_kind);
    }

    virtual CallFunc* getFinishCallBack() const { return m_finished; }  // once typing ended
    virtual void setFinishCallBack(CallFunc* callback) { m_finished = callback; }
    virtual CallFunc* getBeforeInputCallBack() const { return m_beforeInput; }
    virtual void setBeforeInputCallBack(CallFunc* callback) { m_beforeInput = callback; }

    void setScale(float) override { Layer::setScale(1); }
    void bindLayout(const Layout& layout) override;
    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onKeyPressed(KeyCode, Event* event) override;
    void onKeyReleased(KeyCode, Event* event) override;
    bool onTextFieldInsertText(TextFieldTTF*, const char* text, size_t bytes) override;
    bool onTextFieldDeleteBackward(TextFieldTTF*, const char* deleted, size_t bytes) override;
    void onTextFieldDetachWithIME(TextFieldTTF*) override;
    void onTextFieldCaretMoved(TextFieldTTF*) override { showText(); }

    // --- for features to come; nobody uses these yet
    void setFontSize(int size);
    void setFontColor(const Color3B& color);
    void setReturnType(int type) {  // the number of a ReturnKey
        m_kind.returnKey = ReturnKey(type);
        m_field->setInputKind(m_kind);
    }

private:
    void showText();
    void open();
    void close() { m_field->detachWithIME(); }
    void keyPressedBtnOk() { close(); }

    CCSafeObject<Scale9Sprite> m_background, m_bg;
    CCSafeObject<Label> m_label, m_barLabel;
    CCSafeObject<TextFieldTTF> m_field;
    CCSafeObject<Node> m_bar;
    TextInputKind m_kind;
    std::string m_text;
    int m_maxLength = -1;
    CCSafeObject<CallFunc> m_finished, m_beforeInput;
};
