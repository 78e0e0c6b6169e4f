#pragma once
// What the sources of this folder share.
#include "alliance.h"
#include "server/store.h"
#include "server/wire.h"

namespace server::alliances {

struct Log {
    struct Entry {
        double time = 0;  // UTC milliseconds; no two are equal
        int type = 0;
        std::vector<std::string> parameters;
        void fields(auto& field) {
            field("time", time);
            field("type", type);
            field("parameters", parameters);
        }
    };
    std::vector<Entry> newestLast;
    void fields(auto& field) { field("entries", newestLast); }
};

struct Board {
    struct Post {
        Id author, alliance;  // his at the time
        std::string text, language;
        double time = 0;
        void fields(auto& field) {
            field("author", author);
            field("alliance", alliance);
            field("text", text);
            field("language", language);
            field("time", time);
        }
    };
    std::vector<Post> newestLast;
    std::set<Id> blockedLords, blockedAlliances;
    void fields(auto& field) {
        field("posts", newestLast);
        field("lords", blockedLords);
        field("alliances", blockedAlliances);
    }
};

constexpr Kind<Alliance> kAlliances{"alliance"};
constexpr Kind<Log> kLogs{"allianceLog"};
constexpr Kind<Board> kBoards{"allianceBoard"};

constexpr const char *kHasAlliance = "E100081", *kNoSuchMember = "alliance_no_member", *kNoSuchLord = "alliance_no_lord";
constexpr const char *kFull = "alliance_full", *kTaken = "103932", *kAllLanguages = "115601", *kNotAsGuest = "79000005";

inline Alliance& change(const Alliance& alliance) { return edit(kAlliances, alliance.uid); }
inline Dictionary* done() { return Dictionary::create(); }
std::string lowered(std::string text);
const char* whyNoRight(Player& lord, RankType right);

int placesOf(const Alliance& alliance);
Dictionary* describeLord(const Player& lord);
void addLogEntry(const Id& alliance, Log::Entry entry);
Dictionary* describeLogEntry(const Log::Entry& entry);
void markMembers(const Alliance& alliance);  // writes its name, tag, flag, leader and their ranks into their states
void setRank(Alliance& alliance, const Id& member, int rank, int post = 0);
void setLeader(Alliance& alliance, const Id& member);
void dissolve(const Alliance& alliance);
const std::vector<AllianceRow>& featureRows();

bool isNameFree(const std::string& name, const Id& except = {});
bool isTagFree(const std::string& tag, const Id& except = {});
std::string freeTagFor(const std::string& name);
bool isFreeToFound(Player& lord);
const char* whyNotAtOnce(Player& lord, const Alliance& alliance);
std::vector<const Alliance*> strongestFirst(std::vector<const Alliance*> list);
std::vector<const Alliance*> alliancesThatTake(Player& lord, const std::string& country = {});  // at once; the best first
void fileApplication(const Player& lord, const Alliance& alliance);
void tellRefused(const Id& applicant, const Alliance& alliance, const char* title, const char* why);  // texts; the latter names it
void settleApplicationMails(const Alliance& alliance, const Id& applicant);                           // they offer no answer any more
void sendInvitation(Player& sender, const Player& receiver);
void expel(Player& member, Player& officer);
void applyForPost(Player& member, int post);
bool isPostWanted(const Alliance& alliance);

void addJoiningRules(Rules& rules);
void addRankRules(Rules& rules);
void addSettingRules(Rules& rules);
void addListRules(Rules& rules);
void addBoardRules(Rules& rules);
void addOfficeRules(Rules& rules);
void addSampleRules(Rules& rules);

}  // namespace server::alliances
