#pragma once
// What the server says to a purchase, for all ways to pay.
#include "engine/base/values.h"
#include <functional>

// 0: no result that we know, nothing changed. `report`: tell the analytics service.
int payParseData(Dictionary* result, bool report);

// What it asks of other features; sorted.
struct PaymentHooks {
    std::function<void(Array* pieces)> addEquipment = [](Array*) {};
    std::function<void(const std::string& itemId, const std::string& heroId)> openHeroGift = [](const std::string&, const std::string&) {};
    // The list of what came: of that package, or `items`. `closed` runs when it goes. False: there is nothing to list.
    std::function<bool(const std::string& packageId, const std::string& items, std::function<void()> closed)> openRewards =
        [](const std::string&, const std::string&, std::function<void()>) { return false; };
    std::function<void(const std::string& packageId, const std::string& priceText)> openWebPayment;
};
PaymentHooks& paymentHooks();
