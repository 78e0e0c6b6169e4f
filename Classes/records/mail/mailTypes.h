#pragma once
// The kinds of mail and their folders, as client and server both count them.
#include "records/core/Reward.h"

namespace mailType {
enum : int {
    ownLine = 0,
    line = 1,
    system = 2,
    battle = 4,
    gathering = 5,
    scouted = 6,
    training = 7,
    scouting = 8,
    camp = 9,
    welcome = 10,
    news = 11,
    palace = 12,
    studio = 13,
    expedition = 14,
    notice = 15,
    announcement = 16,
    invitation = 17,
    hunt = 18,
    allianceLine = 20,
    resourceHelp = 21,
    ownModLine = 23,
    modLine = 24,
    application = 25,
    moveInvitation = 26,
    kickOut = 27,
    gift = 28,
    purchase = 29,
    worldBoss = 30,
    leaderNotice = 31,
    officerApplication = 32,
    prison = 33,
    present = 34,
    room = 35,
    missile = 40,
};
constexpr bool isModLine(int type) { return type == ownModLine || type == modLine; }
constexpr bool isLine(int type) { return type < system || type == allianceLine || isModLine(type); }  // of a conversation with one lord
// However often somebody asks, it is one mail: the new one comes in place of his last, unless that was saved.
constexpr bool isQuestion(int type) {
    return type == invitation || type == application || type == moveInvitation || type == officerApplication;
}
}

namespace mailFolder {
enum : int { players, system, notices, studio, reports, moderator, count };
}
int mailFolderOf(int type, int gmFlag);  // of the reader; the horde's waves are the exception: they stand in `system`

// Reports that come so often that all of a kind are one mail.
struct MailGroupKind {
    int type;
    const char* key;  // of the list of its reports
    int list;         // its number in "mread.batch"
};
constexpr MailGroupKind mailGroupKinds[] = {
    {mailType::gathering, "collect", 5},
    {mailType::hunt, "monster", 7},
    {mailType::resourceHelp, "collect", 8},
    {mailType::battle, "knight", 11},
    {mailType::missile, "missile", 12},
};
const MailGroupKind* mailGroupKindOf(int type);  // null: none

constexpr int kMainMailList = 1000;                                              // conversations and groups, then the system's mails
constexpr int mailListOfFolder[] = {kMainMailList, kMainMailList, 2, 3, 6, 10};  // as "mread.batch" numbers them
constexpr int kMailPage = 20, kLongestMail = 300;

// "wood,0,500|goods,200200,2". An entry that is too short is nothing of wood; a number in place of the word is an item.
Rewards mailRewardsOf(std::string_view text);
std::string mailRewardText(const Rewards& rewards);

std::string translationLanguage(const std::string& code);  // as the translation service names it
// What that service and its clients sign a request with.
std::string translationSignature(const std::string& from, const std::string& to, const std::string& time);
