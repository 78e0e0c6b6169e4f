// Each lesson, played in a city that has what it is about.
#include "newcomer.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/research/ScienceController.h"
#include "server/city/city.h"
#include "server/marches/land.h"
#include "server/marches/march.h"
#include "server/queue/queues.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/troops/units.h"

using namespace server;

namespace {
long long soldiers(Game& game) { return sizeOf(countsIn(game.player(), kAtHome)); }
long long building(Game& game) {  // work on it, or its end
    return (queueAtWork(game.player(), kBuilding) ? 1 : 0) + highestLevel(game.player(), kHeadquarters);
}
long long marches(Game& game) { return (long long)marchesOf(game.player().uid).size(); }
template <int item> long long items(Game& game) { return itemCount(game.player(), item); }
long long beatenHordes(Game& game) { return game.player().section("lord").getInt("pveLevel"); }
long long science(Game&) { return ScienceController::getInstance()->getScienceLevel(700200); }
template <const char* name> long long isOpen(Game& game) { return game.find(name) ? 1 : 0; }

void closeWindows() { PopupViewController::getInstance()->removeAllPopupView(); }
void follow(Game& game) {
    for (int steps = 0; steps < 14 && !step().empty(); ++steps) game.play("guide follow; wait .5");
    game.wait(2);
}

void setLevel(Player& lord, int level) {
    placeBuilding(lord, kHeadquarters, 0, level, 0);
    lord.section("lord").set("pveLevel", 0);
}
constexpr char kForge[] = "EquipmentManufactureView", kHero[] = "HeroAdvanceView", kBattle[] = "towerBase";
}

TEST_CASE("a lesson ends with what it teaches") {
    struct Lesson {
        const char* first;
        int level;  // of a grown city; below 0: of a newcomer's headquarters
        long long (*measure)(Game& game);
        const char* before = "";
    };
    constexpr Lesson lessons[] = {
        {"71000000", -1, building},
        {"71000200", -3, beatenHordes},
        {"4073300", 4, soldiers},
        {"6077010", 4, science},
        {"71000400", 4, marches},
        {"71000500", 4, items<200301>, "server item 200590 1; login"},
        {"71000550", 4, [](Game& game) { return -items<200200>(game); },
         "server item 200200 9; login; guide 71000010; wait 1; guide follow; wait 1; guide follow; wait 1; guide follow; wait 1"},
        {"4081600", 5, [](Game& game) { return (long long)game.sent("army.add").size(); }},
        {"71000700", 6, isOpen<kBattle>, "server zone 10001; login"},
        {"1429300", 12, isOpen<kForge>,
         "server item 220010 9; server item 220020 9; server item 220030 9; server item 220040 9; server item 200050 9999; login"},
        {"71001000", 12, isOpen<kHero>},
        {"71001100", 12, [](Game& game) { return (long long)game.sent("plantscience.study").size(); }},
        {"71000750", 12, isOpen<kBattle>},
    };
    std::unique_ptr<Game> game;
    int level = 0;
    for (const Lesson& lesson : lessons) {
        CAPTURE(std::string(lesson.first));
        if (std::exchange(level, lesson.level) != lesson.level) {
            game.reset();
            game = lesson.level > 0 ? std::make_unique<Game>(Game::Start{.level = lesson.level})
                                    : std::make_unique<Game>(Game::Start{.prepare = [&](Player& lord) { setLevel(lord, -lesson.level); }});
            game->logInAgain();
        }
        closeWindows();
        game->play(std::string("wait .5; ") + lesson.before);
        const long long before = lesson.measure(*game);
        game->play(std::string("wait .5; guide ") + lesson.first);
        follow(*game);
        CHECK(step() == "");
        CHECK(lesson.measure(*game) > before);
    }
}

TEST_CASE("the lesson's horde pays once, whatever army is named") {
    Game game;
    const long long before = soldiers(game);
    CHECK(game.as(game.player(), "tutorial.battle", R"({"index": 7, "army": 99999})").has("firstKillReward"));
    CHECK(!game.as(game.player(), "tutorial.battle").has("firstKillReward"));
    CHECK(beatenHordes(game) == 1);
    CHECK(soldiers(game) == before);
}
