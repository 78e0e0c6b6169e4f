#include "ChatServiceNative.h"
#include "controller/mail/MailController.h"
#include "engine/host/java_bridge.h"

constexpr const char* kModuleClass = "com/tessly/chatservice/controller/ServiceInterface";
constexpr JavaMethod kShowChat{kModuleClass, "showChatActivityFrom2dx", "(IIIZZZ)V"};

template <class T> static const char* javaTypeOf(const T&) {
    return std::is_same_v<T, bool> ? "Z" : std::is_same_v<T, int> ? "I" : "Ljava/lang/String;";
}

// The signature follows from the arguments. These are never logged: they hold what players write.
template <class... Args> static void tellModule(const char* method, const Args&... arguments) {
    const std::string signature = (std::string("(") + ... + javaTypeOf(arguments)) + ")V";
    JavaBridge::getInstance().run({kModuleClass, method, signature.c_str(), true}, arguments...);
}

static bool listsMails() { return MailController::getInstance()->getIsNewMailListEnable(); }
static bool isMailStatus(int status) { return status >= ChatServiceNative::kRead && status <= ChatServiceNative::kDeleted; }

void ChatServiceNative::readSwitches(const Dictionary& dataConfig) {
    const Dictionary* functions = dataConfig.getDictionary("function_on2");
    enableNativeChat = dataConfig.getInt("orginal_chat") == 1 && JavaBridge::getInstance().has(kShowChat);
    enableNativeMail = enableNativeChat && functions && functions->getInt("k6") == 1;
}

void ChatServiceNative::reset() {
    m_curSendMailIndex = 0;
    isChatShowing = enableNativeChat = enableNativeMail = false;
}

void ChatServiceNative::showChatActivityFrom2dx() {
    constexpr int kLongestNotice = 140, kSecondsBetweenLines = 1;
    if (!enableNativeChat || isChatShowing) return;
    JavaBridge::getInstance().run(kShowChat, kLongestNotice, m_channelType, kSecondsBetweenLines, m_rememberPosition, false,
                                  m_isNoticItemUsed);
    isChatShowing = true;
    m_rememberPosition = false;
}

void ChatServiceNative::showChannelListFrom2dx(bool goBack) {
    if (!enableNativeChat || !listsMails()) return;
    isChatShowing = true;
    MailController::getInstance()->getAllianceMember();
    tellModule("showChannelListFrom2dx", goBack);
}

void ChatServiceNative::exitChatActivityFrom2dx(bool atOnce) {
    if (!enableNativeChat) return;
    tellModule("exitChatActivityFrom2dx", atOnce);
    isChatShowing = false;
}

void ChatServiceNative::setIsNewMailListEnable(bool on) {
    if (enableNativeChat) tellModule("setIsNewMailListEnable", on);
}
void ChatServiceNative::setMailNewUIEnable(bool on) {
    if (enableNativeChat) tellModule("setMailNewUIEnable", on);
}
void ChatServiceNative::setMailSortType(int type) {
    if (enableNativeChat) tellModule("setMailSortType", type);
}

void ChatServiceNative::notifyMessageIndex(int index, Text channelId, Text name, bool ofModerator) {
    if (enableNativeChat && index >= 0 && !channelId.empty()) tellModule("notifyMessageIndex", index, channelId, name, ofModerator);
}
void ChatServiceNative::postNoMoreMessage(int channel) {
    if (enableNativeChat) tellModule("postNoMoreMessage", channel);
}
void ChatServiceNative::postChannelNoMoreData(int channel, bool noMore) {
    if (enableNativeChat) tellModule("postChannelNoMoreData", channel, noMore);
}

