/*
 * A text field made of a picture and a label, with an input field that talks to the keyboard.
 * m_text holds the content; typing and deleting make a new string and pass it through setString(),
 * which applies the limit, updates the input field and has showText() redraw both labels. A tap
 * opens the keyboard, with an input bar on the running scene if that was asked for. When the
 * keyboard goes, the bar is taken down and the finished callback runs.
 */
#include "CCEditText.h"
#include "CCBLoadFile.h"
#include "CCLabelVQ.h"
#include "Ext/CCLoadSprite.h"
#include "engine/base/utf8.h"
#include "engine/scene/director.h"
#include "engine/text/label.h"
#include "engine/text/text_run.h"
#include "touchTests.h"

namespace {
constexpr int kBarOrder = 1000;
constexpr size_t kShownBytes = 2048;  // of a long text
constexpr float kEdge = 10;           // left and right of the text

Label* plainLabel(float size) {
    Label* label = Label::createWithSystemFont("", "Helvetica", size);
    label->setColor(kBoneColor);
    return label;
}

// In one line, as much of the text's end as there is room for, or what follows the caret when that stands before it.
void showEnd(Label* label, const std::string& text, float width, size_t caret) {
    std::u32string letters = toUtf32(text);
    // One letter for one, so the caret's index still fits.
    std::ranges::replace(letters, U'\n', U' ');
    const TextFont font = TextFont::choose("", label->getFontSize(), letters);
    size_t first = letters.size(), last = first;
    // Counts back from the end: with 100 points and letters 30 wide, three fit. If the caret
    // stands before them, the same count runs forward from the caret instead, with `width` still
    // untouched.
    for (float left = width; first > 0 && (left -= font.advance(letters[first - 1])) >= 0;) --first;
    if (caret < first)
        for (first = last = caret; last < letters.size() && (width -= font.advance(letters[last])) >= 0;) ++last;
    label->setString(toUtf8(std::u32string_view(letters).substr(first, last - first)));
}
}

bool CCEditText::init(const Size& size, const char* backgroundPicture, bool multiLine, bool showBar) {
    if (!Layer::init()) return false;
    setContentSize(size);
    m_background = CCLoadSprite::createScale9Sprite(backgroundPicture);
    m_background->setPreferredSize({size.width, size.height + 16});
    m_background->setAnchorPoint({0, multiLine ? 1 : 0.5f});
    m_background->setPosition(0, multiLine ? -size.height / 2 : 0);
    addChild(m_background);
    m_label = plainLabel(24);
    m_label->setAnchorPoint({0, multiLine ? 1 : 0.5f});
    m_label->setPosition(kEdge, multiLine ? -size.height / 2 - 8 : 0);
    addChild(m_label);
    m_field = TextFieldTTF::create();
    m_field->setDelegate(this);

    Layout layout = Layout::load("ccbi/EditTextView");
    bindLayout(layout);
    m_bar = layout.root();
    m_barLabel = plainLabel(30);
    m_barLabel->setAnchorPoint({0, 0.5f});
    m_barLabel->setPosition(16, m_bar->getContentSize().height / 2);
    m_bar->addChild(m_barLabel, 1);
    m_bar->setPosition(0, 220);
    (showBar ? m_bar.get() : m_background.get())->addChild(m_field);  // the keyboard stays below it
    setSingleLine(!multiLine);
    return true;
}

void CCEditText::bindLayout(const Layout& layout) { BIND_MEMBERS(m_bg, keyPressedBtnOk); }

void CCEditText::setFontColor(const Color3B& color) { m_label->setColor(color); }

void CCEditText::setFontSize(int size) {
    m_label->setFontSize(float(size));
    showText();
}

void CCEditText::setInputFlag(int flag) {
    m_kind.password = flag == password;
    m_field->setInputKind(m_kind);
    showText();
}

void CCEditText::setSingleLine(bool single) {
    // Only false does anything; the label width it sets is what showText() takes as the sign of
    // several lines.
    if (single) return;
    m_label->setDimensions(getContentSize().width - 2 * kEdge, getContentSize().height);
    m_label->setShrink(0.6f);
    showText();
}

