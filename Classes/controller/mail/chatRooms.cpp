// Group conversations. Founding, inviting, removing, renaming and leaving are asked for by the Java module; talking works without it.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/JsonConverters.h"
#include "Ext/shorthands.h"
#include "MailController.h"
#include "commands/Request.h"
#include "commands/social/InviteCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "records/chat/ChatMailInfo.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/data.h"
#include "records/mail/notices.h"

namespace {
using Bridge = ChatServiceNative;
// The numbers are those of a message body's "type", and their order counts: `<= kRoomInvited`
// picks the events that bring members in, `<= kRoomLeft` those that touch the member list at all.
// A new event belongs at the end.
enum RoomEvent { kRoomFounded, kRoomInvited, kRoomRemoved, kRoomLeft, kRoomSpoken, kRoomRenamed };

// Builds the request without sending it. An empty room id is left out of the parameters, as for
// founding a room or a search, which have none to name.
CommandBase* roomRequest(const char* name, const std::string& roomId = "") {
    CommandBase* request = Request::make(name);
    if (!roomId.empty()) request->putParam("id", roomId);
    request->withHint();
    return request;
}

Array* arrayOf(const auto& texts) {
    Array* array = Array::create();
    for (const std::string& text : texts) array->addObject(String::create(text));
    return array;
}

// Entries without a uid are skipped, so members 7, (none) and 9 give "7_9". Callers take an empty
// result to mean that there is no member list to pass on.
std::string memberUidsOf(const Array* members) {  // as the module takes them
    std::string uids;
    eachDictionary(members, [&](const Dictionary& member) {
        if (!member.getString("uid").empty()) uids += (uids.empty() ? "" : "_") + member.getString("uid");
    });
    return uids;
}

// A reading of one server message, made on the stack. It keeps references into `sent`, which has
// to outlive it, and its fields are initialised in the order written: `body` comes before `event`,
// which reads it.
struct RoomMessage {
    const Dictionary& sent;
    const Dictionary& body = *CCCommonUtils::castDict(sent.objectForKey("body"));
    const int event = body.getInt("type", -1);
    const std::string roomId = sent.getString("roomId"), senderUid = sent.getString("senderUid"), own = player().uid;

    bool listsPlayer() const {
        bool listed = false;
        eachDictionary(body.getArray("msg"), [&](const Dictionary& member) { listed |= member.getString("uid") == own; });
        return listed;
    }
    // A removal names those removed in its body, while someone who leaves is the sender; hence the
    // two different tests.
    bool takesPlayerOut() const { return event == kRoomRemoved ? listsPlayer() : event == kRoomLeft && senderUid == own; }
    std::string names() const;
    std::string text() const;
    MailDialogInfo* line() const;
    void tellMembers() const;
};

// Names the members that an event concerns, without the sender, who is already the actor of the
// sentence. The player appears as "room_you", and entries without a name are passed over.
std::string RoomMessage::names() const {
    std::string names;
    eachDictionary(body.getArray("msg"), [&](const Dictionary& member) {
        if (!member.has("name") || member.getString("name") == sent.getString("senderName")) return;
        names += (names.empty() ? "" : lang("2210045")) + (member.getString("uid") == own ? lang("room_you") : member.getString("name"));
    });
    return names;
}

std::string RoomMessage::text() const {
    const std::string actor = senderUid == own ? lang("105347") : sent.getString("senderName");
    switch (event) {
        case kRoomFounded:
        case kRoomInvited: return lang("105337", actor, names());
        // Someone removed by another reads a sentence with the actor alone. Everyone else, and a
        // player who did the removing, reads the one that lists names.
        case kRoomRemoved: return listsPlayer() && senderUid != own ? lang("105340", actor) : lang("105338", actor, names());
        case kRoomLeft: return lang("105345", actor);
        case kRoomSpoken: return body.getString("msg");
        case kRoomRenamed: return lang("105346", actor, body.getString("msg"));
        default: return "";
    }
}

MailDialogInfo* RoomMessage::line() const {
    // Some keys are those of any line.
    MailDialogInfo* line = MailDialogInfo::create(sent);
    line->type = mailType::room;
    // For a room line both ids are the sender's, whatever `create` took from the message; the room
    // itself is known only by the record that the line is added to.
    line->uid = line->fromUid = senderUid;
    line->fromName = sent.getString("senderName");
    line->pic = sent.getString("senderPic");
    line->picVer = sent.getInt("senderPicVer");
    // A missing or zero time becomes the present one.
    line->createTime = sent.getInt("time") > 0 ? sent.getInt("time") : data().getTimeStamp();
    line->contents = text();
    // Whatever nobody said, such as joining or renaming, is marked as a tip.
    line->tipFlag = event != kRoomSpoken;
    return line;
}

// A founding hands over the whole list and an invitation, removal or departure only the
// difference. If the player is among the invited, the message names just the newcomers, so the
// full list is fetched from the server instead. Words spoken and renamings change no members.
void RoomMessage::tellMembers() const {
    const std::string uids = event == kRoomLeft ? senderUid : memberUidsOf(body.getArray("msg"));
    if (uids.empty()) return;
    if (event == kRoomFounded) Bridge::setChannelMemberArray(Bridge::kRoom, roomId, uids, sent.getString("name"));
    else if (event == kRoomInvited && listsPlayer()) mails().getChatRoomMember(roomId);
    else if (event <= kRoomLeft) Bridge::updateChannelMemberArray(Bridge::kRoom, roomId, uids, event == kRoomInvited);
}

// Lists carry their messages as JSON.
Dictionary* roomMessageOf(Ref* sent) {
    auto* json = dynamic_cast<String*>(sent);
    // What is not a string is taken for a dictionary already.
    return json ? CCJSONConverter::sharedConverter()->dictionaryFrom(json->str()) : CCCommonUtils::castDict(sent);
}
}

