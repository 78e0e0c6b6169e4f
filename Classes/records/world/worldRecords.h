#pragma once
// The small records of the world: favourites, kingdoms, a ruin's findings, and a march's troops in detail.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include <map>

struct FavoriteTile {
    Vec2 point;
    std::string name;
    int type = 0, server = 0;
    double createTime = 0;
    bool isNew = false;  // until the list has shown it
};

struct ServerListInfo {
    int id = -1;
    std::string name, banner, kingName, kingAllianceName, allianceIcon, allianceTag;
    bool hot = false;
    int picture = -1, column = -1, row = -1;  // on the map of kingdoms
    void fill(const Dictionary& dict);
};

class MonsterSearchResultInfo : public Ref {
public:
    enum Kind { kFight, kItem, kLosses, kResources };
    int kind = kFight, exp = 0;
    double time = 0;
    bool won = false;
    std::string itemId, npcId, fightId, resType, resValue, description;
    CCSafeObject<Dictionary> dead;
    MonsterSearchResultInfo(const Dictionary& dict, int earlier);  // so many findings came before it
};

struct MarchSoldierDetail {
    std::string armyId, memberName, monsterId;
    int count = 0, star = 0;
    bool leader = false;
};
struct MarchGeneralDetail {
    std::string generalId;
    int level = 0;
};
struct MarchDetailUserInfo {
    std::string uuid, heroId;  // the member's march
    int heroLevel = 0;
};

// What "world.get.march" and "world.get.occupied.troops" answer.
struct MarchDetailInfo {
    static constexpr int kLeaderGroup = 1;
    std::string uid, uuid, name, ownerUid, heroId;
    int targetPointIndex = 0, marchState = 0, targetType = 0, marchType = 0, totalTroops = 0, actionMax = 0, heroLevel = 0;
    double startStamp = 0, endStamp = 0;
    std::map<int, std::vector<MarchSoldierDetail>> soldierGroups;  // the leader's, then a group a member from 2 on
    std::map<int, MarchDetailUserInfo> members;                    // by group
    std::vector<MarchGeneralDetail> generals;

    void setInfo(const Dictionary& dict);
    const MarchDetailUserInfo* getMarchDetailUserInfo(int group) const;  // null: none
};

// --- for features to come; nobody uses these yet

// Who holds the centre.
struct QJOccypyCenterInfo {
    std::string name, abbr, uid, icon, leader;
    int rank = 0, type = 0, target = 0, progress = 0;
    void update(const Dictionary& dict);
};
