#include "LoginCommand.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalTextController.h"
#include "Ext/net/binaryObject.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "LogoutCommand.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/loadingRecords.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/core/notices.h"
#include "records/data.h"
#include <ctime>

static std::string secondsFromUtc() {
    const std::time_t now = std::time_t(gameClock::wall());
    return std::to_string(std::localtime(&now)->tm_gmtoff);
}

LoginCommand::LoginCommand(int, bool) : CommandBase("login") {
    silently();  // the connection tells when it gives up
    const Account account = AccountStore::load();
    putParam("netType", CCDevice::getNetworkStatus());
    // The server is about to make a player.
    if (account.uid.empty()) {
        const Size window = Director::getInstance()->getWinSize();
        putParam("country", 1);
        putParam("suggestCountry", false);
        putParam("phone_screen", fmt::format("{:f}*{:f}", window.width, window.height));
        putParam("timeoffset", secondsFromUtc());
        putParam("gcmRegisterId", data().gcmRegisterId);
        putParam("referrer", data().installReferrer);
        putParam("AndroidID", data().androidId);
        putParam("IMEI", data().imei);
    }
    if (g_useSmallLogin) putParam("isSmall", "kao");
    putParam("mt", CCDevice::getHandSetInfo());
    const std::string device = CCDevice::getDeviceUid();
    putParam("deviceId", device);
    settings().setStringForKey("device_uid", device);
    putParam("googlePlay", CCDevice::getAccountInfo());
    const std::string google = settings().getStringForKey("loadingGPName", "-1");
    putParam("googleName", google == "-1" ? "" : google);
    settings().setStringForKey("googleName", google);
    settings().flush();
    putParam("deeplinkParams", data().deeplinkParams);
    putParam("pf", data().publishRegion);
    putParam("pfId", data().platformUid);
    putParam("google_available", int(CCDevice::isAvailable_Platform(0)));
    putParam("fromCountry", data().fromCountry);
    putParam("packageName", CCDevice::getPackageName());
    putParam("platform", "1");
    putParam("lat", int(CCDevice::isLimitAdTrackingEnabled()));
    putParam("gaid", data().gaid);
    putParam("osVersion", CCDevice::getOSVersion());
    putParam("parseRegisterId", data().parseRegisterId);
    putParam("gameUid", account.uid);
    putParam("uuid", account.uuid);
    putParam("appVersion", CCDevice::getVersionName());
    putParam("versionCode", CCDevice::getVersionCode());
    putParam("lang", LocalTextController::shared()->getLanguageFileName());
    putParam("serverId", account.serverId);
    tracking().initUserServer("S" + account.serverId);
    putParam("gmLogin", int(std::exchange(byGameMaster, false)));
    recordLoadingCommand("login;");
}

void LoginCommand::setDefaultUserName() { m_username = AccountStore::load().uid; }

void LoginCommand::setAccountInfo() {
    if (const std::string account = settings().getStringForKey("account_info"); !account.empty()) putParam("mailLoginId", account);
}

// --- the answer

// In a row. A server may send everybody on, also in a circle.
static int loginsInVain = 0;

// It stays until something comes of it, and no word of a lost line covers it.
static void tellWhy(const std::string& text, const std::vector<DialogButton>& buttons) {
    loginsInVain = 0;
    net().endSession([=] { return netHooks().ask(text, buttons); });
}

static void loginAgain() {
    constexpr int kAtOnce = 5;
    if (++loginsInVain > kAtOnce) return tellWhy(lang("E100048"), {{lang("105248"), loginAgain}});
    net().disconnect();
    LogoutCommand::beginLogin();
}

static void returnToPreviousAccount() {
    const Account previous = AccountStore::loadPrevious();
    if (!previous.leadsToPlayer()) return AccountStore::forgetPlayer();
    Account account = previous;
    account.uuid = AccountStore::load().uuid;
    account.serverId = serverIdOfZone(previous.zone);
    AccountStore::save(account);
    net().setServer(account);
    AccountStore::clearPrevious();
}

