// The server's turns with a store on disk: among 200 lords and 1,000 waiting events, and among ten times as many.
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "engine/pch.h"
#include "measure.h"
#include "server/deeds.h"
#include "server/net/GameServer.h"
#include "server/stock.h"
#include "server/wire.h"
#include <ctime>

using namespace server;

// Empties the pool after each round, within the measured time, so the dictionaries of a thousand
// requests don't pile up and each turn pays for its own.
static double millisecondsEach(int rounds, const std::function<void(int)>& work) {
    return millisecondsOf(rounds, [&](int round) {
        work(round);
        AutoreleasePool::current().drain();
    });
}

// Per cent of a core, while it mostly waits.
static double processorShare(const std::function<void()>& work) {
    // std::clock counts the processor time of the whole process, and sleeping adds nothing to it.
    // 0.03 s used while 3 s go by makes 1 per cent.
    const auto used = [] { return double(std::clock()) / CLOCKS_PER_SEC; };
    const double before = used(), start = gameClock::processorTime();
    for (int i = 0; i < 300; ++i) work();
    return 100 * (used() - before) / (gameClock::processorTime() - start);
}

// Takes one from the caller and gives it to another lord, and only then looks whether to refuse. A
// refused turn has therefore made the same two changes as one that goes through.
static Dictionary* handOver(Call& call) {
    addAmount(call.player, 0, -1);
    addAmount(lord(call.params.getString("to")), 0, 1);
    return call.params.getBool("refuse") ? refusal("E100085") : Dictionary::create();
}

// Changes no amounts itself; it only reports a deed, so its time is that of whatever follows from
// one.
static Dictionary* train(Call& call) {
    happened(call.player, {.kind = Deed::trained, .id = 107000});
    return Dictionary::create();
}

int main() {
    const std::string home = SOURCE_DIR "/build/bench-turns";
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", "/tmp/");
    // Files of an earlier run would make the first start an opening of an old home, not the making
    // of a new one.
    FileUtils::remove(home);
    rules().add(HandlerRow{"hand", handOver});
    rules().add(HandlerRow{"train", train});
    // Does nothing when it is due; it exists to fill the queue.
    rules().add(EventRow{"far", [](const Dictionary&, double) {}});
    // The result is dropped. Whatever this first lookup has to load is loaded before the timing
    // starts.
    configRecord("400000");
    const double now = gameClock::wall();
    std::unique_ptr<GameServer> game;
    // The new server starts before the assignment lets go of the old one, so game must be null
    // before the home is opened again. Port 0 lets the system choose a free one.
    const auto open = [&](int) { game = GameServer::start({.ports = {0}, .players = home, .neighbours = true}); };
    std::printf("a new home with its neighbours: %.0f ms\n", millisecondsEach(1, open));
    Realm& realm = game->realm();
    Player& player = *realm.find("900001");

    for (const size_t lords : {200, 2000}) {
        // Tops up to the wanted number, counting those who are there already. The sizes become
        // ints first, since an unsigned difference below zero would wrap to a huge count.
        if (const int missing = int(lords) - int(lookAtAll().size()); missing > 0)
            std::printf("a newcomer on the way there: %.1f ms\n", millisecondsEach(missing, [&](int) { realm.create("", now, 0); }));
        realm.turn(now, [&] {
            // Five events for each lord, all due later than now. Every turn in this loop is made
            // at now, so they stay waiting, and the second pass adds its 10,000 to the first
            // 1,000.
            for (size_t i = 0; i < lords * 5; ++i) at(now + 1000 + double(i), "far");
            return true;
        });
        const auto turn = [&](const char* request, bool refuse) {
            return millisecondsEach(1000, [&](int round) {
                Dictionary* params = Dictionary::create();
                // From 900002 to 900200, so the player, 900001, never hands anything to himself.
                params->set("to", std::to_string(900002 + round % 199));
                params->set("refuse", refuse);
                realm.request(player, request, *params, now);
            });
        };
        // The measurements run as arguments of the call, in an order that C++ leaves open, so none
        // may count on another having run before it.
        std::printf(
            "%4zu lords: a turn that changes two %.3f ms, is refused %.3f ms, changes nothing %.3f ms, is a deed %.3f ms; idle %.2f%% of a core\n",
            lords,
            turn("hand", false),
            turn("hand", true),
            turn("time.heartbeat.check", false),
            turn("train", false),
            processorShare([&] {
                game->wait(10);
                game->step(now);
            }));
        // Held here because the pool is drained after every round; all 200 rounds use the same
        // dictionary.
        const CCSafeObject<Dictionary> area = wireOf({{"x", 800}, {"y", 640}});  // where no newcomers settle
        std::printf("            world.get %.3f ms\n", millisecondsEach(200, [&](int) { realm.request(player, "world.get", *area, now); }));
        std::printf("            a ranking %.3f ms\n",
                    millisecondsEach(50, [&](int) { realm.request(player, "server.rank", *Dictionary::create(), now); }));
    }
    // The server must be gone before its files are removed and a new one starts in the same place.
    game = nullptr;

    // Neighbours fight, contests end and begin, and nobody is there. Beside it: a new home.
    FileUtils::remove(home);
    const double fresh = millisecondsEach(1, open);
    game->realm().order(*game->realm().create("", now, 25), {"calendar", "on"}, now);
    // One single advance over 30 days, 2,592,000 seconds, and not a step for each frame.
    const double month = millisecondsEach(1, [&](int) { game->realm().advance(now + 30 * 86400); });
    std::printf("a month away: %.0f ms, %.1f times as long as a new home takes\n", month, month / fresh);
    game = nullptr;
    FileUtils::remove(home);
}