void CCEditText::setString(const char* text) {
    // Null or broken UTF-8 leaves the old text in place. The limit counts letters, not bytes, and
    // 0 means none.
    if (!text || !Label::isUtf8(text)) return;
    m_text = m_maxLength > 0 ? toUtf8(std::u32string_view(toUtf32(text)).substr(0, m_maxLength)) : text;
    m_field->setString(m_text);
    showText();
}

void CCEditText::showText() {
    std::string shown = m_kind.password ? std::string(countUtf8(m_text), '*') : m_text;
    // The field's caret is a byte offset, while asterisks and showEnd() go by letters: after the
    // "é" of "éa" it is at byte 2 but letter 1.
    const size_t caret = countUtf8(std::string_view(m_text).substr(0, m_field->caret()));
    // At the end there is no need.
    if (m_field->caret() < m_text.size()) shown.insert(m_kind.password ? caret : m_field->caret(), "|");
    if (m_label->getDimensions().width > 0) m_label->setString(std::string(clampUtf8(shown, kShownBytes)));
    else showEnd(m_label, shown, getContentSize().width - 2 * kEdge, caret);
    showEnd(m_barLabel, shown, m_bar->getContentSize().width - 160, caret);  // the button stands beside it
}

// --- typing

bool CCEditText::onTextFieldInsertText(TextFieldTTF*, const char* text, size_t bytes) {
    std::string typed(text, bytes);
    if (typed == "\n") return false;  // closes the keyboard
    // With a limit of 10 and 8 letters, a pasted run of 5 is inserted whole and setString() then
    // cuts the result to 10. A field that is full ignores typing.
    if (m_maxLength <= 0 || countUtf8(m_text) < size_t(m_maxLength)) setString(std::string(m_text).insert(m_field->caret(), typed).c_str());
    return true;
}

bool CCEditText::onTextFieldDeleteBackward(TextFieldTTF*, const char*, size_t bytes) {
    // Capped at the caret, so deleting 3 bytes at offset 2 starts at 0.
    const size_t end = m_field->caret(), begin = clampUtf8(m_text, end - std::min(bytes, end)).size();
    setString(std::string(m_text).erase(begin, end - begin).c_str());
    return true;
}

void CCEditText::open() {
    // init() puts the field into the bar only if the bar is wanted, so its parent tells whether to
    // show it.
    if (m_field->getParent() == m_bar) Director::getInstance()->getRunningScene()->addChild(m_bar, kBarOrder);
    m_field->attachWithIME();
    // The local reference keeps the callback alive if it clears or replaces the member while it
    // runs.
    if (CCSafeObject<CallFunc> callback = m_beforeInput) callback->execute();
}

void CCEditText::onTextFieldDetachWithIME(TextFieldTTF*) {
    // Without cleanup, because the same bar is added again at the next open().
    m_bar->removeFromParentAndCleanup(false);
    showText();
    if (CCSafeObject<CallFunc> callback = m_finished) callback->execute();
}

bool CCEditText::onTouchBegan(Touch* touch, Event*) { return hasVisibleParents() && isTouchInside(m_background, touch); }

void CCEditText::onTouchEnded(Touch* touch, Event*) {
    if (!m_field->isAttached() && isTouchInside(m_background, touch)) open();
    else close();
}

// The back key closes the keyboard first; without one it is the window's.
void CCEditText::onKeyPressed(KeyCode, Event* event) {
    if (m_field->isAttached()) event->stopPropagation();
}

void CCEditText::onKeyReleased(KeyCode, Event* event) {
    // Closing waits for the release: if it came with the press, the release would find no keyboard
    // attached and go on to the window.
    if (!m_field->isAttached()) return;
    event->stopPropagation();
    close();
}

void CCEditText::onEnter() {
    Layer::onEnter();
    setTouchEnabled(true);
    setKeyboardEnabled(true);
}

void CCEditText::onExit() {
    // Cleared before close(), so that closing an open keyboard doesn't run the finished callback
    // while the node is leaving. Both have to be set again if the node comes back.
    m_finished = m_beforeInput = nullptr;
    close();
    setTouchEnabled(false);
    setKeyboardEnabled(false);
    Layer::onExit();
}
