// Reading, deleting, saving and collecting.
#include "engine/base/convert.h"
#include "mailbox.h"
#include "records/city/buildingTypes.h"
#include "rooms.h"
#include "server/city/city.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server::mailbox {

static Dictionary* resultOf(Array* entries) {
    Dictionary* reply = Dictionary::create();
    reply->setObject(entries, "result");
    return reply;
}

// --- which entries a request means

static bool isConversationWith(const Entry& entry, const Id& partner, bool moderator) {
    return entry.isConversation() && entry.newest().fromUid == partner && mailType::isModLine(entry.newest().type) == moderator;
}

// The conversation of "fromUser", or all conversations or the group of "type" and "types".
static Entries threadsNamed(Call& call) {
    std::set<int> types;
    if (call.params.has("type")) types.insert(call.params.getInt("type"));
    for (const std::string& type : listed(call.params.getString("types"))) types.insert(toInt(type));
    const bool moderator = call.params.getInt("mod") == 1;
    const auto isMeant = [&](const Entry& entry) {
        if (call.params.has("fromUser")) return isConversationWith(entry, call.params.getString("fromUser"), moderator);
        if (!entry.isConversation()) return entry.group() && types.contains(entry.newest().type);
        return std::ranges::any_of(types, [&](int type) {
            return mailType::isLine(type) && mailType::isModLine(entry.newest().type) == (moderator || mailType::isModLine(type));
        });
    };
    Entries entries = entriesOf(call.player);
    std::erase_if(entries, std::not_fn(isMeant));
    return entries;
}

static std::set<int> foldersNamed(Call& call) {
    std::set<int> folders;
    for (const std::string& type : listed(call.params.getString("types")))
        if (const long long folder = toInt(type) + 1LL; folder >= 0 && folder < mailFolder::count) folders.insert(int(folder));
    return folders;
}

// Of "uids", where a line or report stands for all of its row, and of "types".
static Entries batchNamed(Call& call) {
    const std::vector<std::string> list = listed(call.params.getString("uids"));
    const std::set<Id> uids(list.begin(), list.end());
    const std::set<int> folders = foldersNamed(call);
    Entries entries = entriesOf(call.player);
    std::erase_if(entries, [&](const Entry& entry) {
        return !folders.contains(entry.folder) && std::ranges::none_of(entry.mails, [&](auto* mail) { return uids.contains(mail->uid); });
    });
    return entries;
}

// --- reading

static void addMailsToInit(Player& player, double, Dictionary& init) {
    const Entries entries = entriesOf(player);
    Array* mails = Array::create();
    int singles[mailFolder::count] = {};
    for (const Entry& entry : entries)
        if (!entry.isSingle() || singles[entry.folder]++ < kMailPage) mails->addObject(rowOf(entry, false));
    init.setObject(mails, "mails");
    init.setObject(countsOf(entries), "mailCount");
    init.set("translation", 1);
    init.set("mail_translation", 1);
}

static Dictionary* readContents(Call& call) {
    const Entries entries = entriesOf(call.player);
    Array* result = Array::create();
    const std::vector<Id> asked = listed(call.params.getString("uid"), "|");
    for (const Id& uid : asked) {
        const StoredMail* own = peek(call.player.uid, uid);
        const StoredMail* mail = own ? own : peekShared(call.player, uid);
        if (!mail) continue;
        Dictionary* contents = contentsOf(*mail);
        if (own && mailType::isLine(mail->type))
            contents = rowOf(*std::ranges::find_if(entries, [&](const Entry& entry) { return entry.has(uid); }), false);
        else if (const MailGroupKind* group = Entry{{mail}}.group()) contents->setObject(Array::create({reportOf(*mail)}), group->key);
        contents->set("u", uid);
        result->addObject(contents);
    }
    // A client that still lists what is gone has counted it too.
    return result->count() < asked.size() ? withCounts(call.player, resultOf(result)) : resultOf(result);
}

static std::pair<int, int> pageAsked(Call& call) {
    constexpr int kLongestPage = 100, kFurthest = 1'000'000;
    return {std::clamp(call.params.getInt("num"), 0, kFurthest), std::clamp(call.params.getInt("offset"), 0, kLongestPage)};
}

