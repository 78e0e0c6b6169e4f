#pragma once
// The horde's siege: how it stands, and what it pays.
#include "records/GlobalData.h"
#include "records/alliance/AllianceRecords.h"

struct SiegeState {
    AllianceActivityInfo info;
    // As the server sends them, the best first: each entry has a "reward" list.
    CCSafeObject<Array> allianceTiers = Array::create(), lordTiers = Array::create(), goals = Array::create();
};
inline SiegeState& siegeState() { return GlobalData::state<SiegeState>(); }
