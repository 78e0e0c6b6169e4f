#include "serviceSettings.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/http.h"
#include "engine/host/threads.h"
#include "records/GlobalData.h"
#include <map>
#include <mutex>

namespace {
constexpr const char* kHere = "127.0.0.1";
constexpr const char* kCafe = "cafebazaar";

struct Row {
    const char *name, *region, *value;  // region "": all others
};
constexpr Row table[] = {
    // the server of the player's kingdom
    {"gameHost", "", kHere},
    {"gameHost", kCafe, kHere},
    {"gamePort", "", "9933"},
    {"gameZone", "", "MUV1"},
    {"kcpPort", "", "8099"},
    {"socketPort", "", "8088"},
    {"socketPort80", "", "80"},
    // other kingdoms: "s" + number + "." + domain, or by way of a proxy
    {"chinaProxy", "", ""},
    {"iranProxy", "", ""},
    {"serverDomain", "", ""},
    // web services
    {"analyticsHost", "", ""},
    {"analyticsPort", "", "80"},
    {"configPort", "", "8080"},
    {"feedbackHost", "", ""},
    {"feedbackHost", kCafe, ""},
    {"feedbackPort", "", "80"},
    {"listHost", "", kHere},
    {"listHost", kCafe, kHere},
    {"probeHost", "", kHere},
    {"probeHost", kCafe, kHere},
    {"speedTestPage", "", ""},
    {"statisticsHost", "", ""},
    {"statisticsHost", kCafe, ""},
    {"statisticsPort", "", "80"},
    {"storePage", "", ""},
    {"translationHost", "", ""},
    {"translationHost", kCafe, ""},
    {"webPort", "", "80"},
    // what a post in the social network links to, and shows
    {"feedLink", "", ""},
    {"feedPictureBase", "", ""},
    // where players talk among themselves
    {"communityPage", "", ""},
    // the social network: pictures of its people ("https://HOST"), the game's own number and token there, and the link that asks people to
    // install the game
    {"appLinkPage", "", ""},
    {"graphAppId", "", ""},
    {"graphBase", "", ""},
    {"graphToken", "", ""},
    // an invitation's link: the service that makes it, the page that it leads to, and the game in the stores
    {"downloadBase", "", ""},
    {"dynamicLinkBase", "", ""},
    {"storeAppId", "", ""},
    {"storeBundleId", "", "ferrowmark.game"},
    {"storePackage", "", "ferrowmark.game"},
    // the game's pages elsewhere
    {"cafePage", "", ""},
    {"facebookPage", "", ""},
    {"forumPage", "", ""},
    {"googlePage", "", ""},
    {"twitterHome", "", ""},
    {"twitterPage", "", ""},
    {"vkPage", "", ""},
    {"youtubePage", "", ""},
    // customer support: the kit, and where its staff look players up
    {"supportAdminHost", "", ""},
    {"supportAppId", "", "Orvane_platform_9b7c2f30-5ae1-47d8-b6f3-01d4a9e7c52b"},
    {"supportAppKey", "", "Orvane_app_7f1a09c3b6e2d85a4c70f19b3e6ad251"},
    {"supportDomain", "", ""},
    // advertising networks that are told of an installation
    {"displayAdHost", "", ""},
    {"displayAdSource", "", ""},
    {"displayAdTag", "", ""},
    {"mobileAdAdvertiser", "", ""},
    {"mobileAdApp", "", ""},
    {"mobileAdHost", "", ""},
    {"mobileAdKey", "", ""},
    {"mobileAdSignKey", "", ""},
    // downloads
    {"buildHost", "", ""},
    {"buildPort", "", "8080"},
    {"contentHost", "", ""},
    {"contentHost", kCafe, ""},
    {"contentPort", "", "80"},
    {"contentPort", kCafe, "8087"},
    {"contentRetryHost", "", ""},
    {"contentRetryHost", kCafe, ""},
    {"contentRetryPort", "", "80"},
    {"contentRetryPort", kCafe, "8086"},
    // scripts: the package, its packs, and their second try; each as "https://HOST"
    {"scriptBase", "", ""},
    {"scriptPackBase", "", ""},
    {"scriptPackRetryBase", "", ""},
    // pages inside the game, each as "https://HOST", and our account with the provider of web payments
    {"pointMallBase", "", ""},
    {"webPayBase", "", ""},
    {"webPayKey", "", "5d1c7e90b3a24f68c07e19ab42d6f835"},
    {"webPayServiceId", "", "4170"},
    // players' own pictures
    {"pictureHost", "", ""},
    {"pictureHost", kCafe, ""},
    {"picturePort", "", "80"},
    {"picturePort", kCafe, "8087"},
    // the test billing and the server that believes it; the game itself never reads this
    {"billingKey", "", "no-money-moves-here"},
    // likewise of the test people who sign in
    {"signInKey", "", "nobody-real-signs-in-here"},
    // what it takes the server to check a password: about a tenth of a second
    {"passwordRounds", "", "300000"},

    // what both ends know
    {"accountScrambleByte", "", "90"},
    {"codecKey", "", "qumbreltoxaphinyedsor"},
    {"listSalt", "", "@Qm7vTbx2HcRkWp9eNs3Yd-LfJa8GuZo5XiVn1Ey6"},
    {"uploadSalt", "", "k3Vw9Lq2Zx7Rn5Tb8Yh4"},
    {"translationSalt", "", "Vq8Lr2Nw_kTz5Hp-Jm3Ds7Fg9Xc4Bn6Y"},
};

std::mutex mutex;  // connections encipher on their own threads
std::map<std::string, std::string>& changed() {
    static std::map<std::string, std::string> values;
    return values;
}
}

