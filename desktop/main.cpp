// The game in a window, or played by commands. No game logic: this is the phone around the library.
#include "driver.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/ref.h"
#include "server_hook.h"
#include "window.h"
#include <csignal>
#include <execinfo.h>
#include <iostream>
#include <malloc.h>
#include <unistd.h>

static constexpr const char* usage = R"(usage: desktop [OPTION...]
  --headless           no window: commands on standard input, see "help" there
  --connect HOST:PORT  joins a game server that runs already
  --trust              also runs the joined server's own scripts; only for people whom you trust
  --set NAME=VALUE     another host, port or key, as in webPort=80; Classes/Ext/serviceSettings.cpp has the names
  --server-only        only the game server; with --headless too, one without the calendar's events
  --listen ADDRESS     lets the game server be reached at that address of this machine, not at 127.0.0.1; 0.0.0.0 means all it has
  --home DIR           keeps settings, downloads and the server's players in DIR; as a rule in ~/.local/share/ferrowmark,
                       but with --headless nothing is kept without it
  --sample LEVEL       a new player begins with a grown city of that level
  --no-tutorial        a new player is left to himself
  --verbose            also logs what goes well, and the calls to the phone
  --region NAME        the store channel, whose test billing is played: market_global, amazon, onestore, nstore, cafebazaar, mycard...
  --chat-module        with a stand-in for the phone's own chat, which keeps lines but has no screens
  --data DIR           the game's data (usually beside the program)
)";

static bool isNumber(const std::string& text) { return !text.empty() && text.find_first_not_of("0123456789") == text.npos; }

// Null: it can be followed.
static const char* whyNotSet(const std::string& setting) {
    const size_t equals = setting.find('=');
    if (equals == setting.npos) return "NAME=VALUE is wanted";
    const bool isPort = setting.substr(0, equals).find("Port") != setting.npos;
    return isPort && !isNumber(setting.substr(equals + 1)) ? "a port is a number" : nullptr;
}

static bool isStore(const std::string& region) {
    constexpr std::string_view stores[] = {
        "360", "AppStore", "amazon", "beta", "cafebazaar", "common", "market_global", "mol", "mycard", "nstore", "onestore", "uc_ad"};
    return region.starts_with("cn_") || std::ranges::count(stores, region);
}

// What was asked for and can't be had beside the rest: the game goes on without it.
static void tellVainOptions(const Options& options) {
    const bool joins = !options.connect.empty() && !options.serverOnly;
    const std::pair<const char*, bool> ofServer[] = {
        {"--sample", options.sampleLevel > 0}, {"--no-tutorial", !options.tutorial}, {"--listen", options.listen != Options().listen}};
    for (auto [name, isGiven] : ofServer)
        if (joins && isGiven) logWarn("{} is for the server: this game joins one that runs already", name);
    if (options.trust && !joins) logWarn("--trust is for a game that joins a server: its own one's scripts run anyway");
    if (options.serverOnly && !options.connect.empty()) logWarn("--connect is for a game: --server-only runs a server of its own");
    if (!isStore(options.region)) logWarn("--region {}: no such store is known, so it is one like any other", options.region);
}

static int play(const Options& options) {
    Host host(options, *makeApplication());
    if (host.findsNobody() || !host.hasData() || !host.canKeep()) return 1;
    if (options.serverOnly) return serverHook().runAlone(host.options());
    if (options.headless) return Driver(host, std::cout).run(std::cin);

    if (!host.openScreen(640, 1136)) {
        std::fputs("No window here. `--headless` plays without one.\n", stderr);
        return 1;
    }
    return host.launch() ? playInWindow(host) : 1;
}

// Whoever changes the game reads where it was.
static void tellCrash(int signal) {
    void* addresses[40];
    backtrace_symbols_fd(addresses, backtrace(addresses, int(std::size(addresses))), STDERR_FILENO);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

int main(int count, char** words) {
    if (struct sigaction present; sigaction(SIGSEGV, nullptr, &present) == 0 && present.sa_handler == SIG_DFL)
        std::signal(SIGSEGV, tellCrash);
    // Large blocks are pictures on their way to the graphics card. Fixed, this makes their memory go back to the system afterwards.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    setLogLevel(LogLevel::warn);
    Options options;
    for (int i = 1; i < count; ++i) {
        std::string word = words[i];
        struct {
            const char* name;
            std::string* value;
        } values[] = {{"--connect", &options.connect},
                      {"--data", &options.data},
                      {"--home", &options.home},
                      {"--listen", &options.listen},
                      {"--region", &options.region}};
        const auto complain = [&](const std::string& what) {
            std::fprintf(stderr, "%s: %s. --help lists all options.\n", word.c_str(), what.c_str());
            return 2;
        };
        auto known = std::find_if(std::begin(values), std::end(values), [&](auto& row) { return word == row.name; });
        if (const bool takesValue = known != std::end(values) || word == "--sample" || word == "--set"; takesValue && i + 1 == count)
            return complain("something must follow");
        if (known != std::end(values)) {
            *known->value = words[++i];
        } else if (word == "--sample") {
            if (!isNumber(words[++i])) return complain(fmt::format("{} is no level", words[i]));
            options.sampleLevel = toInt(words[i]);
        } else if (word == "--set") {
            if (const char* why = whyNotSet(words[++i])) return complain(fmt::format("{}: {}", words[i], why));
            options.services.push_back(words[i]);
        } else if (word == "--verbose") setLogLevel(LogLevel::info);
        else if (word == "--chat-module") options.chatModule = true;
        else if (word == "--headless") options.headless = true;
        else if (word == "--no-tutorial") options.tutorial = false;
        else if (word == "--server-only") options.serverOnly = true;
        else if (word == "--trust") options.trust = true;
        else if (word == "--help") {
            std::fputs(usage, stdout);
            return 0;
        } else return complain("there is no such option");
    }
    if (options.serverOnly && !serverHook().runAlone) {
        logError("this build has no game server");
        return 1;
    }
    if (options.headless) liveObjects::startCounting();  // for `stats`
    tellVainOptions(options);
    if (options.serverOnly) options.connect.clear();
    return play(options);
}
