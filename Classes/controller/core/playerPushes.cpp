// The server's news of the player and of what GlobalData keeps for all features.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/tell.h"
#include "controller/Features.h"
#include "controller/init/sections.h"
#include "controller/lord/GeneralManager.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/account/notices.h"
#include "records/account/photoVersions.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/lord/levelRecords.h"
#include "records/lord/notices.h"
#include "records/troops/TroopState.h"

// --- the player

static void onPlayerInfo(Dictionary* params) {
    player().updateInfo(*params);
    gameHooks().showPlayer(true);
    postNotification(notice::lordExpChanged);  // his profile also shows his power
}

static void reachLevel(int level, const Dictionary& params) {
    Dictionary* gifts = Dictionary::create();
    if (params.has("gift_AP")) {
        data().energy = int(std::min<long long>((long long)data().energy + params.getInt("gift_AP"), data().physicalK1));
        gifts->set("gift2", params.getInt("gift_AP"));
    }
    if (params.has("has_gift")) gifts->set("has_gift", true);
    player().level = level;
    if (level <= 1) return;
    if (CCCommonUtils::getPropById(levelRecordId(level - 1), "level_item").empty()) ++data().levelUpReward;
    else postNotification(notice::playerLevelUp, gifts);
}

static void onUserUpdate(Dictionary* params) {
    if (const int level = params->getInt("level", player().level); level != player().level) reachLevel(level, *params);
    storeValue(player().exp, params->objectForKey("exp"));
    storeValue(player().maxExp, params->objectForKey("maxExp"));
    storeValue(player().gmFlag, params->objectForKey("gmFlag"));
    generals().followPlayer();
    generals().updateGenerals(params->getArray("userGenerals"));
    gameHooks().showPlayer(false);
    postNotification(notice::lordExpChanged);
    data().resourceInfo.setResourceData(params->getDictionary("cityResource"));
    if (player().level > 15) AppLibHelper::googleRemarketingReporter("achievedLevel", std::to_string(player().level));
}

static void onPicture(Dictionary* params) {
    if (params->getString("uid") != player().uid || !storeValue(player().picVer, params->objectForKey("picVer"))) return;
    const bool rejected = player().picVer > photoVersions::kTurnedDown, shown = !rejected && player().isUseCustomPic();
    if (rejected) toast("4100005");
    if (rejected || shown) postNotification(notice::portraitChanged);
    if (shown) postNotification(notice::portraitUploaded);
}

static void onEnergy(Dictionary* params) {
    storeValue(data().energy, params->objectForKey("energy"));
    storeValue(data().nextEnergyRecoverTime, params->objectForKey("nextEnergyRecoverTime"));
    postNotification(notice::energyChanged);
}

static void onRatingWish(Dictionary*) {
    PopupBaseView* view = isInTutorial() ? nullptr : gameHooks().makeRatingView(false);
    if (popups().pushPop(view)) popups().addPopupView(view);
}

static void onMailConfirmed(Dictionary*) {
    UserDefault::getInstance().setIntegerForKey("email_Confirm", 1);
    UserDefault::getInstance().flush();
    postNotification(notice::accountLinked);
}

// A banner for everybody. An argument is a value ("v") or the key of a text ("c").
static void onNotice(Dictionary* params) {
    std::vector<std::string> arguments;
    eachDictionary(params->getArray("para"), [&](const Dictionary& entry) {
        const std::string kind = entry.getString("t"), value = entry.getString("v");
        arguments.push_back(kind == "v" ? value : kind == "c" ? lang(value) : "");
    });
    const std::string key = params->getString("msgId");
    const std::string text = key.empty() ? "" : arguments.empty() ? lang(key) : CCCommonUtils::getMessageInfo(key, arguments);
    if (!text.empty()) CCCommonUtils::flySystemUpdateHint((data().getTimeStamp() + 60.) * 1000, true, text, 2, "");
}

// --- the city and its soldiers

static void onAttacked(Dictionary* params) {
    if (!params->has("cityDefValue") || !params->has("ft")) return;
    data().cityDefValue = params->getInt("cityDefValue");
    data().cityFireTime = params->getDouble("ft");
    data().cityFireReceivedTime = data().getTimeStamp() * 1000.0;
    postNotification(notice::cityFireChanged);
}

constexpr PushRow pushes[] = {
    {"lord.recover.energy", onEnergy},
    {"player.info", onPlayerInfo},
    {"push.bs", onMailConfirmed},
    {"push.common.notice", onNotice},
    {"push.facilities.buff.info",
     [](Dictionary* params) {
         sections::initFacilities({*params});
         if (WorldMap::shown()) WorldMap::shown()->followNews();
     }},
    {"push.picVer.update", onPicture},
    {"push.popup.5star", onRatingWish},
    {"push.user.update", onUserUpdate},
    {"push.vipstore.active.point", [](Dictionary* params) { storeValue(player().vipActivePoint, params->objectForKey("activepoint")); }},
    {"push.world.injured", onAttacked},
    {"world.effect.push", worldEffectPush},
};

void registerPlayerPushes() { features::add(pushes); }
