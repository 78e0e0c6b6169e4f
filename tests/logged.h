#pragma once
// The log's lines while it lives.
#include "engine/base/log.h"

struct Logged {
    explicit Logged(LogLevel least = LogLevel::debug) {
        setLogSink([this, least](LogLevel level, std::string_view line) {
            if (level < least) return;
            std::lock_guard lock(m_mutex);
            m_lines.emplace_back(line);
        });
    }
    ~Logged() { setLogSink(nullptr); }
    std::vector<std::string> take() {  // those since the last time
        std::lock_guard lock(m_mutex);
        return std::exchange(m_lines, {});
    }

private:
    std::mutex m_mutex;
    std::vector<std::string> m_lines;
};
