#pragma once
// A building of the city, or one that may be built. Building id = item id x 1000 + place in the city.
#include "engine/base/ref.h"
#include <map>
#include <string>
#include <vector>

class Dictionary;

// What a building is doing.
namespace buildingState {
enum : int {
    idle = 0,
    constructing = 3,
    upgrading = 4,
    constructed = 5,  // time is up; the next tick completes it
    upgraded = 6,
    placed = 8,           // here only: the city doesn't show it yet
    refused = 9,          // the next tick removes it
    upgradeUnknown = 10,  // the server knows of no such work: the next tick makes it idle
    workUnknown = 11,
    demolishing = 12,
    demolished = 13,
    constructionCancelled = 14,
    upgradeCancelled = 15,
};
}

class FunBuildInfo : public Ref {
public:
    FunBuildInfo() = default;
    explicit FunBuildInfo(const Dictionary* config) { SetInfoFromXml(config); }
    void SetInfoFromXml(const Dictionary* config);  // also forgets what the server said
    void SetInfoFromServer(const Dictionary* dict);
    bool isUnLock() const;
    bool hasTimer() const { return state == 3 || state == 4 || state == 8 || state == 12; }
    std::string getInfomationByLv(int level) const;
    std::string toJson() const;
    void readLevelInfo();                     // levelInfoValue of the current level
    static bool stands(int type, int level);  // one of that type, at least at that level, and not under construction

    int buildKey = 0;  // building id
    std::string uuid;  // requests name the building by it
    std::string name;  // text key
    int time = 0;      // seconds for the next level, before speed effects
    int destroyTime = 0;
    int limitValue = 0;
    std::string description, destip, tip;  // text keys
    std::string information;
    std::string icon, pic;
    int pos = 0;
    int open = 0;
    int state = 0;                                            // buildingState
    int opType = 0;                                           // 2: demolition
    int pendingConfirm = 0;                                   // a local completion failed; "build.info" re-reads it
    int level = 0;                                            // 0: not built yet
    double updateTime = 0;                                    // world seconds, end of the running work; 0: none
    int type = 0;                                             // item id
    int exp = 0, prevExp = 0;                                 // power of the level, and before the last upgrade
    int silver = 0, wood = 0, stone = 0, food = 0, iron = 0;  // cost of the next level
    int rebirthTime = 0, rebirthCostFood = 0, rebirthCostWood = 0, rebirthCostIron = 0, rebirthCostStone = 0;
    int cloneTime = 0, cloneCostFood = 0, cloneCostWood = 0, cloneCostIron = 0, cloneCostStone = 0, cloneDiamond = 0;
    std::string item, science, building;  // what the next level needs
    int num = 1;                          // how many of the type may stand
    int para1 = 0, para2 = 0, para3 = 0;
    float para4 = 0, para5 = 0;
    double refreshTime = 0;  // world seconds of the last collection
    std::string nextLevelParas;
    std::string prisonTime, executableTime;
    std::map<int, std::string> paraTexts;
    std::map<int, int> powerByLevel;
    std::vector<std::string> picOrder;
    std::string openArms;
    bool goldWait = false;  // paid at once with gold, the reply is still out
    double effectTime = 0;  // world seconds, end of a production boost
    int levelInfoValue = 0;
    int isStationed = 0, heroId = 0;
    int starNum = 0;

    // --- for features to come; nobody uses these yet
    int getStarNum() const { return starNum; }
    void setStarNum(int number) { starNum = number; }
};
