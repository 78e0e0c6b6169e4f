#pragma once
// Diagnostics that go to the crash reporter. What would be a failed check elsewhere is reported here, and the game goes on. While the
// reporter's switch is off (CrashController), the back traces cost nothing.
#include "engine/fwd.h"
#include <cstddef>
#include <string>

void CrashlyticsLog(const char* text);
void CrashlyticsLogException(const char* text);
void printDebugKeyValue(const std::string& key, const std::string& value);
void printDebugKeyInfo(const std::string& name, bool open);          // when a thing was last opened or closed
void printDebugBaseViewKeyInfo(const std::string& view, bool open);  // likewise for windows, and which are open
std::string GetUTCTimeString();

void printBackTraceTolog(const char* message);                  // the soft assertion: message, back trace, and a report that isn't fatal
extern thread_local bool DebugHelper_Disalbe_addBackTraceFlag;  // no back traces while a script runs: its frames can't be unwound

size_t captureBacktrace(void** addresses, size_t capacity);
void dumpBacktrace(void* const* addresses, size_t count);

// Who retained and released an object: the last ten times.
void traceReferences(bool on);
void addBackTraceInfo(Ref* object);
void printRefDebugInfo(Ref* object);
