#pragma once
// Store, offers and paid cards. A part of GlobalData.
#include "records/events/AllianceExchangeInfo.h"
#include "records/troops/HireArmyShop.h"
#include "records/items/SacrificeInfo.h"
#include "StoreInfo.h"

struct StoreState {
    std::map<std::string, CCSafeObject<GoldExchangeItem>> goldExchangeMap;  // by package id
    std::vector<GoldPricesItem> goldPricesList;
    std::map<std::string, CCSafeObject<MonthCardInfo>> monthCardMap;  // by item id
    int exchangeParseTime = 0;                                        // world seconds
    int exchangeLoaded = 0;  // the store came by its own request; later init replies leave it alone
    bool countryActiveViewOpen = false;
    FirstPayInfo firstPayInfo;
    SacrificeInfo sacrificeInfo;
    HireArmyShop hireArmyShop;
    AllianceExchangeInfo allianceExchangeInfo;
};
