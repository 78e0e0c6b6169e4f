#pragma once
// How a server proves to clients which one it is, whatever its address: by a key that it makes itself.
#include <string>

namespace server {

constexpr const char* kProofPage = "/gameservice/proof";

std::string keyIn(const std::string& players, bool makes = false);  // of the server whose store lies in that folder; "": it has none yet
std::string publicKeyOf(const std::string& key);                    // what others know him by
std::string proofOf(const std::string& key, const std::string& question);      // of who has that key
std::string whoProves(const std::string& proof, const std::string& question);  // his public key; "": nobody

}  // namespace server
