// What lords send each other: lines, mails to the alliance, gifts.
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "mailbox.h"
#include "server/alliance/alliance.h"
#include "server/allianceservices/allianceservices.h"
#include "server/chat/moderation.h"
#include "server/stock.h"
#include "translation.h"

namespace server::mailbox {

constexpr const char *kNobody = "2210004", *kNotAllowed = "2210009";

static const char* whyNotSay(Player& sender, const std::string& text, double now) {
    constexpr size_t kMailsAMinute = 20;
    if (trimmed(text).empty()) return "105540";
    if (countUtf8(text) > kLongestMail) return "2210007";
    if (isMuted(sender, now)) return kMuted;
    return isTooMany(edit(kLedgers, sender.uid).written, now, kMailsAMinute, 60) ? kTooFast : nullptr;
}

const char* whyNotWrite(Player& sender, const Player* receiver, const std::string& text, double now) {
    if (!receiver) return kNobody;
    if (receiver->uid == sender.uid) return "2210006";
    if (hasBlocked(*receiver, sender.uid)) return "2210008";
    return whyNotSay(sender, text, now);
}

// On both sides a line's "fromUid" is the other lord.
static Mail lineOf(int type, const Id& other, const std::string& text) {
    Mail line{.type = type, .fromUid = other, .contents = text, .header = Dictionary::create()};
    line.header->set("originalLang", languageOf(text));
    return line;
}

const StoredMail& deliverLine(const Player& sender, const Player& receiver, const std::string& text, bool toModerator, double now) {
    sendMail(receiver.uid, lineOf(toModerator ? mailType::modLine : mailType::line, sender.uid, text), now);
    return put(sender, lineOf(toModerator ? mailType::ownModLine : mailType::ownLine, receiver.uid, text), now, true);
}

void deliverGift(Player& sender, const Player& receiver, int item, int count, const std::string& text, double now) {
    sendMail(receiver.uid,
             {.type = mailType::gift, .fromUid = sender.uid, .contents = text, .reward = mailRewardText({Reward::item(item, count)})},
             now);
}

static Dictionary* receiptOf(Call& call, const StoredMail& copy) {
    const Dictionary* header = headerOf(copy);
    Dictionary* reply = Dictionary::create();
    for (const char* key : {"uid", "pic", "picVer", "alliance", "modLanguage", "seqId"}) reply->setObject(header->objectForKey(key), key);
    reply->set("toUid", copy.fromUid);
    reply->set("toName", header->getString("fromName"));
    if (call.params.has("sendLocalTime")) reply->set("sendLocalTime", call.params.getString("sendLocalTime"));
    return withCounts(call.player, reply);
}

static void sendToMembers(Player& sender, const Mail& mail, double now) {
    for (const Id& member : allianceOf(sender)->uids())
        if (member != sender.uid && !hasBlocked(*lookAt(member), sender.uid)) sendMail(member, mail, now);
}

static Dictionary* sendLeaderNotice(Call& call) {
    const int day = dayOf(call.now);
    if (allianceRankOf(call.player) != kLeaderRank) return refusal(kNotAllowed);
    int& lastDay = edit(kLedgers, call.player.uid).noticeDay;
    if (lastDay == day) return refusal("2210010");
    lastDay = day;
    sendToMembers(
        call.player, {.type = mailType::leaderNotice, .fromUid = call.player.uid, .title = "77000015", .contents = "77000016"}, call.now);
    remindMembers(*allianceOf(call.player), call.now);
    return Dictionary::create();
}

static Dictionary* writeToAlliance(Call& call, const std::string& text) {
    if (call.params.getString("allianceId") != allianceIdOf(call.player) || !hasRight(call.player, ALL_MAIL)) return refusal(kNotAllowed);
    if (const char* why = whyNotSay(call.player, text, call.now)) return refusal(why);
    sendToMembers(call.player, lineOf(mailType::allianceLine, call.player.uid, text), call.now);
    return receiptOf(call, put(call.player, lineOf(mailType::ownLine, call.player.uid, text), call.now, true));
}

static const Player* receiverOf(Call& call) {
    const Id uid = call.params.getString("targetUid");
    return lookAt(uid.empty() ? uidOfName(trimmed(call.params.getString("name"))) : uid);
}

static Dictionary* writeMail(Call& call) {
    const std::string text = call.params.getString("contents");
    if (call.params.getInt("type") == mailType::leaderNotice) return sendLeaderNotice(call);
    if (!call.params.getString("allianceId").empty()) return writeToAlliance(call, text);

    const Player* receiver = receiverOf(call);
    if (const Id thanked = call.params.getString("thanksUid"); !thanked.empty()) {
        StoredMail* gift = findMail(call.player.uid, thanked);
        if (!gift || gift->type != mailType::gift) return refusal(kNoSuchMail);
        if (std::exchange(gift->deal, 1)) return refusal("2210011");
        receiver = lookAt(gift->fromUid);
    }
    if (const char* why = whyNotWrite(call.player, receiver, text, call.now)) return refusal(why);
    const bool toModerator = mailType::isModLine(call.params.getInt("type"));
    if (toModerator && !isModerator(call.player) && !isModerator(*receiver)) return refusal(kNotAllowed);
    return receiptOf(call, deliverLine(call.player, *receiver, text, toModerator, call.now));
}

static Dictionary* sendGift(Call& call) {
    const int item = call.params.getInt("gift_item"), count = call.params.getInt("gift_count", 1);
    const std::string text = call.params.getString("contents");
    const Player* receiver = receiverOf(call);
    if (const char* why = whyNotWrite(call.player, receiver, text, call.now)) return refusal(why);
    const bool isBound = configRecord(std::to_string(item))->getInt("is_gift") == 1;
    if (call.params.getInt("consum_item") != itemIds::kGiftBox || item == itemIds::kGiftBox || isBound || count < 1)
        return refusal("2210012");
    if (const char* why = chargeItem(call.player, itemIds::kGiftBox, 1)) return refusal(why);
    if (const char* why = chargeItem(call.player, item, count)) return refusal(why);
    deliverGift(call.player, *receiver, item, count, text, call.now);
    Dictionary* reply = receiptOf(call, put(call.player, lineOf(mailType::ownLine, receiver->uid, text), call.now, false));
    reply->set("remainCount", itemCount(call.player, item));
    return reply;
}

static Dictionary* translateLines(Call& call) {
    const std::string wanted = translationLanguage(call.params.getString("lang", "en")).substr(0, 8);
    Array* result = Array::create();
    for (const Id& uid : listed(call.params.getString("uids"))) {
        const StoredMail* line = peek(call.player.uid, uid);
        if (!line || !mailType::isLine(line->type) || languageOf(line->contents) == wanted) continue;
        Dictionary* entry = Dictionary::create();
        entry->set("uid", uid);
        entry->set("translationMsg", translated(line->contents, wanted));
        entry->set("originalLang", languageOf(line->contents));
        result->addObject(entry);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(result, "result");
    return reply;
}

constexpr HandlerRow writingHandlers[] = {{"mail.gift.send", sendGift}, {"mail.send", writeMail}, {"mail.translate", translateLines}};

void addWritingRules(Rules& rules) { rules.add(writingHandlers); }

}  // namespace server::mailbox
