#pragma once
// A mail: what the list shows, and the contents of every kind once they are loaded. Times are seconds.
#include "engine/base/geometry.h"
#include "mailTypes.h"

class MailDialogInfo : public Ref {  // one message of a conversation
public:
    std::string uid;
    int createTime = 0, type = 0;
    std::string fromUid, toUid, contents, pic;
    int picVer = 0;
    int showTime = 1;
    std::string translationMsg, originalLang, sendLocalTime, title;
    int seqId = 0, lastUpdateTime = 0, tipFlag = -1;
    bool showUntranslated = true;
    std::string fromName;
    int vip = 0, vipEndTime = 0;
    std::string asn, allianceId;
    int status = 0;

    static MailDialogInfo* create(const Dictionary& dict);
    void parse(const Dictionary& dict);
    bool isOwn() const;
};

class MailInfo : public Ref {
public:
    using Dict = CCSafeObject<Dictionary>;
    using List = CCSafeObject<Array>;

    // the list's row
    std::string showContent, uid;
    int createTime = 0;
    std::string rewardId, pic;
    int picVer = 0;
    int status = 0;  // 1: read
    std::string senderName, modLanguage, fromName, fromUid, reportUid, version;
    int rewardStatus = 0;  // 1: collected
    int tabType = 0;       // folder
    std::string title;
    bool selected = false;
    int type = 0, itemIdFlag = 0, save = 0;
    bool isReadContent = false;
    std::string contents;
    int reply = 0, pointType = 0, officalType = 0;

    // alliance
    std::string alliance;
    int deal = -1;  // not known yet; 0: open, 1: answered
    std::string leaderName, allianceName, allianceLang;
    int curMember = 0;
    std::string allianceId, iconAlliance;
    int fightpower = 0, maxMember = 0;

    // battle
    Dict atkUser, defUser, attackInfo, defArmyTotal, atkArmyTotal;
    List atkHelpReport, defHelpReport;
    Dict atkAlliance, defAlliance;
    List atkHelper, defHelper, atkGen;  // the last, `defGen` and `trainGenerals`: of GeneralInfo
    bool isResourceShieldState = false;
    List defGen;
    bool defProtectActivate = false;
    List atkWarEffect, dfWarEffect, reward;
    Dict remainResource;
    std::string winner;
    Vec2 warPoint;
    int warServerId = -1;  // the State of whatever place the report names
    List atkReport, defReport;
    int level = 0;
    List defFortLost;
    int atkPowerLost = 0, defPowerLost = 0;
    int heroState = 0, isFreeAll = 0, captureHeroLevel = 0, captureHeroId = 0;
    int battleType = 0, battleMailType = 0;
    List defBuffList, attBuffList, attskills, defskills;

    // training, scouting, camps, exploration
    List trainGenerals, trainExpAdd;
    Dict detectReport;
    std::string noticeTarget;
    List arms;
    int occupyPointId = 0, pointId = 0;
    List defTowerKill, atkGenKill, defGenKill, defTroopTranList, attTroopTranList, diGongResults, exploreReward;
    CCSafeObject<Ref> trap;
    Dict occupyUser;
    int exploredTime = 0, explorePoint = 0;
    int monsterExp = 0;

    // conversation
    std::vector<CCSafeObject<MailDialogInfo>> dialogs;  // oldest first
    int totalNum = 0, unread = 0;
    int heardSeqId = 0;  // of a room: the newest line that came, also of somebody who is blocked

    // applications and invitations
    std::string applicantName, applicantPic;
    int applicantPower = 0;
    std::string applicantId;
    bool isSharedReport = false;
    int shareLockUntil = 0;
    std::string reportOwnerUid;
    int roundNum = 0, isDemoFight = 0, inviteDeal = 0;
    std::string inviteeUid, inviterUid, inviterName, inviteeName, message;
    int targetPoint = 0;

    // monsters and events
    int userKill = 0, allKill = 0, msReport = 0, failTimes = 0, winPercent = 0, killRound = 0, userScore = 0, monsterLevel = 0, like = 0;
    bool isSharedCopy = false;
    Dict ckfWarInfo;
    bool share = false;
    int ckf = 0;
    bool isWorldBossReward = false;
    int serverType = 0;
    std::string chatRoomId;
    Dict worldBossContent;
    std::string channelId;

    static MailInfo* create() { return autoreleased(new MailInfo()); }
    static MailInfo* createFor(const Dictionary& dict);  // empty, of the class that such a mail needs: a group's, or this one
    virtual void parse(const Dictionary& dict);          // the list's row; the contents are filled by mailContents.h
    void parseBattleMail(const Dictionary& dict);        // a report that was shared in the chat

    bool isRoom() const { return type == mailType::room; }
    bool isConversation() const { return mailType::isLine(type) || isRoom(); }
    bool holdsReward() const { return !rewardId.empty() && rewardStatus == 0; }
    virtual bool isListed() const { return !isConversation() || !dialogs.empty(); }  // a conversation or group needs a line or report
    virtual int unreadItems() const { return isConversation() ? unread : status == 0; }
    virtual void setUnreadItems(int count);
    virtual std::string requestUid() const;  // by which the server knows it: a conversation or group by any of its lines or reports
    std::string senderWithTag() const;       // "(TAG)Name"

    bool addLine(MailDialogInfo* line);  // at its place; false: it is known
    void showNewestLine();               // as the row's text, time and type
    virtual void forgetLines();          // or reports
};
