#pragma once
// A march that heads for the player's city or troops, as far as the Radar knows it. Times are world seconds.
#include "engine/base/values.h"
#include <map>

class EnemyInfo {
public:
    explicit EnemyInfo(Dictionary& dict);
    void setArrival(double milliseconds);  // of the server's clock
    double lastArrival() const { return twoStep ? stepArrival : arrival; }

    std::string uuid, uid, name, allianceTag, allianceId, pic, teamId, missileId, monsterArmy, heroId;
    int picVer = 0, type = 0, level = 0, totalTroops = 0, power = 0, monsterCount = 0, heroLevel = 0;
    int defenceType = 999;  // of the tile that it goes to
    double arrival = 0, created = 0, zombieTotalPower = 0;
    int arrivalSeconds = 0;  // UTC
    int marchTime = 0;
    int positionIndex = 0, attackIndex = 0, defenceIndex = 0;
    std::string positionText, attackText, defenceText;

    bool twoStep = false;
    std::string stepUuid1, stepUuid2;
    int srcServerId = 0, stepPoint = 0, stepTime1 = 0, stepTime2 = 0;
    double stepArrival = 0;

    std::map<int, int> soldiers, talents, sciences;
    std::map<std::string, int> generals;
    std::vector<int> abilities;
    bool isKnown = false;  // the Radar tells more than that it comes

private:
    void readSteps(const Dictionary& attack);
    void readDetails(const Dictionary& dict);
};
