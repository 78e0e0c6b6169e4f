#include "server_hook.h"
#include "Ext/net/Connection.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "host.h"
#include "server/events/calendar.h"
#include "server/net/GameServer.h"
#include <csignal>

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

// When a clock that ran ahead is put right, the kingdom's time goes on from where it was. Mines and builders would else stand still until
// that date comes again.
static double timeFor(const GameServer& server) {
    if (const double lost = server.time() - gameClock::wall(); lost > 0) gameClock::setLead(gameClock::lead() + lost);
    return gameClock::wall();
}

// Headless runs steer events by themselves.
static void beginCalendar(GameServer& server, bool isHeadless) {
    server.realm().turn(timeFor(server), [&] {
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
    if (!running->realm().advance(timeFor(*running), seconds)) return false;
    beginCalendar(*running, isHeadless);
    return true;
}

static void step() {
    running->step(timeFor(*running));
    if (!gameClock::usesSteps()) return;
    // Answers take no game time. Who never answers must not hold the game up either.
    constexpr int kRounds = 50;
    for (int i = 0; i < kRounds && (Connection::stepAll() | running->isSending()); ++i) running->step(timeFor(*running));
}

static void stop() {
    if (running) running->logOutAll();
    running = nullptr;
}

static int runAlone(const Options& options) {
    const auto server = open(options, true);
    if (!server) return 1;
    beginCalendar(*server, options.headless);
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { stopped = 1; });
    fmt::print(stderr, "The game server listens on port {}.\n", server->port());
    while (!stopped) {
        server->wait(10);
        if (gameClock::lead() < -1) gameClock::setLead(0);  // the machine's clock was put forward
        server->step(timeFor(*server));
        AutoreleasePool::current().drain();
    }
    server->logOutAll();
    return 0;
}

GameServer* runningServer() { return running.get(); }

const ServerHook& serverHook() {
    static const ServerHook hook{start, catchUp, step, stop, runAlone};
    return hook;
}
