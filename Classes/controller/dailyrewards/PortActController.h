#pragma once
// What the player gets for being there: signing in, time online, and supplies that are due at a time.
#include "records/GlobalData.h"
#include "records/core/Reward.h"

class CommandBase;

struct DailyRwdInfo {  // a day of the round of signing in
    int day = 0, showDay = 0, multiple = 0, vipMultiple = 0;
    Rewards reward, vipReward;
};

class PortActController : public Ref {
public:
    static PortActController* getInstance() { return &GlobalData::state<PortActController>(); }
    void beginDay();

    // --- signing in
    int signDay = 0;  // days signed of this round
    bool signTaken = false, vipSignTaken = false;
    double signDataEnds = 0;  // server seconds: the day that all this is about is over then
    bool hasSignedToday() const;
    std::map<int, DailyRwdInfo> signRewards;  // by day
    int dailyTabOpens = 0;                    // of the page, since its data came
    bool newDayFlag = false;                  // the calendar has turned since then
    bool isLastDayFirstIn() const { return signTaken && dailyTabOpens == 0 && signDay == int(signRewards.size()); }
    CommandBase* startGetDailyRwdData();                                         // this and the next: the request, not sent yet
    CommandBase* startGetCheckInRwd(bool vip, int num, int newNum, int oldNum);  // "port.loginRd.end" with the day
    void noteDayOfMonth(int day);

    // --- time online: each level needs so many minutes of the day
    std::vector<int> timeSteps;                               // minutes
    int usedSeconds = 0, onlineSeconds = 0, onlineStamp = 0;  // exchanged already; online at that server time
    int castleLevel = 0;
    std::map<int, Rewards> timeExRewards;  // by level, from 1
    void parseTimeDiv(const Dictionary& steps);
    int getLvByTime(long seconds) const;  // levels that so much time reaches
    int secondsOnlineNow() const;
    int getMaxRwdLv() const { return getLvByTime(secondsOnlineNow()); }
    void takeOnlineTimes(const Dictionary* times);
    bool isNewDay() const;                  // since the data came
    CommandBase* startGetExchangeData();    // `notice::suppliesChanged` tells of it
    CommandBase* startExchange(int level);  // likewise; null: there is no such level

    // --- supplies
    static constexpr int kCargoNotice = 89757;
    int cargoRewardTime = 0;  // server seconds; 0: none
    std::string cargoRewardInfo;
    bool isCanRwd() const;
    void readCargo(const Dictionary& cargo);
    void addPush() const;  // the notice for when they are due
    void startTimeRwd();   // `notice::suppliesTaken` tells of the answer, also of a refusal
    // Other features' replies bring supplies too: {"cargo", "reward": {"goods": [{"itemId", "count", "uuid"}]}}.
    void endTimeRwd(const Dictionary& params);

    // Items of a reply fly over the screen. They must not be in the bag yet, unless "rewardAdd" tells the gain.
    static void flyReward(const Array* rewards, bool withParticles);
    static void flyToolReward(const Array* entries, bool withParticles);

private:
    void endGetDailyRwdData(const Dictionary& params);
    void endGetCheckInRwd(const Dictionary& params, bool vip);
    void endGetExchangeData(const Dictionary& params);
    int m_dayOfMonth = 0, m_cargoRetryCount = 0;
};
inline PortActController& portActs() { return *PortActController::getInstance(); }

CommandBase* requestSecondDayReward();  // not sent yet; `notice::secondDayTaken` tells of a new state
