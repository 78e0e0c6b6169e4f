#include "mailbox.h"
#include "engine/base/convert.h"
#include "server/alliance/alliance.h"
#include "server/rewards.h"
#include "server/stock.h"
#include <ranges>

namespace server::mailbox {

constexpr size_t kLinesKept = 200, kReportsKept = 100, kDeletionsKept = 200;

static std::string prefixOf(const Id& owner) { return owner + "m"; }
int numberOf(const Id& mailUid) { return toInt(mailUid.substr(mailUid.rfind('m') + 1)); }

std::vector<std::string> listed(const std::string& text, const char* separator) {
    std::vector<std::string> pieces;
    for (std::string_view piece : splitText(text, separator))
        if (!piece.empty()) pieces.emplace_back(piece);
    return pieces;
}

// --- entries

static const MailGroupKind* groupOf(const Mail& mail) {
    return mail.type != mailType::battle || mail.isWave ? mailGroupKindOf(mail.type) : nullptr;
}

// What the mails of one conversation or group have in common; "" for a mail that stands alone.
static std::string threadOf(const Mail& mail) {
    if (mailType::isLine(mail.type)) return (mailType::isModLine(mail.type) ? "mod " : "lord ") + mail.fromUid;
    return groupOf(mail) ? "group " + std::to_string(mail.type) : "";
}

const MailGroupKind* Entry::group() const { return groupOf(newest()); }
bool Entry::has(const Id& uid) const { return std::ranges::count(mails, uid, &StoredMail::uid) > 0; }
int Entry::unread() const { return int(std::ranges::count(mails, 0, &StoredMail::status)); }
bool Entry::isSaved() const { return std::ranges::any_of(mails, &StoredMail::save); }
bool Entry::isSpared() const { return isSaved() || std::ranges::any_of(mails, &StoredMail::holdsReward); }

Entries entriesOf(const Player& owner) {
    Entries entries;
    std::map<std::string, size_t> threads;
    for (const StoredMail* mail : mailsOf(owner.uid)) {
        const std::string thread = threadOf(*mail);
        const size_t index = thread.empty() ? entries.size() : threads.emplace(thread, entries.size()).first->second;
        if (index == entries.size()) entries.push_back({{}, mail->isWave ? mailFolder::system : mailFolderOf(mail->type, owner.gmFlag())});
        entries[index].mails.push_back(mail);
    }
    std::ranges::sort(entries, std::greater(), [](const Entry& entry) { return std::tie(entry.newest().time, entry.newest().uid); });
    return entries;
}

const StoredMail* peek(const Id& ownerUid, const Id& mailUid) {
    const StoredMail* mail = read(kMails, mailUid);
    return mail && mail->owner == ownerUid ? mail : nullptr;
}

static std::string circleOf(const Player& lord, SharedWith readers) {
    return readers == SharedWith::kingdom ? "kingdom " + std::to_string(lord.kingdom()) : "alliance " + allianceIdOf(lord);
}

const StoredMail* peekShared(Player& reader, const Id& mailUid) {
    const StoredMail* mail = read(kMails, mailUid);
    if (!mail) return nullptr;
    const auto isIn = [&](SharedWith readers) { return mail->sharedIn.contains(circleOf(reader, readers)); };
    return isIn(SharedWith::kingdom) || isIn(SharedWith::alliance) ? mail : nullptr;
}

// --- changes

void remove(const StoredMail& mail) {
    auto& deleted = edit(kLedgers, mail.owner).deleted;
    deleted.push_back({mail.uid, turnTime()});
    if (deleted.size() > kDeletionsKept) deleted.erase(deleted.begin());
    erase(kMails, mail.uid);
}

void markRead(const StoredMail& mail) {
    if (mail.status == 0) findMail(mail.owner, mail.uid)->status = 1;
}

// A full mailbox loses its oldest rows, a long conversation its oldest lines; never what has just come. What is saved or
// holds a reward stays, and takes nobody's room.
static void makeRoom(const Player& owner, const StoredMail& fresh) {
    const Entries entries = entriesOf(owner);
    const Entry& own = *std::ranges::find_if(entries, [&](const Entry& entry) { return entry.has(fresh.uid); });
    if (own.isSaved()) findMail(owner.uid, fresh.uid)->save = kCameLater;
    std::vector<const StoredMail*> mails;
    std::ranges::copy_if(
        own.mails, std::back_inserter(mails), [](const StoredMail* mail) { return mail->save != kSavedItself && !mail->holdsReward(); });
    for (const StoredMail* mail : keepLast(own.isConversation() ? kLinesKept : kReportsKept, mails)) remove(*mail);

    const bool ofPlayers = own.folder == mailFolder::players;
    std::vector<const Entry*> rows;
    for (const Entry& entry : entries | std::views::reverse)
        if (!entry.isSpared() && (entry.folder == mailFolder::players) == ofPlayers) rows.push_back(&entry);
    for (const Entry* entry : keepLast(switchOf("mail", ofPlayers ? "k2" : "k1"), rows))
        for (const StoredMail* mail : entry->mails) remove(*mail);
}

const StoredMail& put(const Player& owner, const Mail& mail, double now, bool isRead) {
    const Id uid = fmt::format("{}{:0>9}", prefixOf(owner.uid), newId(kMails));
    StoredMail& stored = edit(kMails, uid);
    static_cast<Mail&>(stored) = mail;
    // One mail may go to many.
    if (mail.header) stored.header = copyOf(*mail.header);
    if (mail.detail) stored.detail = copyOf(*mail.detail);
    stored.uid = uid;
    stored.owner = owner.uid;
    stored.time = stored.changed = now;
    stored.status = isRead;
    makeRoom(owner, stored);
    return stored;
}

// --- as they travel

static void addAll(Dictionary& to, const Dictionary* from) {
    if (!from) return;
    for (auto& [key, value] : *from) to.setObject(value, key.view());
}

// Clients make the texts of the others by rules of their own.
static bool hasTextKeys(int type) {
    using namespace mailType;
    constexpr int others[] = {battle,
                              gathering,
                              scouted,
                              scouting,
                              camp,
                              news,
                              palace,
                              expedition,
                              hunt,
                              gift,
                              missile,
                              resourceHelp,
                              purchase,
                              prison,
                              present,
                              kickOut};
    return !isLine(type) && std::ranges::find(others, type) == std::end(others);
}

static bool wantsAnswer(int type) { return mailType::isQuestion(type) || type == mailType::gift; }

Dictionary* headerOf(const StoredMail& mail) {
    Dictionary* header = Dictionary::create();
    header->set("type", mail.type);
    header->set("title", mail.title);
    header->set("contents", mail.contents);
    header->set("itemIdFlag", int(hasTextKeys(mail.type)));
    header->set("fromUid", mail.fromUid);
    header->set("fromUser", mail.fromUid);
    if (const Player* sender = lookAt(mail.fromUid)) {
        header->set("fromName", sender->name());
        header->set("pic", sender->section("user").getString("pic"));
        header->set("picVer", sender->section("user").getInt("picVer"));
        header->set("alliance", allianceTagOf(*sender));
        if (mailType::isModLine(mail.type)) header->set("modLanguage", sender->section("user").getString("modLanguage", "en"));
    }
    addAll(*header, mail.header);
    // Clients would pay that out at once.
    header->removeObjectForKey("reward");
    header->set("uid", mail.uid);
    header->setObject(number(inMilliseconds(mail.time)), "createTime");
    header->set("status", mail.status);
    header->set("save", int(mail.save != 0));
    header->set("rewardId", mail.reward);
    header->set("rewardStatus", mail.rewardStatus);
    if (wantsAnswer(mail.type)) header->set("deal", mail.deal);
    if (mailType::isLine(mail.type)) header->set("seqId", numberOf(mail.uid));
    return header;
}

Dictionary* reportOf(const StoredMail& mail) {
    Dictionary* report = Dictionary::create();
    addAll(*report, mail.detail);
    report->set("uid", mail.uid);
    report->set("type", mail.type);
    report->setObject(number(inMilliseconds(mail.time)), "createTime");
    return report;
}

Dictionary* contentsOf(const StoredMail& mail) {
    Dictionary* contents = reportOf(mail);
    if (!contents->has("contents")) contents->set("contents", mail.contents);
    if (wantsAnswer(mail.type)) contents->set("deal", mail.deal);
    return contents;
}

Array* linesOf(const Entry& conversation, int skip, int count) {
    const int end = std::max(0, int(conversation.mails.size()) - skip);
    Array* lines = Array::create();
    for (int i = std::max(0, end - count); i < end; ++i) lines->addObject(headerOf(*conversation.mails[i]));
    return lines;
}

Dictionary* rowOf(const Entry& entry, bool withDetail) {
    Dictionary* row = headerOf(entry.newest());
    if (entry.isSingle()) {
        if (withDetail) row->setObject(contentsOf(entry.newest()), "detail");
        return row;
    }
    row->set("totalNum", int(entry.mails.size()));
    row->set("unread", entry.unread());
    row->set("status", int(entry.unread() == 0));
    row->set("save", int(entry.isSaved()));
    if (entry.isConversation()) {
        row->setObject(linesOf(entry, 0, kMailPage), "chats");
        return row;
    }
    Array* reports = Array::create();
    for (auto mail = entry.mails.rbegin(); mail != entry.mails.rend() && reports->count() < kMailPage; ++mail)
        reports->addObject(reportOf(**mail));
    row->setObject(reports, entry.group()->key);
    return row;
}

Dictionary* countsOf(const Entries& entries) {
    constexpr const char* names[] = {"per", "sys", "save", "studio", "fight", "mod"};  // by folder
    int unread[mailFolder::count] = {}, all[mailFolder::count] = {}, announcements = 0;
    for (const Entry& entry : entries) {
        unread[entry.folder] += entry.unread();
        ++all[entry.folder];
        if (entry.newest().type == mailType::announcement) announcements += entry.unread();
    }
    Dictionary* counts = Dictionary::create();
    for (int folder = 0; folder < mailFolder::count; ++folder) {
        counts->set(names[folder] + std::string("R"), unread[folder]);
        counts->set(names[folder] + std::string("T"), all[folder]);
    }
    counts->set("upR", announcements);
    counts->set("total", int(entries.size()));
    return counts;
}

Dictionary* withCounts(const Player& owner, Dictionary* message) {
    message->setObject(countsOf(entriesOf(owner)), "mailCount");
    return message;
}

}  // namespace server::mailbox

