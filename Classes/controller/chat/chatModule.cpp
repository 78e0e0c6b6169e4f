// What the Java module is handed of the chat, and what it hands back.
#include "ChatController.h"
#include "ChatServiceNative.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "commands/chat/ChatCommands.h"
#include "commands/lord/ProfileCommands.h"
#include "commands/mail/MailCommands.h"
#include "commands/social/InviteCommands.h"
#include "controller/social/FriendsController.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "engine/scene/scheduler.h"
#include "records/chat/ChatMailInfo.h"
#include "records/chat/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

using Module = ChatServiceNative;
constexpr size_t kBatch = 20;

void ChatController::notifyChatMsgToAndroid(Array* entries) {
    if (Module::enableNativeChat && entries->count()) Module::notifyMessageIndex(chatBatches.add(entries), "0", "", false);
}

void ChatController::notifyMsgToAndroid(const Array& entries, int moduleChannel) {
    inLots(entries, kBatch, [this](Array* batch) { notifyChatMsgToAndroid(batch); });
    postNotification(notice::chatChanged);
    postNotification(notice::chatLatest,
                     Integer::create(moduleChannel == Module::kAlliance ? chatChannel::alliance : chatChannel::country));
}

void ChatController::getNewMsg(Text known) {
    if (!mails().getIsNewMailListEnable()) return void((new GetNewMsgCommand(known))->sendAndRelease());
    auto* request = new GetNewMailMsgCommand(known, Module::getMailLastUpdateTime());
    request->readChatChannel = [](const Dictionary& channel, int knownSeqId) { chats().readChannel(channel, knownSeqId); };
    request->then([](const Dictionary& params) {
        if (const Array* rooms = params.getArray("rooms"); rooms && rooms->count()) chats().getLatestMessage();
    });
    request->sendAndRelease();
}

void ChatController::readChannel(const Dictionary& summary, int knownSeqId) {
    const int moduleChannel = summary.getInt("type");
    ChatLines& held = channel(moduleChannel == Module::kAlliance ? chatChannel::alliance : chatChannel::country);
    Array* entries = Array::create();
    eachDictionary(summary.getArray("msg"), [&](const Dictionary& dict) {
        ChatInfo* line = ChatInfo::create(dict);
        held.add(line, false);
        if (line->seqId > knownSeqId) entries->addObject(ChatMailInfo::create(*line, false));
    });
    notifyMsgToAndroid(*entries, moduleChannel);
}

void ChatController::getFriendMember() {
    if (friends().m_friendEnabled) (new GetFriendListCommand)->sendAndRelease();
}

// --- the latest lines, as the module keeps them

void ChatController::getLatestMessage() {
    if (Module::enableNativeChat) parseLatestChatInfoStr(Module::getChatLatestMessage());
}

void ChatController::jnilastestChatInfoStr(Text json) {
    m_latestJson = json;
    Scheduler::getInstance().schedule(this, "latestChat", [this](float) { parseLatestChatInfoStr(m_latestJson); }, 1, 1, 1);
}

void ChatController::parseLatestChatInfoStr(Text json) {
    std::string fault;
    const Value latest = Value::parse(json, &fault);
    if (latest.kind() != Value::Kind::map) return;
    for (auto [key, held] : {std::pair{"latestCountryChatInfo", &country}, {"latestAllianceChatInfo", &alliance}}) {
        const Value& sent = latest[key];
        if (sent.kind() != Value::Kind::map) continue;
        auto* line = autoreleased(new ChatInfo());
        line->type = held->type;
        line->senderName = sent["name"].asString();
        line->asn = sent["asn"].asString();
        line->msg = sent["msg"].asString();
        line->senderUid = sent["uid"].asString();
        line->senderPic = sent["headPic"].asString();
        line->senderPicVer = sent["headPicVer"].asInt();
        line->vip = sent["vip"].asInt();
        line->seqId = sent["sequenceId"].asInt();
        line->time = sent["createTime"].asInt();
        line->post = sent["post"].asInt();
        held->latest = line;
    }
    if (Module::m_channelType != Module::kCountry && Module::m_channelType != Module::kAlliance) return;
    postNotification(notice::chatChannel,
                     Integer::create(Module::m_channelType == Module::kCountry ? chatChannel::country : chatChannel::alliance));
}

// --- lords whom it asks about

void ChatController::getMultiUserInfo(const Uids& uids) {
    auto* request = new GetMultiUserInfoCommand(uids);
    request->then([](const Dictionary& params) { chats().getMultiUserInfoCallback(params); });
    request->sendAndRelease();
    Module::onGetMultiUserInfoActualCalled();
}

static Dictionary* moduleUserOf(const Dictionary& sent) {
    constexpr struct {
        const char *ours, *theirs;
        bool isNumber;
    } keys[] = {
        {"uid", "uid", false},
        {"allianceId", "allianceId", false},
        {"rank", "allianceRank", true},
        {"name", "userName", false},
        {"pic", "headPic", false},
        {"picVer", "headPicVer", true},
        {"gmFlag", "mGmod", true},
        {"lastUpdateTime", "lastUpdateTime", true},
        {"vipLevel", "vipLevel", true},
        {"vipEndTime", "vipEndTime", true},
        {"abbr", "asn", false},
        {"serverId", "serverId", true},
        {"crossFightSrcServerId", "crossFightSrcServerId", true},
        {"lang", "lang", false},
    };
    Dictionary* user = Dictionary::create();
    for (const auto& key : keys) {
        if (!sent.has(key.ours)) continue;
        if (key.isNumber) user->set(key.theirs, sent.getInt(key.ours));
        else user->set(key.theirs, sent.getString(key.ours));
    }
    user->set("bubble", sent.getInt("bubble"));
    return user;
}

void ChatController::getMultiUserInfoCallback(const Dictionary& params) {
    Array* records = Array::create();
    eachDictionary(params.getArray(params.has("userinfo") ? "userinfo" : "uids"), [&](const Dictionary& sent) {
        Dictionary* user = moduleUserOf(sent);
        if (!user->getString("uid").empty()) users[user->getString("uid")] = user;
        records->addObject(user);
    });
    if (Module::enableNativeChat) inLots(*records, kBatch, [this](Array* batch) { Module::notifyUserInfo(userBatches.add(batch)); });
}

void ChatController::tellRedPacketTimes() {
    const auto hours = [](const char* key) { return toInt(CCCommonUtils::getPropById("208016", key)); };
    Module::postRedPackageDuringTime(hours("para2"));
    Module::postSystemRedPackageLimitTime(hours("para3"));
}
