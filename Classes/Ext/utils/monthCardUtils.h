#pragma once
// Month cards; null: none.
#include <string>

class MonthCardInfo;

namespace CCCommonUtils {
MonthCardInfo* getMonthCardInfo(int showType);
MonthCardInfo* getMonthCardInfo(const std::string& id);
MonthCardInfo* getBuyMonthCard(int showType);
bool isBuyMonthCard(int showType);
bool isBuyMonthCard(const std::string& id);  // "": any
bool canRewardMonthCard(const std::string& id);
bool checkMonthCardStates(int showType, bool open);  // true: it has a reward, or its window was opened
void buyMonthCard(const std::string& id);
void rewardMonthCard(const std::string& itemId);
}
