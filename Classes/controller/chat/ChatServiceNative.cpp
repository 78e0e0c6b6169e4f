#include "ChatServiceNative.h"
#include "ChatController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalTextController.h"
#include "JNIScheduleObject.h"
#include "commands/items/ItemCommands.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "engine/host/java_bridge.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/store/VipUtil.h"

constexpr const char* kModuleClass = "com/tessly/chatservice/controller/ServiceInterface";
constexpr JavaMethod kShowChat{kModuleClass, "showChatActivityFrom2dx", "(IIIZZZ)V"};

template <class T> static const char* javaTypeOf(const T&) {
    return std::is_same_v<T, bool>     ? "Z"
           : std::is_same_v<T, int>    ? "I"
           : std::is_same_v<T, float>  ? "F"
           : std::is_same_v<T, double> ? "D"
                                       : "Ljava/lang/String;";
}
template <class... Args> static std::string signatureOf(const char* result, const Args&... arguments) {
    return (std::string("(") + ... + javaTypeOf(arguments)) + ")" + result;
}
template <class T> static auto javaValueOf(const T& value) {
    if constexpr (std::is_same_v<T, float>) return double(value);
    else return value;
}

// The signature follows from the arguments. These are never logged: they hold what players write.
template <class... Args> static void tellClass(const char* className, const char* method, const Args&... arguments) {
    JavaBridge::getInstance().run({className, method, signatureOf("V", arguments...).c_str(), true}, javaValueOf(arguments)...);
}
template <class... Args> static void tellModule(const char* method, const Args&... arguments) {
    tellClass(kModuleClass, method, arguments...);
}

// A null text counts as an empty one, and is reported.
template <class... Args> static std::string askClass(const char* className, const char* method, const Args&... arguments) {
    constexpr const char* kNull = "\x01";
    const std::string signature = signatureOf("Ljava/lang/String;", arguments...);
    const JavaMethod call{className, method, signature.c_str(), true};
    JavaBridge& bridge = JavaBridge::getInstance();
    if (!bridge.has(call)) return "";
    const std::string answer = bridge.call(call, std::string(kNull), arguments...);
    if (answer != kNull) return answer;
    ChatServiceNative::trackExceptionOnFB("GetStringUTFChars", fmt::format("{}({}:{})", method, "ChatServiceNative.cpp", __LINE__));
    return "";
}
template <class... Args> static std::string askModule(const char* method, const Args&... arguments) {
    return askClass(kModuleClass, method, arguments...);
}

static bool listsMails() { return mails().getIsNewMailListEnable(); }
static bool isMailStatus(int status) { return status >= ChatServiceNative::kRead && status <= ChatServiceNative::kDeleted; }

void ChatServiceNative::trackExceptionOnFB(Text what, Text where) {
    constexpr const char* kReports = "org/ostrel/zarn/bastion/sns/FBUtil";
    if (enableNativeChat) tellClass(kReports, "appEventException", what, where, std::string(), std::string());
}

// --- switches and start

void ChatServiceNative::readSwitches(const Dictionary& dataConfig) {
    const Dictionary *functions = dataConfig.getDictionary("function_on2"), *chat = dataConfig.getDictionary("chat_switch");
    enableNativeChat = (isAlwaysOn || dataConfig.getInt("orginal_chat") == 1) && JavaBridge::getInstance().has(kShowChat);
    enableNativeMail = enableNativeChat && functions && functions->getInt("k6") == 1;
    // Of the module's own; it keeps what it had.
    for (int server : {1, 2, 3}) setStandaloneServerEnable(server, false);
    enableChatBot = dataConfig.getInt("alice_chat_servcie_android") == 1;
    if (chat) m_autoTranslateWithGoogle = chat->getInt("k1");
    if (chat && (chat->getString("k10") == "0" || chat->getString("k10") == "1")) setDefaultTranslateEnable(chat->getInt("k10"));
    isGetPowerSwitch = true;
}

