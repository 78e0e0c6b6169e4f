#pragma once
// A one-line field: tap it, type, and the return key ends it.
#include "engine/scene/nine_slice.h"
#include "engine/scene/scene.h"
#include "engine/text/label.h"
#include "engine/ui/control.h"
#include "engine/ui/text_input.h"

class EditBoxDelegate {
public:
    virtual ~EditBoxDelegate() = default;
    virtual void editBoxEditingDidBegin(EditBox*) {}
    virtual void editBoxEditingDidEnd(EditBox*) {}
    virtual void editBoxTextChanged(EditBox*, const std::string& /*text*/) {}
    virtual void editBoxReturn(EditBox*) {}  // editing ended, however
};

class EditBox : public Control, public TextInputTarget {
public:
    using ReturnType = ReturnKey;
    static EditBox* create(Size size = {}, Scale9Sprite* background = nullptr) { return createNode<EditBox>(size, background); }
    using Control::init;
    virtual bool init(Size size, Scale9Sprite* background);
    ~EditBox() override;

    void setText(const std::string& text);  // cut to the maximum length
    std::string getText() const;  // without the blanks at both ends, which nobody sees: keyboards add one to each word. A password is whole
    void setPlaceHolder(const std::string& text);
    const std::string& getPlaceHolder() const { return m_placeholder; }
    void setPlaceholderFontColor(Color3B color);
    void setFontSize(float points);
    void setFontColor(Color3B color);
    void setMaxLength(int characters) { m_maxLength = characters; }  // 0 or less: any
    void setInputMode(InputMode mode) { m_kind.mode = mode; }
    void setPassword(bool password);
    bool isPassword() const { return m_kind.password; }
    void setReturnType(ReturnType type) { m_kind.returnKey = type; }
    void setDelegate(EditBoxDelegate* delegate) { m_delegate = delegate; }

    void openKeyboard();
    void closeKeyboard() { TextInput::getInstance().detach(this); }

    void setContentSize(const Size& size) override;
    void textInserted(const std::string& text) override;
    void textDeletedBackward() override;
    void textInputLost() override;
    bool onTouchBegan(Touch*, Event*) override;
    void onTouchMoved(Touch*, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    void onKeyReleased(KeyCode, Event* event) override;
    void onExit() override;

protected:
    void needsLayout() override;

private:
    void changeTo(const std::string& text);
    void stopListening();
    std::string m_text, m_placeholder;
    Color3B m_color, m_placeholderColor{169, 182, 188};
    int m_maxLength = 0;
    TextInputKind m_kind;
    bool m_editing = false;
    EditBoxDelegate* m_delegate = nullptr;
    CCSafeObject<Scale9Sprite> m_background;
    CCSafeObject<Node> m_window;  // clips the text
    CCSafeObject<Label> m_label;
    CCSafeObject<LayerColor> m_cursor;
    CCSafeObject<TouchListener> m_outside;  // while typing
};
