/*
 * Sends log lines, popup history and stack traces through CrashController. captureBacktrace
 * collects raw addresses and dumpBacktrace writes them out as lines, either at once for
 * printBackTraceTolog or later for references. While traceReferences is on, count changes make
 * addBackTraceInfo store captures by object, and printRefDebugInfo reports them. Storing and
 * reporting traces both need the fabric flag.
 */
#include "DebugHelper.h"
#include "CrashController.h"
#include "engine/base/clock.h"
#include "engine/base/ref.h"
#include <ctime>
#include <cxxabi.h>
#include <deque>
#include <dlfcn.h>
#include <unwind.h>

// Set per thread. It leaves out the trace in printBackTraceTolog, though the message still goes,
// and stops addBackTraceInfo from storing; printRefDebugInfo ignores it.
thread_local bool DebugHelper_Disalbe_addBackTraceFlag = false;

void CrashlyticsLog(const char* text) { CrashController::setLog(text); }
void CrashlyticsLogException(const char* text) { CrashController::exception(text); }
void printDebugKeyValue(const std::string& key, const std::string& value) { CrashController::setKeyValue(key.c_str(), value.c_str()); }

std::string GetUTCTimeString() {
    time_t now = time_t(gameClock::wall());
    tm parts;
    gmtime_r(&now, &parts);
    char text[100];
    // strftime returns the length written, or 0 when the text doesn't fit, which then gives an
    // empty string.
    return {text, std::strftime(text, sizeof text, "%c", &parts)};
}

void printDebugKeyInfo(const std::string& name, bool open) { printDebugKeyValue(name + (open ? "_open" : "_close"), GetUTCTimeString()); }

void printDebugBaseViewKeyInfo(const std::string& view, bool open) {
    static std::vector<std::string> views;  // the newest last
    printDebugKeyValue("PopupBaseView", view + GetUTCTimeString() + (open ? " open" : " close"));
    if (open) views.push_back(view);
    else if (auto entry = std::find(views.begin(), views.end(), view); entry != views.end()) views.erase(entry);
    std::string newest;
    int count = 0;
    // Walks from the newest and stops after 11 names: after opening A, B and C the value is "C B A
    // ".
    for (auto entry = views.rbegin(); entry != views.rend() && count < 11; ++entry, ++count) newest += *entry + " ";
    if (!views.empty()) printDebugKeyValue("PopupStackInfo", newest);
}

size_t captureBacktrace(void** addresses, size_t capacity) {
    struct Room {
        void** next;
        void** end;
    } room{addresses, addresses + capacity};
    _Unwind_Backtrace(
        [](_Unwind_Context* context, void* argument) {
            auto* room = static_cast<Room*>(argument);
            // The low bit tells the instruction set on some phones.
            uintptr_t address = _Unwind_GetIP(context) & ~uintptr_t(1);
            // Tested before the write, so no more than the given capacity is ever stored. A result
            // other than _URC_NO_REASON ends the walk.
            if (!address || room->next == room->end) return _URC_END_OF_STACK;
            *room->next++ = reinterpret_cast<void*>(address);
            return _URC_NO_REASON;
        },
        &room);
    return room.next - addresses;
}

// To read these lines, keep each release's libgame.so. An address less its "Pos", with the last three digits then set to 0, is where the
// library lay (where lines differ, the least is right); `addr2line -Cfie libgame.so` turns what an address is above that into function,
// file and line.
void dumpBacktrace(void* const* addresses, size_t count) {
    for (size_t i = 0; i < count; ++i) {
        Dl_info info{};
        const char* name = "";
        uintptr_t position = 0;
        if (dladdr(addresses[i], &info) && info.dli_sname) {
            name = info.dli_sname;
            // Offset of the function's start, not of the address. With the library at 0x7000000
            // and a function at offset 0x1200, address 0x7001234 has Pos 0x1200; the difference is
            // 0x7000034, and clearing three digits gives 0x7000000.
            position = uintptr_t(info.dli_saddr) - uintptr_t(info.dli_fbase);
        }
        std::string line = fmt::format("backtrace #{} {:#x}  Pos {:#x} {}", i, uintptr_t(addresses[i]), position, name);
        // The name stands last, so cutting a long line costs only its end, not the address or the
        // position.
        CrashlyticsLog(line.substr(0, 499).c_str());
    }
}

void printBackTraceTolog(const char* message) {
    if (!CrashController::getFabricFlag()) return;
    CrashlyticsLog(message);
    if (!DebugHelper_Disalbe_addBackTraceFlag) {
        void* addresses[30];
        dumpBacktrace(addresses, captureBacktrace(addresses, std::size(addresses)));
    }
    CrashlyticsLogException(message);
}

namespace {
constexpr size_t kFrames = 10, kCaptures = 10;
using Capture = std::array<void*, kFrames>;
std::mutex tracesMutex;
// Keys are bare addresses that hold nothing. The entry must go with its object, or a later object
// at the same address would inherit its captures.
std::unordered_map<Ref*, std::deque<Capture>> traces;
}

void traceReferences(bool on) {
    // The cast on the other branch gives the conditional a type, as a lambda and a bare nullptr
    // share none.
    Ref::onCounted = on ? [](Ref* object, bool gone) {
        if (!gone) return addBackTraceInfo(object);
        std::lock_guard lock(tracesMutex);
        traces.erase(object);
    } : static_cast<void (*)(Ref*, bool)>(nullptr);
    std::lock_guard lock(tracesMutex);
    traces.clear();
}

void addBackTraceInfo(Ref* object) {
    if (!object || DebugHelper_Disalbe_addBackTraceFlag || !CrashController::getFabricFlag()) return;
    Capture capture{};
    // Unwinding touches only the local array, so it is done before the lock is taken. Shorter
    // stacks leave null slots at the end.
    captureBacktrace(capture.data(), kFrames);
    std::lock_guard lock(tracesMutex);
    auto& list = traces[object];
    list.push_back(capture);
    if (list.size() > kCaptures) list.pop_front();
}

void printRefDebugInfo(Ref* object) {
    if (!object || !CrashController::getFabricFlag()) return;
    std::vector<void*> addresses;
    {
        // Copied under the lock and written out after it: a count change on this thread during the
        // output would otherwise lock the same mutex twice. Null slots are copied too, so each
        // capture takes exactly ten lines and #10 starts the second one, oldest first.
        std::lock_guard lock(tracesMutex);
        auto entry = traces.find(object);
        if (entry == traces.end()) return;
        for (auto& capture : entry->second) addresses.insert(addresses.end(), capture.begin(), capture.end());
    }
    dumpBacktrace(addresses.data(), addresses.size());
    int status = 0;
    // The demangled name comes from malloc, hence std::free. On failure it is null and the raw
    // name is used. The object must still be alive, as typeid looks up its dynamic type.
    std::unique_ptr<char, void (*)(void*)> readable(abi::__cxa_demangle(typeid(*object).name(), nullptr, nullptr, &status), std::free);
    std::string type = readable ? readable.get() : typeid(*object).name();
    CrashlyticsLog(("object type: " + type).c_str());
    CrashlyticsLogException(type.c_str());
}
