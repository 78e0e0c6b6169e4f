#pragma once
// An item that the player can hold: what the configuration says of its kind, and how many there are.
#include "engine/base/values.h"
#include "records/items/itemIds.h"
#include <array>
#include <map>

class ToolInfo : public Ref {
public:
    enum Type {
        kSpeedUp = 2,
        kResource = 3,
        kState = 4,
        kChest = 5,
        kGift = 7,
        kPart = 9,
        kPack = 13,
        kCostlyState = 22,
        kKeyChest = 25,
        kCitySkin = 26
    };
    enum StateKind { kShield = 1, kSkin = 100 };  // "type2" of the items that start a state

    int itemId = 0;
    std::string uuid;               // requests name it by this
    std::string icon, description;  // picture name, text key
    int page = 0, orderNum = 0;     // in the store
    int type = 0, type2 = 0;        // kind; of a speed-up the queue kind, 1: any
    int use = 0;
    double vanishTime = 0;    // as sent
    int color = 0;            // quality
    float price = 0;          // gold
    float priceAll = 0;       // alliance points
    int lv = 0, lvLimit = 0;  // of the main building: to buy it, to use it
    int onsale = 0, useall = 0, priceHot = 0, isShow = 0, denyBuy = 0;
    int hotPrice = 0, hotNum = 0;  // in today's hot sale: the price, and how many are left
    bool isHot = false, showInShop = false, notGift = true;
    std::array<int, 3> make{-1, -1, -1};
    int seriesId = 0, value = 0, condition = 0;
    int pages = 0, storeOrder = 0, allianceOrder = 0, pagehot = 0;  // tab of the mall, and places in lists
    std::string para, para1, para2, para3, para4, extra, sales, version, name;
    std::map<int, std::string> paraMap, para1Map, extraMap;  // from 1; of a speed-up, paraMap[3] is its seconds
    int CNT = 0;                                             // held
    int waiting = 0;  // speed-ups used here, and still in the server's totals (controller/items/itemSpeedUps.h)

    ToolInfo() = default;
    explicit ToolInfo(const Dictionary& config);
    void SetInfoFromServer(const Dictionary& dict, bool direct = false);
    int getCNT() const { return CNT; }
    void setCNT(int count) { CNT = count > 0 ? count : 0; }
    int getTotal() const { return CNT + waiting; }
    void setTotal(int count) { setCNT(count - waiting); }  // as the server tells it
    const std::string& getPara() const { return para; }
    std::string getName() const;  // to show
    std::string getNameWithoutLv() const;
    int getPara(int number) const;  // of paraMap; 0 when there is none
    int getSpeedUpSeconds() const { return getPara(3); }
    bool speedsUp(int queueKind) const { return type == kSpeedUp && (type2 == queueKind || type2 == 1); }
    bool startsState() const { return type == kState || type == kCostlyState; }
    int getStateId() const;  // 0: it starts none
    bool isForSale() const { return price > 0 && !denyBuy; }

    // What it is a part of. Appends a line for each material of each target; false: it tells of none.
    bool getComposeInfo(std::vector<std::string>& targets, std::vector<std::string>& materials, std::vector<std::string>& counts) const;
    struct Recipe {
        int target = 0;
        std::vector<std::pair<int, int>> materials;  // item, how many
    };
    std::vector<Recipe> getRecipes() const;  // the same, read; a material without a count needs none
    std::string toJson() const;              // for scripts
    Dictionary* toDic() const;

    // --- for features to come; nobody uses these yet
    const std::string& getExtra() const { return extra; }
    const std::string& getVersion() const { return version; }
};

// One of the things in a pack.
struct ToolRewardInfo {
    explicit ToolRewardInfo(const Dictionary& reward);
    int type = 0;
    int id = 0;  // of an item, which is type 7
    int num = 0;
};

// --- for features to come; nobody uses these yet

// An item that a shop offers with an effect of its own.
struct ShopItemInfo : Ref {
    void parse(const Dictionary& dict);
    std::string itemId, effect1;
    int bought = 0, star = 0, value1 = 0, priceSell = 0, priceBuy = 0;
};
