/*
 * Tells which soldiers the player's buildings and researches open, from the city, troop and
 * research state and the configured records. isUnitLocked builds on getSolderIsLock, whose true
 * means usable in spite of its name. No result is kept, so each answer follows the state at the
 * time of the call.
 */
#include "soldierUtils.h"
#include "configUtils.h"
#include "engine/base/convert.h"
#include "records/city/CityState.h"
#include "records/data.h"
#include "records/research/ScienceInfo.h"
#include "records/troops/TroopState.h"
#include "textUtils.h"

using namespace CCCommonUtils;

bool CCCommonUtils::isAirSolder(const std::string& soldierId) { return getPropById(soldierId, "isExtra") == "1"; }

std::string CCCommonUtils::soldierLevel(int level) {
    constexpr const char* numerals[] = {"I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX", "X"};
    return level >= 1 && level <= 10 ? numerals[level - 1] : "I";
}

int CCCommonUtils::getMaxOpenArmyLevelByBuild(int buildingType) {
    const FunBuildInfo* best = nullptr;
    for (auto& [id, building] : cityState().buildingMap)
        if (buildingType > 0 && building.type == buildingType && building.level > 0 && (!best || building.level > best->level))
            best = &building;
    // Counting starts at -1, so the result is an index: three open soldiers give 2, none gives -1.
    // Without a building the text is empty, and the loop that reads best isn't entered.
    int open = -1;
    for (auto& soldier : splitString(best ? best->openArms : "", "|")) {  // "unlock level;soldier id"
        std::vector<std::string> parts = splitString(soldier, ";");
        if (parts.size() >= 2 && troopState().armyMap.contains(parts[1]) && toInt(parts[0]) <= best->level) ++open;
    }
    return open;
}

bool CCCommonUtils::getSolderIsLock(const std::string& soldierId) {
    for (auto& pair : splitString(data().specialArmsK2, "|")) {  // "soldier id,science id"
        std::vector<std::string> parts = splitString(pair, ",");
        if (parts.size() < 2 || parts[0] != soldierId) continue;
        auto science = scienceInfo().scienceMap.find(toInt(parts[1]));
        // The first pair that names the soldier decides; a later one for the same id isn't read.
        return science != scienceInfo().scienceMap.end() && science->second.level > 0;
    }
    return false;
}

// Special troops, and all whose record names a research, wait for it.
bool CCCommonUtils::isUnitLocked(const std::string& armyId, int armyType) {
    constexpr int kSpecialTroops = 31;
    if (armyType == kSpecialTroops && !getSolderIsLock(armyId)) return true;
    const std::string needed = getPropById(armyId, "science");
    const auto& known = scienceInfo().scienceMap;
    // A research that isn't in the map counts as not done, like one at level 0.
    const auto science = known.find(toInt(needed));
    return !needed.empty() && (science == known.end() || science->second.level < 1);
}
