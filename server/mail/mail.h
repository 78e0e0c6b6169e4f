#pragma once
// The one way into a mailbox, and what other rules may do with a mail that lies there.
//
//     sendMail(uid, {.title = "137460", .contents = mailText("133100", {name}), .reward = mailRewardText(prizes)}, now);
#include "records/mail/mailTypes.h"
#include "server/handlers.h"
#include <set>

namespace server {

struct Mail {
    int type = mailType::system;
    std::string fromUid;          // empty: the system. Name, picture and tag are that lord's, whenever the mail is read
    std::string title, contents;  // text keys; contents may be "key|a|b". What players typed stands as it is
    std::string reward;           // "wood,0,500|goods,200200,2", to be collected
    // Further keys of the list's row, which win over the usual ones ("mbLevel", "version", "itemIdFlag"...), and what "mail.read" answers.
    // For gathering, hunts, resource help, missiles and waves, `detail` is one report, and joins its group.
    CCSafeObject<Dictionary> header, detail;
    bool isWave = false;  // a battle of the horde's siege
};
std::string sendMail(const std::string& toUid, const Mail& mail, double now);  // its uid; "": there is no such lord
// Joins the last one that says the same, or replaces it if it has no reward.
void sendMoreOf(const std::string& toUid, const Mail& mail, double now);
std::string mailText(const std::string& key, const std::vector<std::string>& arguments);  // they lose any "|"

struct StoredMail : Mail {
    Id uid, owner;
    double time = 0, changed = 0;  // UTC seconds
    int status = 0;                // 1: read
    int save = 0;                  // 2: it came to a conversation or group that was saved by then
    int rewardStatus = 0;          // 1: collected; of an officer's application: answered
    int deal = 0;                  // 1: an invitation or application was answered, a gift was thanked for
    std::set<std::string> sharedIn;

    bool holdsReward() const { return !reward.empty() && rewardStatus == 0; }
    void fields(auto& field) {
        field("uid", uid);
        field("owner", owner);
        field("type", type);
        field("fromUid", fromUid);
        field("title", title);
        field("contents", contents);
        field("reward", reward);
        field("header", header);
        field("detail", detail);
        field("isWave", isWave);
        field("time", time);
        field("changed", changed);
        field("status", status);
        field("save", save);
        field("rewardStatus", rewardStatus);
        field("deal", deal);
        field("sharedIn", sharedIn);
    }
};
StoredMail* findMail(const Id& ownerUid, const Id& mailUid);  // to be changed; null: he has no such mail
std::vector<const StoredMail*> mailsOf(const Id& ownerUid);   // every mail, line and report; oldest first

// From now on the lords of the owner's kingdom, or of his alliance, may read it. False: he has no such mail.
enum class SharedWith { kingdom, alliance };
bool shareMail(const Player& owner, const Id& mailUid, SharedWith readers);

}  // namespace server
