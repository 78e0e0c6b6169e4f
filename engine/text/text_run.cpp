#include "text_run.h"
#include "engine/text/system_font.h"

namespace {
constexpr float kLine = 1.2f;       // of the system font's size
constexpr float kTolerance = 0.5f;  // points that a line may stick out

bool isBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
bool isWide(char32_t c) { return c >= 0x2E80 && c != 0xFEFF; }
bool isOneOf(char32_t c, std::u32string_view set) { return set.find(c) != set.npos; }

bool mayBreakBetween(char32_t left, char32_t right) {
    if (isBlank(right)) return false;  // blanks stay at the end of a line
    if (isBlank(left)) return true;
    if (!isWide(left) && !isWide(right)) return false;
    return !isOneOf(right, U",.!?:;)%]}，。、！？：；）】》」』”’…") && !isOneOf(left, U"([{（【《「『“‘");
}
}

TextFont TextFont::choose(const std::string& fontFile, float size, std::u32string_view text, bool systemOnly) {
    // Bitmap fonts are bold, and so are Chinese letters: what stands beside them, or for them, is bold too.
    TextFont font{nullptr, size, !fontFile.empty() || std::any_of(text.begin(), text.end(), isWide)};
    const BitmapFont* bitmap = fontFile.empty() || systemOnly ? nullptr : BitmapFont::load(fontFile);
    auto known = [bitmap](char32_t c) { return c < ' ' || bitmap->letter(c); };
    if (bitmap && std::all_of(text.begin(), text.end(), known) && bitmap->open()) font.bitmap = bitmap;
    return font;
}

float TextFont::lineHeight() const { return bitmap ? bitmap->lineHeight() * size / BitmapFont::kDesignSize : size * kLine; }
float TextFont::baseline() const { return bitmap ? bitmap->base() * size / BitmapFont::kDesignSize : size * (kLine / 2 + systemFont::baseline(bold)); }

float TextFont::advance(char32_t code) const {
    if (!bitmap) return systemFont::advance(code, bold) * size;
    const BitmapFont::Letter* letter = bitmap->letter(code);
    return letter ? letter->advance * size / BitmapFont::kDesignSize : 0;
}

LineBreak breakLine(std::u32string_view text, size_t from, const TextFont& font, float width, bool begun) {
    float pen = 0, inked = 0;  // with and without the blanks at the end
    size_t inkedEnd = from;
    LineBreak last{from, from, 0, false};  // the last place where the line may end
    for (size_t i = from; i < text.size(); ++i) {
        char32_t code = text[i];
        if (code == '\n') return {inkedEnd, i + 1, inked, false};
        if (i > from && mayBreakBetween(text[i - 1], code)) last = {inkedEnd, i, inked, false};
        pen += font.advance(code) + (i > from ? font.kerning(text[i - 1], code) : 0);
        if (isBlank(code)) continue;
        if (width > 0 && pen > width + kTolerance) {
            if (last.end > from) return last;
            if (begun) return {from, from, 0, false};
            if (i > from) return {i, i, inked, true};
        }
        inked = pen;
        inkedEnd = i + 1;
    }
    return {inkedEnd, text.size(), inked, false};
}

TextRun TextRun::lay(std::u32string_view text, const TextFont& font, float width, float lean, float spacing) {
    TextRun run;
    run.letters.reserve(text.size());
    for (size_t from = 0; from < text.size();) {
        LineBreak line = breakLine(text, from, font, width);
        run.lines.push_back({from, line.end, line.width});
        run.cut |= line.cut;
        run.size.width = std::max(run.size.width, line.width);
        from = line.next;
    }
    if (text.empty() || text.back() == '\n') run.lines.push_back({text.size(), text.size(), 0});
    float step = font.lineHeight() + spacing, room = width > 0 ? width : run.size.width;
    for (size_t n = 0; n < run.lines.size(); ++n) {
        size_t next = n + 1 < run.lines.size() ? run.lines[n + 1].first : text.size();
        float pen = (room - run.lines[n].width) * lean;
        for (size_t i = run.lines[n].first; i < next; ++i) {
            if (i > run.lines[n].first) pen += font.kerning(text[i - 1], text[i]);
            run.letters.push_back({text[i], pen, float(n) * step});
            pen += font.advance(text[i]);
        }
    }
    run.size.height = float(run.lines.size()) * step - spacing;
    return run;
}
