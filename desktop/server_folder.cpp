#include "server_folder.h"
#include "Ext/net/UDPListener.h"
#include "Ext/serviceSettings.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "host.h"
#include "records/account/AccountStore.h"
#include "server/net/proof.h"
#include "server/signature.h"
#include <netdb.h>
#include <thread>

static constexpr const char* kLastServer = "last_server";
// The receipts are of purchases that the server hasn't heard of yet.
static constexpr std::initializer_list<const char*> playersFiles = {"LocalDeviceUid.bin", "receipts", "settings"};

static std::string folderFor(const std::string& home, const std::string& server) { return home + "/servers/" + percentEncoded(server); }
static std::string withPort(const std::string& server) { return server + (server.find(':') == server.npos ? ":9933" : ""); }

std::string ownServerFolder(const std::string& home) { return folderFor(home, "own"); }

// --- the server that is joined

std::string numericAddress(const std::string& server) {
    const std::string whole = withPort(server);
    const size_t colon = whole.rfind(':');
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    if (getaddrinfo(whole.substr(0, colon).c_str(), nullptr, &wanted, &found) != 0) return "";
    const std::string host = UDPListener::hostOf({reinterpret_cast<const char*>(found->ai_addr), found->ai_addrlen});
    freeaddrinfo(found);
    return host + whole.substr(colon);
}

void askServerKey(std::function<void(std::optional<std::string> key)> then) {
    constexpr int kToConnect = 3, kToAnswer = 8;  // seconds
    const std::string question = randomSecret(), address = service::text("listHost") + ":" + service::text("webPort");
    const auto request = CCSafeObject<HttpRequest>::adopt(new HttpRequest);
    request->setUrl(service::page("listHost", "webPort", server::kProofPage, {{"question", question}}));
    request->setConnectTimeout(kToConnect);
    request->options.timeout = kToAnswer;
    request->setResponseCallback([=](HttpClient*, HttpResponse* response) {
        const bool isAnswer = response->isSucceed() || response->getResponseCode() >= 300;
        if (!isAnswer) return then(std::nullopt);
        const std::string key = server::whoProves(response->getText(), question + " " + address);
        // For a time, servers have signed the question alone.
        then(key.empty() ? server::whoProves(response->getText(), question) : key);
    });
    HttpClient::getInstance().send(request);
}

static std::optional<std::string> keyOfServer() {
    std::optional<std::string> key;
    bool isOver = false;
    askServerKey([&](std::optional<std::string> answer) {
        isOver = true;
        key = answer;
    });
    while (!isOver) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        drainMainQueue();
    }
    return key;
}

// He may run the server of this home beside his game, and join it.
static bool isOwnKey(const std::string& home, const std::string& key) {
    return !key.empty() && key == server::publicKeyOf(server::keyIn(home + "/players"));
}

// What the player has chosen at home. The server can change only its copy.
static void bringChoices(const std::string& home, const std::string& folder) {
    UserDefault own, copy;
    own.open(ownServerFolder(home) + "/settings");
    FileUtils::makeFolder(folder);
    copy.open(folder + "/settings");
    for (const char* key : {"preferred-language",
                            "isBGMusicOn",
                            "isEffectOn",
                            "ISetting_3DWorld",
                            "ISetting_CastleClickPriority",
                            "ISetting_HideStatusBar",
                            "ISetting_ShakeCity"})
        if (const std::string choice = own.getStringForKey(key); !choice.empty()) copy.setStringForKey(key, choice);
    copy.flush();
}

std::optional<std::string> joinedServerFolder(const std::string& home, const std::string& server) {
    const std::string byAddress = folderFor(home, withPort(server));
    const auto key = keyOfServer();
    if (!key) return {};
    if (isOwnKey(home, *key)) return ownServerFolder(home);
    const std::string folder = key->empty() ? byAddress : folderFor(home, *key);
    // Until it had a key, its address was all that it was known by.
    if (!FileUtils::exists(folder)) std::rename(byAddress.c_str(), folder.c_str());
    if (!FileUtils::exists(folder)) bringChoices(home, folder);
    return folder;
}

void forgetOtherAddress(const std::string& address) {
    UserDefault& settings = UserDefault::getInstance();
    if (settings.getStringForKey(kLastServer, Options().listen) == address) return;
    AccountStore::clear();
    settings.setStringForKey(kLastServer, address);
    settings.flush();
}

// --- homes of before

// The player's own server and the last one find him again. What any of them has sent stays behind. Whoever opens the home with an older
// version later begins anew there; that player stays where he is.
void takeOverOldHome(const std::string& home) {
    const std::string old = home + "/", usual = Options().listen;
    if (!FileUtils::exists(old + "settings") || FileUtils::exists(ownServerFolder(home) + "/settings")) return;
    UserDefault settings;
    settings.open(old + "settings");
    const std::string last = settings.getStringForKey(kLastServer, usual);
    const auto bring = [&](const std::string& folder, std::initializer_list<const char*> names) {
        return FileUtils::makeFolder(folder) && std::ranges::all_of(names, [&](const char* name) {
                   const auto bytes = FileUtils::read(old + name);
                   return !bytes || FileUtils::write(folder + "/" + name, asText(*bytes));
               });
    };
    // The own settings come last: with them it is done.
    if (bring(last == usual ? ownServerFolder(home) : folderFor(home, withPort(last)), playersFiles) &&
        bring(ownServerFolder(home), {"LocalDeviceUid.bin", "settings"}))
        for (const char* name : playersFiles) FileUtils::remove(old + name);
    else logError("{} can't be written to", home);
}
