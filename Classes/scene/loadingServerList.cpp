// LoadingFlow: a device without an account asks which server it plays on, and as whom.
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "LoadingFlow.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "controller/net/netHooks.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/core/notices.h"
#include "records/data.h"

static std::string listText(const std::string& key, const std::vector<std::string>& arguments = {}) { return langWith(key, arguments); }
constexpr int kRetryTimes = 3;  // "CONNECT_TIMES" at which the list is asked for again: the server may have moved

// Both ends know the byte.
static std::string scrambled(std::string text) {
    // The same XOR scrambles and restores, so one function serves both ways: with a byte of 5, 'A'
    // (65) becomes 68, and 68 becomes 65 again.
    for (char& c : text) c = char(c ^ service::port("accountScrambleByte"));
    return text;
}

void LoadingFlow::sendCmdGetServerList() {
    CCCommonUtils::recordStepForLoading("4");
    game().setLoadingLog("LoadingScene", "sendCmdGetServerList");
    const std::string device = CCDevice::getDeviceUid(), time = std::to_string((long long)gameClock::wall());
    std::string accounts = CCDevice::getAllAccountInfo();
    // m_accountInfo keeps the plain text, from which likelyAccount may choose later. Only the
    // scrambled and encoded form goes into the request.
    if (!accounts.empty()) {
        m_accountInfo = accounts;
        accounts = CCDevice::base64Encode(scrambled(accounts));
    }
    service::Query query{
        {"uuid", device},
        {"accList", accounts},
        {"type", device.empty() ? "2" : "1"},
        {"ver", "2"},
        {"loginFlag", "1"},
    };
    // The channel is "google" only if there is a platform uid as well as that account mark;
    // otherwise it is the publishing region. The pf and p2 fields repeat it, but only for a player
    // with a platform uid.
    const bool hasPlatform = !data().platformUid.empty();
    const std::string channel = hasPlatform && data().googleAccount == "google" ? "google" : data().publishRegion;
    query.emplace_back("dlch", channel);
    if (hasPlatform) {
        query.emplace_back("pfId", data().platformUid);
        query.emplace_back("pf", channel);
    }
    query.emplace_back("country", data().fromCountry);
    query.emplace_back("t", time);
    if (hasPlatform) {
        query.emplace_back("p2", channel);
        query.emplace_back("a2", data().installReferrer);
    }
    // Signs the device, time and accounts in this order and in the very form that the query
    // carries. So the time is taken once, at the top, and the accounts must be encoded before this
    // line.
    query.emplace_back("sig", md5Hex(device + time + accounts + service::text("listSalt")));
    const std::string uid = AccountStore::load().uid;
    // The known player is named only when the probe has failed or the count of connects has
    // reached three; a device without a saved uid has nobody to name.
    if ((m_probeFailed || settings().getIntegerForKey("CONNECT_TIMES") == kRetryTimes) && !uid.empty()) query.emplace_back("gameuid", uid);

    auto* request = autoreleased(new HttpRequest);
    request->setUrl(service::page("listHost", "webPort", "/gameservice/getserverlist.php", query));
    request->setRequestType(HttpRequest::Type::post);
    request->setTag("get_server_list");
    request->setConnectTimeout(30);
    request->setResponseCallback(this, &LoadingFlow::onGetServerList);
    HttpClient::getInstance().send(request);
}

void LoadingFlow::onGetServerList(HttpClient*, HttpResponse* response) {
    // The answer may come after the flow has stopped; then it changes nothing.
    if (!m_running) return;
    // Moves the count on from 3 to 4, even when this request has failed. Otherwise
    // onNetworkAvailable would go on asking for the list instead of connecting to the saved
    // address.
    if (settings().getIntegerForKey("CONNECT_TIMES") == kRetryTimes) {
        settings().setIntegerForKey("CONNECT_TIMES", kRetryTimes + 1);
        settings().flush();
    }
    game().setLoadingLog("LoadingScene", "onGetServerList");
    m_httpStatus = response->getResponseCode();
    // 1 means that the request itself failed, 2 that an answer came but held no server that can be
    // used.
    if (!response->isSucceed()) askToRetryList(1);
    else if (!useServer(Value::parse(response->getText()))) askToRetryList(2);
}

void LoadingFlow::askToRetryList(int status) {
    CCDevice::sendTraceLogToHelpshift("loading", "call getserverlist.php fail[" + std::to_string(status) + "]");
    CCDevice::testNetworkAndSendToHelpshift(CCDevice::getDeviceUid(), CCTypeDefinition::getServerListIP());
    // This is the 1 or 2 of onGetServerList; the real HTTP code is in m_httpStatus.
    g_http_status = status;
    netHooks().ask(listText("E100048"), {{listText("105248"), here([this] { sendCmdGetServerList(); })}});
}