static Dictionary* readPage(Call& call) {
    const int list = call.params.getInt("type");
    const auto [skip, count] = pageAsked(call);
    Entries entries = entriesOf(call.player);
    Array* page = Array::create();
    const auto group = std::ranges::find_if(entries, [&](const Entry& entry) { return entry.group() && entry.group()->list == list; });
    if (group != entries.end()) {
        for (int i = int(group->mails.size()) - 1 - skip; i >= 0 && int(page->count()) < count; --i)
            page->addObject(reportOf(*group->mails[i]));
        return resultOf(page);
    }
    std::erase_if(entries, [&](const Entry& entry) { return mailListOfFolder[entry.folder] != list; });
    std::ranges::stable_partition(entries, std::not_fn(&Entry::isSingle));
    for (size_t i = skip; i < entries.size() && int(page->count()) < count; ++i) page->addObject(rowOf(entries[i], true));
    return resultOf(page);
}

static Dictionary* readOlderLines(Call& call) {
    constexpr int kModeratorList = 9;
    const auto [skip, count] = pageAsked(call);
    for (const Entry& entry : entriesOf(call.player))
        if (isConversationWith(entry, call.params.getString("fromUser"), call.params.getInt("type") == kModeratorList))
            return resultOf(linesOf(entry, skip, count));
    return resultOf(Array::create());
}

static Dictionary* markAllRead(Call& call, const Entries& entries) {
    for (const Entry& entry : entries)
        for (const StoredMail* mail : entry.mails) markRead(*mail);
    return withCounts(call.player);
}
static Dictionary* markBatchRead(Call& call) { return markAllRead(call, batchNamed(call)); }
static Dictionary* markThreadsRead(Call& call) { return markAllRead(call, threadsNamed(call)); }

static Dictionary* markOneRead(Call& call) {
    if (const StoredMail* mail = peek(call.player.uid, call.params.getString("uid"))) markRead(*mail);
    return withCounts(call.player);
}

// --- deleting

static const char* whySpared(const StoredMail& mail) { return mail.save ? "105575" : mail.holdsReward() ? "105512" : nullptr; }

// What is gone already counts as deleted.
static Dictionary* deleteSingles(Call& call) {
    for (const Id& uid : listed(call.params.getString("uids"))) {
        const StoredMail* mail = peek(call.player.uid, uid);
        if (!mail) rooms::hide(call.player, uid);
        else if (const char* why = whySpared(*mail)) return refusal(why);
        else remove(*mail);
    }
    return withCounts(call.player);
}

static void removeUnspared(const Entries& entries) {
    for (const Entry& entry : entries)
        if (!entry.isSpared())
            for (const StoredMail* mail : entry.mails) remove(*mail);
}

static Dictionary* deleteThreads(Call& call) {
    const Entries entries = threadsNamed(call);
    if (entries.size() == 1 && entries[0].isSpared()) return refusal(entries[0].isSaved() ? "105575" : "105512");
    removeUnspared(entries);
    return withCounts(call.player);
}

static Dictionary* deleteAll(Call& call) {
    removeUnspared(entriesOf(call.player));
    return withCounts(call.player);
}

static Dictionary* deleteBatch(Call& call) {
    removeUnspared(batchNamed(call));
    for (const Id& uid : listed(call.params.getString("uids"))) rooms::hide(call.player, uid);
    const Entries entries = entriesOf(call.player);
    Dictionary* left = Dictionary::create();
    for (int folder : foldersNamed(call)) {
        int unread = 0, all = 0;
        for (const Entry& entry : entries)
            if (entry.folder == folder) {
                unread += entry.unread();
                ++all;
            }
        left->set(std::to_string(folder - 1), std::to_string(unread));
        left->set("t" + std::to_string(folder - 1), std::to_string(all));
    }
    Dictionary* reply = withCounts(call.player);
    reply->setObject(left, "RetObj");
    return reply;
}

// --- saving

static Dictionary* setSaved(Call& call, const Entries& entries, bool saved) {
    if (entries.empty()) return refusal(kNoSuchMail);
    const int save = saved ? kSavedItself : kNotSaved;
    for (const Entry& entry : entries)
        for (const StoredMail* mail : entry.mails)
            if (mail->save != save) findMail(call.player.uid, mail->uid)->save = save;
    if (saved && std::ranges::count_if(entriesOf(call.player), &Entry::isSaved) > switchOf("mail", "k3")) return refusal("2210002");
    return withCounts(call.player);
}

