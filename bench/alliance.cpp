// A rank's group among 100 members opens and closes; a lobby of 20 and of 200 alliances scrolls; an ally is helped in a list of 200.
#include "server/alliance/alliance.h"
#include "engine/ui/table_view.h"
#include "measure.h"
#include "server/wire.h"
#include "tests/game.h"
#include "tests/test.h"

TEST_CASE("alliance") {
    using server::wireOf;
    Game game({.level = 6, .prepare = foundWolves});
    Array* members = Array::create();
    for (int i = 0; i < 100; ++i)
        members->addObject(wireOf({{"uid", i}, {"name", fmt::format("Lord{}", i)}, {"rank", i ? 4 : 5}, {"power", i}}));
    game.answer("al.rank", wireOf("list", members));
    game.play("tap m_allianceKuang; wait 1; tap m_memberSpr; wait 1");
    const double toggling = framesOf(40, [&] { game.play("tap group:4"); }), nothing = framesOf(40, [&] { game.play("tap 4,500"); });
    fmt::print("a group opens or closes: {:.2f} frames (aim: 1)\n", toggling - nothing);

    Array* helps = Array::create();
    for (int i = 0; i < 200; ++i)
        helps->addObject(
            wireOf({{"helpId", std::to_string(i)}, {"senderId", "7"}, {"name", "Ann"}, {"qType", 3}, {"maxcount", 1000000}, {"stats", 1}}));
    game.answer("al.showhelp", wireOf("helps", helps));
    game.play("close; open AllianceHelpView; wait 1");
    const auto news = [&](int i) {
        game.push("push.al.help.update", wireOf({{"helpId", std::to_string(i % 5)}, {"nowCount", i}, {"maxCount", 1000000}}));
    };
    const double pushing = framesOf(200,
                                    [&](int i) {
                                        news(i);
                                        game.wait(0.025);
                                    }),
                 idling = framesOf(200, [&] { game.wait(0.025); });
    fmt::print("a help among 200 requests: {:.3f} frames (aim: 0.25)\n", pushing - idling);

    for (const int count : {20, 200}) {
        Array* list = Array::create();
        for (int i = 0; i < count; ++i) list->addObject(wireOf({{"uid", i}, {"alliancename", "Band"}, {"icon", allianceFlags[i % 15]}}));
        game.answer("al.search", wireOf({{"total", count}, {"list", list}}));
        game.play("close; open JoinAllianceView; wait 1");
        auto& table = dynamic_cast<TableView&>(*game.find("m_allianceList")->getChildren().at(0));
        const float top = table.minContainerOffset().y;
        REQUIRE(top < -1200);
        const auto scroll = [&](int i) {
            table.setContentOffset({0, top + 30.f * std::abs(i % 80 - 40)});
            game.wait(0.025);
        };
        const double step = framesOf(400, scroll);
        fmt::print("a frame that scrolls 30 points among {} alliances, unpainted: {:.3f} frames (aim: 0.5)\n", count, step);
    }
}
