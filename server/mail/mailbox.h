#pragma once
// A mailbox as its owner's lists show it; for the mail's own rules.
#include "mail.h"
#include "server/store.h"

namespace server::mailbox {

constexpr Kind<StoredMail> kMails{"mail"};  // a uid begins with its owner's, and those of one mailbox sort by age
constexpr const char* kNoSuchMail = "2210001";
constexpr int kNotSaved = 0, kSavedItself = 1, kCameLater = 2;  // `StoredMail::save`

struct Ledger {  // of one lord
    struct Deleted {
        Id uid;
        double time = 0;
        void fields(auto& field) {
            field("uid", uid);
            field("time", time);
        }
    };
    std::vector<Deleted> deleted;  // the latest, for the Java module's copy
    std::vector<double> written;   // when, within the last minute
    int noticeDay = 0;             // of the last notice as a leader
    void fields(auto& field) {
        field("deleted", deleted);
        field("written", written);
        field("noticeDay", noticeDay);
    }
};
constexpr Kind<Ledger> kLedgers{"mail.ledger"};

// One row of a list: a mail, a conversation with its lines, or a group with its reports.
struct Entry {
    std::vector<const StoredMail*> mails;  // oldest first
    int folder = 0;

    const StoredMail& newest() const { return *mails.back(); }
    bool isConversation() const { return mailType::isLine(newest().type); }
    const MailGroupKind* group() const;  // null: it is none
    bool isSingle() const { return !isConversation() && !group(); }
    bool has(const Id& uid) const;
    int unread() const;
    bool isSaved() const;
    bool isSpared() const;  // saved, or holds a reward
};
using Entries = std::vector<Entry>;
Entries entriesOf(const Player& owner);  // newest first

const StoredMail* peek(const Id& ownerUid, const Id& mailUid);  // null: not his
const StoredMail* peekShared(Player& reader, const Id& mailUid);
void remove(const StoredMail& mail);
void markRead(const StoredMail& mail);
// Stores it without a word to its owner.
const StoredMail& put(const Player& owner, const Mail& mail, double now, bool isRead);
int numberOf(const Id& mailUid);  // rises with each mail

// --- as they travel
Dictionary* headerOf(const StoredMail& mail);
Dictionary* contentsOf(const StoredMail& mail);
Dictionary* reportOf(const StoredMail& mail);            // an element of its group's list
Dictionary* rowOf(const Entry& entry, bool withDetail);  // with its newest 20 lines or reports
Dictionary* countsOf(const Entries& entries);
Dictionary* withCounts(const Player& owner, Dictionary* message = Dictionary::create());
Array* linesOf(const Entry& conversation, int skip, int count);  // from the newest back; oldest first

// --- of lords
std::vector<std::string> listed(const std::string& text, const char* separator = ",");  // without empty ones
std::map<std::string, int> knownChannels(const std::string& summary);                   // "room3|12,1|40": the last "seqId" of each

// --- writing: null, or the text that says why not
const char* whyNotWrite(Player& sender, const Player* receiver, const std::string& text, double now);
const StoredMail& deliverLine(const Player& sender, const Player& receiver, const std::string& text, bool toModerator,
                              double now);  // the sender's copy
void deliverGift(Player& sender, const Player& receiver, int item, int count, const std::string& text, double now);

}  // namespace server::mailbox
