#include "nameKey.h"
#include "engine/base/utf8.h"
#include <algorithm>

namespace server {

// Spaces of other widths, and letters that are drawn as one.
static bool isBlank(char32_t code) {
    constexpr char32_t others[] = {0xA0, 0x115F, 0x1160, 0x1680, 0x202F, 0x205F, 0x2800, 0x3000, 0x3164, 0xFFA0};
    return code == ' ' || (code >= 0x2000 && code <= 0x200A) || std::ranges::count(others, code);
}

// Inside a word nobody notices them.
static bool isHairline(char32_t code) { return code == 0x2006 || code == 0x2009 || code == 0x200A; }

std::string nameKey(std::string_view name) {
    std::string key;
    for (const char32_t code : toUtf32(name)) {
        if (isSilent(code) || isHairline(code)) continue;
        if (!isBlank(code)) appendUtf8(key, code >= 'A' && code <= 'Z' ? code + ('a' - 'A') : code);
        else if (!key.empty() && key.back() != ' ') key += ' ';
    }
    if (key.ends_with(' ')) key.pop_back();
    return key;
}

}  // namespace server
