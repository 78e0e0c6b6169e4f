#pragma once
// The rules of an alliance that client and server share: ranks, rights, flags and names.
#include <algorithm>
#include <cctype>
#include <string>

constexpr int kApplicantRank = 0, kLowestRank = 1, kOfficerRank = 4, kLeaderRank = 5;
constexpr int kPostCount = 4;              // posts 1 to 4 are held by officers; 0: none
constexpr int kMovesMembersFromRank = 3;   // invites them to move
constexpr int kLeaderAwayLimit = 604800;   // seconds, from which on the leadership may be taken over
constexpr int kFirstRankRecord = 1007101;  // of the group "rank"
constexpr int kFirstJoinGold = 200;

// clang-format off
enum RankType {
    RANK_NAME, FLAG, BRIEF_NAME, NAME, DISSOLVE, TRANSFER, KICK, SLOGAN, RECRUITMENT, INVITE, ANNOUNCEMENT, ALLIANCE_LANGUAGE,
    ALLIANCE_SHOP, ALLIANCE_SCIENCE, ALLIANCE_ACTIVITY, COMMENT, RANK_DOWN, RANK_UP, QUIT, RANK_DETAILS, HELP, TRADE, MEMBER, ALL_MAIL,
};
// Their columns in the group "rank".
constexpr const char* rightColumns[] = {
    "rankname", "flag", "briefname", "name", "dissolve", "transfer", "kick", "slogan", "recruitment", "invite", "announcement",
    "alliancelanguage", "allianceshop", "alliancescience", "allianceactivity", "comment", "rankdown", "rankup", "quit", "rankdetails",
    "help", "trade", "member", "allmail",
};

constexpr const char* allianceFlags[] = {
    "Death", "Grail", "Knight", "Snow", "Tree", "Blood", "Warhammer", "Cure", "Fire", "Ocean", "Sun", "Wolf", "Angel", "Cattle", "FireWolf",
};
// clang-format on

constexpr int kSymbolCount = 36;  // plainer flags, from 1
inline std::string allianceSymbol(int number) { return (number < 10 ? "Alliance_symbol00" : "Alliance_symbol0") + std::to_string(number); }

// Whether the ranks allow KICK, RANK_UP or RANK_DOWN; the viewer needs that right too.
constexpr bool mayActOn(RankType action, int viewer, int member) {
    if (member < kLowestRank || member >= viewer) return false;
    return action == RANK_UP ? member + 1 < viewer : action == RANK_DOWN ? member > kLowestRank : action == KICK;
}

enum AllianceEventType {
    kGatherersAttacked = 0,
    kCityAttacked = 1,
    kScienceRaised = 2,
    kMemberJoined = 3,
    kMemberLeft = 4,
    kAnnouncement = 5,
    kBossBeaten = 8,
    kTerritoryPlaced = 9,
    kTerritoryGivenUp = 10,
};

constexpr int kLongestAllianceName = 20, kTagLength = 3, kLongestIntro = 199, kLongestPost = 500;

// These answer the key of the text that says what is wrong, or null.
inline const char* faultOfAllianceName(const std::string& name) {
    if (name.size() < 3) return "103931";
    if (!std::ranges::all_of(name, [](unsigned char letter) { return letter < 128 && (std::isalnum(letter) || std::isspace(letter)); }))
        return "103930";
    return name.size() > kLongestAllianceName ? "103933" : nullptr;
}
inline const char* faultOfAllianceTag(const std::string& tag) {
    const bool isPlain = std::ranges::all_of(tag, [](unsigned char letter) { return letter < 128 && std::isalnum(letter); });
    return isPlain && tag.size() == kTagLength ? nullptr : "115060";
}
inline bool isRankName(const std::string& name) { return name.size() >= 3 && name.size() <= 10; }  // in bytes
