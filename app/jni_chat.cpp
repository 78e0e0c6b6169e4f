// Functions by which the Java module's chat acts through the game, and reads its texts and pictures.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WebImages.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/LocalTextController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "app/jni_natives.h"
#include "commands/chat/ChatCommands.h"
#include "commands/items/ItemCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/chat/JNIScheduleObject.h"
#include "controller/core/GameController.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "controller/lua/LuaController.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "records/mail/notices.h"
#include "view/chat/chat.h"

#define TEXT(name) hostText(env, name, __func__)
#define HOST_FUNCTION(Result, name, ...) JAVA_FUNCTION(Result, com_tessly_chatservice_host_GameHost_##name __VA_OPT__(, ) __VA_ARGS__)

using Module = ChatServiceNative;

std::string hostText(JNIEnv* env, jstring text, const char* function) {
    if (text) return fromJavaText(env, text);
    onGameThread(
        [where = fmt::format("{}(jni_chat.cpp:{})", function, __LINE__)] { Module::trackExceptionOnFB("GetStringUTFChars", where); });
    return "";
}

// --- lines

HOST_FUNCTION(void, sendChatMessage, jstring text, jint channel, jstring sendLocalTime) {
    onGameThread([text = TEXT(text), channel, sendLocalTime = TEXT(sendLocalTime)] {
        const int type = channel == Module::kCountry ? chatChannel::country : channel == Module::kAlliance ? chatChannel::alliance : -1;
        chats().sendCountryChat(text, type, chatPost::plain, sendLocalTime);
    });
}
HOST_FUNCTION(void, sendHornMessage, jstring text, jboolean usePoint, jstring sendLocalTime) {
    onGameThread([text = TEXT(text), usePoint, sendLocalTime = TEXT(sendLocalTime)] {
        chats().sendNotice(text, itemIds::kLoudspeaker, usePoint != 0, sendLocalTime);
    });
}
HOST_FUNCTION(jint, getHornBanedTime) {
    const BetweenFrames steady;
    const int left = chats().noticeBanLeft();
    if (left > 0) onGameThread([left] { tellText(lang("105334") + "\n" + lang("105335") + written::countdown(left)); });
    return left;
}
HOST_FUNCTION(jint, isHornEnough) {
    const BetweenFrames steady;
    return tools().isHaveToolByID(itemIds::kLoudspeaker) ? 0 : chats().noticePrice;
}
HOST_FUNCTION(jboolean, isCornEnough, jint gold) {
    const BetweenFrames steady;
    return player().gold >= gold;
}
HOST_FUNCTION(void, requestChatMsg, jint channel) {
    onGameThread([channel] { chats().sendRequestChatFromAndroid(channel); });
}
HOST_FUNCTION(void, getMsgBySeqId, jint start, jint end, jint channel, jstring id) {
    onGameThread([=, id = TEXT(id)] { (new GetMsgBySeqIdCommand(start, end, channel, id))->sendAndRelease(); });
}
HOST_FUNCTION(void, getLatestChatMessage) {
    onGameThread([] { chats().getLatestMessage(); });
}
HOST_FUNCTION(void, postChatLatestInfo, jstring json) {
    onGameThread([json = TEXT(json)] { chats().jnilastestChatInfoStr(json); });
}
HOST_FUNCTION(void, postNotifyMailPopup) {
    onGameThread([] {
        if (!Module::isChatShowing) postNotification(notice::mailsAdded, Integer::create(20));
    });
}
HOST_FUNCTION(void, postCurChannel, jint channel) {
    onGameThread([channel] { Module::m_channelType = channel; });
}
HOST_FUNCTION(void, notifyWebSocketStatus, jboolean isConnecting) {
    onGameThread([isConnecting] { Module::isWbSocketConnecting = isConnecting; });
}

// --- its text field, while a window of the game uses it