// --- requests

void MailController::setChatRoomInfo(Text name, Text memberNames, Text memberUids) { m_pendingRoom = {name, memberNames, memberUids}; }

// Uses what setChatRoomInfo left, and does nothing unless both names and uids are there. Uids
// "5|8|9" make three members; with no name given, the member names serve as the room's name.
void MailController::createChatRoom(Text firstLine) {
    const auto& [name, names, uids] = m_pendingRoom;
    if (!names.empty() && !uids.empty()) createChatRoom(CCCommonUtils::splitString(uids, "|"), name.empty() ? names : name, firstLine);
}

void MailController::createChatRoom(const Uids& members, Text name, Text firstLine) {
    CommandBase* request = roomRequest("chat.room.mk");
    if (!firstLine.empty()) request->putParam("msg", firstLine);
    // The reply comes after this call has returned, so the name is captured as a copy. The record
    // is opened through roomOf, which finds the room or makes it, whichever of reply and first
    // message arrives sooner.
    request->onReply([name](const Dictionary& reply) {
        MailController& self = mails();
        // Its first message may still be on its way.
        MailInfo& room = self.roomOf(reply.getString("id"));
        room.senderName = name;
        // With the old list, a chat screen that is showing is closed before
        // handleMailMessageForOpen shows it anew for this room.
        if (!self.m_isNewMailList && Bridge::isChatShowing) Bridge::exitChatActivityFrom2dx(false);
        self.handleMailMessageForOpen(room);
        if (self.m_isNewMailList) Bridge::onCreateChatroomSuccess();
        postNotification(notice::mailSent);
    });
    request->with("name", name)->with("members", arrayOf(members))->sendAndRelease();
}

// Like the removing, renaming and quitting below, this sets no reply handler: names and membership
// follow from the room messages that parseChatRoomDic reads.
void MailController::inviteChatRoomMembers(const Uids& uids, Text roomId) {
    roomRequest("chat.room.member.invite", roomId)->with("members", arrayOf(uids))->sendAndRelease();
}
void MailController::kickChatRoomMembers(const Uids& uids, Text roomId) {
    roomRequest("chat.room.member.kick", roomId)->with("members", arrayOf(uids))->sendAndRelease();
}
void MailController::modifyChatRoomName(Text name, Text roomId) {
    roomRequest("chat.room.name", roomId)->with("name", name)->sendAndRelease();
}
void MailController::quitChatRoom(Text roomId) { roomRequest("chat.room.member.quit", roomId)->sendAndRelease(); }

