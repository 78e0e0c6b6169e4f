#pragma once
// The rescue station brings lost soldiers back, one kind after the other. Its window is a script's, which reads this as JSON.
#include "engine/base/values.h"
#include <map>

struct RescueInfo {  // of one kind of soldier
    std::string armyId;
    int startTime = 0, endTime = 0, lastOperateTime = 0;  // world seconds
    int armyNum = 0;                                      // lost
    int currentArmyNum = 0;                               // whom the running rescue brings
    int pauseNum = 0;                                     // back, and not collected
    int singleTime = 1;                                   // seconds for one
    int type = 0;                                         // 0 waits, 1 runs
};

class RescueController {
public:
    static RescueController* getInstance();
    static void purgeData();

    void initRescueList(const Dictionary& info);
    void readNews(const Dictionary& params);  // of a reply or a push: its queue and its list
    std::string toJson();
    int getCanCollectNum() const;
    void toSendCommand(int operation);  // 0 starts with those selected, 1 stops, 2 collects
    void getPushArmy(const Dictionary& push);
    void onModified(const Dictionary& push);
    void onCollected(const Dictionary& push);

    bool isCollecting() const { return m_collectRequested; }
    bool hasEnded() const { return m_showFinishState; }  // a rescue, and nothing has been done about it yet

    std::vector<std::string> selectedArmyIds;
    int operateType = 0;  // 1: it works, or soldiers wait

private:
    std::map<std::string, RescueInfo> m_entries;
    std::string m_startTime = "0", m_endTime = "0";
    int m_totalArmyNum = 0, m_capacityNum = 0;
    bool m_collectRequested = false;  // until the soldiers have come
    bool m_showFinishState = false;
};
inline RescueController& rescues() { return *RescueController::getInstance(); }
