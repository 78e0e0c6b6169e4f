#pragma once
// A stage of a contest, as its pushes and its data bring it, and the phase of the staged contest that the login tells.
#include "engine/base/values.h"
#include <map>

class ActivityInfo : public Ref {
public:
    static ActivityInfo* create() { return autoreleased(new ActivityInfo); }
    void parse(const Dictionary& dict);
    Array* getScroeRweMapByKey(int target) const;  // the rewards of exactly that target; null: it is none

    double userScore = 0;
    int startTime = 0, endTime = 0;  // world seconds
    std::string actId, eventId, score;
    int type = 0;  // whose points count: ScoreKind
    int maxTarget = 0, lastSlot = 0;
    std::map<int, CCSafeObject<Array>> rewardByTarget;
    std::map<int, int> valueByTarget;
    std::vector<int> targets;  // in the order received
};

struct ActivityEventInfo {
    void parse(const Dictionary* dict);  // null changes nothing, nor does what it lacks
    void reset();

    int readyTime = 0, beginTime = 0, endTime = 0;  // world seconds
    std::string id, events, target, reward;
    std::string name;                // to show; "score.info" brings its key
    int curPhase = 0, maxPhase = 0;  // from 1
    CCSafeObject<Array> rankReward = Array::create(), totalRankReward = Array::create();
};