void MailController::quitChatRoom() {
    if (CurChatRoom.empty()) return;
    confirm(lang("105350"), [] {
        // Looked at again because the room may have been closed while the question stood. The
        // exchange empties `CurChatRoom` as it hands over the id, so the same room is not quit
        // twice.
        if (!mails().CurChatRoom.empty()) mails().quitChatRoom(std::exchange(mails().CurChatRoom, ""));
    });
}

void MailController::quitAllChatRoom() {
    if (ChatRoomIdArray.empty()) return;
    CommandBase* request = roomRequest("chat.room.member.quitmult");
    request->onReply([](const Dictionary&) { mails().ChatRoomIdArray.clear(); });
    request->with("roomids", arrayOf(ChatRoomIdArray))->sendAndRelease();
}

void MailController::initChatRoomList() {
    roomRequest("chat.room.user.rooms")->silently()->then([](const Dictionary& reply) { mails().readRoomList(reply); })->sendAndRelease();
}

void MailController::getChatRoomMember(Text roomId) {
    CommandBase* request = roomRequest("chat.room.members", roomId);
    request->onReply([roomId](const Dictionary& reply) {
        const std::string uids = memberUidsOf(reply.getArray("members"));
        // An empty list is not passed on, as it would replace the members that the module has.
        if (Bridge::enableNativeMail && !uids.empty()) Bridge::setChannelMemberArray(Bridge::kRoom, roomId, uids, reply.getString("name"));
    });
    request->sendAndRelease();
}

CommandBase* MailController::requestChatRoomMsgRecord(int seqId, int count, Text roomId) {
    if (count <= 0) return nullptr;
    CommandBase* request = roomRequest("chat.room.msg", roomId);
    request->onReply([roomId](const Dictionary& reply) { mails().readRoomLines(roomId, reply); });
    return request->with("seqId", std::to_string(seqId))->with("count", count)->sendAndRelease();
}

// Asks for the stretch just before the oldest held line. With oldest 35 and count 20 it asks for
// 20 lines from 15; with oldest 8, for 7 lines from 1. With oldest 1 the count comes to 0, and
// requestChatRoomMsgRecord returns null. This relies on `dialogs` running from oldest to newest.
CommandBase* MailController::getChatRoomMsgRecord(Text roomId, int count) {
    const MailInfo* room = find(roomId);
    if (!room || room->dialogs.empty()) return nullptr;
    const int oldest = room->dialogs.front()->seqId, first = std::max(1, oldest - count);
    return requestChatRoomMsgRecord(first, oldest - first, roomId);
}

// The line is not added to the records here; it enters them as a room message. `sendLocalTime` is
// what pushRoomMessage later matches against the player's waiting lines.
CommandBase* MailController::sendChatRoomMsg(Text text, Text roomId, Text sendLocalTime) {
    CommandBase* request = roomRequest("chat.room.send", roomId);
    if (!sendLocalTime.empty()) request->putParam("sendLocalTime", sendLocalTime);
    return request->with("msg", text)->sendAndRelease();
}

void MailController::getAllianceMember() {
    if (m_roomsAreOn && player().isInAlliance())
        (new GetInviteeCommand)->with("allianceId", player().getAllianceId())->silently()->sendAndRelease();
}

void MailController::searchPlayer(Text name) {
    IsSearchUser = true;
    roomRequest("world.search.user")->with("name", name)->with("page", 1)->sendAndRelease();
}

// --- records

// How far the player has read, by lord and room: no server counts it. Where the phone's module keeps the rooms, it counts for itself.
static std::string readKey(const std::string& roomId) { return player().uid + "readRoom" + roomId; }

// Stores the number of the newest held line as the point read up to; unreadSince counts from
// there. Other conversations and empty rooms are ignored.
void MailController::rememberRead(const MailInfo& room) {
    if (room.isRoom() && !room.dialogs.empty()) settings().setIntegerForKey(readKey(room.chatRoomId), room.dialogs.back()->seqId);
}

static int unreadSince(const MailInfo& room) {
    if (room.dialogs.empty() || room.dialogs.back()->isOwn()) return 0;
    const int newest = room.dialogs.back()->seqId;
    // With newest 40 and 37 stored, 3 are unread. With nothing stored the default is 39, so a room
    // never read shows 1. A stored number above the newest gives 0.
    return std::max(0, newest - settings().getIntegerForKey(readKey(room.chatRoomId), newest - 1));
}

