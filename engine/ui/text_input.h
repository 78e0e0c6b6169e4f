#pragma once
// The device's keyboard. One target at a time has it. The host (window, driver, phone) feeds in what is typed and may show a keyboard
// on the screen; whoever wants to make room for that hears notices.
#include "engine/base/geometry.h"
#include <functional>
#include <string>
#include <vector>

struct KeyboardInfo {
    Rect begin, end;  // where it stands before and afterwards, in window points
    float duration = 0;
};

class KeyboardDelegate {
public:
    virtual ~KeyboardDelegate();
    virtual void keyboardWillShow(KeyboardInfo&) {}
    virtual void keyboardDidShow(KeyboardInfo&) {}
    virtual void keyboardWillHide(KeyboardInfo&) {}
    virtual void keyboardDidHide(KeyboardInfo&) {}
};

enum class InputMode { any, numeric, email };
enum class ReturnKey { normal, done, send, search, go };  // what the keyboard writes on it
struct TextInputKind {
    InputMode mode = InputMode::any;
    bool password = false, multiLine = false;
    ReturnKey returnKey = ReturnKey::normal;
};

enum class CaretMove { left, right, toStart, toEnd };

class TextInputTarget {
public:
    virtual ~TextInputTarget();
    virtual void textInserted(const std::string& text) = 0;  // "\n": the return key
    virtual void textDeletedBackward() = 0;                  // one character
    virtual bool caretMoved(CaretMove) { return false; }     // false: it is there already
    virtual void textInputLost() {}                          // closed by the player, or another target has it now
};

class TextInput {
public:
    static TextInput& getInstance();

    void attach(TextInputTarget* target, TextInputKind kind = {});
    void detach(TextInputTarget* target);  // nothing when another one has it
    TextInputTarget* getTarget() const { return m_target; }

    // From the host.
    void insertText(const std::string& text);
    void deleteBackward();
    void deleteForward();
    void moveCaret(CaretMove move);
    void close();                                         // the player put the keyboard away
    void setKeyboardHeight(float points);                 // of the one on the screen; 0: none
    float getKeyboardHeight() const { return m_height; }  // for who takes over an open one: no notice comes then
    std::function<void(bool open, const TextInputKind& kind)> onChange;

    void addKeyboardDelegate(KeyboardDelegate* delegate);
    void removeKeyboardDelegate(KeyboardDelegate* delegate);

private:
    void tellDelegates(bool show);
    TextInputTarget* m_target = nullptr;
    std::vector<KeyboardDelegate*> m_delegates;
    float m_height = 0;
};

size_t lastCharacter(const std::string& text);  // where it begins
