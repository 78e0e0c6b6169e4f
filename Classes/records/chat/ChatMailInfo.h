#pragma once
// A line as the Java chat module takes it: of the chat, of a conversation or of a room.
#include "engine/base/ref.h"
#include <string>

class ChatInfo;
class MailDialogInfo;
class MailInfo;

class ChatMailInfo : public Ref {
public:
    std::string mailId;  // of a conversation's line
    bool isNewMsg = false, isSelfMsg = false;
    int channelType = -1;  // 0 country, 1 alliance, 2 mail, 3 room
    std::string msg, translateMsg, originalLang;
    int createTime = 0;
    std::string title, mailName;  // of its conversation: the name, and the channel's id
    std::string uid, name, asn, vip, headPic;
    int headPicVer = 0, gmod = 0;
    int post = 0;  // the kind of line; 100: a room's own news, 200: of a moderator's conversation
    std::string attachmentId, sendLocalTime;
    int sequenceId = 0, lastUpdateTime = 0;

    static ChatMailInfo* create(const ChatInfo& line, bool isNew);
    static ChatMailInfo* create(const MailInfo& mail, const MailDialogInfo& line, bool isNew, int channelType);
};
