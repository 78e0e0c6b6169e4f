#pragma once
// Notes for the crash reporter of the app's Java part.
#include <string>

class CrashController {
public:
    // Whether the diagnostics of DebugHelper.h report at all.
    static void setFabricFlag(bool on);
    static bool getFabricFlag();

    static void setUser(const std::string& uid);
    static void setLog(const char* text);  // null reads as ""
    static void setKeyValue(const char* key, const char* value);
    static void exception(const char* text);  // an error that didn't stop the game
};
