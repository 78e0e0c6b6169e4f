/*
 * Replaces the mercenaries on offer with those of the server's reply, and keeps the time of the
 * next free refresh both as a countdown and as a fixed moment.
 */
#include "HireArmyShop.h"
#include "records/GlobalData.h"
#include "records/fillRecord.h"

using H = HireArmyShopItem;
constexpr Field<H> hireFields[] = {SAME_NAMES(H, configId, armyId, num, state)};
void HireArmyShopItem::parseInfo(const Dictionary& dict) { fillRecord(*this, hireFields, dict); }

constexpr Field<HireArmyShop> shopFields[] = {
    SAME_NAMES(HireArmyShop, refreshTimes, refreshGold, gridNum),
    {"nextFreeReFresh",
     &HireArmyShop::nextFreeReFresh,
     [](const ValueObject& seconds) {
         GlobalData& data = *GlobalData::shared();
         return double(data.changeTime(seconds.doubleValue())) - data.getWorldTime();
     }},
};

void HireArmyShop::parseInfo(const Dictionary& shop) {
    items.clear();
    eachDictionary(shop.getArray("items"), [&](Dictionary& dict) { items.emplace_back().parseInfo(dict); });
    fillRecord(*this, shopFields, shop);
    // Turns the countdown that fillRecord has just computed back into a moment, so it must come
    // after it: due at 5000 with the clock at 4400, nextFreeReFresh is 600 and freeRefreshTime
    // 5000.
    if (shop.has("nextFreeReFresh")) freeRefreshTime = GlobalData::shared()->getWorldTime() + nextFreeReFresh;
}
int HireArmyShop::getHireArmyCount() const {
    return int(std::count_if(items.begin(), items.end(), [](auto& item) { return !item.state; }));
}
void HireArmyShop::setStateByArmyId(const std::string& configId, bool state) {
    // Only the first offer with this configId changes.
    for (auto& item : items)
        if (item.configId == configId) {
            item.state = state;
            return;
        }
}
