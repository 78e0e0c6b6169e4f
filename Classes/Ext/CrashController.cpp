/*
 * Forwards notes to the app's Java part and holds the switch that the diagnostics ask.
 */
#include "CrashController.h"
#include "Ext/javaMethods.h"

// The setters above Java don't test this; callers such as printBackTraceTolog do. It is atomic
// because those callers may run on different threads.
static std::atomic<bool> reporting{false};

static std::string given(const char* text) { return text ? text : ""; }

void CrashController::setFabricFlag(bool on) { reporting = on; }
bool CrashController::getFabricFlag() { return reporting; }
void CrashController::setUser(const std::string& uid) { JavaBridge::getInstance().run(java::activity::logGameID, uid); }
void CrashController::setLog(const char* text) { JavaBridge::getInstance().run(java::activity::logToCrash, given(text)); }
void CrashController::setKeyValue(const char* key, const char* value) {
    JavaBridge::getInstance().run(java::activity::logKeyValue, given(key), given(value));
}
void CrashController::exception(const char* text) { JavaBridge::getInstance().run(java::activity::logException, given(text)); }
