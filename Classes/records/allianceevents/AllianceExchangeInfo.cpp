#include "AllianceExchangeInfo.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/fillRecord.h"

PurchaseInfo PurchaseInfo::from(const Dictionary& dict) { return {dict.getString("uid"), dict.getString("name"), dict.getInt("times")}; }

void allianceGroupPurchaseObj::parseInfo(const Dictionary& dict) {
    goodsId = dict.getString("goodsId");
    times = dict.getInt("times");
    if (const std::string key = dict.getString("key"); key.find('k') != key.npos) order = toInt(key.substr(key.find('k') + 1));
    if (dict.getArray("reward")) rewards.clear();
    eachDictionary(dict.getArray("reward"), [&](Dictionary& each) { rewards.push_back({each.getInt("num"), each.getString("id")}); });
}

void AllianceExchangeInfo::parseInfo(const Dictionary& dict) {
    exchange.clear();
    groupPurchases.clear();
    others.clear();
    eachDictionary(dict.getArray("exchange"), [&](Dictionary& each) { exchange.push_back({each.getInt("count"), each.getString("id")}); });
    eachDictionary(dict.getArray("allianceGroupPurchaseObj"), [&](Dictionary& each) { groupPurchases.emplace_back().parseInfo(each); });
    std::ranges::stable_sort(groupPurchases, {}, &allianceGroupPurchaseObj::order);
    eachDictionary(dict.getArray("m"), [&](Dictionary& each) { others.push_back(PurchaseInfo::from(each)); });
    if (const Dictionary* own = dict.getDictionary("self")) self = PurchaseInfo::from(*own);
    max = dict.getInt("max");
    sCount = dict.getInt("s");
}

int AllianceExchangeInfo::getTotalGetCount() const {
    int total = self.count;
    for (const PurchaseInfo& purchase : others) total += purchase.count;
    return total;
}

int AllianceExchangeInfo::getPlayerBuyCount() const { return getBuyCountWithUID(player().uid); }

int AllianceExchangeInfo::getBuyCountWithUID(const std::string& uid) const {
    int total = uid == player().uid ? self.count : 0;
    for (const PurchaseInfo& purchase : others) total += purchase.uid == uid ? purchase.count : 0;
    return total;
}
