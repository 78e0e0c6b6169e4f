// The same mailboxes for the Java module, which keeps a copy of its own and asks for what is new or has changed.
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "mailbox.h"
#include "rooms.h"
#include "server/chat/channels.h"

namespace server::mailbox {

constexpr int kDialogChannel = 2, kSystemChannel = 4, kMostAtOnce = 200;

static Dictionary* channelOf(int type, Array* messages) {
    Dictionary* channel = Dictionary::create();
    channel->set("type", type);
    channel->setObject(messages, "msg");
    return channel;
}

// The oldest `count` behind a known one; each report is a group of its own.
static Array* systemMailsAfter(Player& owner, int known, int count, bool* more = nullptr) {
    Array* mails = Array::create();
    for (const StoredMail* mail : mailsOf(owner.uid)) {
        if (mailType::isLine(mail->type) || numberOf(mail->uid) <= known) continue;
        if (int(mails->count()) < count) mails->addObject(rowOf({{mail}}, true));
        else if (more) *more = true;
    }
    return mails;
}

// Since a time in milliseconds; "": nothing.
static std::string updatesSince(Player& owner, const std::string& time) {
    const double since = toDouble(time) / 1000;
    Value updates = Value::list();
    const auto add = [&](const Id& uid, const StoredMail* mail) {
        Value update = Value::map();
        update.set("uid", uid);
        update.set("status", mail ? mail->status : 1);
        update.set("save", int(mail && mail->save));
        update.set("rewardStatus", mail ? mail->rewardStatus : 1);
        update.set("deleted", int(!mail));
        updates.add(update);
    };
    for (const StoredMail* mail : mailsOf(owner.uid))
        if (mail->changed >= since && (mail->changed > mail->time || mail->status || mail->save)) add(mail->uid, mail);
    if (const Ledger* ledger = read(kLedgers, owner.uid))
        for (const auto& [uid, when] : ledger->deleted)
            if (when >= since) add(uid, nullptr);
    return updates.size() ? updates.toJson() : "";
}

std::map<std::string, int> knownChannels(const std::string& summary) {
    std::map<std::string, int> known;
    for (const std::string& pair : listed(summary))
        if (const auto parts = splitText(pair, "|"); parts.size() >= 2) known[std::string(parts[0])] = toInt(parts[1]);
    return known;
}

// The module's channels are a room's id, a lord's uid (with "@mod" for a moderator's lines), and "system" for all other mails.
static Dictionary* newMails(Call& call) {
    std::map<std::string, int> known = knownChannels(call.params.getString("params"));
    Array* channels = Array::create();
    for (Entry& entry : entriesOf(call.player)) {
        if (!entry.isConversation()) continue;
        const int last = known[entry.newest().fromUid + (mailType::isModLine(entry.newest().type) ? "@mod" : "")];
        std::erase_if(entry.mails, [&](const StoredMail* line) { return numberOf(line->uid) <= last; });
        if (!entry.mails.empty()) channels->addObject(channelOf(kDialogChannel, Array::create({rowOf(entry, false)})));
    }
    addChatChannels(call.player, known, *channels);
    rooms::addChannels(call.player, known, *channels);
    channels->addObject(channelOf(kSystemChannel, systemMailsAfter(call.player, known["system"], kMostAtOnce)));

    Dictionary* reply = Dictionary::create();
    reply->setObject(channels, "rooms");
    if (call.params.has("updatemailtime")) reply->set("updatemail", updatesSince(call.player, call.params.getString("updatemailtime")));
    return reply;
}

// "clientseq" is the uid of the last one that the module has.
static Dictionary* moreSystemMails(Call& call) {
    bool more = false;
    const int count = std::clamp(call.params.getInt("count"), 0, kMostAtOnce);
    Array* mails = systemMailsAfter(call.player, numberOf(call.params.getString("clientseq")), count, &more);
    Dictionary* reply = channelOf(kSystemChannel, mails);
    reply->set("more", more);
    if (mails->count()) reply->set("lastUid", mails->getDictionary(mails->count() - 1)->getString("uid"));
    return reply;
}

static Dictionary* mailUpdates(Call& call) {
    Dictionary* reply = Dictionary::create();
    reply->set("data", updatesSince(call.player, call.params.getString("time")));
    return reply;
}

constexpr HandlerRow moduleHandlers[] = {
    {"chat.get.new.mails", newMails},
    {"chat.get.system.mails.v2", moreSystemMails},
    {"chat.get.update.mails", mailUpdates},
};

void addModuleRules(Rules& rules) { rules.add(moduleHandlers); }

}  // namespace server::mailbox