// Gives the room's record, creating it when the store has none, so callers never meet a null.
// Calling it also counts the room as one of the player's.
MailInfo& MailController::roomOf(Text roomId) {
    CCSafeObject<MailInfo>& room = mailState().mailMap[roomId];
    if (!room) room = MailInfo::create();
    room->uid = room->chatRoomId = roomId;
    room->type = mailType::room;
    room->isReadContent = true;
    room->setUnreadItems(room->unread);
    // readRoomList empties this set and relies on this line to fill it again; a room that is not
    // put back gets dropped.
    ChatRoomIdArray.insert(roomId);
    return *room;
}

// Strikes off one waiting line, found by its text as key and then by its send time. A key with no
// lines left is removed, so the map holds no empty lists.
void MailController::removeChatRoomSelfMsg(Text key, Text sendTime) {
    const auto waiting = m_ownRoomLines.find(key);
    if (waiting == m_ownRoomLines.end()) return;
    auto& lines = waiting->second;
    if (const auto line = std::ranges::find(lines, sendTime, &ChatRoomSelfMsg::sendTime); line != lines.end()) lines.erase(line);
    if (lines.empty()) m_ownRoomLines.erase(waiting);
}

// `refresh` means that the message belongs at the new end, `live` that it has just been pushed. A
// push sets both, a channel read at login or from the room list sets `refresh` alone, and a page
// of older lines neither. Old messages therefore change no name, member list or unread count.
MailDialogInfo* MailController::parseChatRoomDic(const Dictionary& sent, bool refresh, bool live) {
    const RoomMessage message{sent};
    if (!m_roomsAreOn || message.roomId.empty()) return nullptr;
    if (live && Bridge::enableNativeMail && (message.takesPlayerOut() || (message.event <= kRoomInvited && message.listsPlayer())))
        Bridge::postIsChatRoomMemberFlag(message.roomId, !message.takesPlayerOut());
    if (refresh && Bridge::enableNativeMail) message.tellMembers();

    MailInfo& room = roomOf(message.roomId);
    MailDialogInfo* line = message.line();
    if (refresh && sent.has("name")) room.senderName = sent.getString("name");
    // Lines are held without a gap, or those that came while the player was away could never be asked for.
    if (refresh && !room.dialogs.empty() && line->seqId > std::max(room.heardSeqId, room.dialogs.back()->seqId) + 1) room.dialogs.clear();
    room.heardSeqId = std::max(room.heardSeqId, line->seqId);
    // Taken before the line is added, since adding changes the size that it compares. An empty
    // list counts as possibly having more.
    const bool mayHaveMore = room.dialogs.empty() || room.totalNum > int(room.dialogs.size());
    if (room.addLine(line) && live && !line->isOwn() && message.event != kRoomFounded) room.setUnreadItems(room.unread + 1);
    // The total is the held lines plus one while older ones may exist. With 20 held from number 21
    // on it is 21; once number 1 is held it is 20.
    if (refresh) room.totalNum = int(room.dialogs.size()) + (mayHaveMore && room.dialogs.front()->seqId > 1);
    // Overrides the total above: with the player out of the room, nothing older is offered.
    if (live && message.takesPlayerOut()) room.totalNum = int(room.dialogs.size());
    room.showNewestLine();
    // With nothing unread, as after the player's own line in a room already read, the mark moves
    // along with the newest line.
    if (live && room.unread == 0) rememberRead(room);
    return line;
}

