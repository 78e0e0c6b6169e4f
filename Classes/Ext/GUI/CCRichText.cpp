/*
 * Lays out texts, pictures and nodes in lines, and can reveal a speech letter by letter. Edits
 * call changed, and the next visit runs formatText if m_dirty is set: it sorts the elements into
 * m_lines, then placeRenderers gives them their positions. m_words outlives the layout, since
 * setShownLetters needs to know at which letter each label begins. For a speech this node is only
 * the driver: beginSpeech puts a second CCRichText into the host, and update tells that one how
 * much to show.
 */
#include "CCRichText.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/utf8.h"
#include "engine/scene/sprite.h"
#include "engine/text/label.h"
#include "engine/text/text_run.h"

namespace {
constexpr Size kSpeechSize{520, 80};
constexpr Color3B kPlain{0, 0, 0}, kHighlight{0, 170, 0};  // on paper
constexpr char kMark = '$';

// The ending alone decides between a bitmap font and the system's.
bool isFontFile(const std::string& name) { return name.ends_with(".fnt"); }

Label* makeLabel(const std::string& text, const CCRichElementText& element) {
    return isFontFile(element.fontName) ? Label::createWithBMFont(element.fontName, text, element.fontSize)
                                        : Label::createWithSystemFont(text, element.fontName, element.fontSize);
}
}

bool CCRichText::init() {
    setAnchorPoint(kAnchorMiddle);
    initRenderer();
    return true;
}

void CCRichText::initRenderer() {
    m_container = Node::create();
    m_container->setAnchorPoint(kAnchorMiddle);
    addChild(m_container);
}

// --- elements

void CCRichText::insertElement(CCRichElement* element, int index) {
    if (!element) return logWarn("The object should not be nullptr");
    // An index equal to the count is allowed and appends.
    if (index < 0 || index > int(m_elements.size())) return logWarn("Invalid index!");
    m_elements.insert(m_elements.begin() + index, element);
    changed();
}

void CCRichText::removeElement(int index) {
    if (index < 0 || index >= int(m_elements.size())) return logWarn("Invalid index!");
    m_elements.erase(m_elements.begin() + index);
    changed();
}

void CCRichText::removeElement(CCRichElement* element) {
    if (!element) return logWarn("The object should not be nullptr");
    // Removes the element from every place where it was inserted.
    std::erase_if(m_elements, [element](auto& held) { return held.get() == element; });
    changed();
}

void CCRichText::setVerticalSpace(float space) {
    m_verticalSpace = space;
    changed();
}

void CCRichText::ignoreContentAdaptWithSize(bool ignore) {
    // True means one line without breaks, whose size follows its contents; false breaks at the
    // width that was set.
    if (m_oneLine == ignore) return;
    m_oneLine = ignore;
    changed();
}

void CCRichText::setContentSize(const Size& size) {
    m_customSize = size;
    Node::setContentSize(size);
    changed();
}

void CCRichText::setShownLetters(size_t count) {
    m_shownLetters = count;
    // A label that begins at letter 10 shows 4 letters when the count is 14, and none when it is
    // 10 or less. The count is kept for labels that a later layout makes.
    for (Words& words : m_words) words.label->setShownLetters(count > words.first ? count - words.first : 0);
}

bool CCRichText::isEnglish(const std::string& text) {
    return std::ranges::all_of(text, [](char c) { return uint8_t(c) < 0x80; });
}

// --- layout

void CCRichText::formatText() {
    if (!m_dirty) return;
    m_dirty = false;
    m_container->removeAllChildrenWithCleanup(false);  // nodes of others go on moving
    m_lines.clear();
    m_words.clear();
    m_letters = 0;
    // There must be a line before the first element, because the code below looks at the last one.
    addNewLine();
    for (auto& element : m_elements) {
        if (element->type == CCRichElement::text) {
            placeText(static_cast<CCRichElementText&>(*element));
            continue;
        }
        Node* node = element->type == CCRichElement::image ? Sprite::create(static_cast<CCRichElementImage&>(*element).filePath)
                                                           : static_cast<CCRichElementCustomNode&>(*element).node.get();
        if (!node) continue;
        float width = node->getContentSize().width;
        // A picture too wide for the rest of the line moves to the next, but one wider than a
        // whole line stays on an empty one, as a new line would not help.
        if (!m_oneLine && m_leftSpace < width && !m_lines.back().empty()) addNewLine();
        place(node, *element, width);
    }
    placeRenderers();
    // The labels are new and know nothing of the count yet.
    setShownLetters(m_shownLetters);
}

void CCRichText::addNewLine() {
    m_leftSpace = m_customSize.width;
    m_lines.emplace_back();
}

void CCRichText::place(Node* renderer, const CCRichElement& element, float width) {
    renderer->setColor(element.color);
    renderer->setOpacity(element.opacity);
    // May fall below 0 when something is wider than the line.
    m_leftSpace -= width;
    m_lines.back().push_back({renderer, width});
}

