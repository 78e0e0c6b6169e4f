#pragma once
// A timed event: what the server says of it, joined with its record of the configuration.
#include "engine/base/values.h"

class ActivityEventObj : public Ref {
public:
    enum Type {
        kStaged = 1,
        kMonthCard = 2,
        kSiege = 3,
        kBoss = 4,
        kTimeless = 5,  // tells no time
        kScripted = 6,
        kChristmas = 8,
        kShooting = 9,
        kJesterHunt = 10,
        kPlay = 11,
        kOwnContest = 12,
        kAllianceContest = 13,
        kStateContest = 14,
        kFootball = 15,
        kMerger = 16,
        kMergerContest = 17,
        kHalloween = 19,
        kGroupPurchase = 20,
        kScientist = 21,
        kTimeOnline = 22,
        kLaunchCentre = 25,
    };
    static ActivityEventObj* create() { return autoreleased(new ActivityEventObj); }

    void parse(Dictionary* dict);
    Dictionary* toDic() const;  // all as texts, for scripts
    Array* getReward() const { return reward; }
    void setReward(Array* rewards) { reward = rewards; }
    bool isRunning() const;

    int startTime = 0, endTime = 0, preTime = 0, lastTime = 0;  // world seconds
    std::string id, activityid, activityName, exchange;
    std::string name;                                        // to show
    std::string desc, descDia, desc_info, story, tips_desc;  // text keys
    std::string Advertise_pic, activity_pic, tips_pic, num;
    int type = 0, sort = 0, popup = 0, new_logic = 0;
    bool scoreRefreshed = false;
    CCSafeObject<Array> reward = Array::create();
};
