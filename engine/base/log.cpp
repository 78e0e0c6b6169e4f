/*
 * Writes messages to standard error or, while one is set, to a sink; one mutex covers threshold,
 * sink and writing.
 */
#include "log.h"
#include "terminal.h"
#include <cstdio>
#include <mutex>

namespace {
std::mutex mutex;
LogLevel least = LogLevel::info;
std::function<void(LogLevel, std::string_view)> sink;
}

void logText(LogLevel level, std::string_view text) {
    std::lock_guard lock(mutex);
    // A sink gets each level, whatever the threshold. It runs under the lock, so it must not log
    // itself.
    if (sink) return sink(level, text);
    if (level < least) return;
    static const char* names[] = {"debug", "info", "warn", "error"};
    std::fprintf(stderr, "%s: %s\n", names[int(level)], forTerminal(text).c_str());
}

void setLogLevel(LogLevel level) {
    std::lock_guard lock(mutex);
    least = level;
}

void setLogSink(std::function<void(LogLevel, std::string_view)> newSink) {
    std::lock_guard lock(mutex);
    sink = std::move(newSink);
}
