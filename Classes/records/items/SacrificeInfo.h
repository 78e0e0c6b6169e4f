#pragma once
// Prayers for resources.
#include "records/GlobalData.h"
#include "records/fillRecord.h"

class SacrificeInfo : public Ref {
public:
    int ct = 0;                                                                   // seconds
    int wood = 0, food = 0, iron = 0, silver = 0, steel = 0;                      // gained by one prayer
    int goldWood = 0, goldFood = 0, goldIron = 0, goldSilver = 0, goldSteel = 0;  // price of one
    bool isFirstFree = false;
    bool steelClosed = false;
    std::string urlRecieve;
    int freeFromItem = 0;
    int prayCountFree = 0, prayCountMax = 0, prayCount = 0;  // a day; made today
    bool shared = false;

    void parse(const Dictionary& dict);
    void setPrayCountFromItem(int count) { freeFromItem = std::max(0, count); }
    bool canPray() const { return prayCount < prayCountMax; }
    bool canFreePray() const { return freeFromItem > 0 || prayCount < prayCountFree; }
    int getLeftFreeCount() const;  // -1: none, and more made than free ones
    int getPrayCountMax() const { return prayCountMax; }
    int getPrayCount() const { return prayCount; }

    // --- for features to come; nobody uses these yet
    bool isShared() const { return shared; }
};

inline SacrificeInfo& sacrificeInfo() { return GlobalData::state<SacrificeInfo>(); }
