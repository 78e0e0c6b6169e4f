#pragma once
// The day's tasks, whose points open boxes in turn.
#include "records/core/Reward.h"

struct DailyActiveItemInfo {
    void initData(const Dictionary& record);
    void initData(const std::string& id);
    void updateData(const Dictionary& sent, bool fromPush);
    float progress() const { return totalTimes > 0 ? float(times) / float(totalTimes) : 0; }

    std::string getName() const;
    std::string id, nameKey, pic, icon = "Ranking_icon.png", target, desc;
    int desc2 = 0;                  // arguments of `target`: 1 two, 2 one
    int totalNum = 0, num = 0;      // of the completion that is under way
    int totalTimes = 0, times = 0;  // completions today
    int point = 0;                  // for each
    int accept1 = 0;                // headquarters level that opens it
    int gotype = 0, go = 0;
    bool hasCom = false, show = false;
    bool locked = false, newUnlocked = false, justCompleted = false;
};

struct DailyActiveBoxInfo {
    enum State { kClosed, kReady, kTaken };
    void updateData(const Dictionary& sent);

    int state = kClosed, point = 0;
    Rewards info;
};
