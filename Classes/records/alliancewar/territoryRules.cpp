/*
 * Works out a building's defence at a given time and reads the prices in its record, from the
 * arguments alone and with no state kept. A Defence is a snapshot taken at `start`, from which
 * defenceAt and secondsLeft reckon forward. Where only the end of the stage is known, speedUntil
 * gives the speed that they need. Record texts are cut at "|" into levels and at ";" into entries,
 * and the lists of needs leave out amounts of zero or less.
 */
#include "territoryRules.h"
#include "engine/base/convert.h"
#include <algorithm>

namespace territoryRules {

// With 100 of 500 points, speed 2 and start 1000, building stands at 300 at 1100 and is capped at
// 500 from 1200 on; tearing down is at 0 from 1050. A `now` before the start changes nothing.
double defenceAt(const Defence& defence, double now) {
    const double change = std::max(0., now - defence.start) * defence.speed;
    if (defence.stage == kBuilding || defence.stage == kRepairing) return std::min(defence.points + change, defence.most);
    if (defence.stage == kTornDown) return std::max(defence.points - change, 0.);
    return isWhole(defence.stage) ? defence.most : defence.points;
}

// From 100 to 500 points between 1000 and 1200 is 400 / 200 = 2 a second. The check of `end` also
// keeps the divisor above zero.
double speedUntil(const Defence& defence, double end) {
    const bool grows = defence.stage == kBuilding || defence.stage == kRepairing;
    if (end <= defence.start || (!grows && defence.stage != kTornDown)) return 0;
    return (grows ? defence.most - defence.points : defence.points) / (end - defence.start);
}

double secondsLeft(const Defence& defence, double now) {
    const bool grows = defence.stage == kBuilding || defence.stage == kRepairing;
    if (defence.speed <= 0 || (!grows && defence.stage != kTornDown)) return 0;
    const double present = defenceAt(defence, now);
    return (grows ? defence.most - present : present) / defence.speed;
}

int numberOf(const std::string& id) { return id.size() > 2 ? toInt(id.substr(2)) : 0; }
bool isMain(const Dictionary& record) { return record.getInt("main", 1) == 1; }
int highestLevel(const Dictionary& record) { return std::max(1, record.getInt("max_level")); }

std::string ofLevel(const std::string& list, int level) {
    const auto parts = splitText(list, "|");
    return level >= 1 && level <= int(parts.size()) ? std::string(parts[level - 1]) : "";
}

std::vector<Need> needsOf(const Dictionary& record, int level) {
    std::vector<Need> needs;
    constexpr std::pair<const char*, Need::Kind> conditions[] = {
        {"condition1", Need::kMembers},
        {"condition2", Need::kPower},
        {"condition3", Need::kScience},
    };
    for (auto [key, kind] : conditions)
        if (const long long amount = toLong(ofLevel(record.getString(key), level)); amount > 0) needs.push_back({kind, 0, amount});
    std::string items = ofLevel(record.getString("itemid"), level);
    // A text without "|" has a part for level 1 only, so from level 2 on the whole text is taken
    // and one price serves every level.
    if (items.empty()) items = record.getString("itemid");
    const auto parts = splitText(items, ";");
    // Pairs of item and count: "7;5;8;3" asks for five of 7 and three of 8. A last item without a
    // count is dropped.
    for (size_t i = 0; i + 1 < parts.size(); i += 2)
        if (const int count = toInt(parts[i + 1]); count > 0) needs.push_back({Need::kItem, toInt(parts[i]), count});
    return needs;
}

std::vector<Need> placingPrice(const Dictionary& record) {
    std::vector<Need> needs;
    const std::string list = record.getString("resource");
    const auto parts = splitText(list, ";");
    // The place in the text says which resource it is, so it is kept when zeros are skipped:
    // "0;500;0;20" gives 500 of resource 1 and 20 of resource 3.
    for (int i = 0; i < std::min(4, int(parts.size())); ++i)
        if (const long long amount = toLong(parts[i]); amount > 0) needs.push_back({Need::kResource, i, amount});
    return needs;
}

MainLevel neededMainLevel(const Dictionary& record) {
    const std::string info = record.getString("main_info");
    const auto parts = splitText(info, ";");
    return parts.size() >= 3 ? MainLevel{toInt(parts[0]), std::string(parts[1]), std::string(parts[2])} : MainLevel{};
}

}  // namespace territoryRules
