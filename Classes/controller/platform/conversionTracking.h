#pragma once
// Tells the game server the device's advertising id, and two advertising networks that the game was installed. Hosts, ids and keys are
// service settings; without a host nothing is sent.
#include <string>

namespace conversionTracking {
void recordGaid();

// The addresses of `trackDBM` and `trackTencent`.
std::string displayPing(int utcSeconds);
std::string signedPing(int utcSeconds);
std::string UrlEncode(const std::string& text);
bool simple_xor(const std::string& input, const std::string& key, std::string* output);

// --- for features to come; nobody uses these yet
void trackDBM();
void trackTencent();
}
