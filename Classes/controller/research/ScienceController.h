#pragma once
// Research: starts it, buys it, ends it, and keeps the player's effects in step with the levels. Also the mad scientist's visit.
#include "records/research/ScienceInfo.h"
#include <set>

class CommandBase;

class ScienceController : public Ref {
public:
    static ScienceController* getInstance();
    static void purgeData();

    bool startResearchScience(int scienceId, int gold);  // `gold`: for missing resources
    bool startDirResearchScience(int scienceId);
    bool startFinishScience(int scienceId, const std::string& queueUuid);
    bool costCD(int queueKey, const std::string& itemId);  // without an item: for gold
    void loadIfMissing();                                  // the states, when the login brought none

    int getScienceLevel(int scienceId) const;
    bool isWaiting(int scienceId) const { return m_asked.contains(scienceId); }  // for the server
    static std::vector<ScienceItemInfo*> running();                              // by queue
    static int queueOf(int scienceId);                                           // 0: none works on it
    static int instituteId();                                                    // 0: there is none

    // --- from the server
    void initScience(const Dictionary& init);
    void retScienceData(const Dictionary& params);
    void retResearchScience(const Dictionary& params);
    void retDirResearchScience(const Dictionary& params);
    void retFinishScience(const Dictionary& params);
    static void setFinishTime(int scienceId, double worldSeconds);  // 0: it stopped
    static void useUpGoods(int scienceId);
    void updateSciencePower(int power);
    void onScienceFinish(const ScienceItemInfo& science);

    // --- the mad scientist. What he gives is a state like any other, so no window adds his bonuses.
    void updateCrazyScientistData(const Dictionary* visit, bool needShow);
    bool isStartAct(int) const { return false; }
    float getCrazyScientistValue(int effectId) const;
    bool showsScientist() const;  // in the HUD: before and during a visit
    // He wants to introduce himself, once.
    bool takeScientistNews() { return std::exchange(m_hasScientistNews, false) && showsScientist(); }
    double getStartTime() const { return m_startTime; }
    double getEndTime() const { return m_endTime; }
    void setEndTime(double time) { m_endTime = time; }

    std::vector<int> scienceTypes;  // the fields, ascending
    std::vector<int> unlockTypes;   // kinds of fields that were celebrated on this device

    // --- for features to come; nobody uses these yet
    void setStartTime(double time) { m_startTime = time; }
    // The alliance's research. False: nothing was asked.
    static bool startResearchAllSc(int scienceId);
    static bool startDonate(int scienceId, int option);
    static bool startDonateRefresh(int scienceId);
    static bool costCDDonate();
    static int getTotalAllScPoints();  // the sum of all levels
    static int findResearchingAlSc();  // 0: none is

private:
    ScienceController();
    CommandBase* awaited(CommandBase* request, int scienceId);
    void takeNewLevel(const Dictionary& state);

    std::multiset<int> m_asked;
    double m_startTime = 0, m_endTime = 0;  // world seconds
    int m_madType = -1;
    bool m_hasScientistNews = false;
    std::map<int, float> m_crazyEffects;
};
inline ScienceController& sciences() { return *ScienceController::getInstance(); }
