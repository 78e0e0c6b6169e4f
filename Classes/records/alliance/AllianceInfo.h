#pragma once
// An alliance: the player's own, or one found in a search. Times are world seconds.
#include "engine/base/values.h"
#include <array>
#include <map>

class AllianceInfo : public Ref {
public:
    std::string name, abbr;
    int signCount = 0, curMember = 0, maxMember = 0;
    std::string language;
    unsigned fightPower = 0;
    bool applied = false;  // the player's application waits
    std::array<int, 6> giftExp{};
    std::string uid, icon, country;
    int recruit = 0;
    std::string leaderUid, leaderName, leaderPic;
    int leaderPicVer = 0;
    int leaderWorldPoint = -1;  // tile; -1: unknown, -2: asked for
    bool joined = false;
    int rank = 0;  // the player's, 1 to 5 = leader; 0: none
    int giftLevel = 0, reIcon = 0, currentLevel = 0;
    int helpCount = 0;  // requests that the player can still answer
    int nextLevel = 1000;
    std::string intro;
    int powerRestriction = 0, castleRestriction = 0, monthlyCardRestriction = 0;
    int powerRestrictionN = 0, castleRestrictionN = 0, monthlyCardRestrictionN = 0;
    std::string announce;
    std::array<std::string, 5> rankNames;  // empty: the usual title
    std::map<int, std::pair<std::string, std::string>> territories;
    int militaryNum = 0;
    int allianceWageNum = 0, allianceActiveRewardNum = 0, allianceActiveGroupMissionNum = 0;
    int allianceContributionRewardNum = 0, allianceContributionNum = 0;
    int allianceCurrentContribution = 0;
    std::string allianceContributionList, allianceContributionRewardList;
    int serverId = -1;
    int point = 0, accPoint = 0;
    int donateAvailable = 1, donateCDTime = 0;
    int joinTime = 0;
    int alliancePoint = 0, abbrRename = 0;
    int firstUpdateTime = 0;  // UTC seconds
    CCSafeObject<Dictionary> signRewards = Dictionary::create();
    int greenState = 0;  // the last of the contribution chests that he has opened; -1: none
    int applyCount = 0;

    static AllianceInfo* create(const Dictionary& dict);
    void updateAllianceInfo(const Dictionary& dict);
    void reset();  // the player is out; some fields wait for the next update

    bool isOwn() const;
    std::string getAllianceIcon() const { return (icon.empty() ? "Sun" : icon) + ".png"; }
    int getApplyCount() const;  // only officers know of applications
    void setApplyCount(int count) { applyCount = count; }
    int getAllianceShowNum() const;  // on the HUD's badge
    int getSelfAllianceNum() const;  // places

    // --- for features to come; nobody uses these yet
    int yellow = 1, green = 1;
};

AllianceInfo& ownAlliance();  // the player's; empty while he is in none
