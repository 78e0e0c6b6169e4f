#pragma once
// What the server says to a purchase, for all ways to pay.
#include "engine/base/values.h"
#include <functional>

// 0: no result that we know, nothing changed. `report`: tell the analytics service.
int payParseData(Dictionary* result, bool report);

// What it asks of other features; sorted.
struct PaymentHooks {
    std::function<void(Array* pieces)> addEquipment = [](Array*) {};
    std::function<void(int points)> addRepayPoints = [](int) {};
    std::function<void(const std::string& receiver, const std::string& itemId, double seconds)> giftSent =
        [](const std::string&, const std::string&, double) {};
    std::function<void(const std::string& itemId, const std::string& heroId)> openHeroGift = [](const std::string&, const std::string&) {};
    std::function<void(const std::string& itemId)> openRewards = [](const std::string&) {};
    std::function<void(const std::string& orderId)> orderDone = [](const std::string&) {};    // remembered as handled
    std::function<void(const std::string& orderId)> orderFailed = [](const std::string&) {};  // no longer pending
    std::function<bool()> redPacketPending = [] { return false; };
    std::function<bool()> refreshSevenDays = [] { return false; };  // true: they waited for a purchase
    std::function<bool()> runSuccess = [] { return false; };        // what the buyer wanted to do next; false: nothing
    std::function<void(const std::string& receiver, const std::string& text)> sendMail = [](const std::string&, const std::string&) {};
    std::function<void()> sendRedPacket = [] {};
    std::function<void(const std::string& itemId)> showGiftReceivers = [](const std::string&) {};
    std::function<void(int gold)> showGold = [](int) {};
};
PaymentHooks& paymentHooks();
