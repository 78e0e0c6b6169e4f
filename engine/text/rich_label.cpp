/*
 * Turns markup into plain letters with colours, links and underlines, and lets links be tapped.
 * During each layout lettersToShow() strips the tags, notes a colour for every letter, and records
 * links and underlines as spans of letter indices. Once the lines are laid, forEachPlace() turns a
 * span into rectangles, on which drawing, hit testing and placeOfLink() all rest. A new layout
 * rebuilds the spans and drops a press under way, but targets stay with their link numbers.
 */
#include "rich_label.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "engine/base/values.h"
#include "engine/scene/clip.h"
#include "engine/scene/event.h"
#include "engine/text/label_run.h"
#include <charconv>

namespace {
constexpr char32_t kWordJoiner = 0x2060;  // shows nothing
constexpr float kFingerRoom = 8;          // a link may be missed by so much

struct Tag {
    enum Kind { none, color, underline, link } kind = none;
    bool closes = false;
    Color4B first, second;
};

bool readColor(std::string_view hex, Color4B& color) {
    uint32_t value = 0;
    // from_chars stops at the first character that is no hex digit, so the end must be reached as
    // well. In ff657c93, ff is the alpha and 65, 7c and 93 are red, green and blue.
    if (hex.size() != 8 || std::from_chars(hex.data(), hex.data() + 8, value, 16).ptr != hex.data() + 8) return false;
    color = {uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value), uint8_t(value >> 24)};
    return true;
}

// `inner` is what stands between the brackets.
Tag readTag(std::string_view inner) {
    Tag tag;
    tag.closes = inner.starts_with('/');
    if (tag.closes) inner.remove_prefix(1);
    if (inner == "u") tag.kind = Tag::underline;
    else if (tag.closes) tag.kind = inner == "color" ? Tag::color : inner == "link" ? Tag::link : Tag::none;
    else if (inner.starts_with("color=") && readColor(inner.substr(6), tag.first)) tag.kind = Tag::color;
    else if (inner == "link" || inner.starts_with("link ")) {
        tag.kind = Tag::link;
        // Grounds that the tag does not name stay transparent.
        tag.first = tag.second = {0, 0, 0, 0};
        // Each round drops everything through the next blank and reads the word after it. Unknown
        // words are passed over, but a bad colour makes the whole bracket plain text.
        for (size_t blank = inner.find(' '); blank != inner.npos; blank = inner.find(' ')) {
            inner.remove_prefix(blank + 1);
            std::string_view word = inner.substr(0, inner.find(' '));
            if (word.starts_with("bg=") && !readColor(word.substr(3), tag.first)) tag.kind = Tag::none;
            if (word.starts_with("bg_click=") && !readColor(word.substr(9), tag.second)) tag.kind = Tag::none;
        }
    }
    return tag;
}

// As the largest index it also works unclosed: cut to a line's end, such a span runs on to the end
// of the text.
constexpr size_t kOpen = SIZE_MAX;  // not closed yet

// Closes the innermost open span, searching from the back. A closing tag with nothing open changes
// no span.
template <class Spans> void closeLast(Spans& spans, size_t at) {
    for (auto span = spans.rbegin(); span != spans.rend(); ++span)
        if (span->end == kOpen) {
            span->end = at;
            return;
        }
}
}

std::string richText::escape(const std::string& typed) {
    std::string joiner;
    appendUtf8(joiner, kWordJoiner);
    // With the joiner behind the bracket, what follows matches no tag name in readTag(), so the
    // bracket is shown.
    return replaceAll(typed, "[", "[" + joiner);
}

CCRichLabelTTF* CCRichLabelTTF::create(const std::string& markup, const std::string& face, float fontSize, Size dimensions,
                                       TextHAlignment horizontal, TextVAlignment vertical, Color3B fill) {
    auto* label = autoreleased(new CCRichLabelTTF());
    label->m_fill = fill;
    label->setSystemFontName(face);
    label->setFontSize(fontSize);
    label->setDimensions(dimensions.width, dimensions.height);
    label->setAlignment(horizontal, vertical);
    // Comes last, so that the markup is read once, with font, box and fill in place.
    label->setString(markup);
    return label;
}

