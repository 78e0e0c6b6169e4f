#include "MailInfo.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "mailContents.h"
#include "records/alliance/nameWithTag.h"
#include "records/data.h"
#include "records/fillRecord.h"

using mailContents::textOf;

using MailLine = MailDialogInfo;
constexpr Field<MailLine> mailLineFields[] = {
    SAME_NAMES(MailLine, type, uid, fromUid, toUid, contents),
    {"createTime", &MailLine::createTime, wholeSeconds},
    SAME_NAMES(MailLine, pic, picVer, translationMsg, title, seqId, originalLang, tipFlag, fromName, sendLocalTime, vip, vipEndTime),
    SAME_NAMES(MailLine, lastUpdateTime, asn, allianceId, status),
};
constexpr Field<MailInfo> mailHeaderFields[] = {
    SAME_NAMES(MailInfo, channelId, pic, picVer, type, uid, rewardId, fromName, modLanguage),
    {"createTime", &MailInfo::createTime, wholeSeconds},
    {"status", &MailInfo::status},
    {"fromUser", &MailInfo::fromUid},
    SAME_NAMES(MailInfo, fromUid, share, reply, rewardStatus, battleType, itemIdFlag, battleMailType, unread, totalNum, userKill, allKill),
    SAME_NAMES(MailInfo, msReport, failTimes, winPercent, killRound, userScore, like, alliance, monsterLevel, version, save, pointType,
               warServerId),
    SAME_NAMES(MailInfo, deal, curMember),
};

MailDialogInfo* MailDialogInfo::create(const Dictionary& dict) {
    auto* line = autoreleased(new MailDialogInfo());
    line->parse(dict);
    return line;
}

void MailDialogInfo::parse(const Dictionary& dict) {
    fillRecord(*this, mailLineFields, dict);
    if (type == mailType::room) uid = fromUid;
    if (type == mailType::allianceLine) contents = lang("105589") + contents;
    if (type == mailType::leaderNotice) contents = lang("77000015") + contents;
}

bool MailDialogInfo::isOwn() const {
    return type == mailType::room ? fromUid == player().uid : type == mailType::ownLine || type == mailType::ownModLine;
}

// --- the texts of a row, where the server sends only what they are made of

static void nameGathering(MailInfo& mail) {
    const std::string sent = mail.title.empty() ? "1,1" : mail.title;
    const auto parts = splitText(sent, ",");
    const int level = parts.size() > 1 ? toInt(parts[0]) : 0, resource = parts.size() > 1 ? toInt(parts[1]) : 0;
    mail.senderName = lang("105516");
    mail.title = written::level(level) + " " + CCCommonUtils::getResourceProductByType(resource);
    mail.contents = lang("105517", mail.title);
}

static void nameScouted(MailInfo& mail) {
    if (mail.itemIdFlag != 1) {
        mail.senderName = lang("105522");
        mail.title = lang(mail.title == "1" ? "105523" : "105567");
    } else if (mail.contents.size() > 6 && mail.contents.substr(6) == "105554") {
        mail.senderName = lang("105523");
        mail.title = mail.contents;
    } else if (mail.senderName.empty()) {
        mail.senderName = lang("105522");
    }
}

static void nameScouting(MailInfo& mail) {
    mail.senderName = lang("105522");
    if (mail.contents == "114005") mailContents::markScoutingFailed(mail);
    else mail.contents = mailContents::byPlace(mail, "105708", "105709", "105527");
}

static void nameBattle(MailInfo& mail, const Dictionary& summary) {
    const std::string npc = summary.getString("npcId").empty() ? "" : CCCommonUtils::getNameById(summary.getString("npcId"));
    const std::string attacker = summary.getString("atkName");
    mail.title = attacker == player().name ? lang("105547", lang("102187"), npc.empty() ? summary.getString("defName") : npc)
                                           : lang("105547", attacker, lang("108678"));
    const int win = summary.getInt("win");
    mail.senderName = lang(win == 0 ? "105117" : win == 1 ? "105118" : "105549");
    mail.contents = lang("105548", mail.senderName);
}

static void nameByType(MailInfo& mail, const Dictionary& dict) {
    using namespace mailType;
    switch (mail.type) {
        case battle:
            if (const Dictionary* summary = dict.getDictionary("contents")) nameBattle(mail, *summary);
            return;
        case gathering: return nameGathering(mail);
        case scouted: return nameScouted(mail);
        case scouting: return nameScouting(mail);
        case hunt: mail.senderName = lang("103715"); return;
        case resourceHelp: mail.senderName = lang("114121"); return;
        case camp:
            mail.senderName = lang("105536");
            mail.title = mailContents::byPlace(mail, "105710", "105711", "105537");
            return;
        case palace:
        case expedition:
            mail.title = lang("108675");
            if (mail.senderName.empty()) mail.senderName = lang("105305");
            return;
        case gift:
            if (mail.title.empty()) mail.title = lang("101007", mail.senderName);
            return;
        case officerApplication: return;
        case news: mail.title = lang("105550"); break;
        case prison: mail.title = textOf(mail.title); break;
        case purchase: mailContents::refreshMailContent(mail, mail.contents); break;
        case present:
            mail.title = mail.title == "77770170" ? lang("77770170") : lang("77770172", textOf(mail.title));
            mail.showContent = lang("77770171");
            mail.rewardStatus = 1;
            break;
    }
    mail.senderName = lang("105305");
}

