#pragma once
// What players read outside of the game, where no client puts a key into words.
#include "handlers.h"

namespace server {

std::string languageCodeOf(const Player& lord);  // "en" or "zh": his game's, or that of his country
std::string textIn(const std::string& language, std::string_view key);

// const auto lang = wordsIn(language); lang("mail_link_dead")
inline auto wordsIn(const std::string& language) {
    return [=](std::string_view key) { return textIn(language, key); };
}

}  // namespace server
