/*
 * Cuts, joins and fills in texts, and moves small pieces of them to and from the device. The
 * splitString that returns a vector wraps the one that appends, and points and key=value files are
 * read through it. Both ways of shortening a text share one walk over its UTF-8 characters, so
 * they can't stop inside one.
 */
#include "textUtils.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "utilHooks.h"

using namespace CCCommonUtils;

Array* CCCommonUtils::split(const char* text, const char* separator) {
    Array* pieces = Array::create();
    for (std::string_view piece : splitText(text ? text : "", separator ? separator : ""))
        pieces->addObject(String::create(std::string(piece)));
    return pieces;
}

void CCCommonUtils::splitString(const std::string& text, const std::string& separator, std::vector<std::string>& out) {
    // Each round jumps over separators, then takes all up to the next one or the end. As empty
    // pieces vanish, later ones move up: "5;;7" gives "5" and "7", with "7" at index 1.
    for (size_t start = 0; (start = text.find_first_not_of(separator, start)) != text.npos;) {
        size_t end = std::min(text.find_first_of(separator, start), text.size());
        out.push_back(text.substr(start, end - start));
        start = end;
    }
}

std::vector<std::string> CCCommonUtils::splitString(const std::string& text, const std::string& separator) {
    std::vector<std::string> pieces;
    splitString(text, separator, pieces);
    return pieces;
}

Vec2 CCCommonUtils::getPointByString(const std::string& text, const std::string& separator) {
    std::vector<std::string> parts = splitString(text, separator);
    // The first and last pieces count: "12" alone gives (12, 12), and a text without pieces gives
    // the default point.
    return parts.empty() ? Vec2() : Vec2(float(toDouble(parts.front())), float(toDouble(parts.back())));
}

std::string CCCommonUtils::replaceString(const std::string& text, const std::string& from, const std::string& to) {
    return replaceAll(text, from, to);
}
void CCCommonUtils::StringReplace(std::string& text, const std::string& from, const std::string& to) {
    text = replaceAll(std::move(text), from, to);
}

std::string CCCommonUtils::getMessageInfo(const std::string& key, const std::vector<std::string>& arguments) {
    // With more than five arguments none is passed on, not just the first five.
    return langWith(key, arguments.size() <= 5 ? arguments : std::vector<std::string>());
}

// Skips characters while `skipped` holds, then takes them while `taken` does; both get bytes and characters so far.
template <class Skipped, class Taken> static std::string cut(const std::string& text, Skipped skipped, Taken taken) {
    auto walk = [&](size_t from, auto goesOn) {
        size_t at = from;
        for (int characters = 0; at < text.size() && goesOn(int(at - from), characters); ++characters) at += decodeUtf8(text, at).length;
        return at;
    };
    // Both counts start again at 0 for the second walk, so the limit of `taken` is measured from
    // where the skipping ended.
    size_t begin = walk(0, skipped), end = walk(begin, taken);
    return text.substr(begin, end - begin);
}

std::string CCCommonUtils::subStrByUtf8(const std::string& text, int start, int count) {
    return cut(text, [&](int, int characters) { return characters < start; }, [&](int, int characters) { return characters < count; });
}

std::string CCCommonUtils::formatStrByLen(const std::string& text, int maxBytes, int start) {
    if (int(text.size()) <= maxBytes) return text;
    // A character that begins below the limit is taken whole: with maxBytes 4 and characters of
    // three bytes, two are kept, 6 bytes before the "...". A text that fits is returned above as
    // it is, whatever `start` says.
    return cut(text, [&](int bytes, int) { return bytes < start; }, [&](int bytes, int) { return bytes < maxBytes; }) + "...";
}

bool CCCommonUtils::FileToMap(const std::string& path, std::map<std::string, std::string>& out) {
    auto content = FileUtils::getInstance().getData(path);
    if (!content) return false;
    // Lines without both a key and a value are passed over, and of "a=b=c" only "b" is kept. A
    // repeated key takes its last value; other entries already in `out` stay.
    for (std::string_view line : splitText(asText(*content), "\n"))
        if (std::vector<std::string> pair = splitString(std::string(line), "="); pair.size() >= 2) out[pair[0]] = pair[1];
    return true;
}

void CCCommonUtils::saveDataToLocal(const char* key, const std::string& value) {
    auto& settings = UserDefault::getInstance();
    settings.setStringForKey(key, value);
    settings.flush();
}

void CCCommonUtils::recordQHLog(int type, const std::string& text) { utilHooks().serverLog(type, text); }
