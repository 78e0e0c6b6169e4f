#include "proof.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "server/signature.h"
#include <filesystem>

namespace server {

constexpr size_t kPublicKey = 32, kSignature = 64;  // bytes
using Key = std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)>;
using Context = std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)>;

static const uint8_t* bytesOf(const std::string& text) { return reinterpret_cast<const uint8_t*>(text.data()); }

std::string keyIn(const std::string& players, bool makes) {
    const std::string file = players + "/key";
    if (const auto bytes = FileUtils::read(file); bytes && !bytes->empty()) return std::string(asText(*bytes));
    const std::string key = makes ? randomSecret() : "";
    if (key.empty() || !FileUtils::write(file, key)) return "";
    std::error_code error;
    std::filesystem::permissions(file, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write, error);
    return key;
}

std::string publicKeyOf(const std::string& key) { return whoProves(proofOf(key, ""), ""); }

std::string proofOf(const std::string& key, const std::string& question) {
    const Key pair(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, bytesOf(key), key.size()), EVP_PKEY_free);
    const Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    uint8_t proof[kPublicKey + kSignature];
    size_t known = kPublicKey, size = kSignature;
    const bool isMade = pair && EVP_PKEY_get_raw_public_key(pair.get(), proof, &known) == 1 &&
                        EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, pair.get()) == 1 &&
                        EVP_DigestSign(context.get(), proof + kPublicKey, &size, bytesOf(question), question.size()) == 1;
    return isMade ? toHex(proof, sizeof proof) : "";
}

std::string whoProves(const std::string& proof, const std::string& question) {
    const std::vector<uint8_t> bytes = fromHex(proof);
    if (bytes.size() != kPublicKey + kSignature) return "";
    const Key known(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes.data(), kPublicKey), EVP_PKEY_free);
    const Context context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    const bool isTrue = known && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, known.get()) == 1 &&
                        EVP_DigestVerify(context.get(), bytes.data() + kPublicKey, kSignature, bytesOf(question), question.size()) == 1;
    return isTrue ? toHex(bytes.data(), kPublicKey) : "";
}

}  // namespace server
