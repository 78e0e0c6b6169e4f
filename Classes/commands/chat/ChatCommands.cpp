#include "ChatCommands.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/items/ToolController.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "records/chat/ChatMailInfo.h"
#include "records/chat/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

using Module = ChatServiceNative;

static std::string refusalIn(const Dictionary& reply) {
    const Dictionary* params = reply.getDictionary("params");
    return params ? params->getString("errorCode") : "";
}

// --- speaking

CountryChatCommand::CountryChatCommand(ChatText name, ChatText msg, int post, ChatText sendLocalTime, ChatText dialog, Array* msgarr,
                                       ChatText thanksUid)
    : CommandBase(name) {
    with("msg", msg)->with("lang", CCCommonUtils::getLanguage())->with("post", post)->with("sendLocalTime", sendLocalTime);
    if (!dialog.empty()) putParam("dialog", dialog);
    if (msgarr) putParam("msgarr", msgarr);
    if (!thanksUid.empty()) putParam("thanksUid", thanksUid);
}

bool CountryChatCommand::handleRecieve(Dictionary* reply) {
    if (const std::string error = refusalIn(*reply); m_errors != Errors::none && (error == "105201" || error == "E100173")) {
        const Dictionary& params = *reply->getDictionary("params");
        const int end = chatBanEnd(params);
        silently();
        tellText(end == -1 ? lang("171307")
                 : end > 0 ? lang("105201", params.getString("banGmName"), written::countdown(std::max(0, end - data().getWorldTime())))
                           : lang("E100173"));
    }
    return CommandBase::handleRecieve(reply);
}

static const char* thanksFor(int post, bool toAlliance) {
    switch (post) {
        case chatPost::recruitment: return "115264";
        case chatPost::battleReport:
        case chatPost::scoutReport:
        case chatPost::chest:
        case chatPost::missileReport: return toAlliance ? "171236" : "171235";
        case chatPost::lottery: return "170159";
        default: return nullptr;
    }
}

void CountryChatCommand::onReply(const Dictionary& params) {
    if (const char* key = thanksFor(getData()->getInt("post"), getCommand() == "al.msg")) CCCommonUtils::flyHint("", "", lang(key), 1);
    if (params.has("gold")) takeGoldOf(params);
}

NoticeChatCommand::NoticeChatCommand(ChatText msg, int itemId, bool usePoint, ChatText sendLocalTime) : CommandBase("chat.notice") {
    with("msg", msg)->with("usePoint", int(usePoint))->with("itemId", std::to_string(itemId))->with("sendLocalTime", sendLocalTime);
}

bool NoticeChatCommand::handleRecieve(Dictionary* reply) {
    if (refusalIn(*reply) == "105334") {
        silently();
        chats().noticeBanTime = reply->getDictionary("params")->getDouble("noticeBanTime") / 1000;
        tellText(lang("105334") + "\n" + lang("105335") + written::countdown(chats().noticeBanLeft()));
    }
    return CommandBase::handleRecieve(reply);
}

void NoticeChatCommand::onReply(const Dictionary& params) {
    if (!params.getString("gold").empty()) takeGoldOf(params);
    if (getData()->getInt("usePoint") == 0) tools().takeLocally(getData()->getInt("itemId"), 1);
}

// --- lines

GetChatCommand::GetChatCommand(int channel, int start, int end) : CommandBase("chat.get"), m_channel(channel) {
    with("type", channel)->with("start", start)->with("end", end)->with("lang", CCDevice::getLanguage());
}
void GetChatCommand::onReply(const Dictionary& params) { chats().retRequestChat(m_channel, params.getArray("msg")); }
void GetChatCommand::undo() { chats().receiveNoMessage(m_channel); }

GetMsgBySeqIdCommand::GetMsgBySeqIdCommand(int start, int end, int channel, ChatText id)
    : CommandBase("chat.get.by.seq"), m_channel(channel), m_id(id) {
    with("start", std::to_string(start))->with("end", std::to_string(end))->with("type", channel)->with("id", id);
}

void GetMsgBySeqIdCommand::onReply(const Dictionary& params) {
    const Array* lines = params.getArray("msg");
    if (!lines) return undo();
    if (!lines->count()) return Module::postNoMoreMessage(m_channel);
    if (m_channel == Module::kRoom) return mails().readRoomLines(m_id, params);
    chats().notifyMsgToAndroid(*chats().keepLines(m_channel == Module::kCountry ? chatChannel::country : chatChannel::alliance, lines),
                               m_channel);
}

void GetMsgBySeqIdCommand::undo() {
    Module::postChannelNoMoreData(m_channel, true);
    Module::postNoMoreMessage(m_channel);
}

void GetNewMsgCommand::onReply(const Dictionary& params) {
    std::vector<std::string> summary;
    mails().ChatRoomIdArray.clear();
    eachDictionary(params.getArray("rooms"), [&](const Dictionary& channel) {
        const int type = channel.getInt("type"), known = newestKnown(channel.getString("id"));
        if (type == Module::kRoom) mails().readRoomChannel(channel, known);
        else if (type == Module::kCountry || type == Module::kAlliance) chats().readChannel(channel, known);
        else return;
        summary.push_back(summaryOf(channel));
    });
    if (!summary.empty()) Module::postChannelInfo(fmt::format("{}", fmt::join(summary, ",")));
}

// --- mutes, blocks, complaints

static void hintOfBlock(const char* title, const std::string& text) { CCCommonUtils::flyHint("quest_icon_1.png", lang(title), text); }

void ChatBanCommand::onReply(const Dictionary& params) {
    toast("105209");
    if (params.has("banTime")) chats().changeMute(getData()->getString("uid"), params);
}

void ChatUnBanCommand::onReply(const Dictionary& params) {
    toast("110068");
    chats().changeMute(getData()->getString("uid"), params);
}

void ChatLockCommand::onReply(const Dictionary& params) {
    eachDictionary(params.getArray("chatShield"), [](const Dictionary& entry) {
        chatShieldInfo().addToList(entry);
        hintOfBlock("105312", lang("105319", entry.getString("name")));
    });
    postNotification(notice::shieldedChanged);
}

void ChatUnLockCommand::onReply(const Dictionary& params) {
    const CCSafeObject<ShieldInfo> entry = chatShieldInfo().getShieldInfo(params.getString("uuid"));
    if (!entry) return;
    hintOfBlock("105315", lang("105320", entry->name));
    chatShieldInfo().removeFromList(entry->uid);
    chats().readAnew();
    postNotification(notice::shieldedChanged);
}

void ChatLockInfoCommand::onReply(const Dictionary& params) {
    if (const Array* blocked = params.getArray("chatShield")) chatShieldInfo().parse(*blocked);
    chatShieldInfo().loaded = true;
    postNotification(notice::shieldedChanged);
}

// --- others

TranslateOptimizeCommand::TranslateOptimizeCommand(ChatText method, ChatText originalLang, ChatText userLang, ChatText msg,
                                                   ChatText translationMsg)
    : CommandBase("chat.translate.improve") {
    putParam("method", method);
    for (auto [key, text] :
         {std::pair{"originalLang", &originalLang}, {"userLang", &userLang}, {"msg", &msg}, {"translationMsg", &translationMsg}})
        if (!text->empty()) putParam(key, *text);
}

void TranslateOptimizeCommand::onReply(const Dictionary& params) {
    const std::string method = getData()->getString("method"), url = params.getString("url");
    if (!url.empty() && (method == "addtranslate" || method == "votetranslate")) Module::showTranslationOptimizationFrom2dx(url);
}
