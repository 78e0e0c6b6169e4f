#include "contestSupport.h"
#include "Ext/CCDevice.h"
#include "Ext/shorthands.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "controller/platform/ECServiceNative.h"
#include "records/account/AccountStore.h"
#include "records/data.h"
#include "records/store/VipUtil.h"

constexpr const char *kContestTag = "kuafu_kill", *kUsualStore = "market_global";

static std::string vipTag() {
    return data().getWorldTime() < player().vipEndTime ? fmt::format("vip{}", VipUtil::getVipLevel(player().vipScore)) : "";
}
static std::string payTag() {
    const int level = player().getPayLevel();
    return level < 1 ? "" : fmt::format("pay{}", level);
}

// Tags in their order; "" is left out. Who never paid reads the answers before he may write.
static Value configWith(std::initializer_list<std::string> tags, Value metadata) {
    Value list = Value::list(), config = Value::map();
    for (const std::string& tag : tags)
        if (!tag.empty()) list.add(tag);
    metadata.set("hs-tags", list);
    if (payTag().empty()) config.set("enableContactUs", "after_viewing_faqs");
    config.set("hs-custom-metadata", metadata);
    return config;
}

Value configForAnswers() {
    const std::string zone = net().getZone(), store = data().publishRegion, version = CCDevice::getVersionCode();
    Value metadata = Value::map();
    metadata.set("VersionCode", version);
    metadata.set("kuafu_kill_Log",
                 fmt::format("==sid:{}, ip:{}, port:{}, zoon:{}, ErrorLog:{}",
                             net().getServerId(),
                             net().getIp(),
                             net().getPort(),
                             zone,
                             game().getLoginErrorLog()));
    return configWith({vipTag(), kContestTag, "s" + serverIdOfZone(zone), payTag(), store == kUsualStore ? "google" : store, version},
                      metadata);
}

Value configForConversation() {
    const std::string server = settings().getStringForKey("server_id"), store = data().publishRegion;
    Value metadata = Value::map();
    metadata.set("GM", supportPageOf(server, player().uid));
    return configWith({payTag(), vipTag(), kContestTag, store == kUsualStore ? "" : store, server.empty() ? "" : "s" + server}, metadata);
}
