#include "LaunchCentre.h"
#include "records/fillRecord.h"

using C = GreatLaunchCenterInfo;
constexpr Field<C> centreFields[] = {
    {"crossFightMoveLevel", &C::crossFightMoveLevel},
    {"crossOpenDate", &C::crossOpenDate},
    {"crossPlayerPower", &C::crossPlayerPower},
    {"crossTicket", &C::crossTicket},
    {"endTime", &C::endTime, worldSeconds},
    {"preheatEndTime", &C::preheatEndTime, worldSeconds},
    {"prepareEndTime", &C::prepareEndTime, worldSeconds},
    {"serverOpenDate", &C::serverOpenDate},
    {"startTime", &C::startTime, worldSeconds},
    {"winScore", &C::winScore},
};
void GreatLaunchCenterInfo::parse(const Dictionary& params) { fillRecord(*this, centreFields, params); }

using P = GreatLaunchCenterSatisfiedPeopleInfo;
constexpr Field<P> guestFields[] = {
    {"abbr", &P::abbr},
    {"alliancename", &P::alliancename},
    {"name", &P::name},
    {"pic", &P::pic},
    {"picVer", &P::picVer},
    {"power", &P::power},
    {"uid", &P::uid},
};
void GreatLaunchCenterSatisfiedPeopleInfo::parse(const Dictionary& row) { fillRecord(*this, guestFields, row); }

using A = GreatLaunchCenterAllianceScoreInfo;
constexpr Field<A> centreScoreFields[] = {
    {"allianceAbbr", &A::allianceAbbr},
    {"allianceIcon", &A::allianceIcon},
    {"allianceId", &A::allianceId},
    {"allianceLeader", &A::allianceLeader},
    {"allianceLeaderName", &A::allianceLeaderName},
    {"allianceName", &A::allianceName},
    {"score", &A::score},
};
void GreatLaunchCenterAllianceScoreInfo::parse(const Dictionary& row) { fillRecord(*this, centreScoreFields, row); }
