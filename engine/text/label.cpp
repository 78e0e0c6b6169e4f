/*
 * Lays out a label's text and draws it from letter pictures. A changed text or setting runs
 * layOut() at once: it gathers the letters, chooses a font, shrinks the size until the lines fit
 * and sets the content size. Pictures wait until draw() finds the label in view and calls paint(),
 * which keeps its list until the layout, the picture size or the font's generation changes. Both
 * halves share m_run, where a picture size of 0 marks the list as stale.
 */
#include "label.h"
#include "engine/base/utf8.h"
#include "engine/scene/director.h"
#include "engine/text/label_run.h"
#include "engine/text/system_font.h"

namespace {
constexpr Color4B kBorderColor{0x14, 0x18, 0x1b};  // as painted in the bitmap fonts
constexpr float kShrinkStep = 0.03f;
constexpr float kSteadyPictures = 4;  // a size on screen that lasts gets pictures of its own

bool isFontFile(const std::string& name) { return name.ends_with(".fnt"); }
}

Label::Label() : m_run(std::make_unique<Run>()) { setAnchorPoint(kAnchorMiddle); }
// Defined here because Run is only declared in the header, and unique_ptr needs the whole type to
// delete it.
Label::~Label() = default;

// Size and text are set directly, so that the one layout comes with the font.
Label* Label::createWithBMFont(const std::string& fontFile, const std::string& text, float fontSize) {
    Label* label = autoreleased(new Label());
    label->m_fontSize = fontSize;
    label->m_text = text;
    label->setBMFontFilePath(fontFile);
    return label;
}

Label* Label::createWithSystemFont(const std::string& text, const std::string&, float fontSize) {
    Label* label = autoreleased(new Label());
    label->m_fontSize = fontSize;
    label->m_text = text;
    label->layOut();
    return label;
}

void Label::setString(const std::string& text) {
    if (text == m_text) return;
    m_text = text;
    layOut();
}

bool Label::isUtf8(std::string_view text) {
    for (size_t at = 0; at < text.size();) {
        Utf8Char letter = decodeUtf8(text, at);
        // A genuine U+FFFD takes three bytes in UTF-8, so one of length 1 stands for a broken
        // byte.
        if (letter.code == 0xFFFD && letter.length == 1) return false;
        at += letter.length;
    }
    return true;
}

void Label::setBMFontFilePath(const std::string& fontFile) {
    // The name stays even when the font fails to load; layOut() tells TextFont::choose that one
    // was asked for.
    m_fontFile = fontFile;
    m_run->fontOfFile = fontFile.empty() ? nullptr : BitmapFont::load(fontFile);
    layOut();
}

void Label::setSystemFontName(const std::string&) { setBMFontFilePath(""); }

void Label::setSystemFontOnly(bool on) {
    m_systemOnly = on;
    layOut();
}

void Label::setFontSize(float points) {
    m_fontSize = points;
    layOut();
}

void Label::setDimensions(float width, float height) {
    m_box = {width, height};
    layOut();
}

void Label::setAlignment(TextHAlignment horizontal, TextVAlignment vertical) {
    m_horizontal = horizontal;
    m_vertical = vertical;
    layOut();
}

void Label::setLineSpacing(float points) {
    m_lineSpacing = points;
    layOut();
}

void Label::setShrink(float least) {
    // At 1 layOut() tries the full size only; the lower limit keeps the font size above zero.
    m_shrink = std::clamp(least, 0.1f, 1.f);
    layOut();
}

void Label::setShrinkWidth(float width) {
    m_shrinkWidth = width;
    layOut();
}

void Label::enableOutline(Color4B color, int pixels) {
    m_outlineColor = color;
    m_outline = pixels;
    layOut();
}

void Label::preferChinese(bool on) { systemFont::preferChinese(on); }

Size Label::getTextSize() const { return m_run->text.size; }
int Label::getLineCount() const { return int(m_run->text.lines.size()); }
float Label::getShownScale() const { return m_run->scale; }
bool Label::spillsOver() const { return !m_run->fits; }

Rect Label::getTextRect() const {
    const Size size = getTextSize();
    // The alignment's number, halved, is the share of free width to the left: text 120 wide,
    // centred in 200, starts at 80 * 1 / 2 = 40.
    return {{(getContentSize().width - size.width) * float(m_horizontal) / 2, m_run->corner.y - size.height}, size};
}

size_t Label::getLetterCount() const { return m_run->text.letters.size(); }

Vec2 Label::positionOfLetter(size_t index) const {
    const auto& letters = m_run->text.letters;
    float line = m_run->font.lineHeight();
    // Without letters this is the lower left corner of an empty first line; going on would take 1
    // from a size of 0.
    if (letters.empty()) return {m_run->corner.x, m_run->corner.y - line};
    const TextRun::Letter& letter = letters[std::min(index, letters.size() - 1)];
    // An index past the end is held at the last letter, whose advance then leads to the text's
    // end.
    float after = index >= letters.size() ? m_run->font.advance(letter.code) : 0;
    return {m_run->corner.x + letter.x + after, m_run->corner.y - letter.y - line};
}

