// The native client in real time, on the thread that it has on a phone. The other suites step the clock and have no such thread.
#include "controller/net/SimpleNetController.h"
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "server/net/GameServer.h"
#include "tests/test.h"

TEST_CASE("connection: requests and replies by its own thread, and a new attempt replaces the old one") {
    // The waits below are measured in real time, which a stepped clock wouldn't move on.
    REQUIRE_FALSE(gameClock::usesSteps());
    const std::string folder = BUILD_DIR "/connection-test";
    // Players left by an earlier run would change what the server answers.
    FileUtils::remove(folder);
    server::GameServer::Options options;
    options.players = folder;
    // Port 0 lets the system choose a free one; `port()` tells which.
    options.ports = {0};
    const auto server = server::GameServer::start(options);
    REQUIRE(server);
    for (auto transport : {SimpleNetController::Transport::kcp, SimpleNetController::Transport::tcp}) {
        INFO(int(transport));
        int connected = 0, lost = 0;
        std::map<std::string, int> replies;
        SimpleNetController client(transport,
                                   {[&](Dictionary* reply) { ++replies[reply->getString("cmd")]; }, [&] { ++connected; }, [&] { ++lost; }});
        // This thread plays both the server and the client's main thread: it steps the one and
        // empties the queue through which the other's replies come. It gives up after 10 s.
        const auto until = [&](const std::function<bool()>& done) {
            for (const double start = gameClock::processorTime(); !done() && gameClock::processorTime() - start < 10;) {
                server->wait(1);
                server->step(gameClock::wall());
                drainMainQueue();
                AutoreleasePool::current().drain();
            }
            CHECK(done());
        };
        // Odd attempts are replaced at once, so only 2 and 4 log in. Hence `init` has come attempt
        // / 2 times, 1 and then 2, and `act.ls` 100 and then 200 times.
        for (int attempt = 1; attempt <= 5; ++attempt) {
            client.connect("127.0.0.1", server->port());
            if (attempt % 2) continue;  // replaced before it can answer
            connected = 0;
            until([&] { return connected > 0; });
            CHECK(connected == 1);
            client.login("", "", "MUV1", Dictionary::create());
            until([&] { return replies["init"] == attempt / 2; });
            for (int i = 0; i < 100; ++i) client.send("act.ls", nullptr);
            until([&] { return replies["act.ls"] == 100 * attempt / 2; });
            client.send("stat.tt", nullptr);  // on its way when the next attempt begins
        }
        client.disconnect();
        server->step(gameClock::wall());
        drainMainQueue();
        // Neither a replaced attempt nor the client's own goodbye counts as a loss.
        CHECK(lost == 0);
        CHECK_FALSE(client.isConnected());
    }
}