void ChatServiceNative::reset() {
    onPlayerChanged();
    for (int channel : {0, 2, 3}) postChannelNoMoreData(channel, false);
    isChatShowing = isForumShowing = isTranslationWebViewShowing = isChatDialogNeedBack = false;
    enableNativeChat = enableNativeMail = enableChatBot = false;
    databaseInited = initChatServiceLater = isGetPowerSwitch = false;
}

void ChatServiceNative::openDatabase() {
    constexpr int kNewPlayersLevel = 2;
    setCurrentUserId(player().uid);
    initDatabase(player().level <= kNewPlayersLevel);
    m_channelType = player().isInAlliance() ? kAlliance : kCountry;
}

// Without the module nothing waits for its database, and nobody needs to be told.
void ChatServiceNative::initChatService() {
    if (!enableNativeChat) return chats().askForNewest();
    initChatServiceLater = !databaseInited;
    if (initChatServiceLater) return;
    setPlayerInfo();
    setPlayerAllianceInfo();
    connect2WS();
    setGameLanguage();
    setAutoTranlateEnable();
    getChatAndMailData();
    (new RedPacketUidsGetCommand)->sendAndRelease();
    chats().tellRedPacketTimes();
    chats().setDisableTranslateLang();
}

void ChatServiceNative::completeInitDatabase() {
    databaseInited = true;
    if (initChatServiceLater) initChatService();
}

void ChatServiceNative::getChatAndMailData() {
    if (!enableNativeChat) return chats().askForNewest();
    chats().getNewMsg(getChannelInfo());
    const std::string latest = getLatestSystemMailInfo();
    if (const auto parts = splitText(latest, "|"); parts.size() == 3)
        mails().getNewMailFromServer(std::string(parts[0]), std::string(parts[1]), toInt(parts[2]));
}

void ChatServiceNative::changeGameUid() {
    isAccountChanged = true;
    resetPlayerIsInAlliance();
}

// --- the player

void ChatServiceNative::initDatabase(bool isNewPlayer) {
    constexpr const char* kMainClass = "org/ostrel/VQ/VQ";
    if (enableNativeChat) tellClass(kMainClass, "initDatabase", std::exchange(isAccountChanged, false), isNewPlayer);
}

void ChatServiceNative::setPlayerInfo() {
    if (!enableNativeChat) return;
    tellModule("setPlayerInfo",
               player().serverId,
               data().getTimeStamp(),
               player().gmFlag,
               player().picVer,
               player().name,
               player().uid,
               player().pic,
               VipUtil::getVipLevel(player().vipScore),
               player().monthCardBrand,
               player().vipEndTime,
               player().lastUpdateTime,
               -1,
               player().monthCardBubble);
}

void ChatServiceNative::setPlayerAllianceInfo() {
    const AllianceInfo& alliance = *player().allianceInfo;
    if (!enableNativeChat || alliance.rank < 0) return;
    tellModule("setPlayerAllianceInfo", alliance.abbr, player().getAllianceId(), alliance.rank, player().isFirstJoin != 0);
}

void ChatServiceNative::setPlayerAllianceJoinTime() {
    if (enableNativeChat) tellModule("setPlayerAllianceJoinTime", player().allianceInfo->joinTime);
}

void ChatServiceNative::setCurrentUserId(Text uid) {
    if (enableNativeChat) tellModule("setCurrentUserId", uid);
}
void ChatServiceNative::postPlayerLevel() { tellModule("postPlayerLevel", player().level); }
void ChatServiceNative::notifyUserUids(Text uids, Text times, int kind) {
    if (enableNativeChat) tellModule("notifyUserUids", uids, times, kind);
}
void ChatServiceNative::notifyUserInfo(int index) {
    if (enableNativeChat) tellModule("notifyUserInfo", index);
}
void ChatServiceNative::onGetMultiUserInfoActualCalled() { tellModule("onGetMultiUserInfoActualCalled"); }
void ChatServiceNative::resetPlayerIsInAlliance() {
    if (enableNativeChat) tellModule("resetPlayerIsInAlliance");
}
void ChatServiceNative::resetPlayerFirstJoinAlliance() {
    if (enableNativeChat) tellModule("resetPlayerFirstJoinAlliance");
}
void ChatServiceNative::onJoinAnnounceInvitationSuccess() {
    if (enableNativeChat) tellModule("onJoinAnnounceInvitationSuccess");
}
void ChatServiceNative::onPlayerChanged() {
    if (enableNativeChat) tellModule("onPlayerChanged");
}
void ChatServiceNative::connect2WS() {
    if (enableNativeChat) tellModule("connect2WS");
}
void ChatServiceNative::rmDataBaseFile() {
    if (listsMails()) tellModule("rmDataBaseFile");
}

