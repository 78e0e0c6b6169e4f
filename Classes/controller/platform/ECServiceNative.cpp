/*
 * Passes customer support requests to the kit in the app's Java part and opens its help pages with
 * a description of the player. Calls leave through runOnJava, and a configuration is first cut
 * down by sent() to the kinds of values that it lets through. setUpCustomerSupport starts the kit,
 * with init ahead of the setters. The help views at the end take their configuration from
 * supportConfig; those that list all questions also set the user's id and name just before they
 * open.
 */
#include "ECServiceNative.h"
#include "Ext/CCDevice.h"
#include "Ext/LocalController.h"
#include "Ext/javaMethods.h"
#include "Ext/serviceSettings.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/store/VipUtil.h"

using Kind = Value::Kind;
using namespace java::support;

// Returns nothing, so the wrappers below can't tell their callers whether the kit did anything.
template <class... Args> static void runOnJava(const JavaMethod& method, Args&&... args) {
    JavaBridge::getInstance().run(method, std::forward<Args>(args)...);
}

// Those of its texts that aren't empty; none for an empty list.
static Value parseValueVectorToArrayElva(const Value& list) {
    // A list without entries gives a default Value, while one that holds only empty texts passes
    // this check and comes back as an empty list.
    if (list.size() == 0) return {};
    Value texts = Value::list();
    for (size_t i = 0; i < list.size(); ++i)
        if (std::string text = list[i].asString(); !text.empty()) texts.add(text);
    return texts;
}

// What the kit takes of a configuration.
static JavaMap sent(const Value& config) {
    // An empty configuration gives a default JavaMap; one whose entries are all dropped below
    // still gives a map, without entries.
    if (config.size() == 0) return {};
    Value map = Value::map();
    for (size_t i = 0; i < config.size(); ++i) {
        const Value& value = config[i];
        const std::string& key = config.keyAt(i);
        // At the top level an empty text is dropped along with its key.
        if (value.kind() == Kind::text && !value.asString().empty()) map.set(key, value);
        // A top-level list passes under this one key only; lists under other keys are dropped.
        if (value.kind() == Kind::list && key == "withTagsMatching") map.set(key, parseValueVectorToArrayElva(value));
        if (value.kind() != Kind::map) continue;
        Value inner = Value::map();
        // One level down the rules are looser: an empty text is kept and a list may have any key,
        // which is how "hs-tags" from supportConfig gets through. A map inside this map is
        // dropped.
        for (size_t j = 0; j < value.size(); ++j) {
            if (value.keyAt(j).empty()) continue;
            if (value[j].kind() == Kind::text) inner.set(value.keyAt(j), value[j]);
            if (value[j].kind() == Kind::list) inner.set(value.keyAt(j), parseValueVectorToArrayElva(value[j]));
        }
        map.set(key, inner);
    }
    return {map};
}

static constexpr const char* kBot = "AIHelp";

// Inside a member function the bare name would find the class's own init first, so Java methods
// that share a member's name are written with their namespace. Those with a name of their own,
// such as showFAQList, don't need it.
void ECServiceNative::init(const std::string& appKey, const std::string& domain, const std::string& appId) {
    runOnJava(java::support::init, appKey, domain, appId);
}
void ECServiceNative::setName(const std::string& name) { runOnJava(java::support::setName, name); }
void ECServiceNative::setUserId(const std::string& uid) {
    // An empty id makes no call at all, so it can't be used to clear the user. The name, the
    // tokens and the VIP text below are guarded in the same way, but setName passes on whatever it
    // gets.
    if (!uid.empty()) runOnJava(java::support::setUserId, uid);
}
void ECServiceNative::setUserName(const std::string& name) {
    if (!name.empty()) runOnJava(java::support::setUserName, name);
}
void ECServiceNative::setServerId(int id) { runOnJava(java::support::setServerId, id); }
void ECServiceNative::setSDKLanguage(const std::string& language) { runOnJava(java::support::setSDKLanguage, language); }
void ECServiceNative::useDevice() { runOnJava(java::support::useDevice); }
void ECServiceNative::setEvaluateStar(int stars) { runOnJava(java::support::setEvaluateStar, stars); }
void ECServiceNative::setFcmToken(const std::string& token, bool flag) {
    if (!token.empty()) runOnJava(java::support::setFcmToken, token, flag);
}
void ECServiceNative::registerDeviceToken(const std::string& token, bool flag) {
    if (!token.empty()) runOnJava(java::support::registerDeviceToken, token, flag);
}
void ECServiceNative::showFAQs() { runOnJava(showFAQList); }
void ECServiceNative::showFAQs(const Value& config) { runOnJava(showFAQListWith, sent(config)); }
void ECServiceNative::showFAQSection(const std::string& id) { runOnJava(java::support::showFAQSection, id); }
void ECServiceNative::showFAQSection(const std::string& id, const Value& config) { runOnJava(showFAQSectionWith, id, sent(config)); }
void ECServiceNative::showSingleFAQ(const std::string& id) { runOnJava(showFAQ, id); }
void ECServiceNative::showSingleFAQ(const std::string& id, const Value& config) { runOnJava(showFAQWith, id, sent(config)); }
void ECServiceNative::showConversation(const std::string& uid, int serverId) { runOnJava(java::support::showConversation, uid, serverId); }
void ECServiceNative::showConversation(const std::string& uid, int serverId, const Value& config) {
    runOnJava(showConversationWith, uid, serverId, sent(config));
}

