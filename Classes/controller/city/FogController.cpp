#include "FogController.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"

std::string FogController::getFogOpenArea(const std::string& key) { return UserDefault::getInstance().getStringForKey(key); }

bool FogController::isFogOpen(const std::string& key, const std::string& area) {
    const std::string open = getFogOpenArea(key);
    return !open.empty() && std::ranges::count(splitText(open, ","), area) > 0;
}

void FogController::saveFogOpenArea(const std::string& key, const std::string& area) {
    if (area.empty() || isFogOpen(key, area)) return;
    const std::string open = getFogOpenArea(key);
    UserDefault::getInstance().setStringForKey(key, open.empty() ? area : open + "," + area);
    UserDefault::getInstance().flush();
}
