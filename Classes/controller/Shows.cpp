/*
 * Keeps pointers to the registered shows, which must outlive the list, and finds the first of a
 * name, or null.
 */
#include "Shows.h"

static std::vector<const ShowRow*> s_shows;

void features::add(std::span<const ShowRow> rows) {
    for (const ShowRow& row : rows) s_shows.push_back(&row);
}

const ShowRow* features::show(std::string_view name) {
    const auto found = std::ranges::find(s_shows, name, [](const ShowRow* row) { return std::string_view(row->name); });
    return found == s_shows.end() ? nullptr : *found;
}
