#include "server_hook.h"
#include "Ext/net/Connection.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "host.h"
#include "server/events/calendar.h"
#include "server/net/GameServer.h"
#include <csignal>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

using server::GameServer;

static std::unique_ptr<GameServer> running;
static volatile std::sig_atomic_t stopped = 0;

static std::unique_ptr<GameServer> open(const Options& wanted, bool isAlone) {
    GameServer::Options options;
    options.address = wanted.listen;
    options.players = wanted.home + "/players";
    options.files = wanted.home + "/packages";
    options.sampleLevel = wanted.sampleLevel;
    options.neighbours = wanted.neighbours;
    options.leadsNewPlayers = wanted.tutorial && !wanted.headless;
    if (!isAlone && wanted.headless) options.ports = {0};
    options.takesAnyPort = !isAlone;  // another game has the usual ones
    return GameServer::start(options);
}

// Headless runs steer events by themselves.
static void beginCalendar(GameServer& server, bool isHeadless) {
    server.realm().turn(gameClock::wall(), [&] {
        server::setCalendar(!isHeadless);
        return true;
    });
}

static bool isHeadless = false;

static int start(const Options& options) {
    isHeadless = options.headless;
    running = open(options, false);
    return running ? running->port() : 0;
}

static bool catchUp(double seconds) {
    if (!running->realm().advance(gameClock::wall(), seconds)) return false;
    beginCalendar(*running, isHeadless);
    return true;
}

static void step() {
    running->step(gameClock::wall());
    if (!gameClock::usesSteps()) return;
    // Answers take no game time. Who never answers must not hold the game up either.
    constexpr int kRounds = 50;
    for (int i = 0; i < kRounds && (Connection::stepAll() | running->isSending()); ++i) running->step(gameClock::wall());
}

static void stop() {
    if (running) running->logOutAll();
    running = nullptr;
}

// Held by a server that runs alone, and tells where.
static std::string placeFile(const Options& options) { return options.home + "/players/address"; }

static void holdPlace(const Options& options, int port) {
    const std::string place = fmt::format("{}:{}", options.listen, port);
    const int file = ::open(placeFile(options).c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);  // until the process ends
    if (file < 0 || flock(file, LOCK_EX | LOCK_NB) != 0 || write(file, place.data(), place.size()) != ssize_t(place.size()))
        logWarn("{} can't be written", placeFile(options));
}

static bool runsBeside(const Options& options) {
    const int file = ::open(placeFile(options).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    const bool isHeld = flock(file, LOCK_SH | LOCK_NB) != 0;
    close(file);
    const auto place = FileUtils::read(placeFile(options));
    return isHeld && place && (asText(*place) == options.connect || asText(*place) == options.connect + ":9933");
}

static int runAlone(const Options& options) {
    const auto server = open(options, true);
    if (!server) return 1;
    holdPlace(options, server->port());
    beginCalendar(*server, options.headless);
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { stopped = 1; });
    fmt::print(stderr, "The game server listens on port {}.\n", server->port());
    while (!stopped) {
        server->wait(10);
        server->step(gameClock::wall());
        AutoreleasePool::current().drain();
    }
    server->logOutAll();
    return 0;
}

GameServer* runningServer() { return running.get(); }

const ServerHook& serverHook() {
    static const ServerHook hook{start, catchUp, step, stop, runAlone, runsBeside};
    return hook;
}