void CCRichLabelTTF::setColor(const Color3B& fill) {
    // The fill is written into the letter colours, so the markup must be read again. It is not
    // passed on as the label's own colour, which would multiply the letters a second time.
    m_fill = fill;
    layOut();
}

void CCRichLabelTTF::lettersToShow(std::u32string& text) {
    // The fill lies at the bottom of the stack and is never popped, so back() is valid even after
    // surplus closing tags.
    m_openColors.assign(1, m_fill);
    m_letterColors.clear();
    m_links.clear();
    m_underlines.clear();
    m_pressed = -1;
    constexpr size_t kLongestTag = 100;
    for (size_t at = 0; at < m_text.size() && text.size() < Run::kMostLetters;) {
        // Limits the search for a closing bracket, so that a long text full of open ones is not
        // scanned to its end for each. A tag of more than 100 bytes shows as text.
        const std::string_view rest = std::string_view(m_text).substr(at, kLongestTag);
        const size_t close = rest[0] == '[' ? rest.find(']') : rest.npos;
        Tag tag = close == rest.npos ? Tag() : readTag(rest.substr(1, close - 1));
        // Only one letter is taken here, not the whole bracket, so a tag further in still counts:
        // in "[a[u]" the first two characters show and the underline begins.
        if (tag.kind == Tag::none) {
            Utf8Char letter = decodeUtf8(m_text, at);
            at += letter.length;
            text += letter.code;
            m_letterColors.push_back(m_openColors.back());
            continue;
        }
        at += close + 1;
        if (tag.kind == Tag::color && !tag.closes) m_openColors.push_back(tag.first);
        if (tag.kind == Tag::color && tag.closes && m_openColors.size() > 1) m_openColors.pop_back();
        // text.size() is the index of the next letter: "a[u]bc[/u]" gives the span 1 to 3, its end
        // excluded. This needs `text` to arrive empty.
        if (tag.kind == Tag::underline && !tag.closes) m_underlines.push_back({text.size(), kOpen});
        if (tag.kind == Tag::underline && tag.closes) closeLast(m_underlines, text.size());
        if (tag.kind == Tag::link && !tag.closes) m_links.push_back({{text.size(), kOpen}, tag.first, tag.second});
        if (tag.kind == Tag::link && tag.closes) closeLast(m_links, text.size());
    }
}

template <class Call> void CCRichLabelTTF::forEachPlace(const Span& span, Call call) const {
    float height = m_run->font.lineHeight();
    for (const TextRun::Line& line : m_run->text.lines) {
        size_t first = std::max(span.first, line.first), end = std::min(span.end, line.end);
        // Lines outside the span give no rectangle, and neither does a span without letters.
        if (first >= end) continue;
        const TextRun::Letter &from = m_run->text.letters[first], &last = m_run->text.letters[end - 1];
        const float left = std::min(from.x, last.x);  // some words run to the left
        const float right = std::max(from.x + m_run->font.advance(from.code), last.x + m_run->font.advance(last.code));
        call(Rect(m_run->corner.x + left, m_run->corner.y - from.y - height, right - left, height));
    }
}

Rect CCRichLabelTTF::placeOfLink(int index) const {
    if (index < 0 || index >= getLinkCount()) return {};
    std::optional<Rect> first;
    // value_or keeps the first line's rectangle and ignores later ones.
    forEachPlace(m_links[index], [&](const Rect& place) { first = first.value_or(place); });
    return first.value_or(Rect());
}

// The nearest: of two links in neighbouring lines, each is within the other's room for a finger.
int CCRichLabelTTF::linkAt(Vec2 worldPoint) const {
    const Vec2 point = convertToNodeSpace(worldPoint);
    int nearest = -1;
    float least = kFingerRoom;
    for (int i = 0; i < getLinkCount(); ++i)
        forEachPlace(m_links[i], [&](const Rect& place) {
            // The largest of the four is the distance to the farthest missed side, and negative
            // within the rectangle: 3 to the left and 5 below gives 5.
            float distance =
                std::max({place.getMinX() - point.x, point.x - place.getMaxX(), place.getMinY() - point.y, point.y - place.getMaxY()});
            // Room shrinks to the nearest found so far, so a hit inside a link beats a near miss
            // of its neighbour; on a tie the later link wins.
            if (distance > least) return;
            least = distance;
            nearest = i;
        });
    return nearest;
}

