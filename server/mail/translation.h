#pragma once
// The stand-in for a translation service: it answers the text behind a mark of the language that was asked for.
#include <map>
#include <optional>
#include <string>

namespace server {

std::string languageOf(const std::string& text);  // by its letters: "zh-Hans", "ru" or "en"
std::string translated(const std::string& text, const std::string& language);
std::optional<std::string> translationPage(std::map<std::string, std::string> form);  // JSON; none: not signed by a client

}  // namespace server
