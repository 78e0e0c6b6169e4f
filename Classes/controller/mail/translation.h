#pragma once
// The client of the translation service, for mail and chat.
#include "Ext/serviceSettings.h"
#include <functional>
#include <optional>

struct Translation {
    std::string text, originalLang;
};

struct TranslationOrder {
    std::string text, from;  // into the game's language
    std::string channel = "nimb";
    service::Query more = {};  // further fields of the form
};

// `done` always comes, on the main thread; with none when the service failed or talked nonsense.
void translateText(const TranslationOrder& order, std::function<void(std::optional<Translation>)> done);

bool isOwnLanguage(const std::string& code);  // also when none is known
