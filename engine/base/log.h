#pragma once
// One line a message, to standard error (and to the phone's log). Never log what a player typed as a password, or a token.
#include <fmt/format.h>
#include <functional>
#include <string>

enum class LogLevel { debug, info, warn, error };

void logText(LogLevel level, std::string_view text);
void setLogLevel(LogLevel least);                                       // what is below is dropped
void setLogSink(std::function<void(LogLevel, std::string_view)> sink);  // tests read what was logged; null: back to normal

template <class... Args> void logDebug(fmt::format_string<Args...> text, Args&&... args) {
    logText(LogLevel::debug, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args> void logInfo(fmt::format_string<Args...> text, Args&&... args) {
    logText(LogLevel::info, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args> void logWarn(fmt::format_string<Args...> text, Args&&... args) {
    logText(LogLevel::warn, fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args> void logError(fmt::format_string<Args...> text, Args&&... args) {
    logText(LogLevel::error, fmt::format(text, std::forward<Args>(args)...));
}
