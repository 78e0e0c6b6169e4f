#pragma once
// The tower-defence stages and battle, as the server keeps them.
#include <set>
#include <string>
#include <vector>

struct QHTDBattleRewardData {
    std::string use, itemId, para1, para2, uuid;
    int count = 0;  // more than the player holds
};
struct QHTDBattleRewardData1 {
    int type = 0, value = 0;
};

struct QHTowerDefenseInfo {
    int plantZombiesId = 0;
    double startTime = 0;  // milliseconds
    std::vector<QHTDBattleRewardData> itemRewardList;
    std::vector<QHTDBattleRewardData1> rewardList;
    int healthValueState = 0, healthValue = 0;
    bool present = false;  // the server sent a battle
    double restoreTime = 0, lastHealthTime = 0;
    bool isNewState = false;
    std::set<int> gone;  // zombies that have fallen or arrived, by their numbers
};

struct TDstageSelectData {
    int stageId = 0, stage = 0, chapter = 0, rate = 0;
    std::string oneStarCondition, twoStarCondition, firstReward, secondReward, everyReward;
    int preStage = 0, postStage = 0, gotBoxReward = 0;
    int customsNum = 0;  // battles won today

    void fill(const class Dictionary& dict);
};