void ECServiceNative::showElva(const std::string& name, const std::string& uid, int serverId, const std::string& token,
                               const std::string& flag) {
    // The token goes ahead of the server id here, the reverse of this method's own parameters. The
    // three variants below do the same.
    runOnJava(showElvaChatServiceFrom2dx, kBot, name, uid, token, serverId, flag);
}
void ECServiceNative::showElva(const std::string& name, const std::string& uid, int serverId, const std::string& token,
                               const std::string& flag, const Value& config) {
    runOnJava(showElvaChatServiceWith, kBot, name, uid, token, serverId, flag, sent(config));
}
void ECServiceNative::showElvaOP(const std::string& name, const std::string& uid, int serverId, const std::string& token,
                                 const std::string& flag, const Value& config) {
    runOnJava(showElvaChatServiceOPFrom2dx, kBot, name, uid, token, serverId, flag, sent(config));
}
void ECServiceNative::showElvaOP(const std::string& name, const std::string& uid, int serverId, const std::string& token,
                                 const std::string& flag, const Value& config, int n) {
    runOnJava(showElvaChatServiceOPWithNumber, kBot, name, uid, token, serverId, flag, sent(config), n);
}
void ECServiceNative::showVIPChat(const std::string& text) {
    if (!text.empty()) runOnJava(java::support::showVIPChat, text);
}
std::string ECServiceNative::getNotificationMessage() {
    runOnJava(java::support::getNotificationMessage);
    return "";
}

void setUpCustomerSupport() {
    static bool done = false;
    // While the switch is off, `done` stays false, so a later call can still start the kit.
    if (done || !GlobalData::shared()->aiServiceSwitch) return;
    // Set before the domain is looked at: without a domain the first call with the switch on is
    // also the last that does anything.
    done = true;
    if (service::text("supportDomain").empty()) return;
    auto& local = UserDefault::getInstance();
    ECServiceNative::init(service::text("supportAppKey"), service::text("supportDomain"), service::text("supportAppId"));
    // Id and server come from the local settings, not from the player's record. showAllQuestions
    // sets the id again from player().
    ECServiceNative::setUserId(local.getStringForKey("game_uid"));
    ECServiceNative::setName("Talvenport");
    ECServiceNative::setServerId(local.getIntegerForKey("server_id"));
}

// Callers give the bare server number, as the "s" is added here: server "12" and uid "345" end in
// "Gserver=s12&useruid=345". Only the uid is percent-encoded.
std::string supportPageOf(const std::string& server, const std::string& uid) {
    return fmt::format("http://{}/vqadmin/admin/admincp.php?mod=user&act=userinfo&action=view&Gserver=s{}&useruid={}",
                       service::text("supportAdminHost"),
                       server,
                       percentEncoded(uid));
}

// For staff, a player with VIP 3 still running, pay level 2 and server 7 gets the tags vip3, pay2,
// s7, the version and, outside "market_global", the region. Without `forStaff` the same player
// gets vip3, pay2 and the version.
Value supportConfig(bool forStaff) {
    GlobalData* data = GlobalData::shared();
    std::string version = CCDevice::getVersionCode();
    Value tags = Value::list();
    // The comparison is strict, so the tag is gone from the very second the VIP time ends.
    if (data->getWorldTime() < player().vipEndTime) tags.add(fmt::format("vip{}", VipUtil::getVipLevel(player().vipScore)));
    int payLevel = player().getPayLevel();
    if (payLevel >= 1) tags.add(fmt::format("pay{}", payLevel));
    if (forStaff) tags.add(fmt::format("s{}", player().serverId));
    tags.add(version);
    if (forStaff && data->publishRegion != "market_global") tags.add(data->publishRegion);

    Value metadata = Value::map();
    if (forStaff) metadata.set("GM", supportPageOf(std::to_string(player().serverId), player().uid));
    metadata.set("VersionCode", version);
    // The tags must stay inside the metadata map, since sent() would drop a top-level list with
    // this key.
    metadata.set("hs-tags", tags);
    Value config = Value::map();
    // Set only for players below pay level 1; for others the key is left out altogether.
    if (payLevel < 1) config.set("enableContactUs", "after_viewing_faqs");
    config.set("hs-custom-metadata", metadata);
    return config;
}

static void showAllQuestions(const Value& config) {
    ECServiceNative::setUserId(player().uid);
    ECServiceNative::setUserName(player().name);
    ECServiceNative::showFAQs(config);
}

void CCCommonUtils::showHelpShiftFAQSimple() {
    GlobalData::shared()->supportViewOpened = true;
    showAllQuestions(supportConfig(false));
}

void CCCommonUtils::showHelpShiftFAQ(int kind) {
    CCDevice::doPlatformCollectUserInfo(player().uid, player().name, std::to_string(player().level));
    GlobalData::shared()->supportViewOpened = true;
    if (kind == 0) showAllQuestions(supportConfig(true));
}

// A thing's configuration entry has two help ids, and the switch that lets setUpCustomerSupport
// start the kit also picks between them.
static std::string helpId(const std::string& configId) {
    return LocalController::shared()->getObjectByKey(configId)->getString(GlobalData::shared()->aiServiceSwitch ? "el_id" : "help_id");
}

void CCCommonUtils::showHelpShiftFAQ(const std::string& configId) {
    std::string id = helpId(configId);
    // The literal 0 picks the int overload, so a thing without an id leads to all questions, with
    // the staff details. A section that has an id opens without them.
    if (id.empty()) showHelpShiftFAQ(0);
    else ECServiceNative::showFAQSection(id, supportConfig(false));
}

void CCCommonUtils::showSingleFAQ(const std::string& configId) {
    std::string id = helpId(configId);
    if (id.empty()) showHelpShiftFAQ(0);
    else ECServiceNative::showSingleFAQ(id, supportConfig(false));
}
