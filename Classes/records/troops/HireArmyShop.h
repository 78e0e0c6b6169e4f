#pragma once
// The mercenaries on offer.
#include "records/GlobalData.h"
#include "records/fillRecord.h"

class HireArmyShopItem : public Ref {
public:
    std::string configId, armyId;
    int num = 0;
    bool state = false;  // hired

    void parseInfo(const Dictionary& dict);

    // --- for features to come; nobody uses these yet
    void setState(bool hired) { state = hired; }
};

class HireArmyShop : public Ref {
public:
    int refreshTimes = 0, refreshGold = -1, gridNum = 0;
    int nextFreeReFresh = 0;  // seconds until then, as of the last tick
    int freeRefreshTime = 0;  // world seconds
    std::vector<HireArmyShopItem> items;

    void parseInfo(const Dictionary& shop);
    int getHireArmyCount() const;
    void setStateByArmyId(const std::string& configId, bool state);

    // --- for features to come; nobody uses these yet
    int getRefreshTimes() const { return refreshTimes; }
    void setRefreshTimes(int value) { refreshTimes = value; }
    int getRefreshGold() const { return refreshGold; }
    void setRefreshGold(int value) { refreshGold = value; }
    int getGridNum() const { return gridNum; }
    void setGridNum(int value) { gridNum = value; }
    int getNextFreeReFresh() const { return nextFreeReFresh; }
    void setNextFreeReFresh(int value) { nextFreeReFresh = value; }
};

inline HireArmyShop& hireArmyShop() { return GlobalData::state<HireArmyShop>(); }
