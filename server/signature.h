#pragma once
// Signatures, digests and secrets. What a stand-in of the outside world signs (receipts, sign-ins), the server believes; the key is a
// service setting.
#include "Ext/serviceSettings.h"
#include <fmt/ranges.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

inline std::string signatureOf(const std::string& data, const char* keySetting) {
    const std::string key = service::text(keySetting);
    uint8_t digest[32];
    HMAC(EVP_sha256(), key.data(), int(key.size()), reinterpret_cast<const uint8_t*>(data.data()), data.size(), digest, nullptr);
    return fmt::format("{:02x}", fmt::join(digest, ""));
}

// Takes as long for a wrong one as for the right one.
inline bool isSameSecret(const std::string& given, const std::string& right) {
    return given.size() == right.size() && CRYPTO_memcmp(given.data(), right.data(), right.size()) == 0;
}

inline std::string sha256Of(const std::string& text) {
    uint8_t digest[32];
    EVP_Digest(text.data(), text.size(), digest, nullptr, EVP_sha256(), nullptr);
    return fmt::format("{:02x}", fmt::join(digest, ""));
}

// What proves an outside account to the server with that key, and to no other. `proof` is the digest of what the sign-in answers.
inline std::string tokenFor(const std::string& serverKey, const std::string& proof) {
    return serverKey + ":" + sha256Of(proof + " " + serverKey);
}

inline std::string randomSecret() {  // 32 digits
    uint8_t bytes[16];
    if (RAND_bytes(bytes, sizeof bytes) != 1) std::abort();
    return fmt::format("{:02x}", fmt::join(bytes, ""));
}
