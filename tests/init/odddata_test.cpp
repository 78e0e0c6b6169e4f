// Other servers may send anything. The game goes on, whatever stands in place of a section of the init data.
#include "Ext/net/binaryObject.h"
#include "controller/core/SceneController.h"
#include "controller/init/InitParse.h"
#include "records/GlobalData.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/test.h"
#include <fmt/ranges.h>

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
