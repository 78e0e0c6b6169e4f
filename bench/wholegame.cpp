// The whole game of a player of level 25 with 1,000 mails: his start, frames, windows, trips and memory, and what a day leaves behind.
// Frames are put together as for a screen, but nothing paints them; only memory is measured with a painter, in a process of its own.
// WINDOWS=no leaves out the windows, DAY=no the day, MEMORY=no the memory.
#include "engine/pch.h"
#include "measure.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "desktop/driver.h"
#include "desktop/server_hook.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/scene/director.h"
#include "scene/world/MapMarches.h"
#include "scene/world/WorldMapView.h"
#include "view/hud/UIComponent.h"
#include <csignal>
#include <fstream>
#include <iostream>
#include <malloc.h>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace {
Host* host;

void play(const std::string& commands) {
    std::istringstream in(commands);
    std::ostringstream answers;
    if (Driver(*host, answers).run(in)) std::cout << answers.str();
}

// The game's own part of a frame, in ms: without the server, which runs in the same process.
double frame() {
    gameClock::step(host->interval());
    serverHook().step();
    return millisecondsOf([] { Director::getInstance()->mainLoop(host->interval(), true); });
}

struct Frames {
    double mean = 0, worst = 0;
};
Frames frames(int count) {
    Frames all;
    for (int i = 0; i < count; ++i) {
        const double each = frame();
        all.mean += each / count, all.worst = std::max(all.worst, each);
    }
    return all;
}

// Megabytes, as the system counts them for this process.
long statusOf(const char* name) {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (long kilobytes = 0; word == name && status >> kilobytes) return kilobytes >> 10;
    return 0;
}

struct Census {
    size_t objects = liveObjects::count(), timers = Scheduler::getInstance().timerCount();
    long megabytes = statusOf("VmRSS:");
};
void compare(const char* what, const Census& before) {
    const Census now;
    std::printf("after %s: objects %zu -> %zu, timers %zu -> %zu, %ld -> %ld MB (aim: within 5%%)\n", what, before.objects, now.objects,
                before.timers, now.timers, before.megabytes, now.megabytes);
}

void goHome() {
    play("close\nwait 1\nclose\n");
    if (SceneController::getInstance()->currentSceneId != kCityScene) play("tap m_homeBG\nwait 4\n");
}

// As the player sees it: a frame lasts its interval, or as long as it takes.
void measureStart(const Options& options) {
    double seconds = secondsOf([&] {
        host = new Host(options, *makeApplication());
        host->openScreen(640, 1136);
        host->launch();
    });
    while (SceneController::getInstance()->currentSceneId != kCityScene || !UIComponent::getInstance()) {
        seconds += std::max(host->interval(), secondsOf([] { host->step(); }));
    }
    std::printf("start to the city: %.2f s (aim: 1.5)\n", seconds);
}

void measureFrames() {
    play("wait 5\nclose\nwait 2\n");
    const Frames city = frames(200);
    std::printf("a frame of the city: %.2f ms, the worst %.2f (aim: 2)\n", city.mean, city.worst);
    for (int round = 0; round < 2; ++round) {
        Frames clouds, after;
        const int target = SceneController::getInstance()->currentSceneId == kCityScene ? 11 : 1;
        play("tap m_homeBG\n");
        const auto gone = [&] { return SceneController::getInstance()->currentSceneId == target; };
        for (int i = 0; i < 400 && !gone(); ++i) clouds.worst = std::max(clouds.worst, frame());
        clouds.worst = std::max(clouds.worst, frames(60).worst);
        after = frames(100);
        std::printf("%s: the worst frame %.1f ms under the clouds (aim: 100), %.1f after (aim: 25)\n",
                    target == 1 ? "back to the city" : "to the world", clouds.worst, after.worst);
        if (target != 1) {
            play("server marches 400\nwait 3\n");
            const Frames world = frames(200);
            const WorldMapView* map = WorldMapView::instance();
            std::printf("a frame of the world: %.2f ms with %zu marches drawn (aim: 5 with 200)\n", world.mean,
                        map ? map->marches().drawnCount() : 0);
        }
    }
}

// Milliseconds of the slowest frame; nothing when it has no window to show now.
std::optional<double> openAndClose(const WindowRow& row) {
    PopupBaseView* window = nullptr;
    const double opening = millisecondsOf([&] { window = row.open(); });
    if (!window) return {};
    const double slowest = std::max(opening + frame(), frames(5).worst);
    closeAllWindows();
    play("wait 0.3\n");
    return slowest;
}

