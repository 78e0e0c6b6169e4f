#pragma once
// What requests and the connection ask of features beside them. Each has a harmless default; whoever owns the thing fills it in at start.
// Sorted by group and name.
#include "engine/base/values.h"
#include <functional>

struct DialogButton {
    std::string title;  // as shown
    std::function<void()> action;
};

struct NetHooks {
    // dialogs
    std::function<void(const std::string& text, const std::vector<DialogButton>& buttons)> ask =
        [](const std::string&, const std::vector<DialogButton>&) {};                     // one or two buttons; it can't be closed otherwise
    std::function<bool()> isAsking = [] { return false; };                               // such a dialog is on top
    std::function<void(const std::string& reason)> showBan = [](const std::string&) {};  // "4;...", as the server sent it
    std::function<void(const std::string& text)> showAnnouncement = [](const std::string&) {};  // the server is in maintenance

    // a login was accepted
    std::function<void(Dictionary* reply)> readDownloads = [](Dictionary*) {};  // packs and scripts that it names

    // the world map
    std::function<void(int point)> openMonsterAt = [](int) {};
};

NetHooks& netHooks();

std::string usedLinkKey(const std::string& link);  // the setting that remembers a deep link that was used
