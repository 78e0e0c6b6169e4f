#pragma once
// Seven packages, sold in order, one a day, and a ring of prizes whose draws they bring.
#include "records/GlobalData.h"
#include "records/core/Reward.h"

class CommandBase;
class GoldExchangeItem;

struct SevenLotteryData {                     // a prize of the ring
    std::string id, icon, name, description;  // the texts by key
    int count = 0, color = 0;
};

struct SevenDayItem {
    std::string id, stage, dollar, productId, price, exchangeId;
    int percent = 0;
    Rewards rewards;
};

class SevenDayController : public Ref {
public:
    static SevenDayController* getInstance() { return &GlobalData::state<SevenDayController>(); }

    std::vector<SevenDayItem> items;
    int curStage = 0;    // from 1; one beyond the last: all are bought
    double endTime = 0;  // world seconds: then it can be bought
    int lotteryNum = 0;  // draws left
    int canShare = 0;    // the last prize: 1 with the alliance, 2 with the State, 3 with both
    SevenLotteryData lastLottery;
    CCSafeObject<Array> rollList = Array::create();  // lines about winners
    bool loaded = false, payPending = false, lotteryRunning = false;

    int secondsLeft() const;
    bool canBuy() const { return curStage >= 1 && curStage <= int(items.size()) && secondsLeft() == 0; }
    int isHave_Buff();       // the ring's state that runs, or 0
    double buffEndTime = 0;  // of that one
    std::vector<SevenLotteryData> prizes() const;

    CommandBase* requestInfo();  // this and the next: not sent yet. `notice::sevenDaysChanged` tells of it
    CommandBase* requestDraw();
    void shareWithState(const std::string& prize) const;
    void initRollDate(const Dictionary& winner);        // `notice::sevenDaysRolled`
    CCSafeObject<GoldExchangeItem> packageNow() const;  // for the payment

private:
    void initSevenDayList(const Dictionary& reply);
    void initRewardDate(const Dictionary& reply);
    void watchCountdown();
};
inline SevenDayController& sevenDays() { return *SevenDayController::getInstance(); }
