// Functions by which the app's Java part hands over what it found out: about the device, the start, the social networks. Most keep a text
// and tell whoever waits for it.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/notices.h"
#include "app/jni_natives.h"
#include "commands/core/smallCommands.h"
#include "controller/core/GameController.h"
#include "controller/platform/DeeplinkController.h"
#include "controller/platform/PushUtil.h"
#include "controller/social/FBUtilies.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/account/AccountStore.h"
#include "records/account/notices.h"
#include "records/data.h"

static void remember(std::initializer_list<std::pair<const char*, std::string>> values, const char* notification = nullptr,
                     Ref* object = nullptr) {
    for (auto& [key, value] : values) UserDefault::getInstance().setStringForKey(key, value);
    UserDefault::getInstance().flush();
    if (notification) postNotification(notification, object);
}

// --- texts that go into the client state

#define STATE_FUNCTION(name, field)                                                \
    JAVA_FUNCTION(void, org_orlix_ext_Native_##name, jstring text) {               \
        onGameThread([value = fromJavaText(env, text)] { data().field = value; }); \
    }
STATE_FUNCTION(nativeSetAdReferrer, installReferrer)
STATE_FUNCTION(nativeSetAndroidID, androidId)
STATE_FUNCTION(nativeSetFromCountry, fromCountry)
STATE_FUNCTION(nativeSetGcmRegisterId, gcmRegisterId)
STATE_FUNCTION(nativeSetGotoType, gotoType)
STATE_FUNCTION(nativeSetIMEI, imei)

JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetStartType, jstring type) {
    onGameThread([text = fromJavaText(env, type)] { data().setStartType(text); });
}

// --- registrations for pushes of the phone's system

#define PUSH_FUNCTION(name, channel)                                         \
    JAVA_FUNCTION(void, org_orlix_ext_Native_##name, jstring id) {           \
        onGameThread([value = fromJavaText(env, id)] {                       \
            data().parseRegisterId = value;                                  \
            PushUtil::getInstance()->onRegisterdAccount(channel, value, ""); \
        });                                                                  \
    }
PUSH_FUNCTION(nativeSetParseRegisterId, "fcm")
PUSH_FUNCTION(nativeSetBDParseRegisterId, "bd")
PUSH_FUNCTION(nativeSetPlatformParseRegisterId, "xg")

// --- the rest of the native helper

JAVA_FUNCTION(jboolean, org_orlix_ext_Native_nativeGetIsShowStatusBar) {
    return UserDefault::getInstance().getBoolForKey("ISetting_HideStatusBar", true);
}
JAVA_FUNCTION(jboolean, org_orlix_ext_Native_nativeGetIs3DWorld) {
    return UserDefault::getInstance().getBoolForKey("ISetting_3DWorld", true);
}
JAVA_FUNCTION(jstring, org_orlix_ext_Native_nativeGetMyServer) {
    const std::string zone = AccountStore::load().zone;
    return static_cast<jstring>(toJavaText(env, zone.size() > 3 ? serverIdOfZone(zone) : zone));
}
JAVA_FUNCTION(jstring, org_orlix_ext_Native_nativeGetAFKText) {
    return static_cast<jstring>(toJavaText(env, "You have a free chance on the lottery. Click it to try your luck!"));
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetDeeplinkParams, jstring link) {
    onGameThread([text = fromJavaText(env, link)] { DeeplinkController::postDeeplink(text); });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetEmulatorType) {
    onGameThread([] { data().isEmulator = true; });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetPingResult, jstring result) {
    onGameThread([text = fromJavaText(env, result)] {
        if (!text.empty()) postNotification(notice::pingResult, String::create(text));
    });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeShowWaitInterface) {
    onGameThread([] { game().showWaitInterface(); });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeRemoveWaitInterface) {
    onGameThread([] { game().removeWaitInterface(); });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_quitGame) {
    onGameThread([] { game().quitGame(); });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeAPPLink, jstring link) {
    onGameThread([text = fromJavaText(env, link)] { remember({{"fbAPPLink", text}}); });
}

