#pragma once
// An entry of the alliance's war list: a rally or a single attack, seen from either side. Times are world seconds.
#include "YuanJunInfo.h"

class AllianceTeamInfo : public Ref {
public:
    enum BattleType { kOwnAttack = 0, kEnemyAttack = 1, kOwnRally = 2, kEnemyRally = 3 };

    std::string attackUid, attackName, attackAName, attackAAbbr, attackAIcon, attackPic;
    std::string targetUid, targetName, targetAName, targetAAbbr, targetAIcon, targetPic;
    int attackPicVer = 0, targetPicVer = 0;
    int attackId = 0, targetId = 0;  // tiles
    int targetType = 0, targetCityLevel = 0, type = 0;
    std::string teamId;  // empty: a single attack
    int mySide = 0;      // 1: the attackers'
    double waitTime = 0, createTime = 0, marchTime = 0;
    int currSoldiers = 0, maxSoldiers = 0, reinfoceCount = 0, reinforceMax = 0, monsterCount = 0;
    int battleType = kOwnAttack;
    std::string marchId, missileId;
    int marchType = 0, attServerId = 0, defServerId = 0, isCross = 0;

    std::string territoryFlag, territoryName, territoryId, territoryPic, territoryAlAbbr;
    int territoryStat = 0, territoryLevel = 0;
    double territoryCrashTime = 0;  // UTC seconds

    std::vector<CCSafeObject<YuanJunInfo>> member, reinforce;

    void parseInfo(const Dictionary& dict);

    // --- for features to come; nobody uses these yet
    std::string getAttAlliancePic() const { return flagOf(attackAIcon); }
    std::string getTargetAlliancePic() const { return flagOf(targetAIcon); }

private:
    static std::string flagOf(const std::string& icon) { return (icon.empty() ? "Allance_flay" : icon) + ".png"; }
    void parseTerritory(const Dictionary& dict);
};
