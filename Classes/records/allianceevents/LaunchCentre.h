#pragma once
// The contest for the launch centre: its times and conditions, and the rows of its two lists.
#include "records/GlobalData.h"

class GreatLaunchCenterInfo {
public:
    int startTime = -1, endTime = -1, preheatEndTime = -1, prepareEndTime = -1;  // world seconds
    int crossOpenDate = -1, serverOpenDate = -1;                                 // the State's age that it needs, and has
    int crossFightMoveLevel = -1, crossPlayerPower = -1, crossTicket = -1;
    int winScore = 0;
    int kingdom = -1;  // the State that it is

    void parse(const Dictionary& params);
};
inline GreatLaunchCenterInfo& launchCentre() { return GlobalData::state<GreatLaunchCenterInfo>(); }
inline bool isLaunchCentre(int kingdom) { return kingdom != -1 && kingdom == launchCentre().kingdom; }

struct GreatLaunchCenterSatisfiedPeopleInfo {  // a guest
    std::string uid, name, alliancename, abbr, pic;
    int picVer = -1;
    double power = -1;
    void parse(const Dictionary& row);
};

struct GreatLaunchCenterAllianceScoreInfo {
    std::string allianceId, allianceName, allianceAbbr, allianceIcon, allianceLeader, allianceLeaderName;
    int score = 0;
    void parse(const Dictionary& row);
};
