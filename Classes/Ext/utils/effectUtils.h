#pragma once
// Bonuses and gold prices. An effect is a number; its value is what all its sources add up to, mostly in percent.
#include <string>

namespace CCCommonUtils {
float getEffectValueByNum(int effect, bool = false);
inline float getEffectValueByNumAndHeroId(int effect, const std::string&, bool = false) { return getEffectValueByNum(effect); }

// Single sources.
int getVipEffectValueByNum(int effect);
int getOfficerValueByNum(int effect);
float getTerritoryEffectValueByNum(int effect);
float getFacilitiesValueByNum(int effect);
float getPropertyValueFromOfficer(const std::string& effects, const std::string& heroId);  // "1;2|5": the best of each group

bool hasSpeedEffect(int type);     // a speed-up item works
int getSpeedEffectTime(int type);  // for so many seconds more

int getGoldByTime(int seconds);
int getResGlodByType(int resourceType, int amount);

// --- for features to come; nobody uses these yet
inline void invalidateEffectCache(int) {}  // values are always computed afresh
}
