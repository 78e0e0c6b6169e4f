#pragma once
// A battle mail as a reader sees it, ready to be shown: whose report it is stands on the left, and the outcome is his.
#include "records/mail/MailInfo.h"
#include <array>

struct ReportRow {  // of soldiers, traps or a tower
    enum Kind { soldier, trap, tower } kind = soldier;
    std::string id;
    int level = 0;  // of a tower
    enum Figure { standing, kills, dead, wounded, figureCount };
    std::array<long long, figureCount> figures{};
    bool has(Figure figure) const;  // nobody counts a trap's wounded
    std::string name() const;
    std::string picture() const;
};

struct ReportBuff {  // or a skill
    int id = 0;
    std::string name, picture, description;
};

struct ReportParty {  // one lord of a side
    bool attacks = false, helps = false;
    std::string name;
    std::string heroId;  // "": none
    int heroLevel = 0;
    std::vector<ReportRow> rows;
    std::vector<ReportBuff> buffs;
};

// One attribute of both sides: the reader's, and the other's.
struct BattleReportWarEffectNew {
    int id = 0, mailOrder = 0, buff = 0, armsType = 0, max = 0;
    bool isPercent = true;
    std::string name, icon;
    std::array<float, 2> value{};
    std::string text(int side, bool withCommas = true) const;
    float share(int side) const;  // of a full bar
};

struct ReportSide {
    bool attacks = false;
    CCSafeObject<Dictionary> user;
    long long standing = 0, kills = 0, dead = 0, wounded = 0, rescued = 0, trapsLost = 0, powerLost = 0;
    bool hasTraps = false, hasAllies = false;
    std::string heroId;
    int heroLevel = 0;
    bool heroIsCaptured = false;
    std::array<int, 5> refits{};  // by kind of soldiers, from 1; 0: not told

    bool isNpc() const;
    std::string name() const;  // with tag, kingdom and "and allies"
};

class BattleReport {
public:
    explicit BattleReport(const MailInfo& mail);

    enum Outcome { victory, draw, defeat };
    static Outcome outcomeOf(const MailInfo& mail);
    static std::string kindText(const MailInfo& mail);    // "Field battle"
    static std::string attackText(const MailInfo& mail);  // "You vs. (TAG)Anna"
    static std::string viewerOf(const MailInfo& mail);    // the reader, or who shared it
    static bool tookPlace(const MailInfo& mail);          // else nobody came back to tell

    ReportSide own, other;
    std::vector<ReportParty> parties;                      // attackers first, each side's leader before its helpers
    std::vector<BattleReportWarEffectNew> attributes;      // by kind of soldiers, in their order
    std::vector<ReportBuff> ownBuffs, otherBuffs;          // without the skills
    std::array<long long, ReportRow::figureCount> most{};  // of any row
};

std::string groupName(int armsType);  // "Gunners"
std::string heroName(const std::string& heroId);
std::string heroPicture(const std::string& heroId);  // of none: a shadow
bool isHero(const std::string& heroId);              // "" and "0" are none
std::vector<ReportRow> mergeSameKindArmy(const std::vector<ReportRow>& rows);
std::string filledText(const std::string& key, const std::string& values);  // "5;10" for {0} and {1}
