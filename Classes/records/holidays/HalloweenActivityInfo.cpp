#include "HalloweenActivityInfo.h"

using W = HalloweenActivityInfo;
constexpr Field<W> halloweenFields[] = {
    {"startTime", &W::startTime, worldSeconds},
    {"endTime", &W::endTime, worldSeconds},
    {"allianceMarchST", &W::allianceMarchST},
    {"allianceMarchED", &W::allianceMarchED},
    {"nextOpenTime", &W::nextOpenTime},
    {"marchLeaveTime", &W::marchLeaveTime},
};
void HalloweenActivityInfo::parse(const Dictionary& params) { fillRecord(*this, halloweenFields, params); }
