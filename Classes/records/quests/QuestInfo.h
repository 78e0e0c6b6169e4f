#pragma once
// A quest, as the tables describe it and the server tells how it stands.
#include "engine/base/geometry.h"
#include "records/core/Reward.h"

class QuestInfo : public Ref {
public:
    enum Type { kMain = 1, kListed = 2 };     // the line that is recommended; the lists beside it
    enum State { kOpen, kComplete, kTaken };  // complete: the reward waits

    void parse(const Dictionary& record);
    void parseServerDic(const Dictionary* quest);  // null: nothing
    bool isDone() const { return state == kComplete && curNum >= para2; }
    int shownNum() const { return std::min(curNum, para2); }
    std::string getName() const;  // in the language that is set now
    std::string getTargetText() const;
    float progress() const { return shareOf(curNum, para2); }

    std::string id, guide, afterGuide;  // steps of the tutorial that follow its completion
    std::string nameKey, target, icon1, icon2, para1;
    std::string rewardshow, item, num, food, wood, gold, exp;  // what the claim's animations show
    Rewards reward;
    int type = 0, type1 = 0, type2 = 0, kind = 0, showtype = 0, profile = 0;
    int order = 0, order1 = 0, order2 = 0;  // rank in the main line; above 0, the place in the lists
    int idGroup = 0, idIndex = 0, typeCount = 0;
    int gotype = 0, go = 0;  // where it leads
    int state = kOpen, curNum = 0, para2 = 0;
    bool hasTarget = false;
    bool finishShown = false;  // its completion was announced
};

// Commander's experience first, then power, then all as the server has it.
Rewards questRewardsOf(const Array* entries);