// --- settings

void ChatServiceNative::setIsNewMailListEnable(bool on) {
    if (enableNativeChat) tellModule("setIsNewMailListEnable", on);
}
void ChatServiceNative::setMailNewUIEnable(bool on) {
    if (enableNativeChat) tellModule("setMailNewUIEnable", on);
}
void ChatServiceNative::setMailSortType(int type) {
    if (enableNativeChat) tellModule("setMailSortType", type);
}
void ChatServiceNative::setDefaultTranslateEnable(bool on) {
    if (enableNativeChat) tellModule("setDefaultTranslateEnable", on);
}
void ChatServiceNative::setStandaloneServerEnable(int kind, bool on) {
    if (!enableNativeChat) return;
    if (kind == 1) useWebSocketServer = on;
    if (kind == 2) isRecieveFromWebSocket = on;
    tellModule("setStandaloneServerEnable", kind, on);
}
void ChatServiceNative::setAutoTranlateEnable() {
    if (enableNativeChat) tellModule("setAutoTranlateMode", m_autoTranslateWithGoogle);
}
void ChatServiceNative::setDisableLang(Text languages) {
    if (enableNativeChat) tellModule("setDisableLang", languages);
}
void ChatServiceNative::setGameLanguage() {
    if (enableNativeChat) tellModule("setGameLanguage", LocalTextController::shared()->getLanguageFileName());
}
void ChatServiceNative::setChatHorn() {
    if (enableNativeChat) tellModule("setChatHorn", chats().isNoticeOpen);
}
void ChatServiceNative::setRedPackage() {
    if (enableNativeChat) tellModule("setRedPackage", bool(data().redPacketSwitch));
}
void ChatServiceNative::setRedPackageShake() {
    if (enableNativeChat) tellModule("setRedPackageShake", CCCommonUtils::checkIsOpenByKey("red_packet_shake"));
}
void ChatServiceNative::setContactModState() {
    if (enableNativeChat) tellModule("setContactModState");
}

// --- screens

// A phone that closes screens in the background would lose the game behind this one: the player is led to that setting.
static bool losesGame() {
    if (!ChatServiceNative::isDontKeepActivitiesEnabled()) return false;
    JNIScheduleObject::confirmDisableDontKeepActivities();
    return true;
}

void ChatServiceNative::showChatActivityFrom2dx() {
    if (!enableNativeChat || isChatShowing || losesGame()) return;
    m_curPopupWindowNum = popups().getCurrViewCount() + popups().getGoBackViewCount();
    postPlayerLevel();
    setGameLanguage();
    setChatHorn();
    setRedPackage();
    setRedPackageShake();
    setPlayerAllianceJoinTime();
    JNIScheduleObject::getInstance()->stopReturnToChat();
    JavaBridge::getInstance().run(kShowChat,
                                  chats().noticeCharMax,
                                  m_channelType,
                                  chats().secondsBetweenLines,
                                  m_rememberPosition,
                                  CCCommonUtils::mayUploadPictures(),
                                  m_isNoticItemUsed);
    isChatShowing = true;
    m_rememberPosition = false;
}

void ChatServiceNative::showChannelListFrom2dx(bool goBack) {
    if (!enableNativeChat || !listsMails() || losesGame()) return;
    m_curPopupWindowNum = popups().getCurrViewCount() + popups().getGoBackViewCount();
    JNIScheduleObject::getInstance()->stopReturnToChat();
    isChatShowing = true;
    mails().getAllianceMember();
    tellModule("showChannelListFrom2dx", goBack);
}

