#pragma once
// The device's own typefaces: one for Latin letters, one that has Chinese and much else, and those of letters that both lack. Letters are
// painted when they are first seen in a size. Main thread.
#include "engine/text/glyph_atlas.h"

namespace systemFont {
// Chinese texts are set wholly in the Chinese face, digits and all.
void preferChinese(bool on);

float advance(char32_t code, bool bold);  // for size 1
float baseline(bool bold);                // below a line's middle, for size 1

// `pixels` is the size, `border` the width of an outline that the letter gets instead of being filled; 0: filled.
GlyphPicture picture(char32_t code, bool bold, float pixels, float border);

// Pictures live until too many have come. Ask before taking those of a text: another number means that all older ones are gone.
unsigned generation();
}