void Label::lettersToShow(std::u32string& letters) {
    for (size_t at = 0; at < m_text.size() && letters.size() < Run::kMostLetters;) {
        Utf8Char letter = decodeUtf8(m_text, at);
        letters += letter.code;
        at += letter.length;
    }
}

// Must run after every change that affects the lines. It replaces whatever lettersToShow()
// recorded before, and leaves the pictures to the next paint().
void Label::layOut() {
    Run& run = *m_run;
    // One for all labels: rows that scroll in ask for no memory.
    static std::u32string& text = *new std::u32string;
    // The buffer still holds the letters of the label laid out before, and lettersToShow()
    // appends.
    text.clear();
    lettersToShow(text);
    float size = m_fontSize > 0 ? std::min(m_fontSize, 500.f) : BitmapFont::kDesignSize;
    run.font = TextFont::choose(m_systemOnly ? nullptr : run.fontOfFile, !m_fontFile.empty(), size, text);
    float lean = float(m_horizontal) / 2;
    // Each round lays the whole text out again, 0.03 smaller. With m_shrink 0.9 the scales are 1,
    // 0.97, 0.94, 0.91 and 0.9, where the loop ends whether the text fits or not.
    for (run.scale = 1;; run.scale = std::max(m_shrink, run.scale - kShrinkStep)) {
        run.font.size = size * run.scale;
        run.text.lay(text, run.font, m_box.width, lean, m_lineSpacing);
        // A last line may stand out by the room below its letters.
        run.fits = m_box.width > 0
                       ? !run.text.cut && (m_box.height <= 0 || run.text.size.height <= m_box.height + run.font.lineHeight() * 0.2f)
                       : m_shrinkWidth <= 0 || run.text.size.width <= m_shrinkWidth;
        // Where lines may follow without end, a word too long for one is cut in its own size.
        if (run.fits || run.scale <= m_shrink || (m_box.width > 0 && m_box.height <= 0)) break;
    }
    run.border = float(m_outline);
    run.borderColor = m_outlineColor;
    // When the system's font stands in for a bitmap font with a painted border, it gets one of
    // like width: 3 at the design size of 30 becomes 3 * 20 / 30 + 0.2 = 2.2 at size 20. An
    // outline set by the caller goes first.
    if (!m_outline && !run.font.bitmap && run.fontOfFile && run.fontOfFile->border() > 0) {
        run.border = run.fontOfFile->border() * run.font.size / BitmapFont::kDesignSize + 0.2f;
        run.borderColor = kBorderColor;
    }
    Size content{m_box.width > 0 ? m_box.width : run.text.size.width, m_box.height > 0 ? m_box.height : run.text.size.height};
    // y runs up, so the corner is the top edge: 40 of text centred in a box of 100 puts it at 100
    // - 60 / 2 = 70. Sideways it stays 0, since lay() has been given the lean.
    run.corner = {0, content.height - (content.height - run.text.size.height) * float(m_vertical) / 2};
    // Forces paint() to rebuild its list, whose glyphs refer to the old letters.
    run.pixels = 0;
    setContentSize(content);
}

// Chooses pictures for the letters, sharp in the size that they have on screen.
void Label::paint(const Affine& transform, bool plain) {
    Run& run = *m_run;
    unsigned generation = run.font.bitmap ? 0 : systemFont::generation();
    float pixels = BitmapFont::kDesignSize;
    if (!run.font.bitmap) {
        float device = Director::getInstance()->getScale();
        // Quarter pixel steps between 6 and 160 keep tiny changes of scale from asking for new
        // pictures: 25.95 becomes 26.
        auto rounded = [&](float scale) { return std::clamp(std::round(run.font.size * device * scale * 4) / 4, 6.f, 160.f); };
        // The root of the determinant is the side of a unit square of the same area, so turning
        // the label does not change it.
        float seen = rounded(plain ? std::sqrt(std::abs(transform.a * transform.d - transform.b * transform.c)) : 1);
        // Counts paints in a row that saw the same size; any other size starts again at 0.
        run.steady = seen == run.seen ? run.steady + 1 : 0;
        run.seen = seen;
        // While a window grows or a map zooms, the old pictures are stretched.
        pixels = run.pixels == 0 ? rounded(std::abs(getScaleY())) : run.steady >= kSteadyPictures ? seen : run.pixels;
    }
    // Bitmap fonts have a fixed size and generation 0, so their list is built once for each
    // layout.
    if (pixels == run.pixels && generation == run.generation) return;
    run.pixels = pixels;
    run.generation = generation;
    run.glyphs.clear();
    float baseline = run.font.baseline();
    auto add = [&](float border) {
        for (uint32_t i = 0; i < run.text.letters.size(); ++i) {
            const TextRun::Letter& letter = run.text.letters[i];
            GlyphPicture picture;
            if (!run.font.bitmap) picture = systemFont::picture(letter.code, run.font.bold, pixels, border);
            else if (auto* painted = run.font.bitmap->letter(letter.code)) picture = painted->picture;
            // Letters without a picture leave no glyph, so the index into the letters is kept for
            // colours and for m_shownLetters.
            if (picture.page) run.glyphs.push_back({picture, run.corner + Vec2(letter.x, -letter.y - baseline), i});
        }
    };
    // Borders come first and so are drawn behind all letters. The width goes from points to
    // picture pixels: 2.2 at size 20 with pictures of 40 is 4.4.
    if (!run.font.bitmap && run.border > 0) add(run.border * pixels / run.font.size);
    run.borders = run.glyphs.size();
    add(0);
}

