// Other servers may send anything. The game goes on, whatever stands in the init data, in replies and in pushes.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/net/binaryObject.h"
#include "controller/Features.h"
#include "controller/core/SceneController.h"
#include "controller/init/InitParse.h"
#include "desktop/server_hook.h"
#include "records/GlobalData.h"
#include "server/net/GameServer.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/test.h"
#include "tests/windowPlay.h"
#include <fmt/ranges.h>
#include <random>
#include <sys/time.h>

namespace {
const std::pair<const char*, Ref* (*)()> odds[] = {
    {"nothing", [] { return static_cast<Ref*>(nullptr); }},
    {"a word", [] { return static_cast<Ref*>(String::create("Tuesday")); }},
    {"a huge number", [] { return static_cast<Ref*>(String::create("9223372036854775807")); }},
    {"-1", [] { return static_cast<Ref*>(Integer::create(-1)); }},
    {"a list of words", [] { return static_cast<Ref*>(Array::create({String::create("a"), String::create("b")})); }},
    {"a list of empty rows", [] { return static_cast<Ref*>(Array::create({Dictionary::create(), Dictionary::create()})); }},
    {"an empty dictionary", [] { return static_cast<Ref*>(Dictionary::create()); }},
};

// A copy in which about every third value is odd, at any depth; `told` gets their places.
Ref* spoilt(Ref* value, Ref* (*odd)(), std::mt19937& dice, std::string& told, const std::string& path = "") {
    if (!path.empty() && dice() % 3 == 0) {
        told += " " + path;
        return odd();
    }
    if (auto* list = dynamic_cast<Array*>(value)) {
        Array* copy = Array::create();
        for (size_t i = 0; i < list->count(); ++i)
            if (Ref* entry = spoilt(list->objectAtIndex(i), odd, dice, told, fmt::format("{}/{}", path, i))) copy->addObject(entry);
        return copy;
    }
    if (auto* dictionary = dynamic_cast<Dictionary*>(value)) {
        Dictionary* copy = Dictionary::create();
        for (auto& [key, entry] : *dictionary)
            copy->setObject(spoilt(entry, odd, dice, told, fmt::format("{}/{}", path, key.view())), key.view());
        return copy;
    }
    return value;
}

// Ends a hang, in seconds of the processor: a busy machine makes no difference.
void limitTime(int seconds) {
    const itimerval limit{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
}
}

TEST_CASE("whatever stands in place of a section, the game goes on") {
    constexpr size_t kTogether = 10;
    Game game({.level = 12});
    Logged log;  // each oddity may be told of
    // As it comes off the line.
    const CCSafeObject<Dictionary> sound = readObject(writeObject(*server::initData(game.player(), game.now())));
    std::vector<std::string> names;
    for (auto& [key, section] : *sound) names.emplace_back(key.view());
    std::ranges::sort(names);
    for (auto& [what, make] : odds)
        for (size_t first = 0; first < names.size(); first += kTogether) {
            const std::vector<std::string> changed(names.begin() + first, names.begin() + std::min(names.size(), first + kTogether));
            fmt::print(stderr, "{} for {}\n", what, fmt::join(changed, ", "));  // the last one tells what has ended it
            Dictionary* odd = Dictionary::create();
            for (auto& [key, section] : *sound) odd->setObject(section, key.view());
            for (const std::string& name : changed) odd->setObject(make(), name);
            InitParse::start(odd);
            game.wait(0.2);
        }
    game.logInAgain();
    game.wait(1);
    CHECK(sceneSwitch().currentSceneId == kCityScene);
}

// Replies and pushes, as windows open. The dice fall the same each time, so `./check init/odddata` plays it again; the log's last lines
// tell which window it was, and what it was sent. Events are left out: each takes a login.
TEST_CASE("whatever a window is answered, the game goes on") {
    constexpr double frame = 0.1;
    constexpr int kMostSeconds = 10;
    registerFeatures();
    Game game({.level = 12, .neighbours = true});
    Logged log;
    std::mt19937 dice;
    Ref* (*odd)() = nullptr;
    bool asked = false;
    const auto spoil = [&](const std::string& name, CCSafeObject<Dictionary>& params) {
        if (!params || !odd) return;
        std::string places;
        params = static_cast<Dictionary*>(spoilt(params, odd, dice, places));
        fmt::print(stderr, "    {}:{}\n", name, places);
        asked = true;
    };
    runningServer()->intercept = [&](const std::string& name, Dictionary& params) {
        server::Answer answer = runningServer()->realm().request(game.player(), name, params, game.now());
        if (name == "time.heartbeat.check") return answer;
        spoil(name, answer.reply);
        for (server::Message& push : answer.pushes) spoil(push.name, push.params);
        return answer;
    };
    std::string fixture;
    std::vector<const WindowRow*> rows = features::windows();
    std::ranges::stable_sort(rows, {}, [](const WindowRow* row) { return std::string_view(row->fixture); });
    for (const WindowRow* row : rows) {
        if (endsGame(*row) || std::string_view(row->fixture).find("event") != std::string_view::npos) continue;
        limitTime(kMostSeconds);
        if (*row->fixture && fixture != row->fixture) game.attempt(fixture = row->fixture);
        freezeCity();
        for (auto& [what, make] : std::span(odds).first(3)) {
            fmt::print(stderr, "{}, answered {}\n", row->name, what);  // the last one tells what has ended it
            limitTime(kMostSeconds);
            odd = make;
            asked = false;
            row->open();
            game.skip(0.2, frame);
            if (asked) game.skip(0.2, frame);
            odd = nullptr;
            closeAllWindows();
            game.skip(0.1, frame);
            if (!asked) break;
        }
    }
    limitTime(0);
    game.logInAgain();
    game.wait(1);
    CHECK(sceneSwitch().currentSceneId == kCityScene);
}
