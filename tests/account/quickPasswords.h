#pragma once
// Passwords of e-mail accounts are hashed in no time, for as long as this lives.
#include "Ext/serviceSettings.h"

struct QuickPasswords {
    QuickPasswords() { service::set("passwordRounds", "10"); }
    ~QuickPasswords() { service::set("passwordRounds", service::usual("passwordRounds")); }
};
