/*
 * Reads a font of pictures from lines of `key=value` words into tables of pages, letters and
 * kernings. load does this once for each path and keeps the outcome for good, a failure as null.
 * Textures wait until open is first called. Letters point to their page, so the pages have to stay
 * where they are in memory once letters are read.
 */
#include "bitmap_font.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/files.h"

namespace {
// `key=value` words of a line; values with blanks stand in quotes.
std::string_view valueOf(std::string_view line, std::string_view key) {
    // Takes the key only as a whole word: looking for `x` in `char xadvance=9 x=4` passes over
    // `xadvance`, where no `=` follows, and gives 4.
    for (size_t at = line.find(key); at != line.npos; at = line.find(key, at + 1)) {
        size_t value = at + key.size();
        if (at == 0 || line[at - 1] != ' ' || value >= line.size() || line[value] != '=') continue;
        ++value;
        // Without a closing quote, find gives npos and substr takes the rest of the line; the same
        // goes for the last word below.
        if (value < line.size() && line[value] == '"') return line.substr(value + 1, line.find('"', value + 1) - value - 1);
        return line.substr(value, line.find(' ', value) - value);
    }
    return {};
}
// The upper bound is the highest Unicode code point, as the ids of letters come through here too.
int numberOf(std::string_view line, std::string_view key) { return std::clamp(toInt(valueOf(line, key)), -4096, 0x10FFFF); }
uint64_t pair(char32_t left, char32_t right) { return uint64_t(left) << 32 | right; }
}

const BitmapFont* BitmapFont::load(const std::string& file) {
    static auto* fonts = new std::unordered_map<std::string, std::unique_ptr<BitmapFont>>;
    std::string path = FileUtils::getInstance().fullPathForFilename(file);
    // Puts in a null first, which stays if reading fails.
    auto [entry, isNew] = fonts->try_emplace(path.empty() ? file : path);
    if (!isNew) return entry->second.get();
    auto font = std::make_unique<BitmapFont>();
    if (!path.empty() && font->read(FileUtils::getInstance().getString(path), path)) entry->second = std::move(font);
    else logWarn("no font in {}: the system's instead", file);
    return entry->second.get();
}

bool BitmapFont::read(std::string_view text, const std::string& file) {
    for (std::string_view line : splitText(text, "\n")) {
        if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
        if (line.starts_with("info ")) {
            m_border = std::max(0.f, numberOf(line, "padding") - 1.f);
        } else if (line.starts_with("common ")) {
            m_lineHeight = float(numberOf(line, "lineHeight"));
            // Has to come before the letters, which subtract their yoffset from it: 30 and 10 give
            // 20.
            m_base = float(numberOf(line, "base"));
        } else if (line.starts_with("page ")) {
            m_pages[numberOf(line, "id")].file =
                FileUtils::getInstance().fullPathFromRelativeFile(std::string(valueOf(line, "file")), file);
        } else if (line.starts_with("char ")) {
            auto page = m_pages.find(numberOf(line, "page"));
            // A letter counts only if the line of its page came before it.
            if (page == m_pages.end()) continue;
            int x = numberOf(line, "x"), y = numberOf(line, "y"), width = numberOf(line, "width"), height = numberOf(line, "height");
            Letter letter;
            letter.advance = float(std::min(numberOf(line, "xadvance"), 4096));
            // A letter without an area, such as a blank, keeps its advance but gets no picture.
            // The limit also makes the numbers fit into 16 bits.
            if (x >= 0 && y >= 0 && width > 0 && height > 0 && std::max({x, y, width, height}) <= 4096)
                letter.picture = {&page->second,
                                  uint16_t(x),
                                  uint16_t(y),
                                  uint16_t(width),
                                  uint16_t(height),
                                  float(numberOf(line, "xoffset")),
                                  m_base - float(numberOf(line, "yoffset"))};
            m_letters[char32_t(numberOf(line, "id"))] = letter;
        } else if (line.starts_with("kerning ")) {
            m_kerning[pair(char32_t(numberOf(line, "first")), char32_t(numberOf(line, "second")))] = float(numberOf(line, "amount"));
        }
    }
    return m_lineHeight > 0 && m_lineHeight <= 4096 && !m_letters.empty();
}

bool BitmapFont::open() const {
    // Tries only once: a single missing texture makes the font broken, and later calls answer from
    // m_state.
    if (m_state == unopened) {
        m_state = opened;
        for (auto& [id, page] : m_pages)
            if (!(page.texture = TextureCache::getInstance().addImage(page.file))) m_state = broken;
    }
    return m_state == opened;
}

const BitmapFont::Letter* BitmapFont::letter(char32_t code) const { return findIn(m_letters, code); }

float BitmapFont::kerning(char32_t left, char32_t right) const {
    if (m_kerning.empty()) return 0;
    return valueIn(m_kerning, pair(left, right));
}