void measureWindows() {
    std::vector<const WindowRow*> rows = features::windows();
    std::ranges::stable_sort(rows, {}, [](const WindowRow* row) { return std::string_view(row->fixture); });
    std::vector<std::pair<double, std::string>> first, later;
    Census before;
    for (auto* times : {&first, &later, &later}) {
        goHome();  // a fixture may have led out into the world
        if (times == &later && later.empty()) before = Census();
        std::string fixture;
        for (const WindowRow* row : rows) {
            if (fixture != row->fixture && times == &first) {
                std::string lines = fixture = row->fixture;
                std::ranges::replace(lines, ';', '\n');
                play(lines + "\nwait 0.5\nclose\nwait 0.5\n");
            }
            auto slowest = openAndClose(*row);
            if (slowest && times == &later) slowest = openAndClose(*row);  // its sheets are there
            if (slowest) times->emplace_back(*slowest / 25, row->name);
        }
    }
    for (auto& [times, what] : {std::pair(&first, "the first time (aim: 4)"), std::pair(&later, "later (aim: 1)")}) {
        std::ranges::sort(*times, std::greater());
        std::printf("windows, in frames, %s:", what);
        for (size_t i = 0; i < 12 && i < times->size(); ++i) std::printf(" %s %.2f", (*times)[i].second.c_str(), (*times)[i].first);
        std::printf("\n");
    }
    goHome();
    compare("every window", before);
}

// The player's process alone: the server runs in another, and time is real. A painter in software keeps in this memory what a phone's
// graphics card holds, and itself.
void measureMemory(Options options) {
    options.listen = fmt::format("127.{}.{}.{}", 1 + (getpid() >> 16) % 250, (getpid() >> 8) & 255, getpid() & 255);
    const pid_t server = fork();
    if (server == 0) {
        options.serverOnly = true;
        Host alone(options, *makeApplication());
        _exit(serverHook().runAlone(options));
    }
    if (fork() == 0) {
        sleep(3);
        options.connect = std::exchange(options.listen, "127.0.0.1");
        options.pictures = true;
        host = new Host(options, *makeApplication());
        const auto tell = [](const char* place) {
            std::printf("memory %s: %ld MB, of that %zu of pictures, %ld of program files\n", place, statusOf("VmRSS:"),
                        TextureCache::getInstance().bytes() >> 20, statusOf("RssFile:"));
        };
        play("until UIComponent 200\nwait 5\n");
        closeAllWindows();
        play("wait 15\nwait 1\n");
        tell("in the city (aim: 300)");
        closeAllWindows();
        play("wait 1\ntap m_homeBG\nuntil WorldMapView 60\nwait 20\nwait 1\n");
        tell("in the world");
        play("tap m_homeBG\nwait 5\n");
        for (const WindowRow* row : features::windows()) {
            if (*row->fixture || !row->open()) continue;
            play("wait 0.5\n");
            closeAllWindows();
            play("wait 0.2\n");
        }
        tell("after the windows");
        std::printf("memory at most: %ld MB (aim: 450)\n", statusOf("VmHWM:"));
        std::fflush(stdout);
        _exit(0);
    }
    wait(nullptr);
    kill(server, SIGTERM);
    wait(nullptr);
}

void measureDay() {
    const auto pass = [](int hours) {
        Director* director = Director::getInstance();
        const double usual = director->getAnimationInterval();
        director->setAnimationInterval(1);
        for (int second = 0; second < hours * 3600; ++second) host->step(false);
        director->setAnimationInterval(usual);
        goHome();
    };
    pass(2);  // until each field has its sign that it can be harvested: these have timers
    const Census before;
    pass(24);
    compare("a day", before);
}
}

int main() {
    mallopt(M_MMAP_THRESHOLD, 1 << 20);  // as the program does: else memory that pictures have left counts as theirs
    std::cout << std::unitbuf;
    setLogLevel(LogLevel::error);
    Options options{
        .data = SOURCE_DIR "/build/data", .home = fmt::format("/tmp/wholegame-{}", getpid()), .headless = true, .pictures = false};
    options.sampleLevel = 25;
    if (fork() == 0) {
        host = new Host(options, *makeApplication());
        play("until UIComponent\nwait 3\nserver mail 2 1000\nwait 1\n");
        delete host;
        _exit(0);
    }
    wait(nullptr);
    const auto wanted = [](const char* part) { return std::string_view(std::getenv(part) ? std::getenv(part) : "") != "no"; };
    if (wanted("MEMORY")) measureMemory(options);
    liveObjects::startCounting();
    measureStart(options);
    measureFrames();
    if (wanted("WINDOWS")) measureWindows();
    if (wanted("DAY")) measureDay();
    FileUtils::remove(options.home);
    std::fflush(stdout);
    _exit(0);
}
