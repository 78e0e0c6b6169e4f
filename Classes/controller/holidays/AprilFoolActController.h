#pragma once
// Fools' day: the jesters' exchange, whose levels are bought in order with their tokens, and the joke of the day.
#include "records/GlobalData.h"
#include "records/core/Reward.h"
#include <algorithm>
#include <map>

class CommandBase;

struct AprilFoolInfo {  // a level of the exchange
    int level = 0, needNum = 0;
    std::string rewardId;
    Reward reward;
};

class AprilFoolActController {
public:
    static AprilFoolActController* getInstance() { return &GlobalData::state<AprilFoolActController>(); }

    // Both are sent by whoever chains on them. `notice::aprilFoolChanged` follows each answer.
    CommandBase* startExchangeData();
    CommandBase* exchangeReward();  // of the next level
    bool isNewListDue() const;

    bool isOpen = false;  // at the login
    int refreshTime = 0;  // world seconds: when this list ends
    int level = -1;       // the last one that was exchanged; 0 or less: none yet
    int nextLevel() const { return std::max(level, 0) + 1; }
    std::map<int, AprilFoolInfo> levels;

    // --- the joke battle over the city, once an event
    void askForJoke();  // `notice::aprilFoolOpened` answers, if there is one
    void showJokeReward();

private:
    void parseData(const Dictionary& params);
    CCSafeObject<Array> m_jokeReward;
};
inline AprilFoolActController& aprilFool() { return *AprilFoolActController::getInstance(); }
