#include "sharing.h"
#include "Ext/CCDevice.h"
#include "Ext/serviceSettings.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "FBUtilies.h"
#include "commands/CommandBase.h"
#include "commands/social/MineCommands.h"
#include "controller/net/netHooks.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/host/json.h"
#include "records/data.h"
#include "records/social/SocialState.h"

const Dictionary* sharing::record(const std::string& id) { return objectIn(socialState().fbShareMap, id); }

std::string sharing::pageOf(const Dictionary& post) { return post.getString("link", service::text("feedLink")); }
std::string sharing::pictureOf(const Dictionary& post) {
    return post.getString("pictureUrl", service::text("feedPictureBase") + "/gameicon200.png");
}

bool sharing::publish(const std::string& id, const std::string& word, int flag) {
    const Dictionary* share = record(id);
    if (!share) return false;
    const auto text = [&](const char* key) { return lang(share->getString(key), word); };
    FBUtilies::fbPublishFeedDialog(
        text("name"), text("caption"), text("linkDescription"), pageOf(*share), pictureOf(*share), flag, share->getString("ref"));
    return true;
}

bool sharing::mayPublish(const std::string& id) {
    const Dictionary* share = record(id);
    return share && share->getInt("ON") == 1 && FBUtilies::fbIsLogin() && FBUtilies::fbHasGranted(share->getString("permissions"));
}

// The story, when it may be told now; the key remembers the time. Null: not yet.
static const Dictionary* storyDue(const std::string& id, const std::string& key) {
    if (!sharing::mayPublish(id)) return nullptr;
    const int told = toInt(settings().getStringForKey(key)), now = data().getTimeStamp();
    const Dictionary* story = sharing::record(id);
    if (told > 0 && now <= told + story->getDouble("Limit")) return nullptr;
    settings().setStringForKey(key, std::to_string(now));
    settings().flush();
    return story;
}

void sharing::tellStory(const std::string& id, const std::vector<std::string>& words) {
    const Dictionary* due = storyDue(id, id.starts_with("wishing_") ? "facebookWishingTimeRecord" : id + "_ShareDataTime");
    if (!due) return;
    const Dictionary& story = *due;
    std::string object = story.getString("object");
    for (size_t i = 0; i < words.size(); ++i) object = replaceAll(object, fmt::format("{{{}}}", i), words[i]);
    FBUtilies::fbPostMethod(story.getString("method"), story.getString("object_type"), object, "", "", story.getString("ref"));
}

void sharing::tellOfQuest() {
    const Dictionary* story = storyDue("finish_quest", "facebookShareDataTime");
    if (!story) return;
    const std::string action = story->getString("action"), type = story->getString("object_type"), object = story->getString("object");
    if (action.empty() || type.empty() || object.empty()) return;
    FBUtilies::fbPostAction(action, type, object);
    FBUtilies::reportFeed(story->getString("ref"));
}

void sharing::followAppLink() {
    constexpr const char *kLink = "fbAPPLink", *kLinkOfApple = "iso_fbAPPLink";
    std::string link = settings().getStringForKey(kLink);
    if (link.empty()) link = settings().getStringForKey(kLinkOfApple);
    if (link.empty()) return;
    const auto between = [&](std::string_view before, std::string_view behind) {
        const size_t start = link.find(before);
        if (start == link.npos) return std::string();
        const std::string rest = link.substr(start + before.size());
        return rest.substr(0, rest.find(behind));
    };
    if (const std::string ids = between("request_ids=", "&ref"); !ids.empty()) {
        (new FeedRewardCommand(ids, 1))->sendAndRelease();
        FBUtilies::appEventFBEntrance("request");
    } else if (const std::string key = between("feed_key=", "_feed"); !key.empty()) {
        (new FeedRewardCommand(key, 0))->sendAndRelease();
        FBUtilies::appEventFBEntrance("feed");
    }
    const bool isPromotion = link.find("promotion") != link.npos && link.find("ferrowmark") != link.npos;
    if (const std::string id = between("id=", "&"); isPromotion && !id.empty())
        (new SimpleCommand("exchange.promotion"))->with("telkomselpromotion", id)->silently()->sendAndRelease();
    for (const char* key : {kLink, kLinkOfApple}) settings().setStringForKey(key, "");
    settings().flush();
}

// --- the link

const std::string& sharing::link() { return g_theBranchLinkUrl; }
void sharing::forgetLink() { g_theBranchLinkUrl.clear(); }

// Servers compare this text: keys in order, blanks and all, and the misspelt word.
static std::string linkData() {
    const auto quoted = [](const std::string& text) { return Value(text).toJson(); };
    return fmt::format(R"({{"deviceid": {}, "serverid": {}, "type": "firend_invite", "uid": {}}})",
                       quoted(CCDevice::getDeviceUid()),
                       player().serverId,
                       quoted(player().uid));
}

// Older versions used the bare text as a key.
static std::string remembered(const std::string& text) {
    const std::string value = settings().getStringForKey(usedLinkKey(text));
    return value.empty() ? settings().getStringForKey(text) : value;
}

static void report() {  // its answer marks the link as known to the server
    const std::string& url = g_theBranchLinkUrl;
    auto* request = (new SimpleCommand("Branch.Invite"))->with("data", linkData())->with("url", url);
    request->silently()->then([url](const Dictionary&) { markLinkUsed(url); })->sendAndRelease();
}

void sharing::prepareLink() {
    if (!g_theBranchLinkUrl.empty()) return;
    g_theBranchLinkUrl = remembered(linkData());
    if (g_theBranchLinkUrl.empty()) CCDevice::createBranchLinkUrl(linkData());
}

void sharing::keepLink() {
    if (g_theBranchLinkUrl.empty()) return;
    if (remembered(linkData()) != g_theBranchLinkUrl) {
        settings().setStringForKey(usedLinkKey(linkData()), g_theBranchLinkUrl);
        settings().setStringForKey(usedLinkKey(g_theBranchLinkUrl), linkData());
        settings().flush();
    }
    if (const std::string state = remembered(g_theBranchLinkUrl); !state.empty() && state != "OK") report();
}
