// A fight of twenty lords against twenty may take half a frame, however many soldiers they have; a tick of the intro with 300 units a
// fifth.
#include "engine/host/files.h"
#include "measure.h"
#include "scene/battle/ScriptedBattles.h"
#include "scene/cropscene/CityGuide.h"
#include "server/battle/fight.h"
#include "tests/game.h"
#include "tests/test.h"

static void measure(const std::string& what, const std::function<void()>& work) {
    const Rounds times = timeRounds(40, work);
    std::printf("%-28s %5.1f%% of a frame, a slow one %5.1f%%\n", what.c_str(), times.median / kFrame * 100, times.slow / kFrame * 100);
}

TEST_CASE("fights and ticks") {
    Game game({.level = 3});
    for (int perRow : {1, 1250}) {
        server::Party party{.hero = {240020, 30}};
        for (int row = 0; row < 12; ++row) party.troops[std::to_string(107000 + row % 4 * 100 + row / 4)] = perRow;
        const server::Side side{std::vector(20, party)};
        measure(fmt::format("a fight of {} soldiers", 480 * perRow), [&] { server::fight(side, side, {}, 1); });
    }

    // They never begin, so each shows its frame anew at every tick: the most that a unit can cost.
    std::string people;
    for (int i = 0; i < 300; ++i)
        people += fmt::format(R"(<I id="{}" born="0.1" type="1" resource="a010_0" position="{},900"/>)", 10000 + i, 2000 + i);
    const std::string path = FileUtils::getInstance().getWritablePath() + "guide_battle.xml";
    FileUtils::getInstance().write(
        path, R"(<D><Group id="people">)" + people + R"(</Group><Group id="Operation"><I id="20000" born="99" type="3"/></Group></D>)");
    CityGuide& guide = DozizedoScene::shown()->part<CityGuide>();
    guide.onPlayBattle();
    FileUtils::remove(path);
    measure("a tick with 300 units", [&] { guide.getFirstBattle()->onEnterFrame(); });
}