void ChatServiceNative::showForumFrom2dx(Text page) {
    if (!enableNativeChat || isChatShowing || isForumShowing || losesGame()) return;
    setGameLanguage();
    tellModule("showForumFrom2dx", page);
    isChatShowing = isForumShowing = true;
}

void ChatServiceNative::showTranslationOptimizationFrom2dx(Text url) {
    if (!enableNativeChat || isChatShowing || isTranslationWebViewShowing || losesGame()) return;
    setGameLanguage();
    tellModule("showTranslationOptimizationFrom2dx", url);
    isChatShowing = isTranslationWebViewShowing = true;
}

void ChatServiceNative::exitChatActivityFrom2dx(bool atOnce) {
    if (!enableNativeChat) return;
    tellModule("exitChatActivityFrom2dx", atOnce);
    isChatShowing = isForumShowing = isTranslationWebViewShowing = false;
}

void ChatServiceNative::notifyReturn2dxGame() {
    if (enableNativeChat) tellModule("onReturn2dxGame");
}
void ChatServiceNative::flyHint(Text icon, Text title, Text text, float seconds, float offset, bool usualIcon) {
    if (enableNativeChat) tellModule("flyHint", icon, title, text, seconds, offset, usualIcon);
}
void ChatServiceNative::flySystemUpdateHint(double secondsLeft, bool isCountdown, bool atOnce, Text text, Text icon) {
    if (enableNativeChat) tellModule("flySystemUpdateHint", secondsLeft, isCountdown, atOnce, text, icon);
}
bool ChatServiceNative::isDontKeepActivitiesEnabled() {
    return enableNativeChat && JavaBridge::getInstance().call({kModuleClass, "isDontKeepActivitiesEnabled", "()Z"}, false);
}
void ChatServiceNative::gotoDevelopmentSetting() { tellModule("gotoDevelopmentSetting"); }
bool ChatServiceNative::isStickMsg(Text text) {
    return enableNativeChat && JavaBridge::getInstance().call({kModuleClass, "isStickMsg", "(Ljava/lang/String;)Z", true}, false, text);
}

// --- its text field

constexpr const char* kInputClass = "com/tessly/chatservice/controller/inputfield/InputViewServiceInterface";
template <class... Args> static void tellField(const char* method, const Args&... arguments) {
    if (ChatServiceNative::enableNativeChat) tellClass(kInputClass, method, arguments...);
}
void ChatServiceNative::showChatInputView() { tellField("showChatInputView"); }
void ChatServiceNative::hideChatInputView() { tellField("hideChatInputView"); }
void ChatServiceNative::enableChatInputView() { tellField("enableChatInputView"); }
void ChatServiceNative::disableChatInputView() { tellField("disableChatInputView"); }
std::string ChatServiceNative::getChatInputText() { return enableNativeChat ? askClass(kInputClass, "getChatInputText") : ""; }

void ChatServiceNative::setSendButtonText(Text text) { tellField("setSendButtonText", text); }
void ChatServiceNative::setEditTextHintText(Text text) { tellField("setEditTextHintText", text); }

// --- what the module offers besides

