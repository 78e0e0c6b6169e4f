#pragma once
// A font whose letters are painted on a picture: the common text format (.fnt). Drawn unscaled at size 30, whatever the font.
#include "engine/text/glyph_atlas.h"
#include <map>

class BitmapFont {
public:
    static constexpr float kDesignSize = 30;
    bool read(std::string_view text, const std::string& file);  // `file`: where its pictures lie beside; false when it is no font
    static const BitmapFont* load(const std::string& file);     // kept from then on; null and one log line when missing or damaged
    bool open() const;                                          // loads its pictures, at first use; false when it has none

    struct Letter {
        GlyphPicture picture;
        float advance = 0;
    };
    const Letter* letter(char32_t code) const;  // null when the font lacks it
    float kerning(char32_t left, char32_t right) const;
    float lineHeight() const { return m_lineHeight; }
    float base() const { return m_base; }      // from a line's top to its baseline
    float border() const { return m_border; }  // painted around the letters

private:
    std::unordered_map<char32_t, Letter> m_letters;
    std::unordered_map<uint64_t, float> m_kerning;
    struct Page : GlyphPage {
        std::string file;
    };
    mutable std::map<int, Page> m_pages;
    mutable enum { unopened, opened, broken } m_state = unopened;
    float m_lineHeight = 0, m_base = 0, m_border = 0;
};