static void followServer(const Dictionary& info) {
    Account account = AccountStore::load();
    account.ip = info.getString("ip");
    account.zone = info.getString("zone");
    account.port = info.getInt("port");
    account.uid = info.getString("uid");
    account.serverId = serverIdOfZone(account.zone);
    if (!account.leadsToPlayer()) return AccountStore::forgetPlayer();
    AccountStore::save(account);
    net().setServer(account);
}

void LoginCommand::refused(const std::string& error) {
    if (splitText(error, ";")[0] == "4") return netHooks().showBan(error);
    if (error == "E001" || error == "E002") {
        AccountStore::forgetPlayer();
        loginAgain();
    } else if (error == "E003") {
        returnToPreviousAccount();
        loginAgain();
    } else if (error == "E004") {
        tellWhy(lang("79001060"),
                {
                    {lang("79001005"), [] { CCCommonUtils::showSingleFAQ("1934"); }},
                    {lang("79001063"), [] { game().quitGame(); }},
                });
    } else if (error == "110093") {
        tellWhy(lang("110093"), {{lang("confirm"), loginAgain}});
    } else {
        // Trying again at once would fail at once: the player says when.
        const std::string reason = error.empty() ? "" : lang(error);
        tellWhy(reason.empty() ? lang("E100048") : reason, {{lang("105248"), loginAgain}});
    }
}

static bool isListed(const std::string& error) {
    constexpr const char* listed[] = {"E001", "E002", "E003", "E004", "110093"};
    return splitText(error, ";")[0] == "4" || std::find(std::begin(listed), std::end(listed), error) != std::end(listed);
}

bool LoginCommand::handleRecieve(Dictionary* reply) {
    recordLoadingCommand("loginRec;");
    setNetStatus(5);
    recordLoginStep("1");
    Dictionary* params = reply->getDictionary("params");
    if (!params) return true;
    Scheduler::getInstance().unschedule(NetController::shared(), &NetController::checkSFSConnectTimeout);
    const std::string error = params->getString("errorMessage");
    if (params->has("errorMessage") && (isListed(error) || params->count() == 1)) {
        refused(error);
    } else if (Dictionary* server = params->getDictionary("serverInfo")) {
        followServer(*server);
        loginAgain();
    } else {
        accept(*params);
    }
    return true;
}

// The phone still has those that were planned for another server's city.
static void dropNoticesOfOthers() {
    constexpr const char* kWhose = "notices_of";
    const std::string server = net().getRealIp(), before = settings().getStringForKey(kWhose);
    if (before == server) return;
    settings().setStringForKey(kWhose, server);
    if (!before.empty()) CCDevice::cancelNotice(CCDevice::kAllNotices);
}

void LoginCommand::accept(Dictionary& params) {
    loginsInVain = 0;
    g_is_force_merge = params.getBool("force_merge");
    const auto* download = dynamic_cast<String*>(params.objectForKey("downloadurl"));
    const bool hasDownload = download && (download->str().empty() || CCDevice::isPageOrStore(download->str()));
    if (hasDownload) data().updateDownloadUrl = download->str();
    data().updateType = hasDownload ? params.getInt("updateType") : 0;
    const std::string store = params.getString("downloadurlcdn");
    data().updateStoreUrl = store.empty() ? data().updateDownloadUrl : store;
    data().fbLikeUrl = params.getString("fblikeutil");
    data().xmlVersion = params.getString("xmlVersion");
    data().serverVersion = params.getString("serverVersion", data().versionName);
    dropNoticesOfOthers();
    netHooks().readDownloads(&params);
    data().loginReplyHandled = true;
    FBUtilies::fbCreateLikeButton();
    callSuccess(NetResult::createWithSuccess(nullptr));
    net().setIsLogout(false);
    tracking().sendEvent("Login");
    postNotification(notice::loggedIn);
    settings().setIntegerForKey("login_time", settings().getIntegerForKey("login_time") + 1);
    settings().flush();
}
