#pragma once
// What a building's next level brings, as texts to show.
#include <optional>
#include <string>
#include <vector>

class FunBuildInfo;

struct Gain {
    std::string title, now, change;
    bool operator==(const Gain&) const = default;
};
std::vector<Gain> panelGains(const FunBuildInfo& building);  // for narrow places: "25K", "+3K"
std::vector<Gain> rowGains(const FunBuildInfo& building);    // written out; fewer types have them

struct NextUnit {
    std::string id;
    std::string hint;  // "Level 4 unlocks Riflemen"; empty for one that no level opens
};
bool makesUnits(int type);
std::optional<NextUnit> nextUnit(const FunBuildInfo& building);

std::vector<std::string> nextUnlocks(const FunBuildInfo& building);  // ids of what the headquarters' next level opens
std::string nextLevelHint(const FunBuildInfo& building);             // words, for where there is nothing else to show

std::string getDiffStr(const std::string& from, const std::string& to, bool percent);
std::string getDiffStrWithSign(const std::string& from, const std::string& to, bool percent, bool sign);
std::string getShortNumStr(const std::string& value, bool sign);
