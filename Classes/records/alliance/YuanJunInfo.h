#pragma once
// One member's march in a rally, or among the reinforcements of a city.
#include "records/fillRecord.h"

class YuanJunInfo : public Ref {
public:
    std::string uid, uuid, allianceId, name;  // the second is the march's
    std::string pic = "g044";
    int picVer = 0;
    double power = 0;
    std::string heroId;
    int heroLevel = 0;
    int num = 0, state = 0;
    double arrivalTime = 0, startTime = 0;                                       // world seconds
    CCSafeObject<Array> soldiers = Array::create(), generals = Array::create();  // a soldier is {"armyId", "count"}
    int teamSoldier = 0;                                                         // free places of its rally
    bool isLeader = false;

    void parseInfo(const Dictionary& dict);

    // --- for features to come; nobody uses these yet
    std::string getTeamPic() const { return pic + "_team.png"; }
};
