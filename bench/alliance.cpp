// A rank's group among 100 members opens and closes; a lobby of 20 and of 200 alliances scrolls.
#include "tests/test.h"
#include "engine/ui/table_view.h"
#include "server/alliance/alliance.h"
#include "server/wire.h"
#include "tests/game.h"
#include <ctime>

template <class Work> static double framesOf(int times, Work work) {
    const std::clock_t start = std::clock();
    for (int i = 0; i < times; ++i) work(i);
    return double(std::clock() - start) / CLOCKS_PER_SEC / times / 0.025;
}

TEST_CASE("alliance") {
    using server::wireOf;
    Game game({.level = 6, .prepare = [](server::Player& player) { server::foundAlliance(player, "Iron Wolves", "IRW"); }});
    Array* members = Array::create();
    for (int i = 0; i < 100; ++i) members->addObject(wireOf("uid", i, "name", fmt::format("Lord{}", i), "rank", i ? 4 : 5, "power", i));
    game.answer("al.rank", wireOf("list", members));
    game.play("tap m_allianceKuang; wait 1; tap m_memberSpr; wait 1");
    const double toggling = framesOf(40, [&](int) { game.play("tap group:4"); }),
                 nothing = framesOf(40, [&](int) { game.play("tap 4,500"); });
    fmt::print("a group opens or closes: {:.2f} frames (aim: 1)\n", toggling - nothing);

    for (const int count : {20, 200}) {
        Array* list = Array::create();
        for (int i = 0; i < count; ++i) list->addObject(wireOf("uid", i, "alliancename", "Band", "icon", allianceFlags[i % 15]));
        game.answer("al.search", wireOf("total", count, "list", list));
        game.play("close; open JoinAllianceView; wait 1");
        auto& table = dynamic_cast<TableView&>(*game.find("m_allianceList")->getChildren().at(0));
        const float top = table.minContainerOffset().y;
        REQUIRE(top < -1200);
        const auto scroll = [&](int i) { table.setContentOffset({0, top + 30.f * std::abs(i % 80 - 40)}), game.wait(0.025); };
        const double step = framesOf(400, scroll);
        fmt::print("a frame that scrolls 30 points among {} alliances, unpainted: {:.3f} frames (aim: 0.5)\n", count, step);
    }
}
