#pragma once
// The player's heroes.
#include "HeroInfo.h"
#include "records/GlobalData.h"

struct HeroState {
    std::map<std::string, HeroInfo> heroMap;  // owner's uid + hero id
    std::map<std::string, std::string> heroTemplateMap;
    std::string armyLimitBuffs, armyStarBuffs;  // what a hero adds to his march, by quality and by stars
};

inline HeroState& heroState() { return GlobalData::state<HeroState>(); }
