#include "system_font.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/utf8.h"
#include <bit>
#include <deque>
#include <filesystem>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_TRUETYPE_TABLES_H

namespace {
constexpr size_t kMostPages = 4, kMostSmileys = 4000;  // more than a screen ever shows
constexpr float kChineseSize = 0.92f;                  // its characters fill their square: a little smaller

enum Kind { latin, latinBold, chinese, thai, arabic, smileys, others, kinds };

// In order of choice; of a collection, the member whose family has the word.
struct Source {
    Kind kind;
    const char* file;
    const char* family;
};
constexpr Source sources[] = {
    {latin, "RobotoCondensed-Regular.ttf", ""},
    {latin, "Roboto-Regular.ttf", ""},
    {latin, "DejaVuSans.ttf", ""},
    {latinBold, "RobotoCondensed-Bold.ttf", ""},
    {latinBold, "Roboto-Bold.ttf", ""},
    {latinBold, "DejaVuSans-Bold.ttf", ""},
    {chinese, "NotoSansCJK-Bold.ttc", "SC"},
    {chinese, "NotoSansCJK-Regular.ttc", "SC"},
    {chinese, "NotoSansSC-Bold.otf", ""},
    {chinese, "DroidSansFallback.ttf", ""},
    {chinese, "wqy-microhei.ttc", ""},
    {thai, "NotoSansThaiUI-Bold.ttf", ""},
    {thai, "NotoSansThai-Bold.ttf", ""},
    {thai, "NotoSansThaiUI-Regular.ttf", ""},
    {arabic, "NotoSansArabicUI-Bold.ttf", ""},
    {arabic, "NotoNaskhArabicUI-Bold.ttf", ""},
    {arabic, "NotoNaskhArabic-Bold.ttf", ""},
    {smileys, "NotoColorEmoji.ttf", ""},
    // Hebrew, and signs that nobody else has
    {others, "NotoSansHebrew-Bold.ttf", ""},
    {others, "DejaVuSans-Bold.ttf", ""},
};
constexpr const char* folders[] = {"/system/fonts", "/usr/share/fonts", "/usr/local/share/fonts"};

struct Measure {
    FT_UInt index = 0;  // 0: the face lacks the letter
    float advance = 0;
};

// To the size. A face that only has pictures leaves them in its head.
float unitsOf(FT_Face face) {
    if (face->units_per_EM) return face->units_per_EM;
    const auto* head = static_cast<const TT_Header*>(FT_Get_Sfnt_Table(face, FT_SFNT_HEAD));
    return head && head->Units_Per_EM ? head->Units_Per_EM : 1000;
}

struct Face {
    FT_Face face = nullptr;
    float scale = 1, middle = 0;
    std::unordered_map<char32_t, Measure> measures;

    const Measure& measure(char32_t code) {
        auto [entry, isNew] = measures.try_emplace(code);
        if (isNew && face) {
            FT_Fixed advance = 0;
            entry->second.index = FT_Get_Char_Index(face, code);
            if (FT_Get_Advance(face, entry->second.index, FT_LOAD_NO_SCALE, &advance) == 0)
                entry->second.advance = float(advance) / unitsOf(face) * scale;
        }
        return entry->second;
    }
};

struct Key {
    char32_t code;
    uint16_t pixels, border;  // in quarters and sixteenths
    uint8_t kind;
    bool operator==(const Key&) const = default;
};
struct KeyHash {
    size_t operator()(const Key& key) const {
        return std::hash<uint64_t>()((uint64_t(key.code) << 40 | uint64_t(key.pixels) << 24 | uint64_t(key.border) << 8 | key.kind) *
                                     0x9E3779B97F4A7C15u);
    }
};

struct Fonts {
    FT_Library library = nullptr;
    Face faces[kinds];
    GlyphAtlas atlas;
    std::deque<GlyphPage> smileyPages;  // a picture each
    std::unordered_map<Key, GlyphPicture, KeyHash> pictures;
    unsigned generation = 1;
    double began = -1e9;  // the generation
    bool preferChinese = false;

