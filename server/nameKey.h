#pragma once
#include <string>
#include <string_view>

namespace server {

// Names that look alike have one key: small letters, without what isn't seen.
std::string nameKey(std::string_view name);

}  // namespace server
