#include "InputFieldMultiLine.h"
#include "CCLabelVQ.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/notices.h"
#include "engine/base/utf8.h"
#include "engine/scene/actions.h"
#include "engine/text/label.h"
#include "engine/text/text_run.h"
#include "touchTests.h"

namespace {
constexpr float kTextInset = 10;  // left and right of the text
constexpr float kCorner = 13;     // of the background, which keeps its shape
constexpr uint8_t kHintOpacity = 150;
constexpr float kSeenBelowCursor = 60;

Node* makeCursor(float height) {
    auto* cursor = LayerColor::create(kBoneColor, 4, height);
    cursor->runAction(RepeatForever::create(
        Sequence::create(FadeIn::create(0.1f), DelayTime::create(0.6f), FadeOut::create(0.1f), DelayTime::create(0.4f))));
    cursor->setVisible(false);
    return cursor;
}
}

InputFieldMultiLine* InputFieldMultiLine::create(const Size& size, const std::string& backgroundPicture, int fontSize) {
    auto* field = createNode<InputFieldMultiLine>();
    field->m_fontSize = fontSize;
    field->m_background = CCLoadSprite::createScale9Sprite(backgroundPicture);
    field->m_background->setInsets(kCorner, kCorner, kCorner, kCorner);
    field->m_background->setAnchorPoint({0, 0});
    field->addChild(field->m_background);
    field->m_label = Label::createWithSystemFont("", "Helvetica", float(fontSize));
    field->m_label->setAnchorPoint({0, 1});
    field->m_label->setColor(kBoneColor);
    field->m_label->setShrink(0.6f);  // a long placeholder
    field->addChild(field->m_label, 1);
    field->m_cursor = makeCursor(float(fontSize));
    field->addChild(field->m_cursor, 1);
    field->m_field = TextFieldTTF::create();
    field->m_field->setInputKind({InputMode::any, false, true});
    field->m_field->setDelegate(field);
    field->addChild(field->m_field, 10, 1);
    field->resize(size);
    field->setTouchEnabled(true);
    return field;
}

// --- looks

void InputFieldMultiLine::resize(const Size& size) {
    setContentSize(size);
    m_background->setPreferredSize(size);
    layOut();
}

void InputFieldMultiLine::changeBG(const std::string& frameName) {
    SpriteFrame* frame = CCLoadSprite::getSF(frameName);
    if (!frame) return;
    m_background->setSpriteFrame(frame);
    m_background->setInsets(kCorner, kCorner, kCorner, kCorner);
    m_background->setPreferredSize(getContentSize());
}

void InputFieldMultiLine::setFontColor(const Color3B& color) {
    m_label->setColor(color);
    m_cursor->setColor(color);
}

void InputFieldMultiLine::setPlaceHolder(const std::string& text) {
    m_placeholder = text.starts_with('\n') ? text.substr(1) : text;
    layOut();
}

void InputFieldMultiLine::setEnabled(bool enabled) {
    m_enabled = enabled;
    m_background->setColor(enabled ? Color3B(255, 255, 255) : Color3B(128, 128, 128));
}

void InputFieldMultiLine::setLineNumber(int lines) {
    m_lineCount = m_firstLineCount = std::max(lines, 1);
    if (m_maxLineCount == 0) m_maxLineCount = m_lineCount;
    layOut();
}

void InputFieldMultiLine::setOnlySingleLine(bool single) {
    m_singleLine = single;
    // The return key closes the keyboard then.
    m_field->setInputKind({InputMode::any, false, !single});
}

void InputFieldMultiLine::changeLineCount(int by) {
    int step = int(getContentSize().height / float(m_lineCount)) * by;
    m_lineCount += by;
    Size size{getContentSize().width, getContentSize().height + float(step)};
    setContentSize(size);
    m_background->setPreferredSize(size);
    postNotification("msg_input_add_line", Integer::create(step));
}