static void lookUpTextKeys(MailInfo& mail) {
    if (mail.title == "137460") {
        mail.type = mailType::worldBoss;
        mail.isWorldBossReward = true;
    }
    mail.title = textOf(mail.title);
    if (mail.type == mailType::invitation || mail.type == mailType::officerApplication) return;
    if (mail.fromUid.empty() && hasText(mail.fromName)) mail.senderName = lang(mail.fromName);  // a Commander may be called like a key
    mail.contents = textOf(mail.contents);
}

static void readConversation(MailInfo& mail, const Dictionary& dict) {
    if (mail.itemIdFlag == 1) lookUpTextKeys(mail);
    if (!mail.isRoom() && mail.fromUid == player().uid) {
        mail.senderName = lang("105564");
        mail.alliance.clear();
    }
    mail.title = mail.showContent = mail.contents;
    if (!dict.getArray("chats")) return;
    const auto known = std::exchange(mail.dialogs, {});
    eachDictionary(dict.getArray("chats"), [&](const Dictionary& each) {
        MailDialogInfo* line = MailDialogInfo::create(each);
        const auto same = std::ranges::find(known, line->uid, &MailDialogInfo::uid);
        if (same == known.end() || mail.isRoom()) return void(mail.addLine(line));
        (*same)->parse(each);  // it stays, for it may be translated
        mail.addLine(*same);
    });
    if (mail.dialogs.empty()) return;
    mail.title = mail.dialogs.back()->contents;
    // Older ones that the player has fetched, unless there is a gap.
    if (const auto first = std::ranges::find(known, mail.dialogs.front()); first != known.end())
        mail.dialogs.insert(mail.dialogs.begin(), known.begin(), first);
}

void MailInfo::parse(const Dictionary& dict) {
    using namespace mailType;
    fillRecord(*this, mailHeaderFields, dict);
    title = dict.getString("title");
    contents = dict.getString("contents");
    senderName = dict.getString("oldName").empty() ? fromName : dict.getString("oldName");
    tabType = mailFolderOf(type, player().gmFlag);
    selected = false;
    if (pic.empty() || pic == "0") pic = "g044";
    if (isConversation()) return readConversation(*this, dict);

    nameByType(*this, dict);
    if (itemIdFlag == 1) lookUpTextKeys(*this);
    if (type == welcome) senderName = lang("3000001");
    if (type == invitation) title = lang("103739", alliance);
    if (type == invitation || type == application || type == moveInvitation || type == kickOut) senderName = fromName;
    if (type == kickOut) title = textOf(dict.getString("title"));
}

void MailInfo::parseBattleMail(const Dictionary& dict) {
    isSharedReport = true;
    mailContents::refreshMailContent(*this, dict);
    createTime = int(dict.getDouble("createTime") / 1000);
}

void MailInfo::setUnreadItems(int count) {
    if (isConversation()) unread = count;
    status = count == 0;
}

std::string MailInfo::requestUid() const { return isRoom() || dialogs.empty() ? uid : dialogs.back()->uid; }
std::string MailInfo::senderWithTag() const {
    // The first two carry the whole name, and a leader's notice comes from the system.
    const bool hasTag = type != mailType::invitation && type != mailType::kickOut && type != mailType::leaderNotice;
    return nameWithTag(senderName, hasTag ? alliance : "");
}

bool MailInfo::addLine(MailDialogInfo* line) {
    const auto isSame = [&](const MailDialogInfo* known) {
        return line->type == mailType::room ? known->seqId == line->seqId : !line->uid.empty() && known->uid == line->uid;
    };
    if (std::ranges::any_of(dialogs, isSame)) return false;
    const auto isLater = [&](const MailDialogInfo* known) {
        return known->seqId && line->seqId ? known->seqId > line->seqId : known->createTime > line->createTime;
    };
    dialogs.insert(std::ranges::find_if(dialogs, isLater), line);
    return true;
}

void MailInfo::showNewestLine() {
    if (dialogs.empty()) return;
    const MailDialogInfo& line = *dialogs.back();
    createTime = line.createTime;
    title = showContent = line.contents;
    type = line.type;
    if (!line.pic.empty()) {
        pic = line.pic;
        picVer = line.picVer;
    }
}

void MailInfo::forgetLines() {
    dialogs.clear();
    totalNum = unread = 0;
}
