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
    int boughtGold = 0;      // what the latest purchase brought; 0: the list of what came has told it, or the server hasn't
    bool countryActiveViewOpen = false;
    bool isFirstLoginPopPending = true;  // until the supply ship's reward is claimed
    FirstPayInfo firstPayInfo;

    // The table is made anew after each purchase: windows keep ids, and look them up.
    GoldExchangeItem* find(const std::string& id) const;    // null: none
    GoldExchangeItem* onSale(const std::string& id) const;  // null too when it is bought or has ended
    void keep(Dictionary& package);                         // in place of the one of its id
    std::vector<GoldExchangeItem*> getGoldExchangeDataByType(int a, int b) const;
};

inline StoreState& storeState() { return GlobalData::state<StoreState>(); }
