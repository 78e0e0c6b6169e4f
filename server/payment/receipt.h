#pragma once
// A receipt of the test billing, which signs it; the game server checks it. The game only passes it on.
#include "engine/base/convert.h"
#include "server/signature.h"
#include <optional>

struct TestReceipt {
    std::string buyer, order;  // a uid; the billing's own number
    std::string product;       // the store's product id, or the price in dollars where the billing was told only that
    std::string item;          // what the game named: the server's order, or a package

    std::string data() const { return fmt::format("{}:{}:{}:{}", buyer, order, product, item); }
    static std::string sign(const std::string& data) { return signatureOf(data, "billingKey"); }
    std::string packed() const { return data() + ":" + sign(data()); }  // for stores that have one field for it all

    // Nothing, unless the signature is right.
    static std::optional<TestReceipt> unpack(const std::string& packed) {
        const auto views = splitText(packed, ":");
        const std::vector<std::string> parts(views.begin(), views.end());
        if (parts.size() != 5) return std::nullopt;
        const TestReceipt receipt{parts[0], parts[1], parts[2], parts[3]};
        if (!isSameSecret(parts[4], sign(receipt.data()))) return std::nullopt;
        return receipt;
    }
};
