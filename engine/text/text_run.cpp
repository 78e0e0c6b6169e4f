#include "text_run.h"
#include "engine/base/utf8.h"
#include "engine/text/system_font.h"
#include <bit>
#include <span>

namespace {
constexpr float kLine = 1.2f;       // of the system font's size
constexpr float kTolerance = 0.5f;  // points that a line may stick out

bool isBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
bool isWide(char32_t c) { return c >= 0x2E80 && c != 0xFEFF; }
bool isSmiley(char32_t c) { return c >= 0x1F000 && c < 0x20000; }
bool isOneOf(char32_t c, std::u32string_view set) { return set.find(c) != set.npos; }

bool isDigit(char32_t c) { return (c >= '0' && c <= '9') || (c >= 0x660 && c < 0x66A) || (c >= 0x6F0 && c < 0x6FA); }
// Hebrew, Arabic and their neighbours.
bool runsLeft(char32_t c) { return c >= 0x590 && !isDigit(c) && (c < 0x900 || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF)); }
bool runsRight(char32_t c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= 0xC0 && c < 0x590) || (c >= 0x900 && c < 0x2000) ||
           (c >= 0x2E80 && c < 0xFB00);
}

// The opening one of a pair for the closing one, and the other way round.
char32_t mirrored(char32_t c) {
    constexpr std::u32string_view pairs = U"()[]{}<>«»";
    const size_t at = pairs.find(c);
    return at == pairs.npos ? c : pairs[at ^ 1];
}

void turnRound(std::span<TextRun::Letter> letters, const TextFont& font) {
    float left = letters.front().x, right = left;
    for (const TextRun::Letter& letter : letters) {
        left = std::min(left, letter.x);
        right = std::max(right, letter.x + font.advance(letter.code));
    }
    for (TextRun::Letter& letter : letters) letter.x = left + right - letter.x - font.advance(letter.code);
}

// Also "12:30" and "1,200".
size_t lengthOfNumber(std::span<const TextRun::Letter> letters) {
    size_t length = 0;
    while (length < letters.size() && (isDigit(letters[length].code) || (isOneOf(letters[length].code, U".,:/") &&
                                                                         length + 1 < letters.size() && isDigit(letters[length + 1].code))))
        ++length;
    return length;
}

// Such words stand from right to left, and among themselves as well, up to one that runs to the right. Numbers are read like all others.
void turnWords(std::span<TextRun::Letter> line, const TextFont& font) {
    const auto next = [](auto from, auto end, bool (*isSuch)(char32_t)) {
        return std::find_if(from, end, [isSuch](const TextRun::Letter& letter) { return isSuch(letter.code); });
    };
    for (auto first = next(line.begin(), line.end(), runsLeft); first != line.end();) {
        const auto stop = next(first, line.end(), runsRight);
        auto end = stop;
        while (!runsLeft(end[-1].code) && !isDigit(end[-1].code)) --end;
        // A bracket that was opened among them is closed there too.
        if (end != stop && isOneOf(end->code, U")]}") && std::ranges::count(first, end, mirrored(end->code), &TextRun::Letter::code)) ++end;
        turnRound({first, end}, font);
        for (auto digit = next(first, end, isDigit); digit != end; digit = next(digit, end, isDigit)) {
            const auto number = digit;
            digit += ptrdiff_t(lengthOfNumber({number, end}));
            turnRound({number, digit}, font);
        }
        for (auto letter = first; letter != end; ++letter) letter->code = mirrored(letter->code);
        first = next(stop, line.end(), runsLeft);
    }
}

bool mayBreakBetween(char32_t left, char32_t right) {
    // Blanks stay at the end of a line.
    if (isBlank(right)) return false;
    if (isBlank(left)) return true;
    if (!isWide(left) && !isWide(right)) return false;
    return !isOneOf(right, U",.!?:;)%]}，。、！？：；）】》」』”’…") && !isOneOf(left, U"([{（【《「『“‘");
}
}

// Bitmap fonts are bold, and so are Chinese letters: what stands beside them, or for them, is bold too.
TextFont TextFont::choose(const std::string& fontFile, float size, std::u32string_view text) {
    return choose(fontFile.empty() ? nullptr : BitmapFont::load(fontFile), !fontFile.empty(), size, text);
}

TextFont TextFont::choose(const BitmapFont* bitmap, bool bold, float size, std::u32string_view text) {
    TextFont font{nullptr, size, bold || std::ranges::any_of(text, [](char32_t c) { return isWide(c) && !isSmiley(c) && !isSilent(c); })};
    auto known = [bitmap](char32_t c) { return c < ' ' || bitmap->letter(c); };
    if (bitmap && std::all_of(text.begin(), text.end(), known) && bitmap->open()) font.bitmap = bitmap;
    return font;
}

float TextFont::lineHeight() const { return bitmap ? bitmap->lineHeight() * size / BitmapFont::kDesignSize : size * kLine; }
float TextFont::baseline() const {
    return bitmap ? bitmap->base() * size / BitmapFont::kDesignSize : size * (kLine / 2 + systemFont::baseline(bold));
}

float TextFont::advance(char32_t code) const {
    if (!bitmap) return systemFont::advance(code, bold) * size;
    const BitmapFont::Letter* letter = bitmap->letter(code);
    return letter ? letter->advance * size / BitmapFont::kDesignSize : 0;
}

LineBreak breakLine(std::u32string_view text, size_t from, const TextFont& font, float width, bool begun) {
    // With and without the blanks at the end.
    float pen = 0, inked = 0;
    size_t inkedEnd = from;
    // The last place where the line may end.
    LineBreak last{from, from, 0, false};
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

TextRun& TextRun::lay(std::u32string_view text, const TextFont& font, float width, float lean, float spacing) {
    letters.clear();
    // The next text may be a little longer.
    if (!text.empty()) letters.reserve(std::bit_ceil(text.size()));
    lines.clear();
    size = {};
    cut = false;
    for (size_t from = 0; from < text.size();) {
        LineBreak line = breakLine(text, from, font, width);
        lines.push_back({from, line.end, line.width});
        cut |= line.cut;
        size.width = std::max(size.width, line.width);
        from = line.next;
    }
    if (text.empty() || text.back() == '\n') lines.push_back({text.size(), text.size(), 0});
    float step = font.lineHeight() + spacing, room = width > 0 ? width : size.width;
    for (size_t n = 0; n < lines.size(); ++n) {
        size_t next = n + 1 < lines.size() ? lines[n + 1].first : text.size();
        float pen = (room - lines[n].width) * lean;
        for (size_t i = lines[n].first; i < next; ++i) {
            if (i > lines[n].first) pen += font.kerning(text[i - 1], text[i]);
            letters.push_back({text[i], pen, float(n) * step});
            pen += font.advance(text[i]);
        }
        turnWords(std::span(letters).subspan(lines[n].first), font);
    }
    size.height = float(lines.size()) * step - spacing;
    return *this;
}
