#pragma once
// What players type their messages in. It draws the text itself: lines wrap, the field grows by whole lines up to a limit, then the
// latest stay in view.
//
// Posts "msg_input_add_line" (Integer: what its height changed by), `notice::textTyped` (Integer: a length) for each character,
// `notice::keyboardOpened` when the screen has made room for the keyboard, and `notice::keyboardClosed` when it is back in its place.
#include "engine/scene/nine_slice.h"
#include "engine/scene/scene.h"
#include "engine/ui/text_field.h"

class InputFieldMultiLine : public Layer, public TextFieldDelegate {
public:
    static InputFieldMultiLine* create(const Size& size, const std::string& backgroundPicture, int fontSize);

    std::string getText() const { return m_text; }
    void setText(const std::string& text);  // within the limits; broken UTF-8 leaves the old text
    void setPlaceHolder(const std::string& text);
    bool getIsEditing() const { return m_field->isAttached(); }
    void openIME() { m_field->attachWithIME(); }
    void closeIME() { m_field->detachWithIME(); }

    virtual int getLineNumber() const { return m_lineCount; }
    virtual void setLineNumber(int lines);                      // to begin with
    void setShowLineNum(int lines) { m_maxLineCount = lines; }  // it grows up to here
    void setMaxChars(int count) { m_maxChars = count; }         // 0 or less: any number
    virtual bool getcalCharLen() const { return m_countBytes; }
    virtual void setcalCharLen(bool bytes) { m_countBytes = bytes; }  // the limit counts bytes
    virtual bool getOnlySingleLine() const { return m_singleLine; }
    virtual void setOnlySingleLine(bool single);  // refuses line breaks
    virtual std::string getDefaultText() const { return m_defaultText; }
    virtual void setDefaultText(const std::string& text) { m_defaultText = text; }  // replaces the text at every tap
    virtual int getTestId() const { return m_testId; }
    virtual void setTestId(int id) { m_testId = id; }

    void setReturnAction(std::function<void()> act) { m_returned = std::move(act); }  // at a desk, in place of a line break

    void setFontColor(const Color3B& color);
    void setBgVisible(bool visible) { m_background->setVisible(visible); }
    void resize(const Size& size);
    void setEnabled(bool enabled);
    bool getEnabled() const { return m_enabled; }
    void setTouchPriority(int) override {}

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    bool onTextFieldInsertText(TextFieldTTF*, const char* text, size_t bytes) override;
    bool onTextFieldDeleteBackward(TextFieldTTF*, const char* deleted, size_t bytes) override;
    void onTextFieldAttachWithIME(TextFieldTTF*) override;
    void onTextFieldDetachWithIME(TextFieldTTF*) override;
    void onTextFieldCaretMoved(TextFieldTTF*) override { layOut(); }

    // --- for features to come; nobody uses these yet
    void changeBG(const std::string& frameName);  // nothing when there is no such picture
    void addTargetedDelegate() { setTouchEnabled(true); }

private:
    void insert(size_t place, std::string_view text);
    bool insertCharacter(size_t place, std::string_view character);
    void layOut();
    void changeLineCount(int by);

    std::string m_text, m_placeholder, m_defaultText;
    int m_fontSize = 24, m_lineCount = 1, m_firstLineCount = 1, m_maxLineCount = 0, m_maxChars = 0, m_testId = 0;
    bool m_countBytes = false, m_singleLine = false, m_enabled = true;
    std::function<void()> m_returned;
    CCSafeObject<Scale9Sprite> m_background;
    CCSafeObject<TextFieldTTF> m_field;
    CCSafeObject<Label> m_label;
    CCSafeObject<Node> m_cursor;
};
