#pragma once
// Pictures of letters, packed onto textures that grow as letters come. Main thread.
#include "engine/gfx/texture.h"

struct GlyphPage {
    CCSafeObject<Texture> texture;  // replaced by a larger one when the page grows
    bool hasOwnColors = false;      // whatever colour the text has
};

// Pixels. `left` and `top` lead from the pen on the baseline to the upper left corner, y up.
struct GlyphPicture {
    const GlyphPage* page = nullptr;  // null: nothing to draw
    uint16_t x = 0, y = 0, width = 0, height = 0;
    float left = 0, top = 0;
};

class GlyphAtlas {
public:
    // `rows` is coverage, a byte a pixel. The result's place is set, its corner is the caller's.
    GlyphPicture add(int width, int height, const uint8_t* rows, int pitch);
    size_t pageCount() const { return m_pages.size(); }
    void clear() { m_pages.clear(); }

private:
    struct Shelf {
        int y, height, used;
    };
    struct Page : GlyphPage {
        std::shared_ptr<Pixels> pixels;
        std::vector<Shelf> shelves;
    };
    static bool place(Page& page, int width, int height, GlyphPicture& picture);
    static bool grow(Page& page);
    std::vector<std::unique_ptr<Page>> m_pages;
};
