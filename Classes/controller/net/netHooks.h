#pragma once
// What requests and the connection ask of features beside them. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/base/values.h"

struct DialogButton {
    std::string title;  // as shown
    std::function<void()> action;
};

struct NetHooks {
    // dialogs
    // One or two buttons; it can't be closed otherwise. The dialog; null: it can't be shown.
    Hook<Node*(const std::string& text, const std::vector<DialogButton>& buttons)> ask{"ask"};
    Hook<bool()> isAsking{"isAsking"};                                         // such a dialog is on top
    Hook<void(const std::string& reason)> showBan{"showBan"};                  // "4;...", as the server sent it
    Hook<void(const std::string& text)> showAnnouncement{"showAnnouncement"};  // the server is in maintenance

    // a login was accepted
    Hook<void(Dictionary* reply)> readDownloads{"readDownloads"};  // packs and scripts that it names
};

NetHooks& netHooks();

std::string usedLinkKey(const std::string& link);  // the setting that remembers a deep link that was used
void markLinkUsed(const std::string& link);
