#include "ChatController.h"
#include "ChatServiceNative.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/chat/ChatCommands.h"
#include "controller/lua/LuaController.h"
#include "controller/platform/GATrackingController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/chat/ChatMailInfo.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/chat/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

constexpr int kChatPage = 20;
using Module = ChatServiceNative;

bool ChatLines::add(ChatInfo* line, bool isLive) {
    auto place = isLive ? lines.end() : lines.begin();
    if (line->seqId > 0) {
        place = std::ranges::partition_point(lines, [&](auto& each) { return each->seqId < line->seqId; });
        if (place != lines.end() && (*place)->seqId == line->seqId) return false;
    }
    lines.emplace(place, line);
    if (!latest || line->seqId > latest->seqId || line->time > latest->time) latest = line;
    return true;
}

void ChatController::readSwitches(const Dictionary& config) {
    const Dictionary &notice = *CCCommonUtils::castDict(config.objectForKey("notice")),
                     &server = *CCCommonUtils::castDict(config.objectForKey("serverConfig"));
    isNoticeOpen = config.getInt("chat_trumpet_switch") == 1;
    noticeShowTime = notice.getInt("k1", noticeShowTime * 1000) / 1000;
    noticeCharMax = notice.getInt("k2", noticeCharMax);
    noticePrice = notice.getInt("k3", noticePrice);
    secondsBetweenLines = server.getInt("chat_interval", secondsBetweenLines);
}

int ChatController::noticeBanLeft() const { return std::max(0, data().changeTime(noticeBanTime) - data().getWorldTime()); }

// --- speaking

CommandBase* ChatController::sendCountryChat(Text text, int channel, int post, Text sendLocalTime, Text dialog, Array* msgarr,
                                             Text thanksUid) {
    if (text.find_first_not_of(' ') == std::string::npos) {
        CCCommonUtils::flyHint("icon_Chat.png", lang("105316"), lang("105311"));
        return nullptr;
    }
    const bool toAlliance = channel == chatChannel::alliance;
    if (!toAlliance && channel != chatChannel::country) return nullptr;
    auto* request = new CountryChatCommand(
        toAlliance ? "al.msg" : "chat.country", text, post, sendLocalTime, dialog, msgarr, toAlliance ? thanksUid : "");
    request->sendAndRelease();
    CCCommonUtils::addGAEvent("Chat", toAlliance ? "Alliance" : "World", 1, "");
    return request;
}

CommandBase* ChatController::sendNotice(Text text, int itemId, bool usePoint, Text sendLocalTime) {
    auto* request = new NoticeChatCommand(text, itemId, usePoint, sendLocalTime);
    return request->sendAndRelease();
}

void ChatController::sayAutomatically(Text text, int channel, int post) {
    sendCountryChat(text + "  (" + lang("115181") + ")", channel, post)->silently();
}

// --- listening

void ChatController::receiveChat(const Dictionary& dict) {
    ChatInfo* line = ChatInfo::create(dict);
    const bool isOfChannel = line->type == chatChannel::country || line->type == chatChannel::alliance;
    if (isOfChannel && Module::useWebSocketServer && Module::isRecieveFromWebSocket) return;  // the module hears it by itself
    if (isOfChannel && !channel(line->type).add(line, true)) return;
    if (line->type == chatChannel::country && line->post == chatPost::horn) scripting().addChatNotice(autoreleased(new Dictionary(dict)));
    if (Module::enableNativeChat) notifyChatMsgToAndroid(Array::create({ChatMailInfo::create(*line, true)}));
    postNotification(notice::chatChanged);
    postNotification(notice::chatLatest, Integer::create(line->type));
    if (line->type == chatChannel::alliance) postNotification(notice::allianceSpoke);
}

