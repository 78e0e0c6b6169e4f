#pragma once
// What both ends of an enciphered text must agree on. Servers and data files need these values; a build for others may set its own
// before anything is read.
#include <string>

struct CipherSettings {
    std::string vector = "8071635249817260";               // 16 bytes; every message starts from it
    std::string specialText = "WnozEqtlkaEqtlWnozKvyPd5";  // its last 16 characters are a key
    std::string packing = "fM7#wq2K";                      // 8 bytes, of packed data files
};

inline CipherSettings& cipherSettings() {
    static CipherSettings settings;
    return settings;
}
