#pragma once
// AES-128 in the two forms that servers and stored data use: chained, from a fixed first vector, and block by block.
// Keys are texts of at least 16 bytes, of which the first 16 count; a shorter one gives none or false.
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

std::optional<std::string> aes_encode(const std::string& text, const std::string& key);    // to base64
std::optional<std::string> aes_decode(const std::string& base64, const std::string& key);  // up to the first zero byte

// Padded with zeroes to whole blocks of 16.
bool aes_encode_buf(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out);
bool aes_encode_buf_with_compress(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out);
bool aes_decode_buf(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out);
// False and nothing when damaged, or longer than that once uncompressed.
bool aes_decode_buf_with_uncompress(const void* data, size_t size, const std::string& key, std::vector<uint8_t>& out,
                                    size_t longest = 64 << 20);
std::string getSpecString();

std::string md5Hex(std::string_view bytes);  // 32 digits, lower case

// Every block of 16 bytes on its own, in place.
class AES {
public:
    explicit AES(const uint8_t (&key)[16]);
    virtual ~AES();
    void Cipher(uint8_t* blocks, size_t size) const;  // `size` is a multiple of 16
    void InvCipher(uint8_t* blocks, size_t size) const;

private:
    uint8_t m_key[16];
};

class AesEncryptor {
public:
    explicit AesEncryptor(const uint8_t (&key)[16]) : m_aes(key) {}
    explicit AesEncryptor(const std::string& key);             // what is missing of 16 characters counts as "0"
    std::string EncryptString(const std::string& text) const;  // to base64
    std::string DecryptString(const std::string& hex) const;   // "" for what is no whole number of blocks

    static void Hex2Byte(const char* text, size_t size, uint8_t* out);

    // --- for features to come; nobody uses these yet
    static void Byte2Hex(const uint8_t* bytes, size_t size, char* out);

private:
    AES m_aes;
};

// --- for features to come; nobody uses these yet
std::optional<std::string> aes_decode_gzip(const std::string& base64, const std::string& key);  // inflated, then deciphered
