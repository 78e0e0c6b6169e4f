#include "friends.h"
#include "engine/base/utf8.h"
#include "records/core/textLimits.h"
#include "server/alliance/alliance.h"
#include "server/chat/moderation.h"
#include "server/lord/profiles.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr int kMostFriends = 100, kMostOpen = 50;
constexpr const char* kContacts = "_contacts";  // by uid: {"relation", "description"}
constexpr double kSampleAnswers = 60;

// --- the lists

Contact contactOf(const Player& lord, const Id& other) {
    const Dictionary* entry = lord.section(kContacts).getDictionary(other);
    return entry ? Contact(entry->getInt("relation")) : Contact::stranger;
}

static bool isFriendly(Contact contact) { return contact == Contact::friendly || contact == Contact::starred; }
bool areFriends(const Player& lord, const Id& other) { return isFriendly(contactOf(lord, other)); }

static void setContact(Player& lord, const Id& other, Contact contact) {
    Dictionary& contacts = lord.section(kContacts);
    if (contact == Contact::stranger) return contacts.removeObjectForKey(other);
    if (!contacts.has(other)) contacts.setObject(Dictionary::create(), other);
    contacts.getDictionary(other)->set("relation", int(contact));
}

void befriend(Player& a, Player& b) {
    setContact(a, b.uid, Contact::friendly);
    setContact(b, a.uid, Contact::friendly);
}
void askFriendship(Player& from, Player& to) {
    setContact(from, to.uid, Contact::askedByMe);
    setContact(to, from.uid, Contact::asksMe);
}

static int countOf(Player& lord, bool (*isOne)(Contact)) {
    const Dictionary& contacts = lord.section(kContacts);
    return int(std::ranges::count_if(contacts.allKeys(), [&](const Id& uid) { return isOne(contactOf(lord, uid)); }));
}
static bool isFull(Player& lord) { return countOf(lord, isFriendly) >= kMostFriends; }
static bool hasManyOpen(Player& lord, Contact sort) {
    const bool asks = sort == Contact::askedByMe;
    return countOf(
               lord, asks ? [](Contact contact) { return contact == Contact::askedByMe; } : [](Contact contact) {
                   return contact == Contact::asksMe;
               }) >= kMostOpen;
}

// What `lord` reads of another. Star and note are his alone.
static Dictionary* recordFor(Player& lord, const Player& other) {
    const Dictionary* entry = lord.section(kContacts).getDictionary(other.uid);
    const Alliance* alliance = allianceOf(other);
    return merged(publicRecord(other, lord),
                  wireOf({{"relation", int(contactOf(lord, other.uid))},
                          {"description", entry ? entry->getString("description") : ""},
                          {"online", int(isOnline(other.uid))},
                          {"offLineTime", inMilliseconds(lastSeen(other))},
                          {"allianceId", alliance ? alliance->uid : ""},
                          {"rank", allianceRankOf(other)}}));
}

static Array* contactsOf(Player& lord, const std::function<bool(const Player& other)>& wanted,
                         Dictionary* (*describe)(Player&, const Player&)) {
    Array* list = Array::create();
    for (const Id& uid : lord.section(kContacts).allKeys())
        if (const Player* other = lookAt(uid); other && wanted(*other)) list->addObject(describe(lord, *other));
    return list;
}

// --- requests

static Dictionary* tellContacts(Call& call) {
    return wireOf("contactList", contactsOf(call.player, [](const Player&) { return true; }, recordFor));
}

static Dictionary* tellApplications(Call& call) {
    Player& player = call.player;
    return wireOf("contactList",
                  contactsOf(player, [&](const Player& other) { return contactOf(player, other.uid) == Contact::asksMe; }, recordFor));
}

static Dictionary* entryForModule(Player&, const Player& other) {
    return wireOf({{"uid", other.uid}, {"lastUpdateTime", std::to_string((long long)lastSeen(other))}});
}

static Dictionary* tellFriendsHere(Call& call) {
    Player& player = call.player;
    const auto isHere = [&](const Player& other) { return areFriends(player, other.uid) && other.kingdom() == player.kingdom(); };
    return wireOf("contactList", contactsOf(player, isHere, entryForModule));
}

static Dictionary* tellInvitees(Call& call) {
    Array* list = Array::create();
    if (const Alliance* alliance = allianceOf(call.player))
        for (const Id& uid : alliance->uids())
            if (const Player* member = uid == call.player.uid ? nullptr : lookAt(uid))
                list->addObject(entryForModule(call.player, *member));
    return wireOf("invitee", list);
}

static void makeFriends(Player& player, Player& other) {
    befriend(player, other);
    tell(other, "push.contact.accepted", recordFor(other, player));
}

static void part(Player& lord, const Id& uid) {
    setContact(lord, uid, Contact::stranger);
    if (Player* other = findLord(uid)) {
        setContact(*other, lord.uid, Contact::stranger);
        tell(*other, "push.contact.delete", wireOf("friendUid", lord.uid));
    }
}

void endFriendRequest(Player& lord, const Id& other) {
    const Contact contact = contactOf(lord, other);
    if (contact != Contact::askedByMe && contact != Contact::asksMe) return;
    part(lord, other);
    tell(lord, "push.contact.delete", wireOf("friendUid", other));
}

