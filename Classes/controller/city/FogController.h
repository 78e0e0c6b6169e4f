#pragma once
// Which areas of a fog the player has opened, kept on this device under the fog's key.
#include "engine/base/ref.h"
#include <string>

class FogController : public Ref {
public:
    static FogController* create(const std::string& key) { return autoreleased(new FogController(key)); }
    const std::string& getKey() const { return m_key; }

    static std::string getFogOpenArea(const std::string& key);  // "a,b", in the order of their opening
    static bool isFogOpen(const std::string& key, const std::string& area);
    static void saveFogOpenArea(const std::string& key, const std::string& area);

private:
    explicit FogController(std::string key) : m_key(std::move(key)) {}
    std::string m_key;
};
