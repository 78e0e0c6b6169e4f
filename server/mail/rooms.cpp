/*
 * Runs the chat rooms that lords found, join and leave, and answers the requests about them. A
 * room holds its members and latest lines; a seat, stored apart for each lord in each room, holds
 * where his reading starts, so the two have to change together. Requests about one room pass a
 * membership check before their rule runs. Changes that others hear of go through `seat` or
 * `unseat` where members come or go, and end in `post`, which numbers the line, stores it and
 * pushes it. Lists of lines leave out what came before the reader's seat begins and what is said
 * by those he has blocked.
 */
#include "rooms.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/utf8.h"
#include "mailbox.h"
#include "server/alliance/alliance.h"
#include "server/chat/moderation.h"
#include "server/lord/profiles.h"
#include "server/stateFile.h"

namespace server::rooms {

constexpr size_t kMostMembers = 50, kLinesKept = 200, kMostRooms = 20, kLongestName = 60, kLongestLine = 500;
constexpr const char *kNoSuchRoom = "2210013", *kTooManyRooms = "2210014", *kRoomIsFull = "105356", *kChooseSomebody = "105344";

// The numbers are stored with the lines and travel as "type", so their order has to stay as it is.
enum LineKind { founded, invited, removed, left, spoken, renamed };

// One event in a room, be it something said or a change of its members or name. All kinds share
// one numbering.
struct Line {
    LineKind kind = spoken;
    Id sender;
    std::string text;
    std::vector<Id> lords;  // whom it is about
    // Taken from the sender's request and handed back as it came, but for its length; left out of
    // messages when empty.
    std::string sendLocalTime;
    // Set by `post`: 1 for the founding line, then one more for each line of the room.
    int seqId = 0;
    double time = 0;
    void fields(auto& field) {
        field("kind", kind);
        field("sender", sender);
        field("text", text);
        field("lords", lords);
        field("sendLocalTime", sendLocalTime);
        field("seqId", seqId);
        field("time", time);
    }
};

// Each member needs a seat under "lord/room", since the reading functions follow the seat without
// a check.
struct Room {
    Id id, founder;
    std::string name;
    std::vector<Id> members;  // in the order of their coming
    std::vector<Line> lines;  // never empty
    // Members who have deleted the row. They keep their seats, and the room comes back to them
    // with the next line that they may see.
    std::set<Id> hiddenFor;

