#pragma once
// Dictionaries as the game server writes them: a type byte before each value, numbers big-endian, counts and lengths ahead of what they
// count. Numbers and bools arrive as texts.
#include "wireValues.h"
#include <span>

// Entries without a text key are left out. No list or dictionary holds more than 32,767 entries; longer ones are cut.
std::vector<uint8_t> writeObject(const Dictionary& dictionary);
// Null when the bytes are no whole object, or nested deeper than 64 levels. Bytes behind it don't matter. Any thread.
CCSafeObject<Dictionary> readObject(std::span<const uint8_t> bytes);

// The same, enciphered; the key is the codec's own unless one is given. Reading takes plain objects as well.
enum class Packing { none, zlib };
std::vector<uint8_t> writeSecretObject(const Dictionary& dictionary, Packing packing = Packing::none, const std::string& key = {});
CCSafeObject<Dictionary> readSecretObject(std::span<const uint8_t> bytes, Packing packing = Packing::none, const std::string& key = {},
                                          size_t longest = 64 << 20);  // of the object, once uncompressed

extern bool g_is_force_merge;  // parameters travel enciphered
