#pragma once
// The daily tasks: their order, the points, and the boxes that these open. All of it begins anew when the server's day turns.
#include "records/GlobalData.h"
#include "records/quests/DailyActiveInfo.h"

class DailyActiveController : public Ref {
public:
    DailyActiveController();
    static DailyActiveController* shared() { return &GlobalData::state<DailyActiveController>(); }

    int dailyActiveOpenFlag = 0;  // 1: the feature is on
    bool isOn() const { return dailyActiveOpenFlag == 1; }
    std::map<std::string, DailyActiveItemInfo> items;
    std::map<int, DailyActiveBoxInfo> boxes;  // by the points that they need
    int activePoints = 0, preActPoint = 0;    // today's; and those that the page showed last
    int curReward = 0;                        // boxes up to it are taken
    double tomorrowTime = 0;                  // UTC seconds
    bool hasInit = false;                     // a list has come
    bool hasUnlockItem = false;               // the headquarters rose since the tasks were last put in order

    int getTotalPoint() const { return boxes.empty() ? 0 : boxes.rbegin()->first; }
    bool canGetReward() const;  // a box waits
    bool needShow() const;      // a task is left
    std::vector<std::string> getSortItemArr();

    void getDataFormServer();  // `notice::dailyTasksCame` and "activity_day_refresh_data" tell of the answer
    void init(const Dictionary& list);
    void updateItemInfo(const std::string& id, const Dictionary& sent, bool fromPush);
    void updateActivePoint();
    void updateBoxInfo();                        // posts `notice::dailyBoxesCame`
    void resetAllData();                         // the day has turned
    class CommandBase* getBoxReward(int point);  // the request, which isn't sent yet; null: there is no such box
};
inline DailyActiveController& dailyTasks() { return *DailyActiveController::shared(); }
