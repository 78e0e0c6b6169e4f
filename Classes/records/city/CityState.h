#pragma once
// The player's buildings.
#include "FunBuildInfo.h"
#include "records/GlobalData.h"

struct CityState {
    std::map<int, FunBuildInfo> buildingMap;   // by building id, and so are the next
    std::map<int, FunBuildInfo> nextLevelMap;  // what a building will be when its running work ends
};

inline CityState& cityState() { return GlobalData::state<CityState>(); }
