#pragma once
// What the player has researched.
#include "engine/base/ref.h"
#include "records/GlobalData.h"
#include <map>

struct ScienceItemInfo {
    int scienceId = -1, tab = -1, level = -1;
    int maxLevel = 0, column = 0, row = 0;
    std::string relation, scienceCondition, buildingCondition, researchNeed, goodsNeed;
    int researchTime = 0;  // seconds for the next level
    bool valid = false;
    std::string para1, para2, nextPara2;
    double finishTime = 0;  // world seconds; 0: no research runs
    int show = 0;
};

class ScienceInfo : public Ref {
public:
    std::map<int, ScienceItemInfo> scienceMap;
    bool configLoaded = false, stateLoaded = false;
};

inline ScienceInfo& scienceInfo() { return GlobalData::state<ScienceInfo>(); }