void InputFieldMultiLine::layOut() {
    std::u32string text = toUtf32(m_text);
    TextFont font = TextFont::choose("", float(m_fontSize), text);
    std::vector<TextRun::Line> lines = TextRun().lay(text, font, getContentSize().width - 2 * kTextInset).lines;
    while (m_lineCount < std::min(int(lines.size()), m_maxLineCount)) changeLineCount(1);
    while (m_lineCount > std::max(int(lines.size()), m_firstLineCount)) changeLineCount(-1);

    m_field->setString(m_text);
    const size_t caret = countUtf8(std::string_view(m_text).substr(0, m_field->caret()));
    size_t caretLine = lines.size() - std::min<size_t>(lines.size(), 1);
    while (caretLine > 0 && size_t(lines[caretLine].first) > caret) --caretLine;

    // The last ones that there is room for, or those from the caret on.
    const size_t room = size_t(m_lineCount), top = std::min(lines.size() - std::min(lines.size(), room), caretLine);
    std::string shown;
    for (size_t i = top; i < std::min(lines.size(), top + room); ++i) {
        // With the blanks at its end, for the cursor.
        bool last = i + 1 == lines.size();
        shown += toUtf8(std::u32string_view(text).substr(lines[i].first, (last ? text.size() : lines[i].end) - lines[i].first)) +
                 (last || i + 1 == top + room ? "" : "\n");
    }
    bool hint = m_text.empty() && !getIsEditing();
    float pitch = getContentSize().height / float(m_lineCount), spacing = pitch - font.lineHeight();
    m_label->setLineSpacing(spacing);
    m_label->setShrinkWidth(hint ? getContentSize().width - 2 * kTextInset : 0);
    m_label->setString(hint ? m_placeholder : shown);
    m_label->setOpacity(hint ? kHintOpacity : 255);
    m_label->setPosition(kTextInset, getContentSize().height - spacing / 2);
    float x = kTextInset;
    for (size_t i = lines.empty() ? 0 : lines[caretLine].first; i < caret; ++i) x += font.advance(text[i]);
    m_cursor->setPosition(std::min(x, getContentSize().width - kTextInset),
                          m_label->getPositionY() - pitch * float(caretLine - top) - (font.lineHeight() + float(m_fontSize)) / 2);
    m_cursor->setVisible(getIsEditing());
    // The keyboard may cover the end of a high field, but not where one types.
    m_field->setPositionY(std::max(0.f, m_cursor->getPositionY() - kSeenBelowCursor));
    if (getIsEditing()) TextInput::getInstance().makeRoom();
}

// --- text

void InputFieldMultiLine::setText(const std::string& text) {
    if (!Label::isUtf8(text)) return;
    m_text.clear();
    m_field->setString("");  // the caret goes to the end
    insert(0, text);
}

void InputFieldMultiLine::insert(size_t place, std::string_view text) {
    const size_t behind = m_text.size() - place;
    for (size_t at = 0; at < text.size();) {
        size_t length = size_t(decodeUtf8(text, at).length);
        if (!insertCharacter(m_text.size() - behind, text.substr(at, length))) break;
        at += length;
    }
    layOut();
}

// False when there is no more room. Line breaks that aren't wanted, and what shows nothing, are left out.
bool InputFieldMultiLine::insertCharacter(size_t place, std::string_view character) {
    bool lineBreak = character == "\n";
    if (lineBreak ? m_singleLine || std::string_view(m_text).substr(0, place).ends_with('\n') : uint8_t(character[0]) < ' ') return true;
    int length = int(m_countBytes ? m_text.size() : countUtf8(m_text));
    if (m_maxChars > 0 && length >= m_maxChars) return false;
    m_text.insert(place, character);
    postNotification(notice::textTyped, Integer::create(length));
    return true;
}

static bool isAtDesk() { return TextInput::getInstance().getKeyboardHeight() == 0; }  // no keyboard on the screen

bool InputFieldMultiLine::onTextFieldInsertText(TextFieldTTF*, const char* text, size_t bytes) {
    std::string_view typed(text, bytes);
    if (m_singleLine && typed == "\n") return false;
    if (typed == "\n" && m_returned && isAtDesk()) {
        m_returned();
        return true;
    }
    if (Label::isUtf8(typed)) insert(m_field->caret(), typed);
    return true;
}

bool InputFieldMultiLine::onTextFieldDeleteBackward(TextFieldTTF*, const char*, size_t bytes) {
    const size_t end = m_field->caret(), begin = clampUtf8(m_text, end - std::min(bytes, end)).size();
    m_text.erase(begin, end - begin);
    postNotification(notice::textTyped, Integer::create(int(countUtf8(m_text))));
    layOut();
    return true;
}

// --- keyboard

// Beside the field a touch ends the typing. One that puts a keyboard away does nothing else.
bool InputFieldMultiLine::onTouchBegan(Touch* touch, Event*) {
    const bool inside = hasVisibleParents() && isTouchInside(this, touch), hadKeyboard = getIsEditing() && !isAtDesk();
    if (inside && m_enabled) return true;
    closeIME();
    return hadKeyboard && !inside;
}

void InputFieldMultiLine::onTouchEnded(Touch* touch, Event*) {
    if (!touch->isTap() || !isTouchInside(this, touch)) return;
    if (!m_defaultText.empty()) setText(m_defaultText);
    openIME();
}

void InputFieldMultiLine::onTextFieldAttachWithIME(TextFieldTTF*) {
    layOut();
    postNotification(notice::keyboardOpened);
}

// However the keyboard went away. Windows check and take the text when they hear of it.
void InputFieldMultiLine::onTextFieldDetachWithIME(TextFieldTTF*) {
    layOut();
    postNotification(notice::keyboardClosed);
}
