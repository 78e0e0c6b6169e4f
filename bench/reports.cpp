// A long list of reports may cost no more to scroll than a short one, and a large rally's report opens within four frames.
#include "server/reports/reports.h"
#include "measure.h"
#include "tests/mail/mailPlay.h"
#include "tests/test.h"
#include "view/kit/kit.h"
#include "view/reports/reportWindows.h"

// Measures mail windows with heavy contents and prints milliseconds, each from a single timed call
// rather than a median. The first test pads a harvest mail on the client to compare a short list
// with a long one. The second has the server fight and report a battle, then opens that report
// from the client's mailbox. In both, the mail must have reached the client before heldOf looks it
// up.
TEST_CASE("a list of harvests") {
    for (const int count : {20, 1000}) {
        Game game({.level = 12});
        game.play("server lord Anna 12; server report harvest 20 Anna; wait 1");
        auto* group = dynamic_cast<MailResourceCellInfo*>(heldOf(mailType::gathering).at(0));
        // A handle of its own, so it stays valid while push_back moves the vector's storage. The
        // padding is this one record over and over, so the rows differ in number and not in
        // content.
        const CCSafeObject<MailResourceInfo> first = group->reports[0];
        while (int(group->reports.size()) < count) group->reports.push_back(first);
        const double opening = millisecondsOf([&] { openMail(game, group->uid); });
        const double scrolling = millisecondsOf([&] { game.play("drag 320,300 320,900 1"); });
        std::printf("%4d reports: opens in %.1f ms; a second of scrolling takes %.1f ms\n", count, opening, scrolling);
    }
}

TEST_CASE("a rally of 20 lords against 20") {
    Game game({.level = 12});
    game.play("server lord Anna 12; wait 1");
    onServer(game, [&](server::Player& player) {
        const server::Id anna = server::uidOfName("Anna");
        server::Troops troops;
        for (const char* unit :
             {"107000", "107001", "107002", "107100", "107101", "107102", "107200", "107201", "107202", "107300", "107301", "107302"})
            troops[unit] = 500;
        // The same two lords fill all places. A place has 12 units of 500, so 6,000 troops, and a
        // side has 120,000.
        server::Battle battle{.isDemo = true};
        for (int i = 0; i < 20; ++i) {
            battle.attackers.push_back({player.uid, troops});
            battle.defenders.push_back({anna, troops});
        }
        server::reportBattle(server::battle(battle), {.place = server::cityOf(player)});
    });
    MailInfo& mail = *heldOf(mailType::battle).at(0);
    // One second is 40 frames, hence the division. Taken before the report opens, as the figure to
    // compare it with.
    const double frame = millisecondsOf([&] { game.wait(0.025 * 40); }) / 40;
    PopupBaseView* window = nullptr;
    const double opening = millisecondsOf([&] {
        openPanel(window = makeNewBattleReport(mail));
        // One frame belongs to the opening, so work that the window leaves to its first frame is
        // counted.
        game.wait(0.025);
    });
    // Scrolls the report and lets it settle, so that the next timing holds only the tap.
    game.play("wait 1; drag 320,300 320,900 0.5; wait 1");
    const double details = millisecondsOf([&] { game.play("tap m_detailPage"); });
    std::printf("opens in %.1f ms, its details in %.1f ms; a frame of the city takes %.1f ms, and may take 25\n", opening, details, frame);
}
