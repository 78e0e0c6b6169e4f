#pragma once
// The game's side of the bridge to the Java part's chat and mail module. Without the module, or while its switch is off, a call does
// nothing. The module asks by app/jni_chat.cpp, jni_mail.cpp and jni_records.cpp; `--chat-module` stands in for it.
#include <functional>
#include <string>

class Array;
class Dictionary;

class ChatServiceMessageListener {  // a window that uses the module's text field
public:
    virtual void sendMessage(const std::string& text) = 0;
    virtual void onTextChanged(const std::string&) {}
    virtual void onBackPressed() {}
    virtual void setHeightFromNative(int, int) {}

protected:
    ~ChatServiceMessageListener() = default;
};

class ChatServiceNative {
public:
    using Text = const std::string&;
    enum Channel { kCountry, kAlliance, kMail, kRoom, kSystemMail };
    enum Status { kRead = 1, kSaved, kDeleted };

    static inline bool isAlwaysOn = false;        // whatever the server says
    static inline bool enableNativeChat = false;  // the module is there, and switched on
    static inline bool enableNativeMail = false;  // it shows the mails too
    static inline bool enableChatBot = false;
    static inline bool isChatShowing = false;  // one of its screens is in front
    static inline bool isForumShowing = false, isTranslationWebViewShowing = false;
    static inline bool isChatDialogNeedBack = false;  // a window that it opened leads back to it
    static inline bool m_isNoticItemUsed = false, m_rememberPosition = false;
    static inline int m_channelType = -1;       // to be opened, or left last
    static inline int m_curPopupWindowNum = 0;  // windows of the game when its screen was opened
    static inline int m_autoTranslateWithGoogle = 0;
    // It has a connection of its own to the chat's server, hears lines there, and is connecting.
    static inline bool useWebSocketServer = false, isRecieveFromWebSocket = false, isWbSocketConnecting = false;
    static inline ChatServiceMessageListener* sendMessageListener = nullptr;

    static void readSwitches(const Dictionary& dataConfig);
    static void reset();  // a logout

    // --- its start, once a login: when the game is ready and its database is
    static bool isReady() { return isGetPowerSwitch; }  // the login's switches have come, with or without a module
    static void openDatabase();
    static void initChatService();
    static void completeInitDatabase();
    static void getChatAndMailData();  // what is new, also after a time in the background
    static void changeGameUid();       // another account comes

    // --- the player
    static void initDatabase(bool isNewPlayer);
    static void setPlayerInfo();
    static void setPlayerAllianceInfo();
    static void setCurrentUserId(Text uid);
    static void setPlayerAllianceJoinTime();
    static void postPlayerLevel();
    static void notifyUserUids(Text uids, Text times, int kind);  // 0: members, 1: friends
    static void notifyUserInfo(int index);
    static void onGetMultiUserInfoActualCalled();
    static void resetPlayerIsInAlliance();
    static void resetPlayerFirstJoinAlliance();
    static void onJoinAnnounceInvitationSuccess();
    static void onPlayerChanged();
    static void connect2WS();
    static void rmDataBaseFile();

    // --- settings
    static void setIsNewMailListEnable(bool on);
    static void setMailNewUIEnable(bool on);
    static void setMailSortType(int type);
    static void setDefaultTranslateEnable(bool on);
    static void setStandaloneServerEnable(int kind, bool on);
    static void setAutoTranlateEnable();
    static void setDisableLang(Text languages);
    static void setGameLanguage();
    static void setChatHorn();
    static void setRedPackage();
    static void setRedPackageShake();
    static void setContactModState();

    // --- screens
    static void showChatActivityFrom2dx();
    static void showChannelListFrom2dx(bool goBack);
    static void showTranslationOptimizationFrom2dx(Text url);
    static void exitChatActivityFrom2dx(bool atOnce);
    static void notifyReturn2dxGame();
    static void flyHint(Text icon, Text title, Text text, float seconds, float offset, bool usualIcon);
    static void flySystemUpdateHint(double secondsLeft, bool isCountdown, bool atOnce, Text text, Text icon);
    static bool isDontKeepActivitiesEnabled();
    static void gotoDevelopmentSetting();
    static bool isStickMsg(Text text);  // its players have pinned that line

