#pragma once
// The chat: the lines of the channels, what is said and asked there, and what the Java part's module is handed of it.
// `notice::chatChanged` tells that lines have come or changed, `notice::chatLatest` (with the channel) that its latest one may have,
// `notice::chatBanChanged` that mutes have, and `notice::allianceSpoke` that a member has just said something. `chats().sendCountryChat`
// speaks for the player.
#include "records/GlobalData.h"
#include "records/chat/ChatInfo.h"
#include "records/chat/HandOver.h"
#include <deque>

class CommandBase;

struct ChatLines {
    int type;
    std::vector<CCSafeObject<ChatInfo>> lines = {};  // oldest first
    CCSafeObject<ChatInfo> latest = {};
    bool hasMore = true;  // on the server, older than these

    bool add(ChatInfo* line, bool isLive);  // in its place by "seqId"; false: it is known
    void clear() {
        lines.clear();
        latest = nullptr;
        hasMore = true;
    }
};

class ChatController : public Ref {
public:
    using Text = const std::string&;
    using Uids = std::vector<std::string>;
    static ChatController* getInstance() { return &GlobalData::state<ChatController>(); }

    ChatLines country{chatChannel::country}, alliance{chatChannel::alliance};
    std::vector<CCSafeObject<ChatInfo>> board;  // the posts of the message board that was opened last
    ChatLines& channel(int type) { return type == chatChannel::country ? country : alliance; }

    // --- as the login says
    void readSwitches(const Dictionary& dataConfig);
    bool isNoticeOpen = false;
    int noticeShowTime = 2, noticeCharMax = 140, noticePrice = 0;  // seconds, letters, gold
    double noticeBanTime = 0;                                      // UTC seconds
    int noticeBanLeft() const;                                     // seconds
    int secondsBetweenLines = 1;

    // --- speaking. What returns a request has sent it, and takes a chain; null: there was nothing to say, and the player is told so.
    CommandBase* sendCountryChat(Text text, int channel, int post = chatPost::plain, Text sendLocalTime = {}, Text dialog = {},
                                 Array* msgarr = nullptr, Text thanksUid = {});
    CommandBase* sendNotice(Text text, int itemId, bool usePoint, Text sendLocalTime = {});
    // What the game says for him, and marks so. A refusal isn't told: he has said nothing himself.
    void sayAutomatically(Text text, int channel = chatChannel::alliance, int post = chatPost::remark);

    // --- listening
    void receiveChat(const Dictionary& line);
    CommandBase* sendRequestChat(int channel);             // the next older page; null: there is none
    void askForNewest();                                   // a page of each channel: for the HUD, and after a time without pushes
    void readAnew();                                       // somebody is heard again whose lines lie between those that are held
    bool sendRequestChatFromAndroid(int channel);          // the next older page, whatever is known
    Array* keepLines(int type, const Array* lines);        // answers them as entries for the module
    void retRequestChat(int channel, const Array* lines);  // newest first; null: none
    void receiveNoMessage(int channel);
    void addAllianceMessage(Array* entries = nullptr);  // its announcement as the first line of a channel that has none
    void forgetAlliance();                              // its members' lines are none of his business any more

    // --- mutes, blocks and complaints (chatModeration.cpp)
    int banTime = 0;  // seconds, as chosen in the question; -1: for good
    static int getBanTime(int index);
    void banPlayer(Text uid, int index);
    void unBanPlayer(Text uid);
    void changeMute(Text uid, const Dictionary& mute);  // of his lines, and for their windows
    void shieldPlayer(Text uid);
    void unShieldPlayer(Text uid, Text name);
    void reportPlayerChatContent(Text uid, Text content);
    void reportCustomHeadPic(Text uid);

    // --- translation (chatTranslation.cpp)
    void addLocalTranslate(ChatInfo* line);
    bool isTranslating(const ChatInfo* line) const;
    void translateOptimize(Text method, Text originalLang, Text userLang, Text msg, Text translationMsg);
    void setDisableTranslateLang();
    static bool showsTranslation(const ChatInfo& line);
    static bool mayTranslate(Text lang);  // the player hasn't switched it off

    // --- alliances, from a line
    void inviteJoinAlliance(Text uid, Text name);  // and tells the members
    CommandBase* joinAnnounceInvitation(Text allianceId);

    // --- the Java module (chatModule.cpp)
    HandOver chatBatches, userBatches;
    std::map<std::string, CCSafeObject<Dictionary>> users;  // as last told, by uid
    void notifyChatMsgToAndroid(Array* entries);
    void notifyMsgToAndroid(const Array& entries, int moduleChannel);  // in batches of 20
    void getNewMsg(Text known);
    void readChannel(const Dictionary& channel, int knownSeqId);  // of "chat.get.new" and "chat.get.new.mails"
    void getLatestMessage();
    void jnilastestChatInfoStr(Text json);
    void parseLatestChatInfoStr(Text json);
    void getMultiUserInfo(const Uids& uids);
    void getMultiUserInfoCallback(const Dictionary& params);
    void tellRedPacketTimes();
    void getFriendMember();  // the friends of this kingdom, for its list

private:
    void localTranslate();
    std::deque<CCSafeObject<ChatInfo>> m_toTranslate;  // the first is on its way
    std::string m_latestJson;
};

inline ChatController& chats() { return *ChatController::getInstance(); }
