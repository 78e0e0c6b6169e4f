#pragma once
// Soldiers: their levels, and which ones the player may train.
#include <string>

namespace CCCommonUtils {
std::string soldierLevel(int level);  // "IV"
bool isAirSolder(const std::string& soldierId);
bool getSolderIsLock(const std::string& soldierId);          // true: it can be used
bool isUnitLocked(const std::string& armyId, int armyType);  // not researched yet

// --- for features to come; nobody uses these yet
int getMaxOpenArmyLevelByBuild(int buildingType);
}
