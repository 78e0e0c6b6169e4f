// What a message to the scripts costs, whether calls leave anything in Lua's memory, and what a large download does to frames of 25 ms.
#include "controller/lua/LuaController.h"
#include "controller/lua/LuaPackage.h"
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "engine/lua/script.h"
#include "measure.h"
#include "tests/makeZip.h"
#include <cstdio>
#include <random>
#include <thread>

// Measures two things in turn: messages sent to the scripts, with Lua's memory before and after
// 10,000 of them, and the unpacking of a large archive while the main thread only drains its queue
// at the pace of frames. Both work in a temporary folder that main creates and removes.
static double kilobytesInLua() {
    // The first collection runs finalizers, and the objects they held on to are only freed by the
    // second.
    return ScriptEngine::getInstance()->runString("collectgarbage() collectgarbage() return collectgarbage('count')").numbers[0];
}

static void measureMessages() {
    LuaController& host = *LuaController::getInstance();
    host.package().serverVersion = "1.0.53";
    const auto run = [&] { return millisecondsOf(10000, [&] { host.tellScripts("update.res", ""); }); };
    // An unmeasured run first, so that what the scripts load or cache once is not taken for a
    // leak.
    run();
    // The order matters: memory is read before the run starts, and again only when printing.
    const double before = kilobytesInLua(), each = run();
    std::printf("a message: %.4f ms, %.2f of its aim; Lua holds %.0f KB before 10,000 of them and %.0f KB after\n",
                each,
                each / 0.1,
                before,
                kilobytesInLua());
}

static void measureUnpacking(const std::string& home) {
    // Has the default seed, so the content is the same each time.
    std::mt19937 dice;
    std::string content(10 << 20, 0);
    // Only 16 values occur, which leaves the archive something to compress without making it
    // trivial.
    for (char& byte : content) byte = char(dice() & 15);
    ZipFiles files;
    for (int i = 0; i < 10; ++i) files.emplace_back("art/" + std::to_string(i), content);
    makeZip(home + "large.zip", files);
    std::optional<Download::Outcome> outcome;
    const double start = gameClock::processorTime();
    download({.archive = home + "large.zip", .folder = home, .unchecked = true, .fetched = true, .onDone = [&](auto result) {
                  outcome = result;
              }});
    // The call to download itself runs on the main thread, so it is the first candidate for the
    // longest share.
    double longest = gameClock::processorTime() - start;
    // outcome is a plain optional, empty until onDone sets it, so onDone has to run on this
    // thread.
    while (!outcome) {
        std::this_thread::sleep_for(std::chrono::milliseconds(25));
        // Only the draining is timed; the sleep stands for the rest of a frame.
        longest = std::max(longest, secondsOf(drainMainQueue));
    }
    std::printf("100 MB %s in %.2f s; the main thread's longest share: %.3f ms, %.4f of a frame\n",
                outcome == Download::Outcome::done ? "unpacked" : "FAILED",
                gameClock::processorTime() - start,
                longest * 1000,
                longest / kFrame);
}

int main() {
    char folder[] = "/tmp/bench-scripts.XXXXXX";
    // mkdtemp writes the name into the array it is given. The slash is needed because paths are
    // made by appending to home.
    const std::string home = std::string(mkdtemp(folder)) + "/";
    FileUtils::getInstance().setRoots(SOURCE_DIR "/data/scripts", home);
    FileUtils::getInstance().setSearchPaths({"", "update_script", "lua_package"});
    measureMessages();
    measureUnpacking(home);
    FileUtils::remove(home);
}
