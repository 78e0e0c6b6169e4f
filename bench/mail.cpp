// The list of mails may take two frames to open, and a full mailbox must not slow down requests that touch no mail.
#include "tests/test.h"
#include "engine/base/clock.h"
#include "tests/mail/mailPlay.h"
#include "view/mail/mail.h"

static double medianMilliseconds(int rounds, const std::function<void()>& work, const std::function<void()>& after = [] {}) {
    std::vector<double> times;
    for (int round = 0; round < rounds; ++round) {
        const double start = gameClock::processorTime();
        work();
        times.push_back((gameClock::processorTime() - start) * 1000);
        after();
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

TEST_CASE("the list of mails") {
    for (const int count : {50, 500}) {
        Game game;
        for (int i = 1; i < count; ++i)
            mails()
                .addMailToList(*wireData(fmt::format(R"({{"uid": "m{0}", "type": 2, "title": "Mail {0}", "createTime": {0}000}})", i)),
                               false)
                ->isReadContent = true;
        const double opening = medianMilliseconds(11, [&] { openMailbox(), game.wait(0.025); }, [&] { game.play("close; wait 1"); });
        game.play("tap m_mailBG; wait 1");
        const double scrolling = medianMilliseconds(3, [&] { game.play("drag 320,150 320,950 1"); });
        std::printf("%3d mails: opens in %.1f ms; a second of scrolling takes %.1f ms\n", count, opening, scrolling);
    }
}

TEST_CASE("a request beside a full mailbox") {
    Game game;
    for (const char* fill : {"wait 1", "server mail 2 200; server mail 15 200"}) {
        game.play(fill);
        const auto ask = [&] {
            for (int i = 0; i < 100; ++i) game.as(game.player(), "time.heartbeat.check");
        };
        std::printf("%3zu mails: %.4f ms\n", server::mailsOf(game.player().uid).size(), medianMilliseconds(11, ask) / 100);
    }
}
