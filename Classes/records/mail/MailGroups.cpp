/*
 * Chooses the class for a mail by its type, and parses both the mails that group reports and the
 * reports in them. A group reads its own fields and counters first and its list of reports last,
 * because joining the list with older reports depends on the total. Reports are filled through
 * tables that tie message keys to members, followed by values derived from them.
 */
#include "MailGroups.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "mailContents.h"
#include "records/fillRecord.h"

MailInfo* MailInfo::createFor(const Dictionary& dict) {
    switch (dict.getInt("type")) {
        case mailType::gathering: return autoreleased(new MailResourceCellInfo());
        case mailType::resourceHelp: return autoreleased(new MailResourceHelpCellInfo());
        case mailType::hunt: return autoreleased(new MailMonsterCellInfo());
        case mailType::missile: return autoreleased(new MailMissileCellInfo());
        // Battle mails come in two forms: with "knight" they are a group of reports, without it a
        // plain mail like the types not named here.
        case mailType::battle: return dict.has("knight") ? autoreleased(new MailHeiqishiCellInfo()) : create();
        default: return create();
    }
}

void MailGroupInfo::parse(const Dictionary& dict) {
    MailInfo::parse(dict);
    // Set after the base's parse, so these values win over what it read.
    tabType = mailFolder::system;
    if (type == mailType::battle) senderName = lang("133053");
    if (type == mailType::missile) senderName = lang("105383");
    // Must precede takeReports, which compares the number of reports with totalCount to decide
    // whether older ones are joined on.
    totalCount = totalNum;
    unreadCount = unread;
    takeReports(dict.getArray(kind().key));
}

void MailGroupInfo::setUnreadItems(int count) {
    unreadCount = count;
    // No unread reports makes the whole mail read; one or more makes it unread again.
    status = count == 0;
}

void MailGroupInfo::forgetLines() {
    // Without a new list the old reports aren't joined back on, so nothing is left, whatever the
    // total was.
    takeReports(nullptr);
    totalCount = unreadCount = 0;
}

// Needs at least one report, as it reads front(). addReport calls it after inserting, and
// removeReport only if some are left.
void MailResourceCellInfo::showNewestReport() {
    const Array* gathered = reports.front()->reward;
    const Dictionary& first = *CCCommonUtils::castDict(gathered ? gathered->objectAtIndex(0) : nullptr);
    // Tells a missing reward from a real one whose type or value is 0.
    hasFirstReward = first.count() > 0;
    firstRewardType = first.getInt("t");
    firstRewardValue = first.getInt("v");
}

using Gathered = MailResourceInfo;
constexpr Field<Gathered> gatheredFields[] = {
    {"uid", &Gathered::uid},
    {"createTime", &Gathered::createTime, wholeSeconds},
    SAME_NAMES(Gathered, reward, drop, extraReward, pointId, serverId, level, rewardResult, collectRewardNum),
};
using Helped = MailResourceHelpInfo;
constexpr Field<Helped> helpedFields[] = {
    {"uid", &Helped::uid},
    {"createTime", &Helped::createTime, wholeSeconds},
    SAME_NAMES(Helped, pointId, serverId, level, alliance, fromName, pic, traderAlliance),
};
using Hunt = MailMonsterInfo;
constexpr Field<Hunt> huntFields[] = {
    {"uid", &Hunt::uid},
    {"type", &Hunt::type},
    {"createTime", &Hunt::createTime, wholeSeconds},
    {"reportUid", &Hunt::reportUid},
    {"xy", &Hunt::xy},
    {"serverId", &Hunt::serverId},
    {"firstKill", &Hunt::firstKill, isOne},
    {"zombieSiegeMail", &Hunt::zombieSiegeMail},
};
// Two tables, because "dead" and "powerLost" occur on both sides of the hunt and go to different
// members for each.
constexpr Field<Hunt> hunterFields[] = {
    SAME_NAMES(Hunt, exp, hurt, survived, dead, total),
    {"powerLost", &Hunt::atkPowerLost},
};
constexpr Field<Hunt> huntedFields[] = {
    {"mchp", &Hunt::monsterHp},
    {"mmhp", &Hunt::monsterMaxHp},
    {"id", &Hunt::monsterId},
    {"dead", &Hunt::monsterDead},
    {"powerLost", &Hunt::defPowerLost},
};
using Strike = MailMissileInfo;
constexpr Field<Strike> strikeFields[] = {
    {"uid", &Strike::missileUid},
    {"createTime", &Strike::missileTime, wholeSeconds},
    SAME_NAMES(Strike, isSuccess, isAtt, delCityDef, missileId, delChip),
};

void MailResourceInfo::parse(const Dictionary& dict) { fillRecord(*this, gatheredFields, dict); }

void MailResourceHelpInfo::parse(const Dictionary& dict) {
    fillRecord(*this, helpedFields, dict);
    // A new list, so that parsing again doesn't add to the old one. Entries of 0 are left out:
    // amounts 0 and 300 leave one entry.
    if (dict.has("reward")) reward = Array::create();
    eachDictionary(dict.getArray("reward"), [this](Dictionary& entry) {
        if (entry.getInt("v") > 0) reward->addObject(&entry);
    });
}

void MailMonsterInfo::parse(const Dictionary& dict) {
    fillRecord(*this, huntFields, dict);
    fillRecord(*this, hunterFields, *CCCommonUtils::castDict(dict.objectForKey("att")));
    fillRecord(*this, huntedFields, *CCCommonUtils::castDict(dict.objectForKey("def")));
    // Derived from xy, so the tables must be read first.
    point = mailContents::pointOf(xy);
    increaseSkillPoint = firstKill ? dict.getInt("increaseSkillPoint") : 0;
    // A list of its own: the message may go on to the Java module.
    rateReward = Array::create();
    eachDictionary(dict.getArray("rateReward"), [this](Dictionary& entry) { rateReward->addObject(&entry); });
    // Experience is shown as one more reward, with its numbers as texts; at 0 there is no entry.
    if (exp > 0) {
        Dictionary* experience = Dictionary::create();
        experience->set("type", std::to_string(Reward::kExp));
        experience->set("value", std::to_string(exp));
        rateReward->addObject(experience);
    }
    // The order decides: "stat" means missed even if the other fields suggest a kill, and a first
    // kill goes before the monster's health. Otherwise 40 left means survived and 0 means killed.
    if (dict.has("stat")) resultKind = kMissed;
    else if (firstKill) resultKind = kFirstKill;
    else resultKind = monsterHp > 0 ? kSurvived : kKilled;
}

void MailMissileInfo::parse(const Dictionary& dict) {
    fillRecord(*this, strikeFields, dict);
    // The group finds duplicates by uid and takes its own time from createTime, so both must be
    // copied from the fields that the table filled.
    uid = missileUid;
    createTime = missileTime;
    type = mailType::missile;
    atkUser = dict.getDictionary("atkUser");
    defUser = dict.getDictionary("defUser");
    attackInfo = dict.getDictionary("attackInfo");
    reward = mailContents::lootOf(dict, "delResource");
}

void MailHeiqishiInfo::parse(const Dictionary& dict) {
    uid = knightUid = dict.getString("uid");
    // Divided as a double before the cast, since milliseconds don't fit an int: 1700000000000
    // becomes 1700000000.
    createTime = knightTime = int(dict.getDouble("createTime") / 1000);
    type = mailType::battle;
    isReadContent = true;
    mailContents::refreshMailContent(*this, *mailContents::withParsedEffects(dict));
}
