#pragma once
// The game's side of the bridge to the Java part's chat and mail module. Without the module, or while its switch is off, a call does
// nothing.
#include <string>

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

    static inline bool enableNativeChat = false;      // the module is there, and switched on
    static inline bool enableNativeMail = false;      // it shows the mails too
    static inline bool isChatShowing = false;         // one of its screens is in front
    static inline bool isChatDialogNeedBack = false;  // a window that it opened leads back to it
    static inline bool m_isNoticItemUsed = false, m_rememberPosition = false;
    static inline int m_channelType = -1;
    static inline int m_curSendMailIndex = 0;  // of the next batch of lines
    static inline ChatServiceMessageListener* sendMessageListener = nullptr;

    static void readSwitches(const Dictionary& dataConfig);
    static void reset();  // a logout

    // --- screens and settings
    static void showChatActivityFrom2dx();
    static void showChannelListFrom2dx(bool goBack);
    static void exitChatActivityFrom2dx(bool atOnce);
    static void setIsNewMailListEnable(bool on);
    static void setMailNewUIEnable(bool on);
    static void setMailSortType(int type);

    // --- lines and channels
    static void notifyMessageIndex(int index, Text channelId, Text name, bool ofModerator);
    static void postNoMoreMessage(int channel);
    static void postChannelNoMoreData(int channel, bool noMore);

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
};
