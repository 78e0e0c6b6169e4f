/*
 * Plain records for the exchange entries, the goods with their rewards, and the buyers with their
 * counts. A dictionary comes in through parseInfo(), and callers reach the record that GlobalData
 * holds through allianceExchangeInfo().
 */
#pragma once
// The alliance's group purchases.
#include "engine/base/ref.h"
#include "records/GlobalData.h"

struct ExchangeInfo {
    int count = 0;
    std::string id;
};

class PurchaseInfo {
public:
    std::string uid, name;
    int count = 0;
    static PurchaseInfo from(const Dictionary& dict);
};

struct RewardInfo {
    int num = 0;
    std::string id;
    int type = 0;
};

class allianceGroupPurchaseObj : public Ref {
public:
    std::vector<RewardInfo> rewards;
    int order = 0, times = 0;
    std::string goodsId;
    void parseInfo(const Dictionary& dict);
};

class AllianceExchangeInfo : public Ref {
public:
    std::vector<ExchangeInfo> exchange;
    // Held by value: a pointer to an element lasts only until the vector grows or is reordered.
    std::vector<allianceGroupPurchaseObj> groupPurchases;  // by order
    PurchaseInfo self;
    std::vector<PurchaseInfo> others;
    int max = 0, sCount = 0;

    void parseInfo(const Dictionary& dict);
    int getTotalGetCount() const;
    int getPlayerBuyCount() const;
    int getBuyCountWithUID(const std::string& uid) const;

    int getMax() const { return max; }
    int getSCount() const { return sCount; }

    // --- for features to come; nobody uses these yet
    void setMax(int value) { max = value; }
    void setSCount(int value) { sCount = value; }
};

// Hands out a reference, so a change made through it stays in the record.
inline AllianceExchangeInfo& allianceExchangeInfo() { return GlobalData::state<AllianceExchangeInfo>(); }