template <class Task> static void tellFieldsWindow(Task task) {
    onGameThread([task] {
        if (Module::sendMessageListener) task(*Module::sendMessageListener);
    });
}
HOST_FUNCTION(void, onTextChanged, jstring text) {
    tellFieldsWindow([text = TEXT(text)](ChatServiceMessageListener& window) { window.onTextChanged(text); });
}
HOST_FUNCTION(void, sendMessage, jstring text) {
    tellFieldsWindow([text = TEXT(text)](ChatServiceMessageListener& window) { window.sendMessage(text); });
}
HOST_FUNCTION(void, onBackPressed) {
    tellFieldsWindow([](ChatServiceMessageListener& window) { window.onBackPressed(); });
}
HOST_FUNCTION(void, set2dxViewHeight, jint height, jint keyboard) {
    tellFieldsWindow([=](ChatServiceMessageListener& window) { window.setHeightFromNative(height, keyboard); });
}

// --- mutes, blocks, complaints

HOST_FUNCTION(void, shieldPlayer, jstring uid) {
    onGameThread([uid = TEXT(uid)] { chats().shieldPlayer(uid); });
}
HOST_FUNCTION(void, unShieldPlayer, jstring uid, jstring name) {
    onGameThread([uid = TEXT(uid), name = TEXT(name)] { chats().unShieldPlayer(uid, name); });
}
HOST_FUNCTION(void, banPlayerByIndex, jstring uid, jint index) {
    onGameThread([uid = TEXT(uid), index] { chats().banPlayer(uid, index); });
}
HOST_FUNCTION(void, unBanPlayer, jstring uid) {
    onGameThread([uid = TEXT(uid)] { chats().unBanPlayer(uid); });
}
HOST_FUNCTION(void, banPlayerNoticeByIndex, jstring, jint) {}  // the module calls these two; the game has no such request
HOST_FUNCTION(void, unBanPlayerNotice, jstring) {}
HOST_FUNCTION(void, reportCustomHeadImg, jstring uid) {
    onGameThread([uid = TEXT(uid)] { chats().reportCustomHeadPic(uid); });
}
HOST_FUNCTION(void, reportPlayerChatContent, jstring uid, jstring content) {
    onGameThread([uid = TEXT(uid), content = TEXT(content)] { chats().reportPlayerChatContent(uid, content); });
}
HOST_FUNCTION(void, joinAnnounceInvitation, jstring allianceId) {
    onGameThread([allianceId = TEXT(allianceId)] { chats().joinAnnounceInvitation(allianceId); });
}

// --- translation

HOST_FUNCTION(void, callJWApi) {
    onGameThread([] {
        const std::string& language = LocalTextController::shared()->getLanguageFileName();
        if (!language.empty()) game().callJWApi("action=Google_Translate_TargetLang." + language);
    });
}
HOST_FUNCTION(void, translateOptimize, jstring method, jstring from, jstring to, jstring text, jstring translation) {
    onGameThread([method = TEXT(method), from = TEXT(from), to = TEXT(to), text = TEXT(text), translation = TEXT(translation)] {
        chats().translateOptimize(method, from, to, text, translation);
    });
}
HOST_FUNCTION(void, translateMsgByLua, jstring, jstring) {}
HOST_FUNCTION(jboolean, canTransalteByLua) {
    const BetweenFrames steady;
    return scripting().canTranslate();
}

// --- red packets

HOST_FUNCTION(void, sendRedPackage) {
    onGameThread([] { openRedPacketSender(false); });
}
HOST_FUNCTION(void, getRedPackageStatus, jstring packet) {
    onGameThread([packet = TEXT(packet)] {
        if (const auto parts = splitText(packet, "_"); parts.size() == 2)
            (new GetRedPacketStatusCommand(std::string(parts[0]), toInt(parts[1])))->sendAndRelease();
    });
}

// --- texts, pictures, settings

static jstring javaTextOf(JNIEnv* env, const std::string& text) { return static_cast<jstring>(toJavaText(env, text)); }

