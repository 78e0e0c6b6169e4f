#pragma once
// What the server says to a purchase, for all ways to pay.
#include "Ext/hook.h"
#include "engine/base/values.h"
#include "records/core/Reward.h"

// 0: no result that we know, nothing changed. `report`: tell the analytics service.
int payParseData(Dictionary* result, bool report);

// What it asks of other features; sorted.
struct PaymentHooks {
    Hook<void(const std::string& itemId, const std::string& heroId, const Rewards& came)> openHeroGift{"openHeroGift"};
    // The list of what came: of that package, with what was `drawn` from its chances, or `items`. `closed` runs when it goes. False: there
    // is nothing to list.
    Hook<bool(const std::string& packageId, const std::string& items, std::function<void()> closed, const std::string& drawn)> openRewards{
        "openRewards"};
    Hook<void(const std::string& packageId, const std::string& priceText)> openWebPayment{"openWebPayment"};
};
PaymentHooks& paymentHooks();
