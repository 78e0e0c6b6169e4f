// The list of mails may take two frames to open, and a full mailbox must not slow down requests that touch no mail.
#include "view/mail/mail.h"
#include "measure.h"
#include "tests/mail/mailPlay.h"
#include "tests/test.h"

// Prints what a full mailbox costs: first opening and scrolling a list of mails put straight into
// the client's store, then heartbeat requests before and after mails are added through the server.
// The figures are medians of several rounds, so a single slow round does not shift them.
TEST_CASE("the list of mails") {
    for (const int count : {50, 500}) {
        Game game;
        // For i = 7 this gives uid m7, title "Mail 7" and createTime 7000, so uids and times are
        // all different.
        for (int i = 1; i < count; ++i)
            mails()
                .addMailToList(*wireData(fmt::format(R"({{"uid": "m{0}", "type": 2, "title": "Mail {0}", "createTime": {0}000}})", i)),
                               false)
                ->isReadContent = true;
        // Times the opening and one frame; the closing and its second of waiting fall between the
        // rounds.
        const double opening = timeRounds(
                                   11,
                                   [&] {
                                       openMailbox();
                                       game.wait(kFrame);
                                   },
                                   [&] { game.play("close; wait 1"); })
                                   .median *
                               1000;
        game.play("tap m_mailBG; wait 1");
        const double scrolling = timeRounds(3, [&] { game.play("drag 320,150 320,950 1"); }).median * 1000;
        std::printf("%3d mails: opens in %.1f ms; a second of scrolling takes %.1f ms\n", count, opening, scrolling);
    }
}

TEST_CASE("a request beside a full mailbox") {
    // Outlives the loop, so the second row is measured on top of what the first left.
    Game game;
    for (const char* fill : {"wait 1", "server mail 2 200; server mail 15 200"}) {
        game.play(fill);
        const auto ask = [&] {
            for (int i = 0; i < 100; ++i) game.as(game.player(), "time.heartbeat.check");
        };
        // A round makes 100 requests, so its milliseconds are divided by 100.
        std::printf("%3zu mails: %.4f ms\n", server::mailsOf(game.player().uid).size(), timeRounds(11, ask).median * 1000 / 100);
    }
}
