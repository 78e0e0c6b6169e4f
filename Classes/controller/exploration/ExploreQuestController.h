#pragma once
// What the server has told of the helicopter's missions and of the survivors in the camp. Everything goes through one request; each reply
// posts `notice::missionsChanged`.
#include "commands/CommandBase.h"
#include "records/GlobalData.h"
#include "records/exploration/missions.h"

class ExploreQuestController {
public:
    static ExploreQuestController* getInstance() { return &GlobalData::state<ExploreQuestController>(); }

    static void requestInitRescueInfor();
    void readPanel(const Dictionary& panel, const std::string& method = "getPanelInfo");  // of a reply, or of the login

    const RescueMission* mission(int id) const;  // null: it is gone
    std::map<int, RescueMission> missions;
    std::vector<int> missionOrder;
    void missionSort();  // under way, done, ready; the best colours first
    bool isUnderWay() const;

    int taskLimit = 0, taskCount = 0;  // a day
    int openRow = -1;                  // of the window; it stays open until a new list comes
    int refreshCount = 0;              // 0: the next list is free
    int refreshPrice = 0;
    double speedUpFactor = 1;  // of the price for a flight's time

    std::vector<RescuedPeople> survivors;
    int survivorLimit = 0;
    const RescuedPeople* survivor(int id) const;  // null: he has left
    void removeSurvivor(int id);                  // his time is over
    bool hasRoomFor(int refugee) const;           // one who is there already begins anew
    missionRules::Effects effects() const;        // of those who stay now
    double getLvlEffect() const;                  // of the headquarters' level
    int newSurvivor = 0;                          // who came with the last reward; 0: nobody

    Array* getRewardList() const { return m_rewards; }  // of the last collection; null: none yet
    void setRewardList(const Array* lists);             // of lists

    // Heroes who are flown home alone.
    std::vector<int> savedHeroes;
    int heroToSave = 0;  // -1: nobody is left
    int rescueNeedTime = 0;
    void setSavedHeros(const std::string& ids);  // "SOS": none yet

    // --- for features to come; nobody uses these yet
    double getEffect(int id) const { return missionRules::effectOf(effects(), id); }

private:
    CCSafeObject<Array> m_rewards;
};

inline ExploreQuestController& exploreQuests() { return *ExploreQuestController::getInstance(); }

class ExploreRescueCommand : public CommandBase {
public:
    ExploreRescueCommand(const std::string& method, int id = 0);
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    std::string m_method;
};

class RescueCommand : public CommandBase {
public:
    enum Type { kLook = 0, kFly = 1 };
    explicit RescueCommand(Type type);
    void onReply(const Dictionary& params) override;
};
