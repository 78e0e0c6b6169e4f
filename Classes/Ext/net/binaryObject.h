#pragma once
// Dictionaries as the game server writes them: a type byte before each value, numbers big-endian, counts and lengths ahead of what they
// count. Numbers and bools arrive as texts.
#include "wireValues.h"
#include <span>

// Entries without a text key are left out. No list or dictionary holds more than 32,767 entries; longer ones are cut.
std::vector<uint8_t> writeObject(const Dictionary& dictionary);
// What is still read of an object from somebody else.
struct ObjectLimits {
    size_t longest = 64 << 20;      // bytes, once uncompressed
    size_t mostKeys = 32767;        // of one dictionary: keys chosen to share a place in its table make each look-up a search
    size_t mostValues = 1'000'000;  // in all: one that takes a byte on the wire, and hardly any compressed, takes some 45 in memory
};
// Null when the bytes are no whole object, or nested deeper than 64 levels. Bytes behind it don't matter. Any thread.
CCSafeObject<Dictionary> readObject(std::span<const uint8_t> bytes, const ObjectLimits& limits = {});

// The same, enciphered; the key is the codec's own unless one is given. Reading takes plain objects as well.
enum class Packing { none, zlib };
std::vector<uint8_t> writeSecretObject(const Dictionary& dictionary, Packing packing = Packing::none, const std::string& key = {});
CCSafeObject<Dictionary> readSecretObject(std::span<const uint8_t> bytes, Packing packing = Packing::none, const std::string& key = {},
                                          const ObjectLimits& limits = {});

extern bool g_is_force_merge;  // parameters travel enciphered