std::string service::text(const std::string& name) {
    {
        std::lock_guard lock(mutex);
        if (auto own = changed().find(name); own != changed().end()) return own->second;
    }
    const Row* general = nullptr;
    for (const Row& row : table) {
        if (name != row.name) continue;
        if (!*row.region) general = &row;
        else if (isMainThread() && GlobalData::shared()->publishRegion == row.region) return row.value;
    }
    if (!general) logWarn("no service setting {}", name);
    return general ? general->value : "";
}

std::string service::usual(const std::string& name) {
    const auto row = std::ranges::find_if(table, [&](const Row& row) { return name == row.name && !*row.region; });
    return row == std::end(table) ? "" : row->value;
}

int service::port(const std::string& name) { return toInt(text(name)); }

void service::set(const std::string& name, const std::string& value) {
    std::lock_guard lock(mutex);
    changed()[name] = value;
}

void service::useServer(const std::string& host, int port) {
    for (const char* name : {"gameHost",
                             "listHost",
                             "probeHost",
                             "statisticsHost",
                             "feedbackHost",
                             "contentHost",
                             "contentRetryHost",
                             "translationHost",
                             "pictureHost"})
        set(name, host);
    // The server answers web requests on its game ports as well.
    constexpr int kUsualPort = 9933;
    const std::string web = std::to_string(port ? port : kUsualPort);
    for (const char* name : {"webPort", "configPort", "statisticsPort", "feedbackPort", "contentPort", "contentRetryPort", "picturePort"})
        set(name, web);
    const std::string base = "http://" + host + ":" + web;
    for (const char* name : {"scriptBase",
                             "scriptPackBase",
                             "scriptPackRetryBase",
                             "pointMallBase",
                             "webPayBase",
                             "graphBase",
                             "downloadBase",
                             "dynamicLinkBase",
                             "feedPictureBase"})
        set(name, base);
    // Outside pages: the server has one for each, which says what would stand there.
    for (const char* name : {"appLinkPage",
                             "cafePage",
                             "facebookPage",
                             "feedLink",
                             "forumPage",
                             "googlePage",
                             "storePage",
                             "twitterHome",
                             "twitterPage",
                             "vkPage",
                             "youtubePage"})
        set(name, base + "/outside/" + name);
    if (port && port != kUsualPort)
        for (const char* name : {"gamePort", "socketPort", "socketPort80", "kcpPort"}) set(name, web);
}

std::string service::address(const std::string& host, const std::string& port) {
    const std::string name = text(host);
    return name.empty() ? "" : "http://" + name + ":" + text(port);
}

static std::string pageBehind(std::string result, const std::string& path, const service::Query& query) {
    if (result.empty()) return "";
    result += path;
    for (auto& [name, value] : query) result += (&name == &query[0].first ? "?" : "&") + std::string(name) + "=" + percentEncoded(value);
    return result;
}

std::string service::page(const std::string& host, const std::string& port, const std::string& path, const Query& query) {
    return pageBehind(address(host, port), path, query);
}

std::string service::pageAt(const std::string& base, const std::string& path, const Query& query) {
    return pageBehind(text(base), path, query);
}
