#pragma once
// The player's missiles.
#include "QJMissileInfo.h"
#include "records/GlobalData.h"

struct MissileState {
    std::map<std::string, QJMissileInfo> missileMap;
};

inline MissileState& missileState() { return GlobalData::state<MissileState>(); }