namespace server {

static void tellOfMail(const Player& owner, const StoredMail& mail) {
    if (!isOnline(owner.uid)) return;
    Dictionary* push = mailbox::rowOf({{&mail}}, false);
    push->removeObjectForKey("chats");  // the push is the line
    if (mail.type == mailType::battle && !mail.isWave) push->setObject(mailbox::contentsOf(mail), "fightContents");
    Array* gone = Array::create();  // in its place
    if (const mailbox::Ledger* ledger = read(mailbox::kLedgers, owner.uid))
        for (const auto& [uid, time] : ledger->deleted)
            if (time == turnTime()) gone->addObject(String::create(uid));
    push->setObject(gone, "gone");
    tell(owner.uid, "push.mail", mailbox::withCounts(owner, push));
}

static void addTo(const StoredMail& last, const Mail& more) {
    StoredMail& grown = *findMail(last.owner, last.uid);
    grown.reward = mailRewardText(summed(mailRewardsOf(grown.reward + "|" + more.reward)));
    grown.status = grown.deal = 0;
    tellOfMail(*lookAt(last.owner), grown);
}

std::string sendMail(const std::string& toUid, const Mail& mail, double now) {
    const Player* owner = lookAt(toUid);
    if (!owner) return "";
    if (mailType::isQuestion(mail.type))
        for (const StoredMail* last : mailsOf(toUid))
            if (last->type == mail.type && last->fromUid == mail.fromUid && !last->save) mailbox::remove(*last);
    const StoredMail& stored = mailbox::put(*owner, mail, now, false);
    tellOfMail(*owner, stored);
    return stored.uid;
}

void sendMoreOf(const std::string& toUid, const Mail& mail, double now) {
    for (const StoredMail* last : mailsOf(toUid)) {
        if (std::tie(last->type, last->title, last->contents) != std::tie(mail.type, mail.title, mail.contents)) continue;
        if (mail.reward.empty() && !last->save) mailbox::remove(*last);
        if (!mail.reward.empty() && last->holdsReward()) return addTo(*last, mail);
    }
    sendMail(toUid, mail, now);
}

std::string mailText(const std::string& key, const std::vector<std::string>& arguments) {
    std::string text = key;
    for (const std::string& argument : arguments) text += "|" + replaceAll(argument, "|", "");
    return text;
}

StoredMail* findMail(const Id& ownerUid, const Id& mailUid) {
    if (!mailbox::peek(ownerUid, mailUid)) return nullptr;
    StoredMail& mail = edit(mailbox::kMails, mailUid);
    mail.changed = turnTime();
    return &mail;
}

std::vector<const StoredMail*> mailsOf(const Id& ownerUid) {
    std::vector<const StoredMail*> mails;
    for (const Id& uid : idsOf(mailbox::kMails, mailbox::prefixOf(ownerUid))) mails.push_back(read(mailbox::kMails, uid));
    return mails;
}

bool shareMail(const Player& owner, const Id& mailUid, SharedWith readers) {
    if (readers == SharedWith::alliance && allianceIdOf(owner).empty()) return false;
    StoredMail* mail = findMail(owner.uid, mailUid);
    if (mail) mail->sharedIn.insert(mailbox::circleOf(owner, readers));
    return mail != nullptr;
}

}  // namespace server
