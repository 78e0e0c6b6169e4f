/*
 * Converts between UTF-8, UTF-16 and UTF-32, with decodeUtf8 as the one reader of UTF-8 and
 * appendUtf8 as the one writer. Loops over UTF-8 advance by the decoded length, which is at least
 * 1 even for broken bytes, so they come to an end.
 */
#include "utf8.h"
#include <algorithm>

Utf8Char decodeUtf8(std::string_view text, size_t at) {
    // Past the end it reads 0, which is no continuation byte, so a sequence cut short counts as
    // broken.
    auto byte = [&](size_t i) -> uint8_t { return at + i < text.size() ? text[at + i] : 0; };
    uint8_t first = byte(0);
    if (first < 0x80) return {first, 1};
    int length = first >= 0xF0 && first < 0xF5 ? 4 : first >= 0xE0 ? 3 : 2;
    // Continuation bytes can't come first, C0 and C1 would only begin overlong forms, and F5
    // upwards would exceed U+10FFFF.
    if (first < 0xC2 || first >= 0xF5) return {0xFFFD, 1};
    // Keeps the first byte's payload. For E2 82 AC the mask is 0x0F: 2, then 0x82, then 0x20AC.
    char32_t code = first & (0xFF >> (length + 1));
    for (int i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0) != 0x80) return {0xFFFD, 1};
        code = code << 6 | (byte(i) & 0x3F);
    }
    // A longer form than needed is refused, so E0 80 80 doesn't pass as a zero.
    bool tooLong = (length == 3 && code < 0x800) || (length == 4 && code < 0x10000);
    if (tooLong || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) return {0xFFFD, 1};
    return {code, length};
}

bool isSilent(char32_t code) {
    // Where they begin and end, in turn.
    constexpr char32_t edges[] = {0,      0x20,   0x7F,   0xA0,   0xAD,    0xAE,    0x34F,   0x350,   0x61C,  0x61D,  0x17B4,
                                  0x17B6, 0x180B, 0x1810, 0x200B, 0x2010,  0x2028,  0x202F,  0x2060,  0x2070, 0xFE00, 0xFE10,
                                  0xFEFF, 0xFF00, 0xFFF0, 0xFFFC, 0x1BCA0, 0x1BCA4, 0x1D173, 0x1D17B, 0xE0000};
    // An odd number of edges at or below the code means inside a range: U+200D has 15 and is
    // silent, "A" has 2 and isn't. The last range has no end, so all from 0xE0000 on is silent.
    return (std::ranges::upper_bound(edges, code) - edges) % 2 == 1;
}

bool isWholeUtf8(std::string_view text) {
    for (size_t at = 0; at < text.size();) {
        const Utf8Char next = decodeUtf8(text, at);
        if (next.code == 0xFFFD && next.length == 1) return false;
        at += next.length;
    }
    return true;
}

void appendUtf8(std::string& text, char32_t code) {
    if (code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) code = 0xFFFD;
    if (code < 0x80) {
        text += char(code);
    } else if (code < 0x800) {
        text += char(0xC0 | code >> 6);
        text += char(0x80 | (code & 0x3F));
    } else {
        if (code < 0x10000) {
            text += char(0xE0 | code >> 12);
        } else {
            text += char(0xF0 | code >> 18);
            text += char(0x80 | (code >> 12 & 0x3F));
        }
        text += char(0x80 | (code >> 6 & 0x3F));
        text += char(0x80 | (code & 0x3F));
    }
}

std::u32string toUtf32(std::string_view text) {
    std::u32string result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        auto [code, length] = decodeUtf8(text, at);
        result += code;
        at += length;
    }
    return result;
}

std::string toUtf8(std::u32string_view text) {
    std::string result;
    result.reserve(text.size());
    for (char32_t code : text) appendUtf8(result, code);
    return result;
}

std::u16string toUtf16(std::string_view text) {
    std::u16string result;
    for (char32_t code : toUtf32(text)) {
        if (code < 0x10000) {
            result += char16_t(code);
        } else {
            // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in the same step: U+1F600
            // gives D83D, then DE00.
            result += char16_t(0xD7C0 + (code >> 10));
            result += char16_t(0xDC00 + (code & 0x3FF));
        }
    }
    return result;
}

std::string toUtf8(std::u16string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t code = text[i];
        bool pair = code >= 0xD800 && code < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000;
        if (pair) code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00);
        appendUtf8(result, code);  // a lone half becomes U+FFFD
    }
    return result;
}

size_t countUtf8(std::string_view text) {
    size_t count = 0;
    // Each broken byte counts as one character, as in toUtf32.
    for (size_t at = 0; at < text.size(); ++count) at += decodeUtf8(text, at).length;
    return count;
}

std::string_view clampUtf8(std::string_view text, size_t bytes) {
    if (text.size() <= bytes) return text;
    while (bytes > 0 && (uint8_t(text[bytes]) & 0xC0) == 0x80) --bytes;
    // The byte at the cut is now no continuation, or the cut is 0: "é" (C3 A9) clamped to 1 byte
    // gives an empty text.
    return text.substr(0, bytes);
}
