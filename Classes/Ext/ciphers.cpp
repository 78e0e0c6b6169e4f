#include "ciphers.h"
#include "cipherSettings.h"
#include "engine/base/convert.h"
#include "engine/host/zip.h"
#include <openssl/evp.h>

static constexpr size_t kBlock = 16;
static size_t padded(size_t size) { return (size + kBlock - 1) / kBlock * kBlock; }

// In place; the size is a multiple of 16.
static bool crypt(const EVP_CIPHER* kind, const uint8_t* key, bool encipher, uint8_t* bytes, size_t size) {
    std::string vector = cipherSettings().vector;
    vector.resize(kBlock);
    std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int filled = 0;
    return size <= INT32_MAX &&
           EVP_CipherInit_ex(context.get(), kind, nullptr, key, reinterpret_cast<const uint8_t*>(vector.data()), encipher) == 1 &&
           EVP_CIPHER_CTX_set_padding(context.get(), 0) == 1 &&
           (size == 0 || EVP_CipherUpdate(context.get(), bytes, &filled, bytes, int(size)) == 1);
}

static bool chained(const void* data, size_t size, const std::string& key, bool encipher, std::vector<uint8_t>& out) {
    out.clear();
    if (key.size() < kBlock) return false;
    auto* in = static_cast<const uint8_t*>(data);
    out.assign(in, in + size);
    out.resize(padded(size));
    if (crypt(EVP_aes_128_cbc(), reinterpret_cast<const uint8_t*>(key.data()), encipher, out.data(), out.size())) return true;
    out.clear();
    return false;
}

static std::string upToZero(const std::vector<uint8_t>& bytes) { return {bytes.begin(), std::find(bytes.begin(), bytes.end(), 0)}; }

static std::optional<std::string> deciphered(const std::vector<uint8_t>& bytes, const std::string& key) {
    std::vector<uint8_t> text;
    if (bytes.empty() || bytes.size() % kBlock || !chained(bytes.data(), bytes.size(), key, false, text)) return {};
    return upToZero(text);
}

std::optional<std::string> aes_encode(const std::string& text, const std::string& key) {
    std::vector<uint8_t> out;
    static const char zeroes[kBlock] = {};
    bool good = text.empty() ? chained(zeroes, kBlock, key, true, out) : chained(text.data(), text.size(), key, true, out);
    if (!good) return {};
    return toBase64(out.data(), out.size());
}

std::optional<std::string> aes_decode(const std::string& base64, const std::string& key) { return deciphered(fromBase64(base64), key); }

std::optional<std::string> aes_decode_gzip(const std::string& base64, const std::string& key) {
    auto packed = fromBase64(base64);
    auto bytes = inflateBytes(packed.data(), packed.size());
    return bytes ? deciphered(*bytes, key) : std::nullopt;
}

bool aes_encode_buf(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out) {
    return chained(data, size, key, true, out);
}

bool aes_encode_buf_with_compress(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out) {
    Bytes packed = deflateBytes(data, size, -1);
    return chained(packed.data(), packed.size(), key, true, out);
}

bool aes_decode_buf(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out) {
    return chained(data, size, key, false, out);
}

bool aes_decode_buf_with_uncompress(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out, size_t longest) {
    std::vector<uint8_t> packed;
    out.clear();
    if (!chained(data, size, key, false, packed)) return false;
    auto bytes = inflateBytes(packed.data(), packed.size(), longest);
    if (!bytes) return false;
    out = std::move(*bytes);
    return true;
}

std::string getSpecString() {
    const std::string& text = cipherSettings().specialText;
    return text.substr(text.size() - std::min(text.size(), kBlock));
}

AES::AES(const uint8_t (&key)[16]) { std::copy_n(key, kBlock, m_key); }
AES::~AES() = default;
void AES::Cipher(uint8_t* blocks, size_t size) const { crypt(EVP_aes_128_ecb(), m_key, true, blocks, size / kBlock * kBlock); }
void AES::InvCipher(uint8_t* blocks, size_t size) const { crypt(EVP_aes_128_ecb(), m_key, false, blocks, size / kBlock * kBlock); }

static AES fromText(std::string key) {
    key.resize(kBlock, '0');
    uint8_t bytes[kBlock];
    std::copy_n(key.begin(), kBlock, bytes);
    return AES(bytes);
}
AesEncryptor::AesEncryptor(const std::string& key) : m_aes(fromText(key)) {}

std::string AesEncryptor::EncryptString(const std::string& text) const {
    std::vector<uint8_t> bytes(text.begin(), text.end());
    bytes.resize(text.size() / kBlock * kBlock + kBlock);
    m_aes.Cipher(bytes.data(), bytes.size());
    return toBase64(bytes.data(), bytes.size());
}

std::string AesEncryptor::DecryptString(const std::string& hex) const {
    if (hex.size() % (2 * kBlock)) return "";
    std::vector<uint8_t> bytes(hex.size() / 2);
    Hex2Byte(hex.data(), hex.size(), bytes.data());
    m_aes.InvCipher(bytes.data(), bytes.size());
    return upToZero(bytes);
}

void AesEncryptor::Byte2Hex(const uint8_t* bytes, size_t size, char* out) {
    std::string text = toHex(bytes, size);
    std::copy(text.begin(), text.end(), out);
}

void AesEncryptor::Hex2Byte(const char* text, size_t size, uint8_t* out) {
    auto digit = [](char c) {
        if (c >= '0' && c <= '9') return c - '0';
        if (c >= 'a' && c <= 'f') return c - 'a' + 10;
        return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
    };
    for (size_t i = 0; i + 1 < size; i += 2) out[i / 2] = uint8_t(digit(text[i]) * 16 + digit(text[i + 1]));
}

std::string md5Hex(std::string_view bytes) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_Digest(bytes.data(), bytes.size(), digest, &size, EVP_md5(), nullptr);
    return fmt::format("{:02x}", fmt::join(digest, digest + size, ""));
}
