#pragma once
// The lord as a general, and what his skills add.
#include "GeneralInfo.h"
#include "records/GlobalData.h"

struct GeneralState {
    std::map<std::string, GeneralInfo> generalMap;              // by uuid
    int heroSciencePointLimit = 0, plantSciencePointLimit = 0;  // points of those trees
    std::map<std::string, AbilityConfig> abilityConfigs;        // ask `abilityConfig`

    // --- for features to come; nobody uses these yet
    std::map<int, std::vector<std::string>> technologyTreeMap;  // effect id, skill ids, of the last line's trees
    std::map<int, int> technologyTypeMap;                       // effect id, skill type
};

inline GeneralState& generalState() { return GlobalData::state<GeneralState>(); }
inline GeneralInfo* lordGeneral() {  // null: not known yet. Only for now: a login makes him anew.
    auto& generals = generalState().generalMap;
    return generals.empty() ? nullptr : &generals.begin()->second;
}
