#pragma once
// The player's heroes.
#include "HeroInfo.h"
#include "records/GlobalData.h"

struct HeroState {
    std::map<std::string, HeroInfo> heroMap;  // owner's uid + hero id
    std::map<std::string, std::string> heroTemplateMap;
};

inline HeroState& heroState() { return GlobalData::state<HeroState>(); }
