#pragma once
// What the gold store sells.
#include "records/fillRecord.h"
#include <map>

class GoldExchangeItem : public Ref {  // a package
public:
    std::string id, type;  // type "3": sale, "5": month card, "10": random offer
    std::string gold_doller, dollar, name_doller, gift, item, percent, oldPrice;
    std::string popup_image = "1", name, product_id;
    int condition_popup = 0;
    int start = 0, end = 0;  // world seconds; 0: none
    int time = 0;            // seconds after which its countdown begins again; the starter offer: hours
    bool bought = false;
    int popup = 0;
    float price = 0;
    bool saleBought = false;
    bool send_mail = false;
    std::string md5_v3, equipment, show_type;
    int is_show = 0;
    std::string description, platform;
    int amount = 0;  // of friends who must come for it; 0: it is sold
    std::string random_item, random_show;
    bool isBig = true;
    std::string giftData;
    CCSafeObject<Dictionary> source;

    GoldExchangeItem() = default;
    explicit GoldExchangeItem(Dictionary* dict);
    bool hasEnded() const;
    bool isEarned() const { return amount > 0; }
    bool isSoldOut() const { return type != "1" && type != "5" && (bought || saleBought); }  // plain packages and cards never are
    int secondsLeft(int period) const;  // as its countdown shows them: a period above 1 makes it begin again and again
    int gold() const;                   // what it pays now
    int redPacketGold() const;          // of the packet that it pays for; 0: none
    std::string getDescriptionTips() const { return source ? source->getString("description_tips") : ""; }
    std::string toJson() const;  // for the billing that needs the whole package
};

int goldFactor();  // of sale packages: 2 while double gold runs

struct GoldPricesItem {
    std::string id, exchange_id, product_id, VK, QQ, mycard, gash, mol;
};

class FirstPayInfo : public Ref {
public:
    CCSafeObject<Array> reward;
    void parse(const Dictionary& dict);
};

class MonthCardInfo : public Ref {
public:
    std::string itemId;
    int times = 0;     // rewards taken
    int count = 0;     // reward days
    bool buy = false;  // bought and running
    CCSafeObject<Array> reward;
    double endTime = 0;  // seconds
    int totalTime = 0, totalExp = 0;
    std::map<int, int> showMap;  // show type, place from 1
    std::map<int, CCSafeObject<Array>> dayRewards;
    std::vector<std::string> firstItemIds;

    MonthCardInfo() = default;
    explicit MonthCardInfo(const Dictionary& dict) { setServerInfo(dict); }
    void setServerInfo(const Dictionary& dict);
    std::string getItemId() const { return itemId; }
    bool canReward() const { return buy && times < count; }
    void buyCard();
    bool addTime();    // after a claim; false: that was the last one
    bool resetCard();  // takes in the days that have begun meanwhile; false: it doesn't run
    bool hasTakenToday() const { return accepted && getCanTimes() == 0; }  // and none of the days before waits
    int getTimes() const { return times; }
    int getCount() const { return count; }
    int getCanTimes() const;  // claims that wait
    int getTotalTime() const { return totalTime; }
    int getTotalExp() const { return totalExp; }
    Array* getReward(int showType) const;  // null: that benefit has none
    std::vector<int> getShowList() const;  // its benefits, in their order

    // --- for features to come; nobody uses these yet
    bool isBuyByShowType(int showType) const { return showMap.contains(showType); }

private:
    int newDays() const;
    bool accepted = false;  // these two are as they were before `countedUpTo`, a daily reset
    int canTimes = 0;
    double countedUpTo = 0;
};
