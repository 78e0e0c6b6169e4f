#pragma once
// What a label has laid out, for the kinds of label that draw more than letters.
#include "engine/text/label.h"
#include "engine/text/text_run.h"

struct Label::Run {
    static constexpr size_t kMostLetters = 50'000;  // nobody reads on, and a text may come from outside
    const BitmapFont* fontOfFile = nullptr;         // also where the system's stands in for it
    TextFont font;
    TextRun text;
    float scale = 1;  // below 1: shrunk to fit
    bool fits = true;
    Vec2 corner;       // the text's upper left one
    float border = 0;  // points; drawn behind the letters of the system's font
    Color4B borderColor;

    // Pictures in their places, borders first.
    struct Glyph {
        GlyphPicture picture;
        Vec2 pen;  // on the baseline
        uint32_t letter;
    };
    std::vector<Glyph> glyphs;
    size_t borders = 0;
    float pixels = 0;  // the size that the pictures were made for
    float seen = 0;    // the size on screen lately, and for how many pictures
    int steady = 0;
    unsigned generation = 0;
};
