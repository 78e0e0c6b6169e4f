#pragma once
// Texts: in the player's language, cut and put together.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include <map>

bool hasText(std::string_view key);  // for keys that may well have none
// The text of a key, "" and a log line when there is none; with its places "{0}", "{1}"... filled:
//     lang("105324", minutes)
std::string lang(std::string_view key);
std::string langWith(std::string_view key, const std::vector<std::string>& arguments);
template <class... Args> std::string lang(std::string_view key, const Args&... arguments) {
    auto textOf = [](const auto& argument) {
        if constexpr (std::is_arithmetic_v<std::decay_t<decltype(argument)>>) return std::to_string(argument);
        else return std::string(argument);
    };
    return langWith(key, {textOf(arguments)...});
}

namespace CCCommonUtils {
// `split` keeps empty pieces and wants the whole separator; `splitString` drops empty pieces, and each letter of its separator is one.
Array* split(const char* text, const char* separator);
void splitString(const std::string& text, const std::string& separator, std::vector<std::string>& out);  // appends
std::vector<std::string> splitString(const std::string& text, const std::string& separator);
Vec2 getPointByString(const std::string& text, const std::string& separator);  // "12;30"
std::string replaceString(const std::string& text, const std::string& from, const std::string& to);
void StringReplace(std::string& text, const std::string& from, const std::string& to);

std::string getMessageInfo(const std::string& key, const std::vector<std::string>& arguments);  // one to five are filled in
std::string subStrByUtf8(const std::string& text, int start, int count);                        // in characters
std::string formatStrByLen(const std::string& text, int maxBytes, int start = 0);               // cut with "..."; no character is cut

bool FileToMap(const std::string& path, std::map<std::string, std::string>& out);  // lines of key=value; false: no such file
void saveDataToLocal(const char* key, const std::string& value);
void recordQHLog(int type, const std::string& text);  // to the server
}