void CCRichLabelTTF::setLinkTarget(int index, CallFunc* callback) {
    // Targets are replaced but never removed, so one listener, added with the first, serves all
    // links.
    if (m_targets.empty()) {
        TouchListener* listener = TouchListener::create();
        listener->onTouchBegan = [this](Touch* touch, Event*) {
            int link = hasVisibleParents() && !isClippedAway(this, touch->getLocation()) ? linkAt(touch->getLocation()) : -1;
            // A link without a target does not take the touch.
            if (!m_targets.count(link)) return false;
            m_pressed = link;
            return true;
        };
        listener->onTouchMoved = [this](Touch* touch, Event*) {
            // Once the finger has moved too far for a tap, the press is dropped and lifting it
            // calls nothing.
            if (!touch->isTap()) m_pressed = -1;
        };
        listener->onTouchCancelled = [this](Touch*, Event*) { m_pressed = -1; };
        listener->onTouchEnded = [this](Touch*, Event*) {
            // Cleared before the callback runs, so the link is already at rest if that lays out or
            // draws the label.
            int link = std::exchange(m_pressed, -1);
            auto target = m_targets.find(link);
            if (target == m_targets.end()) return;
            // Holds the callback while it runs, even if it sets another target for its own link.
            CCSafeObject<CallFunc> callback = target->second;
            callback->setObject(Integer::create(link));
            callback->execute();
        };
        EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(listener, this);
    }
    m_targets[index] = callback;
}

void CCRichLabelTTF::draw(Renderer& renderer, const Affine& transform) {
    auto fill = [&](const Rect& place, Color4B color) {
        uint8_t alpha = uint8_t(color.a * getDisplayedOpacity() / 255);
        if (alpha) renderer.quad({}, transform, place, {0, 0, 1, 1}, packColor({color.r, color.g, color.b}, alpha));
    };
    // Grounds go below the letters, underlines on top of them.
    for (int i = 0; i < getLinkCount(); ++i) {
        Color4B ground = i == m_pressed ? m_links[i].pressedGround : m_links[i].ground;
        if (ground.a) forEachPlace(m_links[i], [&](const Rect& place) { fill(place, ground); });
    }
    Label::draw(renderer, transform);
    // At size 30 the line is 2 thick, and its upper edge lies thickness + 0.5 = 2.5 under the
    // baseline.
    float thickness = std::max(1.f, std::round(m_run->font.size / 16)),
          below = m_run->font.lineHeight() - m_run->font.baseline() - 2 * thickness - 0.5f;
    for (const Span& span : m_underlines)
        forEachPlace(span, [&](const Rect& place) {
            // The whole underline takes the colour of its first letter. The index is valid because
            // a span without letters gets no rectangle.
            fill({place.origin + Vec2(0, below), {place.size.width, thickness}}, m_letterColors[span.first]);
        });
}

Size CCImage_richlabel::measureRichString(const char* markup, const char* face, float fontSize, float maxWidth, float shadowOffsetX,
                                          float shadowOffsetY, float strokeSize) {
    if (!markup) return {};
    // Takes the size of the lines, not the content size, which would be `maxWidth` even for a
    // short text.
    Size size = CCRichLabelTTF::create(markup, face ? face : "", fontSize, {maxWidth, 0})->getTextSize();
    // The stroke counts on both sides, the shadow once whatever its direction: 100 by 20 with a
    // shadow of 2 and -2 and a stroke of 1 gives 104 by 24.
    return {size.width + std::abs(shadowOffsetX) + 2 * strokeSize, size.height + std::abs(shadowOffsetY) + 2 * strokeSize};
}
