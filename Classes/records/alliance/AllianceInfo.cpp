#include "AllianceInfo.h"
#include "AllianceRecords.h"
#include "Ext/utils/effectUtils.h"
#include "allianceRights.h"
#include "records/GlobalData.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "records/fillRecord.h"

using A = AllianceInfo;
constexpr Field<A> allianceFields[] = {
    // keys as the server spells them
    SAME_NAMES(A, abbr, abbrRename, accPoint, allianceActiveGroupMissionNum, allianceActiveRewardNum, allianceContributionList),
    SAME_NAMES(A, allianceContributionNum, allianceContributionRewardList, allianceContributionRewardNum, allianceCurrentContribution),
    SAME_NAMES(A, allianceWageNum),
    {"alliancename", &A::name},
    {"alliancepoint", &A::alliancePoint},
    {"announce", &A::announce},
    {"applied", &A::applied, notZero},
    SAME_NAMES(A, applyCount, castleRestriction, castleRestrictionN, country, curMember),
    {"currentlevel", &A::currentLevel},
    {"donateAvailable", &A::donateAvailable},
    {"donateCDTime", &A::donateCDTime, worldSeconds},
    {"fightpower", &A::fightPower},
    {"giftlevel", &A::giftLevel},
    {"green", &A::green},
    {"greenState", &A::greenState},
    {"helpcount", &A::helpCount},
    {"icon", &A::icon},
    {"intro", &A::intro},
    {"jointime", &A::joinTime, worldSeconds},
    {"language", &A::language},
    {"learderName", &A::leaderName},
    {"learderPic", &A::leaderPic},
    {"learderPicVer", &A::leaderPicVer},
    {"learderUid", &A::leaderUid},
    SAME_NAMES(A, maxMember, militaryNum, monthlyCardRestriction, monthlyCardRestrictionN),
    {"nextlevel", &A::nextLevel},
    SAME_NAMES(A, point, powerRestriction, powerRestrictionN, rank, recruit),
    {"reicon", &A::reIcon},
    {"serverId", &A::serverId},
    {"signcount", &A::signCount},
    {"signrewards", &A::signRewards},
    {"uid", &A::uid},
    {"yellow", &A::yellow},
};

void AllianceInfo::updateAllianceInfo(const Dictionary& dict) {
    if (!dict.count()) return;
    if (!firstUpdateTime) firstUpdateTime = GlobalData::shared()->getTimeStamp();
    fillRecord(*this, allianceFields, dict);
    for (size_t i = 0; i < giftExp.size(); ++i) storeValue(giftExp[i], dict.objectForKey("giftexp" + std::to_string(i + 1)));
    constexpr const char* rankKeys[] = {"rankone", "ranktwo", "rankthree", "rankfour", "rankfive"};
    for (size_t i = 0; i < rankNames.size(); ++i) storeValue(rankNames[i], dict.objectForKey(rankKeys[i]));

    if (this == &ownAlliance()) allianceState().updateSciences(dict.getArray("allianceScience"));
    territories.clear();
    eachDictionary(dict.getArray("territory"), [&](Dictionary& entry) {
        if (!entry.has("uid")) return;
        std::string title = entry.getString("name");
        if (title.empty()) title = territoryName(entry.getString("tItemId", dict.getString("tItemId")));
        territories.emplace(entry.getInt("count"), std::pair(entry.getString("uid"), title));
    });
}

AllianceInfo* AllianceInfo::create(const Dictionary& dict) {
    auto* alliance = autoreleased(new AllianceInfo());
    alliance->updateAllianceInfo(dict);
    return alliance;
}

void AllianceInfo::reset() {
    for (std::string* text : {&name,
                              &abbr,
                              &language,
                              &uid,
                              &icon,
                              &country,
                              &leaderUid,
                              &leaderName,
                              &leaderPic,
                              &intro,
                              &announce,
                              &allianceContributionList})
        text->clear();
    for (int* number : {&curMember,
                        &maxMember,
                        &leaderPicVer,
                        &rank,
                        &helpCount,
                        &powerRestriction,
                        &castleRestriction,
                        &powerRestrictionN,
                        &castleRestrictionN,
                        &allianceWageNum,
                        &allianceActiveRewardNum,
                        &allianceActiveGroupMissionNum,
                        &allianceContributionRewardNum,
                        &allianceContributionNum,
                        &allianceCurrentContribution,
                        &firstUpdateTime})
        *number = 0;
    fightPower = 0;
    applied = true;
    recruit = yellow = green = 1;
    leaderWorldPoint = serverId = -1;
    territories.clear();
    signRewards = Dictionary::create();
    allianceState().forgetAlliance();
    player().isFirstJoin = 0;
}

AllianceInfo& ownAlliance() { return *player().allianceInfo; }

bool AllianceInfo::isOwn() const { return player().isInAlliance() && uid == ownAlliance().uid; }

int AllianceInfo::getApplyCount() const { return rank >= kOfficerRank ? applyCount : 0; }

int AllianceInfo::getAllianceShowNum() const {
    return helpCount + militaryNum + allianceWageNum + allianceActiveRewardNum + allianceContributionRewardNum + getApplyCount();
}

int AllianceInfo::getSelfAllianceNum() const {
    return isOwn() ? int(maxMember + CCCommonUtils::getEffectValueByNum(effectIds::kAlliancePlaces)) : maxMember;
}
