// The game's client and its server, each on a thread of its own, over loopback in real time: a request and its reply, many of them, and an
// init message of 1 MB from the server's dictionary to the client's.
#include "commands/CommandBase.h"
#include "controller/net/SimpleNetController.h"
#include "engine/base/clock.h"
#include "engine/host/files.h"
#include "engine/host/process_memory.h"
#include "engine/host/threads.h"
#include "measure.h"
#include "server/net/GameServer.h"
#include "tests/wireData.h"
#include <atomic>
#include <cstdio>
#include <thread>
#include <unistd.h>

// Runs a server on a second thread and a client on the main one, then times single requests,
// pushes of a large message and batches of requests. The client's callbacks count answers and
// connections, and the main thread pumps its queue until a count reaches its goal. Two atomic
// flags carry orders to the server's thread, which does all stepping and pushing. Connecting,
// logging in and the first two answers have to come before the timing, or late answers would be
// counted as replies.
int main() {
    char folder[] = "/tmp/bench-network.XXXXXX";
    if (!mkdtemp(folder)) return 1;
    FileUtils::getInstance().setRoots(SOURCE_DIR "/build/data/", std::string(folder) + "/");
    server::GameServer::Options options;
    options.players = folder;
    // Port 0 lets the system choose a free one, which server->port() tells the client later.
    options.ports = {0};
    const auto server = server::GameServer::start(options);
    if (!server) return 1;
    std::atomic<bool> stop{false}, pushInit{false};
    std::thread serverThread([&] {
        CCSafeObject<Dictionary> big = new Dictionary;
        // The size is taken once per 20 sections, since each check writes out the whole
        // dictionary. Starting i at the next multiple of 20 keeps the section names distinct; a
        // repeated name would replace a section and add nothing.
        for (int i = 0; writeObject(*big).size() < 1'000'000; i += 20)
            for (int j = 0; j < 20; ++j) big->setObject(wireFile(SOURCE_DIR "/tests/files/init.json"), "section" + std::to_string(i + j));
        while (!stop) {
            server->wait(5);
            server->step(gameClock::wall());
            // Reads and clears the flag in one step, so an order gives one push and an order set
            // just afterwards is not lost.
            if (pushInit.exchange(false)) server->push("1001", "big", big);
            AutoreleasePool::current().drain();
        }
    });

    int answers = 0, connections = 0;
    SimpleNetController client(SimpleNetController::Transport::kcp, {[&](Dictionary*) { ++answers; }, [&] { ++connections; }, [] {}});
    // The count is a reference and follows the callbacks, while the goal is fixed at the call:
    // with 2 answers so far, answers + 1 waits for the third.
    const auto until = [](const int& count, int wanted) {  // or until 20 seconds have gone
        const double end = gameClock::processorTime() + 20;
        while (count < wanted && gameClock::processorTime() < end) {
            drainMainQueue();
            AutoreleasePool::current().drain();
            std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
    };
    client.connect("127.0.0.1", server->port());
    until(connections, 1);
    client.login("", "", "MUV1", Dictionary::create());
    until(answers, 2);  // the login's and the init push

    const Rounds request = timeRounds(200, [&] {
        client.send("act.ls", nullptr);
        until(answers, answers + 1);
    });
    printf("request and reply   %6.2f ms, one of ten %.2f ms\n", request.median * 1000, request.slow * 1000);

    const Rounds init = timeRounds(9, [&] {
        pushInit = true;
        until(answers, answers + 1);
    });
    printf("1 MB init message   %6.1f ms, up to 5 of them until the server looks\n", init.median * 1000);

    const long before = long(processMemory() >> 10);
    const double total = millisecondsOf([&] {
        // 200 batches of 50 make the 10,000; waiting after each batch keeps the requests under way
        // to about 50.
        for (int batch = 0; batch < 200; ++batch) {
            for (int i = 0; i < 50; ++i) client.send("act.ls", nullptr);
            until(answers, answers + 50);
        }
    });
    printf("10,000 requests     %6.0f ms, %ld kB more memory\n", total, long(processMemory() >> 10) - before);
    client.disconnect();
    stop = true;
    // The thread uses locals of main by reference and the server's folder, so it has to end before
    // either goes away.
    serverThread.join();
    FileUtils::remove(folder);
}
