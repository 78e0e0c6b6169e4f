#include "Utf8Utils.h"
#include "engine/base/utf8.h"

static constexpr size_t kRoom = 8191;
static std::string result;

int Utf8Utils::fetch_utf_length(const char* p) {
    auto first = static_cast<unsigned char>(*p);
    if (first < 0x80) return 1;
    if (first < 0xE0) return 2;
    return first < 0xF0 ? 3 : 4;
}

// A character that is cut off ends with the text.
static size_t after(std::string_view text, size_t at) { return std::min(text.size(), at + Utf8Utils::fetch_utf_length(text.data() + at)); }

int Utf8Utils::strlen(const char* text) {
    std::string_view all = text;
    int count = 0;
    for (size_t at = 0; at < all.size(); at = after(all, at)) ++count;
    return count;
}

static const char* keep(std::string_view text) {
    result = clampUtf8(text, kRoom);
    return result.c_str();
}

const char* Utf8Utils::utf8sub(const char* text, int start, int count) {
    std::string_view all = text;
    size_t begin = 0;
    while (start-- > 0 && begin < all.size()) begin = after(all, begin);
    size_t end = begin;
    while (count-- > 0 && end < all.size()) end = after(all, end);
    return keep(all.substr(begin, end - begin));
}

const char* Utf8Utils::utf8substring(const char* text, int startBytes, int countBytes) {
    std::string_view all = text;
    size_t begin = 0;
    while (begin < all.size() && int(begin) < startBytes) begin = after(all, begin);
    size_t end = begin;
    while (end < all.size() && int(end - begin) < countBytes) end = after(all, end);
    return keep(all.substr(begin, end - begin));
}