void ChatServiceNative::setChannelMemberArray(int channel, Text roomId, Text uids, Text roomName) {
    if (enableNativeChat) tellModule("setChannelMemberArray", channel, roomId, uids, roomName);
}
void ChatServiceNative::updateChannelMemberArray(int channel, Text roomId, Text uids, bool added) {
    if (enableNativeChat) tellModule("updateChannelMemberArray", channel, roomId, uids, added);
}
void ChatServiceNative::setChatRoomFounder(Text roomId, Text founderUid) {
    if (enableNativeChat) tellModule("setChatRoomFounder", roomId, founderUid);
}
void ChatServiceNative::notifyChatRoomNameChanged(Text name) {
    if (enableNativeChat && !name.empty()) tellModule("notifyChatRoomNameChanged", name);
}
void ChatServiceNative::deleteChatRoom(Text roomId) {
    if (enableNativeChat && !roomId.empty()) tellModule("deleteChatRoom", roomId);
}
void ChatServiceNative::postIsChatRoomMemberFlag(Text roomId, bool isMember) {
    if (enableNativeChat && !roomId.empty()) tellModule("postIsChatRoomMemberFlag", roomId, isMember);
}
void ChatServiceNative::onCreateChatroomSuccess() {
    if (enableNativeChat) tellModule("onCreateChatroomSuccess");
}

void ChatServiceNative::setMailInfo(Text fromUid, Text mailUid, Text fromName, int type) {
    if (enableNativeChat) tellModule("setMailInfo", fromUid, mailUid, fromName, type);
}
void ChatServiceNative::deleteMail(Text uid, int channel, int type) {
    if (listsMails() && channel >= 0) tellModule("deleteMail", uid, channel, type);
}
void ChatServiceNative::deleteUserMail(Text fromUid) {
    if (enableNativeChat && !fromUid.empty()) tellModule("removeAllMailByUid", fromUid);
}
void ChatServiceNative::setMutiMailStatusByType(int type, int status, bool undone) {
    if (listsMails() && type >= 0 && isMailStatus(status)) tellModule("setMutiMailStatusByType", type, status, undone);
}
void ChatServiceNative::setMutiMailStatusByConfigType(Text uids, int status, bool undone) {
    if (listsMails() && !uids.empty() && isMailStatus(status)) tellModule("setMutiMailStatusByConfigType", uids, status, undone);
}
void ChatServiceNative::setMailSave(Text uid, int saved) {
    if (listsMails() && !uid.empty()) tellModule("setMailSave", uid, saved);
}
void ChatServiceNative::setMailRewardStatus(Text uid) {
    if (listsMails() && !uid.empty()) tellModule("setMailRewardStatus", uid);
}
void ChatServiceNative::setMutiMailRewardStatus(Text uids) {
    if (listsMails() && !uids.empty()) tellModule("setMutiMailRewardStatus", uids);
}
void ChatServiceNative::setMutiMailRewardStatusThenDelete(Text uids) {
    if (listsMails() && !uids.empty()) tellModule("setMutiMailRewardStatusThenDelete", uids);
}
void ChatServiceNative::postMoreMailInfo(bool more, Text lastUid) { tellModule("postMoreMailInfo", more, lastUid); }
void ChatServiceNative::notifyMailDataIndex(int index, bool isPage, bool isFetched) {
    if (index >= 0) tellModule("notifyMailDataIndex", index, isPage, isFetched);
}
void ChatServiceNative::handleGetNewMailMsg(Text summary) {
    if (enableNativeChat) tellModule("handleGetNewMailMsg", summary);
}
void ChatServiceNative::postMailUpdate(Text updates) {
    if (listsMails()) tellModule("postMailUpdate", updates);
}
void ChatServiceNative::postMailDealStatus(Text uid) {
    if (listsMails()) tellModule("postMailDealStatus", uid);
}
void ChatServiceNative::postAddedMailListMail(Text uid) { tellModule("postAddedMailListMail", uid); }
void ChatServiceNative::getDetectMailByMailUid(Text uid) {
    if (listsMails() && !uid.empty()) tellModule("getDetectMailByMailUid", uid);
}
void ChatServiceNative::loadMoreMailFromAndroid(Text channel) {
    if (listsMails()) tellModule("loadMoreMailFromAndroid", channel);
}
void ChatServiceNative::setChannelPopupOpen(Text channel) {
    if (listsMails()) tellModule("setChannelPopupOpen", channel);
}
