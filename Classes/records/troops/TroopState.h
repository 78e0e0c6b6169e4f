/*
 * troopState() gives its callers one shared object, so a change made through it is seen by the
 * others.
 */
#pragma once
// The player's soldiers, traps and wounded.
#include "ArmyInfo.h"
#include "engine/base/find.h"
#include "records/GlobalData.h"

struct TroopState {
    std::map<std::string, ArmyInfo> armyMap, fortMap;
    std::map<std::string, TreatInfo> treatMap;  // by army id
    std::map<std::string, CCSafeObject<TrainInfo>> trainMap;

    // The result is the stored entry itself, not a copy; an empty id gives null without a search.
    ArmyInfo* getArmyInfo(const std::string& id) { return id.empty() ? nullptr : findIn(armyMap, id); }
};

inline TroopState& troopState() { return GlobalData::state<TroopState>(); }