// False when there is no server in it, as in the page of a hotel's network, or one that doesn't say who the player is.
bool LoadingFlow::useServer(const Value& reply) {
    // Only the first entry of the list counts.
    const Value& server = reply["serverList"][size_t(0)];
    if (server["stop"].asString() == "1" || server["state"].asString() == "999") {
        netHooks().ask(listText("E100069"), {{listText("confirm"), [] { game().quitGame(); }}});
        // True although no server has been set: the player has been told and can only quit. False
        // would make onGetServerList put the retry question on top.
        return true;
    }
    Account account;
    account.uid = server["gameUid"].asString();
    account.uuid = server["uuid"].asString();
    account.ip = server["ip"].asString();
    account.zone = server["zone"].asString();
    account.port = toInt(server["port"].asString());
    // The id is worked out from the zone; the reply isn't asked for it.
    account.serverId = serverIdOfZone(account.zone);
    if (!account.hasServer()) return false;
    // Who only asked where the server has gone stays who he is, whomever it knows by this device.
    if (const Account known = AccountStore::load(); !known.uid.empty() && !known.uuid.empty()) {
        // The uid and uuid are replaced as a pair, and only if both are saved; the address stays
        // the new one from the reply.
        account.uid = known.uid;
        account.uuid = known.uuid;
    }
    // A secret alone would begin a new game.
    const bool isLost = account.uid.empty() && !account.uuid.empty();
    // A uuid without a uid is refused, and so is an id that can't be stored. Nothing has been
    // saved up to here, so a refusal leaves the old account as it was.
    if (isLost || !canBeKept(account.uid) || !canBeKept(account.uuid)) return false;
    data().selectedServerId = reply["country"].asInt();
    // Saved before startGame is posted, since the store is where the other steps, such as
    // onNetworkAvailable, look for the address.
    AccountStore::save(account);
    rememberAccount(reply["target"].asString());

    if (!net().isConnected()) net().disconnect();  // it may still be trying an old address
    net().setServer(account);
    net().setServerId(toInt(account.serverId));
    postNotification(notice::startGame);
    return true;
}

// Of the phone's accounts, "TYPE:NAME" parted by "#", the one most likely to be the player's own.
static std::string likelyAccount(const std::string& accounts) {
    // A com.google entry ends the search at once. A com.fasebook.auth.login entry beats mail and
    // Skype wherever it stands, and within a rank the last one wins: of
    // "com.android.mail:a#com.skype.contacts.sync:b" the second is taken. Without a match the
    // result is empty.
    std::string best;
    bool isSocial = false;
    for (const std::string& account : CCCommonUtils::splitString(accounts, "#")) {
        const auto is = [&](const char* type) { return account.find(type) != account.npos; };
        if (is("com.google")) return account;
        if (is("com.fasebook.auth.login")) {
            best = account;
            isSocial = true;
        } else if (!isSocial && (is("com.android.mail") || is("com.skype.contacts.sync"))) best = account;
    }
    return best;
}

void LoadingFlow::rememberAccount(const std::string& target) {
    // The first source that has something wins: the reply's target, the stored loadingGPUid, the
    // account saved earlier, and last a guess from the phone's list. Only the guess sets
    // m_useAccountInfo.
    m_useAccountInfo = false;
    std::string account = settings().getStringForKey("account_info");
    if (!target.empty()) {
        // Undoes the steps of sendCmdGetServerList in reverse: first the base64, then the byte.
        account = scrambled(CCDevice::base64DEcode(target));
    } else if (const std::string google = settings().getStringForKey("loadingGPUid", "-1"); google != "-1") {
        account = google;
    } else if (account.empty()) {
        m_useAccountInfo = true;
        account = likelyAccount(m_accountInfo);
    }
    // A text that can't be kept leaves the earlier account_info in place.
    if (canBeKept(account)) settings().setStringForKey("account_info", account);
    settings().flush();
}

void LoadingFlow::onNetworkAvailable(Ref*) {
    // Without a saved address there is nothing to connect to, and at the third count the saved one
    // is in doubt; both cases ask for the list first.
    if (settings().getIntegerForKey("CONNECT_TIMES") == kRetryTimes || AccountStore::load().ip.empty()) sendCmdGetServerList();
    else net().connect();
}
