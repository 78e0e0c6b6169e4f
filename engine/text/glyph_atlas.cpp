/*
 * Packs letter pictures onto square textures, in shelves that hold letters of similar height. A
 * letter goes to the newest page, which doubles its side while the letter finds no room; once it
 * can grow no more, another page is begun. Each page keeps its pixels in memory beside the
 * texture, because growing copies them into a larger one.
 */
#include "glyph_atlas.h"

namespace {
constexpr int kFirstSide = 512, kLastSide = 2048;
constexpr int kGap = 1;  // clear pixels between letters, so that none shines into its neighbour
}

GlyphPicture GlyphAtlas::add(int width, int height, const uint8_t* rows, int pitch) {
    GlyphPicture picture;
    if (width <= 0 || height <= 0 || width + 2 * kGap > kLastSide || height + 2 * kGap > kLastSide) return picture;
    while (m_pages.empty() || !place(*m_pages.back(), width, height, picture))
        if (m_pages.empty() || !grow(*m_pages.back())) {
            auto page = std::make_unique<Page>();
            grow(*page);
            m_pages.push_back(std::move(page));
        }
    Page& page = *m_pages.back();
    // Source rows may lie further apart than `width`, so they are packed tight once, for the
    // page's pixels and the texture alike.
    std::vector<uint8_t> bytes(size_t(width) * height);
    for (int row = 0; row < height; ++row) std::memcpy(&bytes[size_t(row) * width], rows + ptrdiff_t(row) * pitch, width);
    for (int row = 0; row < height; ++row)
        std::memcpy(&page.pixels->bytes[size_t(picture.y + row) * page.pixels->width + picture.x], &bytes[size_t(row) * width], width);
    page.texture->update(picture.x, picture.y, width, height, bytes.data());
    // Pages are held by pointer, so this address outlasts a growing m_pages, but not clear().
    picture.page = &page;
    return picture;
}

// Letters of about the same height stand on a shelf.
bool GlyphAtlas::place(Page& page, int width, int height, GlyphPicture& picture) {
    // Height and gap, rounded up to a multiple of 4: 20 gives 24, and shelves of 24 to 32 will do,
    // the lowest first.
    int side = page.pixels->width, needed = (height + kGap + 3) / 4 * 4;
    Shelf* best = nullptr;
    for (Shelf& shelf : page.shelves)
        if (shelf.height >= needed && shelf.height <= needed + 8 && shelf.used + width + kGap <= side &&
            (!best || shelf.height < best->height))
            best = &shelf;
    if (!best) {
        int y = page.shelves.empty() ? kGap : page.shelves.back().y + page.shelves.back().height;
        if (y + needed > side || width + 2 * kGap > side) return false;
        best = &page.shelves.emplace_back(Shelf{y, needed, kGap});
    }
    picture.x = uint16_t(best->used);
    picture.y = uint16_t(best->y);
    picture.width = uint16_t(width);
    picture.height = uint16_t(height);
    best->used += width + kGap;
    return true;
}

bool GlyphAtlas::grow(Page& page) {
    int old = page.pixels ? page.pixels->width : 0, side = old ? old * 2 : kFirstSide;
    if (side > kLastSide) return false;
    auto pixels = std::make_shared<Pixels>();
    pixels->kind = Pixels::alpha;
    pixels->width = pixels->height = side;
    pixels->bytes.assign(size_t(side) * side, 0);
    // Old rows keep their x and y, so pictures handed out earlier still point at their letters.
    for (int row = 0; row < old; ++row) std::memcpy(&pixels->bytes[size_t(row) * side], &page.pixels->bytes[size_t(row) * old], old);
    page.pixels = pixels;
    page.texture = Texture::create(pixels);
    return true;
}
