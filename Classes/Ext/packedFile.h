#pragma once
// Texts, configuration and stage files may lie packed: marked, deflated and scrambled.
#include <optional>
#include <string>
#include <string_view>

std::optional<std::string> readDataFile(const std::string& path);  // unpacked if need be; none when missing, empty or damaged

namespace CCCommonUtils {
bool decBuffer(std::string_view packed, std::string& out);  // `packed` without its two marker bytes; false and no output when damaged
}
