#pragma once
// The lord as a general, and his talents.
#include "GeneralInfo.h"
#include "records/GlobalData.h"

struct GeneralState {
    std::map<std::string, GeneralInfo> generalMap;
    std::map<int, std::vector<std::string>> technologyTreeMap;  // effect id, skill ids
    std::map<int, int> technologyTypeMap;                       // effect id, skill type
};

inline GeneralState& generalState() { return GlobalData::state<GeneralState>(); }
