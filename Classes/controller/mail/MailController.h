#pragma once
// The mailbox: its records and counters (records/mail/MailState.h), what is asked of the server, and what goes to the Java module where
// that shows the lists. A deletion, a save and a claim change the records when the server has agreed; a mark of reading at once.
// `notice::mailsChanged` tells of every change. What returns a request has sent it, and takes a chain: `removeMail(...)->then(this, ...)`.
#include "records/chat/HandOver.h"
#include "records/mail/MailGroups.h"
#include "records/mail/MailState.h"
#include <deque>

class CommandBase;
class PopupBaseView;

struct ChatRoomSelfMsg {
    std::string first, sendTime;
};

class MailController : public Ref {
public:
    using Text = const std::string&;
    static MailController* getInstance() { return &GlobalData::state<MailController>(); }

    // --- the store (mailStore.cpp)
    MailInfo* find(Text uid) const;  // null: not held, as with the next two
    MailInfo* findConversation(Text otherUid, bool ofModerator) const;
    MailGroupInfo* findGroup(int type) const;
    void initMails(const Dictionary& init);
    void takeCounts(const Dictionary& message);  // its "mailCount", if it has one; tells of the change in any case
    int unreadMails() const;                     // as the envelope shows them
    // A known one is updated in place. `isDetail`: of a page, with its "detail", and counted already.
    MailInfo* addMailToList(const Dictionary& dict, bool isDetail);
    void pushMail(Dictionary& push);
    MailInfo* addOneDialogToMailEnd(const Dictionary& line, bool isUnread);  // into its conversation, a new one if need be
    void addOneReport(const Dictionary& push);                               // into its group, likewise
    void change(MailInfo& mail, const std::function<void()>& edit);          // the counters follow, and never fall below 0
    void drop(Text uid);                                                     // likewise
    void dropDeleted(Text uid);  // and the module forgets the lines that it keeps of a conversation or a room
    static void getSortMailByTime(std::vector<MailInfo*>& mails);  // newest first
    int getCountByType(int folder) const;                          // that of the system counts all but conversations and notices
    bool isMailFull(int category) const;                           // 0 the system's, 1 players', 2 saved ones
    void updateMailList();

    // --- requests (mailOperations.cpp)
    CommandBase* readMailFromServer(const std::vector<MailInfo*>& mails);  // their contents; posts `notice::mailRead`
    CommandBase* reloadMailMore(int list, int num, int offset);            // posts `notice::mailsAdded`, whatever comes of it
    CommandBase* requestMoreMail(Text fromUser, Text mailUid, int num, int count = kMailPage);
    void markRead(MailInfo& mail);  // a conversation or group with all that it holds
    void notyfyReadMail(Text uid, int type);
    void notifyReadMutiMail(Text uids);
    void notyfyReadDialogMail(int type, bool isMod);
    void notyfyReadChatMail(Text fromUser, bool isMod);
    // Null: it is saved or holds a reward, and the player is told so. Each posts `notice::mailsDeleted` when it is gone.
    CommandBase* removeMail(MailInfo& mail);  // of whatever kind: a conversation or group as a whole
    CommandBase* removeOneMailResource(MailGroupInfo& group, Text reportUid);
    CommandBase* removeMailDialog(MailInfo& conversation, Text lineUid);
    CommandBase* toggleSave(MailInfo& mail);  // of whatever kind; null: no more can be saved
    CommandBase* collect(MailInfo& mail);     // posts "mailGetRewardRefresh" with its uid

    struct Letter {
        std::string name, title, contents;
        std::string targetUid = {}, allianceId = {}, thanksUid = {}, sendLocalTime = {};
        int type = mailType::ownLine;
        bool getUnread = false, showResult = true;
    };
    CommandBase* sendMail(const Letter& letter);  // null: it lacks a name or a text, and the player is told so

    // --- the selection of the lists' edit mode: mails by uid, and whole folders
    bool IsDeleteMode = false;
    void addToOpMails(Text uid, int folder);
    void removeFromOpMails(Text uid, int folder);
    bool isInOpMails(Text uid, int folder) const;
    void clearOpMails() {
        m_opMails.clear();
        m_opFolders.clear();
    }
    bool canOp() const { return !m_opMails.empty() || !m_opFolders.empty(); }
    bool canOpReward();  // drops what has nothing to collect
    void removeAllOpMails();
    void endRemoveAllOpMails(Text uids, const Dictionary* left);  // of what the request named
    void endRewardAllOpMails(Text uids, Text types);
    CCSafeObject<Array> FlyToolRewardArray = Array::create(), FlyRewardArray = Array::create();  // theirs already, and waiting to fly
    void flyMutiMailReward();

    // --- opening (mailOpening.cpp)
    void openMailReadPop(Text uid);
    void openMailDialogViewFirst(Text name, Text fromUid, Text modLanguage = "", int type = mailType::ownLine);
    void exitMailDialog(MailInfo& conversation) { markRead(conversation); }
    void showBattleTip(MailInfo& battle);
    void showMonsterTip();
    static std::string getPointByOccupyIdx(int index);  // "12_340"
    static std::string getPointByMapTypeAndIndex(int index, int) { return getPointByOccupyIdx(index); }

