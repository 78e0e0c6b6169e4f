#pragma once
// The player's soldiers, traps and wounded.
#include "ArmyInfo.h"
#include "records/GlobalData.h"

struct TroopState {
    std::map<std::string, ArmyInfo> armyMap, fortMap;
    std::map<std::string, TreatInfo> treatMap;  // by army id
    std::map<std::string, CCSafeObject<TrainInfo>> trainMap;

    ArmyInfo* getArmyInfo(const std::string& id) {
        auto found = armyMap.find(id);
        return id.empty() || found == armyMap.end() ? nullptr : &found->second;
    }
};

inline TroopState& troopState() { return GlobalData::state<TroopState>(); }