    // --- its text field, for a window of the game
    static void setSendMessageListener(ChatServiceMessageListener* listener) { sendMessageListener = listener; }
    static void showChatInputView();
    static void hideChatInputView();
    static void enableChatInputView();
    static void disableChatInputView();
    static std::string getChatInputText();

    // --- lines and channels
    static void notifyMessageIndex(int index, Text channelId, Text name, bool ofModerator);
    static void postNoMoreMessage(int channel);
    static void postChannelNoMoreData(int channel, bool noMore);
    static void postChannelInfo(Text summary);
    static std::string getChannelInfo();
    static std::string getChatLatestMessage();
    static std::string getMailLastUpdateTime();
    static std::string getLatestSystemMailInfo();

    // --- red packets
    static void postRedPackageDuringTime(int hours);
    static void postSystemRedPackageLimitTime(int hours);
    static void postRedPackageGotUids(Text packets);
    static void postRedPackageStatus(Text packet, int status);

    // A text that Java should have given was null.
    static void trackExceptionOnFB(Text what, Text where);

    // --- what the module offers besides, for scripts and later screens; nothing here uses it
    static void notifySearchedUserInfo(int index);
    static void postKingUid(Text uid);
    static void postShieldUids(Text uids);
    static void postBanTime(Text text);
    static void postSwitch(Text key, Text value);
    static void postUIShow();
    static void mergeConfig();
    static void setFriendEnable(bool on);
    static void notifyChangeLanguage();
    static void setIsNewYearMessageStyle(bool on);
    static void showMemberSelectorFrom2dx();
    static void showAllianceDialog();
    static void toggleFullScreen(bool on);
    static void setSendButtonText(Text text);
    static void setEditTextHintText(Text text);
    static void initXiaoMiSDK(Text app, Text key, Text user, Text name, Text picture, Text room);  // a phone maker's voice lines
    static void xiaomistartRecord();
    static void xiaomistopRecord();
    static void xiaomisendAudio();
    static void postTranslatedResult(Text text);  // these two while scripts translate
    static void postTranslateByLuaStart();
    static void postMailDeleteStatus(Text uid);
    static void postMailParseStart();
    static void postMutiRewardItem(Text items);
    static void showForumFrom2dx(Text page);
    static std::string getFriendLatestMails(Text uids);
    static std::string getNeighborMail(Text uid, int direction);

    // --- rooms
    static void setChannelMemberArray(int channel, Text roomId, Text uids, Text roomName);
    static void updateChannelMemberArray(int channel, Text roomId, Text uids, bool added);
    static void setChatRoomFounder(Text roomId, Text founderUid);
    static void notifyChatRoomNameChanged(Text name);
    static void deleteChatRoom(Text roomId);
    static void postIsChatRoomMemberFlag(Text roomId, bool isMember);
    static void onCreateChatroomSuccess();

    // --- mail lists
    static void setMailInfo(Text fromUid, Text mailUid, Text fromName, int type);
    static void deleteMail(Text uid, int channel, int type);
    static void deleteUserMail(Text fromUid);
    static void setMutiMailStatusByType(int type, int status, bool undone);
    static void setMutiMailStatusByConfigType(Text uids, int status, bool undone);
    static void setMailSave(Text uid, int saved);
    static void setMailRewardStatus(Text uid);
    static void setMutiMailRewardStatus(Text uids);
    static void setMutiMailRewardStatusThenDelete(Text uids);
    static void postMoreMailInfo(bool more, Text lastUid);
    static void notifyMailDataIndex(int index, bool isPage, bool isFetched);
    static void handleGetNewMailMsg(Text summary);
    static void postMailUpdate(Text updates);
    static void postMailDealStatus(Text uid);
    static void postAddedMailListMail(Text uid);
    static void getDetectMailByMailUid(Text uid);
    static void loadMoreMailFromAndroid(Text channel);
    static void setChannelPopupOpen(Text channel);

private:
    static inline bool isGetPowerSwitch = false, isAccountChanged = false;
    static inline bool databaseInited = false, initChatServiceLater = false;
};

// What the module takes is handed over in lots of at most that size.
void inLots(const Array& all, size_t size, const std::function<void(Array* lot)>& hand);
