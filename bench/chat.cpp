// A new line may cost no more in a long chat than in a short one, and twenty at once no more than one. A thread of the Java part waits for
// the game's steady state no longer than a frame takes.
#include "controller/chat/ChatController.h"
#include "engine/host/threads.h"
#include "measure.h"
#include "tests/mail/mailPlay.h"
#include "tests/test.h"
#include <atomic>
#include <thread>

// Measures what incoming chat lines cost while the chat window is open, and how long another
// thread waits for the frame lock. hearLines feeds messages into the chat as a server would, and
// millisecondsFor times that together with the frames that follow. The last test needs no new
// lines: it runs frames back to back while a second thread keeps taking the lock.
static void hearLines(int count) {
    static int number = 0;
    for (int i = 0; i < count; ++i)
        chats().receiveChat(*wireData(fmt::format(R"({{"type": 0, "senderUid": "7", "senderName": "Ann", "seqId": {0}, "time": {0}000,
            "msg": "Line {0}, which is long enough to be wrapped in its bubble, as most of them are."}})",
                                                  ++number)));
}

static double millisecondsFor(Game& game, int lines) {
    return timeRounds(15,
                      [&] {
                          hearLines(lines);
                          game.wait(0.05);
                      })
               .median *
           1000;
}

TEST_CASE("a new line in the open window") {
    for (const int held : {50, 500}) {
        Game game;
        game.play("tap m_chatBG; wait 1");
        hearLines(held - int(chats().country.lines.size()));
        game.wait(1);
        // Evaluated from left to right, so the quiet frames are timed before any line is added.
        const double quiet = millisecondsFor(game, 0), one = millisecondsFor(game, 1), twenty = millisecondsFor(game, 20);
        std::printf("%3d lines: three quiet frames %.2f ms; with a new line %.2f ms, with twenty %.2f ms\n", held, quiet, one, twenty);
    }
}

TEST_CASE("a call of the phone's module, while frames follow each other without a pause") {
    Game game({.level = 12, .neighbours = true});
    game.play("tap m_chatBG; wait 2");
    std::atomic<bool> ends = false;
    std::vector<double> waits, frames;
    std::thread module([&] {
        while (!ends) {
            // The guard is dropped at once, so this times the wait for the lock and not work under
            // it.
            waits.push_back(millisecondsOf([] { const std::lock_guard steady(FrameLock::getInstance()); }));
            std::this_thread::sleep_for(std::chrono::milliseconds(3));
        }
    });
    for (int i = 0; i < 400; ++i) frames.push_back(millisecondsOf([&] { game.wait(0.017); }));
    ends = true;
    // The vectors are read only after this, since the thread appends to waits without a lock.
    module.join();
    for (auto* times : {&waits, &frames}) std::ranges::sort(*times);
    std::printf("the lock: %zu waits, half below %.2f ms, the longest %.2f ms; frames: half below %.2f ms, the longest %.2f ms\n",
                waits.size(),
                waits[waits.size() / 2],
                waits.back(),
                frames[frames.size() / 2],
                frames.back());
}
