#pragma once
// Applies the rewards of a server reply, and names and pictures them. A reward: {"type", "value", "total"}; "total" is what the player has
// then.
#include "engine/base/values.h"

class RewardController : public Ref {
public:
    static RewardController* getInstance();

    std::string getPicByType(int type, int id, int variant = 0) const;
    std::string getNameByType(int type, int id = 0) const;
    int getTypeByName(const std::string& key) const;

    std::string retReward(Array* rewards, bool lineWanted, bool worldShown);  // the text that flies up
    Array* retRewardArr(Array* rewards) const;                                // type, number, count received, type, ...; null: none
    std::string flyReward(Array* entries) const;
    Array* getRewardArr(const Dictionary& amounts) const;  // of {"wood": 5, ...}

    int* amount(int type) const;         // where the player's stock of that type is kept; null: none
    void setTotal(int type, int total);  // and reports the change

    // --- for features to come; nobody uses these yet
    std::string getRewardNameInArrayByIndex(Array* rewards, int index) const;
    void aniComplete(Node* node);
    int getRewardCountInArrayByIndex(Array* rewards, int index) const;
    Array* getBossReward(const std::string& text) const;  // "wood,0,500|goods,200101,2"
};
inline RewardController& rewarder() { return *RewardController::getInstance(); }
