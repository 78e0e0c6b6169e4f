#pragma once
// Letters in their places: the one line breaker for labels, rich texts and input fields.
// Lines break at blanks and beside Chinese characters; closing marks never begin a line. A word longer than a whole line is cut.
#include "engine/text/bitmap_font.h"

struct TextFont {
    const BitmapFont* bitmap = nullptr;  // null: the system's
    float size = 24;
    bool bold = false;  // of the system's

    // The bitmap font, unless there is none or the text has a letter that it lacks: then all of it is set in the system's.
    static TextFont choose(const std::string& fontFile, float size, std::u32string_view text);
    static TextFont choose(const BitmapFont* bitmap, bool bold, float size, std::u32string_view text);

    float lineHeight() const;
    float baseline() const;  // from a line's top
    float advance(char32_t code) const;
    float kerning(char32_t left, char32_t right) const {
        return bitmap ? bitmap->kerning(left, right) * size / BitmapFont::kDesignSize : 0;
    }
};

struct LineBreak {
    size_t end;   // the line's letters end here, blanks at its end left out
    size_t next;  // where the following line begins
    float width;
    bool cut;  // inside a word
};
// `width` 0: only at line feeds. `begun`: something stands on the line already, so it may take no letter at all.
LineBreak breakLine(std::u32string_view text, size_t from, const TextFont& font, float width, bool begun = false);

struct TextRun {
    struct Letter {
        char32_t code;
        float x, y;
    };  // one for each character; y leads down to the top of its line
    struct Line {
        size_t first, end;
        float width;
    };
    std::vector<Letter> letters;
    std::vector<Line> lines;
    Size size;
    bool cut = false;  // a word had to be

    // `lean`: 0 left, 0.5 middle, 1 right; in the width to wrap at, or the widest line.
    // The lists keep their room for the next text.
    TextRun& lay(std::u32string_view text, const TextFont& font, float width, float lean = 0, float spacing = 0);
};
