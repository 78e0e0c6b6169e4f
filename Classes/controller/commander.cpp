// What the server tells about the player's own commander: level, experience and power.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/configUtils.h"
#include "Features.h"
#include "records/GlobalData.h"

static void onPlayerInfo(Dictionary* params) {
    if (!params) return;
    GlobalData::shared()->playerInfo->updateInfo(*params);
    uiHooks().showUserData();
}

static void onUserUpdate(Dictionary* params) {
    if (!params) return;
    constexpr int kFirstLevelRecord = 100099;
    PlayerInfo& player = *GlobalData::shared()->playerInfo;
    const int before = std::exchange(player.level, params->getInt("level", player.level));
    player.exp = params->getInt("exp", player.exp);
    player.maxExp = params->getInt("maxExp", player.maxExp);
    if (player.level > before && !CCCommonUtils::getPropById(std::to_string(kFirstLevelRecord + player.level), "level_item").empty())
        postNotification("PlayerLevelup", Dictionary::create());
    uiHooks().showUserData();
    GlobalData::shared()->resourceInfo.setResourceData(params->getDictionary("cityResource"));
}

constexpr PushRow pushes[] = {
    {"player.info", onPlayerInfo},
    {"push.user.update", onUserUpdate},
};

void registerCommander() { features::add(pushes); }
