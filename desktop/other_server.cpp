#include "other_server.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "commands/net/LogoutCommand.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "engine/base/log.h"
#include "question.h"
#include "records/account/AccountStore.h"
#include "server_folder.h"
#include <cctype>
#include <unistd.h>

static std::string nextAddress;
static bool isAskingToGo = false;

// Where he was sent, and as whom, is nothing that the joined server's folder should keep. The server knows him by his device.
static void forgetWhereHeWasSent() {
    AccountStore::clear();
    net().useKeptServer();
    isAskingToGo = false;
}

static void stay() {
    forgetWhereHeWasSent();
    LogoutCommand::beginLogin();
}

static void tellThatNobodyIsThere(const std::string& address) {
    askOverGame(packagedLang("no_server_there") + "\n\n" + address, {packagedLang("confirm")}, [](int) { stay(); });
}

static void leaveFor(const std::string& address) {
    askServerKey("http://" + address, address, [address](const std::optional<std::string>& key) {
        if (!key) return tellThatNobodyIsThere(address);
        forgetWhereHeWasSent();
        nextAddress = address;
        game().quitGame();
    });
}

// What a server names may be anything.
static bool isHost(const std::string& name) {
    constexpr size_t kLongest = 60;  // the question has room for it
    return name.size() <= kLongest && std::ranges::all_of(name, [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '-'; });
}

static bool isElsewhere(const std::string& host, int port) {
    // The server that gave the list names itself in it, wherever the game's own host is set to.
    if (host.empty() || host == CCTypeDefinition::getServerIP() || host == CCTypeDefinition::getServerListIP()) return false;
    if (std::exchange(isAskingToGo, true)) return true;
    if (!isHost(host)) {
        tellThatNobodyIsThere("?");
        return true;
    }
    const std::string address = fmt::format("{}:{}", host, port);
    const PackagedTexts own;  // this server's might exchange the answers
    askOverGame(
        lang("sent_to_other_server") + "\n\n" + address, {lang("go_to_other_server"), lang("stay_at_server")}, [address](int answer) {
            if (answer == 0) leaveFor(address);
            else stay();
        });
    return true;
}

void provideOtherServers() { netHooks().isElsewhere = isElsewhere; }

const std::string& nextServer() { return nextAddress; }

int joinNextServer(char** words) {
    std::vector<char*> all;
    for (; *words; ++words) all.push_back(*words);
    std::string option = "--connect";
    all.insert(all.end(), {option.data(), nextAddress.data(), nullptr});
    close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);  // its lines to the first server
    execv("/proc/self/exe", all.data());
    logError("the game can't begin anew: start it with --connect {}", nextAddress);
    return 1;
}