void ChatServiceNative::notifySearchedUserInfo(int index) {
    if (enableNativeChat) tellModule("notifySearchedUserInfo", index);
}
void ChatServiceNative::postKingUid(Text uid) { tellModule("postKingUid", uid); }
void ChatServiceNative::postShieldUids(Text uids) { tellModule("postShieldUids", uids); }
void ChatServiceNative::postBanTime(Text text) {
    if (!text.empty()) tellModule("postBanTime", text);
}
void ChatServiceNative::postSwitch(Text key, Text value) { tellModule("postSwitch", key, value); }
void ChatServiceNative::postUIShow() {
    if (listsMails()) tellModule("postUIShow");
}
void ChatServiceNative::mergeConfig() { tellModule("mergeConfig"); }
void ChatServiceNative::setFriendEnable(bool on) {
    if (enableNativeChat) tellModule("setFriendEnable", on);
}
void ChatServiceNative::notifyChangeLanguage() {
    if (enableNativeChat) tellModule("notifyChangeLanguage");
}
void ChatServiceNative::setIsNewYearMessageStyle(bool on) { tellModule("setIsNewYearMessageStyle", on); }
void ChatServiceNative::showMemberSelectorFrom2dx() {
    if (enableNativeChat && !isChatShowing && !losesGame()) tellModule("showMemberSelectorFrom2dx");
}
void ChatServiceNative::showAllianceDialog() {
    if (enableNativeChat) tellModule("showAllianceDialog");
}
void ChatServiceNative::toggleFullScreen(bool on) {
    if (enableNativeChat) tellModule("toggleFullScreen", on);
}
void ChatServiceNative::initXiaoMiSDK(Text app, Text key, Text user, Text name, Text picture, Text room) {
    tellModule("initXiaoMiSDK", app, key, user, name, picture, room);
}
void ChatServiceNative::xiaomistartRecord() { tellModule("xiaomistartRecord"); }
void ChatServiceNative::xiaomistopRecord() { tellModule("xiaomistopRecord"); }
void ChatServiceNative::xiaomisendAudio() { tellModule("xiaomisendAudio"); }

static bool translatesByScript() {
    constexpr int kByScript = 2;
    return ChatServiceNative::m_autoTranslateWithGoogle == kByScript;
}
void ChatServiceNative::postTranslatedResult(Text text) {
    if (translatesByScript()) tellModule("postTranslatedResult", text);
}
void ChatServiceNative::postTranslateByLuaStart() {
    if (translatesByScript()) tellModule("postTranslateByLuaStart");
}
void ChatServiceNative::postMailDeleteStatus(Text uid) {
    if (listsMails()) tellModule("postMailDeleteStatus", uid);
}
void ChatServiceNative::postMailParseStart() {
    if (listsMails()) tellModule("postMailParseStart");
}
void ChatServiceNative::postMutiRewardItem(Text items) {
    if (listsMails()) tellModule("postMutiRewardItem", items);
}
std::string ChatServiceNative::getNeighborMail(Text uid, int direction) { return askModule("getNeighborMail", uid, direction); }

// --- lines and channels

void ChatServiceNative::postChannelInfo(Text summary) {
    if (enableNativeChat) tellModule("postChannelInfo", summary);
}
std::string ChatServiceNative::getChannelInfo() { return enableNativeChat ? askModule("getChannelInfo") : ""; }
std::string ChatServiceNative::getChatLatestMessage() { return askModule("getChatLatestMessage"); }
std::string ChatServiceNative::getMailLastUpdateTime() { return enableNativeChat ? askModule("getLastMailUpdateTime") : ""; }
std::string ChatServiceNative::getLatestSystemMailInfo() { return askModule("getLatestSystemMailInfo"); }
std::string ChatServiceNative::getFriendLatestMails(Text uids) { return uids.empty() ? "" : askModule("getFriendLatestMails", uids); }

// --- red packets

void ChatServiceNative::postRedPackageDuringTime(int hours) {
    if (hours >= 0) tellModule("postRedPackageDuringTime", hours);
}
void ChatServiceNative::postSystemRedPackageLimitTime(int hours) {
    if (hours >= 0) tellModule("postSystemRedPackageLimitTime", hours);
}
void ChatServiceNative::postRedPackageGotUids(Text packets) {
    if (!packets.empty()) tellModule("postRedPackageGotUids", packets);
}
void ChatServiceNative::postRedPackageStatus(Text packet, int status) {
    if (!packet.empty() && status >= 0) tellModule("postRedPackageStatus", packet, status);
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

void inLots(const Array& all, size_t size, const std::function<void(Array* lot)>& hand) {
    for (size_t first = 0; first < all.count(); first += size) {
        Array* lot = Array::create();
        for (size_t i = first; i < first + size; ++i) lot->addObject(all.objectAtIndex(i));
        hand(lot);
    }
}
