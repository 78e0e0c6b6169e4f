#include "AllianceTeamInfo.h"
#include "AllianceRecords.h"
#include "records/fillRecord.h"

using Team = AllianceTeamInfo;
constexpr Field<Team> teamFields[] = {
    SAME_NAMES(Team, attackAAbbr, attackAIcon, attackAName, attackId, attackName, attackPic, attackPicVer, attackUid),
    {"createTime", &Team::createTime, worldSeconds},
    {"cross", &Team::isCross},
    {"currSoldiers", &Team::currSoldiers},
    {"dstServerId", &Team::defServerId},
    {"mType", &Team::marchType},
    {"marchTime", &Team::marchTime, worldSeconds},
    SAME_NAMES(Team, maxSoldiers, missileId, monsterCount, mySide, reinfoceCount, reinforceMax),
    {"srcServerId", &Team::attServerId},
    SAME_NAMES(Team, targetAAbbr, targetAIcon, targetAName, targetCityLevel, targetId, targetName, targetPic, targetPicVer, targetType),
    SAME_NAMES(Team, targetUid, teamId, type),
    {"uuid", &Team::marchId},
    {"waitTime", &Team::waitTime, worldSeconds},
};

static std::vector<CCSafeObject<YuanJunInfo>> bodiesOfTroops(const Array* list) {
    std::vector<CCSafeObject<YuanJunInfo>> bodies;
    eachDictionary(list, [&](Dictionary& each) { bodies.emplace_back(autoreleased(new YuanJunInfo()))->parseInfo(each); });
    return bodies;
}

void AllianceTeamInfo::parseInfo(const Dictionary& dict) {
    // These don't outlast a message that lacks them.
    attackPicVer = targetPicVer = reinfoceCount = reinforceMax = monsterCount = isCross = 0;
    attServerId = defServerId = -1;
    targetCityLevel = 1;
    teamId.clear();
    missileId = "53301";
    fillRecord(*this, teamFields, dict);
    parseTerritory(dict);

    if (dict.has("monsterCount")) battleType = monsterCount < 2 ? kEnemyAttack : kEnemyRally;
    else if (teamId.empty()) battleType = mySide == 1 ? kOwnAttack : kEnemyAttack;
    else battleType = mySide == 1 ? kOwnRally : kEnemyRally;

    member = bodiesOfTroops(dict.getArray("member"));
    reinforce = bodiesOfTroops(dict.getArray("reinforce"));
    for (auto& each : member) {
        each->isLeader = each->uid == attackUid;
        each->teamSoldier = maxSoldiers - currSoldiers;
    }
}

void AllianceTeamInfo::parseTerritory(const Dictionary& dict) {
    territoryFlag = dict.getString("territoryFight");
    const Dictionary* territory = dict.has("territoryFight") ? dict.getDictionary("territory") : Dictionary::create();
    if (!territory) return;
    if (dict.has("territoryFight")) territoryId = territory->getString("tItemId");
    territoryName = territory->getString("name", dict.has("territoryFight") ? ::territoryName(territoryId) : "");
    territoryPic = territory->getString("pic");
    territoryStat = territory->getInt("stat", -1);
    territoryAlAbbr = territory->getString("allianceAbbr");
    territoryCrashTime = territory->getDouble("updateTime") / 1000;
    territoryLevel = territory->getInt("level", 1);
}
