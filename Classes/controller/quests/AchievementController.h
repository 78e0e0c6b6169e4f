#pragma once
// Achievements, of which each series shows one step, and the medals that they earn. On the global store's channel the platform's own
// achievements follow.
#include "records/GlobalData.h"
#include "records/quests/AchievementInfo.h"

class AchievementController : public Ref {
public:
    static AchievementController* getInstance() { return &GlobalData::state<AchievementController>(); }
    AchievementController();
    ~AchievementController() override;

    using Medals = std::map<std::string, MedalInfo>;  // by id
    std::map<std::string, AchievementInfo> bySeries;  // the step that the player sees
    Medals myMedals, otherMedals;                     // `otherMedals`: of the lord whose wall was opened last
    std::set<std::string> rewarded;                   // ids of the steps that are claimed
    int openFlag = 1;                                 // 1: the feature is on
    bool listReceived = false;

    void getDataFromServer();  // `notice::achievementsChanged` follows
    void getMedalDataFormServer();
    void firstOpenPopup();                                // a profile opens: once, the server looks at all goals anew
    class CommandBase* getReward(const std::string& id);  // the request, which isn't sent yet

    void updateAchievement(const Dictionary* sent, bool notify);
    void updateAchievement(const Array* sent);
    std::vector<std::string> getVisbleAchievement() const;  // series
    float getAchieveProgress() const;
    int claimable() const;  // how many rewards wait
    static std::string getKeyByItemId(const std::string& id);

    void updateMyMedalInfo();
    void initMedalInfo(const Array* medals);
    void getOtherMedalInfo(const Array* medals);
    std::vector<std::string> getOtherMedalInfo() const;
    std::vector<std::string> getMyMedalInfo() const;
    static std::string getMedalIconName(const std::string& medal, int level);
    using Glow = std::array<float, 8>;                                    // the colours in which a particle begins and ends
    std::vector<Glow> getMedalIconColor(const std::string& medal) const;  // two, or none for a medal that he doesn't know
    void changePlayerMedalId(const std::string& id);                      // which one he wears

    void doOpenGooglePlay();
    void doOpenGooglePlayAchievement();
    void doWhenComplete(const std::string& id);
    void postCompleteAchievementToGoogle();

private:
    void onPlatformAnswered(Ref* answer);
    bool m_needFind = true, m_platformPostPending = false;
};
inline AchievementController& achievements() { return *AchievementController::getInstance(); }