// The server counts without those whom the player has blocked. What they said before may still be held.
static CommandBase* askForOlder(const ChatLines& channel) {
    const int start = int(std::ranges::count_if(channel.lines, [](auto& line) { return !chatShieldInfo().isShield(line->senderUid); }));
    auto* request = new GetChatCommand(channel.type, start, start + kChatPage - 1);
    return request->sendAndRelease();
}

CommandBase* ChatController::sendRequestChat(int type) { return channel(type).hasMore ? askForOlder(channel(type)) : nullptr; }

void ChatController::askForNewest() {
    for (const ChatLines* held : {&country, &alliance})
        if (held == &country || player().isInAlliance()) (new GetChatCommand(held->type, 0, kChatPage - 1))->silently()->sendAndRelease();
}

void ChatController::readAnew() {
    for (ChatLines* held : {&country, &alliance}) held->clear();
    askForNewest();
}

bool ChatController::sendRequestChatFromAndroid(int type) {
    return (type == chatChannel::country || type == chatChannel::alliance) && askForOlder(channel(type));
}

Array* ChatController::keepLines(int type, const Array* lines) {
    Array* entries = Array::create();
    eachDictionary(lines, [&](const Dictionary& dict) {
        ChatInfo* line = ChatInfo::create(dict);
        channel(type).add(line, false);
        entries->addObject(ChatMailInfo::create(*line, false));
    });
    return entries;
}

// More was said in between than one page tells.
static bool leavesGap(const ChatLines& held, const Array* newestFirst) {
    const Dictionary* oldest = newestFirst && newestFirst->count() ? newestFirst->getDictionary(newestFirst->count() - 1) : nullptr;
    return oldest && !held.lines.empty() && oldest->getInt("seqId") > held.lines.back()->seqId + 1;
}

void ChatController::retRequestChat(int type, const Array* lines) {
    ChatLines& held = channel(type);
    if (leavesGap(held, lines)) held.clear();
    Array* entries = keepLines(type, lines);
    held.hasMore = entries->count() >= kChatPage;
    if (type == chatChannel::alliance && held.lines.empty()) addAllianceMessage(entries);
    if (!held.hasMore) Module::postChannelNoMoreData(type, true);
    if (!entries->count()) return receiveNoMessage(type);
    notifyChatMsgToAndroid(entries);
    postNotification(notice::chatChanged);
    postNotification(notice::chatLatest, Integer::create(type));
}

void ChatController::addAllianceMessage(Array* entries) {
    const AllianceInfo& own = *player().allianceInfo;
    if (own.announce.empty()) return;
    auto* line = autoreleased(new ChatInfo());
    line->type = chatChannel::alliance;
    line->senderUid = own.leaderUid;
    line->senderName = own.leaderName;
    line->asn = own.abbr;
    line->senderPic = own.leaderPic;
    line->senderPicVer = own.leaderPicVer;
    line->msg = fmt::format("{} ({})", own.announce, lang("101207"));
    line->time = data().getTimeStamp();
    alliance.add(line, false);
    if (entries) entries->addObject(ChatMailInfo::create(*line, false));
}

void ChatController::receiveNoMessage(int type) {
    Module::postNoMoreMessage(type);
    postNotification(notice::chatChanged);
}

void ChatController::forgetAlliance() {
    alliance.clear();
    postNotification(notice::chatChanged);
    postNotification(notice::chatLatest, Integer::create(chatChannel::alliance));
}

// --- alliances, from a line

void ChatController::inviteJoinAlliance(Text uid, Text name) {
    auto* request = new InvitesAllianceCommand(uid);
    request->then([name](const Dictionary&) {
        toast("115259");
        if (!name.empty()) chats().sayAutomatically(lang("115182", name));
    });
    request->sendAndRelease();
}

CommandBase* ChatController::joinAnnounceInvitation(Text allianceId) {
    auto* request = new ApplyAllianceCommand(allianceId, ApplyAllianceCommand::kJoin);
    request->then([](const Dictionary&) { Module::onJoinAnnounceInvitationSuccess(); });
    return request->sendAndRelease();
}
