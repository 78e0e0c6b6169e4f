#pragma once
// A receipt of the test billing, which signs it; the game server checks it. The game only passes it on.
#include "Ext/serviceSettings.h"
#include "engine/base/convert.h"
#include <fmt/ranges.h>
#include <openssl/crypto.h>
#include <openssl/hmac.h>
#include <optional>

struct TestReceipt {
    std::string buyer, order;  // a uid; the billing's own number
    std::string product;       // the store's product id, or the price in dollars where the billing was told only that
    std::string item;          // what the game named: the server's order, or a package

    std::string data() const { return fmt::format("{}:{}:{}:{}", buyer, order, product, item); }
    static std::string sign(const std::string& data) {
        const std::string key = service::text("billingKey");
        uint8_t digest[32];
        HMAC(EVP_sha256(), key.data(), int(key.size()), reinterpret_cast<const uint8_t*>(data.data()), data.size(), digest, nullptr);
        return fmt::format("{:02x}", fmt::join(digest, ""));
    }
    std::string packed() const { return data() + ":" + sign(data()); }  // for stores that have one field for it all

    // Nothing, unless the signature is right.
    static std::optional<TestReceipt> unpack(const std::string& packed) {
        const auto views = splitText(packed, ":");
        const std::vector<std::string> parts(views.begin(), views.end());
        if (parts.size() != 5) return std::nullopt;
        const TestReceipt receipt{parts[0], parts[1], parts[2], parts[3]};
        const std::string right = sign(receipt.data());
        if (parts[4].size() != right.size() || CRYPTO_memcmp(parts[4].data(), right.data(), right.size()) != 0) return std::nullopt;
        return receipt;
    }
};