    // --- the Java module (mailModule.cpp)
    void readSwitches(const Dictionary& dataConfig);
    bool getIsNewMailListEnable() const { return m_isNewMailList; }
    void setIsNewMailListEnable(bool on) { m_isNewMailList = on; }
    int NewMailUnreadNum = 0;
    HandOver NotifyMailDataDic;  // batches of ChatMailInfo
    HandOver MailDataIndexDic;   // pages of mails, as the server sent them
    void notifyMailMsgToAndroid(Array* entries, Text channelId, Text name, bool ofModerator = false);
    void handleMailMessage(const MailInfo& mail, const MailDialogInfo& line, bool isNew);
    void handleMailMessageForOpen(MailInfo& conversation);
    void announceMails(const Array& dicts, bool areFetched);  // in pages of 20
    void getUpdateMail(Text time);
    void getNewMailFromServer(Text clientSeq, Text time, int count);
    MailInfo* addMailFromAndroidToList(Dictionary& dict, bool isDetail);
    void showMailPopupFromAnroid(MailInfo& mail, bool fromModule);
    PopupBaseView* gettingShowPopUpViewWithiOS(MailInfo& mail);  // the same window, not shown yet
    void deleteMailFromAndroid(int channel, int type, Text uid, Text fromUser);
    void deleteMailBySelectFromAndroid(Text uids, Text types);
    void getMailRewardBySelectFromAndroid(Text uids, Text types, bool thenDelete);
    // Its index of scout reports, as lists of {"name", "mailUid", "createTime"}.
    void parseDetectInfo(Text json);
    void postChangedDetectMailInfo(Text json);
    void postDeletedDetectMailInfo(Text json);
    void getDetectMailByMailUid(Text uid);
    // The same for a host that keeps the index as a map, by name.
    using ScoutMails = std::map<std::string, MailState::ScoutMail>;
    void updateDectMail_ios(const ScoutMails& changed);

    // --- rooms (chatRooms.cpp); each is a conversation of the store, under its id
    bool getChatRoomEnable() const { return m_roomsAreOn; }
    std::set<std::string> ChatRoomIdArray;
    std::string CurChatRoom;  // open in the module
    bool IsSearchUser = false;
    using Uids = std::vector<std::string>;
    void setChatRoomInfo(Text name, Text memberNames, Text memberUids);  // the last parted by "|"
    void createChatRoom(Text firstLine);                                 // that one
    void createChatRoom(const Uids& members, Text name, Text firstLine);
    void inviteChatRoomMembers(const Uids& uids, Text roomId);
    void kickChatRoomMembers(const Uids& uids, Text roomId);
    void modifyChatRoomName(Text name, Text roomId);
    void quitChatRoom();  // the open one, after a question
    void quitChatRoom(Text roomId);
    void initChatRoomList();
    void getChatRoomMember(Text roomId);
    CommandBase* requestChatRoomMsgRecord(int seqId, int count, Text roomId);  // from that line on; null: nothing to ask
    CommandBase* getChatRoomMsgRecord(Text roomId, int count);                 // the lines before those that are held
    CommandBase* sendChatRoomMsg(Text text, Text roomId, Text sendLocalTime = "");
    void getAllianceMember();
    void searchPlayer(Text name);
    void removeChatRoomSelfMsg(Text key, Text sendTime);
    MailDialogInfo* parseChatRoomDic(const Dictionary& message, bool refresh, bool live);  // null: rooms are off
    void readRoomChannel(const Dictionary& channel, int knownSeqId);                       // of "chat.get.new" and "chat.get.new.mails"
    void readRoomList(const Dictionary& reply);
    void readRoomLines(Text roomId, const Dictionary& reply);
    void pushRoomMessage(const Dictionary& message);

    // --- translation (translation.cpp)
    void initTranslateMails();  // once a login
    void backInitTranslateMails(const Array* results);
    void addLocalTranslate(MailDialogInfo* line);

    // --- for features to come; nobody uses these yet
    void addMail(const Dictionary& dict, bool isDetail, bool notify);
    void addMails(const Array& dicts, bool isDetail);
    int getMailTabTypeByInfo(const MailInfo& mail) const;
    CommandBase* removeMailFromServer(Text uids, int num);
    void removeAllMailFromServer();
    void rewardAllOpMails();
    void showMailWarning();
    void initAllMail_ios(const ScoutMails& all);
    void DeleteDectMail_ios(const ScoutMails& deleted);
    static void showMailPopupFromIOS(MailInfo& mail) { getInstance()->showMailPopupFromAnroid(mail, false); }
    void jniSendMessage(Text text);
    void quitAllChatRoom();
    void addChatRoomSelfMsg(Text first, Text key, Text sendTime) { m_ownRoomLines[key].push_back({first, sendTime}); }

private:
    MailInfo* knownAs(const Dictionary& dict, const MailInfo& fresh) const;
    MailInfo& roomOf(Text roomId);
    static void rememberRead(const MailInfo& room);
    PopupBaseView* windowOf(MailInfo& mail, int type) const;
    void localTranslate();

    std::set<std::string> m_opMails;
    std::set<int> m_opFolders;
    CCSafeObject<MailInfo> m_oldOpenMail;  // the conversation that the module shows
    bool m_isNewMailList = false, m_isNewMailUI = false, m_roomsAreOn = false, m_warned = false, m_translationsAsked = false;
    struct {
        std::string name, memberNames, memberUids;
    } m_pendingRoom;
    std::map<std::string, std::vector<ChatRoomSelfMsg>> m_ownRoomLines;  // sent, and not yet heard back
    std::deque<CCSafeObject<MailDialogInfo>> m_toTranslate;              // the first is on its way
};

inline MailController& mails() { return *MailController::getInstance(); }
