/*
 * Turns a saved march into text and back. Entries are split by "|" and their fields by ",", so
 * isValidName admits neither in a name.
 */
#include "QJFormationInfo.h"
#include "engine/base/convert.h"
#include <algorithm>
#include <climits>

// Everything but the new index is reset first, so nothing of the former march survives, even when
// the text is broken.
bool QJFormationInfo::updateFormatData(int newIndex, const std::string& text) {
    *this = {.index = newIndex};
    bool isWhole = true;
    for (std::string_view entry : splitText(text, "|")) {
        const auto fields = splitText(entry, ",");
        // A broken entry is skipped and the rest still read. Counts are held to 0..INT_MAX:
        // "107000,-5" stores 0.
        if (fields.size() < 2 || fields[0].empty()) isWhole = false;
        else if (fields[0] == "heroid") heroId = fields[1];
        else if (fields[0] == "name") name = fields[1];
        else soldiers[std::string(fields[0])] = long(std::clamp<long long>(toLong(fields[1]), 0, INT_MAX));
    }
    return isWhole;
}

std::string QJFormationInfo::text() const {
    std::string text = "heroid," + heroId + "|name," + name;
    for (auto& [id, count] : soldiers) text += "|" + id + "," + std::to_string(count);
    return text;
}

long QJFormationInfo::total() const {
    long sum = 0;
    for (auto& [id, count] : soldiers) sum += count;
    return sum;
}

bool QJFormationInfo::isValidName(const std::string& name) {
    const auto isAllowed = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == ' ' || (c >= '\t' && c <= '\r');
    };
    return name.size() <= kLongestName && std::ranges::all_of(name, isAllowed);
}
