#pragma once
// The device's keyboard. One target at a time has it. The host (window, driver, phone) feeds in what is typed and may show a keyboard
// on the screen. Then the target's level of the scene rises, just so far that the target's lower edge stands above the keyboard.
#include "engine/base/weak.h"
#include "engine/fwd.h"
#include <functional>
#include <string>

enum class InputMode { any, numeric, email };
enum class ReturnKey { normal, done, send, search, go };  // what the keyboard writes on it
struct TextInputKind {
    InputMode mode = InputMode::any;
    bool password = false, multiLine = false;
    ReturnKey returnKey = ReturnKey::normal;
};

enum class CaretMove { left, right, toStart, toEnd };

class TextInputTarget {  // a node
public:
    virtual ~TextInputTarget();
    virtual void textInserted(const std::string& text) = 0;  // "\n": the return key
    virtual void textDeletedBackward() = 0;                  // one character
    virtual bool caretMoved(CaretMove) { return false; }     // false: it is there already
    virtual void textInputGained() {}                        // there is room for it; again when the keyboard has changed its height
    virtual void textInputLost() {}                          // however; the screen is back in its place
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
    void close() { detach(m_target); }     // the player put the keyboard away
    void setKeyboardHeight(float points);  // of the one on the screen; 0: none
    float getKeyboardHeight() const { return m_height; }
    std::function<void(bool open, const TextInputKind& kind)> onChange;

    void makeRoom();  // again, for a target that has moved
    bool isScreenRaised() const { return bool(m_raised); }

private:
    TextInputTarget* m_target = nullptr;
    float m_height = 0, m_rise = 0;
    WeakObject<Node> m_raised;
};

size_t lastCharacter(const std::string& text);  // where it begins
