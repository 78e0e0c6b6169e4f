#pragma once
// One line of a chat. Lists and windows hold the line itself, so a page of older ones never puts another in its place.
#include "chatPosts.h"
#include "engine/base/geometry.h"
#include "engine/base/values.h"

int chatBanEnd(const Dictionary& dict, const char* key = "banTime");  // world seconds; -1: for good, 0: no ban

constexpr const char* kSystemSender = "3000002";  // of lines that no lord wrote; also the key of its name

class ChatInfo : public Ref {
public:
    static ChatInfo* create(const Dictionary& dict);

    int type = 0;  // see chatChannel
    int post = 0;  // see chatPost
    std::string msg, translationMsg, originalLang;
    int time = 0;   // UTC seconds
    int seqId = 0;  // rises within its channel; 0: none
    std::string senderUid, senderName, senderPic, asn, senderAllianceId, officer;
    int senderPicVer = 0, vip = 0, gmFlag = 0;
    int brand = 0, bubble = 0;  // of the sender's month card
    int banTime = 0;            // as `chatBanEnd`
    std::string banGmName;
    std::string sendLocalTime, extra;
    int lastUpdateTime = 0, itemId = 0;

    // What it shares, by its kind.
    std::string allianceId, inviteAlliance;
    std::string reportUid, reportAtt, reportDef, reportAttAbbr, reportDefAbbr, reportLang;
    int equipId = 0;
    std::string teamUuid, lotteryInfo, redPackets;
    int server = -1;             // of the red packet
    bool isKeyedPacket = false;  // its text was made from "dialog" and "msgarr"

    // What the windows remember of it.
    std::optional<bool> showsSource;  // the text as sent, in place of the translation; unset: as the player has it with its language
    bool isNewMember = false, isWelcomed = false;
    const std::string* measuredText = nullptr;  // whose size it is, and in the font of which language
    std::string measuredLanguage;
    Size measured;

    bool isMuted() const;  // its sender, now
    bool isOwn() const;
    std::string nameWithTag() const;
    std::string attachmentId() const;  // what the Java module gets of what it shares

private:
    void fill(const Dictionary& dict);
    void makeText(const Dictionary& dict);
};