    Fonts() {
        if (FT_Init_FreeType(&library) != 0) return;
        std::map<std::string, std::string> found;  // file name, full path
        for (const char* folder : folders) {
            std::error_code error;
            for (std::filesystem::recursive_directory_iterator
                     at(folder, std::filesystem::directory_options::skip_permission_denied, error),
                 end;
                 !error && at != end;
                 at.increment(error))
                found.try_emplace(at->path().filename().string(), at->path().string());
        }
        for (const Source& source : sources)
            if (auto file = found.find(source.file); !faces[source.kind].face && file != found.end())
                open(faces[source.kind], file->second, source.family);
        faces[chinese].scale = kChineseSize;
        for (Face& face : faces)
            if (face.face) face.middle = float(face.face->ascender + face.face->descender) / 2 / unitsOf(face.face) * face.scale;
        if (!faces[latin].face && !faces[chinese].face) logWarn("no typeface found on this system: texts in its font stay empty");
    }

    void open(Face& face, const std::string& path, std::string_view family) {
        FT_Face first = nullptr;
        if (FT_New_Face(library, path.c_str(), 0, &first) != 0) return;
        face.face = first;
        for (FT_Long i = 1; !family.empty() && i < first->num_faces; ++i) {
            FT_Face other = nullptr;
            if (FT_New_Face(library, path.c_str(), i, &other) != 0) return;
            std::string_view name = other->family_name ? other->family_name : "";
            if (name.ends_with(family) && name.find("Mono") == name.npos) {
                FT_Done_Face(face.face);
                face.face = other;
                return;
            }
            FT_Done_Face(other);
        }
    }

    bool holdsMoreThan(size_t times) const { return atlas.pageCount() > times * kMostPages || smileyPages.size() > times * kMostSmileys; }
    Kind first(bool bold) const {
        if (preferChinese && faces[chinese].face) return chinese;
        Kind wanted = bold ? latinBold : latin;
        return faces[wanted].face ? wanted : faces[latin].face ? latin : chinese;
    }
    // The face that has the letter; without one, the first shows its empty box.
    Kind faceFor(char32_t code, bool bold) {
        Kind chosen = first(bold);
        if (faces[chosen].measure(code).index) return chosen;
        for (Kind kind : {chinese, latinBold, latin, thai, arabic, smileys, others})
            if (faces[kind].measure(code).index) return kind;
        return chosen;
    }
};

Fonts& fonts() {
    static auto* all = new Fonts;
    return *all;
}

// Such a one stands behind a smiley and would change its skin, or frame a digit.
bool changesSmiley(char32_t code) { return (code >= 0x1F3FB && code <= 0x1F3FF) || code == 0x20E3; }

// Smileys are pictures of one size, and grow no larger than that.
GlyphPicture paintedPicture(std::deque<GlyphPage>& pages, const Face& face, FT_UInt index, float pixels) {
    if (FT_Select_Size(face.face, 0) != 0 || FT_Load_Glyph(face.face, index, FT_LOAD_COLOR) != 0) return {};
    const FT_GlyphSlot drawn = face.face->glyph;
    const FT_Bitmap& bitmap = drawn->bitmap;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_BGRA || !bitmap.width || !bitmap.rows) return {};
    Pixels whole{int(bitmap.width), int(bitmap.rows)};
    for (int row = 0; row < whole.height; ++row) {
        const uint8_t* from = bitmap.buffer + ptrdiff_t(row) * bitmap.pitch;
        for (int x = 0; x < whole.width; ++x, from += 4) whole.bytes.insert(whole.bytes.end(), {from[2], from[1], from[0], from[3]});
    }
    const float shrink = std::min(1.f, pixels * face.scale / face.face->size->metrics.y_ppem);
    const auto small = scaledDown(whole, int(std::ceil(whole.width * shrink)), int(std::ceil(whole.height * shrink)));
    pages.push_back({Texture::create(small), true});
    GlyphPicture picture{&pages.back(), 0, 0, uint16_t(small->width), uint16_t(small->height)};
    picture.left = std::round(float(drawn->bitmap_left) * shrink);
    picture.top = std::round(float(drawn->bitmap_top) * shrink);
    return picture;
}

