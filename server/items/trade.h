#pragma once
// What the item rules share among themselves.
#include "server/stock.h"

namespace server {

const Dictionary& itemRecord(const std::string& id);  // an empty one for what is no item
// Charges, gives and answers {"item", "remainGold"}, or a refusal.
Dictionary* sellItems(Player& lord, int item, int count, const Price& price, long long gold);

void addUseRules(Rules& rules);
void addShopRules(Rules& rules);
void addMerchantRules(Rules& rules);
void addPrayerRules(Rules& rules);
void addRedPacketRules(Rules& rules);

}  // namespace server
