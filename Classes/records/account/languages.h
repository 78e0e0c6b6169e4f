#pragma once
// The languages that players speak. Phones, chat and text files have different codes for some of them.
#include <string>
#include <vector>

std::string languageName(const std::string& code);     // as it calls itself: "Français"; "" for an unknown code
std::string languageInWords(const std::string& code);  // in the game's language: "French"; an unknown code as it is
std::string languageFlag(const std::string& code);     // the picture's name; "" for an unknown code
std::vector<std::string> languageCodes();              // the chat's, of all of them
