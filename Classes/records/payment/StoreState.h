#pragma once
// Store, offers and paid cards.
#include "StoreInfo.h"
#include "records/GlobalData.h"

struct StoreState {
    std::map<std::string, CCSafeObject<GoldExchangeItem>> goldExchangeMap;  // by package id
    std::vector<GoldPricesItem> goldPricesList;
    std::map<std::string, CCSafeObject<MonthCardInfo>> monthCardMap;  // by item id
    int exchangeParseTime = 0;                                        // world seconds
    int exchangeLoaded = 0;  // the store came by its own request; later init replies leave it alone
    bool countryActiveViewOpen = false;
    FirstPayInfo firstPayInfo;

    std::vector<GoldExchangeItem*> getGoldExchangeDataByType(int a, int b) const;
};

inline StoreState& storeState() { return GlobalData::state<StoreState>(); }
