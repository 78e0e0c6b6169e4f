/*
 * Keeps the march's times in one record that all callers of halloweenActivityInfo() share; parse
 * fills it, and -1 stands there before that.
 */
#pragma once
// The alliance's Halloween march.
#include "records/GlobalData.h"
#include "records/fillRecord.h"

class HalloweenActivityInfo {
public:
    int startTime = -1, endTime = -1;  // world seconds
    int allianceMarchST = -1, allianceMarchED = -1;
    int nextOpenTime = -1;
    int marchLeaveTime = -1;  // UTC seconds

    void parse(const Dictionary& params);
};

inline HalloweenActivityInfo& halloweenActivityInfo() { return GlobalData::state<HalloweenActivityInfo>(); }
