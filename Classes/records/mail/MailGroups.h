/*
 * Defines mails that hold a list of reports, and the reports themselves. MailGroupInfo has the
 * counters and the calls that work without knowing the kind of report; MailGroupOf implements them
 * over a list of one report class, and small classes below give that list a name and may pick
 * values from its newest entry. A parse passes the new reports to takeReports, which adds them one
 * by one and then joins on older ones held before. All this relies on the list running from newest
 * to oldest.
 */
#pragma once
// Reports that come so often that all of a kind are one mail, with a list of them.
#include "MailInfo.h"
#include "records/fillRecord.h"

class MailResourceInfo : public Ref {  // troops came home from gathering
public:
    std::string uid;
    int type = mailType::gathering, createTime = 0;
    // Only extraReward starts as an empty list; the other two are null until a message fills them,
    // so test them before use.
    CCSafeObject<Array> reward, drop, extraReward = Array::create();
    int pointId = 0, serverId = 0, rewardResult = 0, collectRewardNum = 0, level = 0;
    void parse(const Dictionary& dict);
};

class MailResourceHelpInfo : public Ref {  // an ally sent resources
public:
    std::string uid;
    int type = mailType::resourceHelp, createTime = 0;
    CCSafeObject<Array> reward;  // only what is above 0
    int pointId = 0, serverId = 0, level = 0;
    std::string alliance, fromName, pic, traderAlliance;
    void parse(const Dictionary& dict);
};

class MailMonsterInfo : public Ref {  // a hunt
public:
    // Counted from 1: survived is 2, killed 3 and missed 4.
    enum Result { kFirstKill = 1, kSurvived, kKilled, kMissed };
    std::string uid;
    int type = mailType::hunt, createTime = 0;
    std::string reportUid;
    CCSafeObject<Array> rateReward;  // the experience comes last
    int monsterHp = 0, monsterMaxHp = 0;
    std::string monsterId;
    bool firstKill = false;
    int increaseSkillPoint = 0;
    int exp = 0, hurt = 0, survived = 0, dead = 0, total = 0, monsterDead = 0;
    Vec2 point;
    int atkPowerLost = 0, defPowerLost = 0, xy = 0, serverId = 0;
    int resultKind = kKilled;
    std::string zombieSiegeMail;
    void parse(const Dictionary& dict);
};

// These two have their uid and time under the usual names as well.
class MailMissileInfo : public MailInfo {
public:
    std::string missileUid;
    int missileTime = 0;
    bool isSuccess = false, isAtt = false;
    int delCityDef = 0, delChip = 0;
    std::string missileId;
    void parse(const Dictionary& dict) override;
};

class MailHeiqishiInfo : public MailInfo {  // a wave of the horde's siege
public:
    std::string knightUid;
    int knightTime = 0;
    void parse(const Dictionary& dict) override;
};

class MailGroupInfo : public MailInfo {
public:
    int totalCount = 0, unreadCount = 0;  // of its reports on the server

    void parse(const Dictionary& dict) override;
    // Goes by the reports held here, not by totalCount, so a group whose reports haven't arrived
    // isn't listed.
    bool isListed() const override { return reportCount() > 0; }
    int unreadItems() const override { return unreadCount; }
    void setUnreadItems(int count) override;
    void forgetLines() override;
    const MailGroupKind& kind() const { return m_kind; }

    virtual size_t reportCount() const = 0;                             // of those that are held
    virtual bool addReport(const Dictionary& dict, bool isNewest) = 0;  // false: it is known
    virtual bool removeReport(const std::string& reportUid) = 0;

protected:
    // The kind must be one that mailGroupKindOf knows, as the result is dereferenced at once. Just
    // a reference is kept, so the entry has to outlive the group.
    explicit MailGroupInfo(int kind) : m_kind(*mailGroupKindOf(kind)) {}
    virtual void takeReports(const Array* newest) = 0;  // in place of the old ones
    // Called when the list has changed and holds at least one report, so overrides may use
    // front().
    virtual void showNewestReport() {}

private:
    const MailGroupKind& m_kind;
};

// Report needs a default constructor, parse, uid and createTime, and has to be counted by
// reference like a Ref.
template <class Report, int kType> class MailGroupOf : public MailGroupInfo {
public:
    using Reports = std::vector<CCSafeObject<Report>>;
    Reports reports;  // newest first

    MailGroupOf() : MailGroupInfo(kType) {}
    size_t reportCount() const override { return reports.size(); }
    // The newest report stands for the group; without reports its own uid does.
    std::string requestUid() const override { return reports.empty() ? uid : reports.front()->uid; }

    bool addReport(const Dictionary& dict, bool isNewest) override {
        auto report = CCSafeObject<Report>::adopt(new Report());
        report->parse(dict);
        // Comes after parse, which supplies the uid. Reports without a uid are not compared, so
        // several of them can be held.
        if (!report->uid.empty() && std::ranges::any_of(reports, [&](auto& known) { return known->uid == report->uid; })) return false;
        reports.insert(isNewest ? reports.begin() : reports.end(), report);
        // An older report added at the end must not change the time of the group.
        if (isNewest) createTime = report->createTime;
        // Needed for added older ones too: the first report put into an empty list is also its
        // front.
        showNewestReport();
        return true;
    }
    bool removeReport(const std::string& reportUid) override {
        // False if no report had this uid. The counters stay as they are, so the caller has to see
        // to them.
        if (!std::erase_if(reports, [&](auto& report) { return report->uid == reportUid; })) return false;
        if (!reports.empty()) showNewestReport();
        return true;
    }

protected:
    // Joins the new list to the old one where they overlap. With 9, 8, 7, 6 held, a total of 6 and
    // 11, 10, 9, 8 arriving, 8 is found among the old ones and 7, 6 follow it. If 13, 12, 11
    // arrive instead, 11 isn't known, reports between may be absent, and the old ones are dropped.
    void takeReports(const Array* newest) override {
        // Emptied before adding; otherwise addReport would refuse the reports that are already
        // held.
        const Reports known = std::exchange(reports, {});
        eachDictionary(newest, [this](const Dictionary& report) { addReport(report, false); });
        // Older ones that the player has fetched, unless there is a gap.
        if (int(reports.size()) >= totalCount || reports.empty()) return;
        const auto last = std::ranges::find(known, reports.back()->uid, [](const auto& report) { return report->uid; });
        if (last != known.end()) reports.insert(reports.end(), last + 1, known.end());
    }
};

class MailResourceCellInfo : public MailGroupOf<MailResourceInfo, mailType::gathering> {
public:
    // Another name for the base's list, not a copy: changes through one show in the other.
    Reports& collects = reports;
    bool hasFirstReward = false;
    int firstRewardType = 0, firstRewardValue = 0;

private:
    void showNewestReport() override;
};

class MailResourceHelpCellInfo : public MailGroupOf<MailResourceHelpInfo, mailType::resourceHelp> {
public:
    Reports& helps = reports;
};

class MailMonsterCellInfo : public MailGroupOf<MailMonsterInfo, mailType::hunt> {
public:
    Reports& monsters = reports;

private:
    // Follows the newest report, so it changes when that one is removed.
    void showNewestReport() override { monsterExp = reports.front()->exp; }
};

class MailMissileCellInfo : public MailGroupOf<MailMissileInfo, mailType::missile> {
public:
    Reports& missiles = reports;
};

// Shares its type with plain battle mails, so the type alone doesn't identify it;
// MailInfo::createFor looks for "knight" as well.
class MailHeiqishiCellInfo : public MailGroupOf<MailHeiqishiInfo, mailType::battle> {
public:
    Reports& knights = reports;
};
