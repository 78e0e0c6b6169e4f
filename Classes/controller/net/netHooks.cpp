#include "netHooks.h"
#include "engine/host/settings.h"

NetHooks& netHooks() {
    static NetHooks hooks;
    return hooks;
}

// The link comes from outside: alone it could name any setting, the player's id among them.
std::string usedLinkKey(const std::string& link) { return "usedLink." + link; }

void markLinkUsed(const std::string& link) {
    UserDefault::getInstance().setStringForKey(usedLinkKey(link), "OK");
    UserDefault::getInstance().flush();
}