    bool has(const Id& uid) const { return std::ranges::count(members, uid) > 0; }
    void fields(auto& field) {
        field("id", id);
        field("founder", founder);
        field("name", name);
        field("members", members);
        field("lines", lines);
        field("hiddenFor", hiddenFor);
    }
};
// The key starts with the lord, so that his rooms are found by prefix without going through the
// members of other rooms.
struct Seat {
    int readsFrom = 0;  // the first line since he came, or since he deleted the others
    void fields(auto& field) { field("readsFrom", readsFrom); }
};
constexpr Kind<Room> kRooms{"room"};
constexpr Kind<Seat> kSeats{"room.seat"};  // "lord/room"

std::vector<Id> roomsOf(const Id& uid) {
    // The slash belongs to the prefix: without it lord "7" would also get the seats of lord "71".
    // The next step cuts it off again, so "7/room3" becomes "room3".
    std::vector<Id> ids = idsOf(kSeats, uid + "/");
    for (Id& id : ids) id.erase(0, uid.size() + 1);
    return ids;
}

std::vector<Id> membersOf(const Id& id) {
    const Room* room = read(kRooms, id);
    return room ? room->members : std::vector<Id>();
}

// --- as they travel

static Array* facesOf(const std::vector<Id>& uids) {
    Array* faces = Array::create();
    for (const Id& uid : uids) {
        // A uid without a lord behind it is skipped, so there may be fewer faces than uids.
        const Player* lord = lookAt(uid);
        if (!lord) continue;
        Dictionary* face = Dictionary::create();
        face->set("uid", uid);
        face->set("name", lord->name());
        face->set("pic", lord->section("user").getString("pic"));
        face->set("picVer", lord->section("user").getInt("picVer"));
        faces->addObject(face);
    }
    return faces;
}

static Dictionary* messageOf(const Room& room, const Line& line) {
    Dictionary *message = Dictionary::create(), *body = Dictionary::create();
    body->set("type", int(line.kind));
    // "msg" is a text for these two kinds and a list of faces for the others; the reader has to
    // look at "type" first.
    if (line.kind == spoken || line.kind == renamed) body->set("msg", line.text);
    else body->setObject(facesOf(line.lords), "msg");
    message->setObject(body, "body");
    message->set("roomId", room.id);
    message->set("name", room.name);
    message->set("founder", room.founder);
    message->set("senderUid", line.sender);
    message->set("seqId", std::to_string(line.seqId));
    message->set("time", std::to_string(saturated(line.time)));
    if (!line.sendLocalTime.empty()) message->set("sendLocalTime", line.sendLocalTime);
    if (const Player* sender = lookAt(line.sender)) {
        message->set("senderName", sender->name());
        message->set("senderPic", sender->section("user").getString("pic"));
        message->set("senderPicVer", sender->section("user").getString("picVer"));
        message->set("asn", allianceTagOf(*sender));
        message->set("allianceId", allianceIdOf(*sender));
    }
    return message;
}

static int firstLineFor(const Player& reader, const Room& room) {
    return std::max(room.lines.front().seqId, read(kSeats, reader.uid + "/" + room.id)->readsFrom);
}

// What somebody says whom the reader has blocked. Who comes and goes he is told all the same.
static bool isHidden(const Player& reader, const Line& line) { return line.kind == spoken && hasBlocked(reader, line.sender); }

// The lists that lords ask for carry each message as JSON text, while pushes and the module's
// channels carry it as an object.
static String* jsonOf(const Room& room, const Line& line) { return String::create(writeState(*messageOf(room, line))); }

static Dictionary* summaryOf(const Player& reader, const Room& room) {
    Dictionary* summary = Dictionary::create();
    summary->set("id", room.id);
    summary->set("roomName", room.name);
    summary->set("name", room.name);
    summary->set("founder", room.founder);
    summary->set("firstSeqId", firstLineFor(reader, room));
    summary->set("lastSeqId", room.lines.back().seqId);
    summary->setObject(facesOf(room.members), "members");
    return summary;
}

void addChannels(Player& lord, const std::map<std::string, int>& knownByChannel, Array& channels) {
    for (const Id& id : roomsOf(lord.uid)) {
        const Room& room = *read(kRooms, id);
        if (room.hiddenFor.contains(lord.uid)) continue;
        // `after` is the last line not to send, hence the minus one: whoever may read from 51 and
        // knows up to 20 gets what follows 50, and if he knows up to 120, what follows 120.
        const int after = std::max(valueIn(knownByChannel, id), firstLineFor(lord, room) - 1);
        Array* lines = Array::create();
        // From the newest back, so the first known number ends the walk. Hidden lines take no
        // place on the page.
        for (auto line = room.lines.rbegin(); line != room.lines.rend() && line->seqId > after && lines->count() < kMailPage; ++line)
            if (!isHidden(lord, *line)) lines->addObject(messageOf(room, *line));
        Dictionary* channel = summaryOf(lord, room);
        channel->set("type", 3);
        channel->setObject(lines, "msg");
        // Added even without new lines, as the summary also brings the present name and members.
        channels.addObject(channel);
    }
}

// --- changes

static int nextLineOf(const Room& room) { return room.lines.empty() ? 1 : room.lines.back().seqId + 1; }

// The room must come from `edit`, for it is changed here. The hearers are given apart from the
// members because those who have just been removed may have to hear the line too.
static void post(Room& room, Line line, const std::vector<Id>& hearers, double now) {
    line.seqId = nextLineOf(room);
    line.time = now;
    room.lines.push_back(line);
    // The number was taken before this cut and the newest line stays, so no number comes twice:
    // after 250 lines, 51 to 250 remain and the next is 251.
    keepLast(kLinesKept, room.lines);
    // Words of somebody blocked leave a deleted row deleted. Any other kind of line is hidden from
    // nobody and so empties the whole set, including those who are just leaving.
    std::erase_if(room.hiddenFor, [&](const Id& uid) { return !lookAt(uid) || !isHidden(*lookAt(uid), line); });
    tell(hearers, "push.chat.room.msg", messageOf(room, line));
}

// Those who go hear of it too, unless they have deleted its row.
static void unseat(Room& room, const Line& line, double now) {
    // Copied before the members go, or those who leave would not hear of it.
    std::vector<Id> hearers = room.members;
    std::erase_if(hearers, [&](const Id& uid) { return room.hiddenFor.contains(uid) && std::ranges::count(line.lords, uid); });
    for (const Id& uid : line.lords) {
        std::erase(room.members, uid);
        erase(kSeats, uid + "/" + room.id);
    }
    // The room passes to the one who has been there longest: if A founds it, B and C follow and A
    // leaves, it is B's.
    if (!room.members.empty() && !room.has(room.founder)) room.founder = room.members.front();
    post(room, line, hearers, now);
    // Last, since `post` still works on the room. After the last member has gone, callers must not
    // touch it again.
    if (room.members.empty()) erase(kRooms, room.id);
}

// One whose row he has deleted makes way for another.
static bool isSpare(const Id& uid, const Id& room) { return read(kRooms, room)->hiddenFor.contains(uid); }

// Has to agree with `seat`: a lord with 20 rooms can still be added if he has deleted the row of
// one, because `seat` then takes him out of that one.
static bool hasSeatLeft(const Id& uid) {
    const std::vector<Id> rooms = roomsOf(uid);
    return rooms.size() < kMostRooms || std::ranges::any_of(rooms, [&](const Id& id) { return isSpare(uid, id); });
}

// Expects that `hasSeatLeft` was asked and that he is not yet a member; neither is checked here.
static void seat(Room& room, const Id& uid, double now) {
    const std::vector<Id> others = roomsOf(uid);
    const auto spare = std::ranges::find_if(others, [&](const Id& id) { return isSpare(uid, id); });
    // A room with a deleted row is given up only when the limit is reached; below it he stays a
    // member there.
    if (others.size() >= kMostRooms && spare != others.end())
        unseat(edit(kRooms, *spare), {.kind = left, .sender = uid, .lords = {uid}}, now);
    room.members.push_back(uid);
    // Must come before the line that announces him. If the last line is 80 he reads from 81, which
    // is that line; in a new room he reads from 1.
    edit(kSeats, uid + "/" + room.id).readsFrom = nextLineOf(room);
}

// Checks nothing: the others must be without duplicates and without the founder. The room has no
// lines until the `post` below, which is why `nextLineOf` allows for none.
Id found(const Player& founder, const std::string& name, const std::vector<Id>& others, double now) {
    const Id id = "room" + newId(kRooms);
    Room& room = edit(kRooms, id);
    room.id = id;
    room.founder = founder.uid;
    room.name = name;
    seat(room, founder.uid, now);
    for (const Id& uid : others) seat(room, uid, now);
    post(room, {.kind = founded, .sender = founder.uid, .lords = room.members}, room.members, now);
    return id;
}

void say(const Id& id, const Player& sender, const std::string& text, double now, const std::string& sendLocalTime) {
    // `edit` makes what it does not find, as `found` relies on, so the id must be that of an
    // existing room.
    Room& room = edit(kRooms, id);
    // The cut bounds what a request can add to the store with each line.
    post(room, {.sender = sender.uid, .text = text, .sendLocalTime = sendLocalTime.substr(0, 20)}, room.members, now);
}

// Null both for an unknown room and for one he is not in, so the answer does not tell an outsider
// which it is.
static const Room* roomOf(Player& member, const Id& id) {
    const Room* room = read(kRooms, id);
    return room && room->has(member.uid) ? room : nullptr;
}

Array* linesBetween(Player& member, const Id& id, int firstSeqId, int lastSeqId) {
    Array* lines = Array::create();
    const Room* room = roomOf(member, id);
    if (!room) return lines;
    const int first = std::max(firstSeqId, firstLineFor(member, *room));
    // Newest first, both ends included. The upper end is tested inside the loop, because the walk
    // has to pass the newer lines before it reaches the wanted ones.
    for (auto line = room->lines.rbegin(); line != room->lines.rend() && line->seqId >= first; ++line)
        if (line->seqId <= lastSeqId && !isHidden(member, *line)) lines->addObject(messageOf(*room, *line));
    return lines;
}

void hide(Player& lord, const Id& id) {
    const Room* room = roomOf(lord, id);
    if (!room) return;
    // The old lines stay gone for him when the room comes back: if the last was 80, he then reads
    // from 81.
    edit(kSeats, lord.uid + "/" + id).readsFrom = nextLineOf(*room);
    edit(kRooms, id).hiddenFor.insert(lord.uid);
}

// --- requests

static std::vector<Id> idsIn(const Array* list) {
    std::vector<Id> ids;
    // A missing list counts as an empty one. Duplicates must go, or a lord named twice would be
    // seated twice.
    for (size_t i = 0; list && i < list->count(); ++i)
        if (!std::ranges::count(ids, list->getString(i))) ids.push_back(list->getString(i));
    return ids;
}

// Of those that the request names, who may be added.
static std::vector<Id> newcomers(Call& call, const Room* room) {
    std::vector<Id> uids = idsIn(call.params.getArray("members"));
    std::erase_if(uids, [&](const Id& uid) {
        const Player* lord = lookAt(uid);
        // These are dropped without a word; the callers refuse only when nobody is left. A null
        // `room` means one still to be made.
        return !lord || uid == call.player.uid || (room && room->has(uid)) || hasBlocked(*lord, call.player.uid) || !hasSeatLeft(uid);
    });
    return uids;
}

static const char* whyNotSay(Call& call, const std::string& text, size_t longest) {
    if (isMuted(call.player, call.now)) return kMuted;
    if (trimmed(text).empty()) return "105311";
    if (roomOfLine(text) > longest) return "2210007";
    // Asked last, so a line refused for another reason does not get this far.
    return speaksTooFast(call) ? kTooFast : nullptr;
}

// A name is held to the rules for lines because it is shown to the members like one.
static const char* whyNotCall(Call& call, const std::string& name, size_t longest) {
    return isOfTheGame(name) ? "name_taken" : whyNotSay(call, name, longest);
}

static Dictionary* makeRoom(Call& call) {
    const std::string name = call.params.getString("name"), first = call.params.getString("msg");
    const std::vector<Id> others = newcomers(call, nullptr);
    // A room is named after its members unless the founder knows better, so its first name may be long.
    if (const char* why = whyNotCall(call, name, kLongestLine)) return refusal(why);
    if (const char* why = first.empty() ? nullptr : whyNotSay(call, first, kLongestLine)) return refusal(why);
    if (others.empty()) return refusal(kChooseSomebody);
    // One more for the founder: 49 others fill the room, 50 are too many.
    if (others.size() + 1 > kMostMembers) return refusal(kRoomIsFull);
    // `newcomers` has tested the others' seats but leaves out the caller, so his own is tested
    // here, still before anything is stored.
    if (!hasSeatLeft(call.player.uid)) return refusal(kTooManyRooms);
    const Id id = found(call.player, name, others, call.now);
    if (!first.empty()) say(id, call.player, first, call.now);
    return summaryOf(call.player, *read(kRooms, id));
}

// Turns a rule into a plain handler for the table. The rule can count on the caller being a
// member.
template <Dictionary* (*rule)(Call&, const Room&)> static Dictionary* ofMember(Call& call) {
    const Room* room = roomOf(call.player, call.params.getString("id"));
    return room ? rule(call, *room) : refusal(kNoSuchRoom);
}

static Dictionary* sendLine(Call& call, const Room& room) {
    const std::string text = call.params.getString("msg");
    if (const char* why = whyNotSay(call, text, kLongestLine)) return refusal(why);
    say(room.id, call.player, text, call.now, call.params.getString("sendLocalTime"));
    return Dictionary::create();
}

static Dictionary* invite(Call& call, const Room& before) {
    const std::vector<Id> uids = newcomers(call, &before);
    if (uids.empty()) return refusal(kChooseSomebody);
    // All or none: 45 members and 6 newcomers make 51, and nobody is added. Any member may invite,
    // not just the founder.
    if (before.members.size() + uids.size() > kMostMembers) return refusal(kRoomIsFull);
    Room& room = edit(kRooms, before.id);
    for (const Id& uid : uids) seat(room, uid, call.now);
    post(room, {.kind = invited, .sender = call.player.uid, .lords = uids}, room.members, call.now);
    return Dictionary::create();
}

static Dictionary* kick(Call& call, const Room& room) {
    if (room.founder != call.player.uid) return refusal("2210009");
    std::vector<Id> uids = idsIn(call.params.getArray("members"));
    // The founder cannot remove himself this way, so the room keeps him and never ends up empty
    // here.
    std::erase_if(uids, [&](const Id& uid) { return !room.has(uid) || uid == room.founder; });
    if (uids.empty()) return refusal(kChooseSomebody);
    // His mailbox loses the group at his next login, and who is away has not read the line.
    const Mail letter{.title = "room_removed", .contents = mailText("room_removed_you", {call.player.name(), room.name})};
    // Before `unseat`, whose line empties `hiddenFor`: afterwards those who had deleted the row
    // could no longer be told from the others.
    for (const Id& uid : uids)
        if (!room.hiddenFor.contains(uid) && !hasBlocked(*lookAt(uid), call.player.uid)) sendMoreOf(uid, letter, call.now);
    unseat(edit(kRooms, room.id), {.kind = removed, .sender = call.player.uid, .lords = uids}, call.now);
    return Dictionary::create();
}

static Dictionary* quit(Call& call, const Room& room) {
    unseat(edit(kRooms, room.id), {.kind = left, .sender = call.player.uid, .lords = {call.player.uid}}, call.now);
    return Dictionary::create();
}

static Dictionary* quitMany(Call& call) {
    // Rooms he is not in are passed over, and the reply is the same.
    for (const Id& id : idsIn(call.params.getArray("roomids")))
        if (const Room* room = roomOf(call.player, id)) quit(call, *room);
    return Dictionary::create();
}

static Dictionary* renameRoom(Call& call, const Room& before) {
    const std::string name = call.params.getString("name");
    if (const char* why = whyNotCall(call, name, kLongestName)) return refusal(why);
    Room& room = edit(kRooms, before.id);
    // Before `post`, as the message takes its "name" from the room and would otherwise carry the
    // old one.
    room.name = name;
    post(room, {.kind = renamed, .sender = call.player.uid, .text = name}, room.members, call.now);
    return Dictionary::create();
}

static Dictionary* listMembers(Call& call, const Room& room) { return summaryOf(call.player, room); }

// "count" lines from "seqId" on, oldest first. Older ones stand in for those that are hidden or gone: fewer would mean that there are no
// more.
static Dictionary* listLines(Call& call, const Room& room) {
    const int count = call.params.getInt("count");
    // Wide enough that a "seqId" near the largest int does not overflow when the count is added.
    const long long wanted = call.params.getInt("seqId"), end = wanted + count;
    const int oldest = firstLineFor(call.player, room);
    std::vector<const Line*> found;
    for (auto line = room.lines.rbegin();
         line != room.lines.rend() && line->seqId >= oldest && (line->seqId >= wanted || int(found.size()) < count);
         ++line)
        if (line->seqId < end && !isHidden(call.player, *line)) found.push_back(&*line);
    Array* lines = Array::create();
    for (auto line = found.rbegin(); line != found.rend(); ++line) lines->addObject(jsonOf(room, **line));
    Dictionary* reply = Dictionary::create();
    reply->setObject(lines, "msg");
    reply->set("firstSeqId", oldest);
    return reply;
}

static Dictionary* listRooms(Call& call) {
    Array* list = Array::create();
    for (const Id& id : roomsOf(call.player.uid)) {
        const Room& room = *read(kRooms, id);
        if (room.hiddenFor.contains(call.player.uid)) continue;
        // The row shows the newest line that he may see; if there is none among those kept, the
        // last one stands in, so that "msg" is there in either case.
        const auto newest = std::find_if(room.lines.rbegin(), room.lines.rend(), [&](auto& line) { return !isHidden(call.player, line); });
        Dictionary* summary = summaryOf(call.player, room);
        summary->setObject(jsonOf(room, newest == room.lines.rend() ? room.lines.back() : *newest), "msg");
        list->addObject(summary);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(list, "rooms");
    return reply;
}

constexpr HandlerRow roomHandlers[] = {
    {"chat.room.member.invite", ofMember<invite>},
    {"chat.room.member.kick", ofMember<kick>},
    {"chat.room.member.quit", ofMember<quit>},
    {"chat.room.member.quitmult", quitMany},
    {"chat.room.members", ofMember<listMembers>},
    {"chat.room.mk", makeRoom},
    {"chat.room.msg", ofMember<listLines>},
    {"chat.room.name", ofMember<renameRoom>},
    {"chat.room.send", ofMember<sendLine>},
    {"chat.room.user.rooms", listRooms},
};

// A damaged store may have lost either side.
static void mendSeats(double) {
    // First the seats whose room is gone, since `listRooms` and `addChannels` read the room of
    // each seat without a check.
    for (const Id& key : idsOf(kSeats))
        if (!read(kRooms, key.substr(key.find('/') + 1))) erase(kSeats, key);
    // Then the members without a seat. A new one reads from 0, which `firstLineFor` raises to the
    // oldest line kept.
    for (const Id& id : idsOf(kRooms))
        for (const Id& uid : read(kRooms, id)->members)
            if (!read(kSeats, uid + "/" + id)) edit(kSeats, uid + "/" + id);
}

void addRules(Rules& rules) {
    rules.add(roomHandlers);
    rules.add(MendRow{"rooms", mendSeats});
}

}  // namespace server::rooms
