#pragma once
// World map and city defence. A part of GlobalData.
#include <array>
#include <map>
#include <string>
#include <vector>

struct WorldConfig {
    std::array<double, 6> marchTimeFactors{};
    std::array<int, 3> cityFire2Values{};
    std::array<int, 4> cityFire1Values{};
    std::array<int, 2> worldPveValues{};
    int maxStamina = 0;
    int monsterEnergyCost = 0, bossEnergyCost = 0;
    int detectRewardCount = 0, detectRewardNumber = 0;
    std::string detectRewardText;
    struct {
        int seconds = 0, points = 0;  // so many come back each time
    } statmineInterval;
    int resKeyLevel = 0;
    std::map<int, int> worldPveNumMap;
    std::array<int, 4> worldMapTimeList{}, worldMapMapList{};
};

struct TerritoryStatus {
    std::string itemId;
    bool positive = false;
    int level = 0;
};

struct WorldState {
    WorldConfig worldConfig;
    int cityDefValue = 0, cityDefInterval = 0;
    double cityFireTime = 0, cityFireReceivedTime = 0, lastCityDefTime = 0;  // milliseconds
    int gridType = 0;
    int cityPoint = 0;  // its tile on the world map; 0 or less: it was destroyed
    int stageStrength = 0, stageStrengthLimit = 0;
    double lastStageStrengthTime = 0, stageStrengthReinstateTime = 0;
    float armyLoadMultiple = 0;
    int superArmyTotal = 0, superArmyTotalLimit = 0;
    int territoryPositiveEffect = 0, territoryNegativeEffect = 0;
    bool isFieldInTerritory = false;  // the field that was looked at last lies in the own alliance's
    std::vector<TerritoryStatus> territoryStatusList;

    bool findMonsterOnWorldEnter = false;
    bool viewportScrollLocked = false;

    // --- for features to come; nobody uses these yet
    int workTarget = 0, territoryValue1 = 0, territoryValue2 = 0;
    int donateAllRefreshTime = 0;
    bool noOfficerApplication = true;
    bool tableScrollEnabled = true;
};