template <bool saved> static Dictionary* saveOne(Call& call) {
    Entries entries = entriesOf(call.player);
    std::erase_if(entries, [uid = call.params.getString("uid")](const Entry& entry) { return !entry.has(uid); });
    return setSaved(call, entries, saved);
}
static Dictionary* saveBatch(Call& call) { return setSaved(call, batchNamed(call), call.params.getInt("flag") == 1); }
static Dictionary* saveThreads(Call& call) { return setSaved(call, threadsNamed(call), call.params.getInt("flag") == 1); }

// --- collecting

static int levelNeeded(const StoredMail& mail) { return mail.header ? mail.header->getInt("mbLevel") : 0; }

static void takeReward(const StoredMail& mail, Rewards& taken) {
    for (const Reward& reward : mailRewardsOf(mail.reward))
        if (reward.count > 0) taken.push_back(reward);
    StoredMail& changed = *findMail(mail.owner, mail.uid);
    changed.rewardStatus = changed.status = 1;
}

static Dictionary* collectOne(Call& call) {
    const StoredMail* mail = peek(call.player.uid, call.params.getString("uid"));
    if (!mail) return refusal(kNoSuchMail);
    if (!mail->holdsReward()) return refusal("2210003");
    if (highestLevel(call.player, kHeadquarters) < levelNeeded(*mail)) {
        Dictionary* refused = refusal("105784");
        refused->set("mbLevel", levelNeeded(*mail));
        return refused;
    }
    Rewards taken;
    takeReward(*mail, taken);
    return withCounts(call.player, totalsOf(*give(call.player, taken)));
}

static Dictionary* collectBatch(Call& call) {
    Rewards taken;
    std::vector<Id> paid;
    for (const Entry& entry : batchNamed(call))
        for (const StoredMail* mail : entry.mails) {
            if (!mail->holdsReward() || highestLevel(call.player, kHeadquarters) < levelNeeded(*mail)) continue;
            takeReward(*mail, taken);
            paid.push_back(mail->uid);
        }
    Dictionary* reply = totalsOf(*give(call.player, taken));
    reply->set("uids", fmt::format("{}", fmt::join(paid, ",")));
    return withCounts(call.player, reply);
}

static void sendWelcome(Player& player, double now) {
    if (player.isNeighbour()) return;
    const Rewards gifts = {{Reward::kFood, 0, 1000}, {Reward::kWood, 0, 1000}, Reward::item(itemIds::kSpeedUp5m, 2)};
    put(player, {.type = mailType::welcome, .title = "2210020", .contents = "2210021", .reward = mailRewardText(gifts)}, now, false);
}

constexpr HandlerRow mailboxHandlers[] = {
    {"chatMail.delete", deleteThreads},
    {"chatMail.read", markThreadsRead},
    {"chatMail.save", saveThreads},
    {"mail.cancel.save", saveOne<false>},
    {"mail.delete", deleteSingles},
    {"mail.delete.all", deleteAll},
    {"mail.delete.batch", deleteBatch},
    {"mail.read", readContents},
    {"mail.read.status", markOneRead},
    {"mail.read.status.betch", markBatchRead},
    {"mail.reward", collectOne},
    {"mail.reward.batch", collectBatch},
    {"mail.save", saveOne<true>},
    {"mail.save.batch", saveBatch},
    {"mread.batch", readPage},
    {"mread.chat", readOlderLines},
};

void addModuleRules(Rules& rules);
void addSampleRules(Rules& rules);
void addWritingRules(Rules& rules);

}  // namespace server::mailbox

namespace server {

void addMailRules(Rules& rules) {
    rules.add(mailbox::mailboxHandlers);
    rules.add(InitRow{mailbox::addMailsToInit});
    rules.add(StartRow{mailbox::sendWelcome});
    mailbox::addWritingRules(rules);
    mailbox::addModuleRules(rules);
    mailbox::addSampleRules(rules);
    rooms::addRules(rules);
}

}  // namespace server