// A letter with a border around it, as one shape: all that lies no further from the letter than the border is wide.
std::vector<uint8_t> widened(const FT_Bitmap& letter, float border, int room) {
    const int rows = int(letter.rows), width = int(letter.width) + 2 * room, stride = width + 2 * room;
    // Each pixel of runs[n] is the strongest of 2^n side by side, so that two of them cover any length.
    std::vector<std::vector<uint8_t>> runs(1, std::vector<uint8_t>(size_t(stride) * rows));
    for (int row = 0; row < rows; ++row)
        std::copy_n(letter.buffer + ptrdiff_t(row) * letter.pitch, letter.width, &runs[0][size_t(row) * stride + 2 * room]);
    for (size_t half = 1; half <= size_t(room); half *= 2) {
        std::vector<uint8_t> next = runs.back();
        for (size_t i = 0; i + half < next.size(); ++i) next[i] = std::max(next[i], next[i + half]);
        runs.push_back(std::move(next));
    }
    std::vector<uint8_t> shape(size_t(width) * (rows + 2 * room));
    const auto cover = [&](int y, int from, int to, const int weight) {
        const int length = to - from + 1, run = std::bit_width(unsigned(length)) - 1, end = width;
        for (int row = 0; row < rows; ++row) {
            const uint8_t *left = &runs[run][size_t(row) * stride + room + from], *right = left + length - (1 << run);
            uint8_t* __restrict into = &shape[size_t(row + room + y) * width];
#pragma clang loop vectorize(enable)
            for (int x = 0; x < end; ++x) into[x] = std::max(into[x], uint8_t(std::max(left[x], right[x]) * weight >> 8));
        }
    };
    for (int y = -room; y <= room; ++y) {
        const auto weight = [&](int x) { return int(std::clamp(border + 0.5f - std::hypot(float(x), float(y)), 0.f, 1.f) * 256); };
        int x = 0;
        while (weight(x) == 256) ++x;
        if (x > 0) cover(y, 1 - x, x - 1, 256);
        for (; x <= room && weight(x) > 0; ++x)  // the soft edge
            for (int side : {-x, x}) cover(y, side, side, weight(x));
    }
    return shape;
}

}

void systemFont::preferChinese(bool on) { fonts().preferChinese = on; }

float systemFont::advance(char32_t code, bool bold) {
    if (isSilent(code) || changesSmiley(code)) return 0;
    Fonts& all = fonts();
    return all.faces[all.faceFor(code, bold)].measure(code).advance;
}

float systemFont::baseline(bool bold) { return fonts().faces[fonts().first(bold)].middle; }

GlyphPicture systemFont::picture(char32_t code, bool bold, float pixels, float border) {
    border = std::min(border, std::max(1.f, pixels / 8));  // no wider than a stroke
    if (isSilent(code) || changesSmiley(code) || code == ' ' || code == 0x3000 || code == 0xA0) return {};
    Fonts& all = fonts();
    Kind kind = all.faceFor(code, bold);
    Face& face = all.faces[kind];
    if (!face.face) return {};
    auto entryFor = [&](float width) {
        return all.pictures.try_emplace({code, uint16_t(pixels * 4 + 0.5f), uint16_t(width * 16 + 0.5f), uint8_t(kind)});
    };
    auto [entry, isNew] = entryFor(border);
    // A screen may ask for letters without end. Those that find no room wait for the next generation.
    if (!isNew || all.holdsMoreThan(2)) return entry->second;
    if (FT_HAS_COLOR(face.face))
        return entry->second = border > 0 ? GlyphPicture() : paintedPicture(all.smileyPages, face, face.measure(code).index, pixels);
    // Fitted to the pixel rows only: that sharpens small letters and leaves their widths alone.
    if (FT_Set_Char_Size(face.face, 0, FT_F26Dot6(pixels * face.scale * 64), 72, 72) != 0 ||
        FT_Load_Glyph(face.face, face.measure(code).index, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP | FT_LOAD_RENDER) != 0)
        return {};
    const FT_GlyphSlot drawn = face.face->glyph;
    const FT_Bitmap& bitmap = drawn->bitmap;
    if (auto [filled, filledIsNew] = entryFor(0); filledIsNew || border == 0) {
        filled->second = all.atlas.add(int(bitmap.width), int(bitmap.rows), bitmap.buffer, bitmap.pitch);
        filled->second.left = float(drawn->bitmap_left);
        filled->second.top = float(drawn->bitmap_top);
    }
    if (border > 0 && bitmap.width > 0) {
        int room = int(std::ceil(border)), width = int(bitmap.width) + 2 * room, height = int(bitmap.rows) + 2 * room;
        entry->second = all.atlas.add(width, height, widened(bitmap, border, room).data(), width);
        entry->second.left = float(drawn->bitmap_left - room);
        entry->second.top = float(drawn->bitmap_top + room);
    }
    return entry->second;
}

unsigned systemFont::generation() {
    Fonts& all = fonts();
    constexpr double kShortest = 3;  // seconds; else each frame would paint them all anew
    if (all.holdsMoreThan(1) && gameClock::now() >= all.began + kShortest) {
        all.began = gameClock::now();
        all.pictures.clear();
        all.smileyPages.clear();
        all.atlas.clear();
        ++all.generation;
    }
    return all.generation;
}
