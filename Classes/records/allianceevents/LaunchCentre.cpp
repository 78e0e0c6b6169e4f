#include "LaunchCentre.h"
#include "records/fillRecord.h"

using C = GreatLaunchCenterInfo;
constexpr Field<C> centreFields[] = {
    SAME_NAMES(C, crossFightMoveLevel, crossOpenDate, crossPlayerPower, crossTicket),
    {"endTime", &C::endTime, worldSeconds},
    {"preheatEndTime", &C::preheatEndTime, worldSeconds},
    {"prepareEndTime", &C::prepareEndTime, worldSeconds},
    {"serverOpenDate", &C::serverOpenDate},
    {"startTime", &C::startTime, worldSeconds},
    {"winScore", &C::winScore},
};
void GreatLaunchCenterInfo::parse(const Dictionary& params) { fillRecord(*this, centreFields, params); }

using P = GreatLaunchCenterSatisfiedPeopleInfo;
constexpr Field<P> guestFields[] = {SAME_NAMES(P, abbr, alliancename, name, pic, picVer, power, uid)};
void GreatLaunchCenterSatisfiedPeopleInfo::parse(const Dictionary& row) { fillRecord(*this, guestFields, row); }

using A = GreatLaunchCenterAllianceScoreInfo;
constexpr Field<A> centreScoreFields[] = {
    SAME_NAMES(A, allianceAbbr, allianceIcon, allianceId, allianceLeader, allianceLeaderName, allianceName, score),
};
void GreatLaunchCenterAllianceScoreInfo::parse(const Dictionary& row) { fillRecord(*this, centreScoreFields, row); }
