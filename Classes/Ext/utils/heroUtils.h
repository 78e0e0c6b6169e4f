#pragma once
// Which heroes the player has, and how far they can rise.
#include <string>

namespace CCCommonUtils {
bool isAdjutantSkill(const std::string& skillId);
std::string getAdjutantIdFormHeroes();
bool isRecruitAdjutant(const std::string& heroId);  // the player owns that hero
int getQualityLVMax(const std::string& heroId);
}