void MailController::pushRoomMessage(const Dictionary& sent) {
    const RoomMessage message{sent};
    if (message.event == kRoomSpoken && chatShieldInfo().isShield(message.senderUid)) {
        if (MailInfo* room = find(message.roomId)) room->heardSeqId = std::max(room->heardSeqId, sent.getInt("seqId"));
        return;
    }
    const MailDialogInfo* line = parseChatRoomDic(sent, true, true);
    if (!line) return;
    // The player's own line has come back from the server, so it no longer waits.
    removeChatRoomSelfMsg(line->contents, line->sendLocalTime);
    if (Bridge::enableNativeMail) {
        // `find` has the room here, as parseChatRoomDic has just put it into the store.
        notifyMailMsgToAndroid(Array::create({ChatMailInfo::create(*find(message.roomId), *line, true, Bridge::kRoom)}),
                               message.roomId,
                               sent.getString("name"));
        if (message.event == kRoomRenamed) Bridge::notifyChatRoomNameChanged(message.body.getString("msg"));
        if (!sent.getString("founder").empty()) Bridge::setChatRoomFounder(message.roomId, sent.getString("founder"));
    }
    postNotification(notice::mailsChanged);
    postNotification(notice::conversationChanged);
    postNotification(notice::roomMessageChanged, String::create("push"));
}

void MailController::readRoomChannel(const Dictionary& channel, int knownSeqId) {
    const std::string id = channel.getString("id"), name = channel.getString("roomName"),
                      members = memberUidsOf(channel.getArray("members"));
    // A channel without members is passed over before roomOf, so readRoomList will drop that room.
    if (!m_roomsAreOn || id.empty() || members.empty()) return;
    MailInfo& room = roomOf(id);
    room.senderName = name;
    Array *entries = Array::create(), *messages = channel.getArray("msg");
    // A channel may carry one message instead of a list; it is wrapped so that one loop serves
    // both.
    if (!messages) messages = Array::create({channel.objectForKey("msg")});
    // Each line goes into the store, but only those above `knownSeqId` go to the module, which has
    // the others.
    for (auto& message : *messages)
        if (const MailDialogInfo* line = parseChatRoomDic(*roomMessageOf(message), true, false); line && line->seqId > knownSeqId)
            entries->addObject(ChatMailInfo::create(room, *line, true, Bridge::kRoom));
    // Messages read here are not live and so raised no count. Without the module, it is worked out
    // from the stored reading mark.
    if (!Bridge::enableNativeMail) return room.setUnreadItems(unreadSince(room));
    Bridge::setChannelMemberArray(Bridge::kRoom, id, members, name);
    if (!entries->count()) return;
    Bridge::postIsChatRoomMemberFlag(id, true);
    notifyMailMsgToAndroid(entries, id, name);
    if (!channel.getString("founder").empty()) Bridge::setChatRoomFounder(id, channel.getString("founder"));
}

// The ids are taken out and gathered afresh by readRoomChannel. With a and b before and b and c in
// the reply, a is dropped.
void MailController::readRoomList(const Dictionary& reply) {
    const std::set<std::string> before = std::exchange(ChatRoomIdArray, {});
    eachDictionary(reply.getArray("rooms"), [this](const Dictionary& room) { readRoomChannel(room, 0); });
    for (const std::string& id : before)
        if (!ChatRoomIdArray.contains(id)) drop(id);
    postNotification(notice::mailsChanged);
    postNotification(notice::conversationChanged);
}

void MailController::readRoomLines(Text roomId, const Dictionary& reply) {
    MailInfo* room = find(roomId);
    const Array* messages = reply.getArray("msg");
    Array* entries = Array::create();
    for (size_t i = 0; room && messages && i < messages->count(); ++i)
        if (const MailDialogInfo* line = parseChatRoomDic(*roomMessageOf(messages->objectAtIndex(i)), false, false))
            entries->addObject(ChatMailInfo::create(*room, *line, false, Bridge::kRoom));
    const int count = int(entries->count());
    // Parsing older lines leaves the total alone, so it is set here: one above the held lines
    // while the page brought something and the oldest held number is above the first that the
    // reply allows, 1 by default. An empty page ends the asking.
    if (room && !room->dialogs.empty())
        room->totalNum = int(room->dialogs.size()) + (count > 0 && room->dialogs.front()->seqId > reply.getInt("firstSeqId", 1));
    if (count < kMailPage) Bridge::postChannelNoMoreData(Bridge::kRoom, true);
    if (count > 0 && Bridge::enableNativeMail) notifyMailMsgToAndroid(entries, roomId, room->senderName);
    else Bridge::postNoMoreMessage(Bridge::kRoom);
    // Posted with 0 as well, so whoever waits for the page hears of its end.
    postNotification(notice::mailsAdded, Integer::create(count));
}
