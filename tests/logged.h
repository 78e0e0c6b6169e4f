#pragma once
// The log's lines while it lives.
#include "engine/base/log.h"

struct Logged {
    Logged() {
        setLogSink([this](LogLevel, std::string_view line) {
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
