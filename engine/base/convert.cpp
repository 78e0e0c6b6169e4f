/*
 * Converts text to numbers, pieces and encoded bytes and back. The number readers share one path:
 * surrounding blanks go, then one plus sign, then std::from_chars takes the leading number and
 * ignores the rest. toInt narrows what toLong has read. Returned string views point into the
 * caller's text, which must outlive them.
 */
#include "convert.h"
#include <charconv>
#include <climits>
#include <cmath>
#include <cstdint>

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view blank = " \t\r\n";
    size_t first = text.find_first_not_of(blank);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(blank) - first + 1);
}

static std::string_view withoutPlus(std::string_view text) {
    text = trimmed(text);
    // from_chars refuses a leading plus, so it is dropped here. "+-5" keeps its plus and therefore
    // reads as 0, not as -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

double toDouble(std::string_view text) {
    text = withoutPlus(text);
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    // from_chars also accepts "inf" and "nan"; both turn into 0 here.
    return std::isfinite(value) ? value : 0;
}

long long toLong(std::string_view text) {
    text = withoutPlus(text);
    long long value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // On overflow from_chars leaves value at 0, so the sign in the text decides which end of the
    // range is returned.
    if (error == std::errc::result_out_of_range) return text[0] == '-' ? LLONG_MIN : LLONG_MAX;
    return value;
}

int toInt(std::string_view text) {
    // Going through the wider type lets "3000000000" stop at INT_MAX.
    long long value = toLong(text);
    return value > INT_MAX ? INT_MAX : value < INT_MIN ? INT_MIN : int(value);
}

// Compares the text as it stands, without trimming or folding case: " 0" and "False" are both
// true.
bool toBool(std::string_view text) { return !text.empty() && text != "0" && text != "false"; }

long long saturated(double value) {
    if (std::isnan(value)) return 0;
    // This is 2 to the 63rd, exact as a double, while LLONG_MAX is not. Casting a double outside
    // the range is undefined, so both ends are handled before the cast.
    if (value >= 9223372036854775808.0) return LLONG_MAX;
    if (value <= -9223372036854775808.0) return LLONG_MIN;
    return static_cast<long long>(value);
}

std::vector<std::string_view> splitText(std::string_view text, std::string_view separator) {
    std::vector<std::string_view> pieces;
    // Neighbouring separators give empty pieces: "a,,b" becomes "a", "" and "b". An empty text
    // gives one empty piece.
    if (!separator.empty())
        for (size_t at; (at = text.find(separator)) != text.npos; text.remove_prefix(at + separator.size()))
            pieces.push_back(text.substr(0, at));
    pieces.push_back(text);
    return pieces;
}

std::string pieceAt(std::string_view text, std::string_view separator, int index) {
    const auto pieces = splitText(text, separator);
    return index >= 0 && index < int(pieces.size()) ? std::string(pieces[index]) : "";
}

std::string replaceAll(std::string text, std::string_view from, std::string_view to) {
    size_t found = from.empty() ? text.npos : text.find(from), kept = 0;
    if (found == text.npos) return text;
    std::string result;
    // The search goes on in the source behind the match, so a replacement that contains `from` is
    // not replaced again and the loop ends.
    for (; found != text.npos; found = text.find(from, kept)) {
        result.append(text, kept, found - kept).append(to);
        kept = found + from.size();
    }
    return result.append(text, kept);
}

std::string toHex(const void* bytes, size_t size) {
    static const char digits[] = "0123456789ABCDEF";
    std::string text(size * 2, 0);
    for (size_t i = 0; i < size; ++i) {
        uint8_t byte = static_cast<const uint8_t*>(bytes)[i];
        text[2 * i] = digits[byte >> 4];
        text[2 * i + 1] = digits[byte & 15];
    }
    return text;
}

std::vector<uint8_t> fromHex(std::string_view text) {
    std::vector<uint8_t> bytes(text.size() / 2);
    for (size_t i = 0; i < bytes.size(); ++i) {
        auto [end, error] = std::from_chars(text.data() + 2 * i, text.data() + 2 * i + 2, bytes[i], 16);
        // Both characters must be digits: "4G" stops after one, and the whole result is empty.
        if (end != text.data() + 2 * i + 2) return {};
    }
    return text.size() % 2 ? std::vector<uint8_t>() : bytes;
}

static constexpr std::string_view kBase64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string toBase64(const void* bytes, size_t size) {
    auto* in = static_cast<const uint8_t*>(bytes);
    std::string text;
    text.reserve((size + 2) / 3 * 4);
    for (size_t i = 0; i < size; i += 3) {
        size_t left = size - i;
        // Three bytes make 24 bits, missing ones count as 0. The single byte 0x4D gives the values
        // 19 and 16, then padding: "TQ==".
        uint32_t group = in[i] << 16 | (left > 1 ? in[i + 1] << 8 : 0) | (left > 2 ? in[i + 2] : 0);
        text += kBase64[group >> 18];
        text += kBase64[group >> 12 & 63];
        text += left > 1 ? kBase64[group >> 6 & 63] : '=';
        text += left > 2 ? kBase64[group & 63] : '=';
    }
    return text;
}

std::vector<uint8_t> fromBase64(std::string_view text) {
    std::vector<uint8_t> bytes;
    bytes.reserve(text.size() / 4 * 3 + 3);
    uint32_t group = 0;
    int bits = 0;
    for (char c : text) {
        size_t value = kBase64.find(c);
        if (value == kBase64.npos) break;
        // bits counts the bits not yet given out. "TQ" brings 12: the upper 8 become 0x4D and the
        // remaining 4 are dropped at the end.
        group = (group << 6 | uint32_t(value)) & 0xFFFFFF;
        if ((bits += 6) >= 8) bytes.push_back(uint8_t(group >> (bits -= 8)));
    }
    return bytes;
}