void Label::draw(Renderer& renderer, const Affine& transform) {
    if (m_run->text.letters.empty() || getDisplayedOpacity() == 0) return;
    // Text may stand out of its box.
    float margin = m_run->font.lineHeight();
    Size room{std::max(getContentSize().width, m_run->text.size.width) + 2 * margin, m_run->text.size.height + 2 * margin};
    // Leaving before paint() means that a label out of view asks for no pictures.
    if (!renderer.isVisible(transform.bounds({{-margin, m_run->corner.y - m_run->text.size.height - margin}, room}))) return;
    paint(transform, renderer.isPlain());

    const Run& run = *m_run;
    // Points for each picture pixel: size 20 with pictures of 40 gives 0.5.
    float unit = run.font.size / run.pixels, device = Director::getInstance()->getScale();
    // Upright and in the pictures' own size: each pixel of a letter falls on one of the screen.
    bool exact = renderer.isPlain() && transform.b == 0 && transform.c == 0 && transform.a > 0 &&
                 std::abs(transform.a - transform.d) < 1e-4f && std::abs(transform.d * unit * device - 1) < 0.012f;
    const Color3B shown = getDisplayedColor();
    uint8_t opacity = getDisplayedOpacity();
    uint32_t fill = packColor(shown, opacity);
    uint32_t border = packColor({run.borderColor.r, run.borderColor.g, run.borderColor.b}, uint8_t(run.borderColor.a * opacity / 255));
    // The order counts: borders ignore letter colours, and pictures with colours of their own take
    // only the opacity. Letter colours are multiplied by the label's, so white leaves them as they
    // are.
    auto colorOf = [&](size_t i) {
        const Run::Glyph& glyph = run.glyphs[i];
        if (i < run.borders) return border;
        if (glyph.picture.page->hasOwnColors) return packColor({255, 255, 255}, opacity);
        if (glyph.letter >= m_letterColors.size()) return fill;
        Color4B own = m_letterColors[glyph.letter];
        return packColor({uint8_t(own.r * shown.r / 255), uint8_t(own.g * shown.g / 255), uint8_t(own.b * shown.b / 255)},
                         uint8_t(own.a * opacity / 255));
    };
    DrawState state;
    for (size_t i = 0; i < run.glyphs.size(); ++i) {
        const Run::Glyph& glyph = run.glyphs[i];
        if (glyph.letter >= m_shownLetters) continue;
        const GlyphPicture& picture = glyph.picture;
        // Texture and size are read at each draw, because a page that grows gets another texture.
        state.texture = picture.page->texture;
        state.program = run.font.bitmap || picture.page->hasOwnColors ? nullptr : programs::glyphs();
        float w = 1.f / state.texture->getPixelsWide(), h = 1.f / state.texture->getPixelsHigh();
        Rect part{picture.x * w, picture.y * h, picture.width * w, picture.height * h};
        if (exact) {
            // The pen is rounded in screen pixels, and the quad then goes out in points without a
            // transform, which has already been applied. `top` is above the baseline, so taking
            // off the height gives the lower corner.
            Vec2 pen = transform * glyph.pen * device;
            Vec2 corner{std::round(pen.x) + picture.left, std::round(pen.y) + picture.top - picture.height};
            renderer.quad(state, {}, {corner / device, Size(picture.width, picture.height) * (1 / device)}, part, colorOf(i));
        } else {
            Vec2 corner{glyph.pen.x + picture.left * unit, glyph.pen.y + (picture.top - picture.height) * unit};
            renderer.quad(state, transform, {corner, Size(picture.width, picture.height) * unit}, part, colorOf(i));
        }
    }
}

Size Label::measure(const std::string& text, const std::string& fontFileOrFace, float fontSize, float maxWidth) {
    std::u32string letters = toUtf32(text);
    float size = fontSize > 0 ? fontSize : BitmapFont::kDesignSize;
    // Lays out without making a label; a name that does not end in .fnt counts as no font file.
    // Shrinking and the upper limit of 500 belong to layOut() alone.
    return TextRun().lay(letters, TextFont::choose(isFontFile(fontFileOrFace) ? fontFileOrFace : "", size, letters), maxWidth).size;
}