// The city scene takes the advertising id. When it found none and has gone on, the server hears of the late one by itself.
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetGaid, jstring id) {
    onGameThread([text = fromJavaText(env, id)] {
        if (data().lateGaid != "missed") {
            data().lateGaid = text;
            return;
        }
        data().gaid = text;
        (new UserBindGaidCommand(text))->sendAndRelease();
    });
}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeIsGooglePlayAvailable, jstring answer) {
    onGameThread([text = fromJavaText(env, answer)] { GlobalData::s_isGooglePlayAvailable = text == "1"; });
}

// Another account of the publisher is another player.
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetPlatformUID, jstring uid) {
    onGameThread([text = fromJavaText(env, uid)] {
        data().platformUid = text;
        if (text.empty()) return;
        if (text != UserDefault::getInstance().getStringForKey("platformUid")) AccountStore::forgetPlayer();
        remember({{"platformUid", text}}, "msg_platformUID");
    });
}

// Called, but without a meaning for this game.
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetConnectConfig) {}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeSetABTestConfig) {}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeShowLoginPanel) {}
JAVA_FUNCTION(void, org_orlix_ext_Native_nativeCloseLoginPanel) {}
JAVA_FUNCTION(jint, org_orlix_ext_Native_nativeGetAbFlag) { return 0; }
JAVA_FUNCTION(jint, org_orlix_ext_Native_nativeGetServerId) { return 0; }
JAVA_FUNCTION(jint, org_orlix_ext_Native_nativeIsGECLogEnable) { return 0; }
JAVA_FUNCTION(jint, org_orlix_ext_Native_nativeGetMultiLangText) { return 0; }

// --- social networks

#define SOCIAL_FUNCTION(name, what)                                                                   \
    JAVA_FUNCTION(void, org_ostrel_zarn_bastion_sns_FBUtil_##name, jstring text) {                    \
        onGameThread([value = fromJavaText(env, text)] { FBUtilies::told(FBUtilies::what, value); }); \
    }
SOCIAL_FUNCTION(nativeSendFriendsList, playingFriends)
SOCIAL_FUNCTION(nativeSendInviteFriendsList, idleFriends)
SOCIAL_FUNCTION(nativeSendRequestFriendsList, requests)
SOCIAL_FUNCTION(nativeSetFBUID, ownId)

JAVA_FUNCTION(void, org_ostrel_zarn_bastion_sns_FBUtil_nativeSetIsLogin, jboolean ok, jstring uid, jstring name, jstring token,
              jstring email) {
    if (!ok) return;
    onGameThread(
        [uid = fromJavaText(env, uid), name = fromJavaText(env, name), token = fromJavaText(env, token), email = fromJavaText(env, email)] {
            FBUtilies::loggedIn(uid, name, token, email);
        });
}
JAVA_FUNCTION(void, org_ostrel_zarn_bastion_sns_FBUtil_nativeSetIsFBFan, jboolean fan) {
    onGameThread([fan] { postNotification("MFBFans", Bool::create(fan)); });
}
JAVA_FUNCTION(void, org_ostrel_zarn_bastion_sns_FBUtil_nativeSetRequestResult, jint result, jstring id) {
    onGameThread([result, id = fromJavaText(env, id)] { FBUtilies::requestEnded(result, id); });
}
JAVA_FUNCTION(void, org_ostrel_zarn_bastion_sns_FBUtil_nativeSetFeedDialogResult, jint result) {
    onGameThread([result] { FBUtilies::feedEnded(result); });
}
JAVA_FUNCTION(void, org_ostrel_zarn_bastion_sns_FBUtil_nativeSendHeadImgUrl, jstring url) {
    onGameThread([text = fromJavaText(env, url)] { postNotification(notice::portraitUrlCame, String::create(text)); });
}
JAVA_FUNCTION(jstring, org_ostrel_zarn_bastion_sns_FBUtil_nativeGetFBLikeUrl) {
    return static_cast<jstring>(toJavaText(env, data().fbLikeUrl));
}
JAVA_FUNCTION(void, com_brannock_of_util_MyGooglePlusUtil_nativeSetIsLogin, jboolean ok, jstring id) {
    onGameThread([ok, text = fromJavaText(env, id)] {
        if (ok && !text.empty()) postNotification("MGPLoginSucess", String::create(text));
    });
}