template <class... Texts> static jstring textWith(JNIEnv* env, const std::string& key, const Texts&... values) {
    const BetweenFrames steady;
    return javaTextOf(env, hasText(key) ? lang(key, values...) : "");
}
HOST_FUNCTION(jstring, getLang, jstring key) { return textWith(env, TEXT(key)); }
HOST_FUNCTION(jstring, getLang1ByKey, jstring key, jstring a) { return textWith(env, TEXT(key), TEXT(a)); }
HOST_FUNCTION(jstring, getLang2ByKey, jstring key, jstring a, jstring b) { return textWith(env, TEXT(key), TEXT(a), TEXT(b)); }
HOST_FUNCTION(jstring, getLang3ByKey, jstring key, jstring a, jstring b, jstring c) {
    return textWith(env, TEXT(key), TEXT(a), TEXT(b), TEXT(c));
}
HOST_FUNCTION(jstring, getLang4ByKey, jstring key, jstring a, jstring b, jstring c, jstring d) {
    return textWith(env, TEXT(key), TEXT(a), TEXT(b), TEXT(c), TEXT(d));
}
HOST_FUNCTION(jstring, getLang5ByKey, jstring key, jstring a, jstring b, jstring c, jstring d, jstring e) {
    return textWith(env, TEXT(key), TEXT(a), TEXT(b), TEXT(c), TEXT(d), TEXT(e));
}
HOST_FUNCTION(jstring, getNameById, jstring id) {
    const BetweenFrames steady;
    return javaTextOf(env, CCCommonUtils::getNameById(TEXT(id)));
}
HOST_FUNCTION(jstring, getPropById, jstring id, jstring property) {
    const BetweenFrames steady;
    return javaTextOf(env, CCCommonUtils::getPropById(TEXT(id), TEXT(property)));
}
HOST_FUNCTION(jstring, getPicByType, jint type, jint value) {
    const BetweenFrames steady;
    return javaTextOf(env, rewarder().getPicByType(type, value));
}
HOST_FUNCTION(jstring, getCustomHeadPicUrl, jstring uid, jint version) {
    const BetweenFrames steady;
    return javaTextOf(env, CCCommonUtils::getCustomPicUrl(TEXT(uid), version));
}
HOST_FUNCTION(jstring, getCustomHeadPic, jstring url) {
    const BetweenFrames steady;
    return javaTextOf(env, HFUrlImageCache::getCachePath(TEXT(url)));
}
HOST_FUNCTION(jbyteArray, getCommonPic, jstring, jstring path) {
    const BetweenFrames steady;
    std::string bytes = FileUtils::getInstance().getString(TEXT(path));
    if (bytes.empty()) bytes.assign(1, '\0');
    const jbyteArray array = env->NewByteArray(jsize(bytes.size()));
    if (array) env->SetByteArrayRegion(array, 0, jsize(bytes.size()), reinterpret_cast<const jbyte*>(bytes.data()));
    return array;
}
HOST_FUNCTION(jboolean, getNativeGetIsShowStatusBar) {
    const BetweenFrames steady;
    return UserDefault::getInstance().getBoolForKey("ISetting_HideStatusBar", false);
}

// --- its life, and the way back from its screens

HOST_FUNCTION(void, completeInitDatabase) {
    onGameThread([] { Module::completeInitDatabase(); });
}
HOST_FUNCTION(void, changeNickName) {}  // the module calls these two; nothing is left to do
HOST_FUNCTION(void, testMailCommand) {}
HOST_FUNCTION(void, setActionAfterResume, jstring action, jstring uid, jstring name, jstring attachmentId, jboolean returnAfterPopup) {
    const ModuleChoice choice{TEXT(uid), TEXT(name), TEXT(attachmentId)};
    onGameThread([action = TEXT(action), choice, returnAfterPopup] {
        JNIScheduleObject::getInstance()->setActionAfterResume(action, choice, returnAfterPopup != 0);
    });
}
HOST_FUNCTION(void, onResume, jint channel) {
    onGameThread([channel] { JNIScheduleObject::getInstance()->onResume(channel); });
}
HOST_FUNCTION(void, postUnreadMailNum, jint count) {
    onGameThread([count] { JNIScheduleObject::getInstance()->postUnreadMailNum(count); });
}
HOST_FUNCTION(void, getMultiUserInfo, jstring uids) {
    onGameThread([uids = TEXT(uids)] { JNIScheduleObject::getInstance()->getMultiUserInfo(uids); });
}

#undef HOST_FUNCTION
#undef TEXT
