#include "HalloweenActivityInfo.h"

using W = HalloweenActivityInfo;
// clang-format off
constexpr Field<W> halloweenFields[] = {
    {"startTime", &W::startTime, worldSeconds},    {"endTime", &W::endTime, worldSeconds}, {"allianceMarchST", &W::allianceMarchST},
    {"allianceMarchED", &W::allianceMarchED},      {"nextOpenTime", &W::nextOpenTime},     {"marchLeaveTime", &W::marchLeaveTime},
};
// clang-format on
void HalloweenActivityInfo::parse(const Dictionary& params) { fillRecord(*this, halloweenFields, params); }
