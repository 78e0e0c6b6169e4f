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
#include <sys/time.h>

namespace {
constexpr const char* kHuge = "9223372036854775807";

struct Oddity {
    const char* what;
    const char* ahead = nullptr;   // of each list's rows
    int missing = -1;              // every second value of a dictionary: 0 the first, third..., 1 the others
    const char* number = nullptr;  // in place of each
};
constexpr Oddity oddities[] = {
    {"lists that begin with a word", "Tuesday"},
    {"without each second value", nullptr, 0},
    {"without the others", nullptr, 1},
    {"huge numbers", nullptr, -1, kHuge},
};

// A copy, odd at any depth.
Ref* spoilt(Ref* value, const Oddity& odd) {
    if (auto* list = dynamic_cast<Array*>(value)) {
        Array* copy = Array::create();
        if (odd.ahead) copy->addObject(String::create(odd.ahead));
        for (auto& entry : *list) copy->addObject(spoilt(entry, odd));
        return copy;
    }
    if (auto* dictionary = dynamic_cast<Dictionary*>(value)) {
        Dictionary* copy = Dictionary::create();
        int place = 0;
        for (auto& [key, entry] : *dictionary)
            if (place++ % 2 != odd.missing) copy->setObject(spoilt(entry, odd), key.view());
        return copy;
    }
    const auto* plain = dynamic_cast<ValueObject*>(value);
    const bool isNumber = plain && plain->getText().find_first_not_of("0123456789") == std::string::npos;
    return odd.number && isNumber ? String::create(odd.number) : value;
}

// Ends a hang, in seconds of the processor: a busy machine makes no difference.
void limitTime(int seconds) {
    const itimerval limit{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
}
}

TEST_CASE("whatever stands in place of a section, the game goes on") {
    const std::pair<const char*, Ref* (*)()> odds[] = {
        {"nothing", [] { return static_cast<Ref*>(nullptr); }},
        {"a word", [] { return static_cast<Ref*>(String::create("Tuesday")); }},
        {"-1", [] { return static_cast<Ref*>(Integer::create(-1)); }},
        {"a huge number", [] { return static_cast<Ref*>(String::create("9223372036854775807")); }},
        {"a list of words", [] { return static_cast<Ref*>(Array::create({String::create("a"), String::create("b")})); }},
        {"a list of empty rows", [] { return static_cast<Ref*>(Array::create({Dictionary::create(), Dictionary::create()})); }},
        {"an empty dictionary", [] { return static_cast<Ref*>(Dictionary::create()); }},
    };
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

// Replies and pushes, as windows open. The log's last lines tell what has ended it; WINDOW=Name plays those whose names begin so. Events
// are left out: each takes a login.
TEST_CASE("whatever a window is answered, the game goes on") {
    constexpr double frame = 0.1;
    constexpr int kMostSeconds = 10;
    registerFeatures();
    Game game({.level = 12, .neighbours = true});
    Logged log;
    const Oddity* odd = nullptr;
    bool asked = false;
    const auto spoil = [&](const std::string& name, CCSafeObject<Dictionary>& params) {
        if (!params || !odd) return;
        params = static_cast<Dictionary*>(spoilt(params, *odd));
        fmt::print(stderr, "    {}\n", name);
        asked = true;
    };
    runningServer()->intercept = [&](const std::string& name, Dictionary& params) {
        server::Answer answer = runningServer()->realm().request(game.player(), name, params, game.now());
        if (name == "time.heartbeat.check") return answer;
        spoil(name, answer.reply);
        for (server::Message& push : answer.pushes) spoil(push.name, push.params);
        return answer;
    };
    const char* beginning = std::getenv("WINDOW");
    std::string fixture;
    std::vector<const WindowRow*> rows = features::windows();
    std::ranges::stable_sort(rows, {}, [](const WindowRow* row) { return std::string_view(row->fixture); });
    for (const WindowRow* row : rows) {
        if (!std::string_view(row->name).starts_with(beginning ? beginning : "")) continue;
        if (endsGame(*row) || std::string_view(row->fixture).find("event") != std::string_view::npos) continue;
        limitTime(kMostSeconds);
        if (*row->fixture && fixture != row->fixture) game.attempt(fixture = row->fixture);
        freezeCity();
        for (const Oddity& each : oddities) {
            fmt::print(stderr, "{}, answered {}\n", row->name, each.what);  // the last one tells what has ended it
            limitTime(kMostSeconds);
            odd = &each;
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
