#pragma once
// What belongs to items: running states, skins, guides, and the rows of the merchant and the merge shop.
#include "engine/base/values.h"

struct ItemState {
    int stateId = 0;
    double startTime = 0, endTime = 0;  // server milliseconds; an end below 0: for good
};

struct ToolCustomSkin {  // art packs and their checksums: for the city, the map and the soldiers
    std::string md5Inner, effectartInner, md5Outer, effectartOuter, md5Soldier, effectartSoldier;

    void fill(const Dictionary& state);
    bool hasInner() const { return !md5Inner.empty() && !effectartInner.empty(); }
    bool hasOuter() const { return !md5Outer.empty() && !effectartOuter.empty(); }
    bool hasSoldier() const { return !md5Soldier.empty() && !effectartSoldier.empty(); }
};

struct PropGuideInfo {
    int id = 0, item = 0, unit = 0;
    std::string title, advertise, icon, describe;

    void fill(const Dictionary& record);
};

struct MergeShopInfo {
    int id = 0, price = 0, itemID = 0;
};

struct MerchantToolInfo {
    enum Type { kResource, kItem, kEquipment };
    int itemId = 0;  // up to 10: a resource
    int num = 0;
    float itemNum = 0;  // how many it gives
    int price = 0;
    int priceType = 0;  // up to 10: a resource; above 11: an item
    int priceHot = 0;   // before the discount
    int order = 0, color = 0, percent = 0;
    int type = kItem;

    MerchantToolInfo() = default;
    explicit MerchantToolInfo(const Dictionary& goods);
};