void CCRichText::placeText(const CCRichElementText& element) {
    // Letters, not bytes, so that positions here match those of setShownLetters.
    std::u32string text = toUtf32(element.content);
    if (m_oneLine) {
        Label* label = makeLabel(element.content, element);
        m_words.push_back({label, m_letters});
        m_letters += text.size();
        return place(label, element, label->getContentSize().width);
    }
    // Used for measuring only; the labels are made with the element's own font.
    TextFont font = TextFont::choose(isFontFile(element.fontName) ? element.fontName : "", element.fontSize, text);
    for (size_t from = 0; from < text.size();) {
        bool begun = !m_lines.back().empty();
        // The space left may be 0 or less, so at least 1 is passed. If the line has begun,
        // breakLine may take nothing and the text tries again on a new line; on an empty line it
        // has to take something, or this loop would not end.
        LineBreak line = breakLine(text, from, font, std::max(m_leftSpace, 1.f), begun);
        // True for the last piece of a run, whose line stays open for the next element. After
        // "ab\n" it is false, so what follows starts on a new line.
        bool ends = line.next == text.size() && text.back() != '\n';
        // Blanks at the end of a run lead over to the next one.
        size_t end = ends ? text.size() : line.end;
        // An empty line has its height, too.
        if (end > from || (!begun && text[from] == '\n')) {
            Label* label = makeLabel(toUtf8(std::u32string_view(text).substr(from, end - from)), element);
            m_words.push_back({label, m_letters + from});
            // Measured up to the place behind the last letter, which is where the next run begins.
            place(label, element, label->positionOfLetter(end - from).x);
        }
        if (ends) break;
        addNewLine();
        // Nothing fitted on the old line. If only blanks are left, this reaches the end of the
        // text and the loop is over.
        if (line.next == from)
            line.next = std::min(text.find_first_not_of(U' ', from), text.size());  // no blank begins a line that was broken
        from = line.next;
    }
    // Blanks and line ends that got no label count too, so the numbers agree with those of the
    // whole text.
    m_letters += text.size();
}

void CCRichText::placeRenderers() {
    Size size = m_oneLine ? Size() : m_customSize;
    // Heights are counted from the bottom, so the lines start at the top and go down. In a box 80
    // high, lines of 22 with a space of 4 stand at 54 and 28; further ones may go below 0.
    float y = size.height;
    for (auto& line : m_lines) {
        float height = 0, x = 0;
        for (Placed& placed : line) height = std::max(height, placed.node->getContentSize().height);
        if (!m_oneLine) y -= height + m_verticalSpace;
        for (Placed& placed : line) {
            placed.node->setAnchorPoint({0, 0});
            placed.node->setPosition(x, y);
            // A node handed in may still hang on another parent; without cleanup its actions go
            // on.
            if (placed.node->getParent()) placed.node->removeFromParentAndCleanup(false);
            m_container->addChild(placed.node);
            x += placed.width;
        }
        if (m_oneLine) size = {std::max(size.width, x), std::max(size.height, height)};
    }
    m_lines.clear();
    m_container->setContentSize(size);
    // The base's call, because the one of this class would take the size for one that was set and
    // ask for another layout.
    Node::setContentSize(size);
    // The container is anchored in its middle, so half the size lays it exactly over this node.
    m_container->setPosition(size.width / 2, size.height / 2);
}

void CCRichText::visit(Renderer& renderer, const Affine& parent, bool parentMoved) {
    // Before the children are visited, so a change is seen in the same frame. Until then the
    // content size is that of the last layout.
    formatText();
    Node::visit(renderer, parent, parentMoved);
}

// --- speeches

std::vector<std::string> CCRichText::getNormalizedVector(const std::string& text) {
    std::vector<std::string> pieces;
    for (std::string_view piece : splitText(text, "$")) pieces.emplace_back(piece);
    return pieces;
}

CCRichText* CCRichText::createWithHighlight(const std::vector<std::string>& pieces) {
    CCRichText* text = create();
    text->ignoreContentAdaptWithSize(false);
    text->setContentSize(kSpeechSize);
    // Odd pieces stood between two marks: "Hi $Bob$!" gives "Hi ", "Bob" and "!", and only piece 1
    // is highlighted.
    for (size_t i = 0; i < pieces.size(); ++i)
        text->pushBackElement(CCRichElementText::create(int(i), i % 2 ? kHighlight : kPlain, 255, pieces[i], "Helvetica", 22));
    return text;
}

void CCRichText::createWithHighlightWithInterval(const std::string& text, float, Node* host) {
    m_highlightText = text;
    m_host = host;
    m_revealed = 0;
    // Otherwise onEnter begins it. The interval is not used: the pace is one letter an update.
    if (isRunning()) beginSpeech();
}

bool CCRichText::onAnimationFinishedAhead() {
    // True if there was something left to reveal, false if the speech was already out. The next
    // update shows the rest.
    if (m_revealed >= m_highlightText.size()) return false;
    m_revealed = m_highlightText.size();
    return true;
}

void CCRichText::onEnter() {
    Node::onEnter();
    beginSpeech();
}

// It is laid out once, whole, so no word jumps to the next line while it grows.
void CCRichText::beginSpeech() {
    if (!m_host) return;
    m_revealed = 0;
    // The name marks the speech, so a new one replaces the old in the same host.
    if (Node* old = m_host->getChildByName("CCRichText")) m_host->removeChild(old);
    m_speech = createWithHighlight(getNormalizedVector(m_highlightText));
    m_speech->setName("CCRichText");
    // Hidden before it is added, so the whole text does not flash up.
    m_speech->setShownLetters(0);
    m_host->addChild(m_speech);
    scheduleUpdate();
}

void CCRichText::update(float) {
    if (!m_speech) return;
    std::string_view shown = std::string_view(m_highlightText).substr(0, m_revealed);
    // m_revealed counts bytes of the text with its marks, but the labels hold none. After 5 bytes
    // of "Hi $Bob$!" there are 5 letters less 1 mark, so 4 are shown: "Hi B".
    m_speech->setShownLetters(countUtf8(shown) - size_t(std::count(shown.begin(), shown.end(), kMark)));
    // Checked after showing, so the last letter, or the rest after onAnimationFinishedAhead, still
    // appears before the updates stop.
    if (m_revealed >= m_highlightText.size()) return unscheduleUpdate();
    // Goes on by a whole letter, so the part cut out above does not end inside one.
    m_revealed += decodeUtf8(m_highlightText, m_revealed).length;
}
