/*
 * Reads data files that may lie packed or plain, telling them apart by two marker bytes at the
 * start. readDataFile strips the marker and leaves the unscrambling and inflating to decBuffer.
 */
#include "packedFile.h"
#include "cipherSettings.h"
#include "engine/host/zip.h"

// The first two bytes, high one first, give the size limit in units of 8192: 0 and 3 allow 24,576
// bytes. The key starts at the byte after them.
bool CCCommonUtils::decBuffer(std::string_view packed, std::string& out) {
    constexpr size_t kUnit = 8192;
    if (packed.size() < 4) return false;
    size_t limit = (uint8_t(packed[0]) * 256 + uint8_t(packed[1])) * kUnit;
    std::string content(packed.substr(2));
    const std::string& key = cipherSettings().packing;
    for (size_t i = 0; i < content.size(); ++i) content[i] ^= key[i % key.size()];
    auto bytes = inflateBytes(content.data(), content.size(), limit);
    if (!bytes) return false;
    out.assign(bytes->begin(), bytes->end());
    return true;
}

std::optional<std::string> readDataFile(const std::string& path) {
    auto data = FileUtils::getInstance().getData(path);
    if (!data || data->empty()) return {};
    const std::string_view content = asText(*data);
    if (!content.starts_with("\xEF\xFE")) return std::string(content);
    std::string unpacked;
    if (!CCCommonUtils::decBuffer(content.substr(2), unpacked)) return {};
    return unpacked;
}
