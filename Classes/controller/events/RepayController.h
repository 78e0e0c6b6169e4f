#pragma once
// The spend-and-get event: purchases bring points, and points reach tiers. `notice::repayCame` follows each change.
#include "records/core/Reward.h"

struct RepayRewardStruct {
    int point = 0, color = 1;
    Rewards rewards;
};

class RepayController {
public:
    static RepayController* getInstance();

    void initRepayInfo(const Dictionary* info);  // null: there is no event
    bool isBegin() const;
    void addPoint(int total);
    int getLVIndexByPoint(int points) const;  // of the next tier to reach, or the last one; -1: there are none
    void resetChangeLV();

    int getNewPayPoint() const { return m_newPayPoint; }
    double getEndTime() const { return m_endTime; }  // UTC seconds
    bool getChangeLV() const { return m_changeLV; }  // a tier was reached since the window last showed the points

    std::vector<RepayRewardStruct> tiers;  // rising, behind one of 0 points

    // --- for features to come; nobody uses these yet
    int getOldPayPoint() const { return m_oldPayPoint; }
    double getStartTime() const { return m_startTime; }  // UTC seconds

private:
    int m_oldPayPoint = 0, m_newPayPoint = 0;
    double m_startTime = 0, m_endTime = 0;
    bool m_changeLV = false;
};
inline RepayController& repays() { return *RepayController::getInstance(); }
