/*
 * Fills the march's record from a dictionary by a table: startTime and endTime pass through
 * worldSeconds, the others don't.
 */
#include "HalloweenActivityInfo.h"

using W = HalloweenActivityInfo;
constexpr Field<W> halloweenFields[] = {
    {"startTime", &W::startTime, worldSeconds},
    {"endTime", &W::endTime, worldSeconds},
    SAME_NAMES(W, allianceMarchST, allianceMarchED, nextOpenTime, marchLeaveTime),
};
void HalloweenActivityInfo::parse(const Dictionary& params) { fillRecord(*this, halloweenFields, params); }