static Dictionary* apply(Call& call) {
    Player& player = call.player;
    Player* other = findLord(call.params.getString("friendUid"));
    if (!other) return refusal("lord_unknown");
    if (other->uid == player.uid) return refusal("friend_self");
    const Contact contact = contactOf(player, other->uid);
    if (isFriendly(contact)) return refusal("friend_already");
    if (contact == Contact::askedByMe) return refusal("105389");
    if (hasBlocked(*other, player.uid)) return refusal("friend_blocked");
    if (isFull(player)) return refusal("friend_full");
    if (isFull(*other)) return refusal("friend_full_there");
    if (contact == Contact::asksMe) {
        makeFriends(player, *other);
        return recordFor(player, *other);
    }
    if (hasManyOpen(player, Contact::askedByMe)) return refusal("friend_asks_many");
    if (hasManyOpen(*other, Contact::asksMe)) return refusal("friend_full_there");
    askFriendship(player, *other);
    tell(*other, "push.contact.apply", recordFor(*other, player));
    if (other->isNeighbour()) at(turnTime() + kSampleAnswers, "friend.answer", wireOf({{"from", player.uid}, {"to", other->uid}}));
    return recordFor(player, *other);
}

static Dictionary* accept(Call& call) {
    Player* other = findLord(call.params.getString("friendUid"));
    if (!other || contactOf(call.player, other->uid) != Contact::asksMe) return refusal("friend_gone");
    if (isFull(call.player)) return refusal("friend_full");
    if (isFull(*other)) return refusal("friend_full_there");
    makeFriends(call.player, *other);
    return recordFor(call.player, *other);
}

// Also rejects a request, and takes one back.
static Dictionary* forget(Call& call) {
    const Id uid = call.params.getString("friendUid");
    if (contactOf(call.player, uid) != Contact::stranger) part(call.player, uid);
    return Dictionary::create();
}

template <Contact contact> static Dictionary* mark(Call& call) {
    const Id uid = call.params.getString("friendUid");
    if (!areFriends(call.player, uid)) return refusal("friend_gone");
    setContact(call.player, uid, contact);
    return wireOf({{"friendUid", uid}, {"relation", int(contact)}});
}

static Dictionary* describe(Call& call) {
    const Id uid = call.params.getString("friendUid");
    const std::string note = call.params.getString("description");
    if (!areFriends(call.player, uid)) return refusal("friend_gone");
    if (note.empty() || countUtf8(note) > textLimits::kFriendNote) return refusal("friend_note_long");
    call.player.section(kContacts).getDictionary(uid)->set("description", note);
    return wireOf({{"friendUid", uid}, {"description", note}});
}

// The sample lords have nothing against anybody.
static void answerForSample(const Dictionary& args, double) {
    Player *from = findLord(args.getString("from")), *to = findLord(args.getString("to"));
    if (!from || !to || contactOf(*to, from->uid) != Contact::asksMe || isFull(*from) || isFull(*to)) return;
    makeFriends(*to, *from);
}

// --- samples and the driver

static void giveFriends(Player& player, int level, double) {
    constexpr int kFromLevel = 6, kFriends = 6, kRequests = 2;
    if (level < kFromLevel) return;
    int known = 0;
    for (const Player* neighbour : lookAtAll()) {
        if (!neighbour->isNeighbour() || neighbour->uid == player.uid) continue;
        if (known >= kFriends + kRequests) break;
        Player& other = lord(neighbour->uid);
        if (known < kFriends) befriend(player, other);
        else askFriendship(other, player);
        if (known == 0) setContact(player, other.uid, Contact::starred);
        if (known == 1) player.section(kContacts).getDictionary(other.uid)->set("description", "Owes me two crates of beans");
        ++known;
    }
}

static const char* friendWord(Order& order) {
    Player* other = order.lordAt(1);
    if (!other || (order.word(0) != "apply" && order.word(0) != "delete")) return "apply or delete, and a lord's name or uid?";
    const Answer answer = handle(*other, "contact." + order.word(0), *wireOf("friendUid", order.player.uid), order.now);
    if (const std::string why = answer.reply->getString("errorCode"); !why.empty()) order.answer = why;
    return nullptr;
}

void addFriendRules(Rules& rules) {
    static constexpr HandlerRow handlers[] = {
        {"chat.room.invitee", tellInvitees},
        {"contact.accept", accept},
        {"contact.apply", apply},
        {"contact.audit", tellApplications},
        {"contact.delete", forget},
        {"contact.desc", describe},
        {"contact.favo", mark<Contact::starred>},
        {"contact.favo.cancel", mark<Contact::friendly>},
        {"contact.get", tellContacts},
        {"contact.get.server.current", tellFriendsHere},
    };
    rules.add(handlers);
    rules.add(EventRow{"friend.answer", answerForSample});
    rules.add(SampleRow{giveFriends});
    rules.add(WordRow{"friend", "apply|delete LORD: he asks the player for his friendship, or ends it", friendWord});
}

}  // namespace server
