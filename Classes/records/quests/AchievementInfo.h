#pragma once
// Achievements come in series, of which the player sees one step; some earn a medal.
#include "engine/base/geometry.h"
#include "records/core/Reward.h"

struct AchievementInfo {
    void initData(const std::string& id);  // as the tables have it
    void updateData(const Dictionary& sent);
    bool isVisible() const;  // at this level of the headquarters
    bool isDone() const { return state != 0; }
    std::string getTypeName() const;
    std::string getDesc() const;
    float progress() const { return shareOf(num, para1); }

    std::string id, series, medal, typeKey, dialogKey, iconMain, iconSub;
    enum State { kOpen, kComplete, kTaken };
    int state = kOpen, level = 0, seriesNum = 0, show = 0;
    double para1 = 0, num = 0;  // target and progress
    int unit = 1;               // of both: time saved is told in seconds, and shown in hours
    Rewards reward;
};

struct MedalInfo {
    void initData(const std::string& id);
    std::string getName() const;

    int id = 0, level = 0, iconSub = 0;  // `iconSub`: the colour of its glow
    std::string nameKey, iconMain, iconBase, achievement;
    bool owned = false;
};
