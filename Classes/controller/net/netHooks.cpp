#include "netHooks.h"

NetHooks& netHooks() {
    static NetHooks hooks;
    return hooks;
}

// The link comes from outside: alone it could name any setting, the player's id among them.
std::string usedLinkKey(const std::string& link) { return "usedLink." + link; }
