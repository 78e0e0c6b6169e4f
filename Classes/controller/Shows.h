#pragma once
// What the driver's `open` starts by name and is no window: a replay, a scripted battle.
#include <span>
#include <string_view>

struct ShowRow {
    const char* name;
    bool (*start)();           // false: not from this scene
    const char* fixture = "";  // as a window's
};

namespace features {
void add(std::span<const ShowRow> rows);
const ShowRow* show(std::string_view name);
}
