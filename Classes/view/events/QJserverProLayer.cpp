// Help with a contest: what is asked most, and a conversation with customer support. Both tell which server the player is on.
#include "Ext/CCDevice.h"
#include "Ext/shorthands.h"
#include "controller/core/GameController.h"
#include "controller/net/NetController.h"
#include "controller/platform/ECServiceNative.h"
#include "events.h"
#include "records/account/AccountStore.h"
#include "records/data.h"
#include "records/store/VipUtil.h"
#include "view/kit/kit.h"

class QJserverProLayer : public PopupBaseView {
public:
    static QJserverProLayer* create() { return make<QJserverProLayer>(); }
    bool init() override {
        if (!load("serverProLayer", {common(15)})) return false;
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, onInfoBtnClick, onSendBtnClick);

    // The player's support tags in their order; "" is left out.
    static Value configWith(std::initializer_list<std::string> tags, Value metadata) {
        Value list = Value::list(), config = Value::map();
        for (const std::string& tag : tags)
            if (!tag.empty()) list.add(tag);
        metadata.set("hs-tags", list);
        if (data().playerInfo->getPayLevel() < 1) config.set("enableContactUs", "after_viewing_faqs");
        config.set("hs-custom-metadata", metadata);
        return config;
    }
    static std::string vipTag() {
        const PlayerInfo& player = *data().playerInfo;
        return data().getWorldTime() < player.vipEndTime ? fmt::format("vip{}", VipUtil::getVipLevel(player.vipScore)) : "";
    }
    static std::string payTag() {
        const int level = data().playerInfo->getPayLevel();
        return level < 1 ? "" : fmt::format("pay{}", level);
    }

    void onInfoBtnClick() {
        const NetController& net = *NetController::shared();
        const std::string zone = net.getZone(), region = data().publishRegion;
        Value metadata = Value::map();
        metadata.set("VersionCode", CCDevice::getVersionCode());
        metadata.set("kuafu_kill_Log", fmt::format("==sid:{}, ip:{}, port:{}, zoon:{}, ErrorLog:{}", net.getServerId(), net.getIp(),
                                                   net.getPort(), zone, GameController::getInstance()->getLoginErrorLog()));
        data().supportViewOpened = true;
        ECServiceNative::showSingleFAQ("1847", configWith({vipTag(), "kuafu_kill", "s" + serverIdOfZone(zone), payTag(),
                                                           region == "market_global" ? "google" : region, CCDevice::getVersionCode()},
                                                          metadata));
    }
    void onSendBtnClick() {
        const PlayerInfo& player = *data().playerInfo;
        const std::string server = settings().getStringForKey("server_id"), region = data().publishRegion;
        Value metadata = Value::map();
        metadata.set("GM", supportPageOf(server, player.uid));
        data().supportViewOpened = true;
        ECServiceNative::showElva(
            player.name, player.uid, player.serverId, data().parseRegisterId, "1",
            configWith({payTag(), vipTag(), "kuafu_kill", region == "market_global" ? "" : region, server.empty() ? "" : "s" + server},
                       metadata));
    }

    CCSafeObject<Node> m_touchNode;
};

PopupBaseView* openContestSupport() { return asDialog(QJserverProLayer::create()); }
