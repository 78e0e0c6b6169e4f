#pragma once
// Month cards: packages that pay a reward each day. Their records are in `storeState()`; `notice::monthCardsChanged` tells of a change.
#include "records/payment/StoreInfo.h"

class CommandBase;

class MonthCardController {
public:
    static MonthCardController* getInstance();

    MonthCardInfo* getMonthCardInfo(const std::string& cardId) const;  // null: none
    bool isBuyMonthCard(const std::string& cardId = "") const;         // "": any
    CommandBase* rewardMonthCard(const std::string& cardId);           // claims a day; the request, for a chain. Null: nothing was sent
    void retReward(const std::string& cardId, const Dictionary& reply);
    void updateMonthCardInfo(const Dictionary& push);
};
inline MonthCardController& monthCards() { return *MonthCardController::getInstance(); }
